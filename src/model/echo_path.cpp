#include "model/echo_path.h"

#include "model/channel/pulrec.h"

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
    return byTimes ? double(echo.Time) : m_window.TimeAt(echo.Pos);
}

float EchoPath::To(EchoPoint point, const CAScan& scan) const {
    // Without an echo the highest sample in the gate is only noise.
    if (!scan.HasSamples() || !HasFlank(scan.GateA))
        return None;
    const auto time = Time(scan, scan.GateA, point);
    return time && *time >= 0 ? float(m_window.PathOfTime(*time)) : None;
}
