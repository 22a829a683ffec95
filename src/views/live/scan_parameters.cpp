#include "views/live/scan_parameters.h"

#include "foundation/number_text.h"
#include "foundation/registry.h"
#include "foundation/value_texts.h"
#include "model/preferences.h"

#include <algorithm>
#include <cmath>

static CPulrecParamDesc SecondsParam(Param id, const char* key, Text label, float min, float max,
                                     float value) {
    CPulrecParamDesc desc;
    desc.Id = id;
    desc.Key = QLatin1String(key);
    desc.LabelTextId = label;
    desc.UnitTextId = Text::Second;
    desc.Min = min;
    desc.Max = max;
    desc.Value = value;
    desc.Steps = {1};
    return desc;
}

CPulrecParamDesc ScanTimeParam(float longest) {
    return SecondsParam(Param::ScanTime, "ScanTime", Text::ScanTime, 10, longest, 10);
}

CPulrecParamDesc StartDelayParam() {
    return SecondsParam(Param::StartDelay, "TimeOut", Text::StartDelay, 0, 15, 3);
}

CPulrecParamDesc ScanLengthParam(bool imperial) {
    CPulrecParamDesc desc;
    desc.Id = Param::ScanLength;
    desc.Key = QStringLiteral("ScanLength");
    desc.LabelTextId = Text::ScanLength;
    desc.UnitTextId = LengthUnitTextId(imperial);
    desc.IsMeasure = true; // strips have steps as coarse as their columns
    return desc;
}

LineScanParameters::LineScanParameters(const ScanLengthTable& table, bool imperial)
    : m_limits(imperial ? table.Inches : table.Millimetres), m_imperial(imperial) {
    DefineScanLength(m_limits.Default, m_limits.StepIndex);
    ScanTime.Setup(ScanTimeParam(60));
    TimeOut.Setup(StartDelayParam());
}

void LineScanParameters::DefineScanLength(float value, int stepIndex) {
    const std::vector<float>& byEncoder = m_limits.MaxByEncoder;
    const size_t increment = GetAppPreferences().Increment;
    CPulrecParamDesc desc = ScanLengthParam(m_imperial);
    desc.Decimals = m_limits.Decimals;
    desc.Min = std::min(value, m_limits.Min);
    const float longest = m_timeBased ? m_limits.MaxByTime
                          : increment >= 1 && increment < byEncoder.size()
                              ? byEncoder[increment - 1]
                              : byEncoder.back();
    desc.Max = std::max(value, longest);
    desc.Value = value;
    desc.Steps = m_limits.Steps;
    if (m_timeBased)
        desc.Steps.resize(m_limits.StepsByTime);
    desc.StepIndex = std::max(std::min(stepIndex, int(desc.Steps.size()) - 1), 0);
    const TargetRef listener = ScanLength.NotifyWindow();
    ScanLength.SetNotifyWindow({});
    ScanLength.Setup(desc);
    ScanLength.SetMin(m_limits.Min);
    ScanLength.SetMax(longest);
    ScanLength.SetNotifyWindow(listener);
}

void LineScanParameters::TakeScanLength(const CPulrecParam& length) {
    m_limits = {.Decimals = length.Decimals(),
                .Min = length.Min(),
                .MaxByTime = length.Max(),
                .MaxByEncoder = {length.Max()},
                .Steps = length.Steps(),
                .StepsByTime = length.Steps().size()};
    DefineScanLength(length.GetValue(), length.StepIndex());
}

void LineScanParameters::SetTimeBased(bool on) {
    m_timeBased = on;
    DefineScanLength(ScanLength.OwnValue(), ScanLength.StepIndex());
}

LineSetup LineScanParameters::Setup() const {
    return {m_timeBased, m_imperial, ScanLength.GetValue(), ScanTime.GetValue(),
            TimeOut.GetValue()};
}

QString LineScanParameters::LimitText() const {
    const float set = ScanLength.OwnValue(), now = ScanLength.GetValue();
    if (set == now)
        return {};
    const bool isRounded = now > set && now - set < ScanLength.Steps().front();
    const Text cause = isRounded     ? Text::Increment
                       : now > set   ? Text::Offset
                       : m_timeBased ? Text::TimeBased
                                     : Text::Increment;
    const QString wanted = TrimmedNumber(double(set), ScanLength.Decimals()) + ScanLength.Unit();
    return LangText(Text::ScanLengthLimited)
        .arg(LangText(cause), ScanLength.GetValueText(), wanted);
}

bool LineScanParameters::HasSameUnit(const CRegistry& key) const {
    int32_t imperial = m_imperial;
    key.ReadInt("Imperial", imperial);
    return (imperial != 0) == m_imperial;
}

void LineScanParameters::LoadSettings(const CRegistry& key) {
    int32_t timeBased = m_timeBased;
    key.ReadInt(TimeBasedName, timeBased);
    SetTimeBased(timeBased != 0);
    if (HasSameUnit(key))
        ScanLength.LoadFromRegistry(key);
    ScanTime.LoadFromRegistry(key);
    TimeOut.LoadFromRegistry(key);
}

void LineScanParameters::SaveSettings(CRegistry& key) const {
    for (const CPulrecParam* param : {&ScanLength, &ScanTime, &TimeOut})
        param->SaveToRegistry(key);
    key.WriteInt(TimeBasedName, m_timeBased);
    key.WriteInt("Imperial", m_imperial);
}
