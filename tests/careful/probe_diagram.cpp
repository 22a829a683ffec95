#include "careful/probe_diagram.h"

#include <cmath>

static double StrongestOf(const auto& curve) {
    double strongest = 0;
    for (const auto& point : curve)
        strongest = std::max(strongest, point.Strength);
    return strongest;
}

auto ProbeDiagram::Curve(const DgsTable::PerDistance<float>& gains) const -> std::vector<Point> {
    const DgsProbe& probe = Data();
    const double nearField = probe.Frequency * 1e6 * probe.CrystalDiameter * probe.CrystalDiameter /
                             (4000 * probe.SoundVelocity);
    const double delayLine = probe.DelayPath * probe.DelayVelocity / probe.SoundVelocity;
    std::vector<Point> curve;
    for (size_t i = 0; i < gains.size(); ++i)
        if (const double path = nearField * Table->DistanceRatios[i] - delayLine; path >= 0)
            curve.push_back(
                {path, std::pow(10, -(gains[i] + 2 * path / 1000 * LossPerMetre) / 20)});
    return curve;
}

std::optional<double> ProbeDiagram::StrengthAt(double path) const {
    const std::vector<Point> curve = Curve(Table->ReflectorGains[size_t(Diameter)]);
    for (size_t i = 1; i < curve.size(); ++i)
        if (const auto& from = curve[i - 1], &to = curve[i]; path >= from.Path && path <= to.Path)
            return from.Strength *
                   std::pow(to.Strength / from.Strength,
                            (path - from.Path) / (to.Path - from.Path)) /
                   StrongestOf(curve);
    return {};
}

double ProbeDiagram::Gain() const {
    const double reflector = StrongestOf(Curve(Table->ReflectorGains[size_t(Diameter)]));
    return 20 * std::log10(StrongestOf(Curve(Table->ReferenceGains)) / reflector);
}
