#include "signal/gate_evaluation.h"

#include "foundation/round.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <numeric>

namespace {

/// Four floats that are compared at once, on any processor.
using Lanes = float __attribute__((vector_size(16)));
using LaneMask = int32_t __attribute__((vector_size(16)));
constexpr int SearchBlock = 16; ///< samples that are looked at before the next decision

Lanes Load(const float* samples) {
    Lanes lanes;
    std::memcpy(&lanes, samples, sizeof lanes);
    return lanes;
}

/// The bits that are set in any lane; they stand in one half of the result or the other.
uint64_t Fold(LaneMask mask) {
    uint64_t halves[2];
    std::memcpy(halves, &mask, sizeof mask);
    return halves[0] | halves[1];
}

/// The order in which a gate looks at ordinates: upwards, or downwards below the zero line.
struct Upwards {
    static constexpr int Sign = 1;
    static auto Reaches(auto value, auto level) { return value >= level; }
    static auto Higher(auto a, auto b) { return a > b ? a : b; }
};
struct Downwards {
    static constexpr int Sign = -1;
    static auto Reaches(auto value, auto level) { return value <= level; }
    static auto Higher(auto a, auto b) { return a < b ? a : b; }
};

/// The first sample in [begin, end) that reaches the level; -1 for none.
template <class Order>
int FindFirst(const float* s, int begin, int end, float level) {
    if (end - begin < SearchBlock) {
        for (int i = begin; i < end; ++i)
            if (Order::Reaches(s[i], level))
                return i;
        return -1;
    }
    const Lanes levels = {level, level, level, level};
    for (int i = begin;;
         i = std::min(i + SearchBlock, end - SearchBlock)) { // the last two blocks overlap
        const LaneMask a = Order::Reaches(Load(s + i), levels);
        const LaneMask b = Order::Reaches(Load(s + i + 4), levels);
        const LaneMask c = Order::Reaches(Load(s + i + 8), levels);
        const LaneMask d = Order::Reaches(Load(s + i + 12), levels);
        if (Fold(a | b | c | d)) {
            // A bit for each sample tells which is the first without asking them one by one.
            constexpr LaneMask bits = {1, 2, 4, 8};
            const uint64_t reached =
                Fold((a & bits) | (b & bits << 4) | (c & bits << 8) | (d & bits << 12));
            return i + std::countr_zero(uint32_t(reached | reached >> 32));
        }
        if (i == end - SearchBlock)
            return -1;
    }
}

/// The highest of the samples in [begin, end), of which there is at least one.
template <class Order>
float FindHighest(const float* s, int begin, int end) {
    if (end - begin < SearchBlock)
        return std::accumulate(s + begin + 1, s + end, s[begin],
                               [](float a, float b) { return Order::Higher(a, b); });
    const float* last = s + end - SearchBlock;
    Lanes a = Load(last), b = Load(last + 4), c = Load(last + 8), d = Load(last + 12);
    for (const float* block = s + begin; block < last; block += SearchBlock) {
        a = Order::Higher(a, Load(block));
        b = Order::Higher(b, Load(block + 4));
        c = Order::Higher(c, Load(block + 8));
        d = Order::Higher(d, Load(block + 12));
    }
    a = Order::Higher(Order::Higher(a, b), Order::Higher(c, d));
    return Order::Higher(Order::Higher(a[0], a[1]), Order::Higher(a[2], a[3]));
}

/// The first sample that reaches the thresholds of a curve; -1 for none.
int FindFirstOnCurve(const float* s, int begin, int end, std::span<const int32_t> curve, int sign) {
    for (int i = begin; i < end; ++i)
        if (float(sign) * s[i] >= float(curve[std::min(size_t(i), curve.size() - 1)]))
            return i;
    return -1;
}

/// The samples that matter, by index; -1 for none.
struct Echo {
    int Flank = -1, FirstPeak = -1, Peak = -1;
    float FirstPeakOrdinate = 0;
};

template <class Order>
Echo Search(const float* s, int begin, int end, float threshold, std::span<const int32_t> curve) {
    Echo echo;
    const float highest = FindHighest<Order>(s, begin, end);
    if (!curve.empty())
        echo.Flank = FindFirstOnCurve(s, begin, end, curve, Order::Sign);
    else if (Order::Reaches(highest, threshold))
        echo.Flank = FindFirst<Order>(s, begin, end, threshold);
    // Nothing before the flank of a level threshold is as high as what comes from there on.
    const int from = curve.empty() ? std::max(echo.Flank, begin) : begin;
    echo.Peak = std::max(FindFirst<Order>(s, from, end, highest), from);
    if (echo.Flank < 0)
        return echo;

    // From the flank on, the first sample below the highest one so far ends the first peak.
    int i = std::max(echo.Flank, begin + 1);
    float highestSoFar = FindHighest<Order>(s, from, std::max(i, from + 1));
    while (i < end && Order::Reaches(s[i], highestSoFar))
        highestSoFar = s[i++];
    if (i < end) {
        echo.FirstPeak = i - 1;
        echo.FirstPeakOrdinate = highestSoFar;
    }
    return echo;
}

/// Microseconds of a sample by the times that came with it; -1 without them.
float TimeOf(const SampleTimes& times, int index) {
    if (index < 0 || !TraceLogic::IsKnown(times.Logic))
        return -1;
    const double first = times.First[size_t(index)], second = times.Second[size_t(index)];
    const double ticks = times.Logic == TraceLogic::Minimum   ? second
                         : times.Logic == TraceLogic::Average ? (first + second) * 0.5
                                                              : first;
    return float(ticks * 0.0125 - 2.5 - times.Surface);
}

} // namespace

