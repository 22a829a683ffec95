#include "views/strips/screen/strip_ruler.h"

#include "foundation/round.h"

float StripRuler::TickStep(float shownLength, bool imperial) {
    constexpr float MostTicks = 15;
    const float finest = imperial ? 1 : 20;
    if (shownLength / MostTicks <= finest)
        return finest;
    if (const int tens = RoundToInt(shownLength / MostTicks / 10); tens > 0)
        return float(tens * 10);
    // Only inches come here. Their labels have to find room between two ticks.
    return shownLength <= 20 ? 1 : shownLength <= 40 ? 2 : 5;
}

void StripRuler::Show(const StripGeometry& geometry, bool imperial) {
    const auto shown = float(geometry.LengthPerPixel() * geometry.ViewLength);
    Start = float(geometry.Origin + geometry.LengthPerPixel() * geometry.Scroll);
    setUpdatesEnabled(false); // one picture, when the strips have theirs
    SetScale({.MajorStep = TickStep(shown, imperial),
              .Subdivisions = 5,
              .Length = shown,
              .Direction = geometry.Vertical ? Qt::Vertical : Qt::Horizontal,
              .Reversed = geometry.Flipped});
    SetSampleText(geometry.Vertical ? QStringLiteral("10000") : QStringLiteral("1000"));
    setUpdatesEnabled(true);
}

QString StripRuler::FormatLabel(double value) const {
    return QString::number(RoundToInt(value));
}
