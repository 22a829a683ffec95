#include "foundation/round.h"
#include "model/channel/pulrec.h"

#include <cmath>

using enum Param;

// What a special rule answers when it does not name the next value itself.
static constexpr int PlainStep = -1; ///< the parameter's own step
static constexpr int NoStep = -2;    ///< the value stays

static int StepDisplay(CPulrec& channel, bool up) {
    const bool log = channel.LogDisplayAllowed;
    const bool spectrum = channel.SpectrumAllowed && channel.IsSpectrumAvailable();
    const int display = channel.GetDisplayMode();
    if (up) {
        if (display == DisplayRF && !spectrum)
            return log ? DisplayLogarithmic : DisplayFullWave;
        return display == DisplaySpectrum && !log ? DisplayFullWave : PlainStep;
    }
    if (display == DisplayFullWave && !log)
        return spectrum ? DisplaySpectrum : DisplayRF;
    return display == DisplayLogarithmic && !spectrum ? DisplayRF : PlainStep;
}

// The readouts come in groups: 1..6 of gate A, 7..12 of gate B, 13..17 between the gates, 18 and
// 19 against the curve, 20 AWS. A step jumps over the groups that have nothing to show.
static int StepMeasValue(CPulrec& channel, bool up) {
    const bool a = channel.GetParamInt(aSwitch) != 0;
    const bool b = channel.GetParamInt(bSwitch) != 0;
    const int dacMode = channel.GetParamInt(DACMode);
    const bool curve = dacMode == DacCurveShown || dacMode == DacDgs;
    const int value = channel.GetParamInt(MeasValue);
    if (up) {
        switch (value) {
        case 0:
            return a ? PlainStep : b ? 7 : NoStep;
        case 6:
            return a && b ? PlainStep : !curve ? 0 : a ? 18 : 19;
        case 12:
            return a ? PlainStep : curve ? 19 : 0;
        case 17:
            return curve ? PlainStep : 0;
        case 18:
            return channel.CanUseAws() ? 20 : b ? PlainStep : 0;
        default:
            return PlainStep;
        }
    }
    switch (value) {
    case 0:
        if (!a && !b)
            return NoStep;
        if (channel.CanUseAws())
            return 20;
        if (curve)
            return b ? PlainStep : 18;
        return a && b ? 17 : b ? 12 : 6;
    case 7:
        return a ? PlainStep : 0;
    case 18:
        return a && b ? PlainStep : b ? 12 : 6;
    default:
        return PlainStep;
    }
}

static int StepDacPoints(CPulrec& channel, bool up) {
    if (channel.GetParamFloat(DBMM) > DbmmOff)
        return NoStep;
    if (!up) {
        channel.RemoveLastDacPoint();
        channel.Unfreeze();
        return PlainStep;
    }
    if (channel.GetParamInt(aSwitch) == 0 || !channel.CanAddDacPoint())
        return NoStep;
    if (channel.Curves.DACLock && std::abs(channel.Curves.DACLockOffsetGain) > 0.01f) {
        channel.SendOwnerDacMessage(3);
        return NoStep;
    }
    channel.LeaveFreeze();
    if (channel.AutoGainRunning)
        return PlainStep;
    // The point is added when the gain has brought its echo to a good height.
    channel.AutoGainGateA(true);
    channel.SendOwnerDacMessage(2);
    return NoStep;
}

static int StepDacMode(CPulrec& channel, bool up) {
    const int mode = channel.GetParamInt(DACMode);
    // The curve's offsets come back with it.
    if (mode == DacCurveShown && channel.GetDisplayMode() != DisplayRF)
        channel.SaveCurveOffsets();
    if (channel.Curves.DacTcgSwitchOnly)
        return mode == DacCurveShown ? DacTcg : DacCurveShown;
    const bool hasCurve = channel.GetParamInt(DACPoints) >= 2;
    switch (mode) {
    case DacOff:
        return up && hasCurve ? PlainStep : DacRecording;
    case DacRecording:
        if (channel.IsDacDbmmActive())
            channel.UpdateFirstDacPointSample();
        return up || !hasCurve ? DacOff : PlainStep;
    case DacDgs:
        return NoStep;
    default:
        return PlainStep;
    }
}

