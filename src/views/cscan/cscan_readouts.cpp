#include "views/cscan/cscan_readouts.h"

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "foundation/round.h"
#include "foundation/value_texts.h"
#include "report/report_writer.h"
#include "tools/filter_dialog.h"
#include "views/cscan/cscan_pictures.h"
#include "views/cscan/cscan_virtual_ascan.h"

static QString NumberOf(double value, int decimals) {
    return QString::number(RoundToDecimals(value, decimals) + 0.0, 'f', decimals); // never "-0.0"
}

static int DecimalsOf(const CScanData& scan) {
    return scan.InInches() ? 2 : 1;
}
static int DepthDecimalsOf(const CScanData& scan) {
    return scan.InInches() ? 3 : 1;
}

QString CScanLengthText(const CScanData& scan, double millimetres) {
    return NumberOf(millimetres / scan.UnitFactor(), DecimalsOf(scan)) + u' ' + scan.UnitText();
}

QString CScanDepthText(const CScanData& scan, double millimetres) {
    return NumberOf(millimetres / scan.UnitFactor(), DepthDecimalsOf(scan)) + u' ' +
           scan.UnitText();
}

QStringList MeasurementLines(const CScanData& scan, CScanMeasure measure) {
    const auto valueOf = [&](int which) {
        const double value = scan.View.Cursor(measure, which).Value;
        const bool fromBottom = scan.IsFloorMap() && measure == CScanMeasure::Width;
        return fromBottom ? scan.Grid().WidthExtent - value : value;
    };
    const auto text = measure == CScanMeasure::Depth ? CScanDepthText : CScanLengthText;
    const auto line = [&](bool on, const QString& name, double value) {
        return on ? name + QStringLiteral(" = ") + text(scan, value) : QString();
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

static QString DepthWindowText(const CScanData& scan) {
    const auto bound = [&scan](double depth) {
        return TrimmedNumber(depth / scan.UnitFactor(), DepthDecimalsOf(scan));
    };
    const CScanDepthWindow window = scan.DepthWindow();
    return bound(window.Start) + u':' + bound(window.End) + scan.UnitText();
}

QString FilterStatus(const CScanData& scan) {
    if (!scan.IsFiltered())
        return LangText(Text::Off);
    const QString cut = FilterCutText(ColorScaleOf(scan), scan.ShownCut());
    return scan.Grid().HasDepth() ? cut + QStringLiteral(" / ") + DepthWindowText(scan) : cut;
}

QStringList GateLines(const CScanData& scan) {
    const CScanGate gate = CScanGate::Of(scan.Channel());
    const auto depth = [&scan](float value) {
        return CScanDepthText(scan, value * scan.UnitFactor());
    };
    return {LangText(Text::AStart) + QStringLiteral(" = ") + depth(gate.Start),
            LangText(Text::AWidth) + QStringLiteral(" = ") + depth(gate.Width),
            LangText(Text::AThreshold) + QStringLiteral(" = %1").arg(gate.Threshold) +
                LangText(Text::Percent)};
}

QString GainChangeText(const CScanData& scan) {
    if (std::abs(scan.GainChange()) <= 0.1F)
        return {};
    return QStringLiteral("%1 = %2 %3") // a bare number would pass for the difference
        .arg(LangText(Text::Gain), QString::number(double(scan.GainChange()), 'f', 1),
             LangText(Text::Decibel));
}

static QStringList EvaluationChanges(const CScanData& scan, bool ofDepths) {
    QStringList lines;
    if (CScanGate::Of(scan.Channel()) != scan.RecordedGate)
        lines << Labelled(Text::RegionOfInterest, GateLines(scan).join(QStringLiteral(", ")));
    if (ofDepths ? scan.HasDepthWindow() : scan.IsFiltered()) // a cut leaves depths as they are
        lines << Labelled(Text::Filtering, ofDepths ? DepthWindowText(scan) : FilterStatus(scan));
    if (const QString gain = GainChangeText(scan); !gain.isEmpty())
        lines << Labelled(Text::GainChange, gain);
    if (!ofDepths && scan.HasDac())
        lines << Labelled(Text::NormalizeToDacMode, OnOrOff(scan.Normalized));
    return lines;
}

QStringList ChangesOfDepths(const CScanData& scan) {
    return EvaluationChanges(scan, true);
}

QStringList ChangesOfPlan(const CScanData& scan) {
    QStringList lines = EvaluationChanges(scan, scan.View.DistanceMap);
    if (scan.View.Section.Mode == CScanSectionState::Kind::Slice)
        lines << Labelled(Text::Profile, ProfileReadout(scan));
    return lines;
}

QString ProfileReadout(const CScanData& scan) {
    const CScanSectionState& section = scan.View.Section;
    if (section.Mode == CScanSectionState::Kind::Line)
        return QStringLiteral("L = %1, X = %2")
            .arg(CScanLengthText(scan, section.Length), CScanLengthText(scan, section.Width));
    if (section.Mode == CScanSectionState::Kind::Slice)
        return QStringLiteral("Y = ") + CScanDepthText(scan, scan.SliceDepth());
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
