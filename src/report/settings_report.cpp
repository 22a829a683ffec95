#include "report/settings_report.h"

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "model/channel/pulrec.h"
#include "report/settings_table.h"

namespace {

/// Writes a channel's values the way the table of settings shows them.
class SettingTexts {
public:
    explicit SettingTexts(const CPulrec& channel) : m_channel(channel) {}

    std::vector<SettingsLine> Lines() const;

private:
    int Int(Param param) const { return m_channel.GetParamInt(param); }
    float Float(Param param) const { return m_channel.GetParamFloat(param); }
    bool Inches() const { return m_channel.MetricUnit != 0; }
    Text LengthUnit() const { return Inches() ? Text::Inch : Text::Millimetre; }

    QString OnOff(Param param) const { return LangText(Int(param) != 0 ? Text::On : Text::Off); }
    QString Whole(Param param) const { return QString::number(double(Float(param)), 'f', 0); }
    QString Trimmed(Param param, int decimals) const {
        return TrimmedNumber(double(Float(param)), decimals);
    }
    QString WithUnit(const QString& number, Text unitText) const {
        return number + u' ' + LangText(unitText);
    }
    /// Nothing for a choice that is not in the list.
    QString Choice(Param param, std::initializer_list<Text> choiceTexts) const {
        const int index = Int(param);
        const bool known = index >= 0 && index < int(choiceTexts.size());
        return known ? LangText(choiceTexts.begin()[index]) : QString();
    }

    QString Percent(Param param) const { return Whole(param) + QStringLiteral(" %"); }
    QString Reject() const {
        const bool used = m_channel.GetDisplayMode() != DisplayRF;
        return used ? Percent(Param::Reject) : QStringLiteral("0 %");
    }
    QString Velocity() const {
        return Inches() ? WithUnit(Trimmed(Param::USVelocity, 1), Text::InchesPerMs)
                        : WithUnit(Whole(Param::USVelocity), Text::MetresPerSecond);
    }
    QString Range() const {
        const float range = Float(Param::Range);
        const int decimals = Inches() ? (range < 4 ? 3 : 2) : (range < 100 ? 1 : 0);
        return WithUnit(Trimmed(Param::Range, decimals), LengthUnit());
    }
    QString Damping() const {
        const int damping = Int(Param::Damping);
        return damping == 0 ? LangText(Text::Off) : QString::number(damping);
    }
    QString Length(Param param) const {
        return WithUnit(Trimmed(param, Inches() ? 2 : 1), LengthUnit());
    }
    QString GateGain(bool on, Param gain) const {
        return on ? WithUnit(Trimmed(gain, 1), Text::Decibel) : LangText(Text::Off);
    }
    QString Band(Param low, Param high, int decimals) const {
        return Trimmed(low, decimals) + u'-' + WithUnit(Trimmed(high, decimals), Text::Megahertz);
    }
    /// The cuts count only while the filter is on.
    QString Frequency() const {
        return Int(Param::Filter) != 0
                   ? Band(Param::LowCut, Param::HighCut, CurrentInstrument().IsType9() ? 2 : 1)
                   : m_channel.At(Param::Frequency).GetValueText();
    }
    QString Curve(Param curve) const {
        const int mode = Int(Param::DACMode);
        const bool shown = (mode == DacCurveShown || mode == DacDgs) &&
                           m_channel.GetDisplayMode() <= DisplayPositive;
        return CurveOffsetText(shown ? Int(curve) : 0);
    }
    QString DecibelPerLength() const {
        const QString value = Int(Param::DACMode) == DacOff
                                  ? QStringLiteral("0")
                                  : Trimmed(Param::DBMM, Inches() ? 2 : 3);
        return LangText(Inches() ? Text::DecibelPerInch : Text::DecibelPerMillimetre) +
               QStringLiteral(" = ") + value;
    }

