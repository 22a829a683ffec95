#include "ui/ctlt_base.h"

#include "ui/theme.h"

#include <QPaintEvent>
#include <QPainter>

CCtlT_Base::CCtlT_Base(QWidget* parent) : QWidget(parent) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    m_laterRedraw.setSingleShot(true);
    connect(&m_laterRedraw, &QTimer::timeout, this, [this] {
        m_lastRedraw.start();
        repaint(std::exchange(m_laterArea, {}));
    });
}

void CCtlT_Base::Redraw(const QRect& area) {
    const QRect inside = ClientRect();
    const QRegion region = area.isNull() ? inside : area.translated(inside.topLeft()) & inside;
    if (MinRedrawInterval > 0) {
        const int64_t elapsed = m_lastRedraw.isValid() ? m_lastRedraw.elapsed() : MinRedrawInterval;
        if (elapsed < MinRedrawInterval) {
            m_laterArea += region;
            if (!m_laterRedraw.isActive())
                m_laterRedraw.start(int(MinRedrawInterval - elapsed));
            return;
        }
        m_lastRedraw.start();
    }
    m_laterRedraw.stop();
    repaint(region + std::exchange(m_laterArea, {}));
}

QPixmap CCtlT_Base::DrawToBitmap() {
    QPixmap pixmap(size() * devicePixelRatioF());
    pixmap.setDevicePixelRatio(devicePixelRatioF());
    render(&pixmap, {}, {}, QWidget::DrawChildren);
    return pixmap;
}

intptr_t CCtlT_Base::OnMessage(const Message& message) {
    if (message.id == MessageId::RedrawControl)
        Redraw();
    return 0;
}

QPoint CCtlT_Base::ToClient(const QPointF& position) const {
    return position.toPoint() - ClientRect().topLeft();
}

void CCtlT_Base::DrawBorder(QPainter& painter) {
    // A sunken edge: dark above and left, light below and right.
    const QColor face = ThemeColor(ThemeFrame);
    const QColor shades[2][2] = {{face.darker(140), face.lighter(130)},
                                 {face.darker(220), face.lighter(110)}};
    for (int i = 0; i < 2; ++i) {
        const QRect ring = rect().adjusted(i, i, -i, -i);
        painter.setPen(shades[i][1]);
        painter.drawLine(ring.bottomLeft(), ring.bottomRight());
        painter.drawLine(ring.topRight(), ring.bottomRight());
        painter.setPen(shades[i][0]);
        painter.drawLine(ring.topLeft(), ring.topRight());
        painter.drawLine(ring.topLeft(), ring.bottomLeft());
    }
}

void CCtlT_Base::paintEvent(QPaintEvent* event) {
    QPainter painter(this);
    const QRect inside = ClientRect();
    if (!inside.contains(event->rect()))
        DrawBorder(painter);
    painter.setClipRect(inside);
    painter.translate(inside.topLeft());
    DrawContents(painter);
}

void CCtlT_Base::resizeEvent(QResizeEvent* event) {
    QWidget::resizeEvent(event);
    CreateResources();
}
