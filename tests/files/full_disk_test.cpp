#include "app/file_types.h"
#include "devtools/careless/windows.h"
#include "devtools/fuzz/inspector.h"
#include "devtools/samples/sample_inspections.h"
#include "files/small_files_fixture.h"
#include "foundation/file_writer.h"
#include "foundation/language.h"
#include "report/excel_export.h"
#include "report/print_dialogs.h"
#include "setup/channel_files.h"
#include "setup/template_manager.h"
#include "support/dialog_script.h"
#include "support/full_disk.h"
#include "tools/palette_editor.h"
#include "ui/message_box.h"
#include "views/scan/defects/defect_export.h"
#include "views/scan/recorded_screen.h"
#include "views/strips/screen/recorded_strips.h"
#include "views/strips/screen/strip_picks.h"

#include <QAbstractButton>
#include <QFileDialog>
#include <QLineEdit>
#include <QTest>
#include <QThread>

namespace {

using Start = std::function<void(QWidget& screen)>;

/// One way on which something gets onto the disk.
struct Way {
    const char* Opened; ///< the small file whose screen it begins in
    Start Begin;
    const char* Extension;
};

Start Menu(int id) {
    return [id](QWidget& screen) {
        for (QAction* command : CommandsOf(screen))
            if (command->data() == id)
                return command->trigger();
        FAIL() << "no such command";
    };
}

/// In the topmost window that has it.
Start Button(Text text) {
    return [text](QWidget&) {
        const QWidgetList windows = ShownWindows();
        for (auto window = windows.rbegin(); window != windows.rend(); ++window)
            for (auto* button : (*window)->findChildren<QAbstractButton*>())
                if (button->isVisible() && button->text() == LangText(text))
                    return button->click();
        FAIL() << "no such button";
    };
}

Start WithChannel(std::function<void(QWidget*, CPulrec&)> save) {
    return [save](QWidget& screen) {
        CPulrec channel;
        SetUpOnPlate(channel);
        save(&screen, channel);
    };
}

void ExportStripImage(QWidget& screen) {
    Menu(CmdExportImage)(screen);
    using enum InstrumentKey;
    PressKeys(screen, {Enter, Right, Right, Right, Right});
    QThread::msleep(LongestStripClick + 10); // a quicker second click leaves the drag running
    PressKeys(screen, {Enter});
}

void SavePalette(QWidget& screen) {
    CColorRepresentation colors;
    CDLG_CustomColor editor(colors, {}, &screen);
    editor.show();
    editor.Control<QAbstractButton>(CDLG_CustomColor::Save).click();
}

QString Target(const QString& extension) {
    QDir().mkpath(Paths::ResultsRoot() + "/full");
    return Paths::ResultsRoot() + "/full/saved." + extension;
}

const Way Ways[] = {
    {"plate.lbsi", Menu(CmdSave), "lbsi"},
    {"plate.lbsi", Menu(CmdExport), "csv"},
    {"plate.lbsi", Menu(CmdPrint), "pdf"},
    {"plate.lbsi", Menu(CmdPrint), "doc"},
    {"plate.lbdf", Button(Text::Save), "lbdf"},
    {"plate.lbdf", Button(Text::ExportToExcel), "xls"},
    {"plate.lbdf", Button(Text::ExportToExcel), "txt"},
    {"weld.ltfd", Menu(CmdSave), "ltfd"},
    {"1.lxyc", Menu(CmdSave), "lxyc"},
    {"1.lxyc", Menu(CmdExport), "csv"},
    {"5.mxyc", Menu(CmdSave), "mxyc"},
    {"6.lfmc", Menu(CmdSave), "lfmc"},
    {"plate.lmss", Menu(CmdSave), "lmss"},
    {"plate.lmss", ExportStripImage, "bmp"},
    {"plate.lfdb", Menu(CmdSave), "lfdb"},
    {"plate.lfft", Menu(CmdSave), "lfft"},
    {"plate.lmai", Menu(CmdSave), "lmai"},
    {"plate.lmlt", Button(Text::Save), "lmlt"},
    {"plate.prms", Button(Text::Save), "prms"},
    {"plate.prms", WithChannel(SaveTemplate), "prmt"},
    {"plate.prms", WithChannel([](QWidget* screen, CPulrec& channel) {
         ExportToExcel(screen, channel, Target("xls"));
     }),
     "xls"},
    {"plate.prms", SavePalette, "kcrt"},
};

class OnAFullDisk : public SmallFiles, public testing::WithParamInterface<Way> {
protected:
    /// Gives the failures that the operator was told.
    std::vector<Notice> Save(QWidget& screen) {
        std::vector<Notice> failures;
        QTimer watch;
        watch.callOnTimeout([&] {
            QTimer::singleShot(0, &watch, [&] { // the watch has to tick on in the next dialog
                if (auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget()))
                    Answer(*dialog, failures);
            });
        });
        watch.start(5);
        GetParam().Begin(screen);
        EXPECT_TRUE(QTest::qWaitFor([] { return !IsAtWork(); }, 60000));
        return failures;
    }

