#pragma once

#include "model/channel/pulrec.h"

/// The curves beside a DAC rest while none is drawn, and in RF.
bool HasCurveOffsets(const CPulrec& channel);

/// The plain values of a channel that are kept, in groups. Channel records and the settings store
/// both walk these groups, to write and to read, with
///
///     visit(value, "name in the settings store", the value where the store has none)
///
/// Values that keep what they have in that case name themselves.
namespace ChannelFields {

template <class Channel, class Visit>
void CurveOffsets(Channel& c, Visit&& visit) {
    for (const auto& [param, name] : {std::pair(Param::Curve1, "OrgDAC1"),
                                      {Param::Curve2, "OrgDAC2"},
                                      {Param::Curve3, "OrgDAC3"}}) {
        auto offset = int32_t(c.At(param).OwnValue());
        visit(offset, name, 0);
        if constexpr (!std::is_const_v<Channel>)
            if (!HasCurveOffsets(c))
                c.At(param).TakeOwnValue(float(offset));
    }
}

/// Reject as it was set, also while RF shows every sample.
template <class Channel, class Visit>
void OwnReject(Channel& c, Visit&& visit) {
    auto reject = int32_t(c.At(Param::Reject).OwnValue());
    visit(reject, "OrgReject", 0);
    if constexpr (!std::is_const_v<Channel>)
        if (c.GetDisplayMode() == DisplayMode::RF)
            c.At(Param::Reject).TakeOwnValue(float(reject));
}

/// What belongs to the whole set-up, and no parameter tells.
template <class Channel, class Visit>
void SetUpSwitches(Channel& c, Visit&& visit) {
    bool level = c.StandardLevelOn;
    visit(level, "StandardLevelOn", level);
    if constexpr (!std::is_const_v<Channel>)
        c.StandardLevelOn = level;
    visit(c.StandardLevel, "StandardLevel", c.StandardLevel);
    visit(c.PrfEnabled, "PrfEnabled", c.PrfEnabled);
    visit(c.Curves.DacThreshold, "DacThreshold", -1.0f);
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
void ViewOf(ViewedGate gate, Channel& c, Visit&& visit) {
    bool shown = c.GateView.Gate == gate;
    visit(shown, gate == ViewedGate::A ? "GateAView" : "GateBView", false);
    if constexpr (!std::is_const_v<Channel>)
        if (shown) {
            c.GateView.Gate = gate;
            c.GateView.InForce = true;
        }
}

/// What was set while a gate view shows something else.
template <class Channel, class Visit>
void DisplayBeforeGateView(Channel& c, Visit&& visit) {
    float delay = c.At(Param::DisplayDelay).OwnValue(), range = c.At(Param::Range).OwnValue();
    visit(delay, "GVLastDisplayDelay", 0.0f);
    visit(range, "GVLastRange", 100.0f);
    if constexpr (!std::is_const_v<Channel>) {
        c.At(Param::DisplayDelay).TakeOwnValue(delay);
        c.At(Param::Range).TakeOwnValue(range);
    }
}

/// Where a gate view lies behind the interface echo. The gate's own start counts from the pulse
/// then in files and older stores.
template <class Channel, class Visit>
void GateViewBehindEcho(Channel& c, Visit&& visit) {
    visit(c.GateView.GVIEOffset, "GVIEOffset", 0.0f);
    auto& gate = c.At(c.GateView.ShowsA() ? Param::aStart : Param::bStart);
    float start = gate.GetValue();
    visit(start, "GVLastGateStart", 0.0f);
    if constexpr (!std::is_const_v<Channel>)
        if (c.FollowsInterfaceEcho())
            gate.ForceValue(start);
}

} // namespace ChannelFields

/// No time, length or gain of a channel comes near a million; what is stored is held to that, so
/// that all that is computed from it stays a number.
float Bounded(float number);
/// A bounded number of a file; throws for what is no number.
float ReadNumber(FileReader& file);
/// The height of a curve's point. Other programs let that of a steep dB/mm curve become infinite.
float ReadAmplitude(FileReader& file);
/// The decibels by which a curve was moved. Other programs may store the logarithm of 0 once the
/// reject has hidden the beginning of a dB/mm curve; the curve lies right without it.
float ReadCurveOffset(FileReader& file);

inline constexpr float ShortestIEGate = 0.01F; ///< microseconds
/// The display as it is without a view. What the operator sees for a while cuts no search.
DisplayWindow OwnDisplay(const CPulrec& channel);

/// Whether ProbeDelay in force is that of an interface echo. A gate that has seen none yet has the
/// start of its search there.
bool IsInterfaceEcho(const CPulrec& channel, float probeDelay);

/// What an instrument can send as one A-scan: a greater count is damage.
inline constexpr int MaxStoredSamples = UINT16_MAX;

/// DAC points in the settings store and in hives: six fields of 4 bytes each.
QByteArray PackDacPoints(std::span<const DacPoint> points);
/// False, and nothing taken, when there are fewer or one holds what is no number.
bool UnpackDacPoints(const QByteArray& bytes, std::span<DacPoint> points);

/// The recorded points come later by so many microseconds, also while a curve in dB/mm is in their
/// place.
void MoveCurve(CPulrec& channel, double time);
/// An earlier version stored the points of a curve that was made without the gate where they were
/// behind the interface echo. For the points that were taken last.
void TakeFormerShift(CPulrec& channel, std::span<const DacPoint> points);

/// The key under which a channel of this context keeps its set-up.
CRegistry ChannelKey(const QString& context);

/// Brings a spectrum to another length.
std::vector<int16_t> StretchSpectrum(std::span<const int16_t> values, int length);
/// Of as many values as the channel shows now; zeros where none was computed.
std::vector<int16_t> SpectrumToStore(const CPulrec& channel);

/// Of the A-scan that is shown, those that lie in the range that was set.
int SamplesInRange(const CPulrec& channel);
template <class T>
std::span<const T> Beginning(std::span<const T> trace, int count) {
    return trace.first(std::min(trace.size(), size_t(std::max(count, 0))));
}
/// It stands still with the A-scan that came with its settings.
bool ShowsAScanOfFile(const CPulrec& channel);
/// The nearest pulse width, filter cut or choice of an interface gate that the connected instrument
/// can do.
float NearestOfInstrument(Param param, float value);
/// Between which frequencies the filter's cuts lie, and how far apart they stay; megahertz.
struct CutLimits {
    float Lowest, Highest, Step;
};
int LongestPulse();
inline constexpr CutLimits FineCuts{0, 20, 0.01F}; ///< of any instrument
CutLimits CutsOfInstrument();
/// What it can't do of a settings file. The owner hears of it.
void TellInstrumentLimits(const CPulrec& channel);
/// Of the modes that a record was saved in: its delays are those of an interface echo.
constexpr int32_t SavedBehindEcho = 1;
/// Delays that no file tells stay as the latest echo leaves them. Depths begin at its peak without
/// the gate, too.
void KeepDelaysOfEcho(CPulrec& channel, float surface);
/// The interface-echo gate rests while the connected instrument has none. A frozen A-scan keeps the
/// one behind which it was taken.
void RestInterfaceGate(CPulrec& channel);
inline constexpr std::array GateThresholds{Param::aThreshold, Param::bThreshold,
                                           Param::IEThreshold};
/// Makes the channel carry everything through as if it had been changed by hand.
void ApplyAllChanges(CPulrec& channel);
