#include "foundation/current.h"
#include "foundation/date_text.h"
#include "foundation/file_writer.h"
#include "foundation/language.h"
#include "foundation/language_name.h"
#include "foundation/registry.h"
#include "foundation/result_info.h"
#include "report/texts.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

/// Two languages with text numbers 1 and 2, as the format lays them out.
class LanguageFileTest : public testing::Test {
protected:
    static void Text(FileWriter& file, const QString& text) {
        file.Write(int16_t(text.size()));
        file.Write(std::span(text.utf16(), size_t(text.size())));
    }
    static FileWriter Build() {
        FileWriter file;
        file.Write(0);
        file.Write(0);
        file.Write(int16_t(2));
        for (int language = 0; language < 2; language++)
            for (const int32_t field : {-1, 3, 0, -1, -1, 2, -1})
                file.Write(field);
        file.Write(std::span<const char>("abc", 3));
        const QStringList texts[] = {{"English", "Yes", "Range"}, {"Deutsch", "Ja", ""}};
        for (int language = 0; language < 2; language++) {
            file.Patch(10 + 28 * language + 8, int32_t(file.GetPosition()));
            for (const char* font : {"Sans", "Serif", "Mono"})
                Text(file, font);
            file.Write(std::span<const char>("PNG", 3));
            for (const QString& text : texts[language])
                Text(file, text);
        }
        return file;
    }
    /// Saves with a length check that fits, and loads.
    bool Load(FileWriter file) {
        file.Patch(0, uint32_t(file.GetPosition()) ^ 0x50454C56);
        EXPECT_EQ(file.SaveTo(m_path), ResultCode::Ok);
        return m_reader.Load(m_path);
    }

    QTemporaryDir m_folder;
    QString m_path = m_folder.filePath("test.klg");
    CLDBReader m_reader;
};

TEST(Dates, HaveTheMonthsOfTheScreensLanguage) {
    const Texts texts(QStringLiteral("Deutsch"));
    for (const auto& [stored, shown] : {std::pair("5-Dec-2026 14:07", "5-Dez-2026 14:07"),
                                        {"02-Mar-2015", "02-Mär-2015"},
                                        {"May plate", "May plate"}})
        EXPECT_EQ(ShownDate(QString::fromUtf8(stored)), QString::fromUtf8(shown));
}

} // namespace

TEST_F(LanguageFileTest, GivesTextsWithTheFirstLanguageBehindThem) {
    ASSERT_TRUE(Load(Build()));
    EXPECT_EQ(m_reader.GetLanguageName(1), "Deutsch");
    EXPECT_EQ(m_reader.GetLanguageName(2), "");
    EXPECT_EQ(m_reader.GetLanguageIcon(1), "PNG");
    EXPECT_EQ(m_reader.FontFamily(3), "Mono");
    EXPECT_EQ(m_reader.GetString(1), "Yes");

    EXPECT_TRUE(m_reader.SelectLanguage("Deutsch"));
    EXPECT_EQ(m_reader.GetString(1), "Ja");
    EXPECT_EQ(m_reader.GetString(2), "Range");
    EXPECT_EQ(m_reader.GetString(2, false), "");
    for (const int none : {-1, 0, 3})
        EXPECT_EQ(m_reader.GetString(none), "");

    EXPECT_FALSE(m_reader.SelectLanguage("deutsch"));
    EXPECT_EQ(m_reader.GetString(1), "Yes");
}

TEST_F(LanguageFileTest, DamagedFilesAreRefusedAndTheLoadedTextsStay) {
    ASSERT_TRUE(Load(Build()));
    const struct {
        int position;
        int32_t value;
    } damages[] = {
        {8, 0x7fff},            // languages
        {8, 0},                 // none
        {8, -1},                //
        {10 + 4, 1 << 30},      // icon size
        {10 + 8, -4},           // block offset
        {10 + 28 + 8, 1 << 30}, //
        {10 + 20, INT32_MAX},   // texts
        {10 + 20, -1},          //
        {10 + 56 + 3, -1},      // length of a text
    };
    for (const auto& [position, value] : damages) {
        FileWriter file = Build();
        file.Patch(position, value);
        EXPECT_FALSE(Load(std::move(file))) << position << " " << value;
    }
    FileWriter wrongLength = Build();
    ASSERT_EQ(wrongLength.SaveTo(m_path), ResultCode::Ok);
    EXPECT_FALSE(m_reader.Load(m_path));
    EXPECT_FALSE(m_reader.Load(m_folder.filePath("none")));
    EXPECT_EQ(m_reader.GetString(1), "Yes");
}

TEST_F(LanguageFileTest, KnowsWhichLanguageOfTheDesktopItHas) {
    ASSERT_TRUE(Load(Build()));
    const std::pair<QStringList, QString> cases[] = {{{"de-AT", "en-US"}, "Deutsch"},
                                                     {{"fr-FR", "de"}, "Deutsch"},
                                                     {{"en-GB", "de"}, "English"},
                                                     {{"fr", "C"}, ""}};
    for (const auto& [wanted, name] : cases)
        EXPECT_EQ(FirstKnownLanguage(m_reader, wanted), name) << wanted[0].toStdString();
}

TEST_F(LanguageFileTest, RemembersTheChoice) {
    SettingsStore store;
    Provide<SettingsStore> provided(store);
    ASSERT_TRUE(Load(Build()));
    m_reader.SelectLanguage("Deutsch");
    m_reader.LoadLanguageChoice(); // nothing was chosen yet
    EXPECT_EQ(m_reader.CurrentLanguage(), 0);
    m_reader.SelectLanguage("Deutsch");
    m_reader.SaveLanguageChoice();
    m_reader.SelectLanguage("English");
    m_reader.LoadLanguageChoice();
    EXPECT_EQ(m_reader.CurrentLanguage(), 1);
}

// ---- The file that the program is delivered with

TEST(Texts, GermanIsThere) {
    CLDBReader texts;
    ASSERT_TRUE(texts.Load(BINARY_DIR "/bin/Pelvista.klg"));
    ASSERT_TRUE(texts.SelectLanguage("Deutsch"));
    EXPECT_EQ(texts.GetString(3), "Öffnen");
    EXPECT_FALSE(texts.GetLanguageIcon(texts.CurrentLanguage()).isEmpty());

    const Provide<CLDBReader> provided(texts);
    EXPECT_EQ(GetResultText(ResultCode::Damaged),
              "Die gespeicherten Daten sind teilweise beschädigt.");
    EXPECT_EQ(FormatSystemError(EACCES), "Keine Berechtigung (0x0000000d)");
    EXPECT_EQ(FormatSystemError(ENAMETOOLONG), "Der Dateiname ist zu lang (0x00000024)");
}
