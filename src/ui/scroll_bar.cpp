#include "ui/scroll_bar.h"

#include "foundation/round.h"
#include "ui/zoom.h"

#include <QMouseEvent>
#include <QPainter>

static constexpr int ArrowLength = 17, ArrowWidth = 9, SmallestThumb = 8; // as designed
static constexpr int DelayMs = 350;
static constexpr int ScrollRepeatMs = 50;

CCScrollBar::CCScrollBar(Qt::Orientation direction, QWidget* parent)
    : CCtlT_Base(parent), m_direction(direction) {
    m_timer.setTimerType(Qt::PreciseTimer);
    m_timer.callOnTimeout(this, &CCScrollBar::Repeat);
    resize(sizeHint());
}

QSize CCScrollBar::sizeHint() const {
    return IsVertical() ? QSize(24, 150) : QSize(150, 24);
}

void CCScrollBar::SetScrollInfo(const Range& range) {
    if (range.Max < range.Min || range == m_range)
        return;
    m_range = range;
    SetScrollPos(m_pos);
}

int CCScrollBar::SetScrollPos(int position) {
    const int before = std::exchange(m_pos, std::clamp(position, m_range.Min, LastPos()));
    Redraw();
    return before;
}

int CCScrollBar::PositionFor(ScrollCode code) const {
    const auto step = [this](int by) { return std::clamp(m_pos + by, m_range.Min, LastPos()); };
    switch (code) {
    case ScrollCode::LineBack:
        return step(-1);
    case ScrollCode::LineForward:
        return step(1);
    case ScrollCode::PageBack:
        return step(-Page());
    case ScrollCode::PageForward:
        return step(Page());
    case ScrollCode::Track:
        return m_trackPos;
    case ScrollCode::End:
        break;
    }
    return m_pos;
}

// --- Where things are

CCScrollBar::Parts CCScrollBar::Layout() const {
    const int extent = Extent();
    const int arrow = RoundToInt(ArrowLength * ZoomOf(*this));
    const int smallest = RoundToInt(SmallestThumb * ZoomOf(*this));
    Parts parts;
    if (extent <= 2 * arrow) { // two shorter arrows and nothing between them
        const int half = extent / 2;
        parts.Back = {0, extent - half};
        parts.Forward = {extent - half, half};
        parts.Track = parts.Thumb = {extent - half, 0};
        return parts;
    }
    parts.Back = {0, arrow};
    parts.Forward = {extent - arrow, arrow};
    parts.Track = {arrow, extent - 2 * arrow};
    const int track = parts.Track.Length;
    if (track < smallest) {
        parts.Thumb = {arrow, 0};
        return parts;
    }
    const int range = m_range.Max - m_range.Min;
    const int share = range > 0 ? RoundToInt(double(track) * (Page() - 1) / range) : track;
    const int length = std::min(share == 0 ? arrow : std::max(share, smallest), track);
    int first = 0;
    if (m_held == ScrollCode::Track)
        first = std::clamp(Along(m_pointer) - m_dragOffset - arrow, 0, track - length);
    else if (LastPos() > m_range.Min)
        first = int(double(m_pos - m_range.Min) / (LastPos() - m_range.Min) * (track - length));
    parts.Thumb = {arrow + first, length};
    return parts;
}

QRect CCScrollBar::RectOf(const Span& span) const {
    return IsVertical() ? QRect(0, span.First, width(), span.Length)
                        : QRect(span.First, 0, span.Length, height());
}

std::optional<ScrollCode> CCScrollBar::PartAt(const QPoint& point) const {
    if (!rect().contains(point))
        return {};
    const Parts parts = Layout();
    const int place = Along(point);
    if (place < parts.Back.End())
        return ScrollCode::LineBack;
    if (place >= parts.Forward.First)
        return ScrollCode::LineForward;
    if (place < parts.Thumb.First)
        return ScrollCode::PageBack;
    return place < parts.Thumb.End() ? ScrollCode::Track : ScrollCode::PageForward;
}

// --- What the operator does

void CCScrollBar::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return;
    m_pointer = event->position().toPoint();
    const std::optional<ScrollCode> part = PartAt(m_pointer);
    if (!part)
        return;
    m_trackPos = m_pos;
    m_dragOffset = Along(m_pointer) - Layout().Thumb.First;
    m_held = part;
    if (part != ScrollCode::Track)
        m_timer.start(DelayMs);
    emit Scroll(*part);
    Redraw();
}

void CCScrollBar::Repeat() {
    if (m_timer.interval() == DelayMs)
        m_timer.start(ScrollRepeatMs);
    else if (m_held && PartAt(m_pointer) == m_held) // a page ends where the thumb meets the finger
        emit Scroll(*m_held);
}

