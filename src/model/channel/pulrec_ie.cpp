#include "foundation/logger.h"
#include "foundation/registry.h"
#include "foundation/round.h"
#include "model/channel/pulrec.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

constexpr float ShortestIEGate = 0.01F; ///< microseconds
constexpr int ShownPoints = 400;
constexpr int ShownTofdPoints = 1600;

/// What the logarithmic display sets aside.
constexpr Param GateParams[] = {Param::aSwitch, Param::aStart, Param::aWidth, Param::aThreshold,
                                Param::bSwitch, Param::bStart, Param::bWidth, Param::bThreshold};

CRegistry ChannelKey(const CPulrec& channel) {
    return CRegistry(QStringLiteral("KAVORN\\PELVISTA\\") + channel.ContextName);
}

/// The number at the start of what the operator read, unit included.
std::optional<float> ReadLeadingNumber(const CRegistry& key, const char* name) {
    QString text;
    if (key.ReadString(QLatin1String(name), text) != RegistryResult::Ok)
        return {};
    const QByteArray bytes = text.trimmed().toLatin1();
    float value = 0;
    const bool isNumber = std::from_chars(bytes.begin(), bytes.end(), value).ec == std::errc();
    return isNumber ? std::optional(value) : std::nullopt;
}

/// Opens the limits for the new gate first: the old ones depend on the old gate.
void PlaceIEGate(CPulrec& channel, float start, float end) {
    const float duration = float(channel.GetDisplayWindow().Duration());
    channel.At(Param::IEStart).SetMin(start - ShortestIEGate);
    channel.At(Param::IEStart).SetMax(start + duration);
    channel.At(Param::IEEnd).SetMin(end - duration);
    channel.At(Param::IEEnd).SetMax(end + ShortestIEGate);
    channel.At(Param::IEStart).SetValue(start);
    channel.At(Param::IEEnd).SetValue(end);
    channel.SetIEGateLimits(channel.GetParamFloat(Param::IEEnd) - ShortestIEGate,
                            channel.GetParamFloat(Param::IEStart) + ShortestIEGate);
}

bool IsSame(float time, float other) {
    return std::abs(time - other) < 0.0001F;
}

/// ProbeDelay, from which a curve in dB/mm counts its way, as that curve's own times have it.
double ProbeDelayOnCurve(const CPulrec& channel) {
    return channel.GetParamFloat(Param::ProbeDelay) - channel.Curves.DbmmAnchor.Moved;
}

/// After the interface gate has moved ProbeDelay: the curve stays where it was in the test piece,
/// so that water attenuates nothing.
void KeepDbmmCurve(CPulrec& channel, double before) {
    const double way =
        2 * channel.GetDisplayWindow().PathOfTime(ProbeDelayOnCurve(channel) - before);
    channel.Curves.DacOffset -= float(channel.GetParamFloat(Param::DBMM) * way);
}

bool Fits(const CPulrec& channel, float length) {
    return InterfacePartFits(length, channel.GetDisplayWindow().SampleCount(),
                             channel.TofdView ? ShownTofdPoints : ShownPoints);
}

} // namespace

// --- The gate in which the instrument looks for the interface echo

void CPulrec::SetIEGateLimits(float startMax, float endMin) {
    CPulrecParam& start = At(Param::IEStart);
    CPulrecParam& end = At(Param::IEEnd);
    // A gate view shows only a part of the range that the interface gate was made for.
    const float kept = InGateView() ? end.GetValue() - start.GetValue() : 0;
    const float duration = std::max(float(GetDisplayWindow().Duration()), kept);
    start.SetMax(startMax);
    end.SetMin(endMin);
    start.SetMin(std::max(ShortestIEGate, end.GetValue() - duration));
    end.SetMax(start.GetValue() + duration);
}

void CPulrec::SetIEGateTimes(float start, float end) {
    if (Fits(*this, end - start))
        PlaceIEGate(*this, start, end);
}

bool CPulrec::IEGateFits() const {
    return Fits(*this, GetParamFloat(Param::IEEnd) - GetParamFloat(Param::IEStart));
}

void CPulrec::ClampIEGateToDisplay() {
    if (InGateView())
        return;
    const auto gate = [this] {
        return std::pair(GetParamFloat(Param::IEStart), GetParamFloat(Param::IEEnd));
    };
    const auto cut = std::exchange(m_cutIEGate, {});
    const auto whole = cut && cut->back() == gate() ? cut->front() : gate(); // else it was moved
    const auto [first, last] = whole;
    if (Fits(*this, last - first)) {
        if (whole != gate())
            PlaceIEGate(*this, first, last);
        return;
    }
    const DisplayWindow window = GetDisplayWindow();
    const auto duration = float(window.Duration());
    const bool followsEcho = !At(Param::DisplayDelay).IsEnabled();
    // The next echo may come earlier or later than the one that the display begins with.
    const float start = followsEcho ? std::clamp(window.Delay - duration / 2, first,
                                                 std::max(first, last - duration))
                                    : window.Delay;
    PlaceIEGate(*this, start, start + duration);
    m_cutIEGate = {whole, gate()};
}

