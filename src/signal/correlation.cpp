#include "signal/correlation.h"

#include "signal/avx2.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <vector>

namespace {

/// So many places are tried side by side; the sums of each keep their order.
constexpr size_t PlacesAtOnce = 32;
using PerPlace = std::array<float, PlacesAtOnce>;

constexpr float Alike = 0.7F;

struct Match {
    float Likeness = -1; ///< their correlation
    int Place = 0;
};

struct CorrelationSums {
    PerPlace Products{}, Squares{};
};

ALSO_FOR_AVX2 CorrelationSums SumPlaces(std::span<const float> pattern, const float* candidate,
                                        const PerPlace& means) {
    PerPlace products{}, squares{};
    for (size_t k = 0; k < pattern.size(); ++k) {
        for (size_t place = 0; place < PlacesAtOnce; ++place) {
            const float deviation = candidate[k + place] - means[place];
            products[place] += pattern[k] * deviation;
            squares[place] += deviation * deviation;
        }
    }
    return {products, squares};
}

int64_t SumOf(std::span<const int32_t> values) {
    return std::accumulate(values.begin(), values.end(), int64_t(0));
}

/// Of equal places the first.
Match BestMatch(std::span<const int32_t> piece, std::span<const int32_t> candidate, int first,
                int limit) {
    constexpr float Flat = 0.0001F;
    const int count = int(piece.size());
    first = std::max(first, 0);
    limit = std::min(limit, int(candidate.size()) - count);
    if (count == 0 || limit <= first)
        return {};
    const size_t length = piece.size(), places = size_t(limit - first);

    thread_local std::vector<float> pattern, values;
    const float mean = float(SumOf(piece)) / float(count);
    pattern.resize(length);
    std::ranges::transform(piece, pattern.begin(), [=](int32_t v) { return float(v) - mean; });
    const float norm =
        std::sqrt(std::inner_product(pattern.begin(), pattern.end(), pattern.begin(), 0.0F));
    if (norm < Flat)
        return {};

    candidate = candidate.subspan(size_t(first), places + length);
    values.assign(candidate.begin(), candidate.end());
    values.resize(values.size() + PlacesAtOnce); // for the places that are tried in vain

    Match best;
    int64_t sum = SumOf(candidate.first(length));
    for (size_t block = 0; block < places; block += PlacesAtOnce) {
        const size_t used = std::min(PlacesAtOnce, places - block);
        PerPlace means{};
        for (size_t i = 0; i < used; ++i) {
            means[i] = float(sum) / float(count);
            sum += int64_t(candidate[block + i + length]) - candidate[block + i];
        }
        const CorrelationSums sums = SumPlaces(pattern, &values[block], means);
        for (size_t i = 0; i < used; ++i) {
            const float own = std::sqrt(sums.Squares[i]);
            const float correlation = own < Flat ? -1 : sums.Products[i] / (own * norm);
            if (correlation > best.Likeness)
                best = {correlation, first + int(block + i)};
        }
    }
    return best;
}

} // namespace

std::optional<int> FindPiece(std::span<const int32_t> piece, std::span<const int32_t> candidate,
                             int first, int limit) {
    const Match best = BestMatch(piece, candidate, first, limit);
    return best.Likeness >= Alike ? std::optional(best.Place) : std::nullopt;
}

int HalfCycleOf(std::span<const int32_t> piece) {
    const auto [lowest, highest] = std::ranges::minmax_element(piece);
    return std::min(int(std::abs(highest - lowest)), int(piece.size()) / 2);
}

std::optional<WaveStep> CorrelateColumns(std::span<const int32_t> reference,
                                         std::span<const int32_t> candidate, int start, int end) {
    if (start < 0 || end < start || end >= std::ssize(reference))
        return {};
    const auto piece = reference.subspan(size_t(start), size_t(end - start + 1));
    const int halfCycle = HalfCycleOf(piece), farthest = int(piece.size()) / 2;
    const auto within = [&](std::span<const int32_t> part, int reach) {
        return BestMatch(part, candidate, start - reach, start + reach);
    };
    Match found = within(piece, farthest);
    bool jumped = false;
    if (found.Place < start - halfCycle || found.Place >= start + halfCycle) {
        // The coupling moves all that follows the wave, too; a crack moves none of it.
        const auto all =
            reference.subspan(size_t(start), reference.size() - size_t(start + farthest));
        jumped = BestMatch(all, candidate, found.Place, found.Place + 1).Likeness >
                 within(all, halfCycle).Likeness;
        const Match near = within(piece, halfCycle);
        if (!jumped && near.Likeness >= Alike)
            found = near;
    }
    return found.Likeness >= Alike ? std::optional(WaveStep{found.Place - start, jumped})
                                   : std::nullopt;
}

void ShiftColumn(std::span<int32_t> amplitudes, int shift) {
    const auto by = std::min<ptrdiff_t>(std::abs(shift), std::ssize(amplitudes));
    const auto begin = amplitudes.begin(), end = amplitudes.end();
    if (shift > 0)
        std::fill(std::shift_left(begin, end, by), end, 0);
    else if (shift < 0)
        std::fill(begin, std::shift_right(begin, end, by), 0);
}
