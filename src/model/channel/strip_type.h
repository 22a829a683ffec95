#pragma once

#include <cstdint>

enum class Text : int;

/// What a strip shows of its channel's A-scans. Files hold these numbers.
enum class StripType : int32_t { Map = 1, Pe = 2, Tofd = 4, Fft = 8 };

Text StripTypeName(StripType type);
