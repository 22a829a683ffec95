#include "views/cscan/screen/cscan_report.h"

#include "report/camera_pictures.h"
#include "report/printer.h"
#include "report/report_writer.h"
#include "report/settings_report.h"
#include "report/white_sheet.h"
#include "setup/cscan/settings_viewer.h"
#include "views/cscan/cscan_logic.h"
#include "views/cscan/screen/cscan_readouts.h"
#include "views/cscan/screen/polygon_picture.h"

#include <QPainter>

namespace cscan_report {

/// A4, whatever paper the other reports have.
constexpr PageSetup Paper = {.Margins = {25, 20, 25, 20}};
constexpr double TextWidth = 160;

void AddLine(CPrinter& printer, float size, int style, const QString& text) {
    printer.SetFontSize(size);
    printer.SetFontStyle(style);
    printer.AddText(text);
    printer.NewLine();
}

/// In a cell, clear of the line above it and of the text below.
void AddCellPicture(CPrinter& printer, const QImage& picture, QSizeF size, ReportAlign align) {
    const auto addGap = [&] { AddLine(printer, 3, PlainFont, QStringLiteral(" ")); };
    addGap();
    printer.AddPicture(picture, size, align);
    addGap();
}

void AddTitle(CPrinter& printer, const QString& first, const QString& second, float secondSize) {
    printer.SetPageSetup(Paper);
    printer.BeginTitle();
    printer.SetAlignment(ReportAlign::Centre);
    AddLine(printer, 20, BoldFont, first);
    AddLine(printer, secondSize, BoldFont, second);
    printer.SetFontSize(12);
    printer.NewLine();
    printer.EndTitle();
    printer.SetAlignment(ReportAlign::Left);
}

void AddSignatures(CPrinter& printer, const QString& path, float pathSize) {
    for (const QString& line : SignatureLines()) {
        AddLine(printer, 8, PlainFont, QStringLiteral(" ")); // room for a pen
        printer.SetAlignment(ReportAlign::Left);
        AddLine(printer, 8, PlainFont, line);
    }
    printer.NewLine();
    AddLine(printer, pathSize, ItalicFont, path);
}

void AddFirstPage(const CScanData& scan, CPrinter& printer) {
    printer.SetFontSize(10);
    printer.SetFontStyle(BoldFont | UnderlinedFont);
    printer.AddText(LangText(Text::ScanNameLabel));
    AddLine(printer, 10, PlainFont, QChar(QChar::Nbsp) + scan.Date);
    printer.NewLine();
    WriteReport(scan.Setup(), printer, scan.Channel().MetricUnit);
    WriteSettingsReport(scan.Channel(), printer);
    AddSignatures(printer, scan.FilePath, 7);
    printer.NewPage();
}

/// End view and plan at one scale, so that they are level as on the screen.
void AddPictures(const CScanReportPictures& pictures, CPrinter& printer) {
    constexpr double Gap = 3;
    const double highest = pictures.Camera.empty() ? 120 : 100; // all on one page
    const QSizeF end = pictures.EndView.deviceIndependentSize();
    const QSizeF plan = pictures.Plan.deviceIndependentSize();
    const double scale =
        std::min((TextWidth - 2 * Gap) / (end.width() + plan.width()), highest / plan.height());
    TableShape shape{.ColumnWidths = {plan.width() * scale + Gap},
                     .RowHeights = {plan.height() * scale + 2 * Gap},
                     .Position = ReportAlign::Centre};
    if (!end.isEmpty())
        shape.ColumnWidths.insert(shape.ColumnWidths.begin(), end.width() * scale + Gap);
    printer.BeginTable(shape);
    if (!end.isEmpty()) {
        AddCellPicture(printer, pictures.EndView, end * scale, ReportAlign::Centre);
        printer.SelectCell(0, 1);
    }
    AddCellPicture(printer, pictures.Plan, plan * scale, ReportAlign::Centre);
    printer.EndTable();
}

void AddBlock(CPrinter& printer, const QString& heading, const QStringList& lines) {
    AddLine(printer, 10, BoldFont, heading);
    for (const QString& line : lines)
        AddLine(printer, 9, PlainFont, line);
    AddLine(printer, 5, PlainFont, QStringLiteral(" "));
}

void AddEvaluation(const CScanData& scan, CPrinter& printer) {
    const CScanGate gate = CScanGate::Of(scan.Channel());
    const auto length = [&scan](float value) {
        return CScanLengthText(scan, value * scan.UnitFactor());
    };
    AddBlock(printer, LangText(Text::RegionOfInterest),
             {LangText(Text::AStart) + QStringLiteral("  = ") + length(gate.Start),
              LangText(Text::AWidth) + QStringLiteral(" = ") + length(gate.Width),
              LangText(Text::AThreshold) + QStringLiteral(" = %1").arg(gate.Threshold) +
                  LangText(Text::Percent)});
    AddBlock(printer, LangText(Text::Filtering), {FilterStatus(scan)});
    if (std::abs(scan.GainChange) > 0.1F)
        AddBlock(
            printer, LangText(Text::GainChange),
            {QString::number(double(scan.GainChange), 'f', 1) + u' ' + LangText(Text::Decibel)});
    if (scan.View.Section.Mode != CScanSectionState::Kind::Off)
        AddBlock(printer, LangText(Text::Profile) + u':', {ProfileReadout(scan)});
}

void AddMeasurements(const CScanData& scan, CPrinter& printer) {
    bool first = true;
    for (const CScanMeasure measure :
         {CScanMeasure::Length, CScanMeasure::Width, CScanMeasure::Depth}) {
        const QStringList lines = MeasurementLines(scan, measure);
        if (lines[0].isEmpty())
            continue;
        if (std::exchange(first, false))
            AddLine(printer, 10, BoldFont, LangText(Text::MeasurementItem));
        AddLine(printer, 9, BoldFont, MeasurementName(measure));
        for (const QString& line : lines)
            AddLine(printer, 9, PlainFont, line);
    }
}

void AddAScan(const CScanData& scan, const QImage& picture, CPrinter& printer) {
    if (picture.isNull())
        return;
    AddCellPicture(printer, picture, QSizeF(picture.size()).scaled(50, 50, Qt::KeepAspectRatio),
                   ReportAlign::Left);
    if (const std::optional<CAScan> marked = scan.MarkedAScan()) {
        for (const auto& [name, kind] :
             {std::pair("TOF(A) = ", ReadoutKind::TimeA), {"H(A) = ", ReadoutKind::HeightA}})
            AddLine(printer, 9, PlainFont,
                    QLatin1String(name) +
                        scan.Channel().FormatReadout(*marked, kind).value_or(Readout()).Text);
    } else {
        AddLine(printer, 9, PlainFont, VirtualAScanReadout(scan));
    }
}

} // namespace cscan_report

