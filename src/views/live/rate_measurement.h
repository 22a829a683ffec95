#pragma once

#include <chrono>
#include <optional>

/// The time of the machines of a live screen, from any beginning. They are told it; none has a
/// clock of its own.
using LiveTime = std::chrono::microseconds;
inline LiveTime LiveNow() {
    return std::chrono::duration_cast<LiveTime>(
        std::chrono::steady_clock::now().time_since_epoch());
}
/// What is pressed so soon after the end of a scan may have been meant to stop it.
inline constexpr LiveTime LatePress = std::chrono::milliseconds(1500);

/// How long a kind of scan measures.
struct RatePlan {
    LiveTime Settling = std::chrono::seconds(1);
    LiveTime Counting = std::chrono::seconds(3);
    /// For the first record, and from the beginning of the count for the instrument's answer.
    LiveTime Patience = std::chrono::seconds(9);
    /// The answer has this long from the end of the count, where that is later.
    LiveTime AnswerPatience = {};
};

/// Finds out how many A-scans a second a screen can take: it lets the stream settle, counts what
/// the screen has worked off, and waits until the instrument has answered the rate that follows
/// from it. Sending that rate is its owner's business. A silence is no part of the count.
class RateMeasurement {
public:
    explicit RateMeasurement(const RatePlan& plan = {}) : m_plan(plan) {}

    void Begin(LiveTime now);
    /// True when its A-scans are counted: they have to take the road that those of a scan take.
    /// `heard`: HearsInstrument.
    bool OnRecord(LiveTime now, int ascans, bool heard);

    /// The rate is known, and is to be sent.
    bool IsDone() const { return m_phase == Phase::Done; }
    /// When the instrument has to be given up.
    LiveTime Deadline() const { return m_deadline; }
    /// From 0 to 1 once it counts.
    std::optional<double> Progress() const;
    double AScansPerSecond() const;
    long long AScans() const { return m_count; }

private:
    enum class Phase { Waiting, Settling, Counting, Done }; ///< at first for a record

    RatePlan m_plan;
    Phase m_phase = Phase::Waiting;
    LiveTime m_since{}, m_elapsed{}, m_deadline{};
    long long m_count = 0;
};
