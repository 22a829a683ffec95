#pragma once

#include "views/strips/strip_inspection.h"

#include <QImage>

/// What the colours of a strip stand for, from the strongest to the weakest at equal distances.
struct ColorScale {
    QString Unit;
    std::array<double, 11> Levels;
};
/// Nothing for a PE strip, whose colours are no scale.
std::optional<ColorScale> ColorScaleOf(const Strip& strip, const StripColoring& coloring);

/// The strip's palette over its scale, sharp enough for paper; null without a scale.
QImage CreateColorScaleBitmap(const Strip& strip, const StripColoring& coloring);