void WriteCScanReport(const CScanData& scan, const CScanReportPictures& pictures,
                      CScanReportExtent extent, CPrinter& printer) {
    using namespace cscan_report;
    const CCScanLogic& kind =
        CCScanLogic::Of(scan.IsFloorMap() ? CScanKind::FloorMap : CScanKind::XY);
    AddTitle(printer, QStringLiteral("Pelvista - ") + LangText(Text::InspectionReport),
             kind.GetName(), 16);
    if (extent == CScanReportExtent::Full)
        AddFirstPage(scan, printer);
    AddPictures(pictures, printer);
    printer.BeginTable({.ColumnWidths = {58, 48, 54}, .RowHeights = {60}});
    AddEvaluation(scan, printer);
    printer.SelectCell(0, 1);
    AddMeasurements(scan, printer);
    printer.SelectCell(0, 2);
    AddAScan(scan, pictures.AScan, printer);
    printer.EndTable();
    AddCameraPictures(printer, pictures.Camera, ReportAlign::Centre);
}

void WriteAreaReport(const CScanArea& area, CPrinter& printer) {
    using namespace cscan_report;
    QImage analysis = WhiteSheet(AnalysisSize);
    QPainter painter(&analysis);
    DrawAnalysis(painter, area);
    painter.end();

    AddTitle(printer, QStringLiteral("Pelvista"), LangText(Text::AreaAnalysis), 20);
    for (const QImage& picture : {area.scanSnapshot, analysis})
        printer.AddPicture(picture, QSizeF(picture.size()).scaled(150, 110, Qt::KeepAspectRatio),
                           ReportAlign::Centre);
    AddSignatures(printer, area.filePath, 6);
}
