#pragma once

#include <cmath>
#include <cstdint>

/// Packs a sample as the instrument does; the finest step that reaches the value.
inline int16_t PackSample(double value, double scale) {
    constexpr double Steps[] = {1, 6, 36, 216, 1296, 10368, 82944, 746496};
    for (int code = 0; code < 8; ++code) {
        const int units = int(std::lround(std::abs(value) / scale / Steps[code]));
        if (units == 0)
            return 0;
        if (value > 0 && units <= 1024)
            return int16_t(0x8000 | (7 - code) << 10 | (1024 - units));
        if (value <= 0 && units <= 1023)
            return int16_t(code << 10 | units);
    }
    return value > 0 ? int16_t(0x8000) : int16_t(0x1FFF);
}
