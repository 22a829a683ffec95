#include "devtools/careless/hands.h"

#include "devtools/careless/windows.h"
#include "ui/modal.h"

#include <QApplication>
#include <QMimeData>
#include <QTest>
#include <QWheelEvent>
#include <QWindow>

void Hands::Move() {
    const auto move = std::move(m_moves.front());
    m_moves.pop_front();
    move();
}

void Hands::Mouse(QWidget* window, QEvent::Type type, QPoint point, Qt::MouseButton button,
                  Qt::MouseButtons held) {
    Then([=, window = QPointer(window), time = ++m_time] {
        QWidget* under = window && window->isVisible() ? window.data() : ShownWindows().value(0);
        if (under)
            qt_handleMouseEvent(under->windowHandle(), under->mapFromGlobal(point), point, held,
                                button, type, Qt::NoModifier, time);
    });
}

void Hands::Drag(QWidget* window, QPoint from, QPoint to, Qt::MouseButton button) {
    m_time += QApplication::doubleClickInterval();
    Mouse(window, QEvent::MouseMove, from, Qt::NoButton, {});
    Mouse(window, QEvent::MouseButtonPress, from, button, button);
    Mouse(window, QEvent::MouseMove, (from + to) / 2, Qt::NoButton, button);
    Mouse(window, QEvent::MouseMove, to, Qt::NoButton, button);
    Mouse(window, QEvent::MouseButtonRelease, to, button, {});
}

void Hands::Click(QWidget* window, QPoint point, int times) {
    m_time += QApplication::doubleClickInterval();
    Mouse(window, QEvent::MouseMove, point, Qt::NoButton, {});
    for (int click = 0; click < times; ++click) {
        Mouse(window, QEvent::MouseButtonPress, point, Qt::LeftButton, Qt::LeftButton);
        Mouse(window, QEvent::MouseButtonRelease, point, Qt::LeftButton, {});
    }
}

void Hands::Wheel(QWidget* window, QPoint point, int notches) {
    Then([=, window = QPointer(window)] {
        if (!window || !window->isVisible() || IsBlocked(window))
            return;
        QWheelEvent turn(window->mapFromGlobal(point), point, {},
                         {0, notches * QWheelEvent::DefaultDeltasPerStep}, Qt::NoButton,
                         Qt::NoModifier, Qt::NoScrollPhase, false);
        QApplication::sendEvent(window->windowHandle(), &turn);
    });
}

void Hands::Key(int key, int repeats, const QString& text) {
    const auto send = [&](QEvent::Type type, bool repeated) {
        Then([=] {
            if (QWindow* focus = QGuiApplication::focusWindow())
                qt_handleKeyEvent(focus, type, key, Qt::NoModifier, text, repeated);
        });
    };
    send(QEvent::KeyPress, false);
    for (int repeat = 0; repeat < repeats; ++repeat) {
        send(QEvent::KeyRelease, true);
        send(QEvent::KeyPress, true);
    }
    send(QEvent::KeyRelease, false);
}

void Hands::Drop(QWidget* window, const QString& file) {
    Then([window = QPointer(window), file] {
        if (!window || IsBlocked(window))
            return;
        QMimeData data;
        data.setUrls({QUrl::fromLocalFile(file)});
        QDragEnterEvent enter({}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
        QApplication::sendEvent(window, &enter);
        QDropEvent drop({}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
        if (enter.isAccepted())
            QApplication::sendEvent(window, &drop);
    });
}
