#pragma once

#include <QElapsedTimer>

#include <deque>
#include <optional>

/// What was read over the last half second, where a single reading may be wrong.
class RecentReadings {
public:
    static constexpr int64_t Period = 500; ///< ms

    void Add(double value);
    void Clear() { m_readings.clear(); }
    std::optional<double> Median() const;

private:
    struct Reading {
        int64_t Time;
        double Value;
    };
    std::deque<Reading> m_readings;
    QElapsedTimer m_clock;
};
