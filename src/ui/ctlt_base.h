#pragma once

#include "foundation/messages.h"

#include <QElapsedTimer>
#include <QTimer>
#include <QWidget>

/// Base of the controls that draw themselves and are told often that their data has changed.
/// Redraw is the one way to bring new data to the screen: it paints before it returns, and it can
/// be held to a highest rate.
///
/// The control may have a border. DrawContents and all positions that a subclass handles are
/// relative to the area inside it.
class CCtlT_Base : public QWidget, public MessageTarget {
    Q_OBJECT
public:
    explicit CCtlT_Base(QWidget* parent = nullptr);

    /// Paints the area (everything without one) now. Within MinRedrawInterval of the last redraw
    /// it is put off until the interval has passed, so that the last data is always shown.
    void Redraw(const QRect& area = {});

    int MinRedrawInterval = 0; ///< ms between two redraws; 0 for none

    /// The whole control as it looks now, border included.
    QPixmap DrawToBitmap();

    /// Answers RedrawControl.
    intptr_t OnMessage(const Message& message) override;

    QRect ClientRect() const { return rect().marginsRemoved(Border()); }
    QSize ClientSize() const { return ClientRect().size(); }
    /// From the position of a mouse event to a position inside the border.
    QPoint ToClient(const QPointF& position) const;

protected:
    /// Draws the contents, all over; (0, 0) is the first pixel inside the border.
    virtual void DrawContents(QPainter& painter) = 0;
    /// Draws around the contents, in the coordinates of the whole widget.
    virtual void DrawBorder(QPainter& painter);
    /// What the border takes on each side: 2 pixels, sunken, unless a subclass says otherwise.
    virtual QMargins Border() const { return {2, 2, 2, 2}; }
    /// Called when the inside of the border has a new size, before it is painted again.
    virtual void CreateResources() {}

    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    QElapsedTimer m_lastRedraw;
    QTimer m_laterRedraw;
    QRegion m_laterArea;
};
