#include "views/cscan/screen/cscan_readouts.h"

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "foundation/round.h"
#include "tools/filter_dialog.h"
#include "views/cscan/cscan_pictures.h"
#include "views/cscan/cscan_virtual_ascan.h"

static QString NumberOf(double value, int decimals) {
    return QString::number(RoundToDecimals(value, decimals) + 0.0, 'f', decimals); // never "-0.0"
}

static int DecimalsOf(const CScanData& scan) {
    return scan.InInches() ? 2 : 1;
}

QString CScanLengthText(const CScanData& scan, double millimetres) {
    return NumberOf(millimetres / scan.UnitFactor(), DecimalsOf(scan)) + u' ' + scan.UnitText();
}

QStringList MeasurementLines(const CScanData& scan, CScanMeasure measure) {
    const auto valueOf = [&](int which) {
        const double value = scan.View.Cursor(measure, which).Value;
        const bool fromBottom = scan.IsFloorMap() && measure == CScanMeasure::Width;
        return fromBottom ? scan.Grid().WidthExtent - value : value;
    };
    const auto line = [&scan](bool on, const QString& name, double value) {
        return on ? name + QStringLiteral(" = ") + CScanLengthText(scan, value) : QString();
    };
    const QString axis(QChar(u"LXD"[int(measure)]));
    const bool first = scan.View.Cursor(measure, 0).On, second = scan.View.Cursor(measure, 1).On;
    return {line(first, axis + u'g', valueOf(0)), line(second, axis + u'r', valueOf(1)),
            line(first && second, u'Δ' + axis, valueOf(1) - valueOf(0))};
}

QString MeasurementName(CScanMeasure measure) {
    constexpr Text Names[] = {Text::Length, Text::Width, Text::Height};
    return LangText(Names[int(measure)]);
}

QString FilterStatus(const CScanData& scan) {
    if (!scan.IsFiltered())
        return LangText(Text::Off);
    const QString cut = FilterCutText(ColorScaleOf(scan), scan.ShownCut());
    if (!scan.Grid().HasDepth())
        return cut;
    const auto bound = [&scan](double depth) {
        return TrimmedNumber(depth / scan.UnitFactor(), DecimalsOf(scan));
    };
    return QStringLiteral("%1 / %2:%3%4")
        .arg(cut, bound(scan.DepthWindow.Start), bound(scan.DepthWindow.End), scan.UnitText());
}

QString ProfileReadout(const CScanData& scan) {
    const CScanSectionState& section = scan.View.Section;
    if (section.Mode == CScanSectionState::Kind::Line)
        return QStringLiteral("L = %1, X = %2")
            .arg(CScanLengthText(scan, section.Length), CScanLengthText(scan, section.Width));
    if (section.Mode == CScanSectionState::Kind::Slice)
        return QStringLiteral("Y = ") + CScanLengthText(scan, section.Depth);
    return LangText(Text::Off);
}

QString VirtualAScanReadout(const CScanData& scan) {
    const VirtualAScanLine& line = scan.View.Line;
    if (!line.Visible)
        return LangText(Text::Off);
    const int decimals = DecimalsOf(scan);
    return QStringLiteral("%1: %2%3\nL = %4%3 ; %5 = %6%7")
        .arg(LangText(Text::Range), NumberOf(line.Length / scan.UnitFactor(), decimals),
             scan.UnitText(), NumberOf(line.Start / scan.UnitFactor(), decimals - 1),
             LangText(Text::AngleValue), NumberOf(VirtualLineAngle(scan, line), decimals - 1),
             LangText(Text::Degree));
}

PaletteBar::Content ColorScaleOf(const CScanData& scan) {
    PaletteBar::Content scale{AmplitudeColors(scan, false), scan.Colors, scan.ShownColorMode(),
                              scan.IsAttenuation()};
    if (const CScanGrid& grid = scan.Grid(); grid.HasDepth())
        scale.Distances = {grid.DepthStart, grid.DepthExtent, scan.InInches()};
    return scale;
}
