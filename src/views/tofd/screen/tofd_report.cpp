#include "views/tofd/screen/tofd_report.h"

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "report/printer.h"
#include "report/printer_choice.h"
#include "views/tofd/screen/items.h"
#include "views/tofd/screen/readouts.h"
#include "views/tofd/screen/tofd_ctrl.h"

#include <QPainter>

static void AddLines(CPrinter& printer, const QStringList& lines, int font = PlainFont) {
    printer.SetFontStyle(font);
    for (const QString& line : lines) {
        printer.AddText(line);
        printer.NewLine();
    }
}

static void BeginCell(CPrinter& printer, int row, int column, ReportAlign alignment) {
    printer.SelectCell(row, column);
    printer.SetAlignment(alignment);
    printer.SetFontSize(8);
}

static void AddMeasurementCell(CPrinter& printer, const TofdData& scan, size_t index) {
    AddLines(printer, {LangText(Text::Measurement) + QStringLiteral(" %1").arg(index + 1)},
             BoldFont);
    AddLines(printer, BuildMeasurementText(scan, scan.Measurements[index]));
}

static QString SeparationLine(const TofdData& scan) {
    return Labelled(Text::Base, LengthText(scan, scan.ProbeSeparation));
}

// --- The report of the inspection

static QStringList ReportScanParameters(const TofdData& scan) {
    QStringList lines = {Labelled(Text::ScanLength, SpacedLength(scan.ScanLength, scan.Imperial)),
                         SeparationLine(scan)};
    lines << ScanMethodLines(scan.ScanTime, scan.StartDelay, scan.InspectionName);
    if (scan.Averaging > 1)
        lines.last() += QStringLiteral("    %1 %2")
                            .arg(LangText(Text::AveragingLabel), QString::number(scan.Averaging));
    return lines;
}

std::vector<QImage> CreateImageBitmaps(const TofdData& scan) {
    const int columns = scan.GetAScanCount();
    const int count = ReportStripCount(QSize(columns, 0).grownBy(TofdSight::Around).width());
    const int width = (columns + count - 1) / count;
    const QSize size = QSize(width, TofdData::ViewHeight).grownBy(TofdSight::Around);
    std::vector<QImage> strips;
    for (int i = 0; i < count; ++i) {
        const QPoint first(std::min(i * width, columns - width), 0);
        const TofdSight sight(scan, size, first, scan.ImageRows());
        QPainter painter(&strips.emplace_back(BlankReportPicture(size)));
        DrawTofdScan(painter, scan, scan.Picture(), sight);
        DrawColumnLine(painter, sight, scan.View.CursorColumn);
        DrawMeasurements(painter, scan, sight);
        if (scan.ShowSegments)
            DrawSegments(painter, scan, sight.Columns());
    }
    return strips;
}

/// How the picture came about.
static void AddReportImageContent(const TofdData& scan, CPrinter& printer) {
    constexpr Text Contrasts[] = {Text::Natural, Text::Soft, Text::Sharp};
    const auto choice = [](Text label, Text value) { return Labelled(label, LangText(value)); };
    const auto onOff = [&](Text label, bool on) {
        return choice(label, on ? Text::On : Text::Off);
    };
    const TofdDisplay& display = scan.Display();
    const struct {
        Text Heading;
        QStringList Lines;
    } cells[] = {
        {Text::ColorPalette,
         {choice(Text::Coloring,
                 display.Palette == TofdPalette::Grayscale ? Text::Grayscale : Text::Thermal),
          onOff(Text::Rectified, display.Rectified)}},
        {Text::TofdDisplayButton,
         {choice(Text::Logic,
                 display.Logic == TofdLogic::Negative ? Text::Negative : Text::Positive),
          choice(Text::Contrast, Contrasts[int(display.Contrast)])}},
        {Text::NoText, {onOff(Text::MarkZeroLine, scan.View.CalibrationPicked)}},
        {Text::NoText, {onOff(Text::Linearization, scan.IsLinearized())}},
        {Text::NoText, {onOff(Text::Saft, scan.IsSaftOn())}},
        {Text::NoText, {onOff(Text::RemoveLateralWave, scan.IsLateralWaveRemoved())}},
        {Text::NoText, {onOff(Text::Straightening, scan.IsStraightened())}},
        {Text::NoText, {onOff(Text::FlipHorizontal, scan.IsFlipped())}},
    };
    printer.BeginTable(
        {.ColumnWidths = {50, 50}, .RowHeights = {14, 8, 8, 8}, .Position = ReportAlign::Centre});
    for (int i = 0; const auto& cell : cells) {
        BeginCell(printer, i / 2, i % 2, ReportAlign::Centre);
        if (cell.Heading != Text::NoText)
            AddLines(printer, {LangText(cell.Heading)}, BoldFont);
        AddLines(printer, cell.Lines);
        ++i;
    }
    printer.EndTable();
    printer.NewLine();
}

