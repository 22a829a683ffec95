#include "devtools/tour/operator.h"

#include "ui/base_dialog.h"
#include "ui/modal.h"
#include "ui/second_tap.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QClipboard>
#include <QDeadlineTimer>
#include <QLabel>
#include <QLineEdit>
#include <QMenuBar>
#include <QProcess>
#include <QScreen>
#include <QThread>
#include <QWindow>

#include <cstdio>
#include <cstdlib>

namespace {

constexpr int Patience = 30'000; ///< milliseconds; only a program that hangs needs so long

using Spot = Operator::Spot;

Spot SpotOf(const QWidget& widget, const QRect& area) {
    QWidget* window = widget.window();
    return {window, window->winId(), {widget.mapTo(window, area.topLeft()), area.size()}};
}

bool CanBeUsed(const QWidget& widget) {
    const QWidget* modal = QApplication::activeModalWidget();
    const bool blocked = modal && modal != widget.window() && !modal->isAncestorOf(&widget) &&
                         modal->windowModality() == Qt::ApplicationModal;
    return widget.isVisible() && widget.isEnabled() && !blocked;
}

/// Windows opened last come first: a dialog lies over what it belongs to.
std::optional<Spot> FindWidget(const std::function<bool(const QWidget&)>& wanted) {
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto matches = [&](const QWidget& widget) { return CanBeUsed(widget) && wanted(widget); };
    for (auto window = windows.rbegin(); window != windows.rend(); ++window) {
        const QWindow* surface = (*window)->windowHandle();
        if (!(*window)->isVisible() || !surface || !surface->isExposed()) // still on its way
            continue;
        if (matches(**window))
            return SpotOf(**window, (*window)->rect());
        for (const QWidget* widget : (*window)->findChildren<QWidget*>())
            if (matches(*widget))
                return SpotOf(*widget, widget->rect());
    }
    return {};
}

QString TextOf(const QWidget& widget) {
    if (const auto* button = qobject_cast<const QAbstractButton*>(&widget))
        return button->text();
    if (const auto* label = qobject_cast<const QLabel*>(&widget))
        return label->text();
    if (const auto* edit = qobject_cast<const QLineEdit*>(&widget))
        return edit->text();
    return {};
}

std::optional<QModelIndex> FindRow(const QAbstractItemModel& model, const QString& text,
                                   const QModelIndex& parent = {}) {
    for (int row = 0; row < model.rowCount(parent); ++row) {
        const QModelIndex index = model.index(row, 0, parent);
        if (index.data().toString().startsWith(text))
            return index;
        if (const auto below = FindRow(model, text, index))
            return below;
    }
    return {};
}

} // namespace

Operator::Place Operator::Control(const char* window, int id) {
    return [=] {
        return FindWidget([=](const QWidget& widget) {
            return ControlId(&widget) == id && widget.window()->inherits(window);
        });
    };
}

Operator::Place Operator::Widget(const char* className) {
    return [=] {
        return FindWidget([=](const QWidget& widget) { return widget.inherits(className); });
    };
}

Operator::Place Operator::Text(const QString& text) {
    return [=] {
        return FindWidget(
            [&](const QWidget& widget) { return TextOf(widget).remove('&').trimmed() == text; });
    };
}

Operator::Place Operator::Row(const QString& text) {
    return [=]() -> std::optional<Spot> {
        std::optional<Spot> place;
        FindWidget([&](const QWidget& widget) {
            const auto* view = qobject_cast<const QAbstractItemView*>(&widget);
            const auto row = view && view->model() ? FindRow(*view->model(), text) : std::nullopt;
            if (!row)
                return false;
            const_cast<QAbstractItemView*>(view)->scrollTo(*row);
            const QRect cell = view->visualRect(*row) & view->viewport()->rect();
            if (cell.isEmpty())
                return false;
            place = SpotOf(*view->viewport(), cell);
            return true;
        });
        return place;
    };
}

Operator::Place Operator::Entry(const QString& text) {
    return [=]() -> std::optional<Spot> {
        std::optional<Spot> place;
        FindWidget([&](const QWidget& widget) {
            const auto* bar = qobject_cast<const QMenuBar*>(&widget);
            const auto* menu = qobject_cast<const QMenu*>(&widget);
            if (!bar && !menu)
                return false;
            for (QAction* action : widget.actions()) {
                if (!action->isEnabled() || action->text().remove('&') != text)
                    continue;
                const QRect area = bar ? bar->actionGeometry(action) : menu->actionGeometry(action);
                place = SpotOf(widget, area);
                return true;
            }
            return false;
        });
        return place;
    };
}

void Operator::Choose(const QStringList& entries) {
    for (const QString& entry : entries)
        Click(Entry(entry));
}

void Operator::ClickAt(const Place& place, QPointF part, int button) {
    MoveMouse(place, part);
    Press({"click", QString::number(button)});
}

void Operator::DoubleClick(const Place& place) {
    MoveMouse(place, {0.5, 0.5});
    Press({"click", "--repeat", "2", "--delay", "60", "1"}, 2);
}

void Operator::MoveTo(const Place& place, QPointF part) {
    MoveMouse(place, part);
}

