#include "simulator/area_specimens.h"

#include <cmath>
#include <numbers>

CSpecimen::Shape PlatePatch() {
    return {.PocketPosition = 66,
            .PocketHalfWidth = 22,
            .PocketAcross = 32,
            .Inclusions = {{18, 5.0, 9, 0.45, 16, true}, {26, 7.5, 5, 0.30, 46, true}}};
}

double FloorSpecimen::LevelAt(double distance) {
    constexpr double HalvedAfter = 50;
    return CSpecimen::BackWallLevel * std::exp2(-distance / HalvedAfter);
}

std::vector<CSpecimen::Echo> FloorSpecimen::Echoes(const Probe& probe) const {
    const double angle = probe.Angle * std::numbers::pi / 180;
    std::vector<CSpecimen::Echo> echoes;
    if (WaterPath > 0)
        echoes.push_back({TimeOf(0), LevelAt(0)});
    for (const Reflector& reflector : Reflectors) {
        const double x = reflector.Position - probe.Position, y = reflector.Across - probe.Across;
        const double ahead = x * std::sin(angle) + y * std::cos(angle);
        const double aside = (x * std::cos(angle) - y * std::sin(angle)) / BeamHalfWidth;
        if (ahead > 0 && std::abs(aside) < 3) {
            const double distance = std::hypot(x, y);
            echoes.push_back({TimeOf(distance),
                              reflector.Strength * LevelAt(distance) * std::exp(-aside * aside)});
        }
    }
    return echoes;
}

RawTraces FloorSpecimen::Measure(const Probe& probe, const PulseSettings& settings,
                                 uint64_t shot) const {
    constexpr double Megahertz = 2;
    return Receive(Echoes(probe), {Megahertz, Noise, 1, shot}, settings);
}
