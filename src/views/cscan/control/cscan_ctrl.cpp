#include "views/cscan/control/cscan_ctrl.h"

#include "foundation/text.h"
#include "report/white_sheet.h"
#include "ui/theme.h"
#include "ui/zoom.h"
#include "views/cscan/control/cscan_painter.h"
#include "views/cscan/control/cscan_picks.h"
#include "views/cscan/cscan_file_pixels.h"
#include "views/cscan/cscan_pictures.h"

#include <QMouseEvent>

#include <numeric>

CCTLT_CScan::CCTLT_CScan(QWidget* parent) : QWidget(parent), m_picker(*this, *this) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    setFocusPolicy(Qt::ClickFocus);
    setCursor(Qt::CrossCursor);
    MakeScrollButtons();
}

CCTLT_CScan::~CCTLT_CScan() = default;

void CCTLT_CScan::SetData(CScanData* scan) {
    m_picker.Cancel();
    m_data = scan;
    m_kept.reset();
    m_scroll = {};
    m_proportion = CScanProportion::Off;
    m_shownCell.reset();
    if (scan && scan->View.Mark) { // it is in the middle of what is in sight
        const CScanGeometry g = Geometry();
        ScrollTo(QPoint(g.Length.PixelAt(scan->View.Mark->Length),
                        g.Width.PixelAt(scan->View.Mark->Width)) -
                 QPoint(g.Plan.width(), g.Plan.height()) / 2);
    }
    Refresh();
}

CScanGeometry CCTLT_CScan::Geometry() const {
    CScanGeometry geometry(*m_data, size(), m_proportion, m_scroll, ZoomOf(*this));
    if (MouseMode() == CScanMouseMode::SectionLine) // which is picked on a flat one
        geometry.Curved.reset();
    return geometry;
}

void CCTLT_CScan::Refresh() {
    UpdateScrollButtons();
    update();
    emit Refreshed();
}

void CCTLT_CScan::Suspend() {
    if (m_kept)
        return;
    m_picker.Cancel();
    emit AboutToSuspend();
    m_kept = grab();
}

void CCTLT_CScan::Resume() {
    m_kept.reset();
    if (m_data && m_data->View.Mark) // of the cells that share its pixel, another may show now
        m_data->View.Mark = CScanFilePixels(*m_data).Snap(*m_data->View.Mark);
    Refresh();
    // What is shown of a cell was formed with the settings before.
    if (const auto cell = std::exchange(m_shownCell, {}); cell && m_data && !m_data->View.Mark)
        ShowCell(*cell);
    SelectCellAtMark();
}

// --- Drawing

void CCTLT_CScan::Draw(QPainter& painter, const CScanGeometry& geometry, const QColor& ink,
                       bool withScale) const {
    CScanPainter parts(painter, *m_data, geometry, ink);
    const auto* pick = static_cast<const CScanPick*>(m_picker.Running());
    parts.DrawPictures();
    parts.DrawAxes(pick ? pick->Hint() : Text::NoText);
    if (withScale)
        parts.DrawColourScale();
    parts.DrawCursors();
    if (m_probe)
        parts.DrawProbe(*m_probe);
    if (pick) {
        painter.setClipRect(geometry.Plan);
        pick->Draw(painter, geometry);
    }
}

void CCTLT_CScan::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), ThemeColor(ThemeBackground));
    if (Data())
        Draw(painter, Geometry(), ThemeColor(ThemeScale));
    else if (m_kept)
        painter.drawPixmap(0, 0, *m_kept);
}

QList<QRgb> CCTLT_CScan::ColorTable() const {
    return m_data ? AmplitudeColors(*m_data, false) : QList<QRgb>();
}

QImage CCTLT_CScan::CreateSnapshotBitmap(const CScanGeometry& geometry, bool upperPart) const {
    const int height = upperPart ? geometry.Plan.bottom() + 21 : geometry.Size.height();
    QImage image = WhiteSheet({geometry.Size.width(), height}, geometry.Detail);
    QPainter painter(&image);
    Draw(painter, geometry, Qt::black, !upperPart);
    painter.end();
    return image;
}

void CCTLT_CScan::resizeEvent(QResizeEvent*) {
    m_picker.Cancel(); // its steps are others now
    Refresh();
}

