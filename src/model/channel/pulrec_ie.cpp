#include "foundation/logger.h"
#include "foundation/round.h"
#include "model/channel/channel_fields.h"
#include "model/echo_path.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr float LatestIEGate = 400;
constexpr int ShownPoints = 400;
constexpr int ShownTofdPoints = 1600;

/// The display as it is without a view. What the operator sees for a while cuts no search.
DisplayWindow OwnDisplay(const CPulrec& channel) {
    DisplayWindow window = channel.GetDisplayWindow();
    if (const CPulrecParam& range = channel.At(Param::Range); range.IsCovered() || range.IsPeek())
        window.Range = range.OwnValue();
    return window;
}

bool IsSame(float time, float other) {
    return std::abs(time - other) < 0.0001F;
}

bool Fits(const CPulrec& channel, float length) {
    return InterfacePartFits(length, OwnDisplay(channel).SampleCount(),
                             channel.TofdView ? ShownTofdPoints : ShownPoints);
}

} // namespace

void KeepDelaysOfEcho(CPulrec& channel) {
    CPulrecParam &probe = channel.At(Param::ProbeDelay), &display = channel.At(Param::DisplayDelay);
    const SurfaceEcho echo = channel.CurrentAScan().Surface.value_or(SurfaceEcho());
    const float surface = probe.GetValue() + echo.Peak;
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
        p.SetMin(std::min(p.Min(), time));
        p.SetMax(std::max(p.Max(), time));
        p.SetValue(time);
    }
    ClampIEGateToDisplay();
}

bool CPulrec::IEGateFits() const {
    return Fits(*this, GetParamFloat(Param::IEEnd) - GetParamFloat(Param::IEStart));
}

void CPulrec::ClampIEGateToDisplay() {
    if (Recorded)
        return;
    CPulrecParam &start = At(Param::IEStart), &end = At(Param::IEEnd);
    const float first = start.OwnValue(), last = end.OwnValue();
    const DisplayWindow display = OwnDisplay(*this);
    const auto duration = float(display.Duration());
    float earliest = ShortestIEGate, latest = LatestIEGate + duration;
    if (FollowsInterfaceEcho() && Fits(*this, last - first)) {
        earliest = std::max(earliest, last - duration);
        latest = first + duration;
    } else if (FollowsInterfaceEcho()) {
        // A surface that comes too late is told, one that came before the search isn't. So this
        // begins as it was set if it reaches the last echo then, and else around that.
        const float surface = GetParamFloat(Param::ProbeDelay), now = start.GetValue();
        const auto reaches = [&](float from) {
            return m_surfaceSeen && from <= surface && surface < from + duration;
        };
        const float middle =
            m_surfaceSeen ? surface : At(Param::DisplayDelay).OwnValue() + duration / 2;
        earliest = reaches(first) ? first : reaches(now) ? now : middle - duration / 2;
        earliest = std::clamp(earliest, first, std::max(first, last - duration));
        latest = earliest + duration;
    }
    const std::array before{start.GetValue(), end.GetValue()};
    const std::array notified{std::exchange(start.NotifyOn, false),
                              std::exchange(end.NotifyOn, false)};
    start.SetMin(earliest);
    end.SetMax(latest);
    end.SetMin(std::max(first, earliest) + ShortestIEGate);
    start.SetMax(std::min(end.GetValue() - ShortestIEGate, LatestIEGate));
    start.NotifyOn = notified[0];
    end.NotifyOn = notified[1];
    for (const auto& [param, old] : {std::pair(&start, before[0]), {&end, before[1]}})
        param->Notify(CPulrecParam::StateBit |
                      (param->GetValue() != old ? CPulrecParam::ValueBit : 0));
}

void CPulrec::OnIEGateCapability() {
    if (DgsPanelOpen || DgsApplied || Freeze == FreezeMode::Frozen) // this waits for their end
        return;
    CPulrecParam& gate = At(Param::IEActive);
    const float before = gate.GetValue();
    const bool available = CurrentInstrument().IEAvailable;
    if (available ? gate.IsCovered() : before != 0) { // they count from another place then
        SetGateAView(false);
        SetGateBView(false);
    }
    if (available)
        gate.Uncover();
    RestInterfaceGate(*this);
    if (gate.GetValue() == before)
        return;
    TellInstrumentLimits(*this);
    OnParamDecreased(before, Param::IEActive); // this tells more, where it tells anything
}

