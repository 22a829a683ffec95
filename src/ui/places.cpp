#include "ui/places.h"

#include "foundation/language.h"
#include "platform/drives.h"

#include <QDir>

QList<Place> Places() {
    QList<Place> places = {
        {QDir::homePath(), LangText(Text::Home), QStyle::SP_DirHomeIcon},
        {QDir::rootPath(), LangText(Text::Computer), QStyle::SP_ComputerIcon},
    };
    for (const QString& drive : Drives())
        places << Place{drive, QFileInfo(drive).fileName(), QStyle::SP_DriveHDIcon};
    return places;
}
