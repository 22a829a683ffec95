#pragma once

#include "simulator/habits.h"

#include <cstdint>
#include <optional>
#include <vector>

// A virtual steel plate and what an ultrasonic probe on it receives. The simulated instrument
// measures on it, and the tool that writes sample files records it. No Qt, nothing of the product.

inline constexpr float ClockRate = 80; ///< of the instrument, MHz

/// How an A-scan is taken.
struct PulseSettings {
    double Velocity = 5920;  ///< m/s: with Range, how long the instrument listens
    double Range = 100;      ///< mm
    double Delay = 0;        ///< microseconds after the pulse at which the trace begins
    int SampleCount = 400;   ///< of the trace; see PointCount
    double PulseWidth = 100; ///< ns: half a period of the echoes
    int Averaging = 1;
    Habits With = {}; ///< of the probe and its receiver

    double Duration() const { return Range * 2000 / Velocity; } ///< microseconds
};

/// How many samples an instrument makes of a range: all that it has, at most `limit`.
int PointCount(const PulseSettings& settings, int limit = 400);

/// The trace before packing. Each sample stands for a stretch of the instrument's 80 MHz samples:
/// the strongest and the weakest value in it, or the highest and the lowest, and where they lay, in
/// 80 MHz samples counted from 2.5 microseconds before the pulse.
struct RawTraces {
    std::vector<int32_t> Maximum, Minimum;
    std::vector<int32_t> MaximumTimes, MinimumTimes;
};

/// The instrument's 16-bit format: a sign, a coarse exponent and 10 bits.
inline constexpr double SampleScale = 3.1622773203367953;
inline constexpr double SampleScaleOfType7 = 2.708559046587216;
int16_t PackSample(int32_t value, double scale = SampleScale);
std::vector<int16_t> PackSamples(const std::vector<int32_t>& values, double scale = SampleScale);

/// The plate: 300 mm long, with a corroded pocket in its back wall and a few inclusions. Positions
/// are millimetres from its left edge, and `across` from its middle line, on which line scans run.
/// Pocket and inclusions are round. A probe beside the plate has no contact.
class CSpecimen {
public:
    struct Inclusion {
        double Position, Depth, HalfWidth;
        double Strength; ///< part of the sound that it reflects at its middle
        double Across = 0;
        bool Flat = false; ///< reflects as much all over, so that a scan shows its whole area

        double Area() const;
    };
    struct Shape {
        double Length = 300, Width = 1200;
        double Thickness = 12;
        double Velocity = 5920;
        double PocketPosition = 180, PocketHalfWidth = 35, PocketDepth = 4.5;
        double PocketAcross = 0;
        std::vector<Inclusion> Inclusions = {
            {50, 5.0, 8, 0.45}, {95, 7.5, 5, 0.30}, {255, 3.5, 10, 0.55}};
        double WaterPath = 0; ///< mm of water between probe and plate
        double Noise = 0.004; ///< part of the back wall echo
        /// Coarse grain scatters the higher frequencies: echoes ring lower from here to there.
        double CoarseFrom = 0, CoarseTo = 0;
    };

    explicit CSpecimen(uint64_t seed = 1) : CSpecimen(Shape(), seed) {}
    CSpecimen(const Shape& shape, uint64_t seed) : m_shape(shape), m_seed(seed) {}

    /// What is true at a position, for tests.
    double Thickness(double position, double across = 0) const;
    std::optional<double> InclusionDepth(double position, double across = 0) const;
    /// Of the echoes, in MHz.
    double EchoFrequency(double position, const PulseSettings& settings) const;

    /// A peak of the received signal.
    struct Echo {
        double Time = 0;  ///< microseconds after the pulse
        double Level = 0; ///< decoded sample value; BackWallLevel is 80 % of the screen at 30 dB
        bool IsSurface = false; ///< behind water
    };
    static constexpr double BackWallLevel = 0.8 * 255.5 * 1e4;
    std::vector<Echo> Echoes(double position, double across = 0) const;
    /// When the sound is back from a depth.
    double TimeOf(double depth) const;

    /// The same shot at the same place gives the same noise.
    RawTraces Measure(double position, const PulseSettings& settings, uint64_t shot,
                      double across = 0) const;

private:
    Shape m_shape;
    uint64_t m_seed;
};

/// Microseconds by which so much water under a probe makes all echoes later.
double TimeInWater(double millimetres);

/// What the instrument makes of the echoes of any specimen.
struct Reception {
    double Frequency = 5; ///< MHz
    double Noise = 0;     ///< part of BackWallLevel
    uint64_t Seed = 0, Shot = 0;
};
RawTraces Receive(const std::vector<CSpecimen::Echo>& echoes, const Reception& reception,
                  const PulseSettings& settings);
