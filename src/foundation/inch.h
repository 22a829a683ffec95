#pragma once

inline constexpr double MillimetresPerInch = 25.4;
/// For what is calculated, and stored, in single precision.
inline constexpr float MillimetresPerInchF = float(MillimetresPerInch);

constexpr double MillimetresPerUnit(bool inInches) {
    return inInches ? MillimetresPerInch : 1;
}
