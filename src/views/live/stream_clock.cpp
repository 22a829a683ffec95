#include "views/live/stream_clock.h"

#include <utility>

using namespace std::chrono_literals;

void StreamClock::Begin(LiveTime now) {
    m_since = m_last = now;
    m_count = 0;
    m_heldUp = false;
}

std::optional<LiveTime> StreamClock::TakenAt(LiveTime now, int waiting) {
    constexpr LiveTime LongPause = 250ms;
    const LiveTime pause = now - std::exchange(m_last, now);
    const LiveTime interval = (now - m_since) / (++m_count + waiting);
    if (pause > LongPause && pause > 4 * interval)
        m_heldUp = true;
    else if (m_allTaken && pause >= interval / 2) // the program has waited for this one
        m_heldUp = false;
    m_allTaken = waiting == 0;
    const LiveTime late = waiting * interval;
    return m_heldUp || late > LongPause ? std::nullopt : std::optional(now - late);
}
