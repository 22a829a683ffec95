#include "link/devices/alarm_output.h"
#include "link/devices/trigger_box.h"
#include "live/live_test_support.h"
#include "setup/devices/screen_devices.h"
#include "setup/devices/trigger_dialog.h"
#include "support/dialog_script.h"
#include "support/usb_box.h"
#include "ui/message_box.h"
#include "ui/progress.h"

#include <QCheckBox>
#include <QLabel>

using namespace std::chrono_literals;

namespace {

/// A device of the application, and the box at the other end of its pipe.
template <class Device>
struct WithUsbBox {
    template <class... Options>
    explicit WithUsbBox(Options... options) : It(std::unique_ptr<IUsbPipe>(&Box), options...) {}
    [[nodiscard]] bool LastGot(const char* hex) const {
        return WaitUntil([&] { return Box.Received().endsWith(hex); });
    }
    [[nodiscard]] bool Got(const char* hex) const {
        return WaitUntil([&] { return Box.Received().contains(hex); });
    }
    UsbBox& Box = *new UsbBox;
    Device It;
    Provide<Device> Provision{It};
};

constexpr char AlarmsOff[] = "28020000", AlarmA[] = "28020100", AlarmsBoth[] = "28020101";

} // namespace

// --- The trigger box

TEST(TriggerBoxTalk, ConfiguresTheBoxWheneverItComes) {
    UsbBox box;
    TriggerBoxTalk talk(box);
    TriggerConfig config{.Logic = 0, .MinDuration = 300};
    const auto step = [&] { talk.Step(talk.NextStep(), config); };
    const QStringList greeting = {"01", "08002c0100", "09"};
    box.Plugged = false;
    step();
    EXPECT_FALSE(talk.IsConnected());
    EXPECT_EQ(talk.NextStep(), 330ms);
    box.Plugged = true;
    step();
    step();
    EXPECT_EQ(box.Received(), greeting + QStringList{"07"});
    box.Plugged = false;
    step();
    EXPECT_FALSE(talk.IsConnected());
    box.Plugged = true;
    step();
    EXPECT_EQ(box.Received().mid(4), greeting);
    config.MinDuration = 5;
    talk.Step(talk.NextStep() - 100ms, config);
    EXPECT_EQ(box.Received().mid(7), QStringList{"0800050000"});
}

TEST(TriggerBoxTalk, CountsWholeAnswersOfTheFirstInputHalfASecondApart) {
    UsbBox box;
    TriggerBoxTalk talk(box);
    talk.Step(0ms, {});
    const struct {
        int Time;
        const char* Answer;
        bool Event, High;
    } polls[] = {{200, "0001000000", true, false},  {500, "0101000000", false, true},
                 {700, "0000010000", true, false},  {1300, "0101", false, false},
                 {1500, "0100000100", false, true}, {1700, "0102000000", true, true}};
    for (const auto& poll : polls) {
        box.Answer(0x07, poll.Answer);
        EXPECT_EQ(talk.Step(std::chrono::milliseconds(poll.Time), {}), poll.Event) << poll.Time;
        EXPECT_EQ(talk.InputHigh(), poll.High) << poll.Time;
    }
}

TEST(TriggerBox, TheDialogsSettingsReachTheBoxNowAndAtTheNextStart) {
    AppHouse house;
    CRegistry("KAVORN").WriteString("TriggerLogic", "0");
    WithUsbBox<CTriggerBoxPoller> trigger;
    {
        CDLG_ExternalTrigger dialog;
        const auto shows = [&](int id, const char* text) {
            return WaitUntil([&] { return dialog.Control<QLabel>(id).text() == text; });
        };
        dialog.show();
        EXPECT_TRUE(trigger.Got("0800c80000"));
        EXPECT_EQ(dialog.Control<CParamControl>(dialog.Logic).GetParam()->GetValueText(),
                  "Low->High->Low");
        using enum InstrumentKey;
        PressKeys(dialog, {F2, F2, F2, Right});
        EXPECT_TRUE(trigger.Got("08002c0100"));
        trigger.Box.Answer(0x07, "0001000000");
        EXPECT_TRUE(shows(dialog.Events, "Events: 1"));
        EXPECT_TRUE(shows(dialog.Connection, "Trigger box connected"));
        dialog.Control<QCheckBox>(dialog.Active).click();
        dialog.close();
        EXPECT_FALSE(trigger.It.IsRunning());
    }
    EXPECT_TRUE(ReadExternalTriggerActive());
    WithUsbBox<CTriggerBoxPoller> nextDay;
    nextDay.It.Start();
    EXPECT_TRUE(nextDay.Got("08002c0100"));
}

