#include "signal/echo_hill.h"

#include <algorithm>
#include <cmath>
#include <limits>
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
    const bool showsRise = trace.Height(from) < 0.8 * highest; // else it began at its crest
    m_firstTop = m_crest;
    m_flat = lastTop - m_crest;
    const int middle = (m_crest + lastTop) / 2;
    m_crest = std::max(trace.Highest(middle - m_halfWave / 2, middle + m_halfWave / 2), from);
    const int seen = m_crest - from, fall = end - m_crest + 2 * smoothed - 1;
    m_rise = std::max(seen, fall) + m_halfWave + 1; // a weak echo may lie on its very foot
    m_unseen = m_rise - seen;
    // What isn't seen of its rise was about as high as its fall.
    for (int i = -m_rise; i <= fall; ++i) {
        const int sample = m_crest + (i < -seen ? -i - int(!showsRise) : i);
        m_hill.push_back(sample <= trace.Last() ? float(trace.Height(sample)) : 0);
    }
    Smooth(m_hill, smoothed);
}

/// From 0 for the same hill, however high. What comes before a sample doesn't count.
double EchoHill::Difference(std::span<const float> hill, int from) const {
    constexpr double Doubt = 1.2; // a rise that isn't seen may be so much higher than the fall,
    constexpr double Dip = 1.4;   // and than the lowest of what comes behind it
    constexpr double Noise = 0.1; // part of the crest, below which nothing is told apart
    // A higher rise tells of an echo before this one, and so counts this many times:
    constexpr double Higher = 5, BeyondDoubt = 300;
    const size_t crest = size_t(m_rise), end = std::min(m_hill.size(), hill.size());
    const size_t seen = size_t(std::max(m_unseen, from));
    double common = 0, own = 0;
    for (size_t i = seen; i <= crest; ++i) {
        common += double(hill[i]) * m_hill[i];
        own += double(m_hill[i]) * m_hill[i];
    }
    const double scale = common / own, highest = hill[crest];
    double other = 0, all = 0, lowest = highest;
    for (size_t i = seen; i < end; ++i) {
        const double mine = m_hill[i] * scale;
        double height = hill[i];
        if (i > crest) // what is higher belongs to the next echo
            height = std::min(height, std::max(highest, mine));
        else
            lowest = std::min(lowest, height);
        const double apart = height - mine;
        other += (i < crest && apart > 0 ? Higher : 1) * apart * apart;
        all += mine * mine;
    }
    for (int i = m_unseen - 1; i >= std::max(from, 0); --i) {
        const double height = hill[size_t(i)];
        const double expected = std::max(std::min(Doubt * m_hill[size_t(i)] * scale, Dip * lowest),
                                         Noise * m_hill[crest] * scale);
        const double excess = std::max(height - expected, 0.0);
        other += BeyondDoubt * excess * excess;
        lowest = std::min(lowest, height);
    }
    return all > 0 ? other / all : std::numeric_limits<double>::max();
}

/// The place close to another where a stretch of that length begins as high as it ends. What rises
/// again in its second half belongs to the next echo.
static double WhereLevel(std::span<const float> hill, int place, int length) {
    const auto fall = [&](int from) {
        const size_t to = size_t(from + length), half = size_t(length / 2);
        return hill[size_t(from)] -
               (to < hill.size() ? std::ranges::min(hill.subspan(to - half, half + 1)) : 0);
    };
    const int first = std::max(place - length / 2, 1);
    const int last = std::min(place + length / 2, int(hill.size()) - 1);
    while (place < last && fall(place) < 0)
        ++place;
    while (place > first && fall(place - 1) >= 0)
        --place;
    const double before = fall(place - 1), here = fall(place);
    return before < 0 && here > 0 ? place - here / (here - before) : place;
}

/// Noise may lift a half wave behind a crest, and then a trace begins there. How the echo falls
/// from there tells how far behind the crest of another hill the same place lies.
int EchoHill::BehindCrest(std::span<const float> hill) const {
    constexpr double Clearly = 0.3; // else it is the crest: another echo may lie behind this one
    const auto crest = hill.begin() + m_rise;
    const auto end = hill.begin() + std::ptrdiff_t(std::min(hill.size(), m_hill.size()));
    const auto highest = std::max_element(crest, end);
    const int aside = m_halfWave * 3 / 2;
    if (highest - crest >= aside) // another echo follows
        return 0;
    int found = 0;
    double least = std::numeric_limits<double>::max();
    for (int i = 0; i <= aside; ++i) {
        double common = 0, own = 0, other = 0;
        for (size_t k = size_t(m_unseen); k < std::min(m_hill.size(), hill.size() - size_t(i));
             ++k) {
            const double mine = m_hill[k], its = hill[k + size_t(i)];
            common += mine * its;
            own += mine * mine;
            other += its * its;
        }
        if (!(common > 0))
            break;
        // Its crest can't be the higher one: a trace begins with the highest half wave.
        const double higher = std::max(*highest / m_hill[size_t(m_rise)] * common / other - 1, 0.0);
        const double difference = 1 - common * common / (own * other) + higher * higher;
        if (difference < least) {
            least = i == 0 ? Clearly * difference : difference;
            found = i;
        }
    }
    return found;
}

double EchoHill::ToNext(const Crests& trace, int sample, bool isCrest) const {
    const int smoothed = SmoothedOver(m_halfWave);
    const int aside = std::max({m_length / 2, m_halfWave * 3 / 2, smoothed}) + 1;
    // Where its crest may lie. A gate that follows one side finds an echo a half wave late.
    const int last = std::min(isCrest ? trace.Highest(sample - m_halfWave, sample + m_halfWave) +
                                            std::max(m_halfWave / 2, 1)
                                      : sample + m_rise - m_halfWave,
                              trace.Last());
    const int first = std::clamp(sample - (isCrest ? aside : smoothed + m_halfWave), 0, last);
    thread_local std::vector<float> hills; // a C-scan has millions of echoes
    hills.clear();
    const int begin = first - 1 - m_rise, end = last + int(m_hill.size()) + smoothed;
    for (int i = begin; i <= std::min(end, trace.Last() + smoothed); ++i)
        hills.push_back(i >= 0 && i <= trace.Last() ? float(trace.Height(i)) : 0);
    Smooth(hills, smoothed);
    const auto around = [&](int crest) {
        return std::span<const float>(hills).subspan(size_t(crest - m_rise - begin));
    };
    const auto difference = [&](int crest, int from) { return Difference(around(crest), from); };
    int found = sample; // where nothing is like this echo
    double least = std::numeric_limits<double>::max();
    for (int crest = first; crest <= last; ++crest) {
        // Before that, an echo would be too low for the gate, or is the surface.
        const int searched = isCrest ? 2 * m_halfWave : first - crest + m_rise;
        if (const double here = difference(crest, searched); here < least) {
            least = here;
            found = crest;
        }
    }
    if (m_flat > 3 * m_halfWave) { // clipped, and its hill too broad: flank to flank
        const int from = found - m_crest + m_firstTop - begin;
        return begin + WhereLevel(hills, from, m_flat - smoothed + 1) - m_firstTop;
    }
    if (m_unseen > 0 && m_flat <= m_halfWave / 2)
        found += BehindCrest(around(found));
    // All of it tells which echo it is, but only what was seen of this one tells the place.
    const double before = difference(found - 1, m_unseen), next = difference(found + 1, m_unseen);
    const double bend = before - 2 * difference(found, m_unseen) + next;
    const double between = bend > 0 ? std::clamp((before - next) / (2 * bend), -0.5, 0.5) : 0;
    return found + between - m_crest;
}
