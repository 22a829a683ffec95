#include "foundation/date_text.h"

#include "foundation/language.h"

#include <QDateTime>
#include <QLocale>

QString DateText(const QDate& date) {
    return QLocale::c().toString(date, QStringLiteral("d-MMM-yyyy"));
}

QString DateTimeText(const QDateTime& time) {
    return QLocale::c().toString(time, QStringLiteral("d-MMM-yyyy HH:mm"));
}

QString ShownDate(QString date) {
    const QStringList shown = LangText(Text::Months).split(u' ');
    for (int month = 1; month <= 12 && shown.size() == 12; ++month) {
        const QString stored = QLocale::c().monthName(month, QLocale::ShortFormat);
        date.replace(u'-' + stored + u'-', u'-' + shown[month - 1] + u'-');
    }
    return date;
}