void CPulrec::OnInstrumentIEFlags() {
    GateView.GateAView |= GateView.GateAViewRequest;
    GateView.GateBView |= GateView.GateBViewRequest;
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

bool CPulrec::SeesInterfaceEcho() const {
    return GetParamFloat(Param::ProbeDelay) - GetParamFloat(Param::IEStart) > ShortestIEGate;
}

void CPulrec::TrackInterfaceEcho(float time) {
    if (!CurrentInstrument().IEAvailable || DgsApplied || Freeze != FreezeMode::Live ||
        GetParamInt(Param::IEActive) == 0)
        return;
    // Without an echo the display starts where the search does.
    const float start = time == 0 ? GetParamFloat(Param::IEStart) : time;
    const float surface = InGateView() ? start - GateView.GVIEOffset : start;
    const bool moved = !IsSame(start, GetParamFloat(Param::DisplayDelay)) ||
                       !IsSame(surface, GetParamFloat(Param::ProbeDelay));
    const double before = ProbeDelayOnCurve(*this);
    if (moved) {
        At(Param::DisplayDelay).ForceValue(start);
        At(Param::ProbeDelay).ForceValue(surface);
    }
    for (CurveAnchor* anchor : {&Curves.Anchor, &Curves.DbmmAnchor})
        if (!anchor->Echo && SeesInterfaceEcho())
            anchor->Echo = surface; // made without the gate, the curve lies right as it is
    if (!moved)
        return;
    Curves.Anchor.Follow(surface);
    Curves.DbmmAnchor.Follow(surface);
    KeepDbmmCurve(*this, before);

    // A viewed gate starts where the display does.
    const float gateStart = float(GetDisplayWindow().PathOfTime(start));
    if (GateView.GateAView)
        SetParamValue(Param::aStart, gateStart);
    if (GateView.GateBView)
        SetParamValue(Param::bStart, gateStart);
    UpdateGates(AllGates);

    RebuildDacTable();
    MarkParamChanged(Param::DisplayDelay);
    ApplyParamChanges();
}

// --- What comes back when the interface echo or the logarithmic display is left

// The channel remembers it by itself, since channels of one screen share their place in the
// settings store. The store serves after the next start; recordings have no part in it.

void CPulrec::SaveLastDelay(Param delay, const char* name) {
    m_setAside[delay] = GetParamFloat(delay);
    if (Recorded)
        return;
    CRegistry key = ChannelKey(*this);
    key.Create();
    key.WriteString(QLatin1String(name), At(delay).GetValueText());
}

void CPulrec::RestoreLastDelay(Param delay, const char* name) {
    std::optional<float> value;
    if (const auto own = m_setAside.find(delay); own != m_setAside.end())
        value = own->second;
    else if (!Recorded)
        value = ReadLeadingNumber(ChannelKey(*this), name);
    if (!value)
        return;
    At(delay).SetValue(*value);
    UpdateGates(AllGates);
}

void CPulrec::LeaveInterfaceEcho() {
    const double before = ProbeDelayOnCurve(*this);
    if (!SeesInterfaceEcho())
        Curves.Anchor.Moved = Curves.DbmmAnchor.Moved = 0; // they went to the start of the search
    RestoreLastDisplayDelay();
    RestoreLastProbeDelay();
    KeepDbmmCurve(*this, before);
}

void CPulrec::SaveLastDisplayDelay() {
    SaveLastDelay(Param::DisplayDelay, "LastDisplayDelay");
}

void CPulrec::SaveLastProbeDelay() {
    SaveLastDelay(Param::ProbeDelay, "LastProbeDelay");
}

void CPulrec::RestoreLastDisplayDelay() {
    RestoreLastDelay(Param::DisplayDelay, "LastDisplayDelay");
}

void CPulrec::RestoreLastProbeDelay() {
    RestoreLastDelay(Param::ProbeDelay, "LastProbeDelay");
}

void CPulrec::SaveGateSettings() {
    for (const Param param : GateParams)
        m_setAside[param] = GetParamFloat(param);
    if (Recorded)
        return;
    CRegistry key = ChannelKey(*this);
    key.Create();
    for (const Param param : GateParams)
        At(param).SaveToRegistry(key);
}

void CPulrec::LoadGateSettings() {
    if (m_setAside.contains(GateParams[0])) {
        for (const Param param : GateParams)
            SetParamValue(param, m_setAside[param]);
        return;
    }
    const CRegistry key = ChannelKey(*this);
    if (Recorded || !key.Exists())
        return;
    for (const Param param : GateParams)
        At(param).LoadFromRegistry(key);
}
