#include "foundation/current.h"
#include "foundation/registry.h"
#include "platform/paths.h"
#include "platform/station.h"
#include "support/box_reader.h"
#include "support/dialog_script.h"
#include "support/silent_drive.h"
#include "ui/buttons.h"
#include "ui/file_dialog.h"
#include "ui/file_name.h"
#include "ui/progress.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QFile>
#include <QFileDialog>
#include <QLineEdit>
#include <QListView>
#include <QPushButton>
#include <QSettings>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <QTreeView>

#include <gtest/gtest.h>
#include <semaphore>

TEST(FileName, CounterAndDirection) {
    const auto counted = [](const char* name, int step) {
        NameParts parts(QString::fromLatin1(name));
        parts.StepCounter(step);
        return parts.Join().toStdString();
    };
    EXPECT_EQ(counted("BS0009_West.lbsi", 1), "BS0010_West.lbsi");
    EXPECT_EQ(counted("BS0000.lbsi", -1), "BS0000.lbsi");
    EXPECT_EQ(counted("BS99.lbsi", 1), "BS100.lbsi");
    EXPECT_EQ(counted("Weld.lbsi", 1), "Weld1.lbsi");
    EXPECT_EQ(counted("Tank 2.5 mm 3.lbsi", 1), "Tank 2.5 mm 4.lbsi");
    EXPECT_EQ(counted("", 1), "1");

    NameParts parts(QStringLiteral("BS0001.lbsi"));
    parts.ToggleSuffix(WestSuffix);
    EXPECT_EQ(parts.Join(), QStringLiteral("BS0001_West.lbsi"));
    parts.ToggleSuffix(EastSuffix);
    EXPECT_EQ(parts.Join(), QStringLiteral("BS0001_East.lbsi"));
    parts.ToggleSuffix(EastSuffix);
    EXPECT_EQ(parts.Join(), QStringLiteral("BS0001.lbsi"));
}

namespace {

class FileDialogs : public testing::Test {
protected:
    FileDialogs() {
        for (const char* name : {"BS000001.lbsi", "other.txt"}) {
            QFile file(folder.filePath(QString::fromLatin1(name)));
            EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        }
        window.show();
    }
    ~FileDialogs() override { CurrentStation() = {}; }

    FileDialogOptions Options() const {
        return {.Folder = folder.path(),
                .Kinds = {{QStringLiteral("B-Scan"), QStringLiteral("lbsi")}},
                .Prefix = QStringLiteral("BS")};
    }
    QString In(const char* name) const { return folder.filePath(QString::fromLatin1(name)); }

    QTemporaryDir folder;
    QWidget window;
    SettingsStore settings;
    Provide<SettingsStore> provide{settings};
};

/// Answers the next question with its first or second button.
void AnswerNext(int button) {
    QTimer::singleShot(0, qApp, [button] {
        auto* box = OpenBox();
        ASSERT_TRUE(box);
        PressButton(*box, size_t(button));
    });
}

struct InstrumentDialog : CFileDialogEx {
    using CFileDialogEx::CFileDialogEx;
    QLineEdit& Name() { return Control<QLineEdit>(1148); }
    void Touch(int id) { QTest::mouseClick(FindControl(id), Qt::LeftButton); }
};
/// Files are listed by a thread of Qt, which may be late.
QModelIndex ListedFile(const QTreeView& list, const QString& name) {
    QModelIndexList found;
    (void)QTest::qWaitFor(
        [&] {
            found = list.model()->match(list.model()->index(0, 0, list.rootIndex()),
                                        Qt::DisplayRole, name);
            return !found.empty();
        },
        30000);
    return found.value(0);
}

enum { Prefix = 24581, Save = 24584, Cancel = 24585, Up = 24592, West = 24577 };

} // namespace

