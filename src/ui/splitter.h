#pragma once

#include <QPointer>
#include <QWidget>

/// The bar between two panes that lie side by side in the same parent. Dragging it moves the
/// border; the right pane keeps its smallest width first.
class CSplitter : public QWidget {
    Q_OBJECT
public:
    explicit CSplitter(QWidget* parent = nullptr);

    /// Fills the gap between the panes. Called again when the owner has moved them.
    void SetPanes(QWidget* left, QWidget* right);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void PlaceBar();

    QPointer<QWidget> m_left, m_right;
    int m_dragStart = -1; ///< where the bar was taken; -1 while it isn't
};
