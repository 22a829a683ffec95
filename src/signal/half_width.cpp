#include "signal/half_width.h"

#include "foundation/round.h"
#include "signal/trace_scale.h"

#include <algorithm>

std::optional<HalfWidth> FindHalfWidth(std::span<const float> ordinates, int first, int last) {
    constexpr float Lowest = 357.7F, Highest = 459.9F; // 70 and 90 %
    const int count = int(ordinates.size());
    if (first >= count || last < 0 || last < first)
        return std::nullopt;
    const float* s = ordinates.data();
    const float* top = std::max_element(s + std::max(first, 0), s + std::min(last, count - 1) + 1);
    if (*top < Lowest || *top > Highest)
        return std::nullopt;

    const float half = *top / 2;
    const float level = float(RoundToInt(half));
    int left = int(top - s) - 1, right = int(top - s) + 1;
    while (left >= 0 && s[left] >= level)
        --left;
    while (right < count && s[right] >= level)
        ++right;
    if (left < 0 || right == count)
        return std::nullopt;
    const float begin = float(left) + (half - s[left]) / (s[left + 1] - s[left]);
    const float end = float(right) - (half - s[right]) / (s[right - 1] - s[right]);
    return HalfWidth{PlaceOfSample(begin, count), PlaceOfSample(end - begin, count), *top};
}
