#include "ui/display_services.h"

#include <QApplication>

WaitCursor::WaitCursor() {
    QApplication::setOverrideCursor(Qt::WaitCursor); // which counts
}

WaitCursor::~WaitCursor() {
    QApplication::restoreOverrideCursor();
}

QString FormatLengthWithUnit(double length, bool inches) {
    return QString::number(length, 'f', inches ? 2 : 1) + (inches ? "in" : "mm");
}
