#include "signal/crests.h"

#include "signal/sample_decoding.h"

#include <algorithm>
#include <cmath>

double Crests::Height(int sample) const {
    return std::abs(double(DecodeSample(m_trace[size_t(sample)], m_scale)));
}

int Crests::Highest(int from, int to) const {
    int highest = std::clamp(from, 0, Last());
    for (int i = highest + 1; i <= std::min(to, Last()); ++i)
        if (Height(i) > Height(highest))
            highest = i;
    return highest;
}

int Crests::ToNextTop(int top) const {
    int i = top;
    while (i < Last() && (Height(i) > 0.75 * Height(top) || Height(i + 1) < Height(i)))
        ++i;
    while (i < Last() && Height(i + 1) > Height(i))
        ++i;
    return i - top;
}

/// The first sample on the other side of the zero line, or behind the last one.
int Crests::AcrossZero(int from) const {
    const auto isAbove = [&](int i) { return DecodeSample(m_trace[size_t(i)], m_scale) > 0; };
    int i = from;
    while (i <= Last() && isAbove(i) == isAbove(from))
        ++i;
    return i;
}

/// Behind a clipped top the dip is too shallow to be seen, but not where the trace crosses zero.
int Crests::HalfWaveBehind(int top) const {
    const int toNextTop = ToNextTop(top), begin = AcrossZero(top);
    const int end = begin <= Last() ? AcrossZero(begin) : begin;
    return end <= Last() ? std::min(toNextTop, end - begin) : toNextTop;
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
    constexpr double FarApart = 3; // ticks, as long as an echo's slope: then the clock tells more
    const bool isTimed = !m_times.empty() && m_ticksPerSample > FarApart;
    const auto rise = isTimed ? std::nullopt : Slope(top, -1), fall = Slope(top, 1);
    return rise && fall ? (*rise + *fall) / 2 : Place(top);
}
