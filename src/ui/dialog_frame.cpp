#include "ui/dialog_frame.h"

#include "foundation/path_functions.h"
#include "foundation/round.h"
#include "ui/base_dialog.h"
#include "ui/fitting_text.h"
#include "ui/screen.h"
#include "ui/theme.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QWindow>

DialogFrame::DialogFrame(QWidget* window, bool closeButton, bool sizeButtons)
    : QWidget(window), m_window(window) {
    setMouseTracking(true);
    if (closeButton)
        m_buttons << Part::Close;
    if (sizeButtons)
        m_buttons << Part::Maximise << Part::Minimise;
    connect(window, &QWidget::windowTitleChanged, this, &DialogFrame::TellTitle);
}

/// A task bar shows only the beginning of a title, and some leave out all behind the last dash. For
/// a file its name has to be left: "/scans/wall 3.lbsi" is told as "wall 3.lbsi — /scans/".
void DialogFrame::TellTitle() {
    update();
    const auto* screen = dynamic_cast<const IScreen*>(m_window);
    const QString title = m_window->windowTitle();
    const qsizetype name = screen ? title.indexOf(GetFileNameFromPath(screen->FilePath())) : 0;
    if (name > 0 && m_window->windowHandle())
        m_window->windowHandle()->setTitle(title.mid(name) + QStringLiteral(" — ") +
                                           title.left(name).trimmed());
}

void DialogFrame::SetZoom(double zoom) {
    if (std::exchange(m_zoom, zoom) != zoom)
        update();
}

QMargins DialogFrame::GrownMargins() const {
    const int border = RoundToInt(Border * m_zoom);
    return {border, RoundToInt(Top * m_zoom), border, border};
}

QRect DialogFrame::CaptionRect() const {
    const QMargins margins = GrownMargins();
    return {margins.left(), margins.bottom(), width() - 2 * margins.left(),
            margins.top() - margins.bottom()};
}

QRect DialogFrame::ButtonRect(Part button) const {
    const int place = int(m_buttons.indexOf(button)) + 1, buttonWidth = RoundToInt(24 * m_zoom);
    const QRect caption = CaptionRect();
    return {caption.right() + 1 - place * buttonWidth, caption.top(), buttonWidth,
            caption.height()};
}

bool DialogFrame::IsFixed() const {
    const auto* dialog = qobject_cast<const CBaseDialog*>(m_window);
    return (dialog && !dialog->IsResizable()) || m_window->isMaximized();
}

DialogFrame::Part DialogFrame::PartAt(const QPoint& point) const {
    for (const Part button : m_buttons)
        if (ButtonRect(button).contains(point))
            return button;
    return CaptionRect().contains(point) ? Part::Caption : Part::Edge;
}

Qt::Edges DialogFrame::EdgesAt(const QPoint& point) const {
    const int border = GrownMargins().left();
    const int corner = 3 * border; // corners reach a little along the sides
    const bool side = point.x() < border || point.x() >= width() - border;
    const bool end = point.y() < border || point.y() >= height() - border;
    Qt::Edges edges;
    if (point.x() < (end ? corner : border))
        edges |= Qt::LeftEdge;
    else if (point.x() >= width() - (end ? corner : border))
        edges |= Qt::RightEdge;
    if (point.y() < (side ? corner : border))
        edges |= Qt::TopEdge;
    else if (point.y() >= height() - (side ? corner : border))
        edges |= Qt::BottomEdge;
    return edges;
}

static Qt::CursorShape CursorFor(Qt::Edges edges) {
    if (edges == (Qt::LeftEdge | Qt::TopEdge) || edges == (Qt::RightEdge | Qt::BottomEdge))
        return Qt::SizeFDiagCursor;
    if (edges == (Qt::RightEdge | Qt::TopEdge) || edges == (Qt::LeftEdge | Qt::BottomEdge))
        return Qt::SizeBDiagCursor;
    if (edges & (Qt::LeftEdge | Qt::RightEdge))
        return Qt::SizeHorCursor;
    return edges ? Qt::SizeVerCursor : Qt::ArrowCursor;
}

void DialogFrame::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    for (int ring = 0; ring < 3; ++ring) {
        const int inset = RoundToInt(2 * ring * m_zoom);
        painter.fillRect(rect().adjusted(inset, inset, -inset, -inset),
                         ThemeColor(ThemeFrameOuter - ring));
    }

    const bool active = m_window->isActiveWindow();
    const QRect caption = CaptionRect();
    painter.fillRect(caption,
                     ThemeGradient(active ? ThemeCaption : ThemeCaptionInactive, 2,
                                   caption.topLeft(), QPointF(caption.left(), caption.bottom())));
    const QColor color = ThemeColor(active ? ThemeCaptionText : ThemeCaptionTextInactive);
    for (const Part button : m_buttons)
        DrawButton(painter, button, color);

    const int right = m_buttons.isEmpty() ? caption.right() : ButtonRect(m_buttons.last()).left();
    const QRect title(QPoint(caption.left() + 4, caption.top()),
                      QPoint(right - 4, caption.bottom()));
    painter.setPen(color);
    painter.setFont(UiPixelFont(RoundToInt(14 * m_zoom)));
    painter.drawText(title, Qt::TextSingleLine | Qt::AlignLeft | Qt::AlignVCenter,
                     FittingPath(painter.fontMetrics(), m_window->windowTitle(), title.width()));
}

