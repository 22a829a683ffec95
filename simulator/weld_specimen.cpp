#include "simulator/weld_specimen.h"

#include <algorithm>
#include <cmath>

double CWeldSpecimen::TimeOf(double depth, double aside) const {
    const double path = 2 * std::hypot(m_shape.Separation / 2, depth, aside);
    return TimeOutside() + path * 1000 / m_shape.Velocity;
}

double CWeldSpecimen::WanderAt(double position) const {
    return m_shape.Wander * (0.7 * std::sin(position / 21) + 0.3 * std::sin(position / 8.3));
}

/// Half of the way as a shear wave, by the quickest point of the back wall.
double CWeldSpecimen::ConvertedBackWallTime() const {
    constexpr double ShearPart = 0.55; // of the velocity
    constexpr int Places = 100;
    double shortest = HUGE_VAL;
    for (int i = 0; i <= Places; ++i) {
        const double x = m_shape.Separation * i / Places;
        shortest = std::min(shortest,
                            std::hypot(x, m_shape.Thickness) +
                                std::hypot(m_shape.Separation - x, m_shape.Thickness) / ShearPart);
    }
    return TimeOutside() + shortest * 1000 / m_shape.Velocity;
}

std::vector<CSpecimen::Echo> CWeldSpecimen::Echoes(double position) const {
    // Parts of the plate's back wall echo. The phase turns at the back wall and at an upper tip.
    constexpr double LateralWave = 0.95, BackWall = -1.6, Converted = 0.7, Tip = 0.8;
    constexpr double BeamWidth = 17; // mm to either side, in which an arc fades
    if (position < 0 || position > m_shape.Length)
        return {};
    std::vector<CSpecimen::Echo> echoes;
    const auto add = [&, wander = WanderAt(position)](double time, double part) {
        echoes.push_back({time + wander, part * CSpecimen::BackWallLevel});
    };
    add(TimeOf(0), LateralWave);
    add(TimeOf(m_shape.Thickness), BackWall);
    add(ConvertedBackWallTime(), Converted);
    for (const Crack& crack : m_shape.Cracks) {
        const double aside = position - std::clamp(position, crack.Start, crack.End);
        if (std::abs(aside) > 3 * BeamWidth)
            continue;
        // The beams go down at a slant, and little of them reaches a tip at the surface.
        const auto level = [&](double depth) {
            return Tip * std::min(depth / 8, 1.0) * std::exp(-std::pow(aside / BeamWidth, 2));
        };
        add(TimeOf(crack.Top, aside), -level(crack.Top));
        add(TimeOf(crack.Bottom, aside), level(crack.Bottom));
    }
    return echoes;
}

RawTraces CWeldSpecimen::Measure(double position, const PulseSettings& settings,
                                 uint64_t shot) const {
    const double frequency = 500 / std::clamp(settings.PulseWidth, 20.0, 10000.0);
    return Receive(Echoes(position), {frequency, m_shape.Noise, m_seed, shot}, settings);
}
