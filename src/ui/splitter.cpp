#include "ui/splitter.h"

#include "ui/theme.h"

#include <QMouseEvent>
#include <QPainter>

CSplitter::CSplitter(QWidget* parent) : QWidget(parent) {
    setCursor(Qt::SizeHorCursor);
}

void CSplitter::SetPanes(QWidget* left, QWidget* right) {
    m_left = left;
    m_right = right;
    PlaceBar();
}

void CSplitter::PlaceBar() {
    if (!m_left || !m_right)
        return;
    const QRect left = m_left->geometry();
    const QRect right = m_right->geometry();
    const int top = std::min(left.top(), right.top());
    const int bottom = std::max(left.bottom(), right.bottom());
    setGeometry(left.right() + 1, top, right.left() - left.right() - 1, bottom + 1 - top);
}

void CSplitter::mousePressEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton)
        m_dragStart = event->position().toPoint().x();
}

void CSplitter::mouseMoveEvent(QMouseEvent* event) {
    constexpr int LeastWidth = 100; // of a pane
    if (m_dragStart < 0 || !m_left || !m_right)
        return;
    QRect left = m_left->geometry();
    QRect right = m_right->geometry();
    int bar = mapToParent(event->position().toPoint()).x() - m_dragStart;
    bar = std::max(bar, left.left() + LeastWidth);
    bar = std::min(bar, right.right() + 1 - LeastWidth - width());
    left.setRight(bar - 1);
    right.setLeft(bar + width());
    m_left->setGeometry(left);
    m_right->setGeometry(right);
    PlaceBar();
}

void CSplitter::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton)
        m_dragStart = -1;
}

void CSplitter::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), ThemeColor(ThemeBackground));
    // Three dots show that there is something to take hold of.
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(ThemeColor(ThemeFrameOuter));
    for (int i = -1; i <= 1; ++i)
        painter.drawEllipse(QRectF(rect()).center() + QPointF(0, 7 * i), 1.5, 1.5);
}
