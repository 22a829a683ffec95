#include "views/live/rate_measurement.h"

#include <algorithm>
#include <utility>

void RateMeasurement::Begin(LiveTime now) {
    m_phase = Phase::Waiting;
    m_count = 0;
    m_elapsed = {};
    m_deadline = now + m_plan.Patience;
}

bool RateMeasurement::OnRecord(LiveTime now, int ascans, bool heard) {
    if (m_phase == Phase::Waiting) {
        m_phase = Phase::Settling;
        m_since = now;
        m_deadline = std::max(m_deadline, now + 2 * m_plan.Settling);
    } else if (m_phase == Phase::Settling && now - m_since >= m_plan.Settling) {
        m_phase = Phase::Counting;
        m_since = now;
        m_deadline = now + m_plan.Patience;
    } else if (m_phase == Phase::Counting) {
        const LiveTime passed = now - std::exchange(m_since, now);
        if (!heard)
            return false;
        m_count += ascans;
        m_elapsed += passed;
        m_deadline = std::max(m_deadline, now + m_plan.Counting - m_elapsed + m_plan.Settling);
        if (m_elapsed >= m_plan.Counting) {
            m_phase = Phase::Done;
            m_deadline = std::max(m_deadline, now + m_plan.AnswerPatience);
        }
        return true;
    }
    return false;
}

std::optional<double> RateMeasurement::Progress() const {
    if (m_phase < Phase::Counting)
        return {};
    return std::min(double(m_elapsed.count()) / double(m_plan.Counting.count()), 1.0);
}

double RateMeasurement::AScansPerSecond() const {
    const double seconds = std::chrono::duration<double>(m_elapsed).count();
    return seconds > 0 ? double(m_count) / seconds : 0;
}
