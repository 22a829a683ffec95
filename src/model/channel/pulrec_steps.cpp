#include "foundation/round.h"
#include "foundation/text.h"
#include "model/channel/channel_fields.h"
#include "model/preferences.h"

#include <cmath>

using enum Param;

namespace {

/// What a special rule answers: the next item, or one of the two below.
struct Next {
    constexpr explicit Next(int value) : Value(value) {}
    constexpr Next(ListItem auto item) : Value(int(item)) {}
    bool operator==(const Next&) const = default;
    int Value;
};
constexpr Next PlainStep(-1); ///< the parameter's own step
constexpr Next NoStep(-2);    ///< the value stays

} // namespace

static Next StepDisplay(CPulrec& channel, bool up) {
    using enum DisplayMode;
    const bool log = channel.LogDisplayAllowed;
    const bool spectrum = channel.SpectrumAllowed && channel.IsSpectrumAvailable();
    const DisplayMode display = channel.GetDisplayMode();
    if (up) {
        if (display == RF && !spectrum)
            return log ? Logarithmic : FullWave;
        return display == Spectrum && !log ? FullWave : PlainStep;
    }
    if (display == FullWave && !log)
        return spectrum ? Spectrum : RF;
    return display == Logarithmic && !spectrum ? RF : PlainStep;
}

// A step jumps over the groups of readouts that have nothing to show.
static Next StepMeasValue(CPulrec& channel, bool up) {
    using enum ReadoutKind;
    const bool a = channel.GetParamInt(aSwitch) != 0;
    const bool b = channel.GetParamInt(bSwitch) != 0;
    const bool curve = RatesAgainstCurve(channel.GetDacMode());
    const ReadoutKind value = channel.GetReadoutKind();
    if (up) {
        switch (value) {
        case Off:
            return a ? PlainStep : b ? TimeB : NoStep;
        case HeightA:
            return a && b ? PlainStep : !curve ? Off : a ? CurveLevelA : CurveLevelB;
        case HeightB:
            return a ? PlainStep : curve ? CurveLevelB : Off;
        case LevelBetween:
            return curve ? PlainStep : Off;
        case CurveLevelA:
            return channel.CanUseAws() ? Aws : b ? PlainStep : Off;
        default:
            return PlainStep;
        }
    }
    switch (value) {
    case Off:
        if (!a && !b)
            return NoStep;
        if (channel.CanUseAws())
            return Aws;
        if (curve)
            return b ? PlainStep : CurveLevelA;
        return a && b ? LevelBetween : b ? HeightB : HeightA;
    case TimeB:
        return a ? PlainStep : Off;
    case CurveLevelA:
        return a && b ? PlainStep : b ? HeightB : HeightA;
    default:
        return PlainStep;
    }
}

static Next StepDacPoints(CPulrec& channel, bool up) {
    if (channel.HasDbmm())
        return NoStep;
    if (!up) {
        channel.RemoveLastDacPoint();
        channel.Unfreeze();
        return PlainStep;
    }
    if (channel.GetParamInt(aSwitch) == 0 || channel.GetParamInt(DACPoints) >= MaxDacPoints)
        return NoStep;
    if (!channel.CanAddDacPoint()) {
        channel.SendOwnerDacMessage(DacRequest::TellNearEcho);
        return NoStep;
    }
    if (channel.Curves.DACLock && std::abs(channel.Curves.DACLockOffsetGain) > 0.01f) {
        channel.SendOwnerDacMessage(DacRequest::ReleaseLock);
        return NoStep;
    }
    channel.LeaveFreeze();
    if (channel.IsAutoGainRunning())
        return PlainStep;
    // The point is added when the gain has brought its echo to a good height.
    channel.AutoGainGateA(true);
    channel.SendOwnerDacMessage(DacRequest::PreparePoint);
    return NoStep;
}

