#pragma once

#include <QString>

class QDate;
class QDateTime;

// The one form in which the program writes dates: on the screen, in reports and into files. The
// name of the month tells it from the day in every country. In files that is English.

QString DateText(const QDate& date);         ///< "5-Dec-2026"
QString DateTimeText(const QDateTime& time); ///< "5-Dec-2026 14:07"
/// Either of them in the language of the screen: "5-Dez-2026".
QString ShownDate(QString date);