static int StepDacCurve(CPulrec& channel, bool up) {
    const int mode = channel.GetParamInt(DACMode);
    const bool hasCurve = mode == DacCurveShown || mode == DacDgs;
    const bool isLast = !up && channel.GetParamInt(DacCurve) == 1;
    return hasCurve && channel.GetDisplayMode() != DisplayRF && !isLast ? PlainStep : NoStep;
}

static int StepIEActive(CPulrec& channel, bool) {
    if (channel.GetParamInt(IEActive) == 0) { // the interface echo will move both
        channel.SaveLastDisplayDelay();
        channel.SaveLastProbeDelay();
    }
    return PlainStep;
}

static constexpr struct {
    Param Id;
    int (*Next)(CPulrec& channel, bool up);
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
        const int next = rule.Next(channel, up);
        if (next >= 0)
            p.SetValue(float(next));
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

void CPulrec::StepParamUp(Param param) {
    const float old = GetParamFloat(param);
    if (!IncreaseSpecial(param))
        At(param).StepUp();
    OnParamIncreased(old, param);
}

void CPulrec::StepParamDown(Param param) {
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
    if (!std::isfinite(value))
        return;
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

void CPulrec::OnGainChanged() {
    SetTemplateMode(0);
    MarkParamChanged(Gain);
    if (Freeze == 2 && !FreezeLocked)
        LeaveFreeze();
    if (Curves.DACLock && GetParamInt(DACMode) == DacRecording) {
        Curves.DACLockOffsetGain = Curves.DACLockOriginalGain - GetParamFloat(Gain);
        SetParamValue(Gain, GetParamFloat(Gain)); // the instrument hears of it again
    }
    RebuildDacTable();
    ApplyParamChanges();
}

void CPulrec::EnterFreezeState(int state, int next) {
    Freeze = state;
    NextFreeze = next;
    Send(m_ownerWindow, {MessageId::ParamValue, int(FreezeState)});
    SendValue(FreezeState, float(state));
    ApplyParamChanges();
}

void CPulrec::SetFreezeMode(int state) {
    if (state == 0) {
        EnterFreezeState(0, 1);
    } else if (state == 1) {
        const bool canHoldPeaks = GetDisplayMode() < DisplayRF && GetParamInt(IEActive) == 0;
        EnterFreezeState(1, canHoldPeaks ? 2 : 0);
    } else if (state == 2) {
        At(Display).Enable(true);
        EnterFreezeState(2, 0);
    }
}

int CPulrec::ReapplyFreezeMode() {
    SetFreezeMode(Freeze);
    return Freeze;
}

void CPulrec::Unfreeze() {
    if (!Recorded && !FreezeLocked)
        LeaveFreeze();
}

void CPulrec::LeaveFreeze() {
    if (Freeze != 0)
        EnterFreezeState(0, 1);
}

bool CPulrec::CanUseAws() const {
    const bool inches = MetricUnit != 0;
    const float dbmm = GetParamFloat(DBMM);
    const int velocity = GetParamInt(USVelocity);
    const bool isSteel = inches ? velocity >= 126 && velocity <= 133 // shear waves
                                : velocity >= 3200 && velocity <= 3400;
    const bool isDbmm =
        inches ? std::abs(dbmm - 2.01f) <= 0.001f : std::abs(dbmm - 0.079f) <= 0.0001f;
    return isDbmm && isSteel && GetMeasMode() == 1 && GetParamInt(Angle) > 0 &&
           GetParamInt(DACMode) == DacCurveShown;
}

bool CPulrec::IsSpectrumAvailable() const {
    constexpr int longestTrace = 8000;
    const bool hasOldTrace = Freeze == 1 || Recorded;
    if (GetDisplayMode() != DisplaySpectrum && hasOldTrace && Spectrum.FFTAPC != APC)
        return false;
    const int dacMode = GetParamInt(DACMode);
    return SampleCount <= longestTrace && !AGainOn && !BGainOn && dacMode != DacCurveShown &&
           dacMode != DacTcg;
}
