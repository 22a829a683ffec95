#include "setup/microphone_signal.h"

#include <algorithm>
#include <utility>

using namespace std::chrono_literals;

bool MicrophoneSignal::Take(const CLinkDataRecord& record, bool heard) {
    constexpr Clock::duration Pause = 100ms; // without records, which tells nothing of the probe
    const auto now = Clock::now();
    m_unheard += std::min(now - std::exchange(m_latest, now), Pause);
    if (heard) {
        m_unheard = {};
        for (size_t i = 0; i < m_times.size(); ++i)
            if (const int32_t time = record.travelTimes[i]; time > 0)
                m_times[i].Add(time);
        return Presence::Take(true);
    }
    if (WasSeen && record.flags != 0 && m_unheard < RecentReadings::Period * 1ms)
        return false;
    m_times = {};
    return Presence::Take(false);
}

std::array<int32_t, 4> MicrophoneSignal::Times() const {
    std::array<int32_t, 4> medians{};
    std::ranges::transform(m_times, medians.begin(), [](const RecentReadings& times) {
        return int32_t(times.Median().value_or(0));
    });
    return medians;
}
