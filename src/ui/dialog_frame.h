#pragma once

#include <QWidget>

/// The toolkit's own window frame: three bands of colour and a caption with the window's title
/// and buttons. It lies below the client area of a frameless window and does what a desktop's
/// frame does: move, resize, close. It grows with the window's letters.
class DialogFrame : public QWidget {
    Q_OBJECT
public:
    static constexpr int Border = 6;
    static constexpr int Top = 25;
    static constexpr QMargins Margins = {Border, Top, Border, Border};

    DialogFrame(QWidget* window, bool closeButton, bool sizeButtons);

    void SetZoom(double zoom);
    QMargins GrownMargins() const;

protected:
    void paintEvent(QPaintEvent* event) override;
    bool event(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    enum class Part { None, Caption, Edge, Minimise, Maximise, Close };
    QRect ButtonRect(Part button) const;
    QRect CaptionRect() const;
    Part PartAt(const QPoint& point) const;
    Qt::Edges EdgesAt(const QPoint& point) const;
    bool IsFixed() const;
    void TellTitle();
    void DrawButton(QPainter& painter, Part button, const QColor& color) const;
    void ToggleMaximised();
    void StartDrag();
    /// For desktops that don't move windows themselves.
    void DragWindow(const QPoint& pointer);

    QWidget* m_window;
    double m_zoom = 1;
    QList<Part> m_buttons; ///< from the right
    Part m_hot = Part::None;
    Part m_pressed = Part::None;
    Qt::Edges m_dragEdges;
    QPoint m_dragStart;
    QRect m_dragGeometry; ///< of the window when a drag of our own began; empty without one
};
