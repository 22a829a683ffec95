#pragma once

#include "model/channel/pulrec.h"

/// The plain values of a channel that are kept, in groups. Channel records and the settings store
/// both walk these groups, to write and to read, with
///
///     visit(value, "name in the settings store", the value where the store has none)
///
/// Values that keep what they have in that case name themselves.
namespace ChannelFields {

template <class Channel, class Visit>
void CurveOffsets(Channel& c, Visit&& visit) {
    visit(c.Curves.OrgDAC[0], "OrgDAC1", 0);
    visit(c.Curves.OrgDAC[1], "OrgDAC2", 0);
    visit(c.Curves.OrgDAC[2], "OrgDAC3", 0);
}

template <class Channel, class Visit>
void GainZoneSwitches(Channel& c, Visit&& visit) {
    visit(c.BGainOn, "BGainOn", false);
    visit(c.AGainOn, "AGainOn", false);
}

template <class Channel, class Visit>
void LogSignal(Channel& c, Visit&& visit) {
    visit(c.LogSignalEnabled, "LogSignalEnabled", false);
}

template <class Channel, class Visit>
void SpectrumScale(Channel& c, Visit&& visit) {
    visit(c.Spectrum.FFTLogNormalize, "FFTLogNormalize", false);
}

template <class Channel, class Visit>
void DacLock(Channel& c, Visit&& visit) {
    visit(c.Curves.DACLock, "DACLock", c.Curves.DACLock);
    visit(c.Curves.DACLockOriginalGain, "DACLockOriginalGain", c.Curves.DACLockOriginalGain);
    visit(c.Curves.DACLockOffsetGain, "DACLockOffsetGain", c.Curves.DACLockOffsetGain);
}

// A view that waits for the instrument is kept as one, too: its range is the gate's already.
template <class Channel, class Visit>
void GateAView(Channel& c, Visit&& visit) {
    bool shown = c.GateView.ShowsA();
    visit(shown, "GateAView", false);
    if constexpr (!std::is_const_v<Channel>)
        c.GateView.GateAView = shown;
}

template <class Channel, class Visit>
void GateBView(Channel& c, Visit&& visit) {
    bool shown = c.GateView.ShowsB();
    visit(shown, "GateBView", shown);
    if constexpr (!std::is_const_v<Channel>)
        c.GateView.GateBView = shown;
}

/// What a gate view goes back to.
template <class Channel, class Visit>
void DisplayBeforeGateView(Channel& c, Visit&& visit) {
    visit(c.GateView.GVLastDisplayDelay, "GVLastDisplayDelay", 0.0f);
    visit(c.GateView.GVLastRange, "GVLastRange", 100.0f);
}

/// Where a gate view lies behind the interface echo.
template <class Channel, class Visit>
void GateViewBehindEcho(Channel& c, Visit&& visit) {
    visit(c.GateView.GVIEOffset, "GVIEOffset", 0.0f);
    visit(c.GateView.GVLastGateStart, "GVLastGateStart", 0.0f);
}

} // namespace ChannelFields

/// No time, length or gain of a channel comes near a million; what is stored is held to that, so
/// that all that is computed from it stays a number.
float Bounded(float number);
/// A bounded number of a file; throws for what is no number.
float ReadNumber(FileReader& file);
/// The height of a curve's point. Other programs let that of a steep dB/mm curve become infinite.
float ReadAmplitude(FileReader& file);

/// What an instrument can send as one A-scan: a greater count is damage.
inline constexpr int MaxStoredSamples = UINT16_MAX;

/// DAC points in the settings store and in hives: six fields of 4 bytes each.
QByteArray PackDacPoints(std::span<const DacPoint> points);
/// False, and nothing taken, when there are fewer or one holds what is no number.
bool UnpackDacPoints(const QByteArray& bytes, std::span<DacPoint> points);

/// The key under which a channel of this context keeps its set-up.
CRegistry ChannelKey(const QString& context);

/// Brings a spectrum to another length.
std::vector<int16_t> StretchSpectrum(std::span<const int16_t> values, int length);

/// Before other parameters are loaded: opens the limits as far as they ever go. Those that the
/// present set-up drew would cut the new values. (pulrec_define.cpp)
void OpenLimits(CPulrec& channel);

// What follows from loaded parameters: limits, and which of them are open to the operator.

/// Range goes as far as the sound velocity allows.
void SettleRange(CPulrec& channel);

/// The interface-echo gate, and the delays that it takes over.
void SettleInterfaceEcho(CPulrec& channel);
/// The locks of the display, DAC and DGS modes, and the surface correction.
void SettleModes(CPulrec& channel);
/// Leaves the operator what can be changed on a recording.
void DisableForRecording(CPulrec& channel);
/// Makes the channel carry everything through as if it had been changed by hand.
void ApplyAllChanges(CPulrec& channel);
