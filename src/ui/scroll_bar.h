#pragma once

#include "ui/buttons.h"
#include "ui/ctlt_base.h"

#include <QTimer>

/// A scroll bar for fingers. It tells what the operator asks for and moves only when its owner
/// sets the position, usually inside the handler:
///
///     connect(&bar, &CCScrollBar::Scroll, this, [this](ScrollCode code) {
///         bar.SetScrollPos(bar.PositionFor(code));
///
/// While the thumb is dragged it follows the pointer, whatever the position is.
class CCScrollBar : public CCtlT_Base {
    Q_OBJECT
public:
    explicit CCScrollBar(Qt::Orientation direction, QWidget* parent = nullptr);

    void SetDirection(Qt::Orientation direction) { m_direction = direction; }

    /// Positions go from Min to Max - Page + 1.
    struct Range {
        int Min = 0;
        int Max = 0;
        int Page = 1; ///< what is seen at once
        bool operator==(const Range&) const = default;
    };
    /// Nothing for a range that ends before it begins. The position moves into the new range.
    void SetScrollInfo(const Range& range);
    const Range& GetScrollInfo() const { return m_range; }
    /// Moves it into the range. Returns the position before.
    int SetScrollPos(int position);
    int Pos() const { return m_pos; }
    /// The position at which the dragged thumb stands.
    int TrackPos() const { return m_trackPos; }
    /// Where the bar would go if the owner lets it.
    int PositionFor(ScrollCode code) const;

    QColor FaceColor = Qt::white; ///< of the thumb and the arrows
    QColor TrackColor = QColor(0xFA, 0xFA, 0xFA);

    QSize sizeHint() const override;

signals:
    /// A held arrow or track repeats; End comes when it is let go.
    void Scroll(ScrollCode code);

protected:
    void DrawContents(QPainter& painter) override;
    QMargins Border() const override { return {}; }
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override { mousePressEvent(event); }
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    bool event(QEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    /// Stretches along the bar, in pixels; a rectangle from them by RectOf.
    struct Span {
        int First = 0;
        int Length = 0;
        int End() const { return First + Length; }
    };
    struct Parts {
        Span Back, Forward, Track, Thumb;
    };
    Parts Layout() const;
    QRect RectOf(const Span& span) const;
    std::optional<ScrollCode> PartAt(const QPoint& point) const;
    int Along(const QPoint& point) const { return IsVertical() ? point.y() : point.x(); }
    int Extent() const { return IsVertical() ? height() : width(); }
    bool IsVertical() const { return m_direction == Qt::Vertical; }
    int Page() const { return std::max(m_range.Page, 1); }
    int LastPos() const { return std::max(m_range.Max - Page() + 1, m_range.Min); }
    void Repeat();
    void DragThumb();
    void Release();

    void DrawFrame(QPainter& painter, const QRect& frame, bool pressed) const;
    void DrawArrow(QPainter& painter, const Span& button, bool forward, bool pressed) const;

    Qt::Orientation m_direction;
    Range m_range;
    int m_pos = 0;
    int m_trackPos = 0;
    std::optional<ScrollCode> m_held;
    QPoint m_pointer;
    int m_dragOffset = 0; ///< from the thumb's beginning to the pointer that holds it
    QTimer m_timer;       ///< until the held part repeats, first after a longer delay
};
