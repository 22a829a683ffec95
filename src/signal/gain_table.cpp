#include "signal/gain_table.h"

#include "foundation/index_scaler.h"
#include "foundation/round.h"
#include "signal/avx2.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <cmath>
#include <type_traits>
#include <vector>

namespace {

constexpr int TcgPoints = 400;

double DirectFactor(float gainDb) {
    return std::pow(10.0, 5.5 - double(gainDb / 20));
}

/// The curve point that belongs to a sample.
size_t TcgIndex(int sample, int count) {
    return CIndexScaler(TcgPoints, uint32_t(count)).MapToFirst(uint32_t(sample)).from;
}

/// The time-corrected gain for each sample of a trace; null while it is off.
const float* TcgFactors(const CAScanProcParams& settings, int count) {
    if (!settings.TcgOn || !settings.TcgTable)
        return nullptr;
    if (count == TcgPoints)
        return settings.TcgTable;
    thread_local std::vector<size_t> points;
    thread_local std::vector<float> factors;
    if (points.size() != size_t(count)) {
        points.resize(size_t(count));
        for (int i = 0; i < count; ++i)
            points[size_t(i)] = TcgIndex(i, count);
    }
    factors.resize(points.size());
    std::ranges::transform(points, factors.begin(),
                           [&](size_t point) { return settings.TcgTable[point]; });
    return factors.data();
}

/// Samples that are divided by the same factor.
struct Stretch {
    int Begin = 0, End = 0;
    float Divisor = 0;
};

/// The few stretches of a trace that its gain zones make.
class Stretches {
public:
    Stretches(const CGainTable& table, const CAScanProcParams& settings, int count)
        : m_base{0, count, float(table.Lookup(settings.Gain))},
          m_zoneA(Zone(table, settings.ZoneA, count)), m_zoneB(Zone(table, settings.ZoneB, count)) {
    }

    float Divisor(int sample) const {
        for (const Stretch& zone : {m_zoneA, m_zoneB})
            if (sample >= zone.Begin && sample < zone.End)
                return zone.Divisor;
        return m_base.Divisor;
    }

    /// Nothing at all for a gain so high that no factor is left.
    template <class Body>
    void ForEach(Body body) const {
        if (m_base.Divisor == 0)
            return;
        if (m_zoneA.End == 0 && m_zoneB.End == 0 && m_base.End > 0)
            return body(m_base);
        std::array edges{m_base.Begin,  m_zoneA.Begin, m_zoneA.End,
                         m_zoneB.Begin, m_zoneB.End,   m_base.End};
        std::sort(edges.begin(), edges.end());
        for (size_t i = 1; i < edges.size(); ++i)
            if (edges[i - 1] < edges[i])
                body(Stretch{edges[i - 1], edges[i], Divisor(edges[i - 1])});
    }

private:
    static Stretch Zone(const CGainTable& table, const CGainZone& zone, int count) {
        if (!zone.On)
            return {};
        const int first = SampleAtPlace(zone.Start, count);
        const int last = SampleAtPlace(zone.End, count);
        const float divisor = float(table.Lookup(zone.Gain));
        if (first >= count || last <= 0 || last < first || divisor == 0)
            return {};
        return {std::max(first, 0), std::min(last, count - 1) + 1, divisor};
    }

