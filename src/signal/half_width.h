#pragma once

#include <optional>
#include <span>

/// How wide an envelope is at half the height of its maximum.
struct HalfWidth {
    float Start = 0, Width = 0; ///< fractions of the trace
    float Peak = 0;             ///< ordinate of the maximum
};

/// The maximum is looked for among the samples from `first` to `last`, the flanks in the whole
/// trace. Nothing unless the maximum stands between 70 and 90 % of screen height and both flanks
/// fall below its half.
std::optional<HalfWidth> FindHalfWidth(std::span<const float> ordinates, int first, int last);
