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
    QApplication application(argc, argv);
    QApplication::setWindowIcon(PictureIcon(PictureId::Application));
    return CApplication().Run();
}
