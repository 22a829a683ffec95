#pragma once

#include <QPointF>

#include <cstdint>

/// The two axes of the motorised scanner. They run straight towards the goal that the
/// motor-control client gives them, for as long as it keeps giving it. Millimetres, microseconds.
class SimulatedMotor {
public:
    /// So far at most from one pulse to the next: a slow line slows the motor, and leaves no gaps.
    static constexpr double Stride = 0.5;

    /// Speeds of the two axes, per second.
    void Drive(QPointF goal, QPointF speed, int64_t now);
    void Halt() { m_until = 0; }
    bool IsDriving(int64_t now) const { return now < m_until; }

    /// Where it is so much later, as fast as the slower axis allows and no further than `most`.
    QPointF Advance(QPointF from, double seconds, double most);

    /// A single encoder is mounted on the axis along which the lines run.
    bool WheelOnY = false;

private:
    QPointF m_goal, m_speed;
    int64_t m_until = 0;
};
