#include "foundation/round.h"
#include "model/channel/channel_fields.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <cstring>

namespace {

/// In what gates A and B differ.
struct Gate {
    CPulrec::GateBits Bit;
    Param Start, Width, Switch, Threshold, Gain;
    bool CPulrec::*GainOn;
};
constexpr Gate A{CPulrec::BitGateA, Param::aStart, Param::aWidth,    Param::aSwitch,
                 Param::aThreshold, Param::AGain,  &CPulrec::AGainOn};
constexpr Gate B{CPulrec::BitGateB, Param::bStart, Param::bWidth,    Param::bSwitch,
                 Param::bThreshold, Param::BGain,  &CPulrec::BGainOn};

/// Where the display starts on the scale of the gates' starts: below the test piece's surface.
double DisplayStart(const CPulrec& channel) {
    const DisplayWindow window = channel.GetPieceWindow();
    return window.PathOfTime(window.Delay);
}

double PartOfRange(const CPulrec& channel, double path) {
    const float range = channel.GetParamFloat(Param::Range);
    return range > 0 ? path / range : 0;
}

GateRecord PlaceInDisplay(const CPulrec& channel, const Gate& gate) {
    const double start = channel.GetParamFloat(gate.Start) - DisplayStart(channel);
    return {.On = channel.GetParamInt(gate.Switch) != 0,
            .Start = float(PartOfRange(channel, start)),
            .Width = float(PartOfRange(channel, channel.GetParamFloat(gate.Width))),
            .Threshold = int16_t(channel.GetParamInt(gate.Threshold))};
}

bool IsZoneOn(const CPulrec& channel, const Gate& gate) {
    const DisplayMode display = channel.GetDisplayMode();
    return channel.HasGateGain(gate.Bit) && channel.GetParamInt(gate.Switch) == 1 &&
           display != DisplayMode::Spectrum && display != DisplayMode::Logarithmic;
}

CGainZone GetZone(const CPulrec& channel, const Gate& gate) {
    const GateRecord record = PlaceInDisplay(channel, gate);
    return {.On = IsZoneOn(channel, gate),
            .Start = record.Start,
            .End = record.Start + record.Width,
            .Threshold = record.Threshold,
            .Gain = channel.GetParamFloat(gate.Gain)};
}

/// The instrument's form: a byte for on, then start, width and gain.
std::array<std::byte, CPulrec::GainZoneSize> PackZone(const CPulrec& channel, const Gate& gate) {
    const GateRecord record = PlaceInDisplay(channel, gate);
    const float values[] = {record.Start, record.Width, channel.GetParamFloat(gate.Gain)};
    std::array<std::byte, CPulrec::GainZoneSize> zone{std::byte(IsZoneOn(channel, gate))};
    static_assert(sizeof(values) + 1 == CPulrec::GainZoneSize);
    std::memcpy(zone.data() + 1, values, sizeof(values));
    return zone;
}

void TakeGainFromReceiver(CPulrec& channel, const Gate& gate) {
    channel.*gate.GainOn = false;
    channel.OnGainChanged();
}

void View(CPulrec& channel, ViewedGate gate) {
    if (gate == channel.GateView.Gate)
        return;
    const bool on = gate != ViewedGate::None;
    if (on)
        View(channel, ViewedGate::None);
    channel.Unfreeze(); // what stands still was taken in the other window
    channel.GateView.Gate = gate;
    channel.GateView.InForce = false;
    channel.Settle();
    channel.SendIEGate();
    channel.UpdateGates(CPulrec::AllGates);
    channel.RebuildDacTable();
}

/// The display moved: the curve follows, and a frozen A-scan no longer fits.
void FollowDisplay(CPulrec& channel) {
    channel.Settle();
    channel.UpdateGates(CPulrec::AllGates);
    channel.RebuildDacTable();
    channel.Unfreeze();
}

} // namespace

DisplayWindow CPulrec::GetDisplayWindow() const {
    return {.Delay = GetParamFloat(Param::DisplayDelay),
            .Range = GetParamFloat(Param::Range),
            .Velocity = GetParamFloat(Param::USVelocity)};
}

