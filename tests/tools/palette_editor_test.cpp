#include "foundation/current.h"
#include "platform/settings_store.h"
#include "support/byte_writer.h"
#include "support/dialog_script.h"
#include "tools/palette_editor.h"
#include "tools/palette_file.h"
#include "ui/notice_box.h"

#include <QSlider>
#include <QTemporaryDir>

namespace {

using Editor = CDLG_CustomColor;

QByteArray PaletteFile(const QString& tag, int palette, float lower, float upper) {
    ByteWriter out;
    out.Frame([&] {
        out.Header(tag, 1).Put(palette).Put(lower).Put(upper).Put(20).Put(3).Put(4);
        out.Put(-12.0f).Put(6.0f).Put(5).Put(6).Put(7);
    });
    return out.Bytes;
}

struct PaletteEditor : testing::Test {
    QString Put(const QByteArray& bytes) const {
        QFile file(Folder.filePath(QStringLiteral("given.kcrt")));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        return file.fileName();
    }
    /// How often it could be pressed.
    static int PressToItsEnd(Editor& editor, int id) {
        int count = 0;
        for (auto& button = editor.Control<QAbstractButton>(id); button.isEnabled() && count < 999;
             ++count)
            button.click();
        return count;
    }
    const QString Tag = QStringLiteral("CDLG_CustomColor");
    QTemporaryDir Folder;
    SettingsStore Store{Folder.filePath(QStringLiteral("settings"))};
    Provide<SettingsStore> Provided{Store};
    CColorRepresentation Colors;
};

TEST_F(PaletteEditor, FilesAreReadAndWrittenByteForByte) {
    const QByteArray bytes = PaletteFile(Tag, 3, 0.2f, 0.8f);
    ASSERT_EQ(LoadPaletteFile(Put(bytes), Colors), ResultCode::Ok);
    EXPECT_EQ(Colors, (CColorRepresentation{20, 3, 4, 0.2f, 0.8f, 5, 6, 7, -12, 6, 3}));
    const QString path = Folder.filePath(QStringLiteral("saved.kcrt"));
    ASSERT_EQ(SavePaletteFile(path, Colors), ResultCode::Ok);
    EXPECT_EQ(FileReader::LoadBytes(path), bytes);

    const CColorRepresentation before = Colors;
    for (const QByteArray& bad : {bytes.chopped(1), QByteArray(), PaletteFile(Tag, 1, 0.5f, 0.5f),
                                  PaletteFile(QStringLiteral("COther"), 1, 0.1f, 1)}) {
        EXPECT_EQ(LoadPaletteFile(Put(bad), Colors), ResultCode::Damaged);
        EXPECT_EQ(Colors, before);
    }
}

TEST_F(PaletteEditor, StepsEndAtTheirLimitsAndCountOnlyWithApply) {
    Colors = {.NumOfColors = 4, .OriginColor = 200, .Interval = 50, .ColorPaletteNum = 2};
    Editor editor(Colors, {.ViewKey = QStringLiteral("Steps")});
    editor.show();
    EXPECT_EQ(PressToItsEnd(editor, Editor::RaiseUpper), 0);
    EXPECT_EQ(PressToItsEnd(editor, Editor::LowerUpper), 128);
    EXPECT_EQ(PressToItsEnd(editor, Editor::RaiseLower), 0);
    EXPECT_EQ(PressToItsEnd(editor, Editor::IntervalUp), 3);
    EXPECT_EQ(PressToItsEnd(editor, Editor::OriginUp), 0);
    EXPECT_EQ(PressToItsEnd(editor, Editor::FewerColors), 2);
    EXPECT_EQ(Colors.MaxDB, 1.3f);
    PressKeys(editor, {InstrumentKey::Enter});
    EXPECT_EQ(Colors, (CColorRepresentation{.NumOfColors = 2,
                                            .OriginColor = 200,
                                            .Interval = 53,
                                            .MaxDB = 0.02f,
                                            .ColorPaletteNum = 2}));
    CColorRepresentation stored;
    stored.LoadFromRegistry(QStringLiteral("Steps"));
    EXPECT_EQ(stored, Colors);

    Editor dac(Colors, {.Mode = ColorMode::Dac});
    EXPECT_EQ(PressToItsEnd(dac, Editor::RaiseLower), 409);
    EXPECT_EQ(PressToItsEnd(dac, Editor::LowerLower), 409);
}

TEST_F(PaletteEditor, EscAsksBeforeChangesAreLost) {
    for (const int answer : {IDYES, IDNO}) {
        Colors.MaxDB = 1;
        DialogScript script;
        script.In<Editor>([](Editor& editor) {
            editor.Control<QAbstractButton>(Editor::LowerUpper).click();
            PressKeys(editor, {InstrumentKey::Escape});
        });
        script.In<CNoticeBox>([](CNoticeBox& question) { question.reject(); }); // he goes on
        script.In<Editor>([](Editor& editor) { editor.close(); });
        script.Press<CNoticeBox>(answer);
        Editor(Colors, {}).DoModal();
        EXPECT_EQ(Colors.MaxDB, answer == IDYES ? 0.99F : 1);
    }
    DialogScript script; // nothing was changed, or Cancel says it
    script.In<Editor>([](Editor& editor) { PressKeys(editor, {InstrumentKey::Escape}); });
    Editor(Colors, {}).DoModal();
    script.In<Editor>([](Editor& editor) {
        editor.Control<QAbstractButton>(Editor::RaiseUpper).click();
        editor.Control<QAbstractButton>(IDCANCEL).click();
    });
    Editor(Colors, {}).DoModal();
}

TEST_F(PaletteEditor, DefaultAndOpenAskBeforeTheyReplaceChanges) {
    for (const int command : {Editor::Default, Editor::Open}) {
        Colors = {.NumOfColors = 30};
        Editor editor(Colors, {});
        editor.show();
        const auto press = [&](int id) { editor.Control<QAbstractButton>(id).click(); };
        for (int step = 0; step < 3; ++step)
            press(Editor::MoreColors);
        const int changed = editor.Control<QSlider>(Editor::Slider).value();
        for (const int answer : {IDNO, IDYES}) {
            DialogScript script;
            if (command == Editor::Open)
                script.ChooseFile(Put(PaletteFile(Tag, 3, 0.2f, 0.8f)));
            script.Press<CNoticeBox>(answer);
            press(command);
            EXPECT_EQ(editor.Control<QSlider>(Editor::Slider).value() == changed, answer == IDNO);
        }
    }
}

TEST_F(PaletteEditor, AnOpenedFileBringsItsPaletteUnlessCancelled) {
    for (const int answer : {IDCANCEL, IDOK}) {
        DialogScript script;
        script.Press<Editor>(Editor::Open).ChooseFile(Put(PaletteFile(Tag, 3, 0.2f, 0.8f)));
        script.Press<Editor>(answer);
        Editor(Colors, {}).DoModal();
        EXPECT_EQ(Colors.ColorPaletteNum, answer == IDOK ? 3 : 0);
        EXPECT_EQ(Colors.IntervalDAC, answer == IDOK ? 7 : 1);
    }
}

} // namespace
