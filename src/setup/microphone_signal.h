#pragma once

#include "link/data_record.h"
#include "setup/presence.h"
#include "setup/recent_readings.h"

#include <chrono>

/// What the microphones tell of the probe. Now and then they miss its sound, or hear it wrongly: no
/// single record tells that it is lost, nor a place that is kept.
class MicrophoneSignal : public Presence {
public:
    explicit MicrophoneSignal(bool present = true) : Presence{.Present = present} {}

    /// True for news, as in a Presence. An empty record loses the signal at once.
    bool Take(const CLinkDataRecord& record, bool heard);
    /// The travel times' medians over the last half second.
    std::array<int32_t, 4> Times() const;

private:
    using Clock = std::chrono::steady_clock;

    std::array<RecentReadings, 4> m_times;
    Clock::time_point m_latest;  ///< record
    Clock::duration m_unheard{}; ///< without pauses
};
