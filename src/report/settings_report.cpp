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
    int LengthUnit() const { return Inches() ? 24_text : 19_text; }

    QString OnOff(Param param) const { return LangText(Int(param) != 0 ? 82 : 83); }
    QString Whole(Param param) const { return QString::number(double(Float(param)), 'f', 0); }
    QString Trimmed(Param param, int decimals) const {
        return TrimmedNumber(double(Float(param)), decimals);
    }
    QString WithUnit(const QString& number, int unitText) const {
        return number + u' ' + LangText(unitText);
    }
    /// Nothing for a choice that is not in the list.
    QString Choice(Param param, std::initializer_list<int> choiceTexts) const {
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
        return Inches() ? WithUnit(Trimmed(Param::USVelocity, 1), 26)
                        : WithUnit(Whole(Param::USVelocity), 20);
    }
    QString Range() const {
        const float range = Float(Param::Range);
        const int decimals = Inches() ? (range < 4 ? 3 : 2) : (range < 100 ? 1 : 0);
        return WithUnit(Trimmed(Param::Range, decimals), LengthUnit());
    }
    QString Damping() const {
        const int damping = Int(Param::Damping);
        return damping == 0 ? LangText(83) : QString::number(damping);
    }
    QString Length(Param param) const {
        return WithUnit(Trimmed(param, Inches() ? 2 : 1), LengthUnit());
    }
    QString GateGain(bool on, Param gain) const {
        return on ? WithUnit(Trimmed(gain, 1), 23) : LangText(83);
    }
    QString Band(Param low, Param high, int decimals) const {
        return Trimmed(low, decimals) + u'-' + WithUnit(Trimmed(high, decimals), 28);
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
        return LangText(Inches() ? 126 : 92) + QStringLiteral(" = ") + value;
    }

    const CPulrec& m_channel;
};

std::vector<SettingsLine> SettingTexts::Lines() const {
    const QString points = Whole(Param::DACPoints) + u' ';
    const QString probeDelay = QString::number(double(Float(Param::ProbeDelay)), 'f', 2);
    std::vector<SettingsLine> lines = {
        {0, 0, SettingText(35_text, WithUnit(Trimmed(Param::Gain, 1), 23_text))},
        {0, 0, SettingText(42_text, Reject())},
        {0, 0, SettingText(39_text, Velocity())},
        {0, 1, SettingText(40_text, Range())},
        {0, 1, SettingText(41_text, WithUnit(Trimmed(Param::DisplayDelay, 2), 22_text))},
        {0, 1, SettingText(810_text, m_channel.GetInstrumentID())},
        {0, 2, SettingText(36_text, LangText(Int(Param::PulserMode) == 0 ? 72 : 73))},
        {0, 2, SettingText(34_text, WithUnit(Whole(Param::PRF), 27_text))},
        {0, 2, SettingText(33_text, m_channel.At(Param::PulseWidth).GetValueText())},
        {0, 3, SettingText(339_text, LangText(Int(Param::PulseShape) == 0 ? 340 : 341))},
        {0, 3, SettingText(32_text, Damping())},
        {1, 0, SettingText(48_text, OnOff(Param::aSwitch))},
        {1, 0, SettingText(50_text, Percent(Param::aThreshold))},
        {1, 0, SettingText(398_text, GateGain(m_channel.AGainOn, Param::AGain))},
        {1, 1, SettingText(47_text, Length(Param::aStart))},
        {1, 1, SettingText(49_text, Length(Param::aWidth))},
        {1, 2, SettingText(37_text, OnOff(Param::Filter))},
        {1, 2, SettingText(38_text, Frequency())},
        {1, 3, SettingText(43_text, Choice(Param::Display, {77, 88, 89, 80, 81}))},
        {2, 0, SettingText(53_text, OnOff(Param::bSwitch))},
        {2, 0, SettingText(51_text, Percent(Param::bThreshold))},
        {2, 0, SettingText(374_text, GateGain(m_channel.BGainOn, Param::BGain))},
        {2, 1, SettingText(52_text, Length(Param::bStart))},
        {2, 1, SettingText(54_text, Length(Param::bWidth))},
        {2, 2, SettingText(48_text, OnOff(Param::AlarmSwitchA))},
        {2, 2, SettingText(53_text, OnOff(Param::AlarmSwitchB))},
        {2, 3, SettingText(214_text, Choice(Param::AlarmLogicA, {78, 79}))},
        {2, 3, SettingText(215_text, Choice(Param::AlarmLogicB, {78, 79}))},
        {3, 0, SettingText(65_text, Choice(Param::DACMode, {83, 86, 85, 84, 87}))},
        {3, 0, SettingText(289_text, Curve(Param::Curve1))},
        {3, 0, SettingText(291_text, Curve(Param::Curve3))},
        {3, 1, SettingText(64_text, points + SettingText(290_text, Curve(Param::Curve2)))},
        {3, 1, DecibelPerLength()},
        {3, 2, SettingText(46_text, WithUnit(probeDelay, 22_text))},
        {3, 2, SettingText(62_text, Choice(Param::MeasMode, {96, 95, 112, 113}))},
        {3, 3, SettingText(63_text, Whole(Param::Angle) + LangText(97))},
    };
    if (const int level = Int(Param::FiringLevel); level > 0)
        lines.push_back({0, 3, SettingText(71_text, QString::number(level))});
    if (m_channel.GetDisplayMode() == DisplaySpectrum)
        lines.push_back(
            {1, 3, SettingText(832_text, u' ' + Band(Param::LowFFT, Param::HighFFT, 2))});
    return lines;
}

} // namespace

void WriteSettingsReport(const CPulrec& channel, CPrinter& printer) {
    printer.SetAlignment(ReportAlign::Centre);
    printer.SetFontSize(10);
    printer.SetFontStyle(BoldFont);
    printer.AddText(LangText(269));
    printer.NewLine();
    printer.NewLine();
    // As wide as the text of an A4 page with the margins of a report.
    AddSettingsTable(printer,
                     {.ColumnWidths = {42, 44, 42, 42},
                      .RowHeights = {20, 20, 20, 20},
                      .Position = ReportAlign::Centre},
                     SettingTexts(channel).Lines());
}