void CPulrec::OnInstrumentIEFlags() {
    GateView.GateAView |= GateView.GateAViewRequest;
    GateView.GateBView |= GateView.GateBViewRequest;
    CPulrecParam& start = At(Param::DisplayDelay);
    if (FollowsInterfaceEcho() && InGateView() && start.IsCovered()) // no echo may come for long
        start.Cover(GetParamFloat(Param::ProbeDelay) + GateView.GVIEOffset);
    UpdateGates(AllGates);
    RebuildDacTable();
    UpdateSampleCount();
    Send(OwnerWindow(), {MessageId::IeFlagsTaken});
}

// --- Sample counts

int CPulrec::GetIESampleCount() const {
    float length = GetParamFloat(Param::IEEnd) - GetParamFloat(Param::IEStart);
    if (GateView.ShowsGate())
        length += GateView.GVIEOffset;
    return std::max(RoundToInt(length * SamplesPerMicrosecond), 0);
}

int CPulrec::ShownSamples() const {
    const int most = GetParamInt(Param::TofdMode) == 1 ? ShownTofdPoints : ShownPoints;
    return std::min(GetDisplayWindow().SampleCount(), most);
}

void CPulrec::UpdateSampleCount() {
    if (Recorded)
        return;
    const int samples = GetDisplayWindow().SampleCount();
    const bool tofd = GetParamInt(Param::TofdMode) == 1;
    const int shown = tofd ? ShownTofdPoints : ShownPoints;
    if (GetParamInt(Param::IEActive) == 1) {
        const AScanLayout layout = LayOutAScan(samples, GetIESampleCount(), shown);
        if (layout.Shortened && layout.Shown != APC)
            Logger().Warning("IE Gate too long");
        SampleCount = layout.Samples;
        APC = layout.Shown;
        RequestedPoints = layout.Requested;
        return;
    }
    SampleCount = samples;
    // The spectrum uses every sample.
    APC = GetDisplayMode() == DisplayMode::Spectrum ? std::min(samples & ~1, AScanLayout::MaxPoints)
                                                    : std::min(samples, shown);
    RequestedPoints = APC;
}

// --- Tracking

void CPulrec::SettleDelays(std::optional<float> echo) {
    const bool follows = FollowsInterfaceEcho();
    const bool free = !follows && GetDacMode() != DacMode::Dgs; // there the probe decides
    if (!follows && m_surfaceSeen && (m_savedInModes & SavedBehindEcho))
        KeepDelaysOfEcho(*this);
    m_surfaceSeen = follows && (m_surfaceSeen || echo);
    if (Recorded) {
        // They are those of the recording.
    } else if (follows && (echo || !m_surfaceSeen)) {
        // Before the first echo the display starts where the search does.
        const float surface = echo.value_or(GetParamFloat(Param::IEStart));
        At(Param::ProbeDelay).Cover(surface);
        At(Param::DisplayDelay).Cover(surface + (InGateView() ? GateView.GVIEOffset : 0));
    } else if (!follows) {
        At(Param::ProbeDelay).Uncover();
        if (!GateView.ShowsGate())
            At(Param::DisplayDelay).Uncover();
    }
    At(Param::DisplayDelay).Enable(free);
    At(Param::ProbeDelay).Enable(free);
}

void CPulrec::TrackInterfaceEcho(float time) {
    if (!CurrentInstrument().IEAvailable || DgsApplied || Freeze != FreezeMode::Live ||
        !FollowsInterfaceEcho())
        return;
    const bool seen = time != 0;
    if (!seen && m_surfaceSeen)
        return; // the last one counts until the next one comes
    m_surfaceSeen = seen;
    const float behind = InGateView() ? GateView.GVIEOffset : 0;
    const float surface = seen ? time - behind : GetParamFloat(Param::IEStart);
    const float start = surface + behind;
    const bool moved = !IsSame(start, GetParamFloat(Param::DisplayDelay)) ||
                       !IsSame(surface, GetParamFloat(Param::ProbeDelay));
    if (moved) {
        At(Param::DisplayDelay).Cover(start);
        At(Param::ProbeDelay).Cover(surface);
    }
    if (std::optional<float>& known = Curves.Anchor.Surface; seen && !known) {
        known = surface; // made without the gate, the curve lies right as it is
    } else if (seen && !Curves.Anchor.MadeWithoutGate) {
        constexpr float Exact = 4096; // steps of a microsecond that add up without a remainder,
        const float way = std::round((surface - *known) * Exact) / Exact; // however many come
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
