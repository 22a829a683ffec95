#include "model/echo_path.h"

#include "foundation/round.h"
#include "model/channel/channel_fields.h"
#include "model/channel/pulrec.h"

#include <algorithm>
#include <cmath>

static EchoHill HillOf(const Crests& crests, int from, double microsecondsPerSample) {
    return {crests, from, int(std::min(LongestHalfWave / microsecondsPerSample, 1e6)) + 1};
}

/// In samples. What the receiver cuts off hides the surface's crest, but not how far the strongest
/// echo from a sample on lies behind it.
static double CrestOfSurface(const EchoHill& surface, const Crests& crests, int behind) {
    if (!surface.IsClipped())
        return crests.Middle(surface.Crest());
    const int strongest = crests.Highest(behind, crests.Last());
    return std::clamp(crests.Middle(strongest) - surface.ToNext(crests, strongest, true),
                      double(surface.FirstTop()), double(surface.LastTop()));
}

SurfaceEcho FollowSurface(const TraceRecord& traces, double microsecondsPerSample,
                          double sampleScale, double toGate) {
    if (!traces.HasSamples() || !(microsecondsPerSample > 0))
        return {};
    const Crests crests({traces.First}, {traces.Second}, sampleScale);
    const int gate = int(std::min(toGate / microsecondsPerSample, 1e6));
    const double crest = CrestOfSurface(HillOf(crests, 0, microsecondsPerSample), crests, gate);
    return {.Peak = float(crest * microsecondsPerSample)};
}

EchoPath::EchoPath(const CPulrec& channel)
    : m_point(MeasuringPoint(channel.GetMeasMode(), false)),
      m_preciseTimes(channel.GetTOFAccuracy() != 0), m_followsEcho(channel.FollowsInterfaceEcho()),
      m_sampleScale(channel.SampleScale()), m_window(channel.GetPieceWindow()) {}

// --- The surface

bool EchoPath::KnowsSurface(const CAScan& scan) const {
    // With times it is an A-scan of older hardware, which counts from the peak.
    return !m_followsEcho || m_window.Delay == 0 || scan.Surface || scan.HasExtra();
}

std::optional<double> EchoPath::CrestBehindFlank(const CAScan& scan) const {
    if (!m_followsEcho || scan.SurfaceMissing || !scan.HasSamples() || !KnowsSurface(scan))
        return std::nullopt;
    return SurfaceOf(scan).Crest * SampleStep(scan.SampleCount());
}

Crests EchoPath::CrestsOf(const TraceRecord& traces) const {
    if (!m_preciseTimes)
        return Crests({traces.First}, {traces.Second}, m_sampleScale);
    return Crests({traces.First, traces.FirstTimes}, {traces.Second, traces.SecondTimes},
                  m_sampleScale, SampleStep(traces.SampleCount()) * SamplesPerMicrosecond);
}

auto EchoPath::SurfaceIn(const TraceRecord& traces) const -> Surface {
    if (!m_followsEcho)
        return {};
    const double step = SampleStep(traces.SampleCount());
    if (m_window.Delay != 0 || !(step > 0)) // a viewed gate, somewhere in the test piece
        return {.IsKnown = false};
    const Crests crests = CrestsOf(traces);
    const EchoHill echo = HillOf(crests, 0, step);
    return {.Crest = crests.Middle(echo.Crest()), .Echo = echo};
}

auto EchoPath::SurfaceOf(const CAScan& scan) const -> Surface {
    const double step = SampleStep(scan.SampleCount());
    if (m_window.Delay == 0 || !m_followsEcho || !scan.HasSamples() || !(step > 0) || !scan.Surface)
        return SurfaceIn(scan.Traces());
    // The echoes behind it look as the surface does.
    const Crests crests = CrestsOf(scan.Traces());
    const int strongest = crests.Highest(0, crests.Last());
    const double crest = double(scan.Surface->Peak) / step;
    return {.Crest = crest,
            .Echo = HillOf(crests, strongest, step),
            .ToEcho = crests.Middle(strongest) - crest};
}

// --- Echoes

double EchoPath::SampleStep(int sampleCount) const {
    return sampleCount > 0 ? m_window.Duration() / sampleCount : 0;
}

double EchoPath::SampleInPiece(const TraceRecord& traces, const Surface& surface, int sample,
                               EchoPoint point) const {
    if (!surface.Echo)
        return sample;
    const EchoHill& echo = *surface.Echo;
    const Crests crests = CrestsOf(traces);
    double behind = echo.ToNext(crests, sample, point == EchoPoint::Peak);
    if (m_preciseTimes && traces.HasTimes() && !echo.IsClipped()) {
        const int crest = echo.Crest() + RoundToInt(behind), aside = echo.HalfWave() / 2 + 1;
        const double timed =
            crests.Place(crests.Highest(crest - aside, crest + aside)) - crests.Place(echo.Crest());
        if (std::abs(timed - behind) < std::max(echo.HalfWave() / 2.0, 1.0))
            behind = timed; // and not that of the half wave beside it, which noise may lift
    }
    // The display ends with its last sample, the instrument's time behind it. What the gate finds
    // of the surface itself lies at depth 0, and no place stays empty for it.
    return std::max(behind + surface.ToEcho, 0.0) * (traces.SampleCount() - 1) /
           traces.SampleCount();
}

std::optional<double> EchoPath::TimeOf(const EchoPointValues& echo, bool hasTimes) const {
    const bool byTimes = m_preciseTimes && hasTimes;
    if ((byTimes ? echo.Time : echo.Pos) <= -0.001F)
        return std::nullopt;
    return byTimes ? double(echo.Time) : m_window.TimeAt(echo.Pos);
}

std::optional<double> EchoPath::TimeIn(const TraceRecord& traces, const Surface& surface,
                                       const CAScanGateResult& gate, EchoPoint point) const {
    const EchoPointValues echo = At(gate, point);
    if (!surface.Echo || !(echo.Pos > -0.001F))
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
    return PathOf(TimeIn(traces, SurfaceIn(traces), gate, EchoPoint::Flank));
}

float EchoPath::PathOf(std::optional<double> time) const {
    return time && *time >= 0 ? float(m_window.PathOfTime(*time)) : None;
}
