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
constexpr FollowUp RestGate = [](CPulrec& c, Change&) { RestInterfaceGate(c); };
constexpr FollowUp DacTable = [](CPulrec& c, Change&) { c.RebuildDacTable(); };
constexpr FollowUp DgsCurves = [](CPulrec& c, Change&) { c.RecomputeDgsCurves(); };
constexpr FollowUp NewGain = [](CPulrec& c, Change&) { c.OnGainChanged(); };
constexpr FollowUp SendCut = [](CPulrec& c, Change&) { c.SendHighCut(); };
constexpr FollowUp SendLowCut = [](CPulrec& c, Change&) { c.SendLowCut(); };
constexpr FollowUp AlarmPage = [](CPulrec& c, Change&) { c.UpdateAlarmPage(); };
constexpr FollowUp NewDacMode = [](CPulrec& c, Change&) { c.ApplyDacMode(); };

/// How wide an echo is tells its size only with the factor that belongs to this pulse and range.
constexpr FollowUp EchoWidth = [](CPulrec& c, Change& change) {
    if (c.GetParamFloat(change.Id) == change.Old || c.GetParamFloat(APIK) == 0)
        return;
    c.At(APIK).ForceValue(0);
    c.MarkParamChanged(APIK);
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
}

void SendCuts(CPulrec& c, Change&) {
    if (c.GetParamInt(Filter) != 0)
        for (const Param cut : {LowCut, HighCut})
            c.SendValue(cut, c.GetParamFloat(cut));
}

// --- Range and delays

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

/// The other end of a gate that the display has cut stays where it is seen.
void KeepOtherEnd(CPulrec& c, Change& change) {
    c.At(change.Id == IEStart ? IEEnd : IEStart).Adopt();
    if (c.FollowsInterfaceEcho() && !c.IEGateFits())
        c.At(change.Id).SetValue(change.Old);
}

/// The window of a view is set as a whole: what the wide one has cut is meant as it is seen.
void KeepOtherEdge(CPulrec& c, Change& change) {
    if (c.InWideWindow)
        c.At(change.Id == Range ? DisplayDelay : Range).Adopt();
}

void MoveIEGate(CPulrec& c, Change& change) {
    c.RebuildDacTable(); // before the first echo the display begins with the gate
    if (c.InGateView()) {
        c.SendIEGate();
        change.Finished = true;
    } else if (c.GetParamFloat(change.Id) != change.Old) {
        c.UpdateGates(CPulrec::BitGateIE);
        c.MarkParamChanged(change.Id);
    }
}

void SwitchIEGate(CPulrec& c, Change&) {
    c.UpdateGates(CPulrec::AllGates);
    c.RebuildDacTable();
    c.Spectrum.FFTAPC = 0; // as many samples as it had may be too few for one now
}

// --- Display

void ChangeDisplay(CPulrec& c, Change& change) {
    const auto before = DisplayMode(RoundToInt(double(change.Old)));
    const DisplayMode now = c.GetDisplayMode();
    if (before == now)
        return;
    if (now == DisplayMode::Logarithmic)
        c.RestGateView();
    c.UpdateGates(CPulrec::AllGates);
    if (before == DisplayMode::Logarithmic)
        c.ResumeGateView();
    if (now == DisplayMode::Spectrum)
        c.SelectPage(CPulrec::SpectrumPage);
    else if (before == DisplayMode::Spectrum)
        c.SelectPage(CPulrec::ReceiverPage);
    c.Unfreeze();
}

// --- Gates and readouts

void KeepThresholdOffZero(CPulrec& c, Change& change) {
    if (c.GetDisplayMode() == DisplayMode::RF && std::abs(c.GetParamInt(change.Id)) <= 4)
        c.At(change.Id).SetValue(change.Up ? 5 : -5);
}

/// Also while points are recorded, which has readouts of its own.
void ChooseReadout(CPulrec& c, Change& change) {
    if (!c.At(change.Id).IsEnabled()) // nothing could be chosen
        return;
    c.At(change.Id).Adopt();
    c.Curves.HasOwnReadout = c.CanRecordDacPoint();
}

void TurnOnGainZone(CPulrec& c, Change& change) {
    (change.Id == AGain ? c.AGainOn : c.BGainOn) = true;
}

void LeaveViewOfGateA(CPulrec& c, Change&) {
    if (c.GetParamInt(aSwitch) == 0 && !c.Recorded)
        c.SetGateAView(false);
}

void LeaveViewOfGateB(CPulrec& c, Change&) {
    if (c.GetParamInt(bSwitch) == 0 && !c.Recorded)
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
    if (change.Id != Angle || c.GetParamInt(Angle) != 0)
        c.UpdateCurvature();
}

// --- DAC