CAScanGateResult EvaluateGate(std::span<const float> ordinates, const GateSettings& gate,
                              const SampleTimes& times) {
    CAScanGateResult result;
    const int count = int(ordinates.size());
    const int first = SampleAtPlace(gate.Start, count);
    const int last = SampleAtPlace(gate.Start + gate.Width, count);
    result.Active = gate.On && first < count && last > 0;
    if (!result.Active)
        return result;

    const float zero = gate.Bipolar ? MiddleOrdinate : 0;
    const float fullHeight = gate.Bipolar ? RfFullHeight : FullOrdinate;
    const float threshold =
        gate.Bipolar ? float(RfOrdinateOf(gate.Threshold)) : float(OrdinateOf(gate.Threshold));
    const float* s = ordinates.data();
    const int begin = std::max(first, 0);
    const int end = std::max(std::min(last, count - 1), begin) + 1;
    const bool downwards = gate.Bipolar && threshold < zero;
    const Echo echo = downwards ? Search<Downwards>(s, begin, end, threshold, gate.Curve)
                                : Search<Upwards>(s, begin, end, threshold, gate.Curve);

    result.PeakPos = PlaceOfSample(float(echo.Peak), count);
    result.PeakAmp = (s[echo.Peak] - (gate.Bipolar ? gate.PeakZero : 0)) / fullHeight;
    if (echo.FirstPeak >= 0) {
        result.FirstPeakPos = PlaceOfSample(float(echo.FirstPeak), count);
        result.FirstPeakAmp = (echo.FirstPeakOrdinate - zero) / fullHeight;
    }
    if (const int flank = echo.Flank; flank > begin && gate.Curve.empty()) {
        // Between two samples the flank lies where a straight line meets the threshold.
        const float before = s[flank - 1];
        const float part = (threshold - before) / (s[flank] - before);
        result.FlankPos = PlaceOfSample(float(flank - 1) + part, count);
        result.FlankAmp = (threshold - zero) / fullHeight;
    } else if (flank >= 0) {
        result.FlankPos = PlaceOfSample(float(flank), count);
        result.FlankAmp = (s[flank] - zero) / fullHeight;
    }
    if (!times.First.empty()) {
        result.FlankTime = TimeOf(times, echo.Flank);
        result.FirstPeakTime = TimeOf(times, echo.FirstPeak);
        result.PeakTime = TimeOf(times, echo.Peak);
    }
    return result;
}
