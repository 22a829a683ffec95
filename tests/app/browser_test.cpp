#include "app/browser.h"
#include "app/navigation.h"
#include "app/settings_menu.h"
#include "app_test_support.h"
#include "foundation/language.h"
#include "foundation/registry.h"
#include "support/silent_drive.h"
#include "support/wait_until.h"
#include "tools/color_representation.h"
#include "ui/buttons.h"

#include <QDir>
#include <QListWidget>
#include <QMimeData>
#include <QPointer>
#include <QTemporaryDir>
#include <QTest>
#include <QWindow>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

struct Requests : INavigator {
    std::vector<std::tuple<int, int, QString>> Heard;
    void Navigate(QWidget* screen, ScreenCode code, int result) override {
        Heard.emplace_back(int(code), result, dynamic_cast<IScreen*>(screen)->FilePath());
    }
    Provide<INavigator> provide{*this};
};

class Browser : public testing::Test {
protected:
    Browser() { house.preferences.SetDefaultFolder(ScanStage::Browser, folder.path()); }
    void Write(const QString& name) const {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    }
    static QStringList Names(const CPPBrowser& browser) {
        const QAbstractItemModel* files = browser.Control<CFileListCtrl>(1015).model();
        QStringList names;
        for (int row = 0; row < files->rowCount(); ++row)
            names << files->index(row, 0).data().toString();
        return names;
    }

    AppHouse house;
    Requests requests;
    QTemporaryDir folder;
};

} // namespace

TEST_F(Browser, ListsWhatItCanOpenInTheOrderInWhichPeopleCount) {
    for (const char* name : {"scan10.lbsi", "Scan2.LBSI", "old.lbsi.bak", "lbsi", ".hidden.lbsi",
                             "list.lbdf", "notes.txt"})
        Write(QLatin1String(name));
    CPPBrowser browser;
    browser.show();
    EXPECT_EQ(Names(browser),
              QStringList({QStringLiteral("list.lbdf"), QStringLiteral("Scan2.LBSI"),
                           QStringLiteral("scan10.lbsi")}));
    const auto& files = browser.Control<CFileListCtrl>(1015);
    EXPECT_EQ(files.model()->index(1, 1).data().toString(),
              QStringLiteral("KAVORN Pelvista B-Scan Inspection"));
    EXPECT_EQ(files.GetSelectedPath(), folder.filePath(QStringLiteral("list.lbdf")));
}

TEST_F(Browser, FollowsTheDiskAndKeepsTheSelection) {
    Write(QStringLiteral("b.lbsi"));
    CPPBrowser browser;
    browser.show();
    Write(QStringLiteral("a.lbsi"));
    QDir(folder.path()).mkdir(QStringLiteral("New"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return Names(browser).size() == 2; }, 3000));
    const auto& files = browser.Control<CFileListCtrl>(1015);
    EXPECT_EQ(files.GetSelectedPath(), folder.filePath(QStringLiteral("b.lbsi")));
    EXPECT_EQ(browser.Control<CFSTree>(1165).currentItem()->childCount(), 1);
    QFile::remove(folder.filePath(QStringLiteral("b.lbsi")));
    EXPECT_TRUE(QTest::qWaitFor([&] { return Names(browser).size() == 1; }, 3000));
    EXPECT_EQ(files.GetSelectedPath(), folder.filePath(QStringLiteral("a.lbsi")));
}

TEST_F(Browser, TheSelectedFileStaysWhereItIsWhileOthersCome) {
    for (int i = 0; i < 100; ++i)
        Write(QStringLiteral("plate %1.lbsi").arg(i));
    CPPBrowser browser;
    browser.show();
    auto& files = browser.Control<CFileListCtrl>(1015);
    files.setCurrentIndex(files.model()->index(50, 0));
    const int before = files.visualRect(files.currentIndex()).top();
    for (int i = 0; i < 30; ++i)
        Write(QStringLiteral("line %1.lbsi").arg(i));
    ASSERT_TRUE(QTest::qWaitFor([&] { return Names(browser).size() == 130; }, 3000));
    EXPECT_EQ(files.visualRect(files.currentIndex()).top(), before);
}

