#pragma once

#include "views/live/rate_measurement.h"

/// When the records of a steady stream were taken that have no time stamps. The program may handle
/// them late, and then many at once: what has waited for long may have waited anywhere, and nobody
/// knows its time.
class StreamClock {
public:
    void Begin(LiveTime now);
    /// `waiting`: records that have come behind this one already.
    std::optional<LiveTime> TakenAt(LiveTime now, int waiting);

private:
    void Count(LiveTime from);

    LiveTime m_since{}, m_last{};
    int64_t m_count = 0;   ///< since m_since
    LiveTime m_interval{}; ///< from one to the next, as they are taken
    bool m_heldUp = false;
};
