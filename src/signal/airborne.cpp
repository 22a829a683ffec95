#include "signal/airborne.h"

#include <cmath>
#include <numbers>

static constexpr double BarAboveShell = 80;
static constexpr double AirDegreesPerRadian = 180 / std::numbers::pi;

/// The reading `was` becomes `target` at the new velocity.
static CPositionCalc Rescaled(CPositionCalc calc, double metresPerSecond, double was,
                              double target) {
    const double offset =
        target - (was - calc.ZeroOffset()) * metresPerSecond / calc.MetresPerSecond();
    if (offset > 0)
        calc.MicRad = offset / 2;
    calc.USVelocity = metresPerSecond / 10000;
    return calc;
}

std::optional<CPositionCalc> CPositionCalc::Calibrated(double target, double shortReading,
                                                       double longReading) const {
    if (shortReading == longReading)
        return {};
    const auto velocity = double(float(MetresPerSecond() * target / (longReading - shortReading)));
    if (!(velocity >= LeastVelocity && velocity <= MostVelocity))
        return {};
    return Rescaled(*this, velocity, shortReading, target);
}

CPositionCalc CPositionCalc::WithVelocity(double metresPerSecond, double target) const {
    return Rescaled(*this, metresPerSecond, target, target);
}

static double AlongBar(double toOrigin, double toOther, double base) {
    return (toOrigin * toOrigin - toOther * toOther) / (2 * base) + base / 2;
}

static double RootOr(double square, double otherwise) {
    return square > 0 ? std::sqrt(square) : otherwise;
}

std::optional<double> CPositionCalc::ComputeProbeAngle(const std::array<int32_t, 4>& travelTimes,
                                                       double base, bool microphonesBehind) const {
    const auto source = [&](size_t first) {
        const double toOrigin = Distance(travelTimes[first + 1]);
        const double x = AlongBar(toOrigin, Distance(travelTimes[first]), base);
        return ProbePlace{x, RootOr(toOrigin * toOrigin - x * x, -1)};
    };
    const ProbePlace nearer = source(microphonesBehind ? 2 : 0);
    const ProbePlace farther = source(microphonesBehind ? 0 : 2);
    if (nearer.Y > farther.Y)
        return farther.X < nearer.X ? 90 : -90;
    const double angle = std::atan((nearer.X - farther.X) / (farther.Y - nearer.Y));
    if (std::isnan(angle))
        return {};
    return angle * AirDegreesPerRadian;
}

double CathetusLength(double hypotenuse, double other) {
    return RootOr(hypotenuse * hypotenuse - other * other, 0);
}

ProbePlace FlatPosition(double toOrigin, double toOther, double base) {
    const double x = AlongBar(toOrigin, toOther, base);
    return {x, CathetusLength(toOrigin, x)};
}

static double HalfSpan(double base, double diameter) {
    return std::atan(base / 2 / (diameter / 2 + BarAboveShell));
}

ProbePlace ArcPosition(double toOrigin, double toOther, double base, double diameter) {
    const double along = AlongBar(toOrigin, toOther, base);
    const double toAxis = BarAboveShell + diameter / 2;
    const double direction = std::atan((base / 2 - along) / toAxis);
    const double sag = toAxis * (1 - std::cos(direction));
    return {(HalfSpan(base, diameter) - direction) * diameter / 2,
            RootOr(toOrigin * toOrigin - along * along - sag * sag, -1)};
}

ProbePlace SurfacePosition(double toOrigin, double toOther, double base, double diameter) {
    return diameter > 0 ? ArcPosition(toOrigin, toOther, base, diameter)
                        : FlatPosition(toOrigin, toOther, base);
}

double SpanOfBase(double base, double diameter) {
    return 2 * HalfSpan(base, diameter) * AirDegreesPerRadian;
}

double ScanLengthOnShell(double base, double diameter) {
    return diameter * HalfSpan(base, diameter);
}
