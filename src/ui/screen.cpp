#include "ui/screen.h"

#include "foundation/current.h"
#include "model/preferences.h"
#include "ui/modal.h"
#include "ui/unattended.h"

#include <QDialog>
#include <QPointer>

void LeaveScreen(QWidget* widget, int result) {
    QWidget* window = widget->window();
    const auto* screen = dynamic_cast<const IScreen*>(window);
    INavigator* navigator = Provide<INavigator>::Current();
    const ScreenCode code = screen ? screen->Setup().Code : ScreenCode::OwnWindow;
    if (code != ScreenCode::OwnWindow && navigator)
        navigator->Navigate(window, code, result);
    else if (const QPointer dialog = qobject_cast<QDialog*>(window))
        AfterDialogs(window, [dialog, result] {
            if (dialog)
                dialog->done(result); // no question of closing any more: the screen has decided
        });
    else
        window->close();
}

static ScanStage StageOf(const QWidget* widget) {
    for (; widget; widget = widget->parentWidget())
        if (const auto* screen = dynamic_cast<const IScreen*>(widget);
            screen && screen->Setup().Scan != ScanStage::None)
            return screen->Setup().Scan;
    return ScanStage::None;
}

QString DefaultFolderOf(const QWidget* widget) {
    return GetAppPreferences().GetDefaultFolder(StageOf(widget));
}

void SetDefaultFolderOf(const QWidget* widget, const QString& folder) {
    if (!Provide<Unattended>::Current()) // nobody has chosen it
        GetAppPreferences().SetDefaultFolder(StageOf(widget), folder);
}
