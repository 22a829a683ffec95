#pragma once

#include "foundation/round.h"

#include <concepts>

// The two scales of a trace: how high a sample stands on the screen, and where it lies along it.

// Heights are ordinates from 0 to 1023. A rectified trace stands on 0.
//
// An RF trace swings about its middle and has two zero lines, one ordinate apart. A sample of 0
// becomes 512: the stronger of two traces, and the peak in gate A, are told by the distance from
// there. Thresholds, other heights and all that is drawn count from 511, where 0 % is.
inline constexpr int TopOrdinate = 1023;
inline constexpr int FullOrdinate = 511; ///< 100 % of a rectified trace
inline constexpr double OrdinatesPerPercent = 5.11;

inline constexpr int SilentOrdinate = 512; ///< a sample of 0 in an RF trace
inline constexpr int MiddleOrdinate = 511; ///< 0 % of an RF trace
inline constexpr int RfFullHeight = 256;   ///< from there to 100 %, upwards or downwards
inline constexpr double RfOrdinatesPerPercent = 2.56;

inline int OrdinateOf(double percent) {
    return RoundToInt(percent * OrdinatesPerPercent);
}
inline int RfOrdinateOf(double percent) {
    return RoundToInt(percent * RfOrdinatesPerPercent + MiddleOrdinate);
}

/// 0 for the first of `count` samples, 1 for the last; also between two of them.
template <std::floating_point Real>
constexpr Real PlaceOfSample(Real sample, int count) {
    return sample / Real(count - 1);
}
/// The sample that is nearest to such a place. It may lie outside the trace, as the place may.
template <std::floating_point Real>
int SampleAtPlace(Real place, int count) {
    return RoundToInt(place * Real(count - 1));
}
