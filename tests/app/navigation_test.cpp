#include "app/file_types.h"
#include "app/navigation.h"
#include "app_test_support.h"

#include <QProcess>
#include <QTemporaryFile>
#include <QTest>

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <set>

using testing::ElementsAre;

// --- The table

TEST(NavigationTable, EveryTargetIsBuilt) {
    std::set<ScreenId> targets{ScreenId::PrinterChoice, ScreenId::StripsOrientation,
                               ScreenId::ExternalTrigger, ScreenId::ZeroCalibration};
    for (const NavigationRow& row : NavigationTable())
        for (const NavigationAction& action : row.Actions)
            targets.insert(action.Screen);
    for (const FileType& type : FileTypes())
        targets.insert(type.Screen);
    targets.erase(ScreenId::None);
    EXPECT_GT(targets.size(), 40u);
    for (const ScreenId id : targets)
        EXPECT_TRUE(Screens().contains(id)) << "screen " << int(id);
}

TEST(NavigationTable, EveryScreenThatItOpensCanBeLeft) {
    std::set<ScreenCode> codes;
    for (const NavigationRow& row : NavigationTable())
        codes.insert(row.Code);
    for (const NavigationRow& row : NavigationTable())
        for (const NavigationAction& action : row.Actions)
            if (action.What == NavigationAction::Open) {
                EXPECT_TRUE(codes.contains(action.Opening.Code))
                    << int(row.Code) << ", " << row.Result << " opens " << int(action.Opening.Code);
            }
    for (const FileType& type : FileTypes())
        EXPECT_TRUE(type.Screen == ScreenId::None || codes.contains(type.Code)) << type.Extension;
}

TEST(NavigationTable, OpensOnlyScreensThatCanLeaveAgain) {
    const AppHouse house;
    for (const NavigationRow& row : NavigationTable())
        for (const NavigationAction& action : row.Actions) {
            const auto screen = Screens().find(action.Screen);
            if (action.What == NavigationAction::Open && screen != Screens().end()) {
                EXPECT_TRUE(dynamic_cast<IScreen*>(screen->second().get()))
                    << int(row.Code) << ", " << row.Result;
            }
        }
}

TEST(NavigationTable, HasOneStepForEachRequest) {
    std::set<std::pair<ScreenCode, int>> requests;
    for (const NavigationRow& row : NavigationTable())
        EXPECT_TRUE(requests.insert({row.Code, row.Result}).second)
            << int(row.Code) << ", " << row.Result;
    EXPECT_EQ(FindNavigationRow(ScreenCode::SettingsFile, 5),
              FindNavigationRow(ScreenCode::SettingsFile, 0));
    EXPECT_EQ(FindNavigationRow(ScreenCode::BScanPP, 3), nullptr);
}

// --- The engine

namespace {

QStringList events;

template <ScreenId Id>
struct Screen : CBaseDialog, IScreen {
    Screen() : CBaseDialog({.Size = {100, 50}}) { events << Name() + QLatin1String(" made"); }
    ~Screen() override { events << Name() + QLatin1String(" gone"); }
    static QString Name() { return QString::number(int(Id)); }
    void OpenFile(const FileOpened& opened) override {
        if (Setup().Path.contains(QLatin1String("slow")))
            return QTimer::singleShot(300, this, [opened] { opened(ResultCode::Ok); });
        opened(Setup().Path.contains(QLatin1String("bad")) ? ResultCode::Damaged : ResultCode::Ok);
    }
};

template <ScreenId Id>
std::unique_ptr<CBaseDialog> MakeFake() {
    return std::make_unique<Screen<Id>>();
}

class Navigation : public testing::Test {
protected:
    Navigation() { events.clear(); }

    template <ScreenId Id>
    Screen<Id>* Shown() {
        for (QWidget* widget : QApplication::topLevelWidgets())
            if (auto* screen = dynamic_cast<Screen<Id>*>(widget); screen && screen->isVisible())
                return screen;
        return nullptr;
    }
    void TearDown() override {
        for (QWidget* widget : QApplication::topLevelWidgets())
            if (dynamic_cast<IScreen*>(widget))
                delete widget;
    }