    const CPulrec& m_channel;
};

std::vector<SettingsLine> SettingTexts::Lines() const {
    const QString points = Whole(Param::DACPoints) + u' ';
    const QString probeDelay = QString::number(double(Float(Param::ProbeDelay)), 'f', 2);
    std::vector<SettingsLine> lines = {
        {0, 0, SettingText(Text::Gain, WithUnit(Trimmed(Param::Gain, 1), Text::Decibel))},
        {0, 0, SettingText(Text::Reject, Reject())},
        {0, 0, SettingText(Text::Velocity, Velocity())},
        {0, 1, SettingText(Text::Range, Range())},
        {0, 1,
         SettingText(Text::DisplayDelay,
                     WithUnit(Trimmed(Param::DisplayDelay, 2), Text::Microsecond))},
        {0, 1, SettingText(Text::InstrumentId, m_channel.GetInstrumentID())},
        {0, 2,
         SettingText(Text::PulserMode,
                     LangText(Int(Param::PulserMode) == 0 ? Text::Single : Text::Dual))},
        {0, 2, SettingText(Text::Prf, WithUnit(Whole(Param::PRF), Text::Hertz))},
        {0, 2, SettingText(Text::PulseWidth, m_channel.At(Param::PulseWidth).GetValueText())},
        {0, 3,
         SettingText(Text::PulseShape,
                     LangText(Int(Param::PulseShape) == 0 ? Text::Unipolar : Text::Bipolar))},
        {0, 3, SettingText(Text::Damping, Damping())},
        {1, 0, SettingText(Text::GateASwitch, OnOff(Param::aSwitch))},
        {1, 0, SettingText(Text::AThreshold, Percent(Param::aThreshold))},
        {1, 0, SettingText(Text::AGain, GateGain(m_channel.AGainOn, Param::AGain))},
        {1, 1, SettingText(Text::AStart, Length(Param::aStart))},
        {1, 1, SettingText(Text::AWidth, Length(Param::aWidth))},
        {1, 2, SettingText(Text::Filter, OnOff(Param::Filter))},
        {1, 2, SettingText(Text::Frequency, Frequency())},
        {1, 3,
         SettingText(Text::Display,
                     Choice(Param::Display, {Text::FullWave, Text::HalfWaveNegative,
                                             Text::HalfWavePositive, Text::Rf, Text::Fft}))},
        {2, 0, SettingText(Text::GateBSwitch, OnOff(Param::bSwitch))},
        {2, 0, SettingText(Text::BThreshold, Percent(Param::bThreshold))},
        {2, 0, SettingText(Text::BGain, GateGain(m_channel.BGainOn, Param::BGain))},
        {2, 1, SettingText(Text::BStart, Length(Param::bStart))},
        {2, 1, SettingText(Text::BWidth, Length(Param::bWidth))},
        {2, 2, SettingText(Text::GateASwitch, OnOff(Param::AlarmSwitchA))},
        {2, 2, SettingText(Text::GateBSwitch, OnOff(Param::AlarmSwitchB))},
        {2, 3,
         SettingText(Text::AlarmLogicA,
                     Choice(Param::AlarmLogicA, {Text::Positive, Text::Negative}))},
        {2, 3,
         SettingText(Text::AlarmLogicB,
                     Choice(Param::AlarmLogicB, {Text::Positive, Text::Negative}))},
        {3, 0,
         SettingText(Text::DacMode, Choice(Param::DACMode, {Text::Off, Text::Dac, Text::Tcg,
                                                            Text::Set, Text::Dgs}))},
        {3, 0, SettingText(Text::Curve1, Curve(Param::Curve1))},
        {3, 0, SettingText(Text::Curve3, Curve(Param::Curve3))},
        {3, 1,
         SettingText(Text::DacPoints, points + SettingText(Text::Curve2, Curve(Param::Curve2)))},
        {3, 1, DecibelPerLength()},
        {3, 2, SettingText(Text::ProbeDelay, WithUnit(probeDelay, Text::Microsecond))},
        {3, 2,
         SettingText(Text::MeasureAt,
                     Choice(Param::MeasMode,
                            {Text::Flank, Text::Peak, Text::FlankFirstPeak, Text::FirstPeak}))},
        {3, 3, SettingText(Text::Angle, Whole(Param::Angle) + LangText(Text::Degree))},
    };
    if (const int level = Int(Param::FiringLevel); level > 0)
        lines.push_back({0, 3, SettingText(Text::FiringLevel, QString::number(level))});
    if (m_channel.GetDisplayMode() == DisplaySpectrum)
        lines.push_back(
            {1, 3, SettingText(Text::FftRange, u' ' + Band(Param::LowFFT, Param::HighFFT, 2))});
    return lines;
}

} // namespace

void WriteSettingsReport(const CPulrec& channel, CPrinter& printer) {
    printer.SetAlignment(ReportAlign::Centre);
    printer.SetFontSize(10);
    printer.SetFontStyle(BoldFont);
    printer.AddText(LangText(Text::PulserReceiverSettings));
    printer.NewLine();
    printer.NewLine();
    // As wide as the text of an A4 page with the margins of a report.
    AddSettingsTable(printer,
                     {.ColumnWidths = {42, 44, 42, 42},
                      .RowHeights = {20, 20, 20, 20},
                      .Position = ReportAlign::Centre},
                     SettingTexts(channel).Lines());
}
