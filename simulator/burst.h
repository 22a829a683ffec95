#pragma once

#include "simulator/habits.h"

#include <cmath>
#include <vector>

/// What a probe sends: a short oscillation with its crest at time 0, tabulated finer than the
/// instrument samples.
class Burst {
public:
    /// In MHz. The surface of a test piece sends back what the grain in it has not changed.
    Burst(double frequency, const Habits& habits, bool fromSurface);

    /// Microseconds before and behind the crest, beyond which there is nothing.
    double Before() const { return double(m_rising.size()) / PerMicrosecond; }
    double Behind() const { return double(m_falling.size()) / PerMicrosecond; }
    float At(double t) const {
        const std::vector<float>& side = t < 0 ? m_rising : m_falling;
        const double step = std::abs(t) * PerMicrosecond + 0.5;
        return step < double(side.size()) ? side[size_t(step)] : 0;
    }

private:
    static constexpr double PerMicrosecond = 1280;

    static std::vector<float> Side(double frequency, double cycles, double shape, double ringing);

    std::vector<float> m_rising, m_falling;
};
