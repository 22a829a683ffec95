#include "setup/cscan/microphone_signal.h"

#include <algorithm>

bool MicrophoneSignal::Take(const CLinkDataRecord& record, bool heard) {
    if (!m_clock.isValid())
        m_clock.start();
    if (heard) {
        m_unheard.invalidate();
        m_readings.push_back({m_clock.elapsed(), record.travelTimes});
        while (m_readings.front().Time < m_readings.back().Time - Patience)
            m_readings.pop_front();
        return Presence::Take(true);
    }
    if (!m_unheard.isValid())
        m_unheard.start();
    if (WasSeen && record.flags != 0 && !m_unheard.hasExpired(Patience))
        return false;
    m_readings.clear();
    return Presence::Take(false);
}

std::array<int32_t, 4> MicrophoneSignal::Times() const {
    std::array<int32_t, 4> medians{};
    std::vector<int32_t> times(m_readings.size());
    for (size_t i = 0; i < medians.size() && !times.empty(); ++i) {
        std::ranges::transform(m_readings, times.begin(),
                               [i](const Reading& reading) { return reading.TravelTimes[i]; });
        const auto middle = times.begin() + std::ssize(times) / 2;
        std::ranges::nth_element(times, middle);
        medians[i] = *middle;
    }
    return medians;
}
