#include "report/settings_report.h"

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "foundation/value_texts.h"
#include "model/channel/pulrec.h"
#include "report/settings_table.h"

namespace {

/// Writes a channel's values the way the table of settings shows them.
class SettingTexts {
public:
    SettingTexts(const CPulrec& channel, SettingsShown shown)
        : m_channel(channel), m_onScreen(shown == SettingsShown::OnScreen) {}

    SettingGroups Groups() const;

private:
    int Int(Param param) const { return m_channel.GetParamInt(param); }
    float Float(Param param) const { return m_channel.GetParamFloat(param); }
    bool Inches() const { return m_channel.InInches(); }
    Text UnitOfLength() const { return LengthUnitTextId(Inches()); }

    QString OnOff(Param param) const { return OnOrOff(Int(param) != 0); }
    QString Fixed(Param param, int decimals) const {
        return QString::number(double(Float(param)), 'f', decimals);
    }
    QString Whole(Param param) const { return Fixed(param, 0); }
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
    QString RejectText() const {
        const bool used = m_channel.GetDisplayMode() != DisplayMode::RF;
        return used ? Percent(Param::Reject) : QStringLiteral("0 %");
    }
    QString Velocity() const {
        return Inches() ? WithUnit(Trimmed(Param::USVelocity, 1), Text::InchesPerMs)
                        : WithUnit(Whole(Param::USVelocity), Text::MetresPerSecond);
    }
    QString RangeText() const {
        const float range = Float(Param::Range);
        const int decimals = Inches() ? (range < 4 ? 3 : 2) : (range < 100 ? 1 : 0);
        return WithUnit(Trimmed(Param::Range, decimals), UnitOfLength());
    }
    QString DampingText() const {
        const int damping = Int(Param::Damping);
        return damping == 0 ? LangText(Text::Off) : QString::number(damping);
    }
    QString Length(Param param) const {
        const int decimals = Inches() ? 3 : 1;
        return WithUnit(m_onScreen ? Fixed(param, decimals) : Trimmed(param, decimals),
                        UnitOfLength());
    }
    QString Band(Param low, Param high, int decimals) const {
        return Trimmed(low, decimals) + u'-' + WithUnit(Trimmed(high, decimals), Text::Megahertz);
    }
    QString Curve(Param curve) const {
        const DacMode mode = m_channel.GetDacMode();
        const bool shown = RatesAgainstCurve(mode) && IsRectified(m_channel.GetDisplayMode());
        return CurveOffsetText(shown ? Int(curve) : 0);
    }
    SettingRow DecibelPerLength() const {
        const QString value = m_channel.GetDacMode() == DacMode::Off
                                  ? QStringLiteral("0")
                                  : Trimmed(Param::DBMM, Inches() ? 2 : 3);
        return {Inches() ? Text::DecibelPerInch : Text::DecibelPerMillimetre, value};
    }