TEST_F(Browser, TellsTheDatesOfTheFolderThatIsShown) {
    for (const QString day : {"1", "2"}) {
        QDir(folder.path()).mkdir(day);
        QFile file(folder.filePath(day + "/a.lbsi"));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.setFileTime(QDate(2020, 1, day.toInt()).startOfDay(),
                         QFileDevice::FileModificationTime);
    }
    CPPBrowser browser;
    browser.show();
    for (const QString day : {"1", "2"}) {
        browser.Control<CFSTree>(1165).SelectPath(folder.filePath(day));
        const QAbstractItemModel& files = *browser.Control<CFileListCtrl>(1015).model();
        EXPECT_EQ(files.index(0, 2).data().toString().section('-', 0, 0), day);
    }
}

TEST_F(Browser, ShowsTheParentOfAFolderThatIsGone) {
    QDir(folder.path()).mkpath(QStringLiteral("Job"));
    CPPBrowser browser;
    browser.show();
    auto& tree = browser.Control<CFSTree>(1165);
    QTreeWidgetItem* job = tree.currentItem()->child(0);
    tree.currentItem()->setExpanded(true);
    QTest::qWait(300); // what the watcher has to say about it is over
    ASSERT_EQ(tree.currentItem()->child(0), job);
    QDir(folder.path()).rmdir(QStringLiteral("Job"));
    tree.setCurrentItem(job); // before the tree has heard of it
    EXPECT_TRUE(QTest::qWaitFor([&] { return tree.SelectedFolder() == folder.path(); }, 3000));
    EXPECT_EQ(tree.currentItem()->childCount(), 0);
}

TEST_F(Browser, StaysInItsFolderWhileTheDriveIsSilent) {
    if (unshare(CLONE_NEWNS) != 0 ||
        mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
        mount("/dev/stick", "/mnt", "tmpfs", 0, nullptr) != 0)
        GTEST_SKIP() << "This system lets us mount nothing";
    const QString job = QStringLiteral("/mnt/job");
    QDir().mkdir(job);
    house.preferences.SetDefaultFolder(ScanStage::Browser, job);
    CPPBrowser browser;
    browser.show();
    auto& tree = browser.Control<CFSTree>(1165);
    EXPECT_EQ(tree.SelectedFolder(), job);
    QEvent back(QEvent::WindowActivate);
    {
        const SilentDrive silent(QStringLiteral("/mnt"));
        QApplication::sendEvent(&tree, &back);
        EXPECT_EQ(tree.SelectedFolder(), job);
    }
    EXPECT_EQ(umount2("/mnt", MNT_DETACH), 0);
    QApplication::sendEvent(&tree, &back);
    EXPECT_NE(tree.SelectedFolder(), job) << "it was taken out";
}

TEST_F(Browser, WaitsForNoSilentDrive) {
    const QDir home(folder.path());
    for (const char* name : {"beside", "shown"})
        ASSERT_TRUE(home.mkdir(name));
    QFile::link(QStringLiteral("beside"), home.filePath(QStringLiteral("link")));
    Write(QStringLiteral("shown/a.lbsi"));
    house.preferences.SetDefaultFolder(ScanStage::Browser, home.filePath(QStringLiteral("shown")));
    std::optional<SilentDrive> beside(std::in_place, home.filePath(QStringLiteral("beside")));
    if (!beside->IsMounted)
        GTEST_SKIP() << "This system lets us mount nothing";
    CPPBrowser browser;
    browser.show();
    auto& tree = browser.Control<CFSTree>(1165);
    const QTreeWidgetItem& all = *tree.currentItem()->parent();
    ASSERT_EQ(all.childCount(), 3);
    EXPECT_TRUE(all.child(0)->isDisabled());
    EXPECT_TRUE(all.child(1)->isDisabled()) << "a link to it";
    EXPECT_EQ(Names(browser), QStringList("a.lbsi"));
    browser.grab();
    {
        const SilentDrive shown(home.filePath(QStringLiteral("shown")));
        browser.grab();
        tree.currentItem()->setExpanded(true);
        EXPECT_EQ(Names(browser), QStringList("a.lbsi"));
        const BoxReader told;
        const ImpatientOperator impatient;
        QTest::keyClick(&browser, Qt::Key_Return);
        EXPECT_EQ(told.Texts.size(), 1);
        EXPECT_TRUE(requests.Heard.empty());
    }
    beside.reset();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !all.child(0)->isDisabled(); }, 10000));
}

