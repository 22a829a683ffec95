#include "views/scan/line_scan_report.h"

#include "ascan/ascan_colors.h"
#include "foundation/date_text.h"
#include "foundation/language.h"
#include "foundation/value_texts.h"
#include "report/camera_pictures.h"
#include "report/printer.h"
#include "report/printer_choice.h"
#include "report/settings_report.h"
#include "report/white_sheet.h"
#include "views/scan/line_scan_view.h"

LineScanReportWriter::LineScanReportWriter(const CCTLT_BaseScan& view, const QString& path,
                                           const ScanReportParts& parts, CPrinter& printer)
    : ReportSections(printer), m_view(view), m_scan(*view.Data()), m_path(path), m_parts(parts) {}

void LineScanReportWriter::Write() {
    m_printer.SetPageSetup(
        {.Letter = ReportPaperLetter(), .Landscape = ReportLandscape(), .Margins = Margins});
    AddTitle(Text::InspectionReport);
    AddParameters();
    AddSignatures();
    AddRecordedSettings();

    m_printer.NewPage();
    if (const int column = m_view.SelectedColumn(); m_view.AScanView() && column >= 0)
        AddAScan(*m_view.AScanView(), m_scan.IndexToPosition(float(column)), m_scan.Imperial);
    PrintCameraImages(m_printer, m_parts.CameraPictures);
    AddPicture();
    if (m_parts.AddImageContent)
        m_parts.AddImageContent(m_printer);
    AddStandardLevel();
    if (m_parts.AddMeasurements)
        m_parts.AddMeasurements(m_printer);
    AddGpsPosition();
    AddSegments();
}

/// The settings are those of the whole scan; segments with others have their own tables.
void LineScanReportWriter::AddParameters() {
    SetStyle(ReportAlign::Left, 10, BoldFont | UnderlinedFont);
    AddLine(LangText(Text::InspectionData));
    m_printer.NewLine();
    m_printer.SetFontStyle(PlainFont);
    AddLine(LangText(Text::ScanNameLabel) + u' ' + ShownDate(m_parts.ScanName));
    for (const QString& line : m_parts.ScanParameters)
        AddLine(line);
    m_printer.NewLine();
    WriteSettingsReport(m_scan.BaseSettings(), m_printer);
}

void ReportSections::AddSignatures(const QString& path) {
    const QStringList lines = SignatureLines();
    m_printer.NewLine();
    m_printer.BeginTable({.ColumnWidths = {85, 85}, .RowHeights = {10, 10}});
    for (int row = 0; row < 2; ++row) {
        for (int column = 0; column < 2; ++column) {
            m_printer.SelectCell(row, column);
            SetStyle(ReportAlign::Left, 8, PlainFont);
            m_printer.AddText(lines[2 * column + row]);
        }
    }
    m_printer.EndTable();
    m_printer.NewLine();
    SetStyle(ReportAlign::Left, 7, ItalicFont);
    AddLine(path);
}

void LineScanReportWriter::AddRecordedSettings() {
    if (m_scan.BaseSettings().HasSameSettings(m_scan.OwnSettings()))
        return;
    m_printer.NewPage();
    SetStyle(ReportAlign::Left, 12, BoldFont | UnderlinedFont);
    AddLine(LangText(Text::RecordedSettings));
    WriteSettingsReport(m_scan.OwnSettings(), m_printer);
}

// --- Pictures

void ReportSections::AddAScan(const CCTL_AScanZ8M1& shown, float position, bool imperial) {
    if (shown.Drawing.Trace.empty())
        return;
    constexpr double Around = 14;
    m_printer.BeginTable({.ColumnWidths = {AScanSize.width() + Around},
                          .RowHeights = {AScanSize.height() + Around},
                          .Position = ReportAlign::Centre});
    SetStyle(ReportAlign::Centre, 10, PlainFont);
    AddLine(QStringLiteral("L = ") + SpacedLength(position, imperial));
    m_printer.AddPicture(DrawForPaper(shown, AScanPixels), AScanSize, ReportAlign::Centre);
    m_printer.EndTable();
    m_printer.NewLine();
}

