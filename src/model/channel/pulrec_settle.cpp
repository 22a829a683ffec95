#include "model/channel/channel_fields.h"
#include "model/channel/param_table.h"

#include <algorithm>

using enum Param;

// What follows from what is set, from the modes that are on and from what the instrument can do.
// Whichever way a channel came to its set-up, it is the same. Only delays that its file could not
// tell, because an interface echo covered them, stay as the latest echo leaves them.

namespace {

/// How far these go follows from others, or from the A-scan. A file may have brought other limits
/// of all the rest.
constexpr Param Dependent[] = {aThreshold, bThreshold,  IEThreshold, PulseWidth, LowCut,
                               HighCut,    Range,       IEStart,     IEEnd,      aStart,
                               aWidth,     DACPoints,   DacCurve,    Thickness,  LowFFT,
                               HighFFT,    DisplayDelay};

void Cover(CPulrecParam& param, bool covered, float value) {
    if (covered)
        param.Cover(value, CPulrecParam::Layer::Mode);
    else
        param.Uncover(CPulrecParam::Layer::Mode);
}

/// RF shows every sample, and the logarithmic display has neither gates nor a reject level.
void SettleDisplay(CPulrec& c) {
    const DisplayMode display = c.GetDisplayMode();
    const bool isRF = display == DisplayMode::RF;
    for (const Param gate : {aSwitch, bSwitch})
        Cover(c.At(gate), display == DisplayMode::Logarithmic, 0);
    Cover(c.At(Reject), isRF, 0);
    // Only RF has lower half waves. Elsewhere their thresholds are heights, until RF comes back.
    for (const Param id : GateThresholds) {
        CPulrecParam& threshold = c.At(id);
        const float set = threshold.OwnValue();
        Cover(threshold, !isRF && set < 0, -set);
        threshold.SetMin(isRF ? -95 : 5);
    }
}

/// What was recorded says how it was made, also when another instrument is connected now.
bool ShowsRecorded(const CPulrec& c) {
    return c.Recorded || ShowsAScanOfFile(c);
}

void SettlePulseAndFilter(CPulrec& c) {
    const auto last = float(c.GetParamInt(PulseShape) == 0 ? 112 : LongestPulse());
    c.At(PulseWidth).SetMax(ShowsRecorded(c) ? std::max(last, c.At(PulseWidth).OwnValue()) : last);

    const auto [lowest, highest, step] = ShowsRecorded(c) ? FineCuts : CutsOfInstrument();
    CPulrecParam &low = c.At(LowCut), &high = c.At(HighCut);
    low.SetLimits(lowest, std::clamp(high.OwnValue() - step, lowest, highest - step));
    high.SetLimits(lowest + step, highest);
}

/// The echo at the standard level has to stay in sight. A gate that another display leaves outside
/// waits there for the old one.
void SettleGateA(CPulrec& c) {
    CPulrecParam &start = c.At(aStart), &width = c.At(aWidth);
    auto [first, last] = start.WidestLimits();
    float longest = width.WidestLimits().second;
    if (c.Recorded) { // what follows from a recording may lie beyond what an operator can set
        first = std::min(first, start.OwnValue());
        last = std::max(last, start.OwnValue());
        longest = std::max(longest, width.OwnValue());
    }
    if (c.HasStandardLevel()) {
        const DisplayWindow piece = c.GetPieceWindow();
        const auto from = float(piece.PathOfTime(piece.Delay));
        const float to = from + piece.Range;
        first = std::min(from, start.OwnValue());
        last = std::max(to - width.OwnValue(), start.OwnValue());
        longest = std::max(to - start.OwnValue(), width.OwnValue());
    }
    start.SetLimits(first, last);
    width.SetMax(longest);
}

void SettleCurves(CPulrec& c) {
    const DacMode mode = c.GetDacMode();
    c.Curves.DACLock &= c.GetParamInt(DACPoints) > 1; // two points make a curve
    for (const Param offset : {Curve1, Curve2, Curve3})
        Cover(c.At(offset), !HasCurveOffsets(c), 0);
    // Only the recording of points waits for echoes. Other curves have as many as they need.
    if (mode != DacMode::Recording || c.HasDbmm() || c.DgsPanelOpen)
        c.At(DACPoints).SetMax(c.At(DACPoints).WidestLimits().second);
    if (c.Recorded)
        return;
    const bool isSet = mode == DacMode::Recording && c.GetParamInt(DACPoints) > 1;
    const bool isDrawn = isSet || RatesAgainstCurve(mode);
    const bool isAlone = isSet || c.GetDisplayMode() == DisplayMode::RF;
    Cover(c.At(DacCurve), !isDrawn || isAlone, isDrawn);
    c.At(DacCurve).SetMin(isDrawn);
}

bool NeedsGateA(ReadoutKind kind) {
    using enum ReadoutKind;
    return (kind >= TimeA && kind <= HeightA) || (kind >= TimeBetween && kind <= CurveLevelA);
}

bool NeedsGateB(ReadoutKind kind) {
    using enum ReadoutKind;
    return (kind >= TimeB && kind <= LevelBetween) || kind == CurveLevelB;
}

/// While points are recorded, echoes are compared at one gain, by their peaks. A gate without a
/// gain of its own has the channel's, and a readout waits for its gate and its curve.
void SettleGainsAndReadouts(CPulrec& c) {
    const bool records = c.CanRecordDacPoint();
    Cover(c.At(AGain), records || !c.AGainOn, c.GetParamFloat(Gain));
    Cover(c.At(BGain), records || !c.BGainOn, c.GetParamFloat(Gain));

    c.Curves.HasOwnReadout &= records;
    const bool byPeaks = records && !c.Curves.HasOwnReadout;
    Cover(c.At(MeasMode), byPeaks, ValueOf(MeasuringMode::Peak));
    const auto set = ReadoutKind(int(c.At(MeasValue).OwnValue()));
    const bool waits = (set >= ReadoutKind::CurveLevelA && !RatesAgainstCurve(c.GetDacMode())) ||
                       (c.GetParamInt(aSwitch) == 0 && NeedsGateA(set)) ||
                       (c.GetParamInt(bSwitch) == 0 && NeedsGateB(set));
    Cover(c.At(MeasValue), byPeaks || waits,
          ValueOf(byPeaks ? ReadoutKind::HeightA : ReadoutKind::Off));
}

/// A tube has a wall. A flat test piece is then again as thick, or as endless, as it was set.
void SettleTestPiece(CPulrec& c) {
    const bool isTube = c.GetParamInt(UseDiameter) != 0;
    Cover(c.At(UseThickness), isTube, 1);
    CPulrecParam& thickness = c.At(Thickness);
    thickness.SetMax(isTube ? c.GetParamFloat(Diameter) / 2 : thickness.WidestLimits().second);
}

} // namespace

