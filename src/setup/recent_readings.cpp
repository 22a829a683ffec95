#include "setup/recent_readings.h"

#include <algorithm>
#include <vector>

void RecentReadings::Add(double value) {
    if (!m_clock.isValid())
        m_clock.start();
    m_readings.push_back({m_clock.elapsed(), value});
    while (m_readings.front().Time < m_readings.back().Time - Period)
        m_readings.pop_front();
}

double RecentReadings::Median() const {
    if (m_readings.empty())
        return 0;
    std::vector<double> values;
    for (const Reading& reading : m_readings)
        values.push_back(reading.Value);
    const auto middle = values.begin() + std::ssize(values) / 2;
    std::ranges::nth_element(values, middle);
    return *middle;
}
