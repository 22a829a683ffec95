#pragma once

#include "foundation/text.h"

#include <QByteArray>
#include <QString>

#include <vector>

class FileReader;

/// The texts of the user interface by number, in every language of the language file. Loaded
/// once at start-up and provided by the application context.
class CLDBReader {
public:
    /// False for a file that is missing or damaged; the languages loaded before then stay.
    bool Load(const QString& path);

    /// The current language's text; where a translation leaves it empty and `fallback` is set,
    /// the first language's. Numbers that do not exist give the empty text.
    QString GetString(int number, bool fallback = true) const;

    int LanguageCount() const { return int(m_languages.size()); }
    QString GetLanguageName(int index) const;
    QByteArray GetLanguageIcon(int index) const;
    int CurrentLanguage() const { return m_current; }
    /// False, and the first language, when there is none of that name.
    bool SelectLanguage(const QString& name);
    /// The current language's font family 1 (nearly everything), 2 or 3.
    QString FontFamily(int number) const;

    /// The choice that the settings store keeps as "LangName".
    void LoadLanguageChoice();
    void SaveLanguageChoice() const;

private:
    void Read(FileReader& file);

    struct Language {
        QString fonts[3];
        QByteArray icon;
        std::vector<QString> texts; ///< 0 is the language's own name
    };
    std::vector<Language> m_languages;
    int m_textCount = 0;
    int m_current = 0;
};

/// The text in the current language; empty for NoText, and when no language is loaded.
QString LangText(Text text);
