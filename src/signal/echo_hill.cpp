#include "signal/echo_hill.h"

#include "foundation/round.h"

#include <algorithm>
#include <cmath>
#include <limits>

/// From squares to the heights of the hill, each the root of their sum over a length that may end
/// within one. Drops the last.
static void Smooth(std::vector<float>& heights, double length) {
    const size_t whole = std::min(size_t(length), heights.size());
    const double rest = length - double(whole);
    double sum = 0;
    for (size_t i = 0; i < whole; ++i)
        sum += heights[i];
    const size_t count = heights.size() - whole;
    for (size_t i = 0; i < count; ++i) {
        const double next = heights[i + whole], all = sum + rest * next;
        sum += next - heights[i];
        heights[i] = float(std::sqrt(std::max(all, 0.0)));
    }
    heights.resize(count);
}

EchoHill::EchoHill(const Crests& trace, int from, int longestHalfWave)
    : m_from(from), m_firstTop(from) {
    for (int lower = -1; lower != m_firstTop;) {
        lower = m_firstTop;
        m_firstTop = trace.Highest(m_firstTop, m_firstTop + longestHalfWave);
    }
    double halfWave = trace.HalfWave(from, m_firstTop + 2 * longestHalfWave);
    const double highest = trace.Height(m_firstTop);
    // What the receiver cuts off is equally high, but for a little noise.
    const auto isTop = [&](int i) { return trace.Height(i) > 0.98 * highest; };
    for (int i = m_firstTop; i >= from; --i)
        if (isTop(i))
            m_firstTop = i;
    m_isFromCrest = trace.Height(from) > 0.7 * highest;
    int end = m_firstTop; // it is much lower from here on
    for (int i = m_firstTop; i <= std::min(end + int(halfWave) + 2, trace.Last()); ++i) {
        if (trace.Height(i) > highest / 4)
            end = i;
        if (isTop(i))
            m_flat = i - m_firstTop;
    }
    // Too few samples make a short echo look like a slow one.
    halfWave = std::min(halfWave, double(end - m_firstTop));
    m_halfWave = std::max(RoundToInt(halfWave), 1);
    m_smoothed = std::max(halfWave, 2.0); // fewer show where in the half waves the samples lie

    // In decibels a hill is a parabola, but for its foot, which is wider. So the way that the rest
    // takes to fall to a quarter tells how high was what the receiver cut off.
    const int fall = std::max(end - m_firstTop - m_flat, 1);
    const auto energy = [&](int i) {
        const int cut = (i - m_firstTop) * (m_firstTop + m_flat - i);
        return trace.Energy(i) * (cut > 0 ? std::pow(5, double(cut) / (m_flat + fall) / fall) : 1);
    };

    // What isn't seen of its rise was as high as its fall.
    end = std::min(end + int(1.2 * (m_smoothed + 1)), trace.Last());
    int turn = end;
    while (turn > m_firstTop && trace.Height(turn) < trace.Height(from))
        --turn;
    turn = std::min(turn, RoundToInt(2 * trace.Middle(m_firstTop + m_flat)) - from + 1);
    for (int i = end; i >= turn; --i)
        m_hill.push_back(float(energy(i)));
    m_unseen = int(m_hill.size());
    for (int i = from; i <= end; ++i)
        m_hill.push_back(float(energy(i)));
    Smooth(m_hill, m_smoothed);
    const auto seen = m_hill.begin() + std::min(m_unseen, int(m_hill.size()));
    const auto behind = seen + std::min(m_firstTop + m_flat + 1 - from, int(m_hill.end() - seen));
    m_highest = int(std::max_element(seen, behind) - m_hill.begin());

    const int top =
        IsClipped() ? m_firstTop + (m_flat - m_halfWave) / 2 : from + m_highest - m_unseen;
    m_crest = trace.Highest(std::max(top, from), top + int(m_smoothed) - 1);
}

/// From 0 for the same hill, however high, as the first of the others. What they have before one of
/// them doesn't count. `late`: this one may begin behind its crest, and its rise ends so many
/// samples later than its fall tells. Then all of it tells how high it is, and else its crest does.
double EchoHill::Difference(std::span<const float> others, int from, int late) const {
    // A higher rise tells of an echo before this one, and so counts this many times, even more
    // where it is higher than can be, though this one's isn't seen there:
    constexpr double Higher = 5, BeyondDoubt = 300;
    constexpr double Doubt = 1.2; // so much higher than the fall, or than what follows, may it be
    const int crest = m_highest, end = int(std::min(m_hill.size(), others.size()));
    double common = 0, own = 0, all = 0, scale = 0, lowest = others[size_t(crest)];
    for (int i = m_unseen; i < end; ++i) {
        const double mine = m_hill[size_t(i)];
        double height = others[size_t(i)];
        if (i > crest) // what rises again belongs to the next echo
            height = lowest = std::min(height, lowest);
        common += height * mine;
        own += mine * mine;
        all += height * height;
        if (i <= crest || late > 0)
            scale = common / own;
    }
    double other = all - 2 * scale * common + scale * scale * own;
    lowest = others[size_t(crest)];
    for (int i = crest - 1; i >= std::max(from, 0); --i) {
        const double height = others[size_t(i)];
        const bool isSeen = i >= m_unseen;
        const double mine = m_hill[size_t(isSeen ? i : std::min(i + late, crest))] * scale;
        const double excess = height - (isSeen ? mine : Doubt * std::min(mine, lowest));
        if (excess > 0)
            other += (isSeen ? Higher : BeyondDoubt) * excess * excess;
        lowest = std::min(lowest, height);
    }
    return scale > 0 ? other / (scale * scale * own) : std::numeric_limits<double>::max();
}

