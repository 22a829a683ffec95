#include "simulator/hand.h"

#include <algorithm>
#include <cmath>

static int64_t CellsOf(double way, double cell) {
    return std::max<int64_t>(int64_t(std::ceil(way / cell - 1e-6)), 1);
}

int64_t Raster::Count() const {
    return CellsOf(Length, Step) * CellsOf(Width, Index) * (Swivel != 0 ? 3 : 1);
}

ProbePose Raster::At(int64_t number) const {
    const int64_t turns = Swivel != 0 ? 3 : 1, cells = CellsOf(Length, Step);
    const int64_t line = number / turns / cells, cell = number / turns % cells;
    return {Corner.Along + (double(line % 2 ? cells - 1 - cell : cell) + 0.5) * Step,
            Corner.Away + (double(line) + 0.5) * Index,
            Corner.Angle + double(number % turns - 1) * Swivel};
}

double SimulatedHand::PositionAt(int64_t time) const {
    const auto& [from, speed, since, goal] = m_motion;
    if (speed == 0)
        return from;
    const double way = speed * double(std::max<int64_t>(time - since, 0)) / 1e6;
    if (goal)
        return from + std::clamp(*goal - from, -way, way);
    return std::abs(std::remainder(from + way, 2 * Reach));
}

void SimulatedHand::Put(double position) {
    m_motion = {position};
    m_passSpeed.reset();
}

void SimulatedHand::Sweep(double speed, int64_t now) {
    m_motion = {PositionAt(now), speed, now};
    m_passSpeed.reset();
}

void SimulatedHand::Move(double speed, double goal, int64_t now) {
    Sweep(std::abs(speed), now);
    m_motion.Goal = goal;
}

void SimulatedHand::LeaveAlone(double speed) {
    m_passSpeed = std::abs(speed);
}

void SimulatedHand::OnScanBegins(int64_t now) {
    if (m_passSpeed && !Clamped)
        m_motion = {0, *m_passSpeed, now};
}

void SimulatedHand::OnSetUpBegins() {
    if (m_passSpeed && !Clamped)
        m_motion = {};
}
