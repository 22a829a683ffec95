#include "views/strips/screen/strip_chart.h"

#include "foundation/round.h"
#include "ui/message_box.h"
#include "ui/zoom.h"

#include <QCoreApplication>
#include <QMouseEvent>

#include <algorithm>

static constexpr int RowGap = 5, StripBorder = 2;

StripChart::StripChart(bool vertical, QWidget* parent)
    : QWidget(parent), m_geometry{.Vertical = vertical},
      m_lengthBar(vertical ? Qt::Vertical : Qt::Horizontal, this),
      m_listBar(vertical ? Qt::Horizontal : Qt::Vertical, this) {
    setFocusPolicy(Qt::ClickFocus);
    connect(&m_picker, &Picker::HintChanged, this, &StripChart::HintChanged);
    connect(&m_lengthBar, &CCScrollBar::Scroll, this, [this](ScrollCode code) {
        const int position = m_lengthBar.PositionFor(code);
        ScrollStripsTo(m_geometry.Flipped ? m_geometry.MaxScroll() - position : position);
    });
    connect(&m_listBar, &CCScrollBar::Scroll, this, [this](ScrollCode code) {
        m_firstRow = m_listBar.PositionFor(code);
        RelayoutStrips();
    });
    RelayoutStrips();
}

StripChart::~StripChart() {
    DestroyStripControls();
}

/// A strip has events while it goes; by then it is none of the chart's any more.
void StripChart::DestroyStripControls() {
    const std::vector<Row> rows = std::exchange(m_rows, {});
}

// --- The strips

void StripChart::SetInspection(StripInspection* inspection) {
    CancelPick();
    DestroyStripControls();
    m_inspection = inspection;
    m_firstRow = m_footer = 0;
    m_pressedSlot.reset();
    if (inspection) {
        for (int i = 0; i < std::ssize(inspection->Strips); ++i) {
            m_rows.push_back({std::make_unique<CCTL_AScanStrip>(*inspection, i, this)});
            StripAt(i).installEventFilter(this);
        }
        Turn(inspection->Vertical.value_or(m_geometry.Vertical));
        if (!m_rows.empty())
            SelectStrip(inspection->ActiveStrip);
    }
    RelayoutStrips();
}

void StripChart::SetSideWidget(int strip, QWidget* widget, int footer) {
    widget->setParent(this);
    m_rows[size_t(strip)].Side.reset(widget);
    m_footer = footer;
    RelayoutStrips();
}

void StripChart::RedrawAllStrips() {
    for (const Row& row : m_rows)
        row.Control->RedrawStrip();
}

void StripChart::UpdateStrips() {
    for (const Row& row : m_rows)
        row.Control->update();
}

void StripChart::SelectStrip(int strip) {
    m_inspection->ActiveStrip = strip;
    for (int i = 0; i < std::ssize(m_rows); ++i)
        StripAt(i).Active = i == strip && m_rows.size() > 1;
    UpdateStrips();
    emit ActiveStripChanged(strip);
}

// --- Layout

void StripChart::Turn(bool vertical) {
    if (std::exchange(m_geometry.Vertical, vertical) == vertical)
        return;
    m_lengthBar.SetDirection(vertical ? Qt::Vertical : Qt::Horizontal);
    m_listBar.SetDirection(vertical ? Qt::Horizontal : Qt::Vertical);
    emit Turned();
}

void StripChart::SetVertical(bool vertical) {
    CancelPick();
    m_inspection->Vertical = vertical;
    m_inspection->FirstSlot = m_firstRow = 0;
    Turn(vertical);
    RelayoutStrips();
}

int StripChart::Footer() const {
    return RoundToInt(m_footer * ZoomOf(*this));
}

/// Along the scan, with the gap behind it.
int StripChart::SideLength(int rowThickness) const {
    if (!m_rows.front().Side)
        return 0;
    if (m_geometry.Vertical)
        return std::min(height() / 5, rowThickness * 2 / 3) + Footer() + RowGap;
    return std::min(width() * 3 / 10, (rowThickness - Footer()) * 3 / 2) + RowGap;
}