TEST_F(Browser, BeginsBehindALinkBesideASilentDrive) {
    const QDir home(folder.path());
    for (const char* name : {"data", "data/results", "data/share"})
        ASSERT_TRUE(home.mkdir(name));
    QFile::link(QStringLiteral("data"), home.filePath("documents"));
    const SilentDrive silent(home.filePath("data/share"));
    if (!silent.IsMounted)
        GTEST_SKIP() << "This system lets us mount nothing";
    const QString results = home.filePath("documents/results");
    house.preferences.SetDefaultFolder(ScanStage::Browser, results);
    CPPBrowser browser;
    browser.show();
    EXPECT_EQ(browser.Control<CFSTree>(1165).SelectedFolder(), results);
}

TEST_F(Browser, SelectsAFolderThatIsClickedWhileItsDriveIsSilent) {
    const QDir home(folder.path());
    for (const char* name : {"local", "share"})
        ASSERT_TRUE(home.mkdir(name));
    Write(QStringLiteral("share/a.lbsi"));
    house.preferences.SetDefaultFolder(ScanStage::Browser, home.filePath(QStringLiteral("local")));
    CPPBrowser browser;
    browser.show();
    auto& tree = browser.Control<CFSTree>(1165);
    QTreeWidgetItem* share = tree.currentItem()->parent()->child(1);
    {
        const SilentDrive silent(home.filePath(QStringLiteral("share")));
        if (!silent.IsMounted)
            GTEST_SKIP() << "This system lets us mount nothing";
        QTest::mouseClick(tree.viewport(), Qt::LeftButton, {}, tree.visualItemRect(share).center());
        EXPECT_TRUE(share->isDisabled());
        EXPECT_TRUE(tree.selectedItems().isEmpty()) << "nor are any files shown";
    }
    EXPECT_TRUE(QTest::qWaitFor([&] { return !Names(browser).isEmpty(); }, 10000));
    EXPECT_EQ(tree.selectedItems(), QList{share}) << "whose files are shown";
}

TEST_F(Browser, ShowsWhatIsThereWhenAFolderGetsAnotherName) {
    QDir(folder.path()).mkpath(QStringLiteral("Job/Weld"));
    Write(QStringLiteral("Job/Weld/a.lbsi"));
    CPPBrowser browser;
    browser.show();
    auto& tree = browser.Control<CFSTree>(1165);
    ASSERT_TRUE(tree.SelectPath(folder.filePath(QStringLiteral("Job/Weld"))));
    ASSERT_EQ(Names(browser).size(), 1);
    QDir(folder.path()).rename(QStringLiteral("Job"), QStringLiteral("Job 7"));
    ASSERT_TRUE(QTest::qWaitFor([&] { return tree.SelectedFolder() == folder.path(); }, 3000));
    EXPECT_EQ(tree.currentItem()->child(0)->text(0), QStringLiteral("Job 7"));
    EXPECT_TRUE(Names(browser).isEmpty());
}

TEST_F(Browser, FindsFilesWithTheKeyboard) {
    for (const char* name : {"Plate 1.lbsi", "Plate 2.lbsi", "Weld 1.lbsi", "Weld 2.lbsi"})
        Write(QLatin1String(name));
    CPPBrowser browser;
    browser.show();
    auto& files = browser.Control<CFileListCtrl>(1015);
    files.setFocus();
    const auto selected = [&] { return QFileInfo(files.GetSelectedPath()).completeBaseName(); };
    const QRect date = files.visualRect(files.model()->index(0, 2));
    QTest::mouseClick(files.viewport(), Qt::LeftButton, {}, date.center());
    QTest::keyClicks(&files, QStringLiteral("we"));
    EXPECT_EQ(selected(), QStringLiteral("Weld 1"));
    QTest::keyClick(&files, Qt::Key_End);
    EXPECT_EQ(selected(), QStringLiteral("Weld 2"));
    QTest::keyClick(&files, Qt::Key_Home);
    EXPECT_EQ(selected(), QStringLiteral("Plate 1"));
}