TEST_F(FileDialogs, DesktopAsksBeforeItReplacesAFile) {
    std::optional<QString> path;
    const auto save = [&](const char* name, int answer) {
        QTimer::singleShot(0, qApp, [=] {
            auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            auto* edit = dialog->findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
            EXPECT_EQ(edit->text(), QStringLiteral("BS000002.lbsi")) << "the next free name";
            edit->setText(QString::fromLatin1(name));
            if (answer >= 0)
                AnswerNext(answer);
            QMetaObject::invokeMethod(dialog, "accept");
            if (dialog->isVisible())
                dialog->reject();
        });
        path = ShowSaveFileDialog(&window, Options());
    };
    save(".lbsi", -1);
    EXPECT_EQ(path, std::nullopt) << "a file of this name would be hidden";
    save("gone/new", 0);
    EXPECT_EQ(path, std::nullopt) << "told, and the dialog stays";
    save("new", -1);
    EXPECT_EQ(path, In("new.lbsi"));
    save("BS000001", 0);
    EXPECT_EQ(path, In("BS000001.lbsi"));
    save("BS000001", 1);
    EXPECT_EQ(path, std::nullopt);
}

TEST_F(FileDialogs, BeginAmongTheResultsWhereTheirFolderIsGone) {
    FileDialogOptions options = Options();
    options.Folder = In("gone");
    for (const auto& ask : {ShowOpenFileDialog, ShowSaveFileDialog}) {
        QTimer::singleShot(0, qApp, [] {
            auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            EXPECT_EQ(dialog->directory().path(), Paths::ResultsRoot());
            dialog->reject();
        });
        EXPECT_EQ(ask(&window, options), std::nullopt);
    }
}

TEST_F(FileDialogs, ANameIsTakenWhileItsFileIsBeingSaved) {
    ASSERT_TRUE(QFile::link(folder.path(), In("link")));
    std::binary_semaphore written(0);
    ProgressJob save;
    save.Start(
        &window, {.File = In("link/bs000002.lbsi")}, [&](JobContext&) { written.acquire(); },
        [](std::future<void>&) {});
    QWidget other;
    other.show();
    {
        const BoxReader told;
        QTimer::singleShot(0, qApp, [] {
            auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            auto* edit = dialog->findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
            EXPECT_EQ(edit->text(), QStringLiteral("BS000003.lbsi"));
            edit->setText(QStringLiteral("BS000002"));
            QMetaObject::invokeMethod(dialog, "accept");
            EXPECT_TRUE(dialog->isVisible());
            dialog->reject();
        });
        EXPECT_EQ(ShowSaveFileDialog(&other, Options()), std::nullopt);
        EXPECT_EQ(told.Texts.size(), 1);
    }
    Unattended nobody;
    const Provide<Unattended> atLogout(nobody);
    EXPECT_EQ(ShowSaveFileDialog(&other, Options()), In("BS000003.lbsi"));
    written.release();
}

TEST_F(FileDialogs, InstrumentBuildsNamesWithButtons) {
    InstrumentDialog dialog(&window, Options());
    dialog.Create();
    EXPECT_EQ(dialog.Name().text(), QStringLiteral("BS000002.lbsi"));
    const QModelIndex shown = dialog.findChild<QListView*>()->rootIndex();
    EXPECT_FALSE(shown.data(Qt::DecorationRole).value<QIcon>().isNull())
        << "folders look like files";
    dialog.Touch(Up);
    dialog.Touch(West);
    EXPECT_EQ(dialog.Name().text(), QStringLiteral("BS000003_West.lbsi"));
    dialog.Name().setCursorPosition(10);
    QTest::keyClick(&dialog.Name(), Qt::Key_X);
    EXPECT_FALSE(dialog.Control<CSmallButton>(West).IsPressed()) << "the suffix was typed over";
    QTest::keyClicks(&dialog.Name(), QStringLiteral("/"));
    EXPECT_FALSE(dialog.Name().text().contains(u'/'));
    dialog.Name().setText(QStringLiteral(".lbsi")); // a file of this name would be hidden
    dialog.Touch(Save);
    EXPECT_TRUE(dialog.isVisible());
    dialog.Name().setText(QStringLiteral("Tank"));
    dialog.Touch(Save);
    EXPECT_EQ(dialog.result(), IDOK);
    EXPECT_EQ(dialog.Path(), In("Tank.lbsi"));
}