    const QString m_path = Target(GetParam().Extension);

private:
    void Answer(QDialog& dialog, std::vector<Notice>& failures) const {
        if (auto* files = qobject_cast<QFileDialog*>(&dialog)) {
            files->selectNameFilter(files->nameFilters().filter(GetParam().Extension).value(0));
            files->findChild<QLineEdit*>("fileNameEdit")->setText(m_path);
            QMetaObject::invokeMethod(files, "accept");
        } else if (auto* box = qobject_cast<CNoticeBox*>(&dialog)) {
            if (box->Content().Icon == MessageIcon::Error)
                failures.push_back(box->Content());
            box->done(box->Content().Buttons.front().Result);
        } else if (auto* output = qobject_cast<CDLG_PrintTypeSel*>(&dialog)) {
            output->Choice = m_path.endsWith("pdf") ? output->Printer : output->Word;
            output->done(IDOK);
        } else if (qobject_cast<CDLG_MessageBox*>(&dialog)) { // Replace
            QTest::keyClick(dialog.windowHandle(), Qt::Key_F2);
        } else if (auto* colours = qobject_cast<CDLG_TemplateManager*>(&dialog)) {
            failures.empty() ? colours->Control<QAbstractButton>(colours->Save).click()
                             : colours->reject();
        }
    }
};

TEST_P(OnAFullDisk, TheOperatorIsToldAndKeepsTheOldFileAndHisData) {
    const QString source = SmallFile(GetParam().Opened);
    const FileType& type = *FindFileType(source);
    const std::unique_ptr<CBaseDialog> screen = Screens().at(type.Screen)();
    auto& opened = dynamic_cast<IScreen&>(*screen);
    opened.SetUp({.Path = source, .DefectList = type.DefectList, .Kind = type.Kind});
    std::optional<ResultCode> result;
    opened.OpenFile([&](ResultCode code) { result = code; });
    screen->show();
    ASSERT_TRUE(QTest::qWaitFor([&] { return result.has_value(); }, 60000));
    ASSERT_EQ(result, ResultCode::Ok);
    QApplication::processEvents();

    QFileInfo(m_path).dir().removeRecursively();
    ASSERT_EQ(Target(GetParam().Extension), m_path);
    ASSERT_TRUE(Save(*screen).empty());
    const qint64 size = QFileInfo(m_path).size();
    ASSERT_GT(size, 0);
    FileWriter old;
    old.WriteBytes(QByteArray("old"));
    old.SaveTo(m_path);

    for (const qint64 room : {qint64(0), size * 9 / 10}) {
        std::optional<FullDisk> full(room);
        const std::vector<Notice> failures = Save(*screen);
        full.reset();
        ASSERT_EQ(failures.size(), 1u) << room;
        EXPECT_EQ(failures[0].Path, m_path);
        EXPECT_FALSE(failures[0].Reason.isEmpty());
        EXPECT_EQ(FileReader::LoadBytes(m_path), "old");
        EXPECT_EQ(QFileInfo(m_path).dir().entryList(QDir::Files | QDir::Hidden).size(), 1);
    }

    EXPECT_TRUE(Save(*screen).empty());
    EXPECT_NEAR(QFileInfo(m_path).size(), size, size / 100); // some hold the time of day
}

INSTANTIATE_TEST_SUITE_P(EverySave, OnAFullDisk, testing::ValuesIn(Ways), [](const auto& way) {
    return QString(way.param.Opened).section(u'.', -1).toStdString() + "_as_" + way.param.Extension;
});

void PrintTo(const Way& way, std::ostream* out) {
    *out << way.Extension;
}

} // namespace
