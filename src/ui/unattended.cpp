#include "ui/unattended.h"

#include "ui/unsaved_work.h"

#include <QApplication>
#include <QDialog>
#include <QPointer>

QStringList SaveUnattended() {
    Unattended nobody;
    const Provide<Unattended> provide(nobody);
    QList<QPointer<QWidget>> windows;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->parentWidget()) // it may have borrowed something of its owner
            windows.prepend(window);
        else
            windows.append(window);
    for (const QPointer<QWidget>& window : windows) {
        auto* holder = dynamic_cast<IUnsavedWork*>(window.data());
        if (!holder)
            continue;
        if (HasUnsavedWork(window))
            holder->SaveWork([] {});
        if (auto* dialog = qobject_cast<QDialog*>(window); dialog && dialog->parentWidget())
            dialog->done(QDialog::Rejected);
    }
    return nobody.Files;
}
