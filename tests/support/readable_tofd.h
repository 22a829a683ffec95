#pragma once

#include "views/tofd/tofd_display.h"

#include <gtest/gtest.h>

/// "TofdPalette::Thermal, TofdLogic::Positive, TofdContrast::Sharp, rectified"
inline void PrintTo(const TofdDisplay& display, std::ostream* out) {
    *out << testing::PrintToString(display.Palette) << ", " << testing::PrintToString(display.Logic)
         << ", " << testing::PrintToString(display.Contrast)
         << (display.Rectified ? ", rectified" : "");
}
