#include "views/scan/scan_report.h"

#include "ascan/ascan_colors.h"
#include "foundation/language.h"
#include "report/printer.h"
#include "report/printer_choice.h"
#include "report/settings_report.h"
#include "views/scan/scan_view.h"

ScanReportWriter::ScanReportWriter(const CCTLT_BaseScan& view, const QString& path,
                                   const ScanReportParts& parts, CPrinter& printer)
    : m_view(view), m_scan(*view.Data()), m_path(path), m_parts(parts), m_printer(printer) {}

void ScanReportWriter::AddLine(const QString& text) {
    m_printer.AddText(text);
    m_printer.NewLine();
}

void ScanReportWriter::SetStyle(ReportAlign alignment, float size, int font) {
    m_printer.SetAlignment(alignment);
    m_printer.SetFontSize(size);
    m_printer.SetFontStyle(font);
}

QString ScanReportWriter::LengthUnit() const {
    return LangText(m_scan.Imperial ? Text::Inch : Text::Millimetre);
}

void ScanReportWriter::Write() {
    m_printer.SetPageSetup(
        {.Letter = ReportPaperLetter(), .Landscape = ReportLandscape(), .Margins = Margins});
    AddTitle(Text::InspectionReport);
    AddParameters();
    AddSignatures();
    AddRecordedSettings();

    m_printer.NewPage();
    AddAScan();
    AddPicture();
    AddStandardLevel();
    if (m_parts.AddMeasurements)
        m_parts.AddMeasurements(m_printer);
    AddGpsPosition();
    AddSegments();
}

void ScanReportWriter::AddTitle(Text title) {
    m_printer.BeginTitle();
    SetStyle(ReportAlign::Centre, 20, BoldFont);
    AddLine(QStringLiteral("Pelvista - ") + LangText(title));
    m_printer.SetFontSize(18);
    AddLine(m_parts.ScanType);
    m_printer.NewLine();
    m_printer.EndTitle();
}

/// The settings are those of the whole scan; segments with others have their own tables.
void ScanReportWriter::AddParameters() {
    SetStyle(ReportAlign::Left, 10, BoldFont | UnderlinedFont);
    AddLine(LangText(Text::InspectionData));
    m_printer.NewLine();
    m_printer.SetFontStyle(PlainFont);
    AddLine(LangText(Text::ScanNameLabel) + u' ' + m_parts.ScanName);
    for (const QString& line : m_parts.ScanParameters)
        AddLine(line);
    m_printer.NewLine();
    WriteSettingsReport(m_scan.BaseSettings(), m_printer);
}

void ScanReportWriter::AddSignatures() {
    const QString lines[2][2] = {
        {LangText(Text::CompanyLine), LangText(Text::InspectorLine)},
        {LangText(Text::TestObjectLine),
         LangText(Text::SignatureLabel) + QStringLiteral(" _____________________")}};
    m_printer.NewLine();
    m_printer.BeginTable({.ColumnWidths = {85, 85}, .RowHeights = {10, 10}});
    for (int row = 0; row < 2; ++row) {
        for (int column = 0; column < 2; ++column) {
            m_printer.SelectCell(row, column);
            SetStyle(ReportAlign::Left, 8, PlainFont);
            m_printer.AddText(lines[row][column]);
        }
    }
    m_printer.EndTable();
    m_printer.NewLine();
    SetStyle(ReportAlign::Left, 7, ItalicFont);
    AddLine(m_path);
}

void ScanReportWriter::AddRecordedSettings() {
    if (m_scan.BaseSettings().HasSameSettings(m_scan.OwnSettings()))
        return;
    m_printer.NewPage();
    SetStyle(ReportAlign::Left, 12, BoldFont | UnderlinedFont);
    AddLine(LangText(Text::RecordedSettings));
    WriteSettingsReport(m_scan.OwnSettings(), m_printer);
}

// --- Pictures

/// What the view shows, in the colours of paper and sharp enough for it.
static QImage DrawForPaper(const CCTL_AScanZ8M1& shown, const QSize& size) {
    constexpr int Sharpness = 3;
    CCTL_AScanZ8M1 view;
    view.StateShown = false;
    view.resize(size);
    view.Drawing = shown.Drawing;
    view.Presenter.FixedScheme = AScanPrintScheme;
    view.Presenter.UpdateColors();
    QImage picture(size * Sharpness, QImage::Format_RGB32);
    picture.setDevicePixelRatio(Sharpness);
    picture.fill(Qt::white);
    view.render(&picture, {}, {}, QWidget::DrawChildren);
    return picture;
}

