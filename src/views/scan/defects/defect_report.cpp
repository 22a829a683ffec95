#include "views/scan/defects/defect_report.h"

#include "foundation/value_texts.h"
#include "report/printer.h"
#include "report/printer_choice.h"
#include "report/settings_report.h"
#include "views/scan/line_scan_view.h"
#include "views/scan/search_texts.h"

/// The more columns, the narrower; no table is wider than the text.
static std::vector<double> DefectColumnWidths(size_t count, double textWidth) {
    constexpr double First = 10;
    const double other = count >= 10 ? 19 : count == 9 ? 22 : 30;
    const double scale = std::min(textWidth / (First + other * double(count - 1)), 1.0);
    std::vector<double> widths(count, other * scale);
    widths.front() = First * scale;
    return widths;
}

static void AddDefectTable(const DefectMap& defects, const DefectColumns& columns,
                           CPrinter& printer) {
    constexpr double HeadingHeight = 10, RowHeight = 5;
    std::vector<double> heights(defects.size() + 1, RowHeight);
    heights.front() = HeadingHeight;
    const double textWidth = printer.GetPageSetup().TextArea(false).width();
    const std::vector<double> widths = DefectColumnWidths(columns.size(), textWidth);
    // The narrowest columns have to take a long word and a long position.
    const float fontSize = widths.back() < 25 ? 6 : 8;

    printer.NewLine();
    printer.BeginTable(
        {.ColumnWidths = widths, .RowHeights = heights, .Position = ReportAlign::Centre});
    const auto write = [&](int row, int column, const QString& text) {
        printer.SelectCell(row, column);
        printer.SetAlignment(ReportAlign::Centre);
        printer.SetFontSize(fontSize);
        printer.SetFontStyle(PlainFont);
        printer.AddText(text);
    };
    for (int i = 0; const DefectColumn& column : columns) {
        int row = 0;
        write(row, i, column.Heading());
        for (const auto& [id, defect] : defects)
            write(++row, i, column.ValueWithUnit(defect));
        ++i;
    }
    printer.EndTable();
}

void WriteDefectReport(const CCTLT_BaseScan& view, const QString& name,
                       const ScanReportParts& parts, const DefectColumns& columns,
                       CPrinter& printer) {
    const LineScanData& scan = *view.Data();
    LineScanReportWriter sections(view, name, parts, printer);
    printer.SetPageSetup({.Letter = ReportPaperLetter(), .Margins = LineScanReportWriter::Margins});
    sections.AddTitle(Text::DefectReport);
    printer.SetAlignment(ReportAlign::Left);
    printer.SetFontSize(10);
    WriteSettingsReport(scan.BaseSettings(), printer);
    sections.AddSignatures();
    sections.AddRecordedSettings();

    printer.NewPage();
    sections.AddPicture();
    sections.AddStandardLevel();
    // Another limit finds other defects, or none: the rows mean little without it.
    if (scan.DefectLimit)
        sections.AddLine(Labelled(Text::ThicknessLimit, DetectionLimitText(scan)));
    if (!scan.Defects.empty())
        AddDefectTable(scan.Defects, columns, printer);
    sections.AddSegments();
}
