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
    Settle();
    if (Provide<SettingsStore>::Current())
        m_dgsData->LoadFromRegistry(ContextName);
    UpdateAlarmPage();
    Freeze = FreezeMode::Live;
}