    AppHouse house;
    const ScreenTable screens{
        {ScreenId::Browser, MakeFake<ScreenId::Browser>},
        {ScreenId::Channel, MakeFake<ScreenId::Channel>},
        {ScreenId::BScan, MakeFake<ScreenId::BScan>},
        {ScreenId::BScanPP, MakeFake<ScreenId::BScanPP>},
        {ScreenId::CScanXY, MakeFake<ScreenId::CScanXY>},
        {ScreenId::CScanXYPP, MakeFake<ScreenId::CScanXYPP>},
    };
    CNavigation navigation{screens};
};

QString Made(ScreenId id) {
    return QString::number(int(id)) + QLatin1String(" made");
}
QString Gone(ScreenId id) {
    return QString::number(int(id)) + QLatin1String(" gone");
}

} // namespace

TEST_F(Navigation, ClosesTheOldScreenBeforeItMakesTheNewOne) {
    OpenScreen(screens, ScreenId::BScan,
               {.Code = ScreenCode::BScan, .Path = QStringLiteral("/a/B1.lbsi")});
    events.clear();
    LeaveScreen(Shown<ScreenId::BScan>(), 2);
    EXPECT_TRUE(events.isEmpty()) << "a screen is never destroyed inside its own handler";
    QTest::qWait(50);
    EXPECT_EQ(events, QStringList({Gone(ScreenId::BScan), Made(ScreenId::BScanPP)}));
    const auto* recorded = Shown<ScreenId::BScanPP>();
    ASSERT_TRUE(recorded);
    EXPECT_EQ(recorded->Setup().Code, ScreenCode::BScanPP);
    EXPECT_EQ(recorded->Setup().Path, QStringLiteral("/a/B1.lbsi"));
    EXPECT_EQ(recorded->Setup().Scan, ScanStage::BScanPP);
}

TEST_F(Navigation, EntersAnFdbScanWithTrueFrequenciesBehindTheInterfaceGate) {
    LoadScanTypeSettings(QStringLiteral("FDBScan"));
    CPulrec& channel = GetActivePulrec();
    channel.SetChoice(DisplayMode::Spectrum);
    channel.ChangeParamValue(Param::USVelocity, 5920);
    channel.ChangeParamValue(Param::Range, 25); // 676 samples
    channel.ChangeParamValue(Param::IEActive, 1);
    channel.SaveToRegistry();
    OpenScreen(screens, ScreenId::BScan, {.Code = ScreenCode::ScansMenu});
    LeaveScreen(Shown<ScreenId::BScan>(), int(ScansResult::FDBScan));
    ASSERT_TRUE(QTest::qWaitFor([&] { return Shown<ScreenId::Channel>() != nullptr; }));
    EXPECT_EQ(channel.GetParamInt(Param::IEActive), 1);
    EXPECT_EQ(channel.GetTopFrequency(), 20) << "all its samples are shown";
}

TEST_F(Navigation, TakesOneRequestAtATime) {
    OpenScreen(screens, ScreenId::BScanPP, {.Code = ScreenCode::BScanPP});
    auto* screen = Shown<ScreenId::BScanPP>();
    LeaveScreen(screen, -1);
    LeaveScreen(screen, StageResult::ToBrowser);
    LeaveScreen(screen, 1);
    QTest::qWait(50);
    EXPECT_TRUE(Shown<ScreenId::Browser>());
    EXPECT_FALSE(Shown<ScreenId::BScan>());
}

TEST_F(Navigation, KeepsTheScreenUsableWhenNothingFollows) {
    OpenScreen(screens, ScreenId::BScanPP, {.Code = ScreenCode::BScanPP});
    auto* screen = Shown<ScreenId::BScanPP>();
    screen->setEnabled(false);
    LeaveScreen(screen, 77);
    EXPECT_TRUE(QTest::qWaitFor([&] { return screen->isEnabled(); }));
    EXPECT_EQ(Shown<ScreenId::BScanPP>(), screen);
}