void StripChart::RelayoutStrips() {
    const bool vertical = m_geometry.Vertical;
    const std::vector<int> visible =
        m_inspection ? m_inspection->VisibleStrips() : std::vector<int>();
    const int count = int(visible.size()), inSight = std::min(count, RowsInSight());
    m_ruler.setVisible(count > 0);
    m_listBar.setVisible(count > inSight);
    if (count == 0)
        return m_lengthBar.hide();
    m_firstRow = std::clamp(m_firstRow, 0, count - inSight);
    m_listBar.SetScrollInfo({.Max = count - 1, .Page = inSight});
    m_listBar.SetScrollPos(m_firstRow);

    // Everything is placed along the scan and across it.
    const int bar = std::min(m_listBar.sizeHint().width(), m_listBar.sizeHint().height());
    const int length = (vertical ? height() : width()) - (count > inSight ? bar + RowGap : 0);
    const int breadth = vertical ? width() : height();
    const int ruler = RoundToInt(StripRuler::ThicknessFor(vertical) * ZoomOf(*this));
    const int gutter = RoundToInt(Gutter * ZoomOf(*this));
    StripGeometry geometry = m_inspection->Geometry(1);
    const auto pitchWith = [&](int barRoom) {
        return std::max((breadth - ruler - barRoom + RowGap) / inSight, 4 * RowGap + Footer());
    };
    // The same whether there is a bar or not, for that depends on it.
    const int side = SideLength(pitchWith(bar + RowGap) - RowGap);
    geometry.Fit(length - side - gutter - 2 * StripBorder);
    const int pitch = pitchWith(geometry.MaxScroll() > 0 ? bar + RowGap : 0);
    geometry.Vertical = vertical;
    geometry.Zoom = ZoomOf(*this);
    geometry.Flipped = m_inspection->Flip && !vertical;
    geometry.Scroll =
        std::clamp(geometry.ContentOf(m_inspection->FirstSlot), 0, geometry.MaxScroll());
    m_geometry = geometry;

    const auto place = [&](QWidget& widget, int along, int size, int across, int thickness) {
        if (geometry.Flipped && &widget != &m_listBar)
            along = length - along - size;
        widget.setGeometry(vertical ? QRect(across, along, thickness, size)
                                    : QRect(along, across, size, thickness));
    };
    const int start = side + gutter, stripLength = geometry.ViewLength + 2 * StripBorder;
    place(m_ruler, start + StripBorder, geometry.ViewLength, 0, ruler);
    place(m_lengthBar, start, stripLength, ruler + inSight * pitch, bar);
    place(m_listBar, length + RowGap, bar, ruler, inSight * pitch - RowGap);
    m_lengthBar.setVisible(geometry.MaxScroll() > 0);
    for (int i = 0; const auto& [control, sideWidget] : m_rows) {
        const int rank = int(std::ranges::find(visible, i++) - visible.begin()) - m_firstRow;
        const bool shown = rank >= 0 && rank < inSight;
        const int across = ruler + (shown ? rank : 0) * pitch;
        place(*control, start, stripLength, across, pitch - RowGap);
        control->setVisible(shown);
        if (sideWidget) {
            place(*sideWidget, 0, side - RowGap, across, pitch - RowGap);
            sideWidget->setVisible(shown);
        }
    }
    ShowGeometry();
}

void StripChart::resizeEvent(QResizeEvent*) {
    RelayoutStrips();
}

// --- Scrolling

void StripChart::ShowGeometry() {
    const StripGeometry& geometry = m_geometry;
    for (const Row& row : m_rows)
        row.Control->SetGeometry(geometry);
    m_ruler.Show(geometry, m_inspection->Imperial);
    // Last, for a bar paints at once, and with it all that has changed.
    m_lengthBar.SetScrollInfo({.Max = geometry.Extent - 1, .Page = geometry.ViewLength});
    m_lengthBar.SetScrollPos(geometry.Flipped ? geometry.MaxScroll() - geometry.Scroll
                                              : geometry.Scroll);
    emit Arranged();
}

void StripChart::ScrollStripsTo(int pixel) {
    if (m_rows.empty())
        return;
    m_geometry.Scroll = std::clamp(pixel, 0, m_geometry.MaxScroll());
    m_inspection->FirstSlot = m_geometry.VisibleSlots().First;
    ShowGeometry();
}

void StripChart::ScrollToSlot(int slot, int context) {
    const auto [first, end] = m_geometry.VisibleSlots();
    if (slot < first)
        ScrollStripsTo(m_geometry.ContentOf(slot) - context);
    else if (slot >= end)
        ScrollStripsTo(m_geometry.ContentOf(slot + 1) + context - m_geometry.ViewLength);
}

void StripChart::ScrollToStrip(int strip) {
    const std::vector<int> visible = m_inspection->VisibleStrips();
    const int rank = int(std::ranges::find(visible, strip) - visible.begin());
    if (rank < std::ssize(visible) && (rank < m_firstRow || rank >= m_firstRow + RowsInSight())) {
        m_firstRow = rank;
        RelayoutStrips();
    }
}

void StripChart::ShowMarker(std::optional<float> position) {
    if (std::exchange(m_ruler.Marker, position) != position)
        m_ruler.update();
}

