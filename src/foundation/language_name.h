#pragma once

#include <QLocale>

class CLDBReader;

/// The language that calls itself so, like "Deutsch"; AnyLanguage when there is none.
QLocale::Language LanguageNamed(const QString& name);

/// The first of these locales ("de-AT") whose language the program has, by that one's own name.
/// Empty when it has none of them.
QString FirstKnownLanguage(const CLDBReader& texts, const QStringList& wanted);
