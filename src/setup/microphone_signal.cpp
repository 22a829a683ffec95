#include "setup/microphone_signal.h"

#include <algorithm>

bool MicrophoneSignal::Take(const CLinkDataRecord& record, bool heard) {
    if (heard) {
        m_unheard.invalidate();
        for (size_t i = 0; i < m_times.size(); ++i)
            m_times[i].Add(record.travelTimes[i]);
        return Presence::Take(true);
    }
    if (!m_unheard.isValid())
        m_unheard.start();
    if (WasSeen && record.flags != 0 && !m_unheard.hasExpired(RecentReadings::Period))
        return false;
    m_times = {};
    return Presence::Take(false);
}

std::array<int32_t, 4> MicrophoneSignal::Times() const {
    std::array<int32_t, 4> medians{};
    std::ranges::transform(m_times, medians.begin(),
                           [](const RecentReadings& times) { return int32_t(times.Median()); });
    return medians;
}
