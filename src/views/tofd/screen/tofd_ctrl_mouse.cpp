#include "foundation/language.h"
#include "foundation/round.h"
#include "foundation/value_texts.h"
#include "ui/meas_dialog.h"
#include "views/scan/line_scan_report.h"
#include "views/tofd/screen/items.h"
#include "views/tofd/screen/readouts.h"
#include "views/tofd/screen/tofd_ctrl.h"
#include "views/tofd/screen/zoom_dialog.h"

#include <QMouseEvent>

// What the mouse does on a TOFD picture while nothing is being picked.

// --- Magnifying

void CTOFDPPCtrl::mousePressEvent(QMouseEvent* event) {
    CCTLT_BaseScan::mousePressEvent(event);
    const QPoint point = ToClient(event->position());
    m_band.reset(); // another button takes it back
    if (m_data && event->buttons() == Qt::LeftButton && PictureRect().contains(point))
        m_band = QLine(point, point);
    update();
}

void CTOFDPPCtrl::mouseMoveEvent(QMouseEvent* event) {
    if (!m_band)
        return;
    const QPoint point = ToClient(event->position());
    const QRect area = PictureRect();
    m_band->setP2({std::clamp(point.x(), area.left(), area.right()),
                   std::clamp(point.y(), area.top(), area.bottom())});
    if (!(event->buttons() & Qt::LeftButton)) // it went up behind a dialog
        m_band.reset();
    update();
}

void CTOFDPPCtrl::mouseReleaseEvent(QMouseEvent* event) {
    constexpr int LeastSide = 10;
    const std::optional<QLine> drag = std::exchange(m_band, {});
    const QRect band = drag ? QRect::span(drag->p1(), drag->p2()) & PictureRect() : QRect();
    update();
    if (band.width() >= LeastSide && band.height() >= LeastSide)
        OpenZoomWindow(band);
    else
        CCTLT_BaseScan::mouseReleaseEvent(event);
}

void CTOFDPPCtrl::OpenZoomWindow(const QRect& band) {
    const auto value = [this](int row) {
        if (m_data->IsLinearized())
            return QString::number(m_data->RowToDepth(row).value_or(0), 'f',
                                   m_data->Imperial ? 3 : 1) +
                   u' ' + LengthUnitText(m_data->Imperial);
        return QString::number(m_data->RowToTime(row), 'f', 1) + LangText(Text::Microsecond);
    };
    const QPoint first = PlaceAt(band.topLeft()), last = PlaceAt(band.bottomRight());
    CTofdZoomDlg({.Picture = grab(band).toImage(),
                  .Left = PositionText(*m_data, first.x()),
                  .Right = PositionText(*m_data, last.x()),
                  .Top = value(first.y()),
                  .Bottom = value(last.y())},
                 this)
        .DoModal();
}

// --- The values of a measurement

void CTOFDPPCtrl::mouseDoubleClickEvent(QMouseEvent* event) {
    if (m_data && event->button() == Qt::LeftButton) {
        const std::vector<QRect> labels = PlaceMeasurementLabels(*m_data, Sight());
        for (size_t i = 0; i < labels.size(); ++i)
            if (labels[i].contains(ToClient(event->position())))
                return ShowMeasurement(i);
    }
    mousePressEvent(event);
}

void CTOFDPPCtrl::ShowMeasurement(size_t index) {
    const MeasurementItem item = m_data->Measurements[index];
    const int firstColumn = FirstColumn();
    m_data->View.CursorColumn = -1;
    m_popupHasAScan = item.IsHeight() && !m_data->IsLinearized();
    Refresh();
    if (m_popupHasAScan) {
        ScrollToColumn(item.Column1); // the picture is narrower now
        const auto shown = [&](double sample) {
            return RoundToInt(sample) - m_data->ShiftAt(item.Column1);
        };
        ShowAScanOf(item.Column1, shown(item.Sample1), shown(item.Sample2));
    }

    CMeasDlg popup(this);
    popup.Lines[0] = LangText(Text::Measurement) + QStringLiteral(" %1").arg(index + 1);
    std::ranges::copy(BuildMeasurementText(*m_data, item), popup.Lines.begin() + 1);
    // In the corner that is farthest from the measurement.
    const QRect area = Sight().Area;
    const QPoint at = Sight().At({item.Column1, m_data->RowOfSample(item.Column1, item.Sample1)});
    const QPoint corner(at.x() < area.center().x() ? area.right() - popup.width() : area.left(),
                        at.y() < area.center().y() ? area.bottom() - popup.height() : area.top());
    popup.Target = {mapToGlobal(corner), popup.size()};
    const int answer = popup.DoModal();

    QImage ascan;
    if (answer == CMeasDlg::Report && m_popupHasAScan && AScanView())
        ascan = DrawForPaper(*AScanView(), {200, 160});
    if (answer == CMeasDlg::DeleteMeasurement)
        m_data->Measurements.erase(m_data->Measurements.begin() + std::ptrdiff_t(index));
    m_popupHasAScan = false;
    m_data->InSight.setX(firstColumn);
    Refresh();
    if (answer == CMeasDlg::Report)
        emit ReportWanted(index, ascan);
}
