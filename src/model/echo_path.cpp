#include "model/echo_path.h"

#include "foundation/round.h"
#include "model/channel/channel_fields.h"
#include "model/channel/pulrec.h"

#include <algorithm>
#include <cmath>

/// Samples from one crest to the next, by how soon the echo with that top ends.
static double HalfWaveOf(const Crests& crests, int top, int sampleCount,
                         double microsecondsPerSample) {
    constexpr double LongestFall = 0.6; // microseconds to a half wave that is much lower
    const double longest = std::min(LongestFall / microsecondsPerSample, double(sampleCount));
    // Few samples may hide the dip between two half waves, but not how soon the echo ends.
    int fall = 0;
    for (int i = 1; i <= std::min(int(longest) + 1, sampleCount - 1 - top); ++i)
        if (crests.Height(top + i) > crests.Height(top) / 5)
            fall = i;
    return std::min(fall / 1.3, double(crests.ToNextTop(top)));
}

/// In a trace that begins with the surface, at its flank or at its crest.
static EchoPath::SurfacePeak FindSurface(const Crests& crests, int sampleCount,
                                         double microsecondsPerSample) {
    constexpr double LongestRise = 0.5; // microseconds from one half wave to a higher one
    const int reach = int(std::min(LongestRise / microsecondsPerSample, double(sampleCount))) + 1;
    int top = 0;
    for (int higher = -1; higher != top;) {
        higher = top;
        top = crests.Highest(top, top + reach);
    }
    return {.Highest = crests.Middle(top),
            .HalfWave = HalfWaveOf(crests, top, sampleCount, microsecondsPerSample),
            .IsKnown = !crests.IsClipped(top)};
}

SurfaceEcho FollowSurface(std::span<const int16_t> trace, double microsecondsPerSample,
                          double sampleScale) {
    if (trace.empty() || !(microsecondsPerSample > 0))
        return {};
    const auto surface =
        FindSurface(Crests(trace, sampleScale), int(trace.size()), microsecondsPerSample);
    return {.Peak = float(surface.Highest * microsecondsPerSample),
            .HalfWave = float(surface.HalfWave * microsecondsPerSample),
            .Clipped = !surface.IsKnown};
}

EchoPath::EchoPath(const CPulrec& channel)
    : m_point(MeasuringPoint(channel.GetMeasMode(), false)),
      m_preciseTimes(channel.GetTOFAccuracy() != 0), m_followsEcho(channel.FollowsInterfaceEcho()),
      m_sampleScale(channel.SampleScale()), m_window(channel.GetPieceWindow()) {
    const DisplayMode display = channel.GetDisplayMode();
    m_showsOneSide = display != DisplayMode::FullWave && display != DisplayMode::Logarithmic;
}

// --- The surface

bool EchoPath::KnowsSurface(const CAScan& scan) const {
    // With times it is an A-scan of older hardware, which counts from the peak.
    return !m_followsEcho || m_window.Delay == 0 || scan.Surface || scan.HasExtra();
}

bool EchoPath::IsSurfaceClipped(const CAScan& scan) const {
    if (!m_followsEcho || scan.SurfaceMissing || !scan.HasSamples())
        return false;
    return m_window.Delay != 0 ? scan.Surface && scan.Surface->Clipped
                               : !PeakOfSurface(scan.Traces()).IsKnown;
}

std::optional<double> EchoPath::CrestBehindFlank(const CAScan& scan) const {
    if (!m_followsEcho || scan.SurfaceMissing || !scan.HasSamples() || !KnowsSurface(scan))
        return std::nullopt;
    return SurfaceOf(scan).Highest * SampleStep(scan.SampleCount());
}

Crests EchoPath::CrestsOf(const TraceRecord& traces) const {
    const double ticks = SampleStep(traces.SampleCount()) * SamplesPerMicrosecond;
    return Crests(traces.First, m_sampleScale,
                  m_preciseTimes ? traces.FirstTimes : std::span<const int32_t>(), ticks);
}