TEST_F(Browser, BeginsWithTheFilesWhereThereAreAny) {
    const auto hasKeys = [](int list) {
        CPPBrowser browser;
        browser.show();
        return browser.focusWidget() == browser.FindControl(list);
    };
    EXPECT_TRUE(hasKeys(1165));
    Write(QStringLiteral("a.lbsi"));
    EXPECT_TRUE(hasKeys(1015));
}

TEST_F(Browser, OpensByButtonDoubleClickEnterAndDrop) {
    Write(QStringLiteral("a.lbsi"));
    Write(QStringLiteral("strip.lfft"));
    CPPBrowser browser;
    browser.show();
    auto& files = browser.Control<CFileListCtrl>(1015);
    const QPoint first = files.visualRect(files.model()->index(0, 0)).center();
    QTest::mouseClick(&browser.Control<CSmallButton>(1034), Qt::LeftButton);
    QTest::mouseClick(files.viewport(), Qt::LeftButton, {}, first);
    QTest::mouseDClick(files.viewport(), Qt::LeftButton, {}, first);
    QTest::keyClick(&files, Qt::Key_Return);
    const QPoint nothing(first.x(), files.viewport()->height() - 5);
    QTest::mouseClick(files.viewport(), Qt::LeftButton, {}, nothing);
    QTest::mouseDClick(files.viewport(), Qt::LeftButton, {}, nothing);
    const QString a = folder.filePath(QStringLiteral("a.lbsi"));
    EXPECT_EQ(files.GetSelectedPath(), a) << "a click beside the files keeps the selection";
    EXPECT_TRUE(files.selectionModel()->isRowSelected(0)) << "and shows it";
    EXPECT_EQ(requests.Heard, decltype(requests.Heard)(3, {40, 2, a}));

    requests.Heard.clear();
    const auto drop = [&](const QStringList& names) {
        QMimeData data;
        QList<QUrl> urls;
        for (const QString& name : names)
            urls << QUrl::fromLocalFile(folder.filePath(name));
        data.setUrls(urls);
        QDragEnterEvent enter({}, Qt::CopyAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(&browser, &enter);
        QDropEvent event({}, Qt::CopyAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(&browser, &event);
    };
    drop({QStringLiteral("a.lbsi"), QStringLiteral("strip.lfft")});
    drop({QStringLiteral("missing.lbsi")});
    drop({QStringLiteral("strip.lfft")});
    EXPECT_EQ(requests.Heard,
              decltype(requests.Heard)(1, {40, 2, folder.filePath(QStringLiteral("strip.lfft"))}));
}

TEST_F(Browser, RemembersItsFolderAndPlace) {
    QDir(folder.path()).mkpath(QStringLiteral("Job/Weld"));
    QDir(folder.path()).mkpath(QStringLiteral("Job 2"));
    const QString weld = folder.filePath(QStringLiteral("Job/Weld"));
    {
        CPPBrowser browser;
        browser.show();
        EXPECT_TRUE(browser.isMaximized());
        browser.showNormal();
        browser.setGeometry(40, 50, 610, 420);
        auto& tree = browser.Control<CFSTree>(1165);
        EXPECT_FALSE(tree.SelectPath(folder.filePath(QStringLiteral("Jo"))));
        EXPECT_TRUE(tree.SelectPath(weld + u'/'));
    }
    CPPBrowser browser;
    browser.show();
    EXPECT_EQ(browser.Control<CFSTree>(1165).SelectedFolder(), weld);
    EXPECT_FALSE(browser.isMaximized());
    EXPECT_EQ(browser.geometry(), QRect(40, 50, 610, 420));
}

TEST_F(Browser, FillsADesktopThatForgetsItWhileTheWindowOpens) {
    CPPBrowser browser;
    browser.winId();
    QObject::connect(
        browser.windowHandle(), &QWindow::visibleChanged, &browser,
        [&] { browser.setWindowState(Qt::WindowNoState); }, Qt::SingleShotConnection);
    browser.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&browser));
    EXPECT_TRUE(browser.isMaximized());

    browser.showNormal();
    QWidget other;
    other.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&other));
    browser.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&browser));
    EXPECT_FALSE(browser.isMaximized()) << "the operator has made it smaller";
}