TEST_F(Navigation, TakesTheNextRequestWhileAMessageWaits) {
    OpenScreen(screens, ScreenId::BScanPP, {.Code = ScreenCode::BScanPP, .Path = "/a/B1.labi"});
    auto* screen = Shown<ScreenId::BScanPP>();
    navigation.Navigate(screen, ScreenCode::BrowserNewWindow, BrowserResult::OpenFile); // refused
    QTimer watch;
    watch.callOnTimeout([&] {
        if (!OpenBox())
            return;
        watch.stop();
        LeaveScreen(screen, StageResult::ToBrowser); // the connection is lost, for example
    });
    watch.start(5);
    EXPECT_TRUE(QTest::qWaitFor([&] { return Shown<ScreenId::Browser>() != nullptr; }, 20'000));
    EXPECT_FALSE(OpenBox());
}

TEST_F(Navigation, AWindowRemembersItsFolderUnderItsOwnKind) {
    auto* browser =
        OpenScreen(screens, ScreenId::Browser, {.Code = ScreenCode::Browser, .Path = "/a/B1.lbsi"});
    navigation.Navigate(browser, ScreenCode::BrowserNewWindow, 0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return Shown<ScreenId::BScanPP>() != nullptr; }));
    navigation.OpenBrowser(); // the navigation goes its own ways meanwhile
    const QWidget dialog(Shown<ScreenId::BScanPP>(), Qt::Dialog);
    SetDefaultFolderOf(&dialog, "/a");
    EXPECT_EQ(house.preferences.GetDefaultFolder(ScanStage::BScanPP), "/a");
    EXPECT_EQ(house.preferences.GetDefaultFolder(ScanStage::Browser), "");
}

TEST_F(Navigation, ARecordedCScanLeavesTheFolderOfItsChannelsSettingsAlone) {
    const ScanStage stage = ScanStage::BScan;
    OpenScreen(screens, ScreenId::Channel, {.Code = ScreenCode::BScanChannel});
    LeaveScreen(Shown<ScreenId::Channel>(), StageResult::Next);
    ASSERT_TRUE(QTest::qWaitFor([&] { return Shown<ScreenId::BScan>() != nullptr; }));
    EXPECT_EQ(Shown<ScreenId::BScan>()->Setup().Scan, stage);
    house.preferences.SetDefaultFolder(stage, "/settings");
    navigation.Navigate(Shown<ScreenId::BScan>(), ScreenCode::MotorXY, PageResult::Next);
    ASSERT_TRUE(QTest::qWaitFor([&] { return Shown<ScreenId::CScanXYPP>() != nullptr; }));
    SetDefaultFolderOf(Shown<ScreenId::CScanXYPP>(), "/scans");
    EXPECT_EQ(house.preferences.GetDefaultFolder(stage), "/settings");
}

TEST_F(Navigation, ComesBackToALiveScanThatWaits) {
    OpenScreen(screens, ScreenId::BScan,
               {.Code = ScreenCode::XYProbeLocation}); // where the probe is: the next is the scan
    LeaveScreen(Shown<ScreenId::BScan>(), 1);
    ASSERT_TRUE(QTest::qWaitFor([&] { return Shown<ScreenId::CScanXY>() != nullptr; }));
    auto* live = Shown<ScreenId::CScanXY>();
    for (int round = 0; round < 2; ++round) {
        LeaveScreen(live, 1);
        ASSERT_TRUE(QTest::qWaitFor([&] { return Shown<ScreenId::CScanXYPP>() != nullptr; }));
        EXPECT_TRUE(QTest::qWaitFor([&] { return !live->isVisible(); }));
        LeaveScreen(Shown<ScreenId::CScanXYPP>(), 1);
        EXPECT_TRUE(QTest::qWaitFor([&] { return Shown<ScreenId::CScanXY>() == live; }));
    }
}

TEST_F(Navigation, NeverRunsWithoutAWindow) {
    OpenScreen(screens, ScreenId::CScanXYPP, {.Code = ScreenCode::XYPP});
    LeaveScreen(Shown<ScreenId::CScanXYPP>(), 1); // there is no live scan to come back to
    const auto showsBrowser = [&] { return Shown<ScreenId::Browser>() != nullptr; };
    ASSERT_TRUE(QTest::qWaitFor(showsBrowser));
    Shown<ScreenId::Browser>()->close();
    EXPECT_TRUE(QTest::qWaitFor(showsBrowser));
}

