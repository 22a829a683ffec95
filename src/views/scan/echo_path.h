#pragma once

#include "model/ascan.h"
#include "model/channel/modes.h"

class CPulrec;

/// From the echo in gate A to the length of the sound's way there, for any number of A-scans that
/// are evaluated with the settings of one channel.
class EchoPath {
public:
    static constexpr float None = -1;

    explicit EchoPath(const CPulrec& channel);
    /// In the unit of the channel; None without an echo.
    float operator()(const CAScan& scan) const;

private:
    MeasuringMode m_measMode;
    bool m_preciseTimes;
    float m_lengthOfTime; ///< for each microsecond
    float m_start, m_range;
};