TEST_F(FileDialogs, InstrumentSavesNothingBeneathAStickThatWasChosenAndPulledOut) {
    if (unshare(CLONE_NEWNS) != 0 ||
        mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
        mount("/dev/stick", "/mnt", "tmpfs", 0, nullptr) != 0)
        GTEST_SKIP() << "This system lets us mount nothing";
    InstrumentDialog dialog(&window, Options());
    dialog.Create();
    auto& places = dialog.Control<QComboBox>(1137);
    const int stick = places.findData(QStringLiteral("/mnt"));
    emit places.activated(stick);
    EXPECT_EQ(dialog.Path(), QStringLiteral("/mnt/BS000001.lbsi"));
    ASSERT_EQ(umount2("/mnt", MNT_DETACH), 0);
    const BoxReader told;
    dialog.Touch(Save);
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_EQ(told.Texts, QStringList(QStringLiteral("/mnt")));
}

TEST_F(FileDialogs, InstrumentLeadsToThePlacesOfTheBrowser) {
    InstrumentDialog dialog(&window, Options());
    dialog.Create();
    auto& places = dialog.Control<QComboBox>(1137);
    EXPECT_TRUE(places.currentText().endsWith(folder.path().right(10)));
    places.setFocus();
    QTest::keyClick(&places, Qt::Key_Down);
    EXPECT_EQ(dialog.Path(), QDir::home().filePath(QStringLiteral("BS000001.lbsi")));
}

TEST_F(FileDialogs, InstrumentSavesOnlyWhereAFolderIs) {
    const QString gone = folder.filePath(QStringLiteral("gone"));
    ASSERT_TRUE(QDir().mkdir(gone));
    FileDialogOptions options = Options();
    options.Folder = gone;
    InstrumentDialog dialog(&window, options);
    dialog.Create();
    ASSERT_TRUE(QDir().rmdir(gone));
    const BoxReader told;
    dialog.Touch(Save);
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_EQ(told.Texts, QStringList(gone));
}

TEST_F(FileDialogs, TheTypedExtensionChoosesTheKind) {
    InstrumentDialog dialog(
        &window, {.Folder = folder.path(), .Kinds = {{"Excel", "xls"}, {"Text", "txt"}}});
    dialog.Create();
    for (const auto& [typed, saved] : {std::pair("a.txt", "a.txt"), {"a.csv", "a.csv.xls"}}) {
        dialog.Name().setText(typed);
        EXPECT_EQ(dialog.Path(), In(saved));
    }
}

TEST_F(FileDialogs, InstrumentRemembersThePrefix) {
    CRegistry(QStringLiteral("KAVORN"))
        .WriteString(QStringLiteral("CustomPrefix"), QStringLiteral("AREA7"));
    for (const bool onBefore : {false, true, false}) {
        InstrumentDialog dialog(&window, Options());
        dialog.Create();
        const QString names[] = {QStringLiteral("BS000002.lbsi"), QStringLiteral("AREA7001.lbsi")};
        EXPECT_EQ(dialog.Name().text(), names[onBefore]);
        dialog.Touch(Prefix);
        EXPECT_EQ(dialog.Name().text(),
                  onBefore ? QStringLiteral("BS001.lbsi") : QStringLiteral("AREA7000002.lbsi"));
        dialog.Touch(Cancel);
    }
}

TEST_F(FileDialogs, InstrumentAsksBeforeItReplacesAFile) {
    KeyRouter router(qApp);
    InstrumentDialog dialog(&window, Options());
    dialog.Create();
    dialog.Name().setText(QStringLiteral("BS000001.lbsi"));
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Escape}) { // in haste
        QTimer::singleShot(0, qApp,
                           [key] { QTest::keyClick(QApplication::activeModalWidget(), key); });
        dialog.Touch(Save);
        EXPECT_TRUE(dialog.isVisible());
    }
    AnswerNext(0);
    QTest::keyClick(&dialog, Qt::Key_F12);
    EXPECT_EQ(dialog.result(), IDOK);
}

