#pragma once

#include "model/ascan.h"
#include "model/channel/echo_point.h"

class CPulrec;

/// From the echo in gate A to the length of the sound's way there, for any number of A-scans that
/// are evaluated with the settings of one channel.
class EchoPath {
public:
    static constexpr float None = -1;

    explicit EchoPath(const CPulrec& channel);
    /// In the unit of the channel; None without an echo.
    float operator()(const CAScan& scan) const { return To(m_point, scan); }
    /// The path to another point of the echo than the channel measures at.
    float To(EchoPoint point, const CAScan& scan) const;

private:
    EchoPoint m_point;
    bool m_preciseTimes;
    float m_lengthOfTime; ///< for each microsecond
    float m_start, m_range;
};