void Operator::Drag(const Place& place, QPointF from, QPointF to) {
    MoveMouse(place, from);
    Press({"mousedown", "1"});
    const Spot spot = Find(place);
    constexpr int steps = 12;
    for (int i = 1; i <= steps; ++i)
        PointAt(spot, from + (to - from) * i / steps);
    Run({"mouseup", "1"});
}

void Operator::Type(const QString& text) {
    WaitForFocus();
    Run({"type", "--delay", "20", text});
}

void Operator::Paste(const QString& text) {
    Ask([&] { QApplication::clipboard()->setText(text); });
    Key("ctrl+v");
}

void Operator::Key(const QString& key) {
    WaitForFocus();
    Run({"key", key});
}

void Operator::WaitUntil(const QString& what, const std::function<bool()>& condition) {
    const QDeadlineTimer deadline(Patience);
    for (bool reached = false; !reached;) {
        if (deadline.hasExpired())
            Fail(what);
        Ask([&] { reached = condition(); });
        if (!reached)
            QThread::msleep(20);
    }
}

void Operator::Ask(const std::function<void()>& question) {
    QMetaObject::invokeMethod(qApp, question, Qt::BlockingQueuedConnection);
}

void Operator::Pause(int milliseconds) {
    QThread::msleep(unsigned(milliseconds));
}

void Operator::Picture(const QString& name) {
    Pause(300); // for what is still being drawn
    const QString path =
        QStringLiteral("%1/%2 %3.png").arg(m_folder).arg(++m_pictures, 2, 10, QChar('0')).arg(name);
    bool saved = false;
    Ask([&] { saved = QApplication::primaryScreen()->grabWindow(0).save(path); });
    if (!saved) {
        std::printf("The tour ends here: cannot write %s\n", qUtf8Printable(path));
        std::_Exit(1);
    }
    std::printf("  %s\n", qUtf8Printable(path));
    std::fflush(stdout);
}

Operator::Spot Operator::Find(const Place& place) {
    std::optional<Spot> found;
    int unmoved = 0;
    WaitUntil("Something that should be on the screen isn't there", [&] {
        const auto before = std::exchange(found, place());
        unmoved = found && found == before ? unmoved + 1 : 0;
        return unmoved == 4; // it stays where it is
    });
    m_window = found->Window;
    return *found;
}

void Operator::MoveMouse(const Place& place, QPointF part) {
    const QPoint before = m_mouse;
    // The frame of a window that has gone takes the clicks until the window manager removes it.
    for (const QDeadlineTimer deadline(Patience); !PointAt(Find(place), part);)
        if (deadline.hasExpired())
            Fail("Another window is in the way");
    // On the same spot, a click that came at once would be half of a double tap.
    if ((m_mouse - before).manhattanLength() <= SecondTapFilter::FingerWidth)
        Pause(QApplication::doubleClickInterval());
}

/// False when another window lies over that point, or keeps clicks from it.
bool Operator::PointAt(const Spot& spot, QPointF part) {
    const QRect& area = spot.Area;
    Run({"mousemove", "--window", QString::number(spot.WindowId),
         QString::number(area.x() + int(area.width() * part.x())),
         QString::number(area.y() + int(area.height() * part.y()))});
    bool free = false;
    Ask([&] { // Qt passes both questions on to the X server
        m_mouse = QCursor::pos();
        free = spot.Window && QApplication::topLevelAt(m_mouse) == spot.Window &&
               !IsBlocked(spot.Window);
    });
    return free;
}

/// The window manager sees each click first. Keys that came meanwhile would overtake it.
void Operator::Press(const QStringList& arguments, int presses) {
    Ask([this] { qApp->installEventFilter(this); }); // again: the latest filter is asked first
    m_presses.acquire(m_presses.available());
    Run(arguments);
    if (!m_presses.tryAcquire(presses, Patience)) // no question: the click may end the program
        Fail("A click did not arrive");
}

bool Operator::eventFilter(QObject* receiver, QEvent* event) {
    if (receiver->isWindowType() && event->type() == QEvent::MouseButtonPress)
        m_presses.release();
    return false;
}

void Operator::WaitForFocus() {
    WaitUntil("The window does not get the keys", [this] {
        const QWidget* active = QApplication::activeWindow();
        return active && (active == m_window || !m_window || !m_window->isVisible());
    });
}

void Operator::Run(const QStringList& arguments) {
    if (QProcess::execute("xdotool", arguments) != 0)
        Fail("xdotool " + arguments.join(' '));
    Pause(50);
}

void Operator::Fail(const QString& reason) {
    std::printf("The tour ends here: %s\n", qUtf8Printable(reason));
    std::printf("The mouse was at %d, %d. Windows:\n", m_mouse.x(), m_mouse.y());
    Ask([] {
        for (const QWidget* window : QApplication::topLevelWidgets())
            if (window->isVisible())
                std::printf("  %s at %d, %d%s\n", window->metaObject()->className(),
                            window->geometry().x(), window->geometry().y(),
                            window->isActiveWindow() ? ", active" : "");
    });
    Picture("end");
    std::_Exit(1);
}
