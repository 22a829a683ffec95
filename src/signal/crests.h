#pragma once

#include <cmath>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

inline constexpr double LongestHalfWave = 0.5; ///< microseconds, of any probe

/// Finds the crests of echoes in the two raw traces of a pulse, more finely than their samples lie.
/// Heights count from the zero line, to either side of it, in whichever trace they are greater.
class Crests {
public:
    struct Trace {
        std::span<const int16_t> Samples;
        std::span<const int32_t> Times = {}; ///< in ticks of the instrument's clock
    };
    /// `scale`: as for DecodeSample. Each sample lasts so many ticks; without times they lie
    /// evenly.
    Crests(const Trace& first, const Trace& second, double scale, double ticksPerSample = 1);

    double Place(int sample) const;
    int Last() const { return int(m_values.size()) - 1; }
    double Height(int sample) const { return std::abs(double(m_values[size_t(sample)])); }
    /// Of the whole stretch of time that a sample stands for, in which it is only the highest.
    double Energy(int sample) const {
        const double highest = m_values[size_t(sample)], lowest = m_lowest[size_t(sample)];
        return highest * highest + lowest * lowest / 2;
    }
    /// The first of the highest samples from one to another.
    int Highest(int from, int to) const;
    /// How many samples a half wave lasts from one sample to another.
    double HalfWave(int from, int to) const;
    /// Where the half wave with that top has its middle, in samples from the first one's on.
    double Middle(int top) const;

private:
    std::optional<double> Slope(int top, int step) const;

    std::vector<int32_t> m_values, m_lowest, m_times;
    double m_ticksPerSample;
};
