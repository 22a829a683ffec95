#include "ui/second_tap.h"

#include <QApplication>
#include <QMouseEvent>
#include <QWidget>
#include <QWindow>

static const QWidget* ControlAt(const QWindow& window, QPoint place) {
    const QWidget* whole = QWidget::find(window.winId());
    const QWidget* control = whole ? whole->childAt(place) : nullptr;
    return control ? control : whole;
}

SecondTapFilter::SecondTapFilter(QObject* application) {
    application->installEventFilter(this);
}

bool SecondTapFilter::IsStray(const QObject* window, const QMouseEvent& press) const {
    const bool replaced = window != m_last.Window || !m_pressed || !m_pressed->isVisible();
    return m_last.Time != 0 && replaced && !QApplication::activePopupWidget() &&
           press.timestamp() - m_last.Time < quint64(QApplication::doubleClickInterval()) &&
           (press.globalPosition() - m_last.Place).manhattanLength() <= FingerWidth;
}

bool SecondTapFilter::eventFilter(QObject* receiver, QEvent* event) {
    const QEvent::Type type = event->type();
    if (!receiver->isWindowType() ||
        (type != QEvent::MouseButtonPress && type != QEvent::MouseButtonDblClick &&
         type != QEvent::MouseButtonRelease))
        return false;
    const auto& mouse = static_cast<const QMouseEvent&>(*event);
    if (mouse.button() != Qt::LeftButton)
        return false;
    if (type == QEvent::MouseButtonPress) {
        m_swallowing = IsStray(receiver, mouse);
        if (!m_swallowing)
            m_pressed =
                ControlAt(static_cast<const QWindow&>(*receiver), mouse.position().toPoint());
    } else if (type == QEvent::MouseButtonRelease && !m_swallowing) {
        m_last = {receiver, mouse.globalPosition(), mouse.timestamp()};
    }
    return m_swallowing;
}
