#include "views/strips/strip_kinds.h"

#include "foundation/parallel.h"
#include "model/ascan_evaluator.h"
#include "model/echo_curve.h"
#include "tools/scan_palette.h"
#include "views/strips/fft/strip_spectra.h"
#include "views/strips/strip_tofd_display.h"

namespace {

constexpr QRgb StripGrey = qRgb(0xEA, 0xEA, 0xEA);
constexpr QColor MarkOnThermal = QColor(0, 0xFF, 0xD2);

/// Forms each A-scan for this display, whatever its channel shows, and has its ordinates drawn by
/// `column`. `fixed`: what else of CAScanProcParams is.
template <class Column>
ColumnPainter PainterOfOrdinates(const CPulrec& settings, DisplayMode display, Column column,
                                 uint32_t fixed = 0) {
    CAScanProcParams params;
    params.Fixed = PP_FIX_DISPLAY | fixed;
    params.DisplayMode = display;
    return [evaluator = std::make_shared<const CAScanEvaluator>(settings), params,
            column = std::move(column)](const TraceRecord& traces, std::span<uint8_t> line) {
        column.Render(evaluator->Evaluate(traces, params)->Display(), line);
    };
}

// --- Map: the whole A-scan as colours

QList<QRgb> MapStripPalette(const Strip& strip, const StripColoring& coloring) {
    QList<QRgb> colors = ScanColorTable(
        coloring.Colors, coloring.IsOverDac(strip) ? ColorMode::Dac : ColorMode::Strip);
    colors[StripBackground] = StripGrey;
    return colors;
}

void DrawMapStrip(const Strip& strip, const StripColoring& coloring, const StripLines& lines) {
    const int samples = strip.SampleCount(), pixels = lines.Thickness();
    const CColorRepresentation& colors = coloring.Colors;
    const bool overDac = coloring.IsOverDac(strip);
    DrawEachColumn(strip, lines, [&](const CPulrec& settings) {
        if (!overDac)
            return PainterOfOrdinates(settings, DisplayMode::FullWave,
                                      MapColumn(samples, pixels, colors.MinDB, colors.MaxDB));
        // What an echo is over the curve, it is without the standard level, too.
        return PainterOfOrdinates(settings, DisplayMode::FullWave,
                                  MapColumn(samples, pixels, EchoCurve(settings).Heights(samples),
                                            colors.MinDBDAC, colors.MaxDBDAC),
                                  PP_NO_STANDARD_LEVEL);
    });
}

QColor MapMarkColor(const Strip&, const StripColoring& coloring) {
    switch (ScanPalette(coloring.Colors.ColorPaletteNum)) {
    case PaletteRainbow:
    case PaletteRedYellow:
        return Qt::blue;
    case PaletteYellowRed:
        return MarkOnThermal;
    case PaletteRainbowReverse:
    case PaletteLinearGrey:
    case PaletteInverseGrey:
    case PaletteBands:
    case ScanPaletteCount:
        break;
    }
    return Qt::red;
}

// --- PE: where in gate A the echo lies, and how high it is

QList<QRgb> PeStripPalette(const Strip&, const StripColoring&) {
    QList<QRgb> colors(256, qRgb(0xFF, 0xFF, 0xFF));
    colors[PeDot] = qRgb(0, 0, 0);
    colors[PeBar] = qRgb(0xA0, 0xA0, 0xA0);
    colors[StripBackground] = StripGrey;
    return colors;
}

void DrawPeStrip(const Strip& strip, const StripColoring&, const StripLines& lines) {
    const int before = lines.Columns().First - 1; // its dot is joined, too
    const std::vector<ColumnResult> results = strip.Evaluate({before, lines.Columns().End});
    // A segment's gate only decides what is found: the same wall has the same height everywhere.
    const float start = strip.Settings().GetParamFloat(Param::aStart);
    const float width = strip.Settings().GetParamFloat(Param::aWidth);
    ParallelFor(size_t(std::max(lines.Columns().Count(), 0)), [&](size_t i) {
        const int column = lines.Columns().First + int(i);
        const ColumnResult& result = results[size_t(column - before)];
        const ColumnResult& neighbour = results[size_t(column - before - 1)];
        if (!result.HasData)
            return;
        const float share =
            result.Echo && width > 0 ? std::min((result.Depth - start) / width, 1.0F) : 0;
        DrawPeColumn(lines.Line(column), share, result.Height);
        lines.Repeat(column);
        if (neighbour.HasData && lines.ShowsStartOf(column))
            JoinPeDots(lines.Line(column), neighbour.Height, result.Height);
    });
}

QColor BlueMark(const Strip&, const StripColoring&) {
    return Qt::blue;
}

// --- TOFD: the phases of the RF trace

QList<QRgb> TofdStripPalette(const Strip& strip, const StripColoring&) {
    QList<QRgb> colors = DisplayOf(strip.Tofd).Colors();
    colors[StripBackground] = StripGrey;
    return colors;
}

void DrawTofdStrip(const Strip& strip, const StripColoring&, const StripLines& lines) {
    DrawEachColumn(strip, lines, [&](const CPulrec& settings) {
        return PainterOfOrdinates(settings, DisplayMode::RF,
                                  TofdStripColumn(strip.SampleCount(), lines.Thickness(),
                                                  strip.Tofd.Lower, strip.Tofd.Upper));
    });
}

QColor TofdMarkColor(const Strip& strip, const StripColoring&) {
    return strip.Tofd.Thermal ? MarkOnThermal : QColor(Qt::red);
}

// --- FFT: the spectrum

QList<QRgb> SpectrumPalette(const Strip&, const StripColoring&) {
    return FftStripPalette();
}

void DrawFftStrip(const Strip& strip, const StripColoring&, const StripLines& lines) {
    DrawEachColumn(strip, lines, [](const CPulrec& settings) {
        return std::bind_front(&StripSpectra::DrawColumn, StripSpectra(settings));
    });
}

} // namespace

const StripKind& KindOf(const Strip& strip) {
    static constexpr StripKind Map = {MapStripPalette, DrawMapStrip, MapMarkColor};
    static constexpr StripKind Pe = {PeStripPalette, DrawPeStrip, BlueMark};
    static constexpr StripKind Tofd = {TofdStripPalette, DrawTofdStrip, TofdMarkColor};
    static constexpr StripKind Fft = {SpectrumPalette, DrawFftStrip, BlueMark};
    switch (strip.Type()) {
    case StripType::Fft:
        return Fft;
    case StripType::Pe:
        return Pe;
    case StripType::Tofd:
        return Tofd;
    default:
        return Map;
    }
}
