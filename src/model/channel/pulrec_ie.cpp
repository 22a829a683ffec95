#include "foundation/round.h"
#include "model/channel/channel_fields.h"
#include "model/echo_path.h"

#include <algorithm>
#include <array>
#include <cmath>

DisplayWindow OwnDisplay(const CPulrec& channel) {
    DisplayWindow window = channel.GetDisplayWindow();
    const CPulrecParam& range = channel.At(Param::Range);
    window.Range = std::clamp(range.OwnValue(), range.Min(), range.Max());
    return window;
}

namespace {

constexpr float LatestIEGate = 400;
constexpr int ShownPoints = 400;
constexpr int ShownTofdPoints = 1600;

bool IsSame(float time, float other) {
    return std::abs(time - other) < 0.0001F;
}

float WholeSamples(float time) {
    return std::round(time * SamplesPerMicrosecond) / SamplesPerMicrosecond;
}

bool Fits(const CPulrec& channel, float length) {
    return InterfacePartFits(length, OwnDisplay(channel).SampleCount(),
                             channel.At(Param::TofdMode).OwnValue() != 0 ? ShownTofdPoints
                                                                         : ShownPoints);
}

/// How much of a gate that is cut lies before the surface; half of one that will be.
float GateBefore(const CPulrec& channel, float surface) {
    const CPulrecParam &start = channel.At(Param::IEStart), &end = channel.At(Param::IEEnd);
    const float length = end.GetValue() - start.GetValue();
    const float share = (surface - start.GetValue()) / length;
    const bool isCut = length < end.OwnValue() - start.OwnValue();
    return isCut && share >= 0 && share <= 1 ? share : 0.5F;
}

} // namespace

void KeepDelaysOfEcho(CPulrec& channel, float surface) {
    CPulrecParam &probe = channel.At(Param::ProbeDelay), &display = channel.At(Param::DisplayDelay);
    const SurfaceEcho echo = channel.CurrentAScan().Surface.value_or(SurfaceEcho());
    surface += echo.Peak;
    if (IsSame(display.OwnValue(), probe.OwnValue()))
        display.TakeOwnValue(surface);
    probe.TakeOwnValue(surface);
}

// --- The gate in which the instrument looks for the interface echo

void CPulrec::SetIEGateTimes(float start, float end) {
    if (FollowsInterfaceEcho() && !Fits(*this, end - start))
        return;
    for (const auto& [param, time] : {std::pair(Param::IEStart, start), {Param::IEEnd, end}}) {
        CPulrecParam& p = At(param); // its limits are those of the gate before
        p.SetLimits(std::min(p.Min(), time), std::max(p.Max(), time));
        p.SetValue(time);
    }
    Settle();
}

bool CPulrec::IEGateFits() const {
    return Fits(*this, GetParamFloat(Param::IEEnd) - GetParamFloat(Param::IEStart));
}

/// While the gate is on, a display that is shorter cuts it: the instrument looks for the echo no
/// longer than that lasts.
void CPulrec::SettleIEGate() {
    CPulrecParam &start = At(Param::IEStart), &end = At(Param::IEEnd);
    if (Recorded) { // whose file has the limits, too
        for (CPulrecParam* param : {&start, &end})
            param->SetLimits(param->Min(), param->Max());
        return;
    }
    const float first = start.OwnValue(), last = end.OwnValue();
    const auto duration = float(OwnDisplay(*this).Duration());
    float earliest = ShortestIEGate, latest = LatestIEGate + duration;
    if (FollowsInterfaceEcho() && Fits(*this, last - first)) {
        earliest = std::max(earliest, last - duration);
        latest = first + duration;
    } else if (FollowsInterfaceEcho()) {
        // A surface that comes too late is told, one that came before the search isn't. So this
        // begins as it was set if it well reaches the last echo then, and else around that. The
        // echo keeps its share of a gate that is cut: so what this finds doesn't move it, and
        // A-scans from before a change tell the surface rightly.
        const Surface surface =
            m_surface.value_or(At(Param::DisplayDelay).OwnValue() + duration / 2);
        const bool reaches = m_surface && first <= surface && surface < first + 0.9F * duration;
        const float around = WholeSamples(surface - surface.GateBefore * duration);
        earliest = reaches ? first : std::clamp(around, first, std::max(first, last - duration));
        latest = earliest + duration;
    }
    end.SetLimits(std::max(first, earliest) + ShortestIEGate, latest);
    start.SetLimits(earliest, std::min(end.GetValue() - ShortestIEGate, LatestIEGate));
}

