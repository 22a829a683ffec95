#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

/// Whole milliseconds since it was started; for redraw throttles and time limits.
class Stopwatch {
public:
    void Start() { m_start = Clock::now(); }
    /// 0 when it was never started.
    int64_t ElapsedMs() const {
        using namespace std::chrono;
        return m_start ? duration_cast<milliseconds>(Clock::now() - *m_start).count() : 0;
    }

private:
    using Clock = std::chrono::steady_clock;
    std::optional<Clock::time_point> m_start;
};
