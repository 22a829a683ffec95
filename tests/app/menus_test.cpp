#include "app/browser.h"
#include "app/main_menu.h"
#include "app/menus.h"
#include "app/navigation.h"
#include "app/protocol_dialog.h"
#include "app_test_support.h"
#include "foundation/language.h"
#include "foundation/registry.h"
#include "link/devices/trigger_box.h"
#include "link/instrument_connection.h"
#include "platform/station.h"
#include "simulator/running_simulator.h"
#include "support/dialog_script.h"
#include "support/usb_box.h"
#include "support/wait_until.h"
#include "ui/buttons.h"

#include <QDir>
#include <QLabel>
#include <QRadioButton>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

namespace {

using Key = InstrumentKey;

/// Stands in for the screens behind the menus.
struct ScreenBehindMenus : CBaseDialog, IScreen {
    ScreenBehindMenus() : CBaseDialog({.Size = {100, 50}}) {}
    void OnKey(InstrumentKey key) override { LastKey = key; }
    ActiveScreenScope Active{this, {1}};
    InstrumentKey LastKey = {};
};

ScreenTable MenusAlone() {
    ScreenTable screens = Screens();
    screens[ScreenId::Channel] = []() -> std::unique_ptr<CBaseDialog> {
        return std::make_unique<ScreenBehindMenus>();
    };
    return screens;
}

class MenuTest : public testing::Test {
protected:
    ~MenuTest() override {
        navigation.CloseAllScreens();
        delete NavigationScreen();
        CurrentInstrument() = {};
        CurrentStation() = {};
    }

