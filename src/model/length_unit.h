#pragma once

#include <cstdint>

/// The unit of all lengths of a channel or of the program. Files and settings hold the number.
enum class LengthUnit : int32_t { Millimetres = 0, Inches = 1 };