void CPulrec::Settle() {
    constexpr Param Shown[] = {MeasValue, MeasMode, AGain, BGain};
    std::array<float, std::size(Shown)> before;
    std::ranges::transform(Shown, before.begin(), [this](Param p) { return GetParamFloat(p); });

    if (!Recorded)
        for (CPulrecParam& param : m_params)
            if (!std::ranges::count(Dependent, param.Id()))
                param.SetLimits(param.WidestLimits().first, param.WidestLimits().second);
    SettleDisplay(*this);
    SettlePulseAndFilter(*this);
    SettleDelays();
    SettleIEGate();
    SettleCurves(*this);
    SettleGateA(*this);
    SettleGainsAndReadouts(*this);
    SettleTestPiece(*this);
    UpdateFftLimits();
    for (int i = 0; i < ParamCount; ++i)
        At(Param(i)).Enable(IsOpen(Param(i)));

    for (size_t i = 0; i < before.size(); ++i)
        if (GetParamFloat(Shown[i]) != before[i])
            MarkParamChanged(Shown[i]);
}

bool CPulrec::IsOpen(Param param) const {
    if (Recorded && !IsEnabledOnRecordedChannel(param))
        return false;
    const DisplayMode display = GetDisplayMode();
    const DacMode mode = GetDacMode();
    // A curve holds for this pulse and filter, and that of a diagram for its probe.
    const bool hasCurve =
        RatesAgainstCurve(mode) || (mode == DacMode::Recording && GetParamInt(DACPoints) > 1);
    switch (param) {
    case Damping:
    case PulserMode:
    case Filter:
    case PulseWidth:
        return !hasCurve;
    case PulseShape:
        return !hasCurve && GetParamInt(PulseWidth) != SpikePulse;
    case PRF:
        return !hasCurve && PrfEnabled;
    case LowCut:
    case HighCut:
        return !hasCurve && GetParamInt(Filter) != 0;
    case Tuning:
    case Frequency:
    case USVelocity:
    case Angle:
    case Display:
    case DACMode:
        return !DgsApplied;
    case Range:
        return !InWideWindow || At(param).IsEnabled(); // whose owner decides
    case DisplayDelay:
        return InWideWindow ? At(param).IsEnabled() : !FollowsInterfaceEcho() && !DgsApplied;
    case ProbeDelay:
        return !FollowsInterfaceEcho() && !DgsApplied;
    case Reject:
        return display != DisplayMode::RF && display != DisplayMode::Logarithmic;
    case aSwitch:
    case bSwitch:
        return display != DisplayMode::Logarithmic;
    case aStart: // the gate that fills the display stays where it is
    case aWidth:
        return Recorded || !GateView.ShowsA();
    case bStart:
    case bWidth:
        return Recorded || !GateView.ShowsB();
    case MeasValue:
        return GetParamInt(aSwitch) != 0 || GetParamInt(bSwitch) != 0;
    case DACPoints:
        return mode == DacMode::Recording && !HasDbmm();
    case DacCurve:
        return RatesAgainstCurve(mode) && display != DisplayMode::RF;
    case Diameter:
        return GetParamInt(UseDiameter) != 0;
    case Thickness:
        return GetParamInt(UseThickness) != 0;
    case MTDSA: // the calibration goes from one to the other
    case MTDSB:
        return At(param).IsEnabled();
    default:
        return true;
    }
}

