#include "views/strips/output/strip_sections.h"

#include "ascan/ctl_ascan_z8m1.h"
#include "foundation/date_text.h"
#include "foundation/language.h"
#include "foundation/round.h"
#include "report/printer.h"
#include "report/printer_choice.h"
#include "report/settings_report.h"
#include "ui/display_services.h"

StripReportSections::StripReportSections(const StripInspection& inspection, CPrinter& printer)
    : ReportSections(printer), m_inspection(inspection) {
    printer.SetPageSetup({.Letter = ReportPaperLetter(), .Landscape = false, .Margins = Margins});
}

QString StripReportSections::Length(double length) const {
    return FormatLengthWithUnit(length, m_inspection.Imperial);
}

void StripReportSections::AddRecording() {
    SetStyle(ReportAlign::Left, 10, PlainFont);
    if (!m_inspection.InspectionDate.isEmpty())
        AddLine(Labelled(Text::Date, ShownDate(m_inspection.InspectionDate)));
    AddLine(Labelled(Text::ScanLength, Length(m_inspection.ScanLength.GetValue())));
    const bool byTime = m_inspection.TimeBased;
    const int scanTime = byTime ? RoundToInt(m_inspection.ScanTime.GetValue()) : 0;
    if (byTime ? scanTime == 0 : m_inspection.EncoderName.isEmpty())
        return;
    for (const QString& line : ScanMethodLines(
             scanTime, RoundToInt(m_inspection.TimeOut.GetValue()), m_inspection.EncoderName))
        AddLine(line);
}

void StripReportSections::AddHeading(const QString& text, float size) {
    SetStyle(ReportAlign::Left, size, BoldFont | UnderlinedFont);
    AddLine(text);
    SetStyle(ReportAlign::Left, 10, PlainFont);
}

void StripReportSections::AddSettings(const Strip& strip) {
    AddHeading(LangText(Text::CurrentPulrec));
    WriteSettingsReport(strip.Settings(), m_printer);
    m_printer.NewLine();
    const CPulrec* recorded = m_inspection.AsLoadedSettings(strip);
    if (!recorded || strip.Settings().HasSameSettings(*recorded))
        return;
    AddHeading(LangText(Text::OriginalPulrec));
    WriteSettingsReport(*recorded, m_printer);
    m_printer.NewLine();
}

void StripReportSections::AddShownAScan(const Strip& strip, const ShownAScan& shown) {
    if (shown.View && shown.Column >= 0)
        AddAScan(*shown.View, strip.PositionOf(shown.Column), m_inspection.Imperial);
}

StripImageLayout StripReportSections::LayoutOnPaper(bool vertical) const {
    StripGeometry geometry = m_inspection.Geometry(vertical ? 1000 : 800);
    geometry.Vertical = vertical;
    geometry.Flipped = m_inspection.Flip && !vertical;
    return {geometry, 190};
}

std::vector<QImage> StripReportSections::RenderPieces(int strip,
                                                      const StripImageLayout& layout) const {
    const auto inParts = [](int whole, int part) { return (whole + part - 1) / part; };
    // A last single pixel, which is the end of the scan, makes no further piece.
    const int extent = layout.Geometry.Extent;
    const int length = inParts(extent, inParts(extent - 1, layout.Geometry.ViewLength));
    std::vector<QImage> pieces;
    for (int from = 0; from < extent; from += length)
        pieces.push_back(
            RenderStripRange(m_inspection, {strip}, layout, from, std::min(from + length, extent)));
    return pieces;
}

void StripReportSections::AddPieces(const std::vector<QImage>& pieces, bool vertical,
                                    const QImage& legend) {
    constexpr double PageWidth = 170, Around = 6;
    const QSizeF first = pieces.front().size();
    const size_t inRow = vertical ? 3 : 1;
    const QSizeF largest(PageWidth / double(inRow) - Around, vertical ? 208 : 80);
    const double scale = first.scaled(largest, Qt::KeepAspectRatio).width() / first.width();
    const QSizeF legendSize =
        QSizeF(legend.size())
            .scaled(vertical ? PageWidth : first.width() * scale, 40, Qt::KeepAspectRatio);
    for (size_t i = 0; i < pieces.size(); ++i) {
        // In the last piece's cell, the legend cannot come to a page of its own.
        const bool withLegend = !legend.isNull() && !vertical && i + 1 == pieces.size();
        const double below = withLegend ? legendSize.height() : 0;
        if (i % inRow == 0)
            m_printer.BeginTable({.ColumnWidths = std::vector(std::min(inRow, pieces.size() - i),
                                                              first.width() * scale + Around),
                                  .RowHeights = {first.height() * scale + Around + below},
                                  .Position = ReportAlign::Centre});
        m_printer.SelectCell(0, int(i % inRow));
        SetStyle(ReportAlign::Centre, 7, BoldFont);
        AddLine(LangText(Text::PieceOfPieces).arg(i + 1).arg(pieces.size()));
        m_printer.AddPicture(pieces[i], QSizeF(pieces[i].size()) * scale, ReportAlign::Centre);
        if (withLegend) {
            m_printer.NewLine();
            m_printer.AddPicture(legend, legendSize, ReportAlign::Centre);
        }
        if ((i + 1) % inRow == 0 || i + 1 == pieces.size()) {
            m_printer.EndTable();
            m_printer.NewLine();
        }
    }
    if (vertical && !legend.isNull()) {
        m_printer.AddPicture(legend, legendSize, ReportAlign::Centre);
        m_printer.NewLine();
    }
}

void StripReportSections::AddMeasurement(const Strip& strip) {
    if (!strip.Measurement)
        return;
    const auto [start, end] = *strip.Measurement;
    m_printer.BeginTable({.ColumnWidths = {40, 40, 40}, .RowHeights = {14}});
    for (int column = 0;
         const QString& text :
         {QStringLiteral("X1 = ") + Length(start), QStringLiteral("X2 = ") + Length(end),
          QStringLiteral("ΔX = ") + Length(std::abs(end - start))}) {
        m_printer.SelectCell(0, column);
        // Inside the table, the heading cannot stay behind on the page before.
        SetStyle(ReportAlign::Left, 12, column == 0 ? BoldFont | UnderlinedFont : PlainFont);
        AddLine(column++ == 0 ? LangText(Text::Measurements) : QStringLiteral(" "));
        SetStyle(ReportAlign::Left, 10, PlainFont);
        m_printer.AddText(text);
    }
    m_printer.EndTable();
    m_printer.NewLine();
}
