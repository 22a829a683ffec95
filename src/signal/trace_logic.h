#pragma once

#include <cstdint>

/// The A-scan logic: which of the two traces of a pulse makes the A-scan. Files may hold any
/// number.
namespace TraceLogic {
inline constexpr int16_t Minimum = 0; ///< the second trace
inline constexpr int16_t Maximum = 1; ///< the first
inline constexpr int16_t Average = 2; ///< the mean of both
inline constexpr int16_t Off = 3;     ///< the first; newer hardware then sends no other

constexpr bool IsKnown(int logic) {
    return logic >= Minimum && logic <= Off;
}
/// Both make the same A-scan of two traces.
constexpr bool AreAlike(int one, int other) {
    return one == other || (one + other == Maximum + Off && one % 2 != 0);
}
} // namespace TraceLogic
