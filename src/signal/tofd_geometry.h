#pragma once

#include <optional>

/// The part of a TOFD line that has depths: from the lateral wave to the last sample.
struct DepthScale {
    int LateralWaveSample = 0;
    float TopDepth = 0, BottomDepth = 0;
    bool operator==(const DepthScale&) const = default;
};

/// Times and depths under a pair of probes that face each other. Times are microseconds in the
/// material, that is without the probe delay; a depth is that of a point midway between the probes.
struct TofdGeometry {
    float Velocity = 0; ///< lengths per millisecond
    float Range = 0;
    float DisplayDelay = 0, ProbeDelay = 0;
    float Separation = 0;
    int SampleCount = 0;

    double TimeRange() const { return Velocity > 0 ? 2000.0 * Range / Velocity : 0; }
    double StartTime() const { return double(DisplayDelay) - ProbeDelay; }
    double EndTime() const { return StartTime() + TimeRange(); }
    double TimeOfSample(double sample) const;
    /// Nothing before the lateral wave.
    std::optional<double> DepthAtTime(double time) const;
    std::optional<double> DepthOfSample(double sample) const;
    double SampleOfDepth(double depth) const;

    /// The first sample whose sound path is as long as the separation; nothing when the line ends
    /// before it.
    std::optional<int> LateralWaveSample() const;
    /// Of a line; the lateral wave has to lie in it, or there is no depth scale.
    static constexpr double UsablePart = 0.875;
    std::optional<DepthScale> FindDepthScale() const;
    /// The probe delay that puts the lateral wave at this sample. It may be negative.
    double ProbeDelayForLateralWave(int sample) const;

    bool operator==(const TofdGeometry&) const = default;
};

/// From one of `from` evenly spaced places to the nearest one of `to`, first to first and last to
/// last: samples to rows, and back.
int Respace(int index, int from, int to);
