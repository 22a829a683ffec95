#include "signal/strip_column.h"

#include "foundation/round.h"
#include "signal/row_pairs.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <cmath>

std::vector<CIndexScaler::Range> SamplesOfPixels(int samples, int pixels) {
    std::vector<CIndexScaler::Range> ranges(size_t(std::max(pixels, 0)));
    const CIndexScaler scaler(uint32_t(ranges.size()), uint32_t(samples));
    if (samples > pixels) {
        for (uint32_t pixel = 0; pixel < ranges.size(); ++pixel)
            ranges[pixel] = scaler.MapToSecond(pixel);
        return ranges;
    }
    for (uint32_t sample = 0; sample < uint32_t(samples); ++sample) {
        const auto [from, to] = scaler.MapToFirst(sample);
        std::fill(ranges.begin() + from, ranges.begin() + to,
                  CIndexScaler::Range{sample, sample + 1});
    }
    return ranges;
}

/// For a share of the palette from its strong end.
static uint8_t StripIndex(float share) {
    return uint8_t(share * StripWeakest + 0.5F);
}

// --- Map

/// The ordinate of a limit, which stays between 0 and 42 dB over one percent of screen height.
static float MapLimit(float amplitude) {
    constexpr float Least = 0.01F, Most = 1.2589254F;
    return std::clamp(amplitude, Least, Most) * (FullOrdinate + 1);
}

MapColumn::MapColumn(int samples, int pixels, float minimum, float maximum)
    : m_pixels(SamplesOfPixels(samples, pixels)), m_low(MapLimit(minimum)),
      m_high(MapLimit(maximum)) {}

MapColumn::MapColumn(int samples, int pixels, std::span<const float> curve, float lowDb,
                     float highDb)
    : m_pixels(SamplesOfPixels(samples, pixels)), m_overCurve(size_t(samples)), m_low(lowDb),
      m_high(highDb) {
    const double pointsPerSample = double(curve.size() - 1) / std::max(samples - 1, 1);
    for (size_t i = 0; i < m_overCurve.size(); ++i) {
        const float height = curve[size_t(RoundToInt(double(i) * pointsPerSample))];
        m_overCurve[i] = height > 1e-20F ? 1 / (height * FullOrdinate) : 0;
    }
}

void MapColumn::Render(std::span<const float> ordinates, std::span<uint8_t> column) const {
    if (!(m_low < m_high)) {
        std::ranges::fill(column, StripWeakest);
    } else if (m_overCurve.empty()) {
        for (size_t pixel = 0; const auto [from, to] : m_pixels) {
            float peak = m_low;
            for (uint32_t i = from; i < to; ++i)
                peak = std::max(peak, ordinates[i]);
            column[pixel++] = StripIndex(1 - std::min(peak, m_high) / m_high);
        }
    } else {
        for (size_t pixel = 0; const auto [from, to] : m_pixels) {
            float peak = 1e-30F;
            for (uint32_t i = from; i < to; ++i)
                peak = std::max(peak, ordinates[i] * m_overCurve[i]);
            const float level = std::clamp(20 * std::log10(peak), m_low, m_high);
            column[pixel++] = StripIndex((m_high - level) / (m_high - m_low));
        }
    }
}

// --- PE

/// From the far end; just outside the column for a dot that is not in it.
static int PeDotPlace(std::span<const uint8_t> column, float amplitude) {
    const int length = int(column.size());
    return std::clamp(RoundToInt(float(length - 1) * amplitude), -1, length);
}

static void FillFromFarEnd(std::span<uint8_t> column, int from, int to, PeIndex index) {
    for (int place = std::max(from, 0); place < std::min(to, int(column.size())); ++place)
        column[column.size() - 1 - size_t(place)] = index;
}

void DrawPeColumn(std::span<uint8_t> column, float share, float amplitude) {
    if (const int bar = RoundToInt(share * float(column.size())); bar <= int(column.size()))
        FillFromFarEnd(column, 0, bar, PeBar);
    const int dot = PeDotPlace(column, amplitude);
    FillFromFarEnd(column, dot, dot + 1, PeDot);
}

void JoinPeDots(std::span<uint8_t> column, float amplitudeBefore, float amplitude) {
    const auto [low, high] =
        std::minmax({PeDotPlace(column, amplitudeBefore), PeDotPlace(column, amplitude)});
    FillFromFarEnd(column, low, high + 1, PeDot);
}

// --- TOFD

static constexpr auto ExtremesOfFloats = [](const float* ordinates, int count) {
    float highest = MiddleOrdinate, lowest = MiddleOrdinate;
    // Without a branch on the samples: those of noise cannot be foreseen.
    int highestAt = count, lowestAt = count;
    for (int i = 0; i < count; ++i) {
        const float value = ordinates[i];
        highestAt += (i - highestAt) * int(value > highest);
        lowestAt += (i - lowestAt) * int(value < lowest);
        highest = std::max(highest, value);
        lowest = std::min(lowest, value);
    }
    const float extremes[] = {lowest, highest};
    return RunExtremes<float>{extremes[highestAt < lowestAt], extremes[highestAt >= lowestAt]};
};

TofdStripColumn::TofdStripColumn(int samples, int pixels, int lower, int upper)
    : m_pixels(SamplesOfPixels(samples, pixels)), m_lower(float(lower)), m_upper(float(upper)) {
    for (size_t i = 0; i < m_pixels.size(); i += 2)
        m_pairs.push_back(
            int(m_pixels[std::min(i + 1, m_pixels.size() - 1)].to - m_pixels[i].from));
}

uint8_t TofdStripColumn::IndexOf(float ordinate) const {
    if (!(ordinate > m_lower) || m_upper <= m_lower)
        return StripWeakest;
    return ordinate > m_upper ? 0 : StripIndex((m_upper - ordinate) / (m_upper - m_lower));
}

void TofdStripColumn::Render(std::span<const float> ordinates, std::span<uint8_t> column) const {
    const size_t length = column.size();
    if (ordinates.size() <= length) {
        for (size_t pixel = 0; pixel < length; ++pixel)
            column[pixel] = IndexOf(ordinates[m_pixels[pixel].from]);
        return;
    }
    thread_local std::vector<uint8_t> rows; // the last pair may have only one pixel
    rows.resize(2 * m_pairs.size());
    const auto index = [this](float ordinate) { return IndexOf(ordinate); };
    RenderRowPairs(ordinates.data(), m_pairs, rows.data(), ExtremesOfFloats, index,
                   IndexOf(MiddleOrdinate));
    std::copy_n(rows.begin(), length, column.begin());
}