void CPulrec::OnIEGateCapability() {
    if (!Live || DgsPanelOpen || DgsApplied || Freeze == FreezeMode::Frozen)
        return; // this waits for their end
    CPulrecParam& gate = At(Param::IEActive);
    const float before = gate.GetValue();
    const bool available = CurrentInstrument().IEAvailable;
    if (available ? gate.IsCovered() : before != 0)
        EndGateView(); // gates count from another place then
    RestInterfaceGate(*this);
    if (gate.GetValue() == before)
        return;
    TellInstrumentLimits(*this);
    OnParamDecreased(before, Param::IEActive); // this tells more, where it tells anything
}

void CPulrec::OnInstrumentIEFlags() {
    GateView.InForce = GateView.ShowsGate();
    Settle();
    UpdateGates(AllGates);
    RebuildDacTable();
    Send(OwnerWindow(), {MessageId::IeFlagsTaken});
}

// --- Sample counts

int CPulrec::GetIESampleCount() const {
    float length = GetParamFloat(Param::IEEnd) - GetParamFloat(Param::IEStart);
    if (GateView.ShowsGate())
        length += GateView.GVIEOffset;
    return std::max(RoundToInt(length * SamplesPerMicrosecond), 0);
}

AScanLayout CPulrec::ExpectedAScan() const {
    const int samples = GetDisplayWindow().SampleCount();
    const int most = GetParamInt(Param::TofdMode) == 1 ? ShownTofdPoints : ShownPoints;
    if (!Recorded && FollowsInterfaceEcho())
        return LayOutAScan(samples, GetIESampleCount(), most);
    // The spectrum uses every sample.
    const int shown = GetDisplayMode() == DisplayMode::Spectrum
                          ? std::min(samples & ~1, AScanLayout::MaxPoints)
                          : std::min(samples, most);
    return {.Samples = samples, .Shown = shown, .Requested = shown};
}

int CPulrec::ShownSamples() const {
    const int own = m_currentAScan->SampleCount();
    return own > 0 ? own : ExpectedAScan().Shown;
}

// --- Tracking

void CPulrec::TrackInterfaceEcho(float time) {
    if (!CurrentInstrument().IEAvailable || DgsApplied || Freeze != FreezeMode::Live ||
        !FollowsInterfaceEcho())
        return;
    const bool seen = time != 0;
    if (!seen && m_surface)
        return; // the last one counts until the next one comes
    const std::array before{GetParamFloat(Param::DisplayDelay), GetParamFloat(Param::ProbeDelay)};
    if (seen) {
        const float surface = std::max(time - (InGateView() ? GateView.GVIEOffset : 0), 0.0F);
        m_surface = {IsSame(surface, before[1]) ? before[1] : surface, GateBefore(*this, surface)};
    }
    SettleDelays();
    const bool moved = !IsSame(before[0], GetParamFloat(Param::DisplayDelay)) ||
                       !IsSame(before[1], GetParamFloat(Param::ProbeDelay));
    if (std::optional<float>& known = Curves.Anchor.Surface; seen && !known) {
        known = m_surface; // made without the gate, the curve lies right as it is
    } else if (seen && !Curves.Anchor.MadeWithoutGate) {
        constexpr float Exact = 4096; // steps of a microsecond that add up without a remainder,
        const float way = std::round((*m_surface - *known) * Exact) / Exact; // however many come
        MoveCurve(*this, way);
        *known += way;
    }
    if (!moved) {
        if (seen)
            ConfirmCurveStart();
        return;
    }
    UpdateGates(AllGates);
    const int unconfirmed = Curves.Anchor.Unconfirmed; // only a new setting asks for more
    RebuildDacTable();
    Curves.Anchor.Unconfirmed = std::max(unconfirmed - int(seen), 0);
    MarkParamChanged(Param::DisplayDelay);
    ApplyParamChanges();
}
