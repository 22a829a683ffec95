#include "signal/crests.h"

#include "signal/sample_decoding.h"

#include <algorithm>
#include <cmath>
#include <utility>

Crests::Crests(const Trace& first, const Trace& second, double scale, double ticksPerSample)
    : m_values(first.Samples.size()), m_lowest(first.Samples.size()),
      m_times(first.Times.begin(), first.Times.end()), m_ticksPerSample(ticksPerSample) {
    DecodeSamples(first.Samples, m_values, scale);
    DecodeSamples(second.Samples, m_lowest, scale);
    const auto isStronger = [&](size_t i) {
        return std::abs(float(m_lowest[i])) > std::abs(float(m_values[i]));
    };
    for (size_t i = 0; i < m_times.size(); ++i)
        m_times[i] = isStronger(i) ? second.Times[i] : m_times[i];
    for (size_t i = 0; i < m_values.size(); ++i)
        if (isStronger(i))
            std::swap(m_values[i], m_lowest[i]);
}

int Crests::Highest(int from, int to) const {
    int highest = std::clamp(from, 0, Last());
    for (int i = highest + 1; i <= std::min(to, Last()); ++i)
        if (Height(i) > Height(highest))
            highest = i;
    return highest;
}

/// So many samples later, the trace is most unlike itself.
double Crests::HalfWave(int from, int to) const {
    const auto wave =
        std::span(m_values).subspan(size_t(from), size_t(std::min(to, Last()) - from + 1));
    const auto likeness = [&](size_t apart) {
        double common = 0, first = 0, second = 0;
        for (size_t i = apart; i < wave.size(); ++i) {
            const double here = wave[i], before = wave[i - apart];
            common += here * before;
            first += before * before;
            second += here * here;
        }
        return common / std::sqrt(first * second + 1);
    };
    size_t apart = 1;
    double before = likeness(0), here = likeness(1), next = likeness(2);
    while (next < here && apart < wave.size() / 2) {
        before = std::exchange(here, next);
        next = likeness(++apart + 1);
    }
    const double bend = before - 2 * here + next;
    return double(apart) + (bend > 0 ? std::clamp((before - next) / (2 * bend), -0.5, 0.5) : 0);
}

/// A sample's own time lies within it. Another one came from another pulse, by peak hold.
double Crests::Place(int sample) const {
    if (m_times.empty())
        return sample;
    const double place = double(m_times[size_t(sample)] - m_times.front()) / m_ticksPerSample;
    return std::abs(place - sample) < 1.5 ? place : sample;
}

/// Where the half wave with that top falls to three quarters of it, going by steps of 1 or -1.
std::optional<double> Crests::Slope(int top, int step) const {
    const double highest = Height(top), level = 0.75 * highest;
    for (int i = top + step; i >= 0 && i <= Last(); i += step) {
        const double here = Height(i), before = Height(i - step);
        if (here > highest) // it is no top
            break;
        if (here < level)
            return std::lerp(Place(i), Place(i - step), (level - here) / (before - here));
    }
    return std::nullopt;
}

/// A sample stands for the highest value of a stretch of time, and the very top is flat. But the
/// slopes on both sides of it are steep, and tell the middle well.
double Crests::Middle(int top) const {
    const auto rise = Slope(top, -1), fall = Slope(top, 1);
    return rise && fall ? (*rise + *fall) / 2 : Place(top);
}
