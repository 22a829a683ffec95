#pragma once

#include <cstdint>
#include <optional>
#include <span>

/// Finds the crests of echoes in a raw trace, more finely than its samples lie. Heights count from
/// the zero line, to either side of it.
class Crests {
public:
    /// `scale`: as for DecodeSample. `times`: of the samples, in ticks of the instrument's clock,
    /// of which each sample lasts so many; without them the samples lie evenly.
    explicit Crests(std::span<const int16_t> trace, double scale,
                    std::span<const int32_t> times = {}, double ticksPerSample = 1)
        : m_trace(trace), m_times(times), m_scale(scale), m_ticksPerSample(ticksPerSample) {}

    double Place(int sample) const;
    int Last() const { return int(m_trace.size()) - 1; }
    double Height(int sample) const;
    /// The first of the highest samples from one to another.
    int Highest(int from, int to) const;
    /// How many samples a half wave lasts from one sample to another.
    double HalfWave(int from, int to) const;
    /// Where the half wave with that top has its middle, in samples from the first one's on.
    double Middle(int top) const;

private:
    std::optional<double> Slope(int top, int step) const;

    std::span<const int16_t> m_trace;
    std::span<const int32_t> m_times;
    double m_scale, m_ticksPerSample;
};
