#pragma once

#include <QCollator>

/// The order in which people look for names: 2 before 10, a beside A.
inline QCollator NaturalOrder() {
    const QLocale system;
    QCollator order(system.language() == QLocale::C ? QLocale(QLocale::English) : system);
    order.setNumericMode(true);
    order.setCaseSensitivity(Qt::CaseInsensitive);
    return order;
}
