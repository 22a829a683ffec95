#include "foundation/language.h"

#include "foundation/current.h"
#include "foundation/file_reader.h"
#include "foundation/language_file.h"
#include "foundation/language_name.h"
#include "foundation/registry.h"

static QString ReadText(FileReader& file) {
    const auto length = file.Read<int16_t>();
    QString text = ReadCharacters(file, length);
    if (const auto end = text.indexOf(QChar::Null); end >= 0)
        text.truncate(end);
    return text;
}

bool CLDBReader::Load(const QString& path) {
    return GuardFileOperation([&] {
               FileReader file(FileReader::LoadBytes(path));
               Read(file);
               return ResultCode::Ok;
           }) == ResultCode::Ok;
}

void CLDBReader::Read(FileReader& file) {
    const int64_t length = file.BytesLeft();
    if ((file.Read<uint32_t>() ^ LanguageFile::LengthKey) != length)
        throw FormatSizeManagerException("Not a language file of this length");
    file.Skip(4);

    struct Header {
        int32_t iconSize;
        int32_t blockOffset;
        int32_t textCount;
    };
    const auto count = file.Read<int16_t>();
    file.CheckCount(count, LanguageFile::HeaderSize);
    std::vector<Header> headers;
    for (int i = 0; i < count; i++) {
        const auto fields = file.ReadVector<int32_t>(LanguageFile::HeaderSize / 4);
        headers.push_back({fields[1], fields[2], fields[5]});
    }
    if (headers.empty())
        throw FormatSizeManagerException("A language file without languages");
    const int textCount = headers.front().textCount;
    file.CheckCount(textCount, 1);
    file.Skip(int64_t(textCount) + 1); // a flag for each text, of no use to the program

    std::vector<Language> languages;
    for (const Header& header : headers) {
        file.Seek(header.blockOffset);
        Language& language = languages.emplace_back();
        for (QString& font : language.fonts)
            font = ReadText(file);
        const auto icon = file.Take(header.iconSize);
        language.icon = QByteArray(reinterpret_cast<const char*>(icon.data()), icon.size());
        file.CheckCount(int64_t(textCount) + 1, sizeof(int16_t));
        language.texts.reserve(size_t(textCount) + 1);
        for (int number = 0; number <= textCount; number++)
            language.texts.push_back(ReadText(file));
    }
    m_languages = std::move(languages);
    m_textCount = textCount;
    m_current = 0;
}

QString CLDBReader::GetString(int number, bool fallback) const {
    if (m_languages.empty() || number < 1 || number > m_textCount)
        return {};
    const QString& text = m_languages[size_t(m_current)].texts[size_t(number)];
    return text.isEmpty() && fallback ? m_languages.front().texts[size_t(number)] : text;
}

QString CLDBReader::GetLanguageName(int index) const {
    return index >= 0 && index < LanguageCount() ? m_languages[size_t(index)].texts[0] : QString();
}

QByteArray CLDBReader::GetLanguageIcon(int index) const {
    return index >= 0 && index < LanguageCount() ? m_languages[size_t(index)].icon : QByteArray();
}

bool CLDBReader::SelectLanguage(const QString& name) {
    const auto found = std::find_if(m_languages.begin(), m_languages.end(),
                                    [&](const Language& l) { return l.texts[0] == name; });
    const bool exists = found != m_languages.end();
    m_current = exists ? int(found - m_languages.begin()) : 0;
    return exists;
}

QString CLDBReader::FontFamily(int number) const {
    if (m_languages.empty() || number < 1 || number > 3)
        return {};
    return m_languages[size_t(m_current)].fonts[number - 1];
}

static CRegistry ChoiceKey() {
    return CRegistry(QStringLiteral("KAVORN\\PELVISTA\\"));
}
static const QString ChoiceName = QStringLiteral("LangName");

QLocale::Language LanguageNamed(const QString& name) {
    for (const QLocale& locale :
         QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript, QLocale::AnyCountry))
        if (locale.nativeLanguageName() == name)
            return locale.language();
    return QLocale::AnyLanguage;
}

QString FirstKnownLanguage(const CLDBReader& texts, const QStringList& wanted) {
    for (const QString& locale : wanted)
        for (int i = 0; i < texts.LanguageCount(); ++i)
            if (const QString name = texts.GetLanguageName(i);
                LanguageNamed(name) == QLocale(locale).language())
                return name;
    return {};
}

void CLDBReader::LoadLanguageChoice() {
    QString name;
    if (ChoiceKey().ReadString(ChoiceName, name) != RegistryResult::Ok)
        name = FirstKnownLanguage(*this, QLocale::system().uiLanguages());
    SelectLanguage(name);
}

void CLDBReader::SaveLanguageChoice() const {
    CRegistry key = ChoiceKey();
    key.Create();
    key.WriteString(ChoiceName, GetLanguageName(m_current));
}

QString LangText(Text text) {
    const CLDBReader* reader = Provide<CLDBReader>::Current();
    return reader ? reader->GetString(int(text)) : QString();
}