float CPulrec::GetTraceStart() const {
    const CAScan& scan = *m_currentAScan;
    const bool unaligned = FollowsInterfaceEcho() && scan.SurfaceMissing && scan.IETime >= 0;
    return unaligned ? scan.IETime : GetParamFloat(Param::DisplayDelay);
}

DisplayWindow CPulrec::GetPieceWindow() const {
    DisplayWindow window = GetDisplayWindow();
    if (!FollowsInterfaceEcho())
        window.Delay -= GetParamFloat(Param::ProbeDelay);
    else // whatever the delays say: the echo that they follow may not have come yet
        window.Delay = InGateView() ? GateView.GVIEOffset : 0;
    return window;
}

GateRecord CPulrec::GateA() const {
    return PlaceInDisplay(*this, A);
}

GateRecord CPulrec::GateB() const {
    return PlaceInDisplay(*this, B);
}

GateRecord CPulrec::IEGate() const {
    DisplayWindow window = GetDisplayWindow();
    window.Delay = GetTraceStart();
    const auto start = float(window.FractionAt(GetParamFloat(Param::IEStart)));
    return {.On = FollowsInterfaceEcho(),
            .Start = start,
            .Width = float(window.FractionAt(GetParamFloat(Param::IEEnd))) - start,
            .Threshold = int16_t(GetParamInt(Param::IEThreshold))};
}

void CPulrec::UpdateGates(int which) {
    if (which & BitGateA)
        MarkParamChanged(A.Start);
    if (which & BitGateB)
        MarkParamChanged(B.Start);
    if ((which & BitGateIE) && FollowsInterfaceEcho())
        MarkParamChanged(Param::IEStart);
    ApplyParamChanges();
    // The zones lie in the gates, and the range may have moved both.
    SendGainZoneBUpdate();
    SendGainZoneAUpdate();
}

void CPulrec::SetGateFromScreen(int gateBit, float start, float width, int16_t threshold) {
    DisplayWindow window = GetDisplayWindow();
    if (gateBit == BitGateIE) {
        window.Delay = GetTraceStart();
        const double longest = OwnDisplay(*this).Range / window.Range;
        const double end = double(start) + std::min(double(width), longest);
        At(Param::IEThreshold).SetValue(threshold);
        SetIEGateTimes(float(window.TimeAt(start)), float(window.TimeAt(end)));
        UpdateGates(BitGateIE);
        if (FollowsInterfaceEcho()) {
            if (GateView.ShowsGate()) // which counts from the beginning of the search
                SendIEGate();
            for (const Param param : {Param::IEStart, Param::IEEnd, Param::IEThreshold})
                MarkParamChanged(param);
        }
    } else if (gateBit == BitGateA || gateBit == BitGateB) {
        const Gate& gate = gateBit == BitGateA ? A : B;
        const double path = std::max(0.0, window.PathOfTime(GetPieceWindow().TimeAt(start)));
        const double step = At(Param::aStart).GetBaseStep();
        const auto move = [this](Param id, float value) { // what lies there for a look stays one
            CPulrecParam& param = At(id);
            param.IsPeek() ? param.Peek(value) : param.SetValue(value);
        };
        move(gate.Start, float(step > 0 ? RoundToInt(path / step) * step : path));
        if (width > -0.1F)
            move(gate.Width, window.Range * width);
        move(gate.Threshold, threshold);
        Settle();
        UpdateGates(gateBit);
        for (const Param param : {gate.Start, gate.Width, gate.Threshold})
            MarkParamChanged(param);
    }
    ApplyParamChanges();
}

void CPulrec::SetGateA(float start, float width, int16_t threshold) {
    At(Param::aStart).SetValue(start);
    At(Param::aWidth).SetValue(width);
    At(Param::aThreshold).SetValue(threshold);
    Settle();
    UpdateGates(BitGateA | BitGateB);
}

void CPulrec::SetGateAView(bool on) {
    if (on || GateView.ShowsA())
        View(*this, on ? ViewedGate::A : ViewedGate::None);
}

void CPulrec::SetGateBView(bool on) {
    if (on || GateView.ShowsB())
        View(*this, on ? ViewedGate::B : ViewedGate::None);
}

void CPulrec::EndGateView() {
    View(*this, ViewedGate::None);
}

void CPulrec::RestGateView() {
    if (!GateView.ShowsGate() || Recorded) // whose A-scans hold no more than the gate
        return;
    const ViewedGate viewed = GateView.Gate;
    EndGateView();
    GateView.RestingGate = viewed;
}