void LineScanReportWriter::AddPicture() {
    constexpr double Width = 120, Highest = 210, Heading = 4;
    const std::vector<QImage>& strips = m_parts.Strips;
    for (size_t i = 0; i < strips.size(); ++i) {
        const QSizeF size = QSizeF(strips[i].size()).scaled(Width, Highest, Qt::KeepAspectRatio);
        m_printer.BeginTable({.ColumnWidths = {size.width()},
                              .RowHeights = {size.height() + Heading},
                              .Position = ReportAlign::Centre});
        SetStyle(ReportAlign::Centre, 7, BoldFont);
        AddLine(LangText(Text::PieceOfPieces).arg(i + 1).arg(strips.size()));
        m_printer.AddPicture(strips[i], size * 0.95, ReportAlign::Centre);
        m_printer.EndTable();
        m_printer.NewLine();
    }
    m_printer.NewLine();
    SetStyle(ReportAlign::Centre, 8, PlainFont);
    AddLine(m_parts.PictureNote);
}

// --- What was found

void LineScanReportWriter::AddStandardLevel() {
    if (!m_scan.CanUseStandardLevel())
        return;
    m_printer.SetFontStyle(BoldFont);
    m_printer.AddText(LangText(Text::StandardLevelItem));
    m_printer.SetFontStyle(PlainFont);
    AddLine(QStringLiteral(": ") + OnOrOff(m_scan.BaseSettings().HasStandardLevel()));
}

void LineScanReportWriter::AddGpsPosition() {
    const CPulrec& settings = m_scan.BaseSettings();
    if (!settings.Gps)
        return;
    m_printer.NewLine();
    m_printer.BeginTable(
        {.ColumnWidths = {50}, .RowHeights = {20}, .Position = ReportAlign::Centre});
    SetStyle(ReportAlign::Left, 8, BoldFont);
    AddLine(LangText(Text::DecimalDegrees));
    m_printer.SetFontStyle(PlainFont);
    const auto addDegrees = [this](const QString& label, double degrees) {
        AddLine(label + QStringLiteral(": ") + QString::number(degrees, 'f', 6));
    };
    addDegrees(LangText(Text::Latitude), settings.Gps->Latitude);
    addDegrees(LangText(Text::Longitude), settings.Gps->Longitude);
    m_printer.EndTable();
}

void LineScanReportWriter::AddSegments() {
    if (!m_scan.Segments().HasUserSegments())
        return;
    m_printer.NewPage();
    SetStyle(ReportAlign::Centre, 14, BoldFont | UnderlinedFont);
    AddLine(LangText(Text::SegmentSettingsHeading));
    AddSegmentTables(m_scan.Segments(), m_scan.Imperial);
}

void ReportSections::AddSegmentTables(const CSegmentTree& segments, bool imperial) {
    const int perPage = m_printer.GetPageSetup().Landscape ? 1 : 2;
    int count = 0;
    segments.Visit([&](const Segment& segment) {
        if (&segment == segments.Base())
            return;
        if (count != 0 && count % perPage == 0)
            m_printer.NewPage();
        else
            m_printer.NewLine();
        ++count;
        AddSegment(segment, imperial);
    });
}

void ReportSections::AddSegment(const Segment& segment, bool imperial) {
    const auto position = [imperial](Text label, float value) {
        return LangText(label) + QStringLiteral(": ") + QString::number(double(value), 'f', 2) +
               u' ' + LengthUnitText(imperial);
    };
    const QString texts[] = {
        LangText(Text::SegmentHeading) + QStringLiteral(": %1").arg(segment.Id),
        position(Text::DefectStart, segment.Start), position(Text::DefectEnd, segment.End)};
    m_printer.BeginTable({.ColumnWidths = {50, 50, 50}, .RowHeights = {10}});
    for (int i = 0; i < 3; ++i) {
        m_printer.SelectCell(0, i);
        SetStyle(ReportAlign::Left, 10, i == 0 ? BoldFont : PlainFont);
        m_printer.AddText(texts[i]);
    }
    m_printer.EndTable();
    WriteSettingsReport(*segment.Settings, m_printer);
}

QStringList ScanMethodLines(int scanTime, int startDelay, const QString& encoder) {
    const auto seconds = [](int value) {
        return QString::number(value) + u' ' + LangText(Text::Second);
    };
    if (scanTime == 0)
        return {LangText(Text::EncoderLabel) + u' ' + encoder};
    return {LangText(Text::ScanTimeLabel) + u' ' + seconds(scanTime),
            Labelled(Text::StartDelay, seconds(startDelay))};
}

int ReportStripCount(int width) {
    constexpr int Widest = 800;
    int count = 1;
    while (width / count > Widest)
        ++count;
    return count;
}

void WriteLineScanReport(const CCTLT_BaseScan& view, const QString& path,
                         const ScanReportParts& parts, CPrinter& printer) {
    LineScanReportWriter(view, path, parts, printer).Write();
}
