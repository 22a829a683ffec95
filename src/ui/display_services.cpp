#include "ui/display_services.h"

#include "model/preferences.h"

#include <QApplication>

WaitCursor::WaitCursor() {
    QApplication::setOverrideCursor(Qt::WaitCursor); // which counts
}

WaitCursor::~WaitCursor() {
    QApplication::restoreOverrideCursor();
}

QString FormatLengthWithUnit(double length) {
    const bool inches = GetAppPreferences().MeasUnit != 0;
    return QString::number(length, 'f', inches ? 2 : 1) + (inches ? "in" : "mm");
}
