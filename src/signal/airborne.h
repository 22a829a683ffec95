#pragma once

#include <array>
#include <cstdint>
#include <optional>

// Where a probe is, by the time that its sound takes through the air to two microphones on a bar.
// Millimetres. The second microphone is the origin; x runs along the bar to the first, at `base`.

/// What turns a travel time, in counts of 0.1 µs, into a distance.
struct CPositionCalc {
    static constexpr double LeastVelocity = 280, MostVelocity = 380; ///< m/s

    double USVelocity = 0.038; ///< per count
    double MicRad = 4.2;
    double MIcHeight = 0; ///< only stored

    double MetresPerSecond() const { return USVelocity * 10000; }
    double ZeroOffset() const { return 2 * MicRad; }
    /// What the program is delivered with fits no day's air.
    bool IsCalibrated() const { return *this != CPositionCalc(); }
    bool operator==(const CPositionCalc&) const = default;
    double Distance(int32_t travelTime) const { return travelTime * USVelocity + ZeroOffset(); }

    /// From what Distance gave with the probe at `target` and at twice that. Nothing where that
    /// makes a velocity that air does not have.
    std::optional<CPositionCalc> Calibrated(double target, double shortReading,
                                            double longReading) const;
    /// With another velocity; the distance `target` keeps its travel time.
    CPositionCalc WithVelocity(double metresPerSecond, double target) const;

    /// In degrees, from the times of two sources: to the first microphone and to the second, each.
    /// Nothing when both are found at one place.
    std::optional<double> ComputeProbeAngle(const std::array<int32_t, 4>& travelTimes, double base,
                                            bool microphonesBehind) const;
};

struct ProbePlace {
    double X = 0; ///< along the bar
    double Y = 0; ///< away from it
};

/// 0 where there is no such triangle.
double CathetusLength(double hypotenuse, double other);

ProbePlace FlatPosition(double toOrigin, double toOther, double base);

/// On a shell, above which the bar stands: X is an arc, from the point under the origin. Y is -1
/// where the distances fit no place.
ProbePlace ArcPosition(double toOrigin, double toOther, double base, double diameter);
/// On a shell of that diameter, or on a plate, which has 0.
ProbePlace SurfacePosition(double toOrigin, double toOther, double base, double diameter);

/// The angle between the microphones as the shell's axis sees them, in degrees.
double SpanOfBase(double base, double diameter);
/// The arc between the points under the microphones.
double ScanLengthOnShell(double base, double diameter);