    RunningSimulator& AddInstrument(CSimulatedInstrument::Options options = {}) {
        options.Address = OwnAddress(int(house.range.Addresses.size()));
        house.range.Addresses.push_back(options.Address);
        return simulators.emplace_back(options);
    }
    static bool Reach(ScreenCode code) {
        return WaitUntil(
            [=] {
                const auto* screen = dynamic_cast<IScreen*>(NavigationScreen());
                return screen && screen->Setup().Code == code;
            },
            20'000);
    }
    static void Press(Key key) {
        Send(KeyTargetOf(NavigationScreen()), {MessageId::InstrumentKey, int(key)});
    }
    static CLargeButton& Button(int number) {
        return NavigationScreen()->Control<CLargeButton>(CMenuScreen::ButtonIds + number);
    }
    static CInstrumentList& List() {
        return NavigationScreen()->Control<CInstrumentList>(CMainMenu::ListId);
    }
    static bool Listed(int count = 1) {
        return Reach(ScreenCode::MainMenu) && WaitUntil([=] { return List().count() == count; });
    }
    bool Operate() {
        if (!NavigationScreen())
            navigation.OpenMainMenu();
        if (!Listed())
            return false;
        Press(Key::F1);
        return Reach(ScreenCode::OperateMenu);
    }
    /// Kind and file of each calibration that has arrived.
    static QStringList Calibrations(RunningSimulator& simulator) {
        QStringList sent;
        for (const QByteArray& payload : simulator.Received(4097))
            sent << QString::number(uint8_t(payload[0])) +
                        (payload.size() > 1 ? "/" + QString::number(payload[1]) : QString());
        return sent;
    }
    bool Told(int count = 1) {
        return WaitUntil([&] { return boxes.Texts.size() >= count; }, 20'000);
    }

    AppHouse house;
    std::deque<RunningSimulator> simulators;
    CInstrumentConnection connection{{.ShowRates = true}};
    CInstrumentStartup startup{connection};
    const ScreenTable screens = MenusAlone();
    CNavigation navigation{screens};
    BoxReader boxes;
};

TEST_F(MenuTest, LeadFromTheBrowserToTheBScanWithBothGenerations) {
    for (const auto& [generation, calibration] : {std::pair{1, "7/15"}, {2, "71/15"}}) {
        house.range.Addresses.clear();
        simulators.clear();
        RunningSimulator& simulator = AddInstrument({.Generation = int16_t(generation)});
        house.preferences.AScanLogic = 2;
        navigation.OpenBrowser();
        NavigationScreen()->Control<CSmallButton>(CPPBrowser::InstrumentId).click();
        ASSERT_TRUE(Operate());
        EXPECT_EQ(simulator.Received(4098), QList<QByteArray>{"\x63"});
        EXPECT_EQ(Calibrations(simulator), QStringList{"1/99"});
        EXPECT_EQ(simulator.Channel().AScanLogic, 2);
        EXPECT_EQ(house.channels.Count(), 2);

        Button(2).click();
        ASSERT_TRUE(Reach(ScreenCode::ScansMenu));
        simulator.Order("silence on");
        Press(Key::F1);
        EXPECT_FALSE(Button(1).isEnabled());
        ASSERT_TRUE(WaitUntil([&] { return simulator.Received(4098).size() == 2; }));
        simulator.Order("silence off");
        Press(Key::Escape);
        EXPECT_TRUE(Button(1).isEnabled());
        Press(Key::F1);
        ASSERT_TRUE(Reach(ScreenCode::BScanChannel));
        EXPECT_EQ(Calibrations(simulator), QStringList({"1/99", calibration}));
        delete NavigationScreen();
        connection.Disconnect();
    }
    EXPECT_EQ(boxes.Texts, QStringList());
}

TEST_F(MenuTest, WaitForACalibrationUntilEscAndNotForTheOneBefore) {
    RunningSimulator& simulator = AddInstrument();
    ASSERT_TRUE(Operate());
    Press(Key::F2);
    ASSERT_TRUE(Reach(ScreenCode::ScansMenu));
    simulator.Order("habit ready 1000");
    const auto send = [&](Key kind, const char* calibration) {
        Press(kind);
        return WaitUntil([&] { return Calibrations(simulator).back() == calibration; });
    };
    ASSERT_TRUE(send(Key::F2, "71/17"));
    Press(Key::Escape);
    simulator.Order("habit ready 7000");
    QElapsedTimer waiting;
    waiting.start();
    ASSERT_TRUE(send(Key::F1, "71/15"));
    EXPECT_FALSE(Button(1).isEnabled());
    ASSERT_TRUE(Reach(ScreenCode::BScanChannel));
    EXPECT_GE(waiting.elapsed(), 6000);
    EXPECT_EQ(boxes.Texts, QStringList());
}

TEST_F(MenuTest, AreFreedByBackAndEscWhateverTheInstrumentAnswersThen) {
    RunningSimulator& simulator = AddInstrument();
    ASSERT_TRUE(Operate());
    Press(Key::F2);
    ASSERT_TRUE(Reach(ScreenCode::ScansMenu));
    NavigationScreen()->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(NavigationScreen()));
    simulator.Order("habit ready 60000");
    const std::function<void()> waysOut[] = {[] { Button(5).click(); }, [] { Press(Key::F5); },
                                             [] { Press(Key::Escape); }};
    for (const auto& giveUp : waysOut) {
        Button(5).setFocus();
        Button(1).setFocus(Qt::TabFocusReason);
        for (int press = 0; press < 2; ++press) // as some do to be sure
            QTest::keyClick(NavigationScreen()->focusWidget(), Qt::Key_Return);
        Press(Key::F2);
        ASSERT_TRUE(WaitUntil([&] { return Calibrations(simulator).back() == "71/15"; }));
        EXPECT_FALSE(Button(1).isEnabled());
        giveUp();
        EXPECT_TRUE(Button(1).isEnabled());
        simulator.Order("send 8194 0f");
        EXPECT_TRUE(WaitUntil([&] { return Calibrations(simulator).back() == "0"; }));
        ASSERT_TRUE(Reach(ScreenCode::ScansMenu));
    }
}

TEST_F(MenuTest, TellOfAPulserAlarmThatComesWhileTheyAreOpen) {
    RunningSimulator& simulator = AddInstrument();
    ASSERT_TRUE(Operate());
    simulator.Order("alarm 1");
    ASSERT_TRUE(Told());
    EXPECT_EQ(boxes.Texts, QStringList{LangText(Text::PulserAlarmReset)});
}

TEST_F(MenuTest, ListEachInstrumentOnceAndRememberTheChoice) {
    AddInstrument({.Name = "NORTH"});
    AddInstrument({.Name = "SOUTH"});
    house.range.Addresses.push_back(house.range.Addresses.front()); // answers twice
    for (const Key key : {Key::Down, Key::Up, Key::Down}) {
        navigation.OpenMainMenu();
        ASSERT_TRUE(Listed(2));
        Press(key);
        const QString chosen = List().currentText();
        EXPECT_EQ(List().currentIndex(), key == Key::Down);
        EXPECT_FALSE(Button(5).isEnabled());
        delete NavigationScreen();
        navigation.OpenMainMenu();
        ASSERT_TRUE(Listed(2));
        EXPECT_FALSE(WaitUntil([] { return List().count() != 2; }, 50));
        EXPECT_EQ(List().currentText(), chosen);
        delete NavigationScreen();
    }
}

TEST_F(MenuTest, OfferToShutDownOnlyAnInstrumentFromItself) {
    AddInstrument();
    AddInstrument({.Name = QSysInfo::machineHostName().left(15).toUpper()});
    navigation.OpenMainMenu();
    ASSERT_TRUE(Listed(2));
    EXPECT_FALSE(Button(5).isEnabled()) << "a desk's computer";
    delete NavigationScreen();

    CurrentStation().IsInstrument = true;
    navigation.OpenMainMenu();
    ASSERT_TRUE(Listed(2));
    EXPECT_EQ(List().currentText(), LangText(Text::ThisInstrument));
    EXPECT_EQ(List().Selected()->ConnectAddress, QHostAddress::LocalHost);
    EXPECT_TRUE(Button(5).isEnabled());
    Press(Key::Escape);
    Press(Key::Down);
    EXPECT_FALSE(Button(5).isEnabled());
    EXPECT_FALSE(WaitUntil([] { return !qobject_cast<CMainMenu*>(NavigationScreen()); }, 50));
}

TEST_F(MenuTest, ARefusedShutDownIsToldAndLeavesTheMainMenu) {
    const QTemporaryDir noCommands; // nothing here can switch the machine off
    const auto restore = qScopeGuard([before = qgetenv("PATH")] { qputenv("PATH", before); });
    qputenv("PATH", QFile::encodeName(noCommands.path()));
    CurrentStation().IsInstrument = true;
    bool ended = false;
    QObject::connect(&navigation, &CNavigation::Ended, [&] { ended = true; });
    navigation.OpenMainMenu();
    LeaveScreen(NavigationScreen(), MainMenuResult::ShutDown);
    ASSERT_TRUE(WaitUntil([&] { return ended || !boxes.Texts.isEmpty(); }));
    EXPECT_FALSE(ended);
    EXPECT_TRUE(boxes.Texts.value(0).startsWith(LangText(Text::NotSwitchedOff)));
    EXPECT_TRUE(Reach(ScreenCode::MainMenu));
}

TEST_F(MenuTest, TheOperatorChoosesBetweenInstrumentsOfOneName) {
    const RunningSimulator* twins[] = {&AddInstrument({.Name = "NORTH"}),
                                       &AddInstrument({.Name = "NORTH"})};
    AddInstrument({.Name = "SOUTH"});
    CRegistry("KAVORN\\PELVISTA\\").WriteString("selConn", "NORTH");
    navigation.OpenMainMenu();
    ASSERT_TRUE(Listed(3));
    EXPECT_EQ(List().Selected(), nullptr);
    EXPECT_FALSE(Button(1).isEnabled());
    for (const RunningSimulator* twin : twins)
        EXPECT_GE(List().findText("NORTH (" + twin->Address() + ")"), 0);
    EXPECT_GE(List().findText("SOUTH"), 0);
    Press(Key::Down);
    EXPECT_EQ(List().currentIndex(), 0);
    EXPECT_TRUE(Button(1).isEnabled());
}

TEST_F(MenuTest, BackPressedTwiceDoesNotEndTheProgram) {
    AddInstrument();
    bool ended = false;
    QObject::connect(&navigation, &CNavigation::Ended, [&] { ended = true; });
    const auto restore = qScopeGuard([before = QApplication::doubleClickInterval()] {
        QApplication::setDoubleClickInterval(before);
    });
    QApplication::setDoubleClickInterval(60'000);
    ASSERT_TRUE(Operate());
    Press(Key::F4);
    ASSERT_TRUE(Reach(ScreenCode::MainMenu));
    Press(Key::F4);
    ASSERT_FALSE(WaitUntil([&] { return ended; }, 50));
    QApplication::setDoubleClickInterval(10);
    Press(Key::F4);
    EXPECT_TRUE(WaitUntil([&] { return ended; }));
}

TEST_F(MenuTest, AnInstrumentThatWillNotGivesOneMessageAndTheMenuWorksAfterwards) {
    RunningSimulator& simulator = AddInstrument();
    const std::tuple<const char*, const char*, Text> cases[] = {
        {"silence on", "silence off", Text::InstrumentSilent},
        {"refuse on", "refuse off", Text::CalibrationRefused},
        {"compatible off", "compatible on", Text::HardwareNotCompatible},
    };
    QStringList expected;
    navigation.OpenMainMenu();
    for (const auto& [trouble, cure, text] : cases) {
        ASSERT_TRUE(Listed());
        simulator.Order(trouble);
        Press(Key::F1);
        expected << LangText(text);
        ASSERT_TRUE(Told(int(expected.size())));
        EXPECT_FALSE(connection.IsConnected());
        simulator.Order(cure);
    }
    EXPECT_FALSE(WaitUntil([&] { return boxes.Texts != expected; }, 5'500)) << "a time-out runs on";
    ASSERT_TRUE(Listed());
    simulator.Order("silence on");
    Press(Key::F3); // nobody answers this one
    WaitUntil([] { return false; }, 50);
    simulator.Order("silence off");
    EXPECT_TRUE(Operate());
    EXPECT_EQ(boxes.Texts, expected);
}

TEST_F(MenuTest, NoOtherInstrumentTakesThePlaceOfTheChosenOne) {
    AddInstrument({.Name = "NORTH"});
    navigation.OpenMainMenu();
    ASSERT_TRUE(Listed());
    simulators.clear();
    house.range.Addresses.clear();
    AddInstrument({.Name = "SOUTH"}); // at the same address
    Press(Key::F1);
    ASSERT_TRUE(Told());
    EXPECT_EQ(boxes.Texts, QStringList{LangText(Text::InstrumentSilent)});
    ASSERT_TRUE(Listed());
    EXPECT_EQ(List().currentText(), "SOUTH");
    EXPECT_TRUE(Operate());
}

TEST_F(MenuTest, ALostConnectionIsToldOnceAndOperateConnectsAgain) {
    RunningSimulator& simulator = AddInstrument();
    ASSERT_TRUE(Operate());
    Press(Key::F2);
    ASSERT_TRUE(Reach(ScreenCode::ScansMenu));
    simulator.Order("refuse on");
    Press(Key::F1);
    ASSERT_TRUE(Told(1));
    simulator.Order("refuse off");
    connection.Link().SendEncoderMode(1);
    connection.Link().SetSendBlocked(true);
    Press(Key::F1);
    simulator.Order("lose");
    ASSERT_TRUE(Told(2));
    Press(Key::F1); // without a link
    ASSERT_TRUE(Told(3));
    Press(Key::Escape);
    ASSERT_TRUE(Reach(ScreenCode::OperateMenu));
    Press(Key::F1); // the pulser
    ASSERT_TRUE(Told(4));
    Press(Key::F3);
    ASSERT_TRUE(Reach(ScreenCode::CScanMenu));
    Press(Key::F1);
    ASSERT_TRUE(Told(5));
    Press(Key::Escape);
    ASSERT_TRUE(Reach(ScreenCode::OperateMenu));
    Press(Key::Escape);
    ASSERT_TRUE(Operate());
    EXPECT_EQ(connection.Link().EncoderMode(), 0);
    Press(Key::Escape);
    ASSERT_TRUE(Listed());
    EXPECT_FALSE(connection.IsConnected());
    ASSERT_EQ(boxes.Texts.size(), 5);
    EXPECT_EQ(boxes.Texts[0], LangText(Text::InstrumentNotReady));
    EXPECT_TRUE(boxes.Texts[1].startsWith(LangText(Text::ConnectionLost)));
    for (int i = 2; i < 5; ++i)
        EXPECT_THAT(boxes.Texts[i].toStdString(), testing::HasSubstr("Main Menu > Operate"));
}

TEST_F(MenuTest, ALostConnectionIsToldAgainWhenItsScreenGoesAwayUnderTheMessage) {
    RunningSimulator& simulator = AddInstrument();
    ASSERT_TRUE(Operate());
    boxes.stop();
    QTimer leave; // as a menu does whose instrument reported ready just before the end
    leave.callOnTimeout([&] {
        if (!OpenBox())
            return;
        leave.stop();
        QObject::connect(NavigationScreen(), &QObject::destroyed, &boxes,
                         qOverload<>(&QTimer::start));
        LeaveScreen(NavigationScreen(), OperateResult::Scans);
    });
    leave.start(5);
    simulator.Order("lose");
    ASSERT_TRUE(Reach(ScreenCode::ScansMenu));
    ASSERT_TRUE(Told());
    EXPECT_TRUE(boxes.Texts[0].startsWith(LangText(Text::ConnectionLost)));
}

TEST_F(MenuTest, ALostConnectionKeepsNobodyFromSaving) {
    RunningSimulator& simulator = AddInstrument();
    ASSERT_TRUE(Operate());
    Press(Key::F1);
    ASSERT_TRUE(Reach(ScreenCode::Channel));
    boxes.stop();
    simulator.Order("lose");
    ASSERT_TRUE(WaitUntil([] { return OpenBox(); }, 20'000));
    EXPECT_TRUE(OpenBox()->Content().Text.startsWith(LangText(Text::ConnectionLost)));
    PressKeys(*OpenBox(), {Key::F12});
    const auto& screen = dynamic_cast<ScreenBehindMenus&>(*NavigationScreen());
    EXPECT_TRUE(WaitUntil([&] { return screen.LastKey == Key::F12; }));
    PressKeys(*OpenBox(), {Key::Enter});
    EXPECT_TRUE(WaitUntil([] { return !OpenBox(); }));
}

TEST_F(MenuTest, TheChannelScreenHasAFolderOfItsOwn) {
    AddInstrument();
    house.preferences.SetDefaultFolder(ScanStage::Browser, "/inspections");
    house.preferences.SetDefaultFolder(ScanStage::Channel, "/settings");
    ASSERT_TRUE(Operate());
    Press(Key::F1);
    ASSERT_TRUE(Reach(ScreenCode::Channel));
    EXPECT_EQ(DefaultFolderOf(NavigationScreen()), "/settings");
}

TEST_F(MenuTest, TheRatesStandInTheCaptionOfTheActiveScreen) {
    AddInstrument();
    ASSERT_TRUE(Operate());
    Press(Key::F1);
    ASSERT_TRUE(Reach(ScreenCode::Channel));
    EXPECT_TRUE(
        WaitUntil([] { return NavigationScreen()->windowTitle().endsWith("AScans/Sec"); }, 20'000));
}

TEST_F(MenuTest, EachMenuIsReachedByItsKeyAndHasAWayBack) {
    using enum ScreenCode;
    RunningSimulator& simulator = AddInstrument();
    navigation.OpenMainMenu();
    ASSERT_TRUE(Listed());
    Press(Key::F3);
    ASSERT_TRUE(Reach(Settings));
    // The steps go on without the main menu, and nobody waits for their end.
    EXPECT_TRUE(WaitUntil([&] { return Calibrations(simulator) == QStringList({"1/99", "0"}); }));

    const std::pair<Key, ScreenCode> way[] = {
        {Key::F2, OperationMenu},       {Key::F7, Settings},        {Key::F1, DisplaySettings},
        {Key::F2, ColorMenu},           {Key::F3, DisplaySettings}, {Key::F5, InterfaceSettings},
        {Key::Escape, DisplaySettings}, {Key::F7, Settings},        {Key::F5, MainMenu},
    };
    for (const auto& [key, code] : way) {
        Press(key);
        ASSERT_TRUE(Reach(code)) << int(code);
    }
    ASSERT_TRUE(Operate());
    Press(Key::F3);
    ASSERT_TRUE(Reach(CScanMenu));
    NavigationScreen()->close();
    ASSERT_TRUE(Reach(OperateMenu));
    Press(Key::F4);
    ASSERT_TRUE(Reach(MainMenu));
    Press(Key::F2);
    EXPECT_TRUE(Reach(Browser));
    EXPECT_EQ(boxes.Texts, QStringList());
}

TEST_F(MenuTest, OnTheInstrumentTheTriggerComesFirstAndTheProtocolCanBeChanged) {
    CurrentStation().IsInstrument = true;
    CRegistry("KAVORN\\PELVISTA").WriteInt("ExternalTriggerActive", 1);
    CTriggerBoxPoller triggerBox(std::make_unique<UsbBox>());
    const Provide<CTriggerBoxPoller> provideBox(triggerBox);
    RunningSimulator& simulator = AddInstrument();
    ASSERT_TRUE(Operate());
    EXPECT_EQ(Calibrations(simulator), QStringList({"128/24", "1/99"}));
    EXPECT_TRUE(triggerBox.IsRunning());
    EXPECT_EQ(CMenuScreen(Menus::Settings()).findChildren<CLargeButton*>().size(), 6);

    for (int round = 0; round < 2; ++round) { // the second time there is nothing to change
        CDLG_ProtocolSelect dialog(NavigationScreen());
        dialog.show();
        EXPECT_EQ(dialog.Control<QRadioButton>(dialog.TurboId).isChecked(), round == 1);
        dialog.Control<QRadioButton>(dialog.TurboId).click();
        dialog.Control<CSmallButton>(IDOK).click();
    }
    EXPECT_EQ(boxes.Texts, QStringList(LangText(Text::ChangeProtocolQuestion)));
    ASSERT_TRUE(WaitUntil([&] { return simulator.Received(4140).size() == 1; }));
    Press(Key::Escape);
    ASSERT_TRUE(Operate());
    EXPECT_EQ(CurrentInstrument().Protocol, 7);

    CurrentStation().IsInstrument = false;
    CMenuScreen elsewhere(Menus::Operation());
    elsewhere.Control<CLargeButton>(CMenuScreen::ButtonIds + 6).click();
    EXPECT_EQ(boxes.Texts.last(), LangText(Text::TurboModeOnlyOnInstrument));
}

TEST_F(MenuTest, TheServiceKeysOpenTheZeroCalibration) {
    RunningSimulator& simulator = AddInstrument();
    navigation.OpenMainMenu();
    ASSERT_TRUE(Listed());
    Press(Key::F3);
    ASSERT_TRUE(Reach(ScreenCode::Settings));
    ASSERT_TRUE(WaitUntil([&] { return Calibrations(simulator).size() == 2; }));
    house.preferences.SetAScanLogic(1);
    PressKeys(*NavigationScreen(), {Key::F8, Key::F12, Key::F7, Key::F9});
    EXPECT_TRUE(Button(1).isEnabled());

    DialogScript script;
    script.In<CBaseDialog>([&](CBaseDialog& dialog) {
        EXPECT_EQ(connection.ActiveScreen().Get(), &dialog);
        EXPECT_EQ(house.channels.FirstActiveChannel(), 1);
        dialog.reject();
    });
    PressKeys(*NavigationScreen(), {Key::F8, Key::F12, Key::F9});
    ASSERT_TRUE(WaitUntil([&] { return Calibrations(simulator).size() == 4; }));
    EXPECT_EQ(simulator.Ask([](auto& instrument) { return instrument.ZeroCalibrations(); }), 1);
    EXPECT_EQ(simulator.Channel().At(ChannelSetup::Gain), 0);
    EXPECT_EQ(simulator.Channel().AScanLogic, 1);
    EXPECT_TRUE(Button(1).isEnabled());
    EXPECT_FALSE(connection.ActiveScreen());
}

// On the instrument nothing would bring them back.
TEST_F(MenuTest, TheDialogsOfTheSettingsCannotBeMinimised) {
    using enum ScreenId;
    for (const ScreenId id : {AScanColors, AScanLogic, Brightness, SegmentColors, PrinterChoice,
                              TimeOfFlight, PeakSettings, GainStep, ProtocolChoice})
        EXPECT_TRUE(screens.at(id)()->windowFlags().testFlag(Qt::FramelessWindowHint)) << int(id);
}

TEST(ColorMenu, KeepsTheThemeWhenAFileIsNone) {
    const AppHouse house;
    CTheme theme;
    const Provide<CTheme> provideTheme(theme);
    const QTemporaryDir folder;
    const auto write = [&](const char* name, const QByteArray& bytes) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
        return file.fileName();
    };
    const int64_t frame[] = {284, ~284};
    const QString night = write("night", QByteArray(reinterpret_cast<const char*>(frame), 16) +
                                             QByteArray(284, 0x20));
    CMenuScreen menu(Menus::Colors());
    menu.show();
    const auto remembered = [] {
        CTheme next;
        next.Init();
        return next.Path();
    };
    DialogScript script;
    script.ChooseFile(night).ChooseFile(write("notes", "no colours")).Press<CNoticeBox>(IDOK);
    PressKeys(menu, {Key::F1, Key::F1});
    EXPECT_EQ(QApplication::palette().window().color(), QColor(0x20, 0x20, 0x20));
    EXPECT_EQ(remembered(), night);
    PressKeys(menu, {Key::F2});
    EXPECT_EQ(QApplication::palette().window().color(), CTheme().Color(ThemeBackground));
    EXPECT_EQ(remembered(), QString());
}

TEST(MenuLayout, ClosesUpAndThenShrinksOnALowScreen) {
    const std::pair<QSize, QRect> lastOfSeven[] = {
        {{1280, 800}, {465, 602, 350, 68}},
        {{800, 600}, {225, 513, 350, 68}},
        {{300, 400}, {16, 341, 268, 51}},
    };
    for (const auto& [area, place] : lastOfSeven)
        EXPECT_EQ(LayoutButtons(area, 7).back(), place);
}

TEST(BatteryLine, ShowsTheHighestOfTheLastTenReadings) {
    const AppHouse house;
    const QTemporaryDir supplies;
    const auto set = [&](const QString& path, const QByteArray& value) {
        QDir().mkpath(supplies.filePath(path.section('/', 0, 0)));
        QFile file(supplies.filePath(path));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(value + '\n');
    };
    CBatteryMonitor monitor;
    const auto line = [&] {
        if (const auto reading = ReadBattery(supplies.path()))
            monitor.AddReading(*reading);
        return BatteryText(monitor).toStdString();
    };
    set("AC/type", "Mains");
    set("mouse/type", "Battery");
    set("mouse/scope", "Device");
    set("mouse/capacity", "5");
    EXPECT_EQ(line(), "");

    set("BAT0/type", "Battery");
    set("BAT0/status", "Charging");
    EXPECT_EQ(line(), "Battery: Charging...");
    set("BAT0/status", "Discharging");
    for (int percent = 50; percent <= 61; ++percent) {
        set("BAT0/capacity", QByteArray::number(percent));
        EXPECT_EQ(line() == "Battery: Charging...", percent < 59) << percent;
    }
    set("BAT0/capacity", "40");
    EXPECT_EQ(line(), "Battery: 61%");
}

} // namespace