TEST_F(FileDialogs, AskAgainWhereAColleagueHasJustSaved) {
    InstrumentDialog dialog(&window, Options());
    dialog.Create();
    dialog.Name().setText(QStringLiteral("BS000001.lbsi"));
    const BoxReader questions; // says Yes
    QTimer::singleShot(0, qApp, [this] {
        ASSERT_TRUE(OpenBox());
        QFile file(In("BS000001.lbsi"));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("his evaluation") > 0);
    });
    dialog.Touch(Save);
    EXPECT_EQ(questions.Texts.size(), 2);
    EXPECT_EQ(dialog.result(), IDOK);
}

TEST_F(FileDialogs, F11ConfirmsAndAMissingFileIsToldInOurOwnBox) {
    const BoxReader boxes;
    QTimer::singleShot(0, qApp, [] {
        auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        EXPECT_TRUE(dialog->findChild<QTreeView*>()->isColumnHidden(2)) << "types are unknown";
        auto* edit = dialog->findChild<QLineEdit*>();
        for (const char* name : {"", " ", "gone.lbsi", "BS000001.lbsi"}) {
            edit->setText(name);
            QTest::keyClick(edit, Qt::Key_F11);
        }
        if (dialog->isVisible())
            dialog->reject();
    });
    EXPECT_EQ(ShowOpenFileDialog(&window, Options()), In("BS000001.lbsi"));
    EXPECT_EQ(boxes.Texts, QStringList(In("gone.lbsi") + "\nFile does not exist."));
}