auto EchoPath::PeakOfSurface(const TraceRecord& traces) const -> SurfacePeak {
    if (!m_followsEcho)
        return {};
    const double step = SampleStep(traces.SampleCount());
    if (m_window.Delay != 0 || !(step > 0)) // a viewed gate, somewhere in the test piece
        return {.IsKnown = false};
    return FindSurface(CrestsOf(traces), traces.SampleCount(), step);
}

auto EchoPath::SurfaceOf(const CAScan& scan) const -> SurfacePeak {
    const double step = SampleStep(scan.SampleCount());
    if (m_window.Delay == 0 || !m_followsEcho || !scan.HasSamples() || !(step > 0) || !scan.Surface)
        return PeakOfSurface(scan.Traces());
    const SurfaceEcho& surface = *scan.Surface;
    SurfacePeak peak{.Highest = double(surface.Peak) / step, .IsKnown = !surface.Clipped};
    if (surface.HalfWave > 0) {
        peak.HalfWave = std::min(double(surface.HalfWave) / step, double(scan.SampleCount()));
    } else { // the echoes behind it ring as the surface does
        const Crests crests = CrestsOf(scan.Traces());
        const int top = crests.Highest(0, scan.SampleCount());
        peak.HalfWave = HalfWaveOf(crests, top, scan.SampleCount(), step);
    }
    return peak;
}

// --- Echoes

double EchoPath::SampleStep(int sampleCount) const {
    return sampleCount > 0 ? m_window.Duration() / sampleCount : 0;
}

double EchoPath::SampleInPiece(const TraceRecord& traces, const SurfacePeak& surface, int sample,
                               EchoPoint point) const {
    if (!m_followsEcho || (point == EchoPoint::Flank && !surface.IsKnown))
        return sample;
    const Crests crests = CrestsOf(traces);
    // The gate may have found any half wave of the echo; the highest of all that are shown is the
    // highest.
    if (point != EchoPoint::Peak || m_showsOneSide)
        sample = crests.Top(sample, surface.HalfWave, m_showsOneSide);
    const double behind = crests.Middle(sample) - surface.Highest;
    // The display ends with its last sample, the instrument's time behind it.
    return behind * (traces.SampleCount() - 1) / traces.SampleCount();
}

std::optional<double> EchoPath::TimeOf(const EchoPointValues& echo, bool hasTimes) const {
    const bool byTimes = m_preciseTimes && hasTimes;
    if ((byTimes ? echo.Time : echo.Pos) <= -0.001F)
        return std::nullopt;
    return byTimes ? double(echo.Time) : m_window.TimeAt(echo.Pos);
}

std::optional<double> EchoPath::TimeIn(const TraceRecord& traces, const SurfacePeak& surface,
                                       const CAScanGateResult& gate, EchoPoint point) const {
    const EchoPointValues echo = At(gate, point);
    const bool fromFlanks = point == EchoPoint::Flank && !surface.IsKnown;
    if (!m_followsEcho || fromFlanks || !traces.HasSamples() || !(echo.Pos > -0.001F))
        return TimeOf(echo, traces.HasTimes());
    const int last = traces.SampleCount() - 1;
    const int sample = std::min(int(std::ceil(echo.Pos * float(last) - 0.001F)), last);
    return m_window.TimeAt(SampleInPiece(traces, surface, sample, point) / last);
}

std::optional<double> EchoPath::Time(const CAScan& scan, const CAScanGateResult& gate,
                                     EchoPoint point) const {
    if (!gate.Active || (m_followsEcho && scan.SurfaceMissing))
        return std::nullopt;
    return TimeIn(scan.Traces(), SurfaceOf(scan), gate,
                  KnowsSurface(scan) ? point : EchoPoint::Flank);
}

float EchoPath::To(EchoPoint point, const CAScan& scan) const {
    // Without an echo the highest sample in the gate is only noise.
    if (!scan.HasSamples() || !HasFlank(scan.GateA))
        return None;
    return PathOf(Time(scan, scan.GateA, point));
}

float EchoPath::ToFlank(const TraceRecord& traces, const CAScanGateResult& gate) const {
    return PathOf(TimeIn(traces, PeakOfSurface(traces), gate, EchoPoint::Flank));
}

float EchoPath::PathOf(std::optional<double> time) const {
    return time && *time >= 0 ? float(m_window.PathOfTime(*time)) : None;
}