    Stretch m_base, m_zoneA, m_zoneB;
};

int RejectLevel(const CAScanProcParams& settings) {
    return std::max(RoundToInt(settings.Reject * 5.12), 0);
}

/// Calls the body with the display mode as a constant, so that no loop asks for it.
template <class Body>
[[gnu::always_inline]] inline void WithDisplayMode(DisplayMode mode, Body body) {
    switch (mode) {
    case DisplayMode::FullWave:
        return body(std::integral_constant<DisplayMode, DisplayMode::FullWave>());
    case DisplayMode::Negative:
        return body(std::integral_constant<DisplayMode, DisplayMode::Negative>());
    case DisplayMode::Positive:
        return body(std::integral_constant<DisplayMode, DisplayMode::Positive>());
    default:
        return body(std::integral_constant<DisplayMode, DisplayMode::RF>());
    }
}

/// What the display mode shows of an ordinate: both sides of the zero line folded up, one of
/// them, or the ordinate itself.
template <DisplayMode Mode, class T>
T Rectify(T ordinate, T reject) {
    if constexpr (!IsRectified(Mode)) {
        return ordinate;
    } else {
        const T above = 2 * ordinate - 2 * T(SilentOrdinate);
        const T amplitude = Mode == DisplayMode::FullWave   ? std::abs(above)
                            : Mode == DisplayMode::Negative ? above
                                                            : 0 - above;
        return amplitude >= reject ? amplitude : 0;
    }
}

/// How the samples become quotients, then ordinates: in float for the gates, whole for drawing.
struct FloatOrdinate {
    using Type = float;
    static float Corrected(int32_t sample, float factor) { return float(sample) * factor; }
    static float Make(float quotient) { return TopOrdinate - (quotient + MiddleOrdinate); }
};
template <bool Clamp>
struct WholeOrdinate {
    using Type = int32_t;
    static float Corrected(int32_t sample, float factor) {
        constexpr float AllWhole = 8388608; // from here on, floats have no fraction
        constexpr float AlmostHalf = 0.49999997F;
        const float value = float(sample) * factor;
        const float inside = Within(value, AllWhole);
        const float rounded = float(int32_t(inside + std::copysign(AlmostHalf, inside)));
        return inside == value ? rounded : value;
    }
    static int32_t Make(float quotient) {
        constexpr float FarOutside = 5e8F; // safe to double
        constexpr float Limit = Clamp ? SilentOrdinate : FarOutside;
        return int32_t(SilentOrdinate) - int32_t(Within(quotient, Limit));
    }

private:
    static float Within(float value, float limit) {
        value = value < limit ? value : limit;
        return value > -limit ? value : -limit;
    }
};

/// How a stretch of samples is scaled.
struct StretchSettings {
    const float* Tcg; ///< a factor for each sample; null while it is off
    float Divisor;
    ::DisplayMode DisplayMode;
    int Reject; ///< as an ordinate
};

template <class Ordinate, class T = typename Ordinate::Type>
[[gnu::always_inline]] inline void ScaleStretch(std::span<const int32_t> decoded, T* out,
                                                const StretchSettings& settings) {
    const int32_t* in = decoded.data();
    const size_t count = decoded.size();
    const float* tcg = settings.Tcg;
    const float divisor = settings.Divisor;
    const T reject = T(settings.Reject);
    WithDisplayMode(
        settings.DisplayMode, [=](auto mode) __attribute__((always_inline)) {
            if (tcg)
                for (size_t i = 0; i < count; ++i)
                    out[i] = Rectify<mode.value>(
                        Ordinate::Make(Ordinate::Corrected(in[i], tcg[i]) / divisor), reject);
            else
                for (size_t i = 0; i < count; ++i)
                    out[i] = Rectify<mode.value>(Ordinate::Make(float(in[i]) / divisor), reject);
        });
}

ALSO_FOR_AVX512 void ScaleToFloat(std::span<const int32_t> decoded, float* out,
                                  const StretchSettings& settings) {
    ScaleStretch<FloatOrdinate>(decoded, out, settings);
}

template <class T, class Scaler>
void Scale(const CGainTable& table, std::span<const int32_t> decoded, std::span<T> ordinates,
           const CAScanProcParams& settings, Scaler scale) {
    const int count = int(std::min(decoded.size(), ordinates.size()));
    const float* tcg = TcgFactors(settings, count);
    const int reject = RejectLevel(settings);
    Stretches(table, settings, count).ForEach([&](const Stretch& stretch) {
        const auto begin = size_t(stretch.Begin);
        scale(decoded.subspan(begin, size_t(stretch.End) - begin), &ordinates[begin],
              {tcg ? tcg + begin : nullptr, stretch.Divisor, settings.DisplayMode, reject});
    });
}

template <class Real>
Real ScaleOne(Real quotient, const CAScanProcParams& settings) {
    Real ordinate = TopOrdinate - (quotient + MiddleOrdinate);
    WithDisplayMode(settings.DisplayMode, [&](auto mode) {
        ordinate = Rectify<mode.value>(ordinate, Real(RejectLevel(settings)));
    });
    return ordinate;
}

float LogOrdinate(float value) {
    return 20 * std::log10(std::abs(value) * 0.39215687F + 1);
}

} // namespace

