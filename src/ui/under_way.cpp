#include "ui/under_way.h"

#include <QAbstractButton>
#include <QApplication>
#include <QKeyEvent>
#include <QScreen>

#include <optional>

IUnderWay* UnderWayBehind(const QWidget* dialog) {
    QWidget* owner = dialog->parentWidget();
    while (owner && !dynamic_cast<IUnderWay*>(owner))
        owner = owner->parentWidget();
    auto* work = dynamic_cast<IUnderWay*>(owner);
    return work && work->IsUnderWay() ? work : nullptr;
}

void KeepOffStop(QWidget& dialog) {
    constexpr int Gap = 8;
    const IUnderWay* work = UnderWayBehind(&dialog);
    const QRect stop = work ? work->StopPlace() : QRect();
    const QRect place(dialog.pos(), dialog.frameGeometry().size());
    if (!place.intersects(stop))
        return;
    const QRect desktop = dialog.screen()->availableVirtualGeometry();
    std::optional<QPoint> nearest;
    for (const QPoint way : {QPoint(0, stop.top() - Gap - place.bottom()),
                             QPoint(0, stop.bottom() + Gap - place.top()),
                             QPoint(stop.left() - Gap - place.right(), 0),
                             QPoint(stop.right() + Gap - place.left(), 0)})
        if (desktop.contains(place.translated(way)) &&
            (!nearest || way.manhattanLength() < nearest->manhattanLength()))
            nearest = way;
    if (nearest)
        dialog.move(place.topLeft() + *nearest);
}

// --- Menus

StopThroughMenus::StopThroughMenus(QObject* application) : QObject(application) {
    application->installEventFilter(this);
}

static void CloseMenus() {
    for (QWidget* menu = QApplication::activePopupWidget(); menu && menu->close();)
        menu = QApplication::activePopupWidget();
}

bool StopThroughMenus::eventFilter(QObject*, QEvent* event) {
    const bool click = event->type() == QEvent::MouseButtonPress;
    if (!click && event->type() != QEvent::KeyPress)
        return false;
    const QWidget* menu = QApplication::activePopupWidget();
    IUnderWay* work = menu ? UnderWayBehind(menu) : nullptr;
    if (!work)
        return false;
    if (!click) {
        if (static_cast<const QKeyEvent*>(event)->key() != Qt::Key_F8)
            return false;
        CloseMenus();
        work->StopScan();
        return true;
    }
    const QPoint place = static_cast<const QMouseEvent*>(event)->globalPosition().toPoint();
    if (!work->StopPlace().contains(place))
        return false;
    CloseMenus();
    const auto* window = dynamic_cast<QWidget*>(work);
    if (auto* button =
            qobject_cast<QAbstractButton*>(window->childAt(window->mapFromGlobal(place))))
        button->click();
    return true;
}