void DialogFrame::DrawButton(QPainter& painter, Part button, const QColor& color) const {
    const QRect place = ButtonRect(button);
    if (m_hot == button)
        painter.fillRect(place, ThemeColor(m_pressed == button ? ThemeFrameOuter : ThemeFrame));
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(
        QPen(m_hot == button && m_pressed == button ? ThemeColor(ThemeFrameMiddle) : color, 1.6,
             Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.translate(QRectF(place).center());
    painter.scale(m_zoom, m_zoom);
    if (button == Part::Close) {
        painter.drawLine(QPointF(-4, -4), QPointF(4, 4));
        painter.drawLine(QPointF(-4, 4), QPointF(4, -4));
    } else if (button == Part::Minimise) {
        painter.drawLine(QPointF(-4, 3.5), QPointF(4, 3.5));
    } else if (m_window->isMaximized()) {
        painter.drawRect(QRectF(-4, -2, 6, 6));
        painter.drawPolyline(QPolygonF({{-1.5, -4.5}, {4.5, -4.5}, {4.5, 1.5}}));
    } else {
        painter.drawRect(QRectF(-4, -4, 8, 8));
    }
    painter.restore();
}

bool DialogFrame::event(QEvent* event) {
    if (event->type() == QEvent::WindowActivate || event->type() == QEvent::WindowDeactivate)
        update();
    else if (event->type() == QEvent::Show) // before that the desktop knows no window
        TellTitle();
    return QWidget::event(event);
}

void DialogFrame::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return;
    m_pressed = PartAt(event->position().toPoint());
    update(CaptionRect());
    if ((m_pressed != Part::Caption && m_pressed != Part::Edge) || IsFixed())
        return;
    m_dragStart = event->globalPosition().toPoint();
    m_dragEdges = {};
    if (m_pressed == Part::Edge) {
        m_dragEdges = EdgesAt(event->position().toPoint());
        StartDrag();
    }
}

void DialogFrame::StartDrag() {
    QWindow* window = m_window->windowHandle();
    const bool byDesktop =
        m_dragEdges ? window->startSystemResize(m_dragEdges) : window->startSystemMove();
    if (!byDesktop)
        m_dragGeometry = m_window->geometry();
    else
        m_pressed = Part::None; // the desktop keeps the release
}

void DialogFrame::mouseMoveEvent(QMouseEvent* event) {
    const QPoint point = event->position().toPoint();
    // A click on the caption moves nothing: it may be the first of a double click.
    const QPoint moved = event->globalPosition().toPoint() - m_dragStart;
    if (event->buttons() && m_pressed == Part::Caption && m_dragGeometry.isNull() && !IsFixed() &&
        moved.manhattanLength() >= QApplication::startDragDistance())
        StartDrag();
    if (!m_dragGeometry.isNull())
        return DragWindow(event->globalPosition().toPoint());
    const Part part = PartAt(point);
    setCursor(part == Part::Edge && !IsFixed() ? CursorFor(EdgesAt(point)) : Qt::ArrowCursor);
    if (std::exchange(m_hot, part) != part)
        update(CaptionRect());
}

void DialogFrame::DragWindow(const QPoint& pointer) {
    const QPoint by = pointer - m_dragStart;
    QRect geometry = m_dragGeometry;
    if (!m_dragEdges) {
        m_window->move(geometry.topLeft() + by);
        return;
    }
    // The edge that isn't dragged stays where it is, also where a limit stops the other.
    const QSize change(m_dragEdges & Qt::LeftEdge    ? -by.x()
                       : m_dragEdges & Qt::RightEdge ? by.x()
                                                     : 0,
                       m_dragEdges & Qt::TopEdge      ? -by.y()
                       : m_dragEdges & Qt::BottomEdge ? by.y()
                                                      : 0);
    const QSize size = (geometry.size() + change)
                           .expandedTo(m_window->minimumSize())
                           .boundedTo(m_window->maximumSize());
    if (m_dragEdges & Qt::LeftEdge)
        geometry.setLeft(geometry.right() + 1 - size.width());
    if (m_dragEdges & Qt::TopEdge)
        geometry.setTop(geometry.bottom() + 1 - size.height());
    geometry.setSize(size);
    m_window->setGeometry(geometry);
}

void DialogFrame::mouseReleaseEvent(QMouseEvent* event) {
    m_dragGeometry = {};
    const Part pressed = std::exchange(m_pressed, Part::None);
    update(CaptionRect());
    if (pressed != PartAt(event->position().toPoint()))
        return;
    if (pressed == Part::Close)
        m_window->close();
    else if (pressed == Part::Minimise)
        m_window->showMinimized();
    else if (pressed == Part::Maximise)
        ToggleMaximised();
}

void DialogFrame::mouseDoubleClickEvent(QMouseEvent* event) {
    if (PartAt(event->position().toPoint()) == Part::Caption && m_buttons.contains(Part::Maximise))
        ToggleMaximised();
    else
        mousePressEvent(event);
}

void DialogFrame::ToggleMaximised() {
    if (m_window->isMaximized())
        m_window->showNormal();
    else
        m_window->showMaximized();
}

void DialogFrame::leaveEvent(QEvent* event) {
    m_hot = Part::None;
    update(CaptionRect());
    QWidget::leaveEvent(event);
}