static void AddReportMeasurements(const TofdData& scan, CPrinter& printer) {
    constexpr size_t PerRow = 3;
    const size_t count = scan.Measurements.size();
    if (count == 0)
        return;
    printer.NewPage();
    printer.SetAlignment(ReportAlign::Centre);
    printer.SetFontSize(10);
    AddLines(printer, {LangText(Text::Measurements), {}}, BoldFont | UnderlinedFont);
    printer.BeginTable({.ColumnWidths = std::vector<double>(std::min(count, PerRow), 53),
                        .RowHeights = std::vector<double>((count - 1) / PerRow + 1, 25),
                        .Position = ReportAlign::Centre});
    for (size_t i = 0; i < count; ++i) {
        BeginCell(printer, int(i / PerRow), int(i % PerRow), ReportAlign::Left);
        AddMeasurementCell(printer, scan, i);
    }
    printer.EndTable();
}

ScanReportParts TofdReportParts(const TofdData& scan) {
    return {
        .ScanType = scan.GetScanTypeName(),
        .ScanName = scan.ScanName,
        .ScanParameters = ReportScanParameters(scan),
        .Strips = CreateImageBitmaps(scan),
        .AddImageContent = [&scan](CPrinter& printer) { AddReportImageContent(scan, printer); },
        .AddMeasurements = [&scan](CPrinter& printer) { AddReportMeasurements(scan, printer); },
    };
}

// --- The report of one measurement

/// In millimetres: the wider a picture, the lower it is printed.
static QSizeF SnapshotSize(QSize picture, double widest) {
    const double aspect = double(picture.width()) / picture.height();
    const double height = 120 * aspect <= 160 ? 120 : 100;
    if (height * aspect <= widest)
        return {height * aspect, height};
    return {widest, std::max(widest / aspect, 60.0)};
}

static QStringList ProbeLines(const TofdData& scan) {
    const TofdGeometry probes = scan.Geometry();
    return {Labelled(Text::Velocity,
                     TrimmedNumber(probes.Velocity, scan.Imperial ? 1 : 0) + u' ' +
                         LangText(scan.Imperial ? Text::InchesPerMs : Text::MetresPerSecond)),
            SeparationLine(scan), Labelled(Text::ProbeDelay, TimeText(probes.ProbeDelay))};
}

void WriteMeasurementReport(const CTOFDPPCtrl& view, size_t index, const QImage& ascan,
                            CPrinter& printer) {
    const TofdData& scan = *view.Data();
    const PageSetup page = {.Letter = ReportPaperLetter(), .Margins = ReportSections::Margins};
    printer.SetPageSetup(page);
    ReportSections(printer).AddTitle(Text::InspectionReport, scan.GetScanTypeName());

    printer.SetAlignment(ReportAlign::Centre);
    printer.SetFontSize(8);
    const QImage snapshot = view.RenderMeasurementSnapshot(index);
    printer.AddPicture(snapshot, SnapshotSize(snapshot.size(), page.TextArea(false).width()),
                       ReportAlign::Centre);
    printer.NewLine();
    if (scan.IsStraightened())
        AddLines(printer, {LangText(Text::Straightened)});
    if (scan.IsLateralWaveRemoved())
        AddLines(printer, {LangText(Text::LateralWaveRemoved)});
    printer.NewLine();

    constexpr double AScanWidth = 50;
    const QSizeF ascanSize(AScanWidth, AScanWidth * ascan.height() / std::max(ascan.width(), 1));
    TableShape table = {
        .ColumnWidths = {55, 55}, .RowHeights = {25}, .Position = ReportAlign::Centre};
    if (!ascan.isNull()) {
        table.ColumnWidths = {52.5, 52.5, 55};
        table.RowHeights = {ascanSize.height() + 8};
    }
    printer.BeginTable(table);
    BeginCell(printer, 0, 0, ReportAlign::Left);
    AddLines(printer, ProbeLines(scan));
    BeginCell(printer, 0, 1, ReportAlign::Left);
    AddMeasurementCell(printer, scan, index);
    if (!ascan.isNull()) {
        BeginCell(printer, 0, 2, ReportAlign::Centre);
        AddLines(printer, {PositionReadout(scan, scan.Measurements[index].Column1)});
        printer.AddPicture(ascan, ascanSize, ReportAlign::Centre);
    }
    printer.EndTable();
}
