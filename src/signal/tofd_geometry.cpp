#include "signal/tofd_geometry.h"

#include "foundation/round.h"

#include <algorithm>
#include <cmath>

/// What lies this little before the lateral wave lies on it: a probe delay that was found for a
/// sample is kept in single precision, and has to lead to that sample again.
static constexpr double LateralWaveSlack = 0.002; // samples

static double SampleStep(const TofdGeometry& geometry) {
    return geometry.TimeRange() / std::max(geometry.SampleCount - 1, 1);
}

static double LateralWaveTime(const TofdGeometry& geometry) {
    return 1000.0 * geometry.Separation / geometry.Velocity;
}

double TofdGeometry::TimeOfSample(double sample) const {
    return StartTime() + sample * SampleStep(*this);
}

std::optional<double> TofdGeometry::DepthAtTime(double time) const {
    if (!(Velocity > 0) || time < LateralWaveTime(*this) - LateralWaveSlack * SampleStep(*this))
        return {};
    const double halfPath = time * Velocity / 2000, halfBase = Separation / 2.0;
    return std::sqrt(std::max(halfPath * halfPath - halfBase * halfBase, 0.0));
}

std::optional<double> TofdGeometry::DepthOfSample(double sample) const {
    return DepthAtTime(TimeOfSample(sample));
}

double TofdGeometry::SampleOfDepth(double depth) const {
    const double time = 2000 * std::hypot(depth, Separation / 2.0) / Velocity;
    return (time - StartTime()) / SampleStep(*this);
}

std::optional<int> TofdGeometry::LateralWaveSample() const {
    if (!(TimeRange() > 0) || SampleCount < 1)
        return {};
    const double place = (LateralWaveTime(*this) - StartTime()) / SampleStep(*this);
    const double sample = std::max(std::ceil(place - LateralWaveSlack), 0.0);
    return sample < SampleCount ? std::optional(int(sample)) : std::nullopt;
}

std::optional<DepthScale> TofdGeometry::FindDepthScale() const {
    const auto lateralWave = LateralWaveSample();
    if (!lateralWave || *lateralWave >= UsablePart * SampleCount)
        return {};
    return DepthScale{*lateralWave, float(DepthOfSample(*lateralWave).value_or(0)),
                      float(DepthAtTime(EndTime()).value_or(0))};
}

double TofdGeometry::ProbeDelayForLateralWave(int sample) const {
    return DisplayDelay + sample * SampleStep(*this) - LateralWaveTime(*this);
}

int Respace(int index, int from, int to) {
    return from > 1 ? RoundToInt(double(index) * (to - 1) / (from - 1)) : 0;
}
