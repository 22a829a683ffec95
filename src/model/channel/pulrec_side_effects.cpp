#include "foundation/round.h"
#include "model/channel/channel_fields.h"

#include <algorithm>
#include <cstdlib>

using enum Param;

namespace {
namespace follow_ups {

/// A parameter that was stepped or typed, and what it was before.
struct Change {
    Param Id;
    float Old;
    bool Up;               ///< false also when it stayed
    bool Finished = false; ///< nothing shall follow any more
};

using FollowUp = void (*)(CPulrec& channel, Change& change);

// --- Small ones, from which the table below is made

constexpr FollowUp Mark = [](CPulrec& c, Change& change) { c.MarkParamChanged(change.Id); };
constexpr FollowUp Thaw = [](CPulrec& c, Change&) { c.Unfreeze(); };
constexpr FollowUp ThawAlways = [](CPulrec& c, Change&) { c.LeaveFreeze(); };
constexpr FollowUp GateA = [](CPulrec& c, Change&) { c.UpdateGates(CPulrec::BitGateA); };
constexpr FollowUp GateB = [](CPulrec& c, Change&) { c.UpdateGates(CPulrec::BitGateB); };
constexpr FollowUp GateIE = [](CPulrec& c, Change&) { c.UpdateGates(CPulrec::BitGateIE); };
constexpr FollowUp AllGates = [](CPulrec& c, Change&) { c.UpdateGates(CPulrec::AllGates); };
constexpr FollowUp GateALimits = [](CPulrec& c, Change&) { c.UpdateGateALimits(); };
constexpr FollowUp DacTable = [](CPulrec& c, Change&) { c.RebuildDacTable(); };
constexpr FollowUp DacGateGain = [](CPulrec& c, Change&) { c.RecheckDacGateGain(); };
constexpr FollowUp DgsCurves = [](CPulrec& c, Change&) { c.RecomputeDgsCurves(); };
constexpr FollowUp TopFrequency = [](CPulrec& c, Change&) { c.UpdateFftLimits(); };
constexpr FollowUp SpectrumLimits = [](CPulrec& c, Change&) { c.KeepSpectrumBand(); };
constexpr FollowUp SpectrumLength = [](CPulrec& c, Change&) { c.ComputeFFTLength(); };
constexpr FollowUp NewGain = [](CPulrec& c, Change&) { c.OnGainChanged(); };
constexpr FollowUp SendCut = [](CPulrec& c, Change&) { c.SendHighCut(); };
constexpr FollowUp SendLowCut = [](CPulrec& c, Change&) { c.SendLowCut(); };
constexpr FollowUp PulseWidthLimit = [](CPulrec& c, Change&) { c.UpdatePulseWidthLimit(); };
constexpr FollowUp AlarmPage = [](CPulrec& c, Change&) { c.UpdateAlarmPage(); };
constexpr FollowUp NewDacMode = [](CPulrec& c, Change&) { c.ApplyDacMode(c.GetDacMode()); };

/// How wide an echo is tells its size only with the factor that belongs to this pulse and range.
constexpr FollowUp EchoWidth = [](CPulrec& c, Change& change) {
    if (c.GetParamFloat(change.Id) != change.Old)
        c.At(APIK).ForceValue(0);
};
constexpr FollowUp MarkIfRecorded = [](CPulrec& c, Change& change) {
    if (c.Recorded)
        c.MarkParamChanged(change.Id);
};
constexpr FollowUp AnnounceRange = [](CPulrec& c, Change&) {
    Send(c.OwnerWindow(), {MessageId::RangeReapplied});
};
constexpr FollowUp SendTofAccuracy = [](CPulrec& c, Change&) {
    if (c.MaySend())
        Instrument()->SendExtraTofAccuracy(c.ChannelNumber, c.GetTOFAccuracy());
};

// --- Pulser and filter

void SkipShortPulse(CPulrec& c, Change& change) {
    if (c.GetParamInt(PulseShape) != 0 && c.GetParamInt(PulseWidth) == SpikePulse)
        c.At(PulseWidth).SetValue(change.Up ? 2 : 0);
    c.At(PulseShape).Enable(c.GetParamInt(PulseWidth) != SpikePulse);
}

void SwitchCuts(CPulrec& c, Change&) {
    const bool on = c.GetParamInt(Filter) != 0;
    for (const Param cut : {LowCut, HighCut}) {
        c.At(cut).Enable(on);
        if (on)
            c.SendValue(cut, c.GetParamFloat(cut));
    }
}

void LimitCuts(CPulrec& c, Change&) {
    SettleCuts(c);
}

// --- Range and delays

void LimitIEGate(CPulrec& c, Change&) {
    c.ClampIEGateToDisplay();
}

void LimitRange(CPulrec& c, Change&) {
    SettleRange(c);
}

void ThawForProbeDelay(CPulrec& c, Change& change) {
    if (change.Up)
        c.Unfreeze();
    else if (!c.Recorded)
        c.LeaveFreeze();
}

/// The surface of an A-scan that stands still was found by the gate as it was.
void ThawForIEGate(CPulrec& c, Change& change) {
    if (c.FollowsInterfaceEcho() && c.GetParamFloat(change.Id) != change.Old)
        c.Unfreeze();
}

void MoveIEGate(CPulrec& c, Change& change) {
    // The other end of a gate that the display has cut stays where it is seen.
    c.At(change.Id == IEStart ? IEEnd : IEStart).Adopt();
    const bool fits = !c.FollowsInterfaceEcho() || c.IEGateFits();
    if (!fits)
        c.At(change.Id).SetValue(change.Old);
    c.ClampIEGateToDisplay();
    c.SettleDelays();
    c.RebuildDacTable(); // before the first echo the display begins with the gate
    if (c.InGateView()) {
        if (c.MaySend())
            Instrument()->SendIEGate(c.GetIESampleCount());
        c.SetParamValue(Range, c.GetParamFloat(Range));
        change.Finished = true;
    } else if (fits) {
        c.UpdateGates(CPulrec::BitGateIE);
        c.MarkParamChanged(change.Id);
    }
}

void SwitchIEGate(CPulrec& c, Change&) {
    c.ClampIEGateToDisplay();
    c.SettleDelays();
    c.UpdateGates(CPulrec::AllGates);
    c.RebuildDacTable();
    c.UpdateFftLimits();
    c.Spectrum.FFTAPC = 0; // as many samples as it had may be too few for one now
}

// --- Display

void ShowReadout(CPulrec& c) {
    const float before = c.GetParamFloat(MeasValue);
    SettleReadout(c);
    if (c.GetParamFloat(MeasValue) != before)
        c.MarkParamChanged(MeasValue);
}

void LeaveDisplay(CPulrec& c, DisplayMode display) {
    if (display == DisplayMode::RF && c.GetDacMode() == DacMode::Curve) {
        c.At(DacCurve).Enable(true);
        c.At(DacCurve).SetValue(1);
    }
}

void EnterDisplay(CPulrec& c, DisplayMode display) {
    if (display == DisplayMode::Logarithmic) {
        c.RestGateView();
    } else if (display == DisplayMode::RF && c.GetDacMode() == DacMode::Curve) {
        c.At(DacCurve).SetAndLock(1);
    }
}

void ChangeDisplay(CPulrec& c, Change& change) {
    const auto before = DisplayMode(RoundToInt(double(change.Old)));
    const DisplayMode now = c.GetDisplayMode();
    if (before == now)
        return;
    LeaveDisplay(c, before);
    EnterDisplay(c, now);
    CoverForDisplay(c);
    ShowReadout(c); // which may have lost its gate, or found it again
    c.UpdateGates(CPulrec::AllGates);
    if (before == DisplayMode::Logarithmic)
        c.ResumeGateView();
    if (now == DisplayMode::Spectrum)
        c.SelectPage(CPulrec::SpectrumPage);
    else if (before == DisplayMode::Spectrum)
        c.SelectPage(CPulrec::ReceiverPage);
}

// --- Gates and readouts

void KeepThresholdOffZero(CPulrec& c, Change& change) {
    if (c.GetDisplayMode() == DisplayMode::RF && std::abs(c.GetParamInt(change.Id)) <= 4)
        c.At(change.Id).SetValue(change.Up ? 5 : -5);
}

/// What is chosen while another value waits for its gate, its range or the end of a mode takes its
/// place.
void ChooseInstead(CPulrec& c, Change& change) {
    CPulrecParam& param = c.At(change.Id);
    if (!param.IsCovered() || !param.IsEnabled()) // else nothing could be chosen
        return;
    const float chosen = param.GetValue();
    param.Uncover();
    param.SetValue(chosen);
}

void SwitchGateA(CPulrec& c, Change&) {
    const bool on = c.GetParamInt(aSwitch) != 0;
    ShowReadout(c);

    CPulrecParam& points = c.At(DACPoints); // recorded from the echoes in gate A
    const bool records = !c.HasDbmm() && c.GetDacMode() == DacMode::Recording;
    points.Enable(records);
    if (records)
        points.SetMax(on ? MaxDacPoints : points.GetValue());
    if (!on && !c.Recorded)
        c.SetGateAView(false);
}

void SwitchGateB(CPulrec& c, Change&) {
    const bool on = c.GetParamInt(bSwitch) != 0;
    ShowReadout(c);
    if (!on && !c.Recorded)
        c.SetGateBView(false);
}

void MeasureFrozenAScan(CPulrec& c, Change&) {
    if (c.Freeze != FreezeMode::Frozen || !c.CurrentAScan().HasSamples())
        return;
    CAScan scan = c.CurrentAScan();
    scan.SetProcParams({});
    c.SetCurrentAScan(scan);
}

void MarkIfStill(CPulrec& c, Change& change) {
    if (c.Recorded || c.Freeze == FreezeMode::Frozen)
        c.MarkParamChanged(change.Id);
}

void BendBeam(CPulrec& c, Change& change) {
    if (change.Id == Angle && c.GetParamInt(Angle) == 0)
        return;
    if (c.GetParamInt(UseDiameter) > 0)
        c.SetUseDiameter(true);
    else if (c.GetParamInt(UseThickness) > 0)
        c.SetUseThickness(true);
}

// --- DAC

void CountDacPoints(CPulrec& c, Change& change) {
    const int count = c.GetParamInt(DACPoints);
    if (count == RoundToInt(double(change.Old)))
        return;
    c.RebuildDacTable();
    if (change.Up && count == 2) { // the first two points make a curve
        c.At(DacCurve).SetAndLock(1);
        c.ClearCurveOffsets();
    } else if (!change.Up && count == 1) {
        c.ClearCurveOffsets();
        c.At(DacCurve).SetAndLock(0);
    }
    if (!change.Up && c.GetParamInt(aSwitch) == 0)
        c.At(DACPoints).SetMax(c.GetParamFloat(DACPoints));
    c.UpdateParamLocks(); // the curve holds for this pulse and filter only
    c.MarkParamChanged(DACPoints);
}

void SpreadCurves(CPulrec& c, Change&) {
    const int choice = c.GetParamInt(DacCurve);
    if (choice < 1)
        return;
    c.SetParamValue(Curve1, float(choice - 1));
    c.SetParamValue(Curve2, float(1 - choice));
    c.SetParamValue(Curve3, 0);
}

void ChangeDbmm(CPulrec& c, Change& change) {
    const bool had = MakesCurve(change.Old);
    if (c.HasDbmm()) {
        if (c.Curves.DacGateGainMode) // the curve comes from the material, not from echoes
            c.SetDacGateGainMode(false);
        if (!had)
            c.SetDacPointsAside();
        c.RebuildDacTable();
    } else if (had) {
        c.BringDacPointsBack();
    }
    c.UpdateParamLocks();
}

void TakeDgsGain(CPulrec& c, Change&) {
    c.SetParamValue(Gain, c.GetParamFloat(DGSGain));
}

void TurnOnGainZone(CPulrec& c, Change& change) {
    (change.Id == AGain ? c.AGainOn : c.BGainOn) = true;
    c.OnGainChanged();
    if (change.Id == AGain)
        c.SendGainZoneAUpdate();
    else
        c.SendGainZoneBUpdate();
}

struct Row {
    Param Id;
    std::array<FollowUp, 12> FollowUps; ///< ends with a null
};

/// What follows from a change of each parameter, in this order. Parameters that are not here
/// concern nobody else.
constexpr Row Table[] = {
    {Tuning, {EchoWidth, Thaw}},
    {Damping, {EchoWidth, Thaw}},
    {PulseWidth, {SkipShortPulse, EchoWidth, Thaw}},
    {PRF, {Thaw}},
    {Gain, {NewGain}},
    {PulserMode, {EchoWidth, Thaw, Mark}},
    {Filter, {SwitchCuts, EchoWidth, Thaw}},
    {HighCut, {LimitCuts, SendCut, EchoWidth, Thaw}},
    {LowCut, {LimitCuts, SendLowCut, EchoWidth, Thaw}},
    {Frequency, {EchoWidth, Thaw}},
    {USVelocity,
     {AnnounceRange, LimitIEGate, LimitRange, AllGates, DacTable, TopFrequency, EchoWidth, Thaw,
      SendTofAccuracy, Mark}},
    {Range,
     {AnnounceRange, LimitIEGate, AllGates, DacTable, TopFrequency, EchoWidth, Thaw,
      SendTofAccuracy, Mark, GateALimits}},
    {DisplayDelay, {AllGates, DacTable, Thaw, Mark, GateALimits}},
    {Reject, {Mark}},
    {Display, {ChangeDisplay, DacGateGain, DacTable, Mark}},
    {HighFFT, {SpectrumLimits, SpectrumLength, Mark}},
    {LowFFT, {ChooseInstead, SpectrumLimits, SpectrumLength, Mark}},
    {ProbeDelay, {AllGates, DacTable, ThawForProbeDelay, MarkIfRecorded}},
    {aStart, {GateA, DacTable, Mark, DacGateGain}},
    {aSwitch, {SwitchGateA, DacGateGain, GateA, Mark}},
    {aWidth, {GateA, DacTable, Mark, DacGateGain}},
    {aThreshold, {KeepThresholdOffZero, GateA, Mark}},
    {bThreshold, {KeepThresholdOffZero, GateB, Mark}},
    {bStart, {GateB, DacTable, Mark}},
    {bSwitch, {SwitchGateB, GateB, Mark}},
    {bWidth, {GateB, DacTable, Mark}},
    {MatAtten, {DgsCurves, Mark}},
    {RefAtten, {DgsCurves, Mark}},
    {SetupGate, {AlarmPage}},
    {AlarmSwitchA, {Mark}},
    {AlarmSwitchB, {Mark}},
    {MeasValue, {ChooseInstead, MeasureFrozenAScan, Mark}},
    {MeasMode, {ChooseInstead, MeasureFrozenAScan, MarkIfStill}},
    {Angle, {BendBeam, Mark}},
    {DACPoints, {CountDacPoints}},
    {DACMode, {NewDacMode, Mark}},
    {DacCurve, {SpreadCurves, Mark}},
    {FiringLevel, {ThawAlways}},
    {Thickness, {BendBeam, MarkIfRecorded}},
    {Diameter, {BendBeam, MarkIfRecorded}},
    {DGSGain, {TakeDgsGain}},
    {DBMM, {ChangeDbmm, ThawAlways, Mark}},
    {BGain, {TurnOnGainZone}},
    {IEStart, {ThawForIEGate, MoveIEGate}},
    {IEEnd, {ThawForIEGate, MoveIEGate}},
    {IEActive, {SwitchIEGate, Thaw, Mark}},
    {IEThreshold, {ThawForIEGate, GateIE, Mark}},
    {PulseShape, {PulseWidthLimit, EchoWidth, Thaw}},
    {AGain, {TurnOnGainZone}},
};

bool IsOneOf(Param param, std::initializer_list<Param> params) {
    return std::ranges::find(params, param) != params.end();
}

/// An open template fits the set-up that it was made with; these may still change.
bool KeepsTemplate(const CPulrec& c, Param param) {
    return IsOneOf(param, {aStart, aSwitch, aWidth, aThreshold, bThreshold, bStart, bSwitch, bWidth,
                           MeasValue, MeasMode, HighFFT, LowFFT, FreezeState}) ||
           (c.Recorded && IsOneOf(param, {Gain, BGain, AGain}));
}

void FollowUpChange(CPulrec& c, Change change) {
    if (!KeepsTemplate(c, change.Id))
        c.SetTemplateMode(false);
    if (const auto row = std::ranges::find(Table, change.Id, &Row::Id); row != std::end(Table)) {
        for (auto followUp = row->FollowUps.begin(); *followUp && !change.Finished; ++followUp)
            (*followUp)(c, change);
        if (change.Finished)
            return;
    }
    // What is frozen stays as it was seen: no other A-scan would take its place.
    if (!IsOneOf(change.Id, {Gain, BGain, AGain, DisplayDelay, MeasValue}) &&
        c.Freeze == FreezeMode::Live)
        c.SetExtendedView(false);
    c.ApplyParamChanges();
}

} // namespace follow_ups
} // namespace

void CPulrec::OnParamIncreased(float old, Param param) {
    follow_ups::FollowUpChange(*this, {param, old, true});
}

void CPulrec::OnParamDecreased(float old, Param param) {
    follow_ups::FollowUpChange(*this, {param, old, false});
}