// --- Cells

void CCTLT_CScan::ShowCell(CScanCell cell) {
    if (m_data->IsFloorMap() || std::exchange(m_shownCell, cell) == cell)
        return;
    const auto scan = m_data->AScanAt(cell);
    emit CellShown(scan ? &*scan : nullptr);
}

void CCTLT_CScan::SelectCellAtMark() {
    if (!Data() || !m_data->View.Mark)
        return;
    m_shownCell.reset();
    ShowCell(m_data->Grid().CellAt(*m_data->View.Mark));
}

void CCTLT_CScan::mouseMoveEvent(QMouseEvent* event) {
    if (!Data() || m_data->View.Mark)
        return;
    const CScanGeometry geometry = Geometry();
    if (!geometry.Plan.contains(event->pos()))
        return;
    const QPoint pixel = geometry.PlanPixelAt(event->pos());
    ShowCell(m_data->Volume().StrongestOf(geometry.Length.CellsOf(pixel.x()),
                                          geometry.Width.CellsOf(pixel.y())));
}

void CCTLT_CScan::mousePressEvent(QMouseEvent* event) {
    m_rightPressed = event->button() == Qt::RightButton;
    mouseMoveEvent(event); // a finger comes down without having moved there
}

void CCTLT_CScan::mouseReleaseEvent(QMouseEvent* event) {
    if (!std::exchange(m_rightPressed, false) || event->button() != Qt::RightButton || !Data() ||
        !m_data->View.Mark)
        return;
    m_data->View.Mark.reset();
    Refresh();
    emit ViewChanged();
}

// --- Picks

void CCTLT_CScan::EnterMouseMode(CScanMouseMode mode) {
    m_picker.Cancel();
    auto pick = Data() ? CScanPick::Make(mode, *this) : nullptr;
    if (!pick)
        return;
    m_mode = mode;
    m_shownCell.reset();
    const QPoint first = pick->FirstStep();
    m_picker.Begin(std::move(pick), first);
}

bool CCTLT_CScan::PicksDepth() const {
    return m_mode == CScanMouseMode::Depth || m_mode == CScanMouseMode::DepthSlice;
}

int CCTLT_CScan::DistanceFromPicture(QPoint position) const {
    const CScanGeometry g = Geometry();
    if (PicksDepth())
        return DistanceFrom(g.Section, position);
    // The side view shows lengths, too.
    const int fromPlan = DistanceFrom(g.Plan, position);
    return m_mode == CScanMouseMode::Length && !g.Section.isEmpty()
               ? std::min(fromPlan, DistanceFrom(g.Section, position))
               : fromPlan;
}

/// Of the slices that share a pixel the one whose echo is pointed at, or else is level with it.
static int SliceUnder(const CScanData& data, const CScanGeometry& geometry, QPoint position) {
    const auto [rows, slices] = geometry.SectionCellsAt(position);
    for (const CScanAxis::Range within : {rows, CScanAxis::Range{0, data.Grid().Rows}})
        if (const auto slice =
                DepthProfile(data, DepthProfile::Of::Rows, within).StrongestOf(slices))
            return *slice;
    return std::midpoint(slices.First, slices.End);
}

QPoint CCTLT_CScan::PlaceUnder(QPoint position) const {
    const CScanGeometry g = Geometry();
    const CScanPickSteps steps(g);
    if (m_mode == CScanMouseMode::DepthSlice)
        return {0, steps.Depth.PixelAt(g.Depth.MiddleOfCell(SliceUnder(*m_data, g, position)))};
    if (PicksDepth())
        return steps.StepAtDepth(g.SectionDepthAt(position));
    const auto step = [](int pixel, int shown, int hidden, const CScanAxis& axis) {
        return qRound((std::clamp(pixel, 0, shown) + hidden) * double(axis.Fine().Pixels) /
                      axis.Pixels);
    };
    const int hiddenLeft = g.Flipped ? g.MaxScroll().x() - g.Scroll.x() : g.Scroll.x();
    return {step(position.x() - g.Plan.left(), g.Plan.width(), hiddenLeft, g.Length),
            step(position.y() - g.Plan.top(), g.Plan.height(), g.Scroll.y(), g.Width)};
}