static Next StepDacMode(CPulrec& channel, bool up) {
    const DacMode mode = channel.GetDacMode();
    if (channel.Curves.DacTcgSwitchOnly)
        return mode == DacMode::Curve ? DacMode::Tcg : DacMode::Curve;
    const bool hasCurve = channel.GetParamInt(DACPoints) >= 2;
    switch (mode) {
    case DacMode::Off:
        return up && hasCurve ? PlainStep : DacMode::Recording;
    case DacMode::Recording:
        return up || !hasCurve ? DacMode::Off : PlainStep;
    case DacMode::Dgs:
        return NoStep;
    default:
        return PlainStep;
    }
}

static Next StepDacCurve(CPulrec& channel, bool up) {
    const DacMode mode = channel.GetDacMode();
    const bool hasCurve = RatesAgainstCurve(mode);
    const bool isLast = !up && channel.GetParamInt(DacCurve) == 1;
    return hasCurve && channel.GetDisplayMode() != DisplayMode::RF && !isLast ? PlainStep : NoStep;
}

static Next StepIEActive(CPulrec& channel, bool) {
    channel.EndGateView();
    return PlainStep;
}

static constexpr struct {
    Param Id;
    Next (*Step)(CPulrec& channel, bool up);
} SpecialRules[] = {
    {Display, StepDisplay}, {MeasValue, StepMeasValue}, {DACPoints, StepDacPoints},
    {DACMode, StepDacMode}, {DacCurve, StepDacCurve},   {IEActive, StepIEActive},
};

static bool StepSpecially(CPulrec& channel, Param param, bool up) {
    for (const auto& rule : SpecialRules) {
        if (rule.Id != param)
            continue;
        CPulrecParam& p = channel.At(param);
        if (up ? !p.CanIncrease() : !p.CanDecrease())
            return true;
        const Next next = rule.Step(channel, up);
        if (next.Value >= 0)
            p.SetValue(float(next.Value));
        return next != PlainStep;
    }
    return false;
}

bool CPulrec::IncreaseSpecial(Param param) {
    return StepSpecially(*this, param, true);
}

bool CPulrec::DecreaseSpecial(Param param) {
    return StepSpecially(*this, param, false);
}

/// What is chosen is meant as it stands, neither a part of a gate nor a tenth more.
static void LeaveViews(CPulrec& channel, Param param) {
    const bool isOwnDelay = param == DisplayDelay && !channel.FollowsInterfaceEcho();
    if (param != Range && param != USVelocity && !isOwnDelay)
        return;
    channel.EndGateView();
    channel.At(param).EndPeek();
}

void CPulrec::StepParamUp(Param param) {
    if (!IsParam(param))
        return;
    LeaveViews(*this, param);
    const float old = GetParamFloat(param);
    if (!IncreaseSpecial(param))
        At(param).StepUp();
    OnParamIncreased(old, param);
}

void CPulrec::StepParamDown(Param param) {
    if (!IsParam(param))
        return;
    LeaveViews(*this, param);
    const float old = GetParamFloat(param);
    if (!DecreaseSpecial(param))
        At(param).StepDown();
    OnParamDecreased(old, param);
}

/// A point comes from an echo and goes by itself, so a typed count is steps: down to the count, but
/// up only one, which looks for the next echo.
void CPulrec::TypeDacPoints(int count) {
    int before = GetParamInt(DACPoints);
    if (count > before)
        StepParamUp(DACPoints);
    while (count < before) {
        StepParamDown(DACPoints);
        const int now = GetParamInt(DACPoints);
        if (now == before)
            return;
        before = now;
    }
}

void CPulrec::ChangeParamValue(Param param, float value) {
    if (!IsParam(param) || !std::isfinite(value))
        return;
    LeaveViews(*this, param);
    if (param == ProbeDelay) // of another probe; steps trim it by the echo in the gate
        EndGateView();
    if (param == DACPoints)
        return TypeDacPoints(RoundToInt(double(value)));
    const float old = GetParamFloat(param);
    const bool up = value > old;
    if (!(up ? IncreaseSpecial(param) : DecreaseSpecial(param)))
        At(param).SetValue(value);
    if (up)
        OnParamIncreased(old, param);
    else
        OnParamDecreased(old, param);
    MarkParamChanged(param);
    ApplyParamChanges();
}

