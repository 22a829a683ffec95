#include "tools/scan_palette.h"

#include "foundation/language.h"
#include "foundation/round.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr int TableSize = 256;
constexpr QRgb Black = qRgb(0, 0, 0), White = qRgb(255, 255, 255), NoDataGrey = qRgb(234, 234, 234);
constexpr QRgb Red = qRgb(255, 0, 0), Yellow = qRgb(255, 255, 0), Green = qRgb(0, 255, 0);
constexpr QRgb Cyan = qRgb(0, 255, 255), Blue = qRgb(0, 0, 255);

/// Appends colours to a table, whose last entry is always left to the end colour.
void Append(ColorTable& table, QRgb color, int times) {
    table.insert(table.size(), std::clamp(times, 0, TableSize - 1 - int(table.size())), color);
}

/// Every component of the two colours is 0 or 255; those that differ take `rising` or `falling`.
QRgb Between(QRgb from, QRgb to, int rising, int falling) {
    const auto mix = [&](int a, int b) { return a == b ? a : a < b ? rising : falling; };
    return qRgb(mix(qRed(from), qRed(to)), mix(qGreen(from), qGreen(to)),
                mix(qBlue(from), qBlue(to)));
}

ColorTable BuildRamp(QRgb from, QRgb to, const PaletteGradient& gradient) {
    ColorTable table;
    Append(table, from, gradient.origin);
    const int steps = gradient.colors - 1;
    for (int i = 1; i < steps; ++i) {
        const double level = 255.0 * i / steps;
        Append(table, Between(from, to, int(level), int(255 - level)), gradient.interval);
    }
    table.resize(TableSize, to);
    return table;
}

/// From black through the five pure colours to white.
ColorTable BuildRainbow(const std::array<QRgb, 5>& pure, const PaletteGradient& gradient) {
    // With few colours the pure ones drop out, each below its own count.
    constexpr std::array LeastColors{3, 7, 5, 6, 4};
    const int between = std::max(gradient.colors - 7, 0);
    ColorTable table;
    Append(table, Black, gradient.origin);
    for (size_t ramp = 0; ramp <= pure.size(); ++ramp) {
        const QRgb from = ramp == 0 ? Black : pure[ramp - 1];
        const QRgb to = ramp < pure.size() ? pure[ramp] : White;
        const int steps = between / 6 + (between % 6 > int(ramp) ? 1 : 0);
        for (int j = 1; j <= steps; ++j) {
            const int level = 255 * j / (steps + 1);
            Append(table, Between(from, to, level, 255 - level), gradient.interval);
        }
        if (ramp < pure.size() && gradient.colors >= LeastColors[ramp])
            Append(table, to, gradient.interval);
    }
    table.resize(TableSize, White);
    return table;
}

ColorTable BuildPaletteBands() {
    constexpr std::array Bands{Black,
                               qRgb(0, 0, 128),
                               Blue,
                               qRgb(128, 0, 0),
                               qRgb(128, 0, 128),
                               qRgb(0, 128, 0),
                               Red,
                               qRgb(0, 128, 128),
                               qRgb(128, 128, 0),
                               qRgb(128, 128, 128),
                               Green,
                               Cyan,
                               Yellow};
    ColorTable table;
    for (size_t level = 0; level < LevelNoData; ++level)
        table << Bands[level * Bands.size() / LevelNoData];
    return table << White << White << Black;
}

constexpr Text Names[] = {Text::Rainbow,   Text::RainbowInverted,   Text::Grayscale,
                          Text::Thermal,   Text::GrayscaleInverted, Text::ThermalInverted,
                          Text::ColorBands};
static_assert(std::size(Names) == ScanPaletteCount);

} // namespace

QStringList ColoringNames(int palettes) {
    QStringList names;
    for (const Text name : std::span(Names).first(size_t(palettes)))
        names << LangText(name);
    return names << LangText(Text::Customize);
}

