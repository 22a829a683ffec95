#include "views/cscan/screen/cscan_report.h"

#include "foundation/date_text.h"
#include "foundation/language.h"
#include "foundation/value_texts.h"
#include "report/camera_pictures.h"
#include "report/printer.h"
#include "report/report_writer.h"
#include "report/settings_report.h"
#include "report/white_sheet.h"
#include "setup/cscan/settings_viewer.h"
#include "views/cscan/cscan_logic.h"
#include "views/cscan/cscan_readouts.h"
#include "views/cscan/screen/polygon_picture.h"

#include <QPainter>

namespace {

/// A4, whatever paper the other reports have.
constexpr PageSetup CScanPaper = {.Margins = {25, 20, 25, 20}};
constexpr double CScanTextWidth = 160;

class CScanReportWriter : public ReportWriter {
public:
    explicit CScanReportWriter(CPrinter& printer) : ReportWriter(printer) {
        printer.SetPageSetup(CScanPaper);
    }
    void AddFirstPage(const CScanData& scan);
    void AddPictures(const CScanReportPictures& pictures);
    void AddEvaluation(const CScanData& scan);
    void AddChanges(const QStringList& lines) { AddLines(lines, 9); }
    void AddMeasurements(const CScanData& scan);
    void AddAScan(const CScanData& scan, const QImage& picture);
    /// And the file that the report names.
    void AddSignatures(const QString& path);

private:
    void AddLines(const QStringList& lines, float size, int font = PlainFont);
    void AddGap(float size) { AddLines({QStringLiteral(" ")}, size); }
    void AddCellPicture(const QImage& picture, QSizeF size, ReportAlign align);
    void AddBlock(const QString& heading, const QStringList& lines);
};

void CScanReportWriter::AddLines(const QStringList& lines, float size, int font) {
    SetStyle(ReportAlign::Left, size, font);
    for (const QString& line : lines)
        AddLine(line);
}

/// Clear of the line above it and of the text below.
void CScanReportWriter::AddCellPicture(const QImage& picture, QSizeF size, ReportAlign align) {
    AddGap(3);
    m_printer.AddPicture(picture, size, align);
    AddGap(3);
}

void CScanReportWriter::AddSignatures(const QString& path) {
    for (const QString& line : SignatureLines())
        AddLines({QStringLiteral(" "), line}, 8); // room for a pen
    m_printer.NewLine();
    AddLines({path}, 7, ItalicFont);
}

void CScanReportWriter::AddFirstPage(const CScanData& scan) {
    SetStyle(ReportAlign::Left, 10, BoldFont | UnderlinedFont);
    m_printer.AddText(LangText(Text::ScanNameLabel));
    AddLines({QChar(QChar::Nbsp) + ShownDate(scan.Date), {}}, 10);
    WriteReport(scan.Setup(), m_printer, scan.Channel().MetricUnit);
    WriteSettingsReport(scan.Channel(), m_printer);
    AddSignatures(scan.FilePath);
    m_printer.NewPage();
}

/// End view and plan at one scale, so that they are level as on the screen.
void CScanReportWriter::AddPictures(const CScanReportPictures& pictures) {
    constexpr double Gap = 3;
    const double highest = pictures.Camera.empty() ? 120 : 100; // all on one page
    const QSizeF end = pictures.EndView.deviceIndependentSize();
    const QSizeF plan = pictures.Plan.deviceIndependentSize();
    const double scale = std::min((CScanTextWidth - 2 * Gap) / (end.width() + plan.width()),
                                  highest / plan.height());
    TableShape shape{.ColumnWidths = {plan.width() * scale + Gap},
                     .RowHeights = {plan.height() * scale + 2 * Gap},
                     .Position = ReportAlign::Centre};
    if (!end.isEmpty())
        shape.ColumnWidths.insert(shape.ColumnWidths.begin(), end.width() * scale + Gap);
    m_printer.BeginTable(shape);
    if (!end.isEmpty()) {
        AddCellPicture(pictures.EndView, end * scale, ReportAlign::Centre);
        m_printer.SelectCell(0, 1);
    }
    AddCellPicture(pictures.Plan, plan * scale, ReportAlign::Centre);
    m_printer.EndTable();
    if (!pictures.Part.isEmpty())
        AddLines({pictures.Part, {}}, 9, BoldFont);
}

void CScanReportWriter::AddBlock(const QString& heading, const QStringList& lines) {
    AddLines({heading}, 10, BoldFont);
    AddLines(lines, 9);
    AddGap(5);
}

void CScanReportWriter::AddEvaluation(const CScanData& scan) {
    QStringList gate = GateLines(scan);
    gate.front().replace(u'=', QStringLiteral("\u00A0=")); // two blanks, as all these reports have
    AddBlock(LangText(Text::RegionOfInterest), gate);
    AddBlock(LangText(Text::Filtering), {FilterStatus(scan)});
    if (const QString gain = GainChangeText(scan); !gain.isEmpty())
        AddBlock(LangText(Text::GainChange), {gain});
    if (scan.HasDac())
        AddBlock(LangText(Text::NormalizeToDacMode), {OnOrOff(scan.Normalized)});
    if (scan.View.Section.Mode != CScanSectionState::Kind::Off)
        AddBlock(LangText(Text::Profile) + u':', {ProfileReadout(scan)});
}

void CScanReportWriter::AddMeasurements(const CScanData& scan) {
    bool first = true;
    for (const CScanMeasure measure :
         {CScanMeasure::Length, CScanMeasure::Width, CScanMeasure::Depth}) {
        const QStringList lines = MeasurementLines(scan, measure);
        if (lines[0].isEmpty())
            continue;
        if (std::exchange(first, false))
            AddLines({LangText(Text::MeasurementItem)}, 10, BoldFont);
        AddLines({MeasurementName(measure)}, 9, BoldFont);
        AddLines(lines, 9);
    }
}

void CScanReportWriter::AddAScan(const CScanData& scan, const QImage& picture) {
    if (picture.isNull())
        return;
    AddCellPicture(picture, QSizeF(picture.size()).scaled(50, 50, Qt::KeepAspectRatio),
                   ReportAlign::Left);
    const std::optional<CAScan> marked = scan.MarkedAScan();
    if (!marked)
        return AddLines({VirtualAScanReadout(scan)}, 9);
    for (const auto& [name, kind] :
         {std::pair("TOF(A) = ", ReadoutKind::TimeA), {"H(A) = ", ReadoutKind::HeightA}})
        AddLines({QLatin1String(name) +
                  scan.Channel().FormatReadout(*marked, kind).value_or(Readout()).Text},
                 9);
}

} // namespace