TEST(TriggerBox, PressesF8OnTheScreenButNotBehindADialog) {
    AppHouse house;
    WithUsbBox<CTriggerBoxPoller> trigger;
    struct Screen : CBaseDialog {
        Screen() : CBaseDialog({.Size = {100, 50}}) {
            TakeKeys();
            PressF8OnTrigger(*this);
        }
        void OnKey(InstrumentKey key) override { Keys.push_back(key); }
        std::vector<InstrumentKey> Keys;
    } screen;
    screen.show();
    DialogScript script;
    script.In<QDialog>([&](QDialog& dialog) {
        emit trigger.It.Triggered();
        dialog.reject();
    });
    CBaseDialog({.Size = {50, 50}}, &screen).DoModal();
    EXPECT_TRUE(screen.Keys.empty());
    ProgressJob saving;
    bool saved = false;
    saving.Start(
        &screen, {}, [](JobContext&) { return 0; }, [&](auto&) { saved = true; });
    emit trigger.It.Triggered();
    ASSERT_TRUE(screen.Keys.empty()) << "a new scan would take the place of the one being saved";
    ASSERT_TRUE(WaitUntil([&] { return saved; }));

    trigger.Box.Answer(0x07, "0001000000");
    trigger.It.Start();
    ASSERT_TRUE(WaitUntil([&] { return !screen.Keys.empty(); }));
    EXPECT_EQ(screen.Keys, std::vector{InstrumentKey::F8});
}

// --- The alarm output

TEST(AlarmOutput, RepeatsAStateSeldomAndJoinsItsChannels) {
    WithUsbBox<CUSBAlerter> alarm;
    IAlarmOutput &first = alarm.It.Input(1), &second = alarm.It.Input(2);
    ASSERT_TRUE(alarm.LastGot(AlarmsOff));
    for (int i = 0; i < 150; ++i)
        first.SetState(true, false);
    second.SetState(false, true);
    ASSERT_TRUE(alarm.LastGot(AlarmsBoth));
    EXPECT_EQ(alarm.Box.Received(), QStringList({AlarmsOff, AlarmA, AlarmA, AlarmsBoth}));
    second.SetState(false, false);
    EXPECT_TRUE(alarm.LastGot(AlarmA));
}

TEST(AlarmOutput, DoesNotStayOnOverALooseCable) {
    WithUsbBox<CUSBAlerter> alarm(20ms);
    alarm.It.Input(1).SetState(true, false);
    ASSERT_TRUE(alarm.LastGot(AlarmA));
    alarm.Box.Plugged = false;
    alarm.It.Input(1).SetState(false, false);
    ASSERT_TRUE(WaitUntil([&] { return alarm.Box.Opens >= 3; }));
    alarm.Box.Plugged = true;
    EXPECT_TRUE(alarm.LastGot(AlarmsOff));
}

