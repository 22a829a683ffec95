#include "views/cscan/cscan_echoes.h"

#include "foundation/round.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr float EchoMargin = 0.1F;

/// Most of a gate is silent: it is passed over sixteen samples at a time.
template <int Sign>
int SkipSilence(const float* samples, int from, int end, float level) {
    using Four = float __attribute__((vector_size(16)));
    for (; from + 16 <= end; from += 16) {
        Four block[4];
        std::memcpy(block, samples + from, sizeof block);
        const auto above = [level](Four four) { return float(Sign) * four > level; };
        const auto any = above(block[0]) | above(block[1]) | above(block[2]) | above(block[3]);
        uint64_t halves[2];
        std::memcpy(halves, &any, sizeof halves);
        if (halves[0] | halves[1])
            break;
    }
    while (from < end && !(Sign * samples[from] > level))
        ++from;
    return from;
}

/// Downwards with a sign of -1. The amplitudes are the ordinates as they are.
template <int Sign>
size_t FindStretches(const float* samples, const EchoSearch& search, float threshold,
                     std::span<EchoItem> echoes) {
    const float level = Sign * threshold + EchoMargin;
    size_t count = 0;
    for (int i = search.First; count < echoes.size(); ++count) {
        i = SkipSilence<Sign>(samples, i, search.End, level);
        if (i >= search.End)
            break;
        EchoItem echo{i, i, samples[i]};
        for (; i < search.End && Sign * samples[i] > level; ++i)
            if (Sign * (samples[i] - echo.Amplitude) > EchoMargin)
                echo = {echo.Start, i, samples[i]};
        echoes[count] = echo;
    }
    return count;
}

} // namespace

size_t FindEchoes(std::span<const float> ordinates, const EchoSearch& search,
                  std::span<EchoItem> echoes) {
    if (!search.RF)
        return FindStretches<1>(ordinates.data(), search, float(OrdinateOf(search.Threshold)),
                                echoes);
    const float threshold = float(RfOrdinateOf(search.Threshold));
    const size_t count = threshold < MiddleOrdinate
                             ? FindStretches<-1>(ordinates.data(), search, threshold, echoes)
                             : FindStretches<1>(ordinates.data(), search, threshold, echoes);
    for (EchoItem& echo : echoes.first(count))
        echo.Amplitude = 2 * std::abs(echo.Amplitude - MiddleOrdinate);
    return count;
}

std::optional<EchoItem> FindPeak(std::span<const float> ordinates, const EchoSearch& search) {
    std::optional<EchoItem> peak;
    float toBeat = -1; // no lower value is rounded to more than the peak so far
    for (int i = search.First; i < search.End; ++i) {
        const float ordinate = ordinates[size_t(i)];
        if (peak && (search.RF ? 2 * std::abs(ordinate - SilentOrdinate) : ordinate) < toBeat)
            continue;
        const auto rounded = float(RoundToInt(ordinate));
        const float amplitude = search.RF ? 2 * std::abs(rounded - SilentOrdinate) : rounded;
        if (!peak || amplitude > peak->Amplitude) {
            peak = EchoItem{i, i, amplitude};
            toBeat = amplitude + 0.5F;
        }
    }
    return peak;
}

// --- Levels

/// A window that is empty, or the wrong way round, is a step at its lower end.
static double WindowWidth(double low, double high) {
    return std::max(high - low, 1e-6);
}

static constexpr double FullHeight = CColorRepresentation::GreatestHeight;

LevelScale::LevelScale(const CColorRepresentation& colors)
    : m_low((colors.MinDB - CColorRepresentation::LeastHeight) * Top / FullHeight),
      m_slope(FullHeight / WindowWidth(colors.MinDB, colors.MaxDB)), m_lowDb(colors.MinDBDAC),
      m_slopeDb(Top / WindowWidth(colors.MinDBDAC, colors.MaxDBDAC)) {}

double LevelScale::HeightOnCurve(double ratio) const {
    return ratio > 0 ? std::max(20 * std::log10(ratio) - m_lowDb, 0.0) * m_slopeDb : 0;
}

uint8_t LevelScale::EchoLevel(double height) const {
    return height > Top ? 0 : uint8_t(RoundToInt(253 - height / Top * 253));
}

uint8_t LevelScale::AttenuationLevel(double height) const {
    constexpr double Highest = 644;
    return height > Highest
               ? 1
               : uint8_t(std::min<int>(RoundToInt(255 - height / Highest * 255), LevelNoData));
}
