#include "model/echo_path.h"

#include "model/channel/pulrec.h"
#include "signal/sample_decoding.h"

#include <algorithm>

EchoPath::EchoPath(const CPulrec& channel)
    : m_point(MeasuringPoint(channel.GetMeasMode(), false)),
      m_preciseTimes(channel.GetTOFAccuracy() != 0), m_followsEcho(channel.FollowsInterfaceEcho()),
      m_window(channel.GetPieceWindow()) {}

std::optional<double> EchoPath::Time(const CAScan& scan, const CAScanGateResult& gate,
                                     EchoPoint point) const {
    const EchoPointValues echo = At(gate, point);
    const bool byTimes = m_preciseTimes && scan.HasExtra();
    if (!gate.Active || (m_followsEcho && scan.SurfaceMissing) ||
        (byTimes ? echo.Time : echo.Pos) <= -0.001F)
        return std::nullopt;
    const int surface = SurfaceSample(scan.Traces(), point);
    return (byTimes ? double(echo.Time) : m_window.TimeAt(echo.Pos)) -
           (surface > 0 ? double(surface) / (scan.SampleCount() - 1) * m_window.Duration() : 0);
}

bool EchoPath::IsSurfaceClipped(const CAScan& scan) const {
    constexpr int Plateau = 3; // samples of the very same height
    const auto traces = scan.GetSamples();
    const int peak = SurfaceSample(scan.Traces(), EchoPoint::Peak);
    return m_followsEcho && !scan.SurfaceMissing && peak + Plateau <= scan.SampleCount() &&
           scan.HasSamples() && traces[size_t(peak)] != 0 &&
           std::ranges::count(traces.subspan(size_t(peak), Plateau), traces[size_t(peak)]) ==
               Plateau;
}

int EchoPath::SurfaceSample(const TraceRecord& traces, EchoPoint point) const {
    const int count = traces.SampleCount();
    const double duration = m_window.Duration();
    if (!m_followsEcho || m_window.Delay != 0 || point == EchoPoint::Flank || duration <= 0)
        return 0;
    // An instrument that begins with the highest half wave itself has it at the first sample. The
    // other one of the two traces may miss it.
    const double scale = CurrentInstrument().SampleScale();
    const auto height = [&](int i) {
        return std::abs(DecodeSample(traces.First[size_t(i)], scale));
    };
    constexpr double LongestRise = 0.5; // microseconds from one half wave to a higher one
    const int rise = int(LongestRise / duration * count) + 1;
    int peak = 0;
    for (int i = 1; i < count && i - peak <= rise; ++i) {
        if (height(i) > height(peak))
            peak = i;
        else if (point == EchoPoint::FirstPeak && height(i) < height(peak))
            break;
    }
    return peak;
}

float EchoPath::To(EchoPoint point, const CAScan& scan) const {
    // Without an echo the highest sample in the gate is only noise.
    if (!scan.HasSamples() || !HasFlank(scan.GateA))
        return None;
    const auto time = Time(scan, scan.GateA, point);
    return time && *time >= 0 ? float(m_window.PathOfTime(*time)) : None;
}
