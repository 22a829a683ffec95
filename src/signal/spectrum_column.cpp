#include "signal/spectrum_column.h"

#include "foundation/index_scaler.h"
#include "foundation/round.h"

#include <algorithm>

void DrawSpectrumColumn(std::span<const int16_t> values, SpectrumBand band,
                        std::span<uint8_t> column) {
    std::ranges::fill(column, WeakestSpectrumColor);
    if (band.First < 0 || band.First >= band.Last || size_t(band.Last) >= values.size())
        return;
    // The band's last value counts for the peak, but has no pixel.
    const auto lines = values.subspan(size_t(band.First), size_t(band.Last - band.First));
    const int peak = std::max(std::ranges::max(lines), values[size_t(band.Last)]);
    if (peak <= 0)
        return;
    const auto color = [peak](int value) {
        constexpr double Weakest = WeakestSpectrumColor;
        return uint8_t(RoundToInt(Weakest - double(std::max(value, 0)) / peak * Weakest));
    };
    const CIndexScaler scaler(uint32_t(column.size()), uint32_t(lines.size()));
    if (lines.size() > column.size()) {
        for (uint32_t pixel = 0; pixel < column.size(); ++pixel) {
            const auto [from, to] = scaler.MapToSecond(pixel);
            column[pixel] = color(std::ranges::max(lines.subspan(from, to - from)));
        }
        return;
    }
    for (uint32_t line = 0; line < lines.size(); ++line) {
        const auto [from, to] = scaler.MapToFirst(line);
        std::ranges::fill(column.subspan(from, to - from), color(lines[line]));
    }
}

static int BandLevel(int peak, BandDepth depth, const SpectrumScale& scale) {
    if (!scale.Logarithmic)
        return RoundToInt(peak * (depth == BandDepth::Narrow ? 0.70794576 : 0.1));
    const double range = -std::min(scale.FloorDb, -1);
    return RoundToInt((range - int(depth)) / range * peak);
}

SpectrumEdges FindSpectrumEdges(std::span<const int16_t> values, SpectrumPeak peak, BandDepth depth,
                                const SpectrumScale& scale) {
    if (peak.Frequency < 0 || values.size() < 2)
        return {};
    const int level = BandLevel(peak.Amplitude, depth, scale);
    const int last = int(values.size()) - 1;
    const int middle = std::min(RoundToInt(float(last) * peak.Frequency / scale.Top), last);
    const auto search = [&](int step) -> SpectrumPeak {
        for (int line = middle + step; line >= 0 && line <= last; line += step)
            if (values[size_t(line)] <= level)
                return {float(line) * scale.Top / float(last), values[size_t(line)]};
        return {};
    };
    return {search(-1), search(1)};
}