TEST_F(FileDialogs, AFileOpensUnderTheNameThatWasTypedWhenItWasSaved) {
    const auto type = [](const char* name,
                         QDialogButtonBox::StandardButton button = QDialogButtonBox::NoButton) {
        QTimer::singleShot(0, qApp, [=] {
            auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            auto* edit = dialog->findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
            edit->selectAll();
            QTest::keyClicks(edit, QString::fromLatin1(name));
            if (button)
                QTest::mouseClick(dialog->findChild<QDialogButtonBox*>()->button(button),
                                  Qt::LeftButton);
            else
                QTest::keyClick(edit, Qt::Key_Return);
            if (dialog->isVisible())
                dialog->reject();
        });
    };
    const FileKind alone{"Settings", "prms"}, ofTemplates{"Template", "prmt"};
    FileDialogOptions either = Options();
    either.Kinds = {{"Settings", "prms", {"prmt"}}};
    for (const auto& [name, kind] : {std::pair("seam 3", alone), {"seam 4", ofTemplates}}) {
        FileDialogOptions one = Options();
        one.Kinds = {kind};
        type(name);
        const auto path = ShowSaveFileDialog(&window, one);
        ASSERT_TRUE(path);
        QFile file(*path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        for (const auto button : {QDialogButtonBox::NoButton, QDialogButtonBox::Open}) {
            type(name, button);
            EXPECT_EQ(ShowOpenFileDialog(&window, either), path);
        }
    }
}

TEST_F(FileDialogs, WaitForNoSilentDrive) {
    const QDir home(folder.path());
    for (const char* name : {"beside", "results", "shown"})
        ASSERT_TRUE(home.mkdir(QLatin1String(name)));
    const SilentDrive beside(In("beside"));
    if (!beside.IsMounted)
        GTEST_SKIP() << "This system lets us mount nothing";
    const auto back = qScopeGuard([here = QDir::currentPath()] { QDir::setCurrent(here); });
    QDir::setCurrent(folder.path()); // as the desktop starts a program at home
    const auto saveIn = [&](const QString& place) {
        FileDialogOptions options = Options();
        options.Folder = place;
        return ShowSaveFileDialog(&window, options);
    };
    QFile file(In("shown/plate.lbsi"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    QSettings(QSettings::UserScope, QStringLiteral("QtProject")) // by whichever program
        .setValue(QStringLiteral("FileDialog/lastVisited"), QUrl::fromLocalFile(In("beside")));
    constexpr int ListersTime = 300; // until it waits for the drive, if that is asked
    const ImpatientOperator impatient;
    DialogScript inspector;
    inspector.In<QFileDialog>([&](QFileDialog& dialog) {
        const auto wait = inspector.Hold();
        QTest::qWait(ListersTime);
        dialog.setDirectory(In("shown"));
        EXPECT_TRUE(
            ListedFile(*dialog.findChild<QTreeView*>(), QStringLiteral("plate.lbsi")).isValid());
        const BoxReader told;
        auto* edit = dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
        edit->selectAll();
        QTest::keyClicks(edit, In("beside/plate"));
        QTest::keyClick(edit, Qt::Key_Return);
        EXPECT_EQ(told.Texts.size(), 1);
        dialog.setDirectory(folder.path()); // where the drive is listed
        QTest::qWait(ListersTime);
        dialog.reject();
    });
    EXPECT_EQ(saveIn(In("results")), std::nullopt);

    std::optional<SilentDrive> shown;
    inspector
        .In<QFileDialog>([&](QFileDialog& dialog) {
            const auto wait = inspector.Hold();
            ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
            auto* edit = dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
            edit->setText(In("shown/seam.lbsi"));
            shown.emplace(In("shown"));
            QTest::mouseClick(dialog.windowHandle(), Qt::LeftButton, {},
                              edit->geometry().bottomRight() - QPoint(5, 5));
            for (const auto key : {Qt::Key_Shift, Qt::Key_B, Qt::Key_Backspace, Qt::Key_A})
                QTest::keyClick(dialog.windowHandle(), key);
            ASSERT_TRUE(dialog.isVisible()) << "letters are lost";
            QTest::keyClick(dialog.windowHandle(), Qt::Key_Return);
        })
        .In<QFileDialog>([&](QFileDialog& dialog) {
            EXPECT_EQ(dialog.directory().path(), Paths::ResultsRoot());
            EXPECT_EQ(dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"))->text(),
                      QStringLiteral("seam.lbsia"));
            dialog.reject();
        });
    EXPECT_EQ(saveIn(In("shown")), std::nullopt);

    CurrentStation().IsInstrument = true;
    inspector.In<CFileDialogEx>([&](CFileDialogEx& dialog) {
        const auto wait = inspector.Hold();
        QTest::qWait(ListersTime);
        dialog.reject();
    });
    EXPECT_EQ(saveIn(folder.path()), std::nullopt);
}

TEST_F(FileDialogs, WaitForNoDriveThatFallsSilentBehindAQuestion) {
    std::optional<SilentDrive> drive;
    DialogScript inspector;
    inspector.ChooseFile(QStringLiteral("BS000001")).In<CNoticeBox>([&](CNoticeBox& question) {
        drive.emplace(folder.path());
        PressButton(question, 0);
    });
    EXPECT_EQ(ShowSaveFileDialog(&window, Options()), In("BS000001.lbsi"));
}

TEST_F(FileDialogs, WaitForNoSilentDriveThatAnotherOneShows) {
    QSettings(QSettings::UserScope, QStringLiteral("QtProject")) // by whichever program
        .setValue(QStringLiteral("FileDialog/sidebarWidth"), 99);
    FileDialogOptions results = Options();
    results.Folder = Paths::ResultsRoot();
    QWidget other;
    std::optional<SilentDrive> shown;
    DialogScript inspector;
    inspector
        .In<QFileDialog>([&](QFileDialog& dialog) {
            shown.emplace(folder.path());
            EXPECT_EQ(ShowSaveFileDialog(&other, results), std::nullopt);
            dialog.reject();
        })
        .Cancel();
    EXPECT_EQ(ShowSaveFileDialog(&window, Options()), std::nullopt);
}

TEST_F(FileDialogs, AFileThatIsFoundLateIsListed) {
    QTimer::singleShot(0, qApp, [this] {
        auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        const auto& list = *dialog->findChild<QTreeView*>();
        EXPECT_TRUE(ListedFile(list, QStringLiteral("BS000001.lbsi")).isValid());
        QTest::qWait(100); // the list has been sorted
        QFile late(In("late.lbsi"));
        EXPECT_TRUE(late.open(QIODevice::WriteOnly));
        EXPECT_TRUE(ListedFile(list, QStringLiteral("late.lbsi")).isValid());
        dialog->reject();
    });
    EXPECT_EQ(ShowOpenFileDialog(&window, Options()), std::nullopt);
}

TEST_F(FileDialogs, ANameMayBeginWithThatOfAFolder) {
    ASSERT_TRUE(QDir(folder.path()).mkdir(QStringLiteral("Seam")));
    QTimer::singleShot(0, qApp, [] {
        auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        auto* edit = dialog->findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
        edit->selectAll();
        dialog->findChild<QTreeView*>()->setFocus();
        QTest::keyClicks(edit, QStringLiteral("Seam 3"));
        dialog->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Save)->click();
        if (dialog->isVisible())
            dialog->reject();
    });
    EXPECT_EQ(ShowSaveFileDialog(&window, Options()),
              folder.filePath(QStringLiteral("Seam 3.lbsi")));
}

TEST_F(FileDialogs, OneClickSavesAlsoWhereOtherNamesBeginSo) {
    QFile other(In("Seam 3.lbsi"));
    ASSERT_TRUE(other.open(QIODevice::WriteOnly));
    QTimer::singleShot(0, qApp, [] {
        auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        EXPECT_TRUE(
            ListedFile(*dialog->findChild<QTreeView*>(), QStringLiteral("Seam 3.lbsi")).isValid());
        auto* edit = dialog->findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
        edit->selectAll();
        QTest::keyClicks(edit, QStringLiteral("Seam"));
        QTest::qWait(100); // a list of proposals would open, and keep the click
        const auto* save = dialog->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Save);
        QTest::mouseClick(dialog->windowHandle(), Qt::LeftButton, {},
                          save->mapTo(dialog, save->rect().center()));
        if (dialog->isVisible())
            dialog->reject();
    });
    EXPECT_EQ(ShowSaveFileDialog(&window, Options()), In("Seam.lbsi"));
}

TEST_F(FileDialogs, AnInchMarkIsPartOfTheName) {
    const QString name = QStringLiteral("Pipe 12\" seam 3.lbsi");
    const auto answer = [](std::function<void(QFileDialog&)> choose) {
        QTimer::singleShot(0, qApp, [choose] {
            auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            choose(*dialog);
            if (dialog->isVisible())
                dialog->reject();
        });
    };
    answer([](QFileDialog& dialog) {
        auto* edit = dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
        edit->selectAll();
        QTest::keyClicks(edit, QStringLiteral("Pipe 12\" seam 3"));
        QTest::keyClick(edit, Qt::Key_Return);
    });
    EXPECT_EQ(ShowSaveFileDialog(&window, Options()), folder.filePath(name));

    QFile file(folder.filePath(name));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    answer([&](QFileDialog& dialog) {
        auto* list = dialog.findChild<QTreeView*>();
        const QModelIndex item = ListedFile(*list, name);
        ASSERT_TRUE(item.isValid());
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualRect(item).center());
        QTest::mouseClick(dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Open),
                          Qt::LeftButton);
    });
    EXPECT_EQ(ShowOpenFileDialog(&window, Options()), file.fileName());

    InstrumentDialog dialog(&window, Options());
    dialog.Create();
    dialog.Name().clear();
    QTest::keyClicks(&dialog.Name(), name);
    EXPECT_EQ(dialog.Path(), file.fileName());
}
