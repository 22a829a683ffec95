#include "views/tofd/screen/zoom_dialog.h"

#include "foundation/language.h"
#include "platform/station.h"
#include "report/print_report.h"
#include "report/printer.h"
#include "report/printer_choice.h"
#include "ui/buttons.h"
#include "ui/pictures.h"
#include "ui/zoom.h"
#include "views/scan/line_scan_report.h"
#include "views/tofd/screen/sight.h"

#include <QPainter>
#include <QScreen>

namespace tofd_zoom {
constexpr ControlLayout Controls[] = {
    {.Id = CTofdZoomDlg::PrintButton, .Factory = Make<CSmallButton>},
    {.Id = IDCANCEL, .Factory = Make<CSmallButton>},
};
constexpr DialogLayout Layout = {.Controls = Controls, .CaptionId = Text::ZoomedView};
constexpr int Margin = 20;
constexpr QMargins Around = {Margin, Margin, Margin, 80};
constexpr QMargins DesktopFrame = {8, 40, 8, 8}; ///< not known before the window is shown
constexpr QSize Button(50, 40);
} // namespace tofd_zoom

QSize CTofdZoomDlg::Magnified(QSizeF part, QSize room) {
    const double shorter = std::min(part.width(), part.height());
    const double wanted = shorter < 20 ? 8 : shorter < 50 ? 6 : 4;
    const double fitting = std::min(room.width() / part.width(), room.height() / part.height());
    return (part * std::min(wanted, fitting)).toSize();
}

CTofdZoomDlg::CTofdZoomDlg(Part part, QWidget* parent)
    : CBaseDialog(tofd_zoom::Layout, parent), m_part(std::move(part)) {
    using namespace tofd_zoom;
    const QSize display = screen()->availableSize() / (parent ? ZoomOf(*parent) : 1);
    const QSize room = display.shrunkBy(Around + DesktopFrame);
    m_place = {{Margin, Margin}, Magnified(m_part.Picture.deviceIndependentSize(), room)};
    const int width = std::max(m_place.width(), 2 * Button.width() + Margin) + 2 * Margin;
    m_place.moveLeft((width - m_place.width()) / 2);
    ResizeClient({width, m_place.height() + Around.top() + Around.bottom()});
    SetResizable(false);

    const int top = m_place.bottom() + 1 + Margin;
    PlaceControl(PrintButton, {{Margin, top}, Button});
    PlaceControl(IDCANCEL, {{width - Margin - Button.width(), top}, Button});
    Control<CSmallButton>(PrintButton).SetIcon(PictureIcon(PictureId::Print), 16, 16);
    Control<CSmallButton>(IDCANCEL).SetIcon(PictureIcon(PictureId::Close), 16, 16);
    FindControl(PrintButton)->setAccessibleName(LangText(Text::Print));
    FindControl(IDCANCEL)->setAccessibleName(LangText(Text::Close));
    EnableControl(PrintButton, CurrentStation().LocalPrinters > 0);
}

void CTofdZoomDlg::OnInitDialog() {
    CentreWindow();
    TakeKeys();
}

void CTofdZoomDlg::OnPaint(QPainter& painter) {
    painter.fillRect(ClientRect(), Qt::white);
    DrawPart(painter);
}

void CTofdZoomDlg::DrawPart(QPainter& painter) const {
    painter.fillRect(m_place.adjusted(-1, -1, 1, 1), TofdMarkColor);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(m_place, m_part.Picture);

    painter.setFont(TofdRulerFont());
    painter.setPen(TofdMarkColor);
    // Beside a small picture the two texts of an edge reach beyond its corners.
    const auto overhang = [&painter](const QString& both, int length) {
        return std::max(painter.fontMetrics().horizontalAdvance(both + "  ") - length + 1, 0) / 2;
    };
    const int across = overhang(m_part.Left + m_part.Right, m_place.width());
    const QRect above(m_place.left() - across, 4, m_place.width() + 2 * across, 14);
    painter.drawText(above, Qt::AlignLeft | Qt::AlignVCenter, m_part.Left);
    painter.drawText(above, Qt::AlignRight | Qt::AlignVCenter, m_part.Right);
    const int down = 2 * overhang(m_part.Top + m_part.Bottom, m_place.height());
    DrawSideTexts(painter, {m_place.left() - 16, m_place.top(), 14, m_place.height() + down},
                  m_part.Top, m_part.Bottom);
}

void CTofdZoomDlg::OnCommand(int id) {
    if (id == PrintButton)
        PrintOnChosenPrinter(this, [this](CPrinter& printer) { WriteReport(printer); });
    else
        CBaseDialog::OnCommand(id);
}

void CTofdZoomDlg::WriteReport(CPrinter& printer) const {
    constexpr double LongerSide = 150;
    QImage picture = BlankReportPicture({ClientRect().width(), FindControl(PrintButton)->y()});
    {
        QPainter painter(&picture);
        DrawPart(painter);
    }
    printer.SetPageSetup({.Letter = ReportPaperLetter(), .Margins = ReportSections::Margins});
    printer.BeginTitle();
    printer.SetAlignment(ReportAlign::Centre);
    printer.SetFontSize(20);
    printer.SetFontStyle(BoldFont);
    printer.AddText(LangText(Text::ZoomedView));
    printer.NewLine();
    printer.EndTitle();
    printer.NewLine();
    printer.AddPicture(picture,
                       QSizeF(picture.size()).scaled(LongerSide, LongerSide, Qt::KeepAspectRatio),
                       ReportAlign::Centre);
    printer.NewLine();
}
