#include "ui/second_tap.h"

#include <QApplication>
#include <QMouseEvent>

SecondTapFilter::SecondTapFilter(QObject* application) {
    application->installEventFilter(this);
}

bool SecondTapFilter::IsStray(const QObject* window, const QMouseEvent& press) const {
    return m_last.Time != 0 && window != m_last.Window && !QApplication::activePopupWidget() &&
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
    if (type == QEvent::MouseButtonPress)
        m_swallowing = IsStray(receiver, mouse);
    else if (type == QEvent::MouseButtonRelease && !m_swallowing)
        m_last = {receiver, mouse.globalPosition(), mouse.timestamp()};
    return m_swallowing;
}