    const CPulrec& m_channel;
    const bool m_onScreen;
};

SettingGroups SettingTexts::Groups() const {
    using enum Param;
    const auto logic = [this](Param param) {
        return Choice(param, {Text::Positive, Text::Negative});
    };
    std::vector<SettingRow> pulser = {
        {Text::PulserMode, Choice(PulserMode, {Text::Single, Text::Dual})},
        {Text::Prf, WithUnit(Whole(PRF), Text::Hertz)},
        {Text::PulseWidth, m_channel.At(PulseWidth).GetValueText()},
        {Text::PulseShape, m_channel.At(PulseShape).GetValueText()},
        {Text::Damping, DampingText()}};
    if (Int(FiringLevel) > 0)
        pulser.push_back({Text::FiringLevel, Whole(FiringLevel)});
    std::vector<SettingRow> receiver = {
        {Text::Filter, OnOff(Filter)},
        {Text::Frequency, ReceiverBandText(m_channel)},
        {Text::Display, Choice(Param::Display, {Text::FullWave, Text::HalfWaveNegative,
                                                Text::HalfWavePositive, Text::Rf, Text::Fft})}};
    if (m_channel.GetDisplayMode() == DisplayMode::Spectrum)
        receiver.push_back({Text::FftRange, Band(LowFFT, HighFFT, 2)});
    std::vector<SettingRow> curves = {
        {Text::DacMode, Choice(DACMode, {Text::Off, Text::Dac, Text::Tcg, Text::Set, Text::Dgs})},
        {Text::Curve1, Curve(Curve1)},
        {Text::Curve3, Curve(Curve3)},
        {Text::DacPoints, Whole(DACPoints)},
        {Text::Curve2, Curve(Curve2)},
        DecibelPerLength()};
    std::ranges::copy(CurveOffsetRows(m_channel), std::back_inserter(curves));
    std::vector<SettingRow> measuring = {
        {Text::ProbeDelay, WithUnit(Fixed(ProbeDelay, 2), Text::Microsecond)},
        {Text::MeasureAt,
         Choice(MeasMode, {Text::Flank, Text::Peak, Text::FlankFirstPeak, Text::FirstPeak})},
        {Text::Angle, Whole(Angle) + LangText(Text::Degree)}};
    std::ranges::copy(InterfaceGateRows(m_channel), std::back_inserter(measuring));
    std::ranges::copy(PieceRows(m_channel), std::back_inserter(measuring));

    return {{
        {{Text::Gain, WithUnit(Trimmed(Gain, 1), Text::Decibel)},
         {Text::Reject, RejectText()},
         {Text::Velocity, Velocity()},
         {Text::Range, RangeText()},
         {Text::DisplayDelay, WithUnit(Trimmed(DisplayDelay, 2), Text::Microsecond)},
         {Text::InstrumentId, m_channel.InstrumentName}},
        pulser,
        {{Text::GateASwitch, OnOff(aSwitch)},
         {Text::AThreshold, Percent(aThreshold)},
         {Text::AGain, GateGainText(m_channel, AGain)},
         {Text::AStart, Length(aStart)},
         {Text::AWidth, Length(aWidth)}},
        receiver,
        {{Text::GateBSwitch, OnOff(bSwitch)},
         {Text::BThreshold, Percent(bThreshold)},
         {Text::BGain, GateGainText(m_channel, BGain)},
         {Text::BStart, Length(bStart)},
         {Text::BWidth, Length(bWidth)}},
        {{Text::GateASwitch, OnOff(AlarmSwitchA)},
         {Text::GateBSwitch, OnOff(AlarmSwitchB)},
         {Text::AlarmLogicA, logic(AlarmLogicA)},
         {Text::AlarmLogicB, logic(AlarmLogicB)}},
        curves,
        measuring,
    }};
}

/// Each group has two cells, side by side.
std::vector<SettingsLine> ReportLines(const CPulrec& channel) {
    std::vector<SettingsLine> lines;
    for (int group = 0; const auto& settings : DescribeSettings(channel, SettingsShown::OnPaper)) {
        for (size_t i = 0; i < settings.size(); ++i)
            lines.push_back({group / 2, group % 2 * 2 + (2 * i >= settings.size()),
                             SettingText(settings[i].Label, settings[i].Value)});
        ++group;
    }
    return lines;
}

} // namespace

SettingGroups DescribeSettings(const CPulrec& channel, SettingsShown shown) {
    return SettingTexts(channel, shown).Groups();
}

void WriteSettingsReport(const CPulrec& channel, CPrinter& printer) {
    printer.SetAlignment(ReportAlign::Centre);
    printer.SetFontSize(10);
    printer.SetFontStyle(BoldFont);
    printer.AddText(LangText(Text::PulserReceiverSettings));
    printer.NewLine();
    printer.NewLine();
    // As wide as the text of an A4 page with the margins of most reports, or narrower.
    const PageSetup& page = printer.GetPageSetup();
    const double share = std::min(page.TextArea(page.Landscape).width() / 170, 1.0);
    AddSettingsTable(printer, {42 * share, 44 * share, 42 * share, 42 * share}, ReportAlign::Centre,
                     ReportLines(channel));
}