void CPulrec::ResumeGateView() {
    if (DgsPanelOpen || GetDisplayMode() == DisplayMode::Logarithmic)
        return;
    const ViewedGate gate = std::exchange(GateView.RestingGate, ViewedGate::None);
    if (gate == ViewedGate::A || gate == ViewedGate::B) // a file may say anything
        View(*this, gate);
}

void CPulrec::DropGateView() {
    if (!std::exchange(GateView, {}).ShowsGate())
        return;
    SendIEGate();
    Settle();
}

bool CPulrec::CanUseGateGain(int gateBit) const {
    if (gateBit != BitGateA && gateBit != BitGateB)
        return false;
    return GetParamInt(gateBit == BitGateA ? A.Switch : B.Switch) == 1 &&
           GetDisplayMode() != DisplayMode::Logarithmic && !DgsApplied &&
           GetDacMode() != DacMode::Recording;
}

bool CPulrec::HasGateGain(int gateBit) const {
    if (CanRecordDacPoint() || IsAutoGainRunning())
        return gateBit == BitGateA && IsAutoGainRunning();
    return gateBit == BitGateA ? AGainOn : gateBit == BitGateB && BGainOn;
}

CGainZone CPulrec::GetGainZoneA() const {
    return GetZone(*this, A);
}

CGainZone CPulrec::GetGainZoneB() const {
    return GetZone(*this, B);
}

std::array<std::byte, CPulrec::GainZoneSize> CPulrec::PackGainZoneA() const {
    return PackZone(*this, A);
}

std::array<std::byte, CPulrec::GainZoneSize> CPulrec::PackGainZoneB() const {
    return PackZone(*this, B);
}

void CPulrec::SendGainZoneAUpdate() {
    if (MaySend())
        Instrument()->SendGainZoneA(ChannelNumber, PackGainZoneA());
}

void CPulrec::SendGainZoneBUpdate() {
    if (MaySend())
        Instrument()->SendGainZoneB(ChannelNumber, PackGainZoneB());
}

void CPulrec::SetAGainFromGain() {
    TakeGainFromReceiver(*this, A);
    SendGainZoneAUpdate();
}

void CPulrec::SetBGainFromGain() {
    TakeGainFromReceiver(*this, B);
    SendGainZoneBUpdate();
}

void CPulrec::DragDisplayDelay(float delay) {
    CPulrecParam& param = At(Param::DisplayDelay);
    // Tracking the interface echo owns the delay.
    if (FollowsInterfaceEcho() || !param.IsEnabled())
        return;
    const float moved = std::min(std::max(delay, param.Min()), param.Max());
    if (std::abs(moved - param.GetValue()) < 0.001F)
        return;
    param.Peek(moved);
    FollowDisplay(*this);
}

void CPulrec::RestoreDisplayDelay() {
    if (!At(Param::DisplayDelay).EndPeek())
        return;
    FollowDisplay(*this);
}

void CPulrec::SetExtendedView(bool on) {
    CPulrecParam& range = At(Param::Range);
    if (on == IsExtendedView() || (on && (!range.IsEnabled() || Recorded)))
        return;
    if (on)
        range.Peek(range.GetValue() * 1.1F);
    else
        range.EndPeek();
    FollowDisplay(*this);
    SendOwnerDacMessage(DacRequest::ExtendedViewChanged);
}

bool CPulrec::IsGateInRange(int gateIndex) const {
    if (gateIndex != 0 && gateIndex != 1)
        return false;
    const Gate& gate = gateIndex == 0 ? A : B;
    if (GetParamInt(gate.Switch) == 0)
        return false;
    constexpr double Tolerance = 0.001;
    const double start = GetParamFloat(gate.Start) - DisplayStart(*this);
    const double end = start + GetParamFloat(gate.Width);
    return start >= -Tolerance && end <= GetParamFloat(Param::Range) + Tolerance;
}

bool CPulrec::IsGateAVisible() const {
    const double start = GetParamFloat(A.Start) - DisplayStart(*this);
    return GetParamInt(A.Switch) != 0 && start < GetParamFloat(Param::Range) &&
           start + GetParamFloat(A.Width) > 0;
}
