#include "report/report_writer.h"

#include "ascan/ascan_colors.h"
#include "ascan/ctl_ascan_z8m1.h"
#include "foundation/value_texts.h"
#include "report/printer.h"
#include "report/white_sheet.h"

QImage DrawForPaper(const CCTL_AScanZ8M1& shown, const QSize& size) {
    CCTL_AScanZ8M1 view;
    view.StateShown = false;
    view.resize(size);
    if (shown.Drawing.DisplayMode == DisplayMode::Spectrum) { // its markers stand at frequencies
        view.AttachPulrec(shown.Channel());
        view.FftMarkers = shown.FftMarkers;
    }
    view.Drawing = shown.Drawing;
    view.Presenter.FixedScheme = AScanPrintScheme;
    view.Presenter.UpdateColors();
    QImage picture = WhiteSheet(size);
    view.render(&picture, {}, {}, QWidget::DrawChildren);
    return picture;
}

QString SpacedLength(double length, bool imperial) {
    return QString::number(length, 'f', imperial ? 2 : 1) + u' ' + LengthUnitText(imperial);
}

QString Labelled(Text label, const QString& value) {
    return LangText(label) + QStringLiteral(": ") + value;
}

QStringList SignatureLines() {
    return {LangText(Text::CompanyLine), LangText(Text::TestObjectLine),
            LangText(Text::InspectorLine),
            LangText(Text::SignatureLabel) + QStringLiteral(" _____________________")};
}

void ReportWriter::AddLine(const QString& text) {
    m_printer.AddText(text);
    m_printer.NewLine();
}

void ReportWriter::SetStyle(ReportAlign alignment, float size, int font) {
    m_printer.SetAlignment(alignment);
    m_printer.SetFontSize(size);
    m_printer.SetFontStyle(font);
}

void ReportWriter::AddTitle(Text title, const QString& scanType) {
    AddTitle(QStringLiteral("Pelvista - ") + LangText(title), scanType);
}

void ReportWriter::AddTitle(const QString& first, const QString& second) {
    m_printer.BeginTitle();
    SetStyle(ReportAlign::Centre, 20, BoldFont);
    AddLine(first);
    m_printer.SetFontSize(18);
    AddLine(second);
    m_printer.NewLine();
    m_printer.EndTitle();
}

void ReportWriter::AddCells(const QStringList& cells, double rowHeight, ReportAlign position) {
    m_printer.BeginTable({.ColumnWidths = {50, 50},
                          .RowHeights = std::vector(size_t(cells.size() + 1) / 2, rowHeight),
                          .Position = position});
    for (int i = 0; i < cells.size(); ++i) {
        m_printer.SelectCell(i / 2, i % 2);
        SetStyle(ReportAlign::Left, 10, PlainFont);
        m_printer.AddText(cells[i]);
    }
    m_printer.EndTable();
    m_printer.NewLine();
}