void ScanReportWriter::AddAScan() {
    const CCTL_AScanZ8M1* shown = m_view.AScanView();
    if (!shown || shown->Drawing.Trace.empty() || m_view.SelectedColumn() < 0)
        return;
    constexpr QSize Pixels(200, 160);
    constexpr double PixelSize = 0.25, Around = 14;
    const QSizeF size = QSizeF(Pixels) * PixelSize;
    const float position = m_scan.IndexToPosition(float(m_view.SelectedColumn()));
    m_printer.BeginTable({.ColumnWidths = {size.width() + Around},
                          .RowHeights = {size.height() + Around},
                          .Position = ReportAlign::Centre});
    SetStyle(ReportAlign::Centre, 10, PlainFont);
    AddLine(QStringLiteral("L = ") +
            QString::number(double(position), 'f', m_scan.Imperial ? 2 : 1) + u' ' + LengthUnit());
    m_printer.AddPicture(DrawForPaper(*shown, Pixels), size, ReportAlign::Centre);
    m_printer.EndTable();
    m_printer.NewLine();
}

void ScanReportWriter::AddPicture() {
    constexpr double Width = 120, Highest = 210, Heading = 4;
    const std::vector<QImage>& strips = m_parts.Strips;
    for (size_t i = 0; i < strips.size(); ++i) {
        const QSizeF size = QSizeF(strips[i].size()).scaled(Width, Highest, Qt::KeepAspectRatio);
        m_printer.BeginTable({.ColumnWidths = {size.width()},
                              .RowHeights = {size.height() + Heading},
                              .Position = ReportAlign::Centre});
        SetStyle(ReportAlign::Centre, 7, BoldFont);
        AddLine(QStringLiteral("%1 Of %2").arg(i + 1).arg(strips.size()));
        m_printer.AddPicture(strips[i], size * 0.95, ReportAlign::Centre);
        m_printer.EndTable();
        m_printer.NewLine();
    }
    m_printer.NewLine();
    SetStyle(ReportAlign::Centre, 8, PlainFont);
    AddLine(m_parts.PictureNote);
}

// --- What was found

void ScanReportWriter::AddStandardLevel() {
    if (!m_scan.CanUseStandardLevel())
        return;
    m_printer.SetFontStyle(BoldFont);
    m_printer.AddText(LangText(Text::StandardLevelItem));
    m_printer.SetFontStyle(PlainFont);
    AddLine(QStringLiteral(": ") +
            LangText(m_scan.BaseSettings().StandardLevelOn ? Text::On : Text::Off));
}

void ScanReportWriter::AddGpsPosition() {
    const CPulrec& settings = m_scan.BaseSettings();
    if (!settings.GpsValid)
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
    addDegrees(LangText(Text::Latitude), settings.Gps.Latitude);
    addDegrees(LangText(Text::Longitude), settings.Gps.Longitude);
    m_printer.EndTable();
}

void ScanReportWriter::AddSegments() {
    if (!m_scan.Segments().HasUserSegments())
        return;
    m_printer.NewPage();
    SetStyle(ReportAlign::Centre, 14, BoldFont | UnderlinedFont);
    AddLine(LangText(Text::SegmentSettingsHeading));
    const int perPage = m_printer.GetPageSetup().Landscape ? 1 : 2;
    int count = 0;
    m_scan.Segments().Visit([&](const Segment& segment) {
        if (&segment == m_scan.Segments().Base())
            return;
        if (count != 0 && count % perPage == 0)
            m_printer.NewPage();
        else
            m_printer.NewLine();
        ++count;
        AddSegment(segment);
    });
}

void ScanReportWriter::AddSegment(const Segment& segment) {
    const auto position = [this](Text label, float value) {
        return LangText(label) + QStringLiteral(": ") + QString::number(double(value), 'f', 2) +
               u' ' + LengthUnit();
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

int ReportStripCount(int width) {
    constexpr int Widest = 800;
    int count = 1;
    while (width / count > Widest)
        ++count;
    return count;
}

void WriteScanReport(const CCTLT_BaseScan& view, const QString& path, const ScanReportParts& parts,
                     CPrinter& printer) {
    ScanReportWriter(view, path, parts, printer).Write();
}
