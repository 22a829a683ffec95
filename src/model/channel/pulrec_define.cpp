#include "foundation/current.h"
#include "model/channel/channel_fields.h"
#include "model/channel/dgs_data.h"
#include "model/channel/param_table.h"
#include "model/channel/pulrec.h"
#include "model/preferences.h"

static CPulrecParamDesc Describe(Param param, const CPulrec& channel, float topFrequency) {
    return DescribeParam(param, {
                                    .Inches = channel.InInches(),
                                    .HardwareType = CurrentInstrument().HardwareType,
                                    .USVelocity = channel.GetParamFloat(Param::USVelocity),
                                    .TopFrequency = topFrequency,
                                    .GateWidthMax = channel.At(Param::aWidth).Max(),
                                });
}

void CPulrec::DefineParam(Param param) {
    At(param).Setup(Describe(param, *this, GetTopFrequency()), this);
}

static std::pair<float, float> WidestLimits(const CPulrecParam& param, const CPulrec& channel) {
    if (!param.IsNumeric())
        return {0, float(param.ItemCount() - 1)};
    const bool inches = channel.InInches();
    switch (param.Id()) {
    case Param::Range: // of the slowest and of the fastest material
        return {RangeLimits(0, inches).first, RangeLimits(1e6f, inches).second};
    case Param::IEStart:
        return {0.01f, 400};
    case Param::IEEnd: // later by as long as the display lasts
        return {0, BelievableLimits(Param::IEEnd).second};
    case Param::IEThreshold: // below the zero line in RF
        return {-95, 95};
    default:
        const bool halfRate = CurrentInstrument().IsType9() && !channel.Recorded;
        const CPulrecParamDesc desc = Describe(param.Id(), channel, halfRate ? 10 : 20);
        return {desc.Min, desc.Max};
    }
}

void OpenLimits(CPulrec& channel) {
    for (int i = 0; i < ParamCount; ++i) {
        CPulrecParam& param = channel.At(Param(i));
        const auto [min, max] = WidestLimits(param, channel);
        if (param.Min() != min)
            param.SetMin(min);
        if (param.Max() != max)
            param.SetMax(max);
    }
}

void CPulrec::DefineParams() {
    MetricUnit = GetAppPreferences().MeasUnit;
    for (const Param param : ParamDefinitionOrder())
        DefineParam(param);
    for (const Param limit : {Param::LowFFT, Param::HighFFT}) // the interface gate is off only now
        DefineParam(limit);

    DgsApplied = false;
    m_beforeDgs.reset();
    Curves.DACLock = false;
    Curves.DACLockOriginalGain = Curves.DACLockOffsetGain = 0;
    for (CAScanGateResult* gate : {&m_currentAScan->GateA, &m_currentAScan->GateB})
        gate->FlankPos = gate->FirstPeakPos = gate->PeakPos = -1;
    At(Param::Thickness).Enable(false);
    SetUseDiameter(false);
    if (Provide<SettingsStore>::Current())
        m_dgsData->LoadFromRegistry(ContextName);
    UpdateAlarmPage();
    Freeze = FreezeMode::Live;
    NextFreeze = FreezeMode::Frozen;
}
