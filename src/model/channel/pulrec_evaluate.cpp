#include "model/ascan_evaluator.h"
#include "model/channel/pulrec.h"

bool CPulrec::EvaluateGates(CAScan& scan) const {
    return scan.Evaluated || CAScanEvaluator(*this).Evaluate(scan);
}

void CPulrec::EvaluateAll(std::span<CAScan* const> scans) const {
    CAScanEvaluator(*this).EvaluateAll(scans);
}

bool CPulrec::IsGateAlarmActive(int gate) const {
    if (gate != 0 && gate != 1)
        return false;
    const bool isA = gate == 0;
    const int alarmSwitch = GetParamInt(isA ? Param::AlarmSwitchA : Param::AlarmSwitchB);
    const int gateSwitch = GetParamInt(isA ? Param::aSwitch : Param::bSwitch);
    const bool withoutEcho = GetParamInt(isA ? Param::AlarmLogicA : Param::AlarmLogicB) != 0;
    const CAScanGateResult& result = isA ? CurrentAScan().GateA : CurrentAScan().GateB;
    return (alarmSwitch & gateSwitch) && HasFlank(result) != withoutEcho;
}

bool CPulrec::IsGateABelowZeroLine() const {
    return GetDisplayMode() == DisplayMode::RF && GetParamInt(Param::aThreshold) < 0;
}
