#include "signal/echo_hill.h"

#include <algorithm>
#include <cmath>

/// A shorter stretch would show where in the half waves the samples happen to lie.
static int SmoothedOver(int halfWave) {
    return std::max(halfWave, 2);
}

EchoHill::EchoHill(const Crests& trace, int from, int longestHalfWave)
    : m_from(from), m_crest(from) {
    for (int lower = -1; lower != m_crest;) {
        lower = m_crest;
        m_crest = trace.Highest(m_crest, m_crest + longestHalfWave);
    }
    const double highest = trace.Height(m_crest);
    // Where the samples are few, the next top is noise.
    if (const int next = trace.HalfWaveBehind(m_crest);
        next <= longestHalfWave && trace.Height(m_crest + next) > highest / 4)
        m_halfWave = std::max(next, 1);
    int lastTop = m_end = m_crest;
    for (int i = m_crest; i <= std::min(m_end + SmoothedOver(m_halfWave) + 1, trace.Last()); ++i) {
        if (trace.Height(i) > highest / 4)
            m_end = i;
        if (trace.Height(i) > 0.98 * highest)
            lastTop = i;
    }
    const bool showsRise = trace.Height(from) < 0.8 * highest; // else it began at its crest
    const int middle = (m_crest + lastTop) / 2;
    m_crest = std::max(trace.Highest(middle - m_halfWave / 2, middle + m_halfWave / 2), from);
    // What begins with its crest has risen as fast as it falls.
    m_rise = (showsRise ? m_crest - from : m_end - m_crest + 1) + m_halfWave;
    m_heights.resize(size_t(m_end + SmoothedOver(m_halfWave) + 1 - from));
    Heights(trace, from, m_heights);
}

void EchoHill::Heights(const Crests& trace, int from, std::span<float> heights) const {
    const auto height = [&](int i) { return i <= trace.Last() ? trace.Height(i) : 0; };
    const int length = SmoothedOver(m_halfWave);
    double sum = 0;
    for (int i = from; i < from + length; ++i)
        sum += height(i);
    for (float& smoothed : heights) {
        smoothed = float(sum);
        sum += height(from + length) - height(from);
        ++from;
    }
}

double EchoHill::HighestAside(const Crests& trace, int distance) const {
    const int aside = (m_halfWave + 1) / 2;
    double highest = 0;
    for (int i = distance - aside; i <= distance + aside; ++i)
        for (const int sample : {m_crest - i, m_crest + i})
            if (sample >= m_from && sample <= m_end)
                highest = std::max(highest, trace.Height(sample));
    return highest / trace.Height(m_crest);
}

double EchoHill::ToNext(const Crests& trace, int sample, bool isCrest) const {
    constexpr double ClearlyLess = 0.6;
    constexpr double AsHigh = 0.8; // but for noise: an echo's hill is highest at its crest
    constexpr double Little = 0.2; // of a crest: noise, or the very first of a rise
    const int crest = m_crest - m_from;
    const int aside =
        std::max({(m_end - m_from) / 2, m_halfWave * 3 / 2, SmoothedOver(m_halfWave)}) + 1;
    const int first = std::max(sample - crest - (isCrest ? aside : m_halfWave), 1);
    const int last = std::max(sample - crest + (isCrest ? aside : m_rise), first);
    thread_local std::vector<float> heights; // a C-scan has millions of echoes
    heights.resize(size_t(last - first + 3) + m_heights.size());
    Heights(trace, first - 1, heights);
    // From 0 for the same hill, however high, to 1. Only what the trace still has of it counts.
    const auto difference = [&](int place) {
        const float* const there = &heights[size_t(place - first + 1)];
        const int length = std::min(int(m_heights.size()), trace.Last() + 1 - place);
        double common = 0, own = 0, other = 0;
        for (int i = 0; i < length; ++i) {
            // What is higher behind its crest belongs to another echo.
            const double height = i > crest ? std::min(there[i], there[crest]) : there[i];
            const double mine = m_heights[size_t(i)];
            common += height * mine;
            own += mine * mine;
            other += height * height;
        }
        return common > 0 ? 1 - common * common / (own * other) : 1;
    };
    // Where no half waves are to be seen, there is a dip between two echoes.
    const bool isCoarse = m_halfWave < 2;
    // Whether what the gate has found is too high for the rise to that crest: an echo of its own.
    const auto isOwnEcho = [&](int top) {
        const int highest = trace.Highest(top - 1, top + 1);
        double rise = 1.1;
        if (isCoarse)
            rise = std::min(HighestAside(trace, highest - sample) + 0.3, rise);
        return highest > sample && trace.Height(sample) > rise * trace.Height(highest);
    };
    // In doubt it is the earlier one: a wall that reads too thin is the safe error.
    double lowest = INFINITY; // between what the gate has found and the crest in question
    double least = 1, found = sample - crest;
    float height = 0; // of the hill that was found
    double before = difference(first - 1), here = difference(first);
    for (int place = first; place <= last && place + crest <= trace.Last(); ++place) {
        const int top = place + crest;
        const bool hasBegun = isCrest || top - m_rise + m_halfWave / 2 <= sample;
        if (!hasBegun && trace.Height(sample) > Little * trace.Height(top))
            break;
        if (isCoarse && lowest < 0.6 * std::min(trace.Height(sample), trace.Height(top)))
            break;
        if (top > sample)
            lowest = std::min(lowest, trace.Height(top));
        const double next = difference(place + 1), bend = before - 2 * here + next;
        const float heightHere = heights[size_t(top - first + 1)];
        if (here <= before && here <= next && here < ClearlyLess * least &&
            heightHere >= AsHigh * height && !isOwnEcho(top)) {
            least = here;
            height = heightHere;
            found = place + (bend > 0 ? (before - next) / (2 * bend) : 0);
        }
        before = here;
        here = next;
    }
    return found - m_from;
}
