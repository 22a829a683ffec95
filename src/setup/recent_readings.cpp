#include "setup/recent_readings.h"

#include "foundation/median.h"

void RecentReadings::Add(double value) {
    if (!m_clock.isValid())
        m_clock.start();
    m_readings.push_back({m_clock.elapsed(), value});
    while (m_readings.front().Time < m_readings.back().Time - Period)
        m_readings.pop_front();
}

std::optional<double> RecentReadings::Median() const {
    if (m_readings.empty())
        return std::nullopt;
    std::vector<double> values;
    for (const Reading& reading : m_readings)
        values.push_back(reading.Value);
    return MedianOf(std::move(values));
}
