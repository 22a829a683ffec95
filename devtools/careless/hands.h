#pragma once

#include <QPointer>
#include <QWidget>

#include <deque>
#include <functional>

/// Mouse and keys as the window system delivers them, so that Qt blocks and grabs as it does for
/// a person. A gesture is a queue of single moves: a press may open a dialog that doesn't return
/// for long, and the release comes all the same.
class Hands {
public:
    bool IsIdle() const { return m_moves.empty(); }
    /// Makes the next move.
    void Move();
    void Then(std::function<void()> move) { m_moves.push_back(std::move(move)); }

    /// Points are on the screen, and may lie beyond the window.
    void Drag(QWidget* window, QPoint from, QPoint to, Qt::MouseButton button = Qt::LeftButton);
    void Click(QWidget* window, QPoint point, int times = 1);
    void Wheel(QWidget* window, QPoint point, int notches);
    /// To whichever window has the focus at each moment.
    void Key(int key, int repeats = 0, const QString& text = {});
    void Drop(QWidget* window, const QString& file);

private:
    void Mouse(QWidget* window, QEvent::Type type, QPoint point, Qt::MouseButton button,
               Qt::MouseButtons held);

    std::deque<std::function<void()>> m_moves;
    int m_time = 0; ///< of the mouse, by which Qt tells double clicks
};