TEST_F(Browser, AClosedFolderTakesTheSelectionFromItsSubfolders) {
    QDir(folder.path()).mkpath(QStringLiteral("Job/Weld"));
    CFSTree tree;
    ASSERT_TRUE(tree.SelectPath(folder.filePath(QStringLiteral("Job/Weld"))));
    tree.currentItem()->parent()->parent()->setExpanded(false);
    EXPECT_EQ(tree.SelectedFolder(), folder.path());
}

// --- Leaving and settings

namespace {
struct FileWindow : CBaseDialog, IScreen {
    FileWindow() : CBaseDialog({.Size = {100, 50}}) {
        setWindowTitle(QStringLiteral("Weld 7"));
        show();
    }
    void OnCancel() override {
        if (!Unsaved)
            CBaseDialog::OnCancel();
    }
    void OnLanguageChanged() override { Told << LangText(Text::Yes); }
    void OnUnitChanged() override { Told << QString::number(int(GetAppPreferences().MeasUnit)); }
    bool Unsaved = true;
    QStringList Told;
};
} // namespace

TEST_F(Browser, EndsTheProgramOnlyWhenEveryWindowCloses) {
    BoxReader boxes;
    CNavigation navigation;
    int ended = 0;
    QObject::connect(&navigation, &CNavigation::Ended, [&] { ++ended; });
    navigation.OpenBrowser();
    const auto widgets = QApplication::topLevelWidgets();
    const QPointer<QWidget> browser = *std::ranges::find_if(
        widgets, [](QWidget* widget) { return qobject_cast<CPPBrowser*>(widget); });
    FileWindow file;
    browser->close();
    const auto told = [&](int count) {
        return WaitUntil([&] { return boxes.Texts.size() >= count && !OpenBox(); });
    };
    ASSERT_TRUE(told(1));
    ASSERT_TRUE(browser && browser->isVisible());
    EXPECT_EQ(ended, 0);
    ASSERT_EQ(boxes.Texts.size(), 1);
    EXPECT_TRUE(boxes.Texts[0].endsWith(QStringLiteral("Weld 7")));
    file.Unsaved = false;
    QTest::keyClick(browser, Qt::Key_Escape);
    EXPECT_FALSE(WaitUntil([&] { return !file.isVisible() || !browser->isEnabled(); }, 50));
    {
        CBaseDialog question({.Size = {50, 20}}, &file);
        question.setWindowModality(Qt::WindowModal);
        question.show();
        browser->close();
        ASSERT_TRUE(told(2));
        EXPECT_TRUE(file.isVisible()) << "the operator has not answered yet";
    }
    browser->close();
    EXPECT_TRUE(WaitUntil([&] { return !browser && ended > 0; }));
    EXPECT_FALSE(file.isVisible());
    EXPECT_EQ(ended, 1);
}

TEST_F(Browser, EscThatWasMeantForTheWindowBeforeDoesNotEndTheProgram) {
    CNavigation navigation;
    int ended = 0;
    QObject::connect(&navigation, &CNavigation::Ended, [&] { ++ended; });
    navigation.OpenBrowser();
    QWidget* browser = NavigationScreen();
    CBaseDialog last({.Size = {100, 50}});
    last.Create();
    last.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&last));
    QTest::keyClick(&last, Qt::Key_Escape);
    browser->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(browser));
    for (int press = 0; press < 5; ++press) {
        QTest::keyClick(browser, Qt::Key_Escape);
        QTest::qWait(200);
    }
    EXPECT_EQ(ended, 0);
    QTest::qWait(800);
    QTest::keyClick(browser, Qt::Key_Escape);
    EXPECT_TRUE(WaitUntil([&] { return ended > 0; }));
}

