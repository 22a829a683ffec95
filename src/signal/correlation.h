#pragma once

#include <cstdint>
#include <optional>
#include <span>

/// Where in the ordinates of a line, from `first` to before `limit`, a piece begins that is most
/// like this one; of equal places the first. Nothing when none correlates with 0.7 or more.
std::optional<int> FindPiece(std::span<const int32_t> piece, std::span<const int32_t> candidate,
                             int first, int limit);

/// From the top of a wave to its trough, but at most half the piece.
int HalfCycleOf(std::span<const int32_t> piece);

struct WaveStep {
    int Later = 0;       ///< samples
    bool Jumped = false; ///< with all that follows it, by more than half a cycle
};

/// How much later than in `reference` the piece from `start` to `end`, both included, lies in
/// `candidate`: at most half its length to either side. A wave that rings is almost the same a
/// cycle later, so it counts there only if all that follows it has moved, too, or nothing nearer is
/// alike.
std::optional<WaveStep> CorrelateColumns(std::span<const int32_t> reference,
                                         std::span<const int32_t> candidate, int start, int end);

/// Moves the amplitudes `shift` samples earlier; silence follows them.
void ShiftColumn(std::span<int32_t> amplitudes, int shift);
