#include "setup/pulser/readiness.h"

#include "foundation/text.h"
#include "setup/pulser/button_states.h"

std::vector<Text> UnmetConditions(unsigned conditions, const CPulrec& channel,
                                  const ScannerStatus& scanner) {
    if (channel.Freeze == FreezeMode::Frozen && !channel.Recorded) {
        CPulrec thawed;
        thawed.CopyFrom(channel);
        thawed.LeaveFreeze();
        return UnmetConditions(conditions, thawed, scanner);
    }
    const DisplayMode display = channel.GetDisplayMode();
    const bool angled = channel.GetParamInt(Param::Angle) != 0;
    const bool inRange = channel.IsGateInRange(0);
    const bool viewed = channel.GateView.ShowsGate();
    const struct {
        unsigned Condition;
        bool Met;
        Text Reason;
    } checks[] = {
        {Needs::GateAInRange, inRange, Text::GateAMustBeVisible},
        {Needs::FullWave, display == DisplayMode::FullWave, Text::DisplayMustBeFullWave},
        {Needs::NoSpectrum, display != DisplayMode::Spectrum, Text::NoScanInFft},
        {Needs::NoLogDisplay, display != DisplayMode::Logarithmic, Text::NoScanInLogarithmic},
        {Needs::Spectrum, display == DisplayMode::Spectrum, Text::DisplayMustBeFft},
        {Needs::StraightBeam, !angled, Text::AngleMustBeZero},
        {Needs::GateAWidth, channel.GetParamFloat(Param::aWidth) > 0, Text::GateAWidthIsZero},
        {Needs::RFDisplay, display == DisplayMode::RF, Text::DisplayMustBeRf},
        {Needs::ProbeSignal, scanner.ProbeSignal, Text::ProbeSignalLost},
        {Needs::Motor, scanner.MotorController, Text::MotorNotConnected},
        {Needs::Motor, !scanner.MotorController || scanner.MotorProgram,
         Text::WaitingForMotorProgram},
        {Needs::GateAInRangeIfOn, inRange || channel.GetParamInt(Param::aSwitch) != 1,
         Text::GateAMustBeVisible},
        {Needs::NoStandardLevel, !channel.HasStandardLevel(), Text::StandardLevelMustBeOff},
        {Needs::NoAngledStandardLevel, !channel.HasStandardLevel() || !angled,
         Text::NoStandardLevelWithAngle},
        {Needs::NoInterfaceGate, !channel.FollowsInterfaceEcho(), Text::IeGateMustBeOff},
        {Needs::NoGateView, !viewed, Text::GateViewMustBeOff},
        {Needs::SurfaceInAScans, !viewed || !channel.FollowsInterfaceEcho(),
         Text::GateViewMustBeOff},
    };
    std::vector<Text> reasons;
    for (const auto& check : checks)
        if ((conditions & check.Condition) && !check.Met)
            reasons.push_back(check.Reason);
    return reasons;
}