PaletteGradient GradientOf(const CColorRepresentation& colors, ColorMode mode) {
    if (mode == ColorMode::Dac)
        return {colors.NumOfColorsDAC, colors.OriginColorDAC, colors.IntervalDAC};
    return {colors.NumOfColors, colors.OriginColor, colors.Interval};
}

void SetGradient(CColorRepresentation& colors, ColorMode mode, const PaletteGradient& gradient) {
    const bool dac = mode == ColorMode::Dac;
    (dac ? colors.NumOfColorsDAC : colors.NumOfColors) = gradient.colors;
    (dac ? colors.OriginColorDAC : colors.OriginColor) = gradient.origin;
    (dac ? colors.IntervalDAC : colors.Interval) = gradient.interval;
}

ColorTable BuildPalette(int palette, const PaletteGradient& gradient) {
    switch (ScanPalette(palette)) {
    case PaletteRainbowReverse:
        return BuildRainbow({Red, Yellow, Green, Cyan, Blue}, gradient);
    case PaletteLinearGrey:
        return BuildRamp(Black, White, gradient);
    case PaletteRedYellow:
        return BuildRamp(Red, Yellow, gradient);
    case PaletteInverseGrey:
        return BuildRamp(White, Black, gradient);
    case PaletteYellowRed:
        return BuildRamp(Yellow, Red, gradient);
    case PaletteBands:
        return BuildPaletteBands();
    case PaletteRainbow:
    case ScanPaletteCount:
        break;
    }
    return BuildRainbow({Blue, Cyan, Green, Yellow, Red}, gradient);
}

ColorTable ScanColorTable(int palette, const PaletteGradient& gradient) {
    ColorTable table = BuildPalette(palette, gradient);
    table[LevelNoData] = palette == PaletteBands ? White : NoDataGrey;
    table[LevelNotDrawn] = White;
    table[LevelReserved] = Black;
    return table;
}

ColorTable ScanColorTable(const CColorRepresentation& colors, ColorMode mode) {
    return ScanColorTable(colors.ColorPaletteNum, GradientOf(colors, mode));
}

int ApplyFilterCut(ColorTable& table, int cut) {
    if (cut >= NoFilterCut)
        return NoFilterCut;
    cut = std::max(cut, 0);
    const QRgb last = table[cut];
    for (int level = cut + 1; level <= LevelWeakest; ++level) {
        if (table[level] == last)
            cut = level;
        else
            table[level] = NoDataGrey;
    }
    return cut;
}

/// From the strong end of the scale to the weak one.
static std::pair<double, double> EndsOfScale(const CColorRepresentation& colors, ColorMode mode) {
    if (mode == ColorMode::Dac)
        return {colors.MaxDBDAC, colors.MinDBDAC};
    return {colors.MaxDB, colors.MinDB};
}

float AmplitudeAtCut(const CColorRepresentation& colors, ColorMode mode, int cut) {
    const auto [strongest, weakest] = EndsOfScale(colors, mode);
    return float(std::lerp(strongest, weakest, double(cut) / NoFilterCut));
}

int CutAtAmplitude(const CColorRepresentation& colors, ColorMode mode, float amplitude) {
    const auto [strongest, weakest] = EndsOfScale(colors, mode);
    if (strongest <= weakest) // a file may have it the wrong way round
        return NoFilterCut;
    const double part = (strongest - double(amplitude)) / (strongest - weakest);
    return RoundToInt(std::clamp(part, 0.0, 1.0) * NoFilterCut);
}

double DecibelsOnScale(const CColorRepresentation& colors, ColorMode mode, double fraction,
                       bool cap100) {
    const auto [strongest, weakest] = EndsOfScale(colors, mode);
    const auto decibels = [cap100](double height) {
        return std::min(20 * std::log10(std::max(height, 0.01)) + (cap100 ? 0 : 40), 42.0);
    };
    if (mode == ColorMode::Strip)
        return std::max(decibels(strongest) + 20 * std::log10(1 - fraction), decibels(weakest));
    const double amplitude = std::lerp(strongest, weakest, fraction);
    return mode == ColorMode::Dac ? amplitude : decibels(amplitude);
}
