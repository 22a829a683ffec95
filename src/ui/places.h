#pragma once

#include <QStyle>

/// Where an operator looks for files first.
struct Place {
    QString Path;
    QString Name;
    QStyle::StandardPixmap Icon;
};

/// His own folder, the file system, and the drives that are plugged in or mounted now.
QList<Place> Places();
