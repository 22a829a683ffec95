#include "ui/backdrop.h"

#include "ui/screen_tools.h"

#include <QEvent>
#include <QWindow>

Backdrop::Backdrop(QWidget& screen)
    : QWidget(nullptr, Qt::Window | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus),
      m_screen(screen) {
    setAttribute(Qt::WA_ShowWithoutActivating);
    FillDisplay(*this);
    screen.installEventFilter(this);
}

bool Backdrop::eventFilter(QObject*, QEvent* event) {
    const bool comes = event->type() == QEvent::Show;
    if (event->spontaneous() || !(comes || event->type() == QEvent::Hide))
        return false;
    setVisible(comes);
    if (comes) // so that it never lies in front
        m_screen.windowHandle()->setTransientParent(windowHandle());
    return false;
}