TEST_F(Navigation, OpensFilesInWindowsOfTheirOwn) {
    BoxReader boxes;
    navigation.OpenBrowser();
    auto* browser = Shown<ScreenId::Browser>();
    const auto open = [&](const char* path) {
        browser->SetUp({.Code = ScreenCode::Browser, .Path = QLatin1String(path)});
        navigation.Navigate(browser, ScreenCode::BrowserNewWindow, BrowserResult::OpenFile);
        QTest::qWait(80);
        return FileWindows();
    };
    ASSERT_EQ(open("/a/one.LBSI").size(), 1u);
    const auto two = open("/a/two.lbdf");
    ASSERT_EQ(two.size(), 2u);
    for (const CBaseDialog* window : two) {
        EXPECT_EQ(window->windowType(), Qt::Window) << "desktops keep dialogs above the browser";
        EXPECT_NE(window->windowRole(), browser->windowRole()) << "Plasma would confuse them";
    }
    EXPECT_EQ(
        std::ranges::count_if(
            two, [](auto* window) { return dynamic_cast<IScreen*>(window)->Setup().DefectList; }),
        1);
    EXPECT_EQ(open("/a/bad.lbsi").size(), 2u) << "a file that fails leaves no window";
    EXPECT_EQ(open("/a/three.lhrb").size(), 2u);
    ASSERT_EQ(boxes.Texts.size(), 2);
    EXPECT_TRUE(boxes.Texts[0].contains(QLatin1String("bad.lbsi\n")));
    EXPECT_TRUE(boxes.Texts[1].contains("three.lhrb\n"));
    EXPECT_TRUE(boxes.Texts[1].contains("does not read this kind of file (HR B-Scan Inspection)"));

    LeaveScreen(two.front(), StageResult::ToBrowser);
    QTest::qWait(30);
    EXPECT_EQ(FileWindows().size(), 1u);
    EXPECT_EQ(Shown<ScreenId::Browser>(), browser);
}

/// The test below, in a process with two monitors.
TEST_F(Navigation, DISABLED_WithTwoMonitors) {
    const QList<QScreen*> monitors = QApplication::screens();
    ASSERT_EQ(monitors.size(), 2);
    navigation.OpenBrowser();
    auto* browser = Shown<ScreenId::Browser>();
    for (QScreen* monitor : {monitors[1], monitors[0]}) {
        browser->move(monitor->geometry().center());
        ASSERT_TRUE(QTest::qWaitFor([&] { return browser->screen() == monitor; }));
        for (const char* path : {"/a/one.lbsi", "/a/slow.lbsi"}) {
            browser->SetUp({.Code = ScreenCode::Browser, .Path = QLatin1String(path)});
            navigation.Navigate(browser, ScreenCode::BrowserNewWindow, BrowserResult::OpenFile);
            ASSERT_TRUE(QTest::qWaitFor([] { return !FileWindows().empty(); }));
            CBaseDialog* file = FileWindows().front();
            EXPECT_TRUE(
                QTest::qWaitFor([&] { return !file->testAttribute(Qt::WA_DontShowOnScreen); }));
            EXPECT_TRUE(monitor->geometry().contains(file->geometry())) << path;
            delete file;
        }
    }
}

TEST_F(Navigation, OpensWindowsOnTheMonitorWhereTheOperatorWorks) {
    QTemporaryFile monitors;
    ASSERT_TRUE(monitors.open());
    monitors.write(R"({"screens": [{"name": "left", "width": 1600, "height": 900},
                                   {"name": "right", "x": 1600, "width": 1280, "height": 1024}]})");
    monitors.flush();
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("QT_QPA_PLATFORM", "offscreen:configfile=" + monitors.fileName());
    QProcess program;
    program.setProcessEnvironment(environment);
    program.start(QApplication::applicationFilePath(),
                  {"--gtest_filter=*DISABLED_WithTwoMonitors", "--gtest_also_run_disabled_tests"});
    ASSERT_TRUE(program.waitForFinished());
    EXPECT_EQ(program.exitCode(), 0) << program.readAllStandardOutput().toStdString();
}
