// Makes the program's language file from the table of texts:
//
//   make_language_file <texts.tsv> <Pelvista.klg>
//
// Icons are named in the table and lie beside it.

#include "foundation/file_writer.h"
#include "foundation/language_file.h"

#include <QFileInfo>

#include <cstdio>
#include <map>

namespace {

constexpr int KeyColumns = 2; // number and name; the languages follow

struct Language {
    QString fonts[3];
    QByteArray icon;
    std::map<int, QString> texts;
};

/// A mistake in the table, for the person who wrote it.
class TableError : public CCException {
public:
    TableError(int line, const QString& text)
        : CCException(QStringLiteral("%1: %2").arg(line).arg(text).toStdString()) {}
};

QString Unescape(const QString& text) {
    QString result;
    for (qsizetype i = 0; i < text.size(); i++) {
        if (text[i] != u'\\' || i + 1 == text.size()) {
            result += text[i];
            continue;
        }
        const QChar code = text[++i];
        result += code == u'n' ? u'\n' : code == u't' ? u'\t' : code.unicode();
    }
    return result;
}

void ReadRow(std::vector<Language>& languages, const QStringList& cells, int line,
             const QString& folder) {
    const QString& key = cells.front();
    bool isNumber = false;
    const int number = key.toInt(&isNumber);
    for (size_t i = 0; i < languages.size(); i++) {
        Language& language = languages[i];
        const QString text = Unescape(cells[qsizetype(i) + KeyColumns]);
        if (text.size() > INT16_MAX)
            throw TableError(line, "the text is too long");
        if (isNumber && number >= 0) {
            if (!language.texts.emplace(number, text).second)
                throw TableError(line, "the number " + key + " is taken");
        } else if (key == "font 1" || key == "font 2" || key == "font 3") {
            language.fonts[key.back().digitValue() - 1] = text;
        } else if (key == "icon") {
            language.icon = FileReader::LoadBytes(folder + '/' + text);
        } else {
            throw TableError(line, "\"" + key + "\" is not a text number");
        }
    }
}

std::vector<Language> ReadTable(const QString& path) {
    const QStringList lines = QString::fromUtf8(FileReader::LoadBytes(path)).split('\n');
    const QString folder = QFileInfo(path).path();
    std::vector<Language> languages;
    for (int line = 1; line <= lines.size(); line++) {
        const QString& row = lines[line - 1];
        if (row.isEmpty() || row.startsWith('#'))
            continue;
        const QStringList cells = row.split('\t');
        if (languages.empty()) // the first row names the columns
            languages.resize(size_t(cells.size() - KeyColumns));
        else if (size_t(cells.size() - KeyColumns) != languages.size())
            throw TableError(line, QStringLiteral("%1 columns are needed, parted by tabs")
                                       .arg(languages.size() + KeyColumns));
        else
            ReadRow(languages, cells, line, folder);
    }
    if (languages.empty() || languages.front().texts.empty())
        throw TableError(int(lines.size()), "there are no texts");
    return languages;
}

void WriteText(FileWriter& file, const QString& text) {
    file.Write(int16_t(text.size()));
    file.Write(std::span(text.utf16(), size_t(text.size())));
}

FileWriter Compile(const std::vector<Language>& languages) {
    const int last = languages.front().texts.rbegin()->first;
    FileWriter file;
    file.Write(uint32_t(0)); // the length check
    file.Write(uint32_t(0));
    file.Write(int16_t(languages.size()));
    const int64_t headers = file.GetPosition();
    for (const Language& language : languages)
        for (const int32_t field : {0, int32_t(language.icon.size()), 0, 0, 0, last, 0})
            file.Write(field);
    for (int number = 0; number <= last; number++)
        file.Write(uint8_t(0));

    for (size_t i = 0; i < languages.size(); i++) {
        const Language& language = languages[i];
        file.Patch(headers + int64_t(i) * LanguageFile::HeaderSize + 8, // where its block begins
                   int32_t(file.GetPosition()));
        for (const QString& font : language.fonts)
            WriteText(file, font);
        file.WriteBytes(language.icon);
        for (int number = 0; number <= last; number++) {
            const auto text = language.texts.find(number);
            WriteText(file, text == language.texts.end() ? QString() : text->second);
        }
    }
    file.Patch(0, uint32_t(file.GetPosition()) ^ LanguageFile::LengthKey);
    return file;
}

} // namespace

int main(int argc, char** argv) {
    if (argc != 3) {
        std::fprintf(stderr, "usage: make_language_file <texts.tsv> <language file>\n");
        return 2;
    }
    try {
        if (Compile(ReadTable(QString::fromLocal8Bit(argv[1]))).SaveTo(argv[2]) == ResultCode::Ok)
            return 0;
        std::fprintf(stderr, "%s cannot be written\n", argv[2]);
    } catch (const CCException& error) {
        std::fprintf(stderr, "%s:%s\n", argv[1], error.what());
    }
    return 1;
}