void CPulrec::StepGain(bool up) {
    CPulrecParam& gain = At(Gain);
    if (!gain.IsEnabled())
        return;
    const float step = GetAppPreferences().GetGainStep();
    gain.SetValue(gain.GetValue() + (up ? step : -step));
    OnGainChanged();
}

void CPulrec::OnGainChanged() {
    SetTemplateMode(false);
    MarkParamChanged(Gain);
    if (Freeze == FreezeMode::PeakHold && !InWideWindow)
        LeaveFreeze();
    if (Curves.DACLock && GetDacMode() == DacMode::Recording) {
        Curves.DACLockOffsetGain = Curves.DACLockOriginalGain - GetParamFloat(Gain);
        SendValue(Gain, GetParamFloat(Gain)); // the instrument hears of it again
    }
    Settle();
    RebuildDacTable();
    ApplyParamChanges();
}

void CPulrec::SetFreezeMode(FreezeMode state) {
    if (state > FreezeMode::PeakHold)
        return;
    // The A-scan of a file makes room for new ones.
    const bool leavesFile = !Recorded && state != FreezeMode::Frozen && ShowsAScanOfFile(*this);
    if (!Recorded && state != FreezeMode::Frozen) {
        RecordedAScanLogic = FrozenAScanLogic = -1;
        Gps.reset(); // it was the place of the frozen one
    }
    Freeze = state;
    if (state != FreezeMode::PeakHold)
        BringGateABack();
    if (leavesFile && state == FreezeMode::PeakHold)
        m_currentAScan->Reset(); // else its echoes would be held, too
    Settle();
    if (leavesFile)
        TellInstrumentLimits(*this);
    Send(m_ownerWindow, {MessageId::ParamValue, int(FreezeState)});
    SendValue(FreezeState, float(int(state)));
    ApplyParamChanges();
    if (Recorded || state == FreezeMode::Frozen)
        return;
    const bool waited = At(IEActive).IsCovered(); // for a new A-scan
    OnIEGateCapability();
    if (waited && FollowsInterfaceEcho())
        Send(m_ownerWindow,
             {MessageId::LeftByMode, int(Text::GateHasWaited), std::vector{IEActive}});
}

FreezeMode CPulrec::NextFreeze() const {
    if (Freeze == FreezeMode::Live)
        return FreezeMode::Frozen;
    const bool canHoldPeaks = IsRectified(GetDisplayMode()) && !FollowsInterfaceEcho();
    return Freeze == FreezeMode::Frozen && canHoldPeaks ? FreezeMode::PeakHold : FreezeMode::Live;
}

void CPulrec::Unfreeze() {
    if (!Recorded && !InWideWindow)
        LeaveFreeze();
}

void CPulrec::LeaveFreeze() {
    if (Freeze != FreezeMode::Live)
        SetFreezeMode(FreezeMode::Live);
}

bool CPulrec::CanUseAws() const {
    const bool inches = InInches();
    const float dbmm = GetParamFloat(DBMM);
    const int velocity = GetParamInt(USVelocity);
    const bool isSteel = inches ? velocity >= 126 && velocity <= 133 // shear waves
                                : velocity >= 3200 && velocity <= 3400;
    const bool isDbmm =
        inches ? std::abs(dbmm - 2.01f) <= 0.001f : std::abs(dbmm - 0.079f) <= 0.0001f;
    return isDbmm && isSteel && GetMeasMode() == MeasuringMode::Peak && GetParamInt(Angle) > 0 &&
           GetDacMode() == DacMode::Curve;
}

bool CPulrec::IsSpectrumAvailable() const {
    constexpr int longestTrace = 8000;
    const bool hasOldTrace = Freeze == FreezeMode::Frozen || Recorded;
    if (GetDisplayMode() != DisplayMode::Spectrum && hasOldTrace &&
        Spectrum.FFTAPC != m_currentAScan->SampleCount())
        return false;
    const DacMode dacMode = GetDacMode();
    return ExpectedAScan().Samples <= longestTrace && !HasGateGain(BitGateA) &&
           !HasGateGain(BitGateB) && dacMode != DacMode::Curve && dacMode != DacMode::Tcg;
}