TEST_F(Browser, ShowsAnotherLanguageInEveryWindowAtOnce) {
    CPPBrowser browser;
    browser.SetUp({.Code = ScreenCode::Browser});
    browser.show();
    FileWindow file;
    CDLG_PPSettings menu(&browser);
    menu.show();
    CLangDlg languages(&menu);
    languages.show();
    auto& list = languages.Control<QListWidget>(1015);
    list.setCurrentRow(1);
    const QImage chosen = list.viewport()->grab().toImage();
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.viewport()->rect().bottomLeft());
    EXPECT_EQ(list.viewport()->grab().toImage(), chosen) << "a touch beside them";
    EXPECT_EQ(browser.Control<CSmallButton>(1034).text(), QStringLiteral("Öffnen"));
    EXPECT_EQ(menu.Control<CLargeButton>(1051).text(), QStringLiteral("Sprache"));
    EXPECT_EQ(file.Told, QStringList(QStringLiteral("Ja")));
    house.texts.SelectLanguage({});
    house.texts.LoadLanguageChoice();
    EXPECT_EQ(house.texts.CurrentLanguage(), 1) << "the choice is remembered";
}

TEST_F(Browser, EachUnitHasSettingsOfItsOwn) {
    const QString family = QStringLiteral("KAVORN\\PELVISTA\\");
    CRegistry(family).WriteString(QStringLiteral("LangName"), QStringLiteral("Deutsch"));
    CRegistry(family + QLatin1String("PPBrowser")).WriteInt(QStringLiteral("IsMaximized"), 0);
    house.channels.GetChannelSettings(1)->SetParamValue(Param::Gain, 44);
    house.channels.GetChannelSettings(1)->SaveToRegistry(QStringLiteral("BScan\\VEX7-4"));
    const CRegistry channel(family + QLatin1String("BScan\\VEX7-4"));
    ASSERT_TRUE(channel.Exists());
    CColorRepresentation colors;
    colors.ColorPaletteNum = 3;
    colors.SaveToRegistry(QStringLiteral("BScan"));
    house.preferences.AScanColor = 2;
    FileWindow file;

    ChangeUnit(LengthUnit::Inches);
    EXPECT_FALSE(channel.Exists());
    colors = {};
    colors.LoadFromRegistry(QStringLiteral("BScan"));
    EXPECT_EQ(colors.ColorPaletteNum, 3);
    EXPECT_TRUE(CRegistry(family + QLatin1String("PPBrowser")).Exists());
    QString language;
    CRegistry(family).ReadString(QStringLiteral("LangName"), language);
    EXPECT_EQ(language, QStringLiteral("Deutsch"));
    const CAppPreferences stored;
    EXPECT_EQ(stored.MeasUnit, LengthUnit::Inches);
    EXPECT_EQ(stored.AScanColor, 2);
    EXPECT_EQ(stored.GetDefaultFolder(ScanStage::Browser), folder.path());
    EXPECT_EQ(house.channels.GetChannelSettings(1)->MetricUnit, LengthUnit::Inches);
    EXPECT_EQ(file.Told, QStringList(QStringLiteral("1")));

    CPulrec& live = *house.channels.GetChannelSettings(1);
    live.SetParamValue(Param::Gain, 33);
    live.SaveToRegistry(QStringLiteral("BScan\\VEX7-4"));
    const auto storedGain = [&](LengthUnit unit) {
        ChangeUnit(unit);
        live.LoadFromRegistry(QStringLiteral("BScan\\VEX7-4"));
        return live.GetParamFloat(Param::Gain);
    };
    EXPECT_EQ(storedGain(LengthUnit::Millimetres), 44);
    EXPECT_EQ(storedGain(LengthUnit::Inches), 33);
}
