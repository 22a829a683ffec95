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
    LiveTime m_since{}, m_last{};
    int64_t m_count = 0;
    bool m_heldUp = false;
    bool m_allTaken = true; ///< none has waited behind the last one
};
