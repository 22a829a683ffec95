#pragma once

#include <cmath>
#include <cstdint>

/// Rounds half away from zero, as every number of the program is rounded. Values beyond the
/// range of an int, and values that are not numbers, give the nearest int and 0.
inline int RoundToInt(double value) {
    if (!(value > -2147483648.0))
        return std::isnan(value) ? 0 : INT32_MIN;
    if (value >= 2147483647.0)
        return INT32_MAX;
    return static_cast<int>(value >= 0 ? value + 0.5 : value - 0.5);
}

/// The value rounded half away from zero to a number of decimals.
inline double RoundToDecimals(double value, int decimals) {
    const double scale = std::pow(10.0, decimals);
    return std::round(value * scale) / scale;
}
