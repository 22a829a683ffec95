#include "signal/correlation.h"

#include "signal/avx2.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numeric>
#include <vector>

namespace {

/// So many places are tried side by side; the sums of each keep their order.
constexpr size_t PlacesAtOnce = 32;
using PerPlace = std::array<float, PlacesAtOnce>;

ALSO_FOR_AVX2 PerPlace SumPlaces(std::span<const float> pattern, const float* candidate) {
    PerPlace products{}, others{}; // two sums don't wait for each other
    size_t k = 0;
    for (; k + 1 < pattern.size(); k += 2)
        for (size_t place = 0; place < PlacesAtOnce; ++place) {
            products[place] += pattern[k] * candidate[k + place];
            others[place] += pattern[k + 1] * candidate[k + 1 + place];
        }
    for (size_t place = 0; place < PlacesAtOnce; ++place)
        products[place] +=
            others[place] + (k < pattern.size() ? pattern[k] * candidate[k + place] : 0);
    return products;
}

int64_t SumOf(std::span<const int32_t> values) {
    return std::accumulate(values.begin(), values.end(), int64_t(0));
}

} // namespace

ALSO_FOR_AVX2 void FindLikenesses(std::span<const int32_t> piece,
                                  std::span<const int32_t> candidate, int first,
                                  std::span<float> likenesses) {
    constexpr float Flat = 0.0001F;
    std::ranges::fill(likenesses, -1.0F);
    const int begin = std::max(first, 0);
    const int limit =
        std::min(first + int(likenesses.size()), int(candidate.size()) - int(piece.size()) + 1);
    if (piece.empty() || limit <= begin)
        return;
    const size_t length = piece.size(), places = size_t(limit - begin);

    thread_local std::vector<float> pattern, values;
    const float mean = float(SumOf(piece)) / float(length);
    pattern.resize(length);
    std::ranges::transform(piece, pattern.begin(), [=](int32_t v) { return float(v) - mean; });
    const float norm =
        std::sqrt(std::transform_reduce(pattern.begin(), pattern.end(), pattern.begin(), 0.0F));
    if (norm < Flat)
        return;

    candidate = candidate.subspan(size_t(begin), places + length - 1);
    values.assign(candidate.begin(), candidate.end());
    values.resize(values.size() + PlacesAtOnce); // for the places that are tried in vain

    float* likeness = &likenesses[size_t(begin - first)];
    const double share = 1.0 / double(length);
    const auto part = candidate.first(length);
    auto sum = double(SumOf(part));
    double squares = std::transform_reduce(part.begin(), part.end(), 0.0, std::plus(),
                                           [](double value) { return value * value; });
    const auto count = [&](size_t sample, int times) {
        const double value = candidate[sample];
        sum += times * value;
        squares += times * value * value;
    };
    for (size_t block = 0; block < places; block += PlacesAtOnce) {
        const PerPlace products = SumPlaces(pattern, &values[block]);
        for (size_t place = block; place < std::min(block + PlacesAtOnce, places); ++place) {
            if (place > 0) {
                count(place - 1, -1);
                count(place + length - 1, 1);
            }
            const float own = std::sqrt(float(std::max(squares - sum * sum * share, 0.0)));
            if (own >= Flat)
                likeness[place] = products[place - block] / (own * norm);
        }
    }
}

std::optional<double> CorrelateColumns(std::span<const int32_t> reference,
                                       std::span<const int32_t> candidate, int start, int end) {
    constexpr int Near = PlacesAtOnce / 2;
    constexpr float TheSame = 0.95F; // then nobody has to look farther
    const int farthest = (end - start + 1) / 2;
    if (start < 0 || end <= start || end + farthest >= std::ssize(reference))
        return {};
    const auto all = reference.subspan(size_t(start), reference.size() - size_t(start + farthest));
    thread_local std::vector<float> likenesses;
    for (const int reach : {std::min(Near, farthest), farthest}) {
        likenesses.resize(size_t(2 * reach));
        FindLikenesses(all, candidate, start - reach, likenesses);
        const auto best = std::ranges::max_element(likenesses);
        if (*best < (reach < farthest ? TheSame : Alike))
            continue;
        const double later = double(best - likenesses.begin()) - reach;
        if (best == likenesses.begin() || best == likenesses.end() - 1)
            return later;
        // A parabola has its top between the samples.
        const double before = best[-1], behind = best[1];
        return later + (before - behind) / 2 / (before - 2 * double(*best) + behind);
    }
    return {};
}

void ShiftColumn(std::span<int32_t> amplitudes, int shift) {
    const auto by = std::min<ptrdiff_t>(std::abs(shift), std::ssize(amplitudes));
    const auto begin = amplitudes.begin(), end = amplitudes.end();
    if (shift > 0)
        std::fill(std::shift_left(begin, end, by), end, 0);
    else if (shift < 0)
        std::fill(begin, std::shift_right(begin, end, by), 0);
}
