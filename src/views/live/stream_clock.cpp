#include "views/live/stream_clock.h"

#include <utility>

using namespace std::chrono_literals;

void StreamClock::Begin(LiveTime now) {
    m_last = now;
    m_interval = {};
    m_heldUp = false;
    Count(now);
}

void StreamClock::Count(LiveTime from) {
    m_since = from;
    m_count = 0;
}

std::optional<LiveTime> StreamClock::TakenAt(LiveTime now, int waiting) {
    constexpr LiveTime LongPause = 250ms, Calm = 100ms, Together = 50ms;
    const LiveTime pause = now - std::exchange(m_last, now);
    const int64_t count = ++m_count + waiting;
    const LiveTime interval = m_heldUp ? m_interval : (now - m_since) / count;
    if (pause > LongPause && pause > 4 * interval) {
        m_heldUp = true;
        Count(now);
    } else if (m_heldUp && count * interval > now - m_since + Together) {
        Count(now); // faster than they are taken: these were held up, too
    } else if (!m_heldUp || now - m_since >= Calm) {
        m_heldUp = false;
        m_interval = (now - m_since) / count;
    }
    const LiveTime late = waiting * m_interval;
    return m_heldUp || late > LongPause ? std::nullopt : std::optional(now - late);
}
