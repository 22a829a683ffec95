#include "simulator/motor.h"

#include <algorithm>
#include <cmath>

void SimulatedMotor::Drive(QPointF goal, QPointF speed, int64_t now) {
    constexpr int64_t Lasting = 200'000;
    m_goal = goal;
    m_speed = {std::max(speed.x(), 1.0), std::max(speed.y(), 1.0)};
    m_until = now + Lasting;
}

QPointF SimulatedMotor::Advance(QPointF from, double seconds, double most) {
    const QPointF way = m_goal - from;
    const double x = std::abs(way.x()), y = std::abs(way.y());
    const double needed = std::max(x / m_speed.x(), y / m_speed.y());
    if (needed > seconds || std::max(x, y) > most)
        return from + way * std::min(seconds / needed, most / std::max(x, y));
    Halt();
    return m_goal;
}