TEST(AlarmOutput, LeavesAMissingBoxAlone) {
    WithUsbBox<CUSBAlerter> alarm;
    alarm.Box.Plugged = false;
    for (int i = 0; i < 10'000; ++i)
        alarm.It.Input(1).SetState(i % 2, false);
    ASSERT_TRUE(WaitUntil([&] { return alarm.Box.Opens > 0; }));
    QTest::qWait(50);
    EXPECT_EQ(alarm.Box.Opens, 1);
}

struct AlarmOnTheLiveScreen : WithUsbBox<CUSBAlerter>, LivePulser {};
INSTANTIATE_TEST_SUITE_P(Generation, AlarmOnTheLiveScreen, testing::Values(1, 2));

TEST_P(AlarmOnTheLiveScreen, FollowsTheEchoInGateAUntilTheScreenCloses) {
    Open();
    Set(Param::aWidth, 7); // before the back wall
    Set(Param::AlarmSwitchA, 1);
    AwaitRecords();
    EXPECT_TRUE(LastGot(AlarmsOff));
    Order("probe 50");
    ASSERT_TRUE(LastGot(AlarmA));

    const qsizetype before = Box.Received().count(AlarmsOff);
    CPulrec().CopyFrom(Channel()); // the channel of a file comes and goes
    AwaitRecords();
    EXPECT_EQ(Box.Received().count(AlarmsOff), before);
    Close();
    EXPECT_TRUE(LastGot(AlarmsOff));
}

TEST_P(AlarmOnTheLiveScreen, StandsWithItsEchoInEveryDisplay) {
    Open();
    Set(Param::AlarmSwitchA, 1);
    Channel().LogSignalEnabled = true; // as files of earlier instruments have it
    for (const DisplayMode display : {DisplayMode::FullWave, DisplayMode::Spectrum}) {
        Set(Param::Display, ValueOf(display));
        AwaitRecords();
        ASSERT_TRUE(LastGot(AlarmA));
        const qsizetype before = Box.Received().count(AlarmsOff);
        AwaitRecords();
        EXPECT_EQ(Box.Received().count(AlarmsOff), before);
    }
}

TEST_P(AlarmOnTheLiveScreen, IsThatOfTheGateAlsoWhileTheAScanIsFrozen) {
    Open();
    Set(Param::AlarmSwitchA, 1);
    ASSERT_TRUE(LastGot(AlarmA));
    PressFreeze();
    Set(Param::AlarmSwitchA, 0);
    EXPECT_TRUE(LastGot(AlarmsOff)) << "the operator has switched it off";
    Set(Param::AlarmSwitchA, 1);
    ASSERT_TRUE(LastGot(AlarmA));
    Set(Param::aWidth, 7); // before the back wall
    EXPECT_TRUE(LastGot(AlarmsOff));
}

struct AlarmOfASilentInstrument : AlarmOnTheLiveScreen {};
INSTANTIATE_TEST_SUITE_P(Generation, AlarmOfASilentInstrument, testing::Values(2));

TEST_P(AlarmOfASilentInstrument, GoesWithItsEcho) {
    Open();
    Set(Param::AlarmSwitchA, 1);
    ASSERT_TRUE(LastGot(AlarmA));
    Order("silence on");
    ASSERT_TRUE(WaitUntil([&] { return Screen->windowTitle().contains("No data"); }, 20'000));
    EXPECT_TRUE(LastGot(AlarmsOff));
}

struct AlarmOnTheLiveBScan : WithUsbBox<CUSBAlerter>, LiveBScanTest {};
INSTANTIATE_TEST_SUITE_P(, AlarmOnTheLiveBScan, testing::Values(LiveCase{1}, LiveCase{2}));

TEST_P(AlarmOnTheLiveBScan, FollowsTheProbeUntilTheScreenCloses) {
    GetActivePulrec().ChangeParamValue(Param::aStart, 3);
    GetActivePulrec().ChangeParamValue(Param::aWidth, 6); // before the back wall
    GetActivePulrec().ChangeParamValue(Param::AlarmSwitchA, 1);
    Open();
    BeginScan();
    MoveTo(20);
    EXPECT_TRUE(LastGot(AlarmsOff));
    MoveTo(50);
    ASSERT_TRUE(LastGot(AlarmA));
    Press(Key::F8);
    BoxReader discard;
    discard.Button = 1;
    Press(Key::Escape);
    EXPECT_TRUE(LastGot(AlarmsOff));
}
