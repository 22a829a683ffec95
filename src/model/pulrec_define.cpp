#include "foundation/current.h"
#include "model/dgs_data.h"
#include "model/param_table.h"
#include "model/preferences.h"
#include "model/pulrec.h"

void CPulrec::DefineParam(Param param) {
    if (param == Param::LowFFT || param == Param::HighFFT)
        UpdateFftLimits(false);
    const ParamContext context{
        .Inches = MetricUnit != 0,
        .HardwareType = CurrentInstrument().HardwareType,
        .USVelocity = GetParamFloat(Param::USVelocity),
        .TopFrequency = Spectrum.FftTopFrequency,
        .GateWidthMax = At(Param::aWidth).Max(),
    };
    At(param).Setup(DescribeParam(param, context), this);
}

void CPulrec::DefineParams() {
    MetricUnit = GetAppPreferences().MeasUnit;
    Curves.OrgDAC = {};
    for (const Param param : ParamDefinitionOrder())
        DefineParam(param);

    Curves.DACLock = false;
    Curves.DACLockOriginalGain = Curves.DACLockOffsetGain = 0;
    for (CAScanGateResult* gate : {&m_currentAScan->GateA, &m_currentAScan->GateB})
        gate->FlankPos = gate->FirstPeakPos = gate->PeakPos = -1;
    At(Param::Thickness).Enable(false);
    SetUseDiameter(false);
    if (Provide<SettingsStore>::Current())
        m_dgsData->LoadFromRegistry(ContextName);
    Freeze = 0;
    NextFreeze = 1;
}
