#pragma once

#include <cstdint>
#include <optional>
#include <span>

/// From this correlation on, two pieces of lines are alike.
inline constexpr float Alike = 0.7F;

/// The correlation of a piece with the ordinates of a line at each place from `first` on; -1 where
/// it doesn't fit in, or either is flat.
void FindLikenesses(std::span<const int32_t> piece, std::span<const int32_t> candidate, int first,
                    std::span<float> likenesses);

/// How much later than in `reference` all that follows `start` lies in `candidate`, in samples: at
/// most half the way to `end` to either side. The coupling moves it all, a crack only its own
/// echoes. Nothing when no place is alike.
std::optional<double> CorrelateColumns(std::span<const int32_t> reference,
                                       std::span<const int32_t> candidate, int start, int end);

/// Moves the amplitudes `shift` samples earlier; silence follows them.
void ShiftColumn(std::span<int32_t> amplitudes, int shift);