/// The last place up to another where a stretch of that length begins as high as it ends. What
/// rises again in its second half belongs to the next echo.
static double WhereLevel(std::span<const float> hill, double place, double length) {
    const auto height = [&](double at) {
        const size_t whole = size_t(at);
        return whole + 1 < hill.size()
                   ? std::lerp(double(hill[whole]), double(hill[whole + 1]), at - double(whole))
                   : 0;
    };
    const auto fall = [&](double from) {
        double lowest = height(from + length);
        for (double at = from + length - 1; at > from + length / 2; --at)
            lowest = std::min(lowest, height(at));
        return height(from) - lowest;
    };
    const double first = std::max(place - length / 2, 1.0);
    while (place > first && fall(place - 1) >= 0)
        --place;
    const double before = fall(place - 1), here = fall(place);
    return before < 0 && here > 0 ? place - here / (here - before) : place;
}

/// The crest of the echo that rises from a sample on, without a longer dip.
static int CrestOf(std::span<const float> hill, int from, int longestDip) {
    int crest = from;
    for (int i = from; i <= std::min(crest + longestDip, int(hill.size()) - 1); ++i)
        if (hill[size_t(i)] > hill[size_t(crest)])
            crest = i;
    return crest;
}

/// For how long an echo is at least a twelfth of its crest.
static int LengthOf(std::span<const float> hill, int crest) {
    const auto top = hill.begin() + crest;
    const auto isLow = [&](float height) { return height < *top / 12; };
    return int(std::find_if(top, hill.end(), isLow) -
               std::find_if(std::reverse_iterator(top), hill.rend(), isLow).base());
}

/// Where the echo rises that has its crest close to a sample.
int EchoHill::FlankOf(const Crests& trace, int crest) const {
    const int highest = trace.Highest(crest - m_halfWave, crest + m_halfWave);
    int flank = highest;
    for (int i = highest; i >= std::max(flank - m_halfWave, 0); --i)
        if (trace.Height(i) >= trace.Height(highest) / 2)
            flank = i;
    return flank;
}

double EchoHill::ToNext(const Crests& trace, int sample, bool isCrest) const {
    const int flank = isCrest ? FlankOf(trace, sample) : sample;
    const int toCrest = m_crest - m_from;
    // A gate that follows one side finds an echo a half wave late. One that begins before that
    // would be too low for it.
    const int earliest = flank - int(std::ceil(m_smoothed)) - m_halfWave;
    const int first = std::max(earliest, 0) - toCrest;
    const int last = flank + m_unseen;

    thread_local std::vector<float> hills; // a C-scan has millions of echoes
    hills.clear();
    const int begin = first - 1 - m_unseen;
    const int end = last + 2 * (int(m_hill.size()) - m_unseen + m_halfWave);
    for (int i = begin; i <= std::min(end, trace.Last() + int(m_smoothed)); ++i)
        hills.push_back(i >= 0 && i <= trace.Last() ? float(trace.Energy(i)) : 0);
    Smooth(hills, m_smoothed);
    const int lastSeen = begin + int(hills.size()) - 2 - (m_highest - m_unseen);
    if (m_highest >= int(m_hill.size()) || lastSeen < first) // a crest lies behind the trace's end
        return sample - m_crest;

    const auto from = [&](int place) {
        return std::span<const float>(hills).subspan(size_t(place - m_unseen - begin));
    };
    const auto difference = [&](int place, int searched, int late) {
        return Difference(from(place), m_unseen + searched - place, late);
    };
    // Its crest is at least as high as where it was found, but for noise.
    constexpr float AsHigh = 0.8F;
    const float lowest = AsHigh * hills[size_t(flank - begin)];
    int found = std::clamp(sample - toCrest, first, lastSeen); // where nothing is like this echo
    double least = std::numeric_limits<double>::max();
    const auto search = [&](int begins, int ends, int late) {
        for (int place = std::max(begins, first); place <= std::min(ends, lastSeen); ++place) {
            if (from(place)[size_t(m_highest)] < lowest)
                continue;
            if (const double here = difference(place, earliest, late); here < least) {
                least = here;
                found = place;
            }
        }
    };
    search(first, last, 0);
    if (IsClipped()) {
        const int crest = CrestOf(hills, flank - begin, 2 * m_halfWave);
        const int longest = LengthOf(hills, crest);
        const double flat = m_firstTop + (1 - m_smoothed) / 2;
        double place = found - m_from + flat - begin;
        if (m_flat > longest) // it rings on by itself, which makes it no higher
            place = std::max(place, crest - longest / 2.0);
        if (m_flat > longest / 4) // flank to flank
            return begin - flat +
                   WhereLevel(hills, std::max(place + m_halfWave / 2.0, 1.0),
                              std::min(m_flat, longest));
    }
    // Where an echo's half waves are nearly equal, noise may lift one beside its crest, and then a
    // trace begins there. Those that the receiver cuts off are equal, too.
    constexpr double Nearly = 0.7;
    constexpr double Clearly = 0.35; // else another echo may lie behind this one
    const size_t next = size_t(m_highest + m_halfWave);
    const bool isBeside =
        m_isFromCrest && next < m_hill.size() && m_hill[next] > Nearly * m_hill[size_t(m_highest)];
    if (isBeside || IsClipped()) {
        const int late = 2 * m_halfWave;
        least = Clearly * difference(found, earliest, late);
        search(found - m_halfWave, found + m_halfWave + 1, late);
    }
    // All of it tells which echo it is, but only what was seen of this one tells the place.
    const auto seen = [&](int place) { return difference(place, place, m_halfWave); };
    const double before = seen(found - 1), behind = seen(found + 1);
    const double bend = std::max(before - 2 * seen(found) + behind, 1e-9);
    return found + std::clamp((before - behind) / (2 * bend), -0.5, 0.5) - m_from;
}