void CountDacPoints(CPulrec& c, Change& change) {
    const int count = c.GetParamInt(DACPoints);
    if (count == RoundToInt(double(change.Old)))
        return;
    c.RebuildDacTable();
    if (count == (change.Up ? 2 : 1)) // two points make a curve
        c.ClearCurveOffsets();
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
        if (!had)
            c.SetDacPointsAside();
        c.RebuildDacTable();
    } else if (had) {
        c.BringDacPointsBack();
    }
}

void TakeDgsGain(CPulrec& c, Change&) {
    c.SetParamValue(Gain, c.GetParamFloat(DGSGain));
}

constexpr FollowUp NewGateGain = [](CPulrec& c, Change& change) {
    c.OnGainChanged();
    if (change.Id == AGain)
        c.SendGainZoneAUpdate();
    else
        c.SendGainZoneBUpdate();
};

struct Row {
    Param Id;
    FollowUp Taken;                       ///< first of all: what the change means for what is set
    std::array<FollowUp, 10> FollowUps{}; ///< when the channel has settled; ends with a null
};

/// What follows from a change of each parameter, in this order. Parameters that are not here
/// concern nobody else.
constexpr Row Table[] = {
    {Tuning, {}, {EchoWidth, Thaw}},
    {Damping, {}, {EchoWidth, Thaw}},
    {PulseWidth, SkipShortPulse, {EchoWidth, Thaw}},
    {PRF, {}, {Thaw}},
    {Gain, {}, {NewGain}},
    {PulserMode, {}, {EchoWidth, Thaw, Mark}},
    // An A-scan of a file that stands still has finer cuts than the instrument.
    {Filter, {}, {Thaw, SendCuts, EchoWidth}},
    {HighCut, {}, {Thaw, SendCut, SendLowCut, EchoWidth}}, // which lies below it
    {LowCut, {}, {Thaw, SendLowCut, EchoWidth}},
    {Frequency, {}, {EchoWidth, Thaw}},
    {USVelocity, {}, {AnnounceRange, AllGates, DacTable, EchoWidth, Thaw, SendTofAccuracy, Mark}},
    {Range,
     KeepOtherEdge,
     {AnnounceRange, AllGates, DacTable, EchoWidth, Thaw, SendTofAccuracy, Mark}},
    {DisplayDelay, KeepOtherEdge, {AllGates, DacTable, Thaw, Mark}},
    {Reject, {}, {Mark}},
    {Display, {}, {ChangeDisplay, DacTable, Mark}},
    {HighFFT, {}, {Mark}},
    {LowFFT, {}, {Mark}},
    {ProbeDelay, {}, {AllGates, DacTable, ThawForProbeDelay, MarkIfRecorded}},
    {aStart, {}, {GateA, DacTable, Mark}},
    {aSwitch, {}, {LeaveViewOfGateA, GateA, Mark}},
    {aWidth, {}, {GateA, DacTable, Mark}},
    {aThreshold, KeepThresholdOffZero, {GateA, Mark}},
    {bThreshold, KeepThresholdOffZero, {GateB, Mark}},
    {bStart, {}, {GateB, DacTable, Mark}},
    {bSwitch, {}, {LeaveViewOfGateB, GateB, Mark}},
    {bWidth, {}, {GateB, DacTable, Mark}},
    {MatAtten, {}, {DgsCurves, Mark}},
    {RefAtten, {}, {DgsCurves, Mark}},
    {SetupGate, {}, {AlarmPage}},
    {AlarmSwitchA, {}, {Mark}},
    {AlarmSwitchB, {}, {Mark}},
    {MeasValue, ChooseReadout, {MeasureFrozenAScan, Mark}},
    {MeasMode, ChooseReadout, {MeasureFrozenAScan, MarkIfStill}},
    {Angle, {}, {BendBeam, Mark}},
    {DACPoints, {}, {CountDacPoints}},
    {DACMode, {}, {NewDacMode, Mark}},
    {DacCurve, {}, {SpreadCurves, Mark}},
    {FiringLevel, {}, {ThawAlways}},
    {Thickness, {}, {BendBeam, MarkIfRecorded}},
    {Diameter, {}, {BendBeam, MarkIfRecorded}},
    {DGSGain, {}, {TakeDgsGain}},
    {DBMM, {}, {ChangeDbmm, ThawAlways, Mark}},
    {BGain, TurnOnGainZone, {NewGateGain}},
    {IEStart, KeepOtherEnd, {ThawForIEGate, MoveIEGate}},
    {IEEnd, KeepOtherEnd, {ThawForIEGate, MoveIEGate}},
    {IEActive, RestGate, {SwitchIEGate, Thaw, Mark}},
    {IEThreshold, {}, {ThawForIEGate, GateIE, Mark}},
    {PulseShape, {}, {EchoWidth, Thaw}},
    {AGain, TurnOnGainZone, {NewGateGain}},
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
    const auto row = std::ranges::find(Table, change.Id, &Row::Id);
    if (row != std::end(Table) && row->Taken)
        row->Taken(c, change);
    c.Settle();
    if (row != std::end(Table))
        for (auto followUp = row->FollowUps.begin(); *followUp; ++followUp) {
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
