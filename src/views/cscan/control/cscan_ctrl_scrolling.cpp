#include "ui/buttons.h"
#include "views/cscan/control/cscan_ctrl.h"
#include "views/cscan/control/cscan_picks.h"

#include <QWheelEvent>

namespace {

constexpr int LineScroll = 30, PageScroll = 100; ///< pixels

struct ScrollButton {
    Qt::ArrowType Arrow;
    QPoint Direction;
    bool OfSection = false;
};
constexpr ScrollButton ScrollButtons[] = {
    {Qt::LeftArrow, {-1, 0}}, {Qt::RightArrow, {1, 0}},       {Qt::UpArrow, {0, -1}},
    {Qt::DownArrow, {0, 1}},  {Qt::LeftArrow, {-1, 0}, true}, {Qt::RightArrow, {1, 0}, true}};

QRect PlaceOf(const ScrollButton& button, const CScanGeometry& g) {
    const int size = g.Grown(22), right = g.Plan.right() + 4;
    if (button.Direction.y())
        return {right, button.Direction.y() < 0 ? g.Plan.top() : g.Plan.bottom() - size + 1, size,
                size};
    const int top = (button.OfSection ? g.Section : g.Plan).bottom() + 3;
    const int left = button.Direction.x() < 0 ? g.Plan.left() - 1 : g.Plan.right() + 2 - 2 * size;
    return {left, top, 2 * size, g.Grown(button.OfSection ? 16 : 13)};
}

/// As the scroll offsets count.
QPoint Unflipped(QPoint direction, const CScanGeometry& g) {
    return {g.Flipped ? -direction.x() : direction.x(), direction.y()};
}

bool CanScroll(QPoint direction, const CScanGeometry& g) {
    return QRect(QPoint(), g.MaxScroll()).contains(g.Scroll + Unflipped(direction, g));
}

} // namespace

void CCTLT_CScan::MakeScrollButtons() {
    for (const ScrollButton& kind : ScrollButtons) {
        auto* button = new CScrollButton(kind.Arrow, this);
        button->setCursor(Qt::ArrowCursor);
        button->hide();
        connect(button, &CScrollButton::Scroll, this, [this, &kind](ScrollCode code) {
            const bool page = code == ScrollCode::PageBack || code == ScrollCode::PageForward;
            ScrollBy(kind.Direction * (page ? PageScroll : LineScroll));
        });
        m_scrollButtons.push_back(button);
    }
}

void CCTLT_CScan::UpdateScrollButtons() {
    if (m_kept)
        return;
    const auto geometry = m_data ? std::optional(Geometry()) : std::nullopt;
    for (size_t i = 0; i < m_scrollButtons.size(); ++i) {
        const ScrollButton& kind = ScrollButtons[i];
        const bool needed = m_offersScrolling && geometry && !geometry->MaxScroll().isNull() &&
                            !(kind.OfSection && geometry->Section.isEmpty());
        if (needed) {
            m_scrollButtons[i]->setGeometry(PlaceOf(kind, *geometry));
            m_scrollButtons[i]->setEnabled(CanScroll(kind.Direction, *geometry));
        }
        m_scrollButtons[i]->setVisible(needed);
    }
}

void CCTLT_CScan::OfferScrolling(bool on) {
    if (std::exchange(m_offersScrolling, on) != on)
        UpdateScrollButtons();
}

void CCTLT_CScan::SetProjectionMode(CScanProportion proportion) {
    m_picker.Cancel();
    m_proportion = proportion;
    Refresh();
}

void CCTLT_CScan::ScrollTo(QPoint scroll) {
    if (!Data())
        return;
    m_scroll = scroll;
    m_scroll = Geometry().Scroll;
    Refresh();
}

void CCTLT_CScan::ScrollBy(QPoint pixels) {
    if (!Data())
        return;
    const CScanGeometry geometry = Geometry();
    ScrollTo(geometry.Scroll + Unflipped(pixels, geometry));
}

void CCTLT_CScan::wheelEvent(QWheelEvent* event) {
    constexpr int Notch = 120;
    const QPoint turn = event->angleDelta();
    const bool sideways =
        event->modifiers().testFlag(Qt::ShiftModifier) || (Data() && !Geometry().MaxScroll().y());
    ScrollBy((sideways && !turn.x() ? turn.transposed() : turn) * -LineScroll / Notch);
}

// --- While a pick runs

void CCTLT_CScan::BringIntoSight(QPoint place) {
    if (PicksDepth())
        return;
    const CScanGeometry g = Geometry();
    const QPointF position = g.PositionOf(CScanPickSteps(g).PlaceOf(place, 0.5));
    const auto beyond = [](double at, int first, int last) {
        const int pixel = int(std::floor(at));
        return pixel - std::clamp(pixel, first, last);
    };
    ScrollBy({beyond(position.x(), g.Plan.left(), g.Plan.right()),
              beyond(position.y(), g.Plan.top(), g.Plan.bottom())});
}

QPoint CCTLT_CScan::EdgeDirection(QPoint position) const {
    constexpr int Edge = 5;
    const CScanGeometry g = Geometry();
    const QRect inner = g.Plan.adjusted(Edge, Edge, -Edge, -Edge);
    QPoint across((position.x() > inner.right()) - (position.x() < inner.left()), 0);
    QPoint down(0, (position.y() > inner.bottom()) - (position.y() < inner.top()));
    // Lengths are also picked on the side view, far below the plan's edge.
    if (m_mode == CScanMouseMode::Length && position.y() > g.Scale.top())
        down = {};
    return (CanScroll(across, g) ? across : QPoint()) + (CanScroll(down, g) ? down : QPoint());
}

bool CCTLT_CScan::HasMoreAt(QPoint position) const {
    return !EdgeDirection(position).isNull();
}

QPoint CCTLT_CScan::ScrollTowards(QPoint position) {
    constexpr int EdgeScroll = 10;
    ScrollBy(EdgeDirection(position) * EdgeScroll);
    return PlaceUnder(position);
}