/// They are the echo's while the display follows it. A gate that is viewed has the whole display.
void CPulrec::SettleDelays() {
    const bool follows = FollowsInterfaceEcho();
    if (!follows && m_surface && (m_savedInModes & SavedBehindEcho))
        KeepDelaysOfEcho(*this, *m_surface);
    if (!follows)
        m_surface.reset();
    if (Recorded) // they are those of the recording
        return;
    // Before the first echo the display starts where the search does.
    Cover(At(ProbeDelay), follows, m_surface.value_or(GetParamFloat(IEStart)));

    const bool isViewed = GateView.ShowsGate();
    const auto [start, width] =
        GateView.ShowsA() ? std::pair(aStart, aWidth) : std::pair(bStart, bWidth);
    if (isViewed)
        GateView.GVIEOffset = float(GetDisplayWindow().TimeOfPath(GetParamFloat(start)));
    // The instrument has to confirm a view behind the echo.
    const bool atGate = follows ? InGateView() : isViewed;
    Cover(At(DisplayDelay), follows || atGate,
          GetParamFloat(ProbeDelay) + (atGate ? GateView.GVIEOffset : 0));
    if (!InWideWindow) { // else its owner decides
        const auto [least, most] = RangeLimits(GetParamFloat(USVelocity), InInches());
        const auto [earliest, latest] = At(DisplayDelay).WidestLimits();
        At(Range).SetLimits(least, most);
        At(DisplayDelay).SetLimits(earliest, latest);
    }
    Cover(At(Range), isViewed, GetParamFloat(width));
}
