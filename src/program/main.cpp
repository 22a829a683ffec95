#include "app/application.h"
#include "foundation/crash.h"
#include "platform/single_instance.h"
#include "program/revision.h"
#include "ui/pictures.h"

#include <QApplication>

int main(int argc, char** argv) {
    const SingleInstance place;
    if (!place.IsFirst())
        return 0;

    QApplication::setApplicationName(QStringLiteral("Pelvista"));
    QApplication::setApplicationVersion(QStringLiteral(PELVISTA_VERSION));
    NameBuildInCrashReports(BuildRevision);
    QApplication::setDesktopFileName(QStringLiteral("pelvista"));
    // Else Qt loads GTK on GNOME and its like, which ends the process with the display, before
    // anything is saved.
    QApplication::setDesktopSettingsAware(false);
    // With Wayland no window may choose its place or take the keys.
    const bool isUnset = qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM");
    if (isUnset)
        qputenv("QT_QPA_PLATFORM", "xcb;wayland");
    QApplication application(argc, argv);
    if (isUnset)
        qunsetenv("QT_QPA_PLATFORM"); // not for the programs that this one starts
    QApplication::setWindowIcon(PictureIcon(PictureId::Application));
    return CApplication().Run();
}
