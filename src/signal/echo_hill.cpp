#include "signal/echo_hill.h"

#include <algorithm>
#include <cmath>
#include <utility>

/// A shorter stretch would show where in the half waves the samples happen to lie.
static int SmoothedOver(int halfWave) {
    return std::max(halfWave, 2);
}

/// Adds to each height those behind it, so many in all, and drops the last ones.
static void Smooth(std::vector<float>& heights, int length) {
    const size_t count = heights.size() - size_t(length) + 1;
    double sum = 0;
    for (int i = 0; i < length - 1; ++i)
        sum += heights[size_t(i)];
    for (size_t i = 0; i < count; ++i) {
        sum += heights[i + size_t(length) - 1];
        sum -= std::exchange(heights[i], float(sum));
    }
    heights.resize(count);
}

EchoHill::EchoHill(const Crests& trace, int from, int longestHalfWave) : m_crest(from) {
    for (int lower = -1; lower != m_crest;) {
        lower = m_crest;
        m_crest = trace.Highest(m_crest, m_crest + longestHalfWave);
    }
    const double highest = trace.Height(m_crest);
    // Where the samples are few, the next top is noise.
    if (const int next = trace.HalfWaveBehind(m_crest);
        next <= longestHalfWave && trace.Height(m_crest + next) > highest / 4)
        m_halfWave = std::max(next, 1);
    const int smoothed = SmoothedOver(m_halfWave);
    int lastTop = m_crest, end = m_crest; // it is much lower from here on
    for (int i = m_crest; i <= std::min(end + smoothed + 1, trace.Last()); ++i) {
        if (trace.Height(i) > highest / 4)
            end = i;
        if (trace.Height(i) > 0.98 * highest)
            lastTop = i;
    }
    m_length = end - from;
    m_showsRise = trace.Height(from) < 0.8 * highest; // else it began at its crest
    const int middle = (m_crest + lastTop) / 2;
    m_crest = std::max(trace.Highest(middle - m_halfWave / 2, middle + m_halfWave / 2), from);
    // What begins with its crest has risen at least as fast as it falls.
    m_rise = m_showsRise ? m_crest - from : end - m_crest;
    for (int i = -m_rise; i <= end - m_crest + 2 * smoothed - 1; ++i) {
        const int sample = m_crest + (m_showsRise ? i : std::abs(i));
        m_echo.push_back(sample <= trace.Last() ? float(trace.Height(sample)) : 0);
    }
    m_hill = m_echo;
    Smooth(m_hill, smoothed);
}

/// How far before its crest an echo may be as high as such a part of it. What the trace doesn't
/// show of the rise lasts no longer than the fall.
int EchoHill::Rise(double part) const {
    constexpr double Sure = 0.6; // of a height: noise lifts others, and samples lie beside its top
    const double least = Sure * part * double(m_echo[size_t(m_rise)]);
    const auto isLow = [&](int fromCrest) { return m_echo[size_t(m_rise + fromCrest)] < least; };
    int rise = m_rise;
    while (rise > 0 && isLow(-rise))
        --rise;
    if (rise == m_rise)
        for (rise = std::max(rise, Fall()); rise > m_rise && isLow(rise);)
            --rise;
    return rise + 1 + (m_showsRise ? 0 : m_halfWave / 3); // its crest is less sure
}

/// From 0 for the same hill, however high, to 1. Only what the trace still has of it counts.
double EchoHill::Difference(std::span<const float> hill, size_t first) const {
    const size_t crest = size_t(m_rise);
    double common = 0, own = 0, other = 0;
    for (size_t i = first; i < std::min(m_hill.size(), hill.size()); ++i) {
        const double mine = m_hill[i];
        double height = hill[i];
        if (i > crest) // what is higher belongs to another echo
            height = std::min(hill[i], hill[crest]);
        else if (!m_showsRise) // what is lower has risen faster
            height = std::max(height, hill[crest] * mine / m_hill[crest]);
        common += height * mine;
        own += mine * mine;
        other += height * height;
    }
    return common > 0 ? 1 - common * common / (own * other) : 1;
}

double EchoHill::ToNext(const Crests& trace, int sample, bool isCrest) const {
    const int smoothed = SmoothedOver(m_halfWave);
    const int aside = std::max({m_length / 2, m_halfWave * 3 / 2, smoothed}) + 1;
    // Where its crest may lie.
    const int first = std::max(sample - (isCrest ? aside : m_halfWave), 1);
    const int longestRise = std::max(m_rise + m_halfWave, Fall()) + 1;
    const int last = std::min(sample + (isCrest ? aside : longestRise), trace.Last());
    thread_local std::vector<float> hills; // a C-scan has millions of echoes
    hills.clear();
    const int begin = first - 1 - m_rise;
    for (int i = begin; i <= std::min(last + 1 + int(m_echo.size()), trace.Last() + smoothed); ++i)
        hills.push_back(i >= 0 && i <= trace.Last() ? float(trace.Height(i)) : 0);
    Smooth(hills, smoothed);
    const auto difference = [&](int crest, int from = 0) {
        return Difference(std::span(hills).subspan(size_t(crest - m_rise - begin)), size_t(from));
    };
    // Else what the gate has found, or what lies between, is an echo of its own.
    const auto hasRisenLikeThis = [&](int crest) {
        constexpr double Low = 0.22; // of a crest: noise, or a rise that isn't seen here
        const int close = m_halfWave / 2 + 1;
        const double highest = trace.Height(trace.Highest(crest - close, crest + close));
        if (trace.Height(crest - 1) > trace.Height(crest)) // it lies between the two
            --crest;
        for (int i = sample; i < crest; ++i)
            if (const double part = trace.Height(i) / highest; part > Low && crest - i > Rise(part))
                return false;
        return true;
    };
    double least = 1;
    int found = sample;
    double before = difference(first - 1), here = difference(first);
    for (int crest = first; crest <= last; ++crest) {
        const double next = difference(crest + 1);
        if (here <= before && here <= next && here < least && hasRisenLikeThis(crest)) {
            least = here;
            found = crest;
        }
        before = here;
        here = next;
    }
    if (least == 1)
        return found - m_crest;
    // Between the samples only what was seen of this echo tells the place.
    const int seen = m_showsRise ? 0 : m_rise;
    before = difference(found - 1, seen);
    const double next = difference(found + 1, seen);
    const double bend = before - 2 * difference(found, seen) + next;
    const double between = bend > 0 ? std::clamp((before - next) / (2 * bend), -1.0, 1.0) : 0;
    return found + between - m_crest;
}