void StripChart::wheelEvent(QWheelEvent* event) {
    const QPoint turned = event->angleDelta();
    ScrollStripsTo(m_geometry.Scroll - (turned.y() != 0 ? turned.y() : turned.x()));
    // Another part of the scan lies under the pointer now.
    const QPoint position = event->position().toPoint();
    QWidget* under = Pick() ? this : childAt(position);
    if (under == this || qobject_cast<CCTL_AScanStrip*>(under)) {
        QMouseEvent move(QEvent::MouseMove, under->mapFrom(this, position), event->globalPosition(),
                         Qt::NoButton, event->buttons(), event->modifiers());
        QCoreApplication::sendEvent(under, &move);
    }
}

// --- The mouse without a pick

bool StripChart::eventFilter(QObject* watched, QEvent* event) {
    const auto row = std::ranges::find(m_rows, watched,
                                       [](const Row& r) -> QObject* { return r.Control.get(); });
    if (row == m_rows.end() || Pick()) // the strip leaves its mouse events to the chart
        return false;
    switch (event->type()) {
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease:
        OnStripMouse(int(row - m_rows.begin()), static_cast<const QMouseEvent&>(*event));
        event->accept();
        return true;
    case QEvent::Leave:
        emit Hovered(-1, 0);
        return false;
    default:
        return false;
    }
}

void StripChart::OnStripMouse(int strip, const QMouseEvent& event) {
    const int slot =
        m_geometry.SlotAtView(m_geometry.Along(StripAt(strip).ToClient(event.position())));
    emit Hovered(strip, slot);
    if (event.button() != Qt::LeftButton)
        return;
    if (event.type() != QEvent::MouseButtonRelease) {
        m_pressedSlot = slot;
        if (strip != m_inspection->ActiveStrip)
            SelectStrip(strip);
    } else if (const auto pressed = std::exchange(m_pressedSlot, std::nullopt)) {
        emit Clicked(strip, *pressed, slot);
    }
}

// --- Picks

void StripChart::BeginPick(std::unique_ptr<PointerPick> pick, std::vector<int> strips) {
    CancelPick();
    emit Hovered(-1, 0);
    const int strip = strips.front();
    ScrollToStrip(strip);
    m_pickStrips = std::move(strips);
    m_picker.Begin(std::move(pick), {m_geometry.SlotAtView(m_geometry.ViewLength / 2),
                                     StripAt(strip).GetStripThickness() / 2});
}

void StripChart::ShowNotice(const QString& text) {
    m_picker.Interrupt([&] { ModalMessageBox(this, text); });
}

QPoint StripChart::InPicture(QPoint position) const {
    const CCTL_AScanStrip& strip = StripAt(m_pickStrips.front());
    return strip.ToClient(position - strip.pos());
}

int StripChart::DistanceFromPicture(QPoint position) const {
    int nearest = INT_MAX;
    for (const int strip : m_pickStrips)
        if (const CCTL_AScanStrip& shown = StripAt(strip); shown.isVisible())
            nearest = std::min(nearest, DistanceFrom(shown.geometry(), position));
    return nearest;
}

QPoint StripChart::PlaceUnder(QPoint position) const {
    const QPoint point = InPicture(position);
    return {m_geometry.SlotAtView(m_geometry.Along(point)),
            std::clamp(m_geometry.Across(point), 0,
                       StripAt(m_pickStrips.front()).GetStripThickness() - 1)};
}

QPoint StripChart::PlaceStep(QPoint direction) const {
    const int along = m_geometry.Along(direction);
    return {m_geometry.Flipped ? -along : along, m_geometry.Across(direction)};
}

/// 1 where the pointer is at the far end of the view or beyond it, -1 at its start, else 0.
int StripChart::EndAt(QPoint position) const {
    const int pixel =
        m_geometry.ViewToContent(m_geometry.Along(InPicture(position))) - m_geometry.Scroll;
    return pixel <= 0 ? -1 : pixel >= m_geometry.ViewLength - 1 ? 1 : 0;
}

bool StripChart::HasMoreAt(QPoint position) const {
    const auto [first, end] = m_geometry.VisibleSlots();
    const QRect bounds = Pick()->Bounds();
    const int side = EndAt(position);
    return side < 0
               ? m_geometry.Scroll > 0 && bounds.left() < first
               : side > 0 && m_geometry.Scroll < m_geometry.MaxScroll() && bounds.right() >= end;
}

QPoint StripChart::ScrollTowards(QPoint position) {
    constexpr int Pixels = 50;
    ScrollStripsTo(m_geometry.Scroll + EndAt(position) * Pixels);
    return PlaceUnder(position);
}
