#pragma once

#include <QElapsedTimer>

/// Counts events and tells, about every two seconds, how many of them came in a second.
class CRateMeter {
public:
    explicit CRateMeter(int windowMs = 2000) : m_windowMs(windowMs) { m_window.start(); }

    /// Counts one event. True when it was the first one after the end of a window: Rate and
    /// ElapsedMs then are of that window.
    bool Tick() {
        ++m_count;
        ElapsedMs = m_window.elapsed();
        if (ElapsedMs <= m_windowMs)
            return false;
        Rate = float(m_count) / (float(ElapsedMs) / 1000);
        m_count = 0;
        m_window.start();
        return true;
    }

    float Rate = 0; ///< events per second
    int64_t ElapsedMs = 0;

private:
    QElapsedTimer m_window;
    uint32_t m_count = 0;
    int m_windowMs;
};
