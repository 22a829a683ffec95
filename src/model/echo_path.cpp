#include "model/echo_path.h"

#include "foundation/round.h"
#include "model/channel/pulrec.h"
#include "signal/sample_decoding.h"

#include <algorithm>
#include <cmath>

SurfaceEcho FollowSurface(std::span<const int16_t> trace, double microsecondsPerSample) {
    if (trace.empty() || !(microsecondsPerSample > 0))
        return {};
    // An instrument that begins with the highest half wave itself has it at the first sample. The
    // other one of the two traces may miss it.
    const double scale = CurrentInstrument().SampleScale();
    const auto height = [&](size_t i) { return std::abs(DecodeSample(trace[i], scale)); };
    constexpr double LongestRise = 0.5; // microseconds from one half wave to a higher one
    const auto rise = size_t(LongestRise / microsecondsPerSample) + 1;
    size_t peak = 0;
    std::optional<size_t> firstPeak;
    for (size_t i = 1; i < trace.size() && i - peak <= rise; ++i) {
        if (height(i) > height(peak))
            peak = i;
        else if (!firstPeak && height(i) < height(peak))
            firstPeak = peak;
    }
    constexpr size_t Plateau = 3; // samples of the very same height
    const auto top = trace.subspan(peak, std::min(Plateau, trace.size() - peak));
    return {.FirstPeak = float(double(firstPeak.value_or(peak)) * microsecondsPerSample),
            .Peak = float(double(peak) * microsecondsPerSample),
            .Clipped = top.front() != 0 && std::ranges::count(top, top.front()) == Plateau};
}

int LatenessOfFlank(std::span<const int16_t> trace, int flank, int riseOfSurface) {
    if (flank < 0 || riseOfSurface <= 0)
        return 0;
    const double scale = CurrentInstrument().SampleScale();
    const int end = std::min(flank + riseOfSurface + 1, int(trace.size()));
    int peak = flank; // the last one of a plateau, whose middle would be the real one
    double highest = 0;
    for (int i = flank; i < end; ++i)
        if (const double height = std::abs(DecodeSample(trace[size_t(i)], scale));
            height >= highest) {
            highest = height;
            peak = i;
        }
    return flank + riseOfSurface - peak;
}

EchoPath::EchoPath(const CPulrec& channel)
    : m_point(MeasuringPoint(channel.GetMeasMode(), false)),
      m_preciseTimes(channel.GetTOFAccuracy() != 0), m_followsEcho(channel.FollowsInterfaceEcho()),
      m_beginsAtPeak(!channel.Recorded && CurrentInstrument().HardwareGeneration < 2),
      m_window(channel.GetPieceWindow()) {}

std::optional<double> EchoPath::TimeOf(const EchoPointValues& echo, bool hasTimes) const {
    const bool byTimes = m_preciseTimes && hasTimes;
    if ((byTimes ? echo.Time : echo.Pos) <= -0.001F)
        return std::nullopt;
    return byTimes ? double(echo.Time) : m_window.TimeAt(echo.Pos);
}

std::optional<double> EchoPath::TimeOfFlank(const CAScanGateResult& gate, const TraceRecord& traces,
                                            const SurfaceEcho& surface) const {
    const auto time = TimeOf(At(gate, EchoPoint::Flank), traces.HasTimes());
    if (!time || !(surface.Peak > 0))
        return time;
    const double step = SampleStep(traces.SampleCount());
    const int flank = int(std::ceil(gate.FlankPos * float(traces.SampleCount() - 1) - 0.001F));
    return *time - step * LatenessOfFlank(traces.First, flank, RoundToInt(surface.Peak / step));
}

std::optional<double> EchoPath::Time(const CAScan& scan, const CAScanGateResult& gate,
                                     EchoPoint point) const {
    if (!gate.Active || (m_followsEcho && scan.SurfaceMissing))
        return std::nullopt;
    if (!KnowsSurface(scan))
        point = EchoPoint::Flank;
    const SurfaceEcho surface = SurfaceOf(scan);
    if (point == EchoPoint::Flank)
        return TimeOfFlank(gate, scan.Traces(), surface);
    const auto time = TimeOf(At(gate, point), scan.HasExtra());
    if (!time)
        return time;
    return *time - double(point == EchoPoint::Peak ? surface.Peak : surface.FirstPeak);
}

bool EchoPath::KnowsSurface(const CAScan& scan) const {
    return !m_followsEcho || m_window.Delay == 0 || m_beginsAtPeak || scan.HasExtra() ||
           scan.Surface.Peak > 0;
}

bool EchoPath::IsSurfaceClipped(const CAScan& scan) const {
    return !scan.SurfaceMissing && SurfaceOf(scan).Clipped;
}

SurfaceEcho EchoPath::SurfaceOf(const CAScan& scan) const {
    if (!m_followsEcho)
        return {};
    return m_window.Delay != 0 ? scan.Surface : SurfaceIn(scan.GetSamples());
}

/// Not for a recording of a viewed gate, which lies somewhere in the test piece.
SurfaceEcho EchoPath::SurfaceIn(std::span<const int16_t> trace) const {
    return m_followsEcho && m_window.Delay == 0
               ? FollowSurface(trace, SampleStep(int(trace.size())))
               : SurfaceEcho();
}

double EchoPath::SampleStep(int sampleCount) const {
    return m_window.Duration() / (sampleCount - 1);
}

auto EchoPath::PeakOfSurface(const TraceRecord& traces) const -> SurfacePeak {
    if (!m_followsEcho)
        return {};
    if (m_window.Delay != 0) // a viewed gate, somewhere in the test piece
        return {.IsKnown = false};
    const SurfaceEcho surface = SurfaceIn(traces.First);
    return {.Offset =
                surface.Peak > 0 ? RoundToInt(surface.Peak / SampleStep(traces.SampleCount())) : 0,
            .IsKnown = !surface.Clipped};
}

float EchoPath::To(EchoPoint point, const CAScan& scan) const {
    // Without an echo the highest sample in the gate is only noise.
    if (!scan.HasSamples() || !HasFlank(scan.GateA))
        return None;
    return PathOf(Time(scan, scan.GateA, point));
}

float EchoPath::ToFlank(const TraceRecord& traces, const CAScanGateResult& gate) const {
    return PathOf(TimeOfFlank(gate, traces, SurfaceIn(traces.First)));
}

float EchoPath::PathOf(std::optional<double> time) const {
    return time && *time >= 0 ? float(m_window.PathOfTime(*time)) : None;
}
