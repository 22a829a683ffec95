#include "devtools/careless/windows.h"

#include "ui/modal.h"
#include "ui/progress.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QMenu>
#include <QMenuBar>

static QString ClassOf(const QWidget* widget) {
    return QLatin1String(widget->metaObject()->className());
}

static bool IsShown(const QWidget* window) {
    return window->isVisible() && !window->testAttribute(Qt::WA_DontShowOnScreen) &&
           window->windowType() != Qt::ToolTip;
}

/// In the order in which they were first seen: Qt's own order differs from run to run.
QWidgetList ShownWindows() {
    static QList<QPointer<QWidget>> seen;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (IsShown(window) && !seen.contains(window))
            seen << window;
    seen.removeIf([](const QWidget* window) { return !window || !IsShown(window); });
    return {seen.begin(), seen.end()};
}

bool IsAtWork() {
    return std::ranges::any_of(QApplication::topLevelWidgets(), [](const QWidget* window) {
        return window->isVisible() && qobject_cast<const CProgressDlg*>(window);
    });
}

template <class Menu>
static void AddEntries(Menu* menu, const QString& name, std::vector<Aim>& aims) {
    for (QAction* entry : menu->actions())
        if (entry->isVisible() && entry->isEnabled() && !entry->isSeparator())
            aims.push_back({menu, menu->actionGeometry(entry),
                            name + u' ' + entry->text() + u' ' + entry->data().toString(), true});
}

static void AddRows(QAbstractItemView* list, const QString& name, std::vector<Aim>& aims) {
    constexpr int step = 12;
    QModelIndex last;
    for (int y = step / 2; y < list->viewport()->height(); y += step) {
        const QModelIndex row = list->indexAt({list->viewport()->width() / 4, y});
        if (row.isValid() && std::exchange(last, row) != row)
            aims.push_back({list->viewport(), list->visualRect(row), name + " row"});
    }
}

std::vector<Aim> AimsIn(QWidget* window) {
    std::vector<Aim> aims;
    const QWidgetList widgets = window->findChildren<QWidget*>() << window;
    for (QWidget* widget : widgets) {
        if (widget->window() != window || !widget->isVisible() || !widget->isEnabled())
            continue;
        const QString name = ClassOf(window) + u' ' + ClassOf(widget);
        if (auto* bar = qobject_cast<QMenuBar*>(widget))
            AddEntries(bar, name, aims);
        else if (auto* menu = qobject_cast<QMenu*>(widget))
            AddEntries(menu, name, aims);
        else if (auto* list = qobject_cast<QAbstractItemView*>(widget))
            AddRows(list, name, aims);
        else if (auto* button = qobject_cast<QAbstractButton*>(widget))
            aims.push_back({button, button->rect(),
                            name + QStringLiteral(" %1 ").arg(ControlId(button)) + button->text(),
                            true});
        else if (!widget->inherits("QLabel"))
            aims.push_back({widget, widget->rect(), name});
    }
    return aims;
}

QString Trouble() {
    const QWidgetList windows = ShownWindows();
    if (windows.isEmpty())
        return QStringLiteral("The program has no window");
    for (const QWidget* window : windows) {
        if (window->inherits("QMessageBox"))
            return QStringLiteral("A box that is not ours");
        if (IsBlocked(window))
            continue;
        if (!window->isEnabled())
            return ClassOf(window) + " is disabled without a dialog";
    }
    return {};
}
