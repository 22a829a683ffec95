#include "report/settings_report.h"

#include "foundation/language.h"
#include "model/pulrec.h"
#include "report/settings_table.h"

namespace {

/// Writes a channel's values the way the table of settings shows them.
class SettingTexts {
public:
    explicit SettingTexts(const CPulrec& channel) : m_channel(channel) {}

    std::vector<SettingsCell> Cells() const;

private:
    int Int(Param param) const { return m_channel.GetParamInt(param); }
    float Float(Param param) const { return m_channel.GetParamFloat(param); }
    bool Inches() const { return m_channel.MetricUnit != 0; }
    int LengthUnit() const { return Inches() ? 24_text : 19_text; }

    static QString OnOff(bool on) { return LangText(on ? 82 : 83); }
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
    QStringList PulserLines() const {
        QStringList lines = {SettingLine(339, LangText(Int(Param::PulseShape) == 0 ? 340 : 341)),
                             SettingLine(32, Damping())};
        if (const int level = Int(Param::FiringLevel); level > 0)
            lines << SettingLine(71, QString::number(level));
        return lines;
    }
    QStringList DisplayLines() const {
        QStringList lines = {SettingLine(43, Choice(Param::Display, {77, 88, 89, 80, 81}))};
        if (m_channel.GetDisplayMode() == DisplaySpectrum)
            lines << SettingLine(832, u' ' + Band(Param::LowFFT, Param::HighFFT, 2));
        return lines;
    }

    const CPulrec& m_channel;
};

std::vector<SettingsCell> SettingTexts::Cells() const {
    const int filterDecimals = CurrentInstrument().IsType9() ? 2 : 1;
    return {
        {0,
         0,
         LangText(105),
         {SettingLine(35, WithUnit(Trimmed(Param::Gain, 1), 23)), SettingLine(42, Reject()),
          SettingLine(39, Velocity())}},
        {0,
         1,
         {},
         {SettingLine(40, Range()), SettingLine(41, WithUnit(Trimmed(Param::DisplayDelay, 2), 22)),
          SettingLine(810, m_channel.GetInstrumentID())}},
        {0,
         2,
         LangText(106),
         {SettingLine(36, LangText(Int(Param::PulserMode) == 0 ? 72 : 73)),
          SettingLine(34, WithUnit(Whole(Param::PRF), 27)),
          SettingLine(33, m_channel.At(Param::PulseWidth).GetValueText())}},
        {0, 3, {}, PulserLines()},
        {1,
         0,
         LangText(93),
         {SettingLine(48, OnOff(Int(Param::aSwitch))), SettingLine(50, Percent(Param::aThreshold)),
          SettingLine(398, GateGain(m_channel.AGainOn, Param::AGain))}},
        {1,
         1,
         {},
         {SettingLine(47, Length(Param::aStart)), SettingLine(49, Length(Param::aWidth))}},
        {1,
         2,
         LangText(107),
         {SettingLine(37, OnOff(Int(Param::Filter))),
          SettingLine(38, Band(Param::LowCut, Param::HighCut, filterDecimals))}},
        {1, 3, {}, DisplayLines()},
        {2,
         0,
         LangText(94),
         {SettingLine(53, OnOff(Int(Param::bSwitch))), SettingLine(51, Percent(Param::bThreshold)),
          SettingLine(374, GateGain(m_channel.BGainOn, Param::BGain))}},
        {2,
         1,
         {},
         {SettingLine(52, Length(Param::bStart)), SettingLine(54, Length(Param::bWidth))}},
        {2,
         2,
         LangText(108),
         {SettingLine(48, OnOff(Int(Param::AlarmSwitchA))),
          SettingLine(53, OnOff(Int(Param::AlarmSwitchB)))}},
        {2,
         3,
         {},
         {SettingLine(214, LangText(Int(Param::AlarmLogicA) == 0 ? 78 : 79)),
          SettingLine(215, LangText(Int(Param::AlarmLogicB) == 0 ? 78 : 79))}},
        {3,
         0,
         LangText(109) + u'/' + LangText(87),
         {SettingLine(65, Choice(Param::DACMode, {83, 86, 85, 84, 87})),
          SettingLine(289, Curve(Param::Curve1)), SettingLine(291, Curve(Param::Curve3))}},
        {3,
         1,
         {},
         {SettingLine(64, Whole(Param::DACPoints) + u' ') + SettingLine(290, Curve(Param::Curve2)),
          DecibelPerLength()}},
        {3,
         2,
         LangText(110),
         {SettingLine(46, WithUnit(QString::number(double(Float(Param::ProbeDelay)), 'f', 2), 22)),
          SettingLine(62, Choice(Param::MeasMode, {96, 95, 112, 113}))}},
        {3, 3, {}, {SettingLine(63, Whole(Param::Angle) + LangText(97))}},
    };
}

} // namespace

void WriteSettingsReport(const CPulrec& channel, CPrinter& printer) {
    printer.SetAlignment(ReportAlign::Centre);
    printer.SetFontSize(10);
    printer.SetFontStyle(BoldFont);
    printer.AddText(LangText(269));
    printer.NewLine();
    printer.NewLine();
    AddSettingsTable(printer,
                     {.ColumnWidths = {40, 40, 45, 54},
                      .RowHeights = {20, 20, 20, 20},
                      .Position = ReportAlign::Centre},
                     SettingTexts(channel).Cells());
}