void CCScrollBar::mouseMoveEvent(QMouseEvent* event) {
    m_pointer = event->position().toPoint();
    if (m_held == ScrollCode::Track)
        DragThumb();
    if (m_held)
        Redraw();
}

void CCScrollBar::DragThumb() {
    const Parts parts = Layout();
    const int free = parts.Track.Length - parts.Thumb.Length;
    if (free <= 0)
        return;
    const int64_t steps = LastPos() - m_range.Min;
    const int position = m_range.Min + int((parts.Thumb.First - parts.Track.First) * steps / free);
    if (std::exchange(m_trackPos, position) != position)
        emit Scroll(ScrollCode::Track);
}

void CCScrollBar::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton)
        Release();
}

void CCScrollBar::Release() {
    m_timer.stop();
    if (!m_held)
        return;
    m_held.reset();
    emit Scroll(ScrollCode::End);
    Redraw();
}

bool CCScrollBar::event(QEvent* event) {
    const bool taken = CCtlT_Base::event(event);
    // A disabled bar, or one behind a dialog that opened meanwhile, never hears of the release.
    if (event->type() == QEvent::WindowDeactivate ||
        (event->type() == QEvent::EnabledChange && !isEnabled()))
        Release();
    return taken;
}

void CCScrollBar::hideEvent(QHideEvent* event) {
    CCtlT_Base::hideEvent(event);
    Release();
}

void CCScrollBar::wheelEvent(QWheelEvent* event) {
    const int delta = event->angleDelta().y();
    if (delta == 0 || m_held)
        return;
    emit Scroll(delta > 0 ? ScrollCode::LineBack : ScrollCode::LineForward);
    emit Scroll(ScrollCode::End);
    event->accept();
}

// --- Look

static QColor Shade(const QColor& color, int shade) {
    return QColor(color.red() * shade / 255, color.green() * shade / 255,
                  color.blue() * shade / 255);
}

/// Two rings of light from the upper left around a flat face; a single line when pressed.
void CCScrollBar::DrawFrame(QPainter& painter, const QRect& frame, bool pressed) const {
    if (frame.isEmpty())
        return;
    const auto ring = [&](int inset, const QColor& light, const QColor& dark) {
        painter.fillRect(frame.adjusted(inset, inset, -inset, -inset), dark);
        painter.fillRect(frame.adjusted(inset, inset, -inset - 1, -inset - 1), light);
    };
    if (pressed) {
        painter.fillRect(frame, Shade(FaceColor, 160));
        painter.fillRect(frame.adjusted(1, 1, -1, -1), Shade(FaceColor, 240));
        return;
    }
    ring(0, Shade(FaceColor, 227), Shade(FaceColor, 105));
    ring(1, FaceColor, Shade(FaceColor, 160));
    painter.fillRect(frame.adjusted(2, 2, -2, -2), Shade(FaceColor, 240));
}

void CCScrollBar::DrawArrow(QPainter& painter, const Span& button, bool forward,
                            bool pressed) const {
    const QRect frame = RectOf(button);
    DrawFrame(painter, frame, pressed);
    const int room = std::min(frame.width(), frame.height()) - 4;
    const double half = std::min<double>(room, ArrowWidth * ZoomOf(*this)) / 2;
    if (half < 1)
        return;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(isEnabled() ? Qt::black : Qt::gray);
    painter.translate(QRectF(frame).center() + (pressed ? QPointF(1, 1) : QPointF()));
    painter.rotate((IsVertical() ? 0 : -90) + (forward ? 180 : 0));
    const QPointF arrow[] = {{-half, half / 2}, {half, half / 2}, {0, -half / 2}};
    painter.drawPolygon(arrow, 3);
    painter.restore();
}

void CCScrollBar::DrawContents(QPainter& painter) {
    const Parts parts = Layout();
    const std::optional<ScrollCode> pressed =
        m_held && PartAt(m_pointer) == m_held ? m_held : std::nullopt;
    painter.fillRect(RectOf(parts.Track), TrackColor);
    if (pressed == ScrollCode::PageBack)
        painter.fillRect(RectOf({parts.Track.First, parts.Thumb.First - parts.Track.First}),
                         Qt::black);
    else if (pressed == ScrollCode::PageForward)
        painter.fillRect(RectOf({parts.Thumb.End(), parts.Track.End() - parts.Thumb.End()}),
                         Qt::black);
    DrawArrow(painter, parts.Back, false, pressed == ScrollCode::LineBack);
    DrawArrow(painter, parts.Forward, true, pressed == ScrollCode::LineForward);
    DrawFrame(painter, RectOf(parts.Thumb), false);
}
