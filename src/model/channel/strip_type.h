#pragma once

#include "foundation/text.h"

#include <cstdint>

/// What a strip shows of its channel's A-scans. Files hold these numbers.
enum class StripType : int32_t { Map = 1, Pe = 2, Tofd = 4, Fft = 8 };

constexpr Text StripTypeName(StripType type) {
    return type == StripType::Pe     ? Text::Pe
           : type == StripType::Tofd ? Text::TofdScan
           : type == StripType::Fft  ? Text::Fft
                                     : Text::Map;
}
