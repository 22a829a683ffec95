#include "ui/unattended.h"

#include "platform/refuge.h"
#include "ui/picker.h"
#include "ui/progress.h"
#include "ui/unsaved_work.h"

#include <QApplication>
#include <QDialog>
#include <QPointer>

/// Where the operator wanted it, or else wherever there is room.
static void SaveSomewhere(IUnsavedWork& work, Unattended& nobody) {
    const QStringList refuges = Refuges();
    for (const QString& refuge : QStringList(QString()) + refuges) {
        const qsizetype before = nobody.Files.size();
        nobody.Refuge = refuge;
        nobody.Failures.clear();
        work.SaveWork([] {});
        const QStringList made = nobody.Files.mid(before);
        if (std::ranges::none_of(
                made, [&](const QString& file) { return nobody.Failures.contains(file); }))
            break;
        if (refuge != refuges.last()) // else the operator reads what is lost
            nobody.Files.resize(before);
    }
    nobody.Refuge.clear();
}

/// What lies over another window comes first: it may have borrowed something of that.
static QList<QPointer<QWidget>> WindowsFromAbove() {
    const auto height = [](const QWidget* window) {
        int owners = 0;
        while ((window = window->parentWidget()))
            ++owners;
        return owners;
    };
    QWidgetList windows = QApplication::topLevelWidgets();
    std::ranges::sort(windows, std::greater(), height);
    return {windows.begin(), windows.end()};
}

QStringList SaveUnattended() {
    Unattended nobody;
    const Provide<Unattended> provide(nobody);
    for (QWidget* window : QApplication::topLevelWidgets())
        window->setUpdatesEnabled(false); // on Wayland, painting without a display ends the process
    for (const QPointer<QWidget>& window : WindowsFromAbove()) {
        auto* holder = dynamic_cast<IUnsavedWork*>(window.data());
        if (!holder)
            continue;
        Picker::LeaveAllOf(*window);
        if (HasUnsavedWork(window))
            SaveSomewhere(*holder, nobody);
        auto* dialog = qobject_cast<QDialog*>(window); // at work, it would wait for that
        if (dialog && dialog->parentWidget() && !dialog->findChild<CProgressDlg*>())
            dialog->done(QDialog::Rejected);
    }
    return nobody.Files;
}
