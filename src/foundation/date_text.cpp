#include "foundation/date_text.h"

#include <QDateTime>
#include <QLocale>

QString DateText(const QDate& date) {
    return QLocale::c().toString(date, QStringLiteral("d-MMM-yyyy"));
}

QString DateTimeText(const QDateTime& time) {
    return QLocale::c().toString(time, QStringLiteral("d-MMM-yyyy HH:mm"));
}