void WriteCScanReport(const CScanData& scan, const CScanReportPictures& pictures,
                      CScanReportExtent extent, CPrinter& printer) {
    const CCScanLogic& kind =
        CCScanLogic::Of(scan.IsFloorMap() ? CScanKind::FloorMap : CScanKind::XY);
    CScanReportWriter report(printer);
    report.AddTitle(Text::InspectionReport, kind.GetName());
    if (extent == CScanReportExtent::Full)
        report.AddFirstPage(scan);
    report.AddPictures(pictures);
    printer.BeginTable({.ColumnWidths = {58, 48, 54}, .RowHeights = {60}});
    report.AddEvaluation(scan);
    printer.SelectCell(0, 1);
    report.AddMeasurements(scan);
    printer.SelectCell(0, 2);
    report.AddAScan(scan, pictures.AScan);
    printer.EndTable();
    AddCameraPictures(printer, pictures.Camera, ReportAlign::Centre);
}

void WriteAreaReport(const CScanArea& area, CPrinter& printer) {
    QImage analysis = WhiteSheet(AnalysisSize);
    QPainter painter(&analysis);
    DrawAnalysis(painter, area);
    painter.end();

    CScanReportWriter report(printer);
    report.AddTitle(QStringLiteral("Pelvista"), LangText(Text::AreaAnalysis));
    report.AddChanges(area.changes);
    for (const QImage& picture : {area.scanSnapshot, analysis})
        printer.AddPicture(picture, QSizeF(picture.size()).scaled(150, 110, Qt::KeepAspectRatio),
                           ReportAlign::Centre);
    report.AddSignatures(area.filePath);
}
