#include "views/scan/echo_path.h"

#include "model/channel/pulrec.h"

EchoPath::EchoPath(const CPulrec& channel)
    : m_point(MeasuringPoint(channel.GetMeasMode(), false)),
      m_preciseTimes(channel.GetTOFAccuracy() != 0),
      m_lengthOfTime(channel.GetParamFloat(Param::USVelocity) / 2000),
      m_start(
          (channel.GetParamFloat(Param::DisplayDelay) - channel.GetParamFloat(Param::ProbeDelay)) *
          m_lengthOfTime),
      m_range(channel.GetParamFloat(Param::Range)) {}

float EchoPath::To(EchoPoint point, const CAScan& scan) const {
    // Without an echo the highest sample in the gate is only noise.
    if (!scan.HasSamples() || !HasFlank(scan.GateA))
        return None;
    const EchoPointValues echo = At(scan.GateA, point);
    if (m_preciseTimes && scan.HasExtra())
        return echo.Time < 0 ? None : echo.Time * m_lengthOfTime;
    const float path = m_start + echo.Pos * m_range;
    return echo.Pos < 0 || path < 0 ? None : path;
}
