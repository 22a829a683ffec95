#include "views/strips/output/color_legend.h"

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "signal/trace_scale.h"
#include "tools/scan_palette.h"
#include "ui/theme.h"
#include "views/strips/strip_kinds.h"

#include <QPainter>

#include <cmath>

/// `level` is told the strength of a colour, from 1 down to 0.
static ColorScale ScaleOfLevels(Text unit, const std::function<double(double)>& level) {
    ColorScale scale = {LangText(unit), {}};
    for (size_t i = 0; i < scale.Levels.size(); ++i)
        scale.Levels[i] = level(1 - double(i) / double(scale.Levels.size() - 1));
    return scale;
}

static ColorScale EvenScale(Text unit, double weakest, double strongest) {
    return ScaleOfLevels(unit, [=](double share) { return std::lerp(weakest, strongest, share); });
}

std::optional<ColorScale> ColorScaleOf(const Strip& strip, const StripColoring& coloring) {
    const SpectrumState& spectrum = strip.Settings().Spectrum;
    const auto percentOfRf = [](int ordinate) {
        return (ordinate - MiddleOrdinate) / RfOrdinatesPerPercent;
    };
    switch (strip.Type()) {
    case StripType::Pe:
        return {};
    case StripType::Tofd:
        return EvenScale(Text::Percent, std::round(percentOfRf(strip.Tofd.Lower)),
                         std::round(percentOfRf(strip.Tofd.Upper)));
    case StripType::Fft: // relative to the column's peak
        return spectrum.FFTLogNormalize ? EvenScale(Text::Decibel, spectrum.FFTLogDB, 0)
                                        : EvenScale(Text::Percent, 0, 100);
    default:
        return ScaleOfLevels(Text::Decibel, [&](double strength) {
            return DecibelsOnScale(coloring.Colors,
                                   coloring.IsOverDac(strip) ? ColorMode::Dac : ColorMode::Strip,
                                   1 - strength);
        });
    }
}

QImage CreateColorScaleBitmap(const Strip& strip, const StripColoring& coloring) {
    const std::optional<ColorScale> scale = ColorScaleOf(strip, coloring);
    if (!scale)
        return {};
    constexpr int Sharpness = 3, ColorWidth = 2, Subdivisions = 5;
    constexpr QRect Band(50, 20, (StripWeakest + 1) * ColorWidth, 40);
    QImage image(QSize(606, 80) * Sharpness, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.scale(Sharpness, Sharpness);
    const QList<QRgb> colors = KindOf(strip).Palette(strip, coloring);
    for (int i = 0; i <= StripWeakest; ++i)
        painter.fillRect(Band.left() + i * ColorWidth, Band.top(), ColorWidth, Band.height(),
                         QColor(colors[i]));
    painter.setPen(Qt::black);
    painter.setFont(UiFont(8));
    painter.drawRect(Band);
    painter.drawText(QRect(Band.left(), 0, Band.width(), 14), Qt::AlignCenter, scale->Unit);

    const int ticks = int(scale->Levels.size() - 1) * Subdivisions;
    const double top = Band.top(), bottom = top + Band.height();
    for (int tick = 0; tick <= ticks; ++tick) {
        const bool major = tick % Subdivisions == 0;
        const double x = Band.left() + double(tick) * Band.width() / ticks, length = major ? 5 : 3;
        painter.drawLine(QLineF(x, top - length, x, top));
        painter.drawLine(QLineF(x, bottom, x, bottom + length));
        if (major)
            painter.drawText(QRectF(x - 25, bottom + length, 50, 15), Qt::AlignCenter,
                             TrimmedNumber(scale->Levels[size_t(tick / Subdivisions)], 1));
    }
    return image;
}