CGainTable::CGainTable() {
    float gain = -30;
    for (double& factor : m_factors) {
        factor = DirectFactor(gain);
        gain += 0.5F;
    }
}

double CGainTable::Lookup(float gainDb) const {
    const int index = RoundToInt((gainDb + 30) * 2);
    return index >= 0 && index < Entries ? m_factors[size_t(index)] : DirectFactor(gainDb);
}

void CGainTable::ScaleAScan(std::span<const int32_t> decoded, std::span<int32_t> ordinates,
                            const CAScanProcParams& settings, bool clamp) const {
    if (clamp)
        Scale(*this, decoded, ordinates, settings, ScaleStretch<WholeOrdinate<true>>);
    else
        Scale(*this, decoded, ordinates, settings, ScaleStretch<WholeOrdinate<false>>);
}

void CGainTable::ScaleAScanF(std::span<const int32_t> decoded, std::span<float> ordinates,
                             const CAScanProcParams& settings) const {
    Scale(*this, decoded, ordinates, settings, ScaleToFloat);
}

float CGainTable::ScaleSample(int32_t value, int index, int count,
                              const CAScanProcParams& settings) const {
    const float divisor = Stretches(*this, settings, count).Divisor(index);
    return divisor == 0 ? 0 : ScaleOne(float(value) / divisor, settings);
}

double CGainTable::ScaleSampleTCG(int32_t value, int index, int count,
                                  const CAScanProcParams& settings) const {
    const float divisor = Stretches(*this, settings, count).Divisor(index);
    const bool withTcg = settings.TcgOn && settings.TcgTable;
    const float factor = withTcg ? settings.TcgTable[TcgIndex(index, count)] : 1;
    return divisor == 0 ? 0 : ScaleOne(double(float(value) * factor) / divisor, settings);
}

int32_t CGainTable::SampleLevel(float amplitude, float gainDb) {
    const double height = std::abs(double(amplitude) * FullOrdinate / 2);
    const double level = std::pow(10.0, (130 - (gainDb + 20.0) + 20 * std::log10(height)) / 20);
    return level < INT32_MAX ? int32_t(level) : INT32_MAX;
}

float CGainTable::ExcessGain(float amplitude, float level) {
    if (amplitude == 0 || level <= 0)
        return 0;
    return 0.5F * float(RoundToInt(2 * 20 * std::log10(std::abs(amplitude) / level)));
}

float CGainTable::GainForLevel(float gainDb, float amplitude, float level, bool downwards) {
    constexpr float Tolerance = 0.05F;
    const float height = downwards ? -amplitude : amplitude;
    const bool reached = height >= level - Tolerance && height <= level + Tolerance;
    return reached ? gainDb : gainDb - ExcessGain(amplitude, level);
}

const CGainTable& GainTable() {
    static const CGainTable table;
    return table;
}

void ApplyLogScale(std::span<int32_t> values, const CAScanProcParams& settings) {
    const float* tcg = TcgFactors(settings, int(values.size()));
    for (size_t i = 0; i < values.size(); ++i) {
        const float value =
            tcg ? WholeOrdinate<false>::Corrected(values[i], tcg[i]) : float(values[i]);
        values[i] = int32_t(LogOrdinate(value));
    }
}

void ApplyLogScaleF(std::span<const int32_t> decoded, std::span<float> ordinates,
                    const CAScanProcParams& settings) {
    const size_t count = std::min(decoded.size(), ordinates.size());
    const float* tcg = TcgFactors(settings, int(count));
    for (size_t i = 0; i < count; ++i)
        ordinates[i] = LogOrdinate(tcg ? float(decoded[i]) * tcg[i] : float(decoded[i]));
}
