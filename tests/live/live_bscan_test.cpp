#include "foundation/language.h"
#include "link/devices/trigger_box.h"
#include "live/live_test_support.h"
#include "support/box_reader.h"
#include "support/rate_in_silence.h"
#include "support/refused_value.h"
#include "ui/under_way.h"
#include "views/bscan/bscan_file.h"
#include "views/bscan/recorded_bscan.h"

#include <QMenuBar>

namespace {

using namespace std::chrono_literals;

using LiveBScanEverywhere = LiveBScanTest;
using LiveBScanHardware = LiveBScanTest;
using LiveBScanScreen = LiveBScanTest;
INSTANTIATE_TEST_SUITE_P(, LiveBScanEverywhere,
                         testing::Values(LiveCase{1}, LiveCase{2}, LiveCase{1, true},
                                         LiveCase{2, true}));
INSTANTIATE_TEST_SUITE_P(, LiveBScanHardware, testing::Values(LiveCase{1}, LiveCase{2}));
INSTANTIATE_TEST_SUITE_P(, LiveBScanScreen, testing::Values(LiveCase{2}));

/// Each column up to `end` has a depth that the plate has within `columns` of it, to one sample.
/// The scan measures to the flank, which comes a little before the peak. It began `start` mm from
/// the plate's edge.
void ExpectPlate(BScanData& scan, double unit, double end, double columns = 1,
                 bool mayHaveGaps = false, double start = 0) {
    const CSpecimen plate;
    const double column = scan.GetStep() * unit;
    const double sample = 50.0 / 399 + 5.92 / 80 / 2; // it is made of whole ticks of 80 MHz
    if (!mayHaveGaps) {
        EXPECT_NEAR(scan.GetDepth(scan.PositionToColumn(float(20 / unit))) * unit, 12, 0.5);
    }
    scan.BaseSettings().SetChoice(MeasuringMode::FirstPeak);
    scan.ReevaluateColumns();
    int inclusionColumns = 0, filled = 0;
    for (int i = 1; i < scan.PositionToColumn(float(end / unit)); ++i) {
        const double position = scan.IndexToPosition(float(i)) * unit;
        double least = 1e9, greatest = 0;
        for (double part = -columns; part <= columns; part += 0.125) {
            const double x = start + position + part * column;
            least = std::min(least, plate.InclusionDepth(x).value_or(plate.Thickness(x)));
            greatest = std::max(greatest, plate.Thickness(x));
        }
        const double depth = scan.GetDepth(i) * unit;
        if (scan.GetDepth(i) == BScanData::NeverFilled && mayHaveGaps)
            continue;
        ++filled;
        ASSERT_GE(depth, least - sample) << "at " << position;
        ASSERT_LE(depth, greatest + sample) << "at " << position;
        inclusionColumns += depth < plate.Thickness(start + position) - 1;
    }
    EXPECT_GT(filled * column, 10);
    if (!mayHaveGaps) {
        EXPECT_GT(inclusionColumns * column, 10);
    }
}

QString StatusOf(const QWidget& screen) {
    const auto* box = screen.findChild<CDLG_MessageBox*>();
    QString text;
    if (box && box->isVisible())
        for (const QLabel* label : box->findChildren<QLabel*>())
            text += label->text();
    return text;
}

TEST_P(LiveBScanEverywhere, RecordsThePlateThereAndBack) {
    Open();
    BeginScan();
    EXPECT_FALSE(IsEnabled(CBScanDialog::IdBack) || IsEnabled(CBScanDialog::IdScanLength) ||
                 IsMenuItemEnabled(Text::Save));
    constexpr int Speed = 75; // older hardware waits for requests, and a busy machine for both
    for (const int millimetres : {100, 200, 290})
        MoveTo(millimetres, Speed);
    Order("damage message"); // is no pulled encoder
    for (const int millimetres : {200, 140})
        MoveTo(millimetres, Speed);
    Press(Key::Escape);
    ASSERT_EQ(Screen->GetState(), State::Idle);

    const auto scan = SaveAndRead();
    ASSERT_TRUE(scan);
    EXPECT_EQ(scan->Imperial, GetParam().Imperial);
    EXPECT_EQ(scan->InspectionName, "Default");
    EXPECT_TRUE(std::ranges::equal(scan->Depths(), Screen->Scan().Depths()));
    ExpectPlate(*scan, Unit(), 280);
}

TEST_P(LiveBScanHardware, RecordsThePlateOnTheWayFromThePulserScreenAndBack) {
    CPulrec& channel = GetActivePulrec();
    channel.SetChoice(DisplayMode::FullWave);
    channel.SetChoice(MeasuringMode::FirstPeak);
    channel.ChangeParamValue(Param::bSwitch, 1);
    channel.ChangeParamValue(Param::MeasValue, ValueOf(ReadoutKind::TimeB));
    channel.ChangeParamValue(Param::bSwitch, 0);
    ASSERT_EQ(channel.GetReadoutKind(), ReadoutKind::Off) << "until gate B is on again";
    channel.SaveToRegistry();
    CNavigation navigation(Screens());
    const Provide<INavigator> provided(navigation);
    navigation.Navigate(nullptr, ScreenCode::ScansMenu, ScansResult::BScan);
    ASSERT_TRUE(Comes("CPulrecDlg"));
    QWidget& next =
        *static_cast<CPulrecDlg*>(NavigationScreen())->FindControl(int(PulserButton::Next));
    ASSERT_TRUE(WaitUntil([&] { return next.isEnabled(); }, Patience));
    PulserOperator::Touch(next);
    ASSERT_TRUE(Comes("CBScanDialog"));
    Screen = static_cast<CBScanDialog*>(NavigationScreen());

    BeginScan();
    constexpr int Speed = 25;
    MoveTo(65, Speed);
    Press(Key::F8);
    const auto scan = SaveAndRead();
    ASSERT_TRUE(scan);
    EXPECT_EQ(scan->BaseSettings().GetReadoutKind(), ReadoutKind::SoundPathA);
    EXPECT_EQ(scan->BaseSettings().GetMeasMode(), MeasuringMode::Flank);
    // Older hardware keeps the pulser screen's 25 A-scans a second, which lie columns apart.
    int32_t counted = 0;
    CRegistry("KAVORN\\PELVISTA\\BScanInit").ReadInt("ProcessedAScans", counted);
    const double measured = counted / 3.0;
    ASSERT_GT(measured, GetParam().Generation >= 2 ? 100 : 10);
    ExpectPlate(*scan, 1, 65, std::max(1.0, Speed / (0.65 * measured) / scan->GetStep() + 0.5));

    Press(Key::Escape);
    ASSERT_TRUE(Comes("CPulrecDlg"));
    EXPECT_FALSE(InstrumentLink().IsStreaming());
    // The scan measured the sound path to the flank; the operator's choices come back.
    EXPECT_EQ(channel.GetMeasMode(), MeasuringMode::FirstPeak);
    EXPECT_EQ(channel.GetReadoutKind(), ReadoutKind::Off);
    channel.ChangeParamValue(Param::bSwitch, 1);
    EXPECT_EQ(channel.GetReadoutKind(), ReadoutKind::TimeB);
}

/// Older hardware tells no time, so what a busy machine handles too late is left out.
static bool HasReached(const BScanData& scan, float place) {
    const std::span depths = scan.Depths();
    return std::ranges::any_of(depths.subspan(size_t(scan.PositionToColumn(place))),
                               [](float depth) { return depth > 0; });
}

/// The probe passes over the plate by itself, while the program may stand still for so long.
class LiveBScanByTime : public LiveBScanHardware {
protected:
    void ScanPast80(unsigned long pause) {
        GetActivePulrec().ChangeParamValue(Param::PRF, 100); // which any machine keeps up with
        Choices().WriteInt("TimeBased", 1);
        Choices().WriteFloat("TimeOut", 0);
        Choices().WriteFloat("ScanLength", 100);
        Order("encoder off");
        const auto reaches = [&](float place) {
            const auto isThere = [&] { return HasReached(Screen->Scan(), place); };
            return WaitUntil([&] { return isThere() || Screen->GetState() == State::Idle; },
                             Patience) &&
                   isThere();
        };
        const auto lost = [this] {
            return Instrument.Simulator.Ask([](const auto& it) { return it.TimeLost(); });
        };
        for (int scan = 0; scan < 3; ++scan) {
            Order("pass 10");
            Open();
            const int64_t before = lost();
            Start();
            if (!Reaches(State::Scanning))
                continue;
            m_zero = Instrument.Simulator.Ask([](auto& it) { return it.ProbePosition(); });
            if (!reaches(45))
                continue;
            QThread::msleep(pause);
            if (reaches(80) && (GetParam().Generation >= 2 || lost() - before < 300'000))
                return;
        }
        // Older hardware tells no time: the instrument has to come to its work in time.
        GTEST_SKIP() << "this machine is too busy";
    }
    /// Within half a second on older hardware, where what comes too late is left out.
    void ExpectPlateByTime() {
        BScanData& scan = Screen->Scan();
        if (GetParam().Generation >= 2)
            ExpectPlate(scan, 1, 75, 1, false, ZeroOfPass());
        else
            ExpectPlate(scan, 1, 75, 5 / scan.GetStep(), true, m_zero);
    }

private:
    double m_zero = 0; ///< where the probe was when the scan began
};
INSTANTIATE_TEST_SUITE_P(, LiveBScanByTime, testing::Values(LiveCase{1}, LiveCase{2}));

TEST_P(LiveBScanByTime, ScansWithTheHandLeftAlone) {
    ScanPast80(0);
    if (IsSkipped())
        return;
    Press(Key::F8);
    const auto scan = SaveAndRead();
    ASSERT_TRUE(scan);
    EXPECT_EQ(scan->ScanTime, 10);
    ExpectPlateByTime();
}

/// The A-scans that came meanwhile are handled at once. None of them lies in another place, though
/// the probe has left an inclusion by then.
TEST_P(LiveBScanByTime, APauseOfTheProgramMovesNothing) {
    ScanPast80(2500);
    if (IsSkipped())
        return;
    Press(Key::F8);
    ExpectPlateByTime();
}

/// Older hardware doesn't say when it took what the network has held up.
TEST_P(LiveBScanHardware, TellsOfPlacesThatAShortPauseCostAScanByTime) {
    GetActivePulrec().ChangeParamValue(Param::PRF, 100); // which any machine keeps up with
    Choices().WriteInt("TimeBased", 1);
    Choices().WriteFloat("TimeOut", 0);
    Choices().WriteFloat("ScanLength", 100);
    Open();
    Start();
    const auto reaches = [&](float place) {
        return WaitUntil([&] { return HasReached(Screen->Scan(), place); }, Patience);
    };
    ASSERT_TRUE(reaches(10));
    Order("still 1000");
    ASSERT_TRUE(reaches(35));
    Press(Key::F8);
    const auto scan = SaveAndRead();
    const auto from = scan->Depths().begin();
    const bool hasGap =
        std::any_of(from, from + scan->PositionToColumn(35), [](float depth) { return depth < 0; });
    EXPECT_TRUE(hasGap || GetParam().Generation >= 2);
    EXPECT_EQ(StatusOf(*Screen), hasGap ? LangText(Text::DataWereMissing) : QString());
}

/// Which lifts the probe to the plate's edge when a scan begins.
TEST_P(LiveBScanHardware, FollowsTheHandThatIsLeftAlone) {
    Order("pass 25");
    Open();
    Start();
    ASSERT_TRUE(WaitUntil([&] { return HasReached(Screen->Scan(), 70); }, Patience));
    Press(Key::F8);
    ExpectPlate(Screen->Scan(), 1, 65, 5);
}

/// Also when the instrument hears nothing just then, or only later, and never answers.
TEST_P(LiveBScanHardware, CountsFromWhereTheProbeStoodAtStart) {
    Open();
    Order("answer hold");
    for (const int start : {3, 10})
        for (const bool isLost : {true, false}) {
            Order(QString("probe %1").arg(start));
            ASSERT_TRUE(Instrument.IsHeardOut());
            if (isLost)
                Instrument.FallSilent(300);
            else
                Order("still 300");
            Start();
            ASSERT_TRUE(Reaches(State::Scanning)); // at once, unless a busy machine was late
            Order(QString("move 50 %1").arg(start + 90));
            ASSERT_TRUE(HasSeenProbeAt(90)) << start << isLost;
            Press(Key::F8);
            ExpectPlate(*SaveAndRead(), 1, 85, 1, isLost, start);
        }
}

TEST_P(LiveBScanHardware, CountsFromWhereTheProbeStandsAlsoWithTwoRecordsASecond) {
    Open();
    InstrumentLink().SendDataRate(2, false);
    QTest::qWait(2500); // the first of them seem to come after a pause
    Order("probe 10");
    QTest::qWait(50);                       // as any hand needs: a record of before is on its way
    PressKeys(*Screen, {Key::F8, Key::F8}); // the second belongs to the first
    ASSERT_TRUE(Reaches(State::Scanning));
    Order("move 25 100");
    ASSERT_TRUE(HasSeenProbeAt(90));
    Press(Key::F8);
    ExpectPlate(*SaveAndRead(), 1, 85, 1, false, 10);
}

/// Where the probe is then, nobody knows: what was on its way meanwhile tells of another place.
TEST_P(LiveBScanHardware, StartIsClosedInASilenceAndWhileItsRecordsStillCome) {
    GetActivePulrec().ChangeParamValue(Param::PRF, 100); // which any machine keeps up with
    Open();
    const auto isClosed = [this] {
        return !IsEnabled(CLiveLineScreen::IdStartStop) &&
               Readout(CLiveLineScreen::IdLength) == LangText(Text::NoData);
    };
    for (const auto& [hush, end] :
         {std::pair("silence on", "silence off"), std::pair("still 60000", "still 0")}) {
        Order("probe 30");
        ASSERT_TRUE(Instrument.IsHeardOut());
        for (const char* place : {"probe 20", "probe 10"}) { // twice in a row
            Order(hush);
            Order(place);
            ASSERT_TRUE(WaitUntil(isClosed, Patience)) << hush;
            Press(Key::F8);
            ASSERT_EQ(Screen->GetState(), State::Idle) << hush;
            EXPECT_EQ(Readout(CLiveLineScreen::IdNotice), LangText(Text::NotStartedInSilence));
            Order(end);
            QTest::qWait(100);
        }
        Start();
        ASSERT_TRUE(Reaches(State::Scanning)) << hush;
        Order("move 50 100");
        ASSERT_TRUE(HasSeenProbeAt(90)) << hush;
        Press(Key::F8);
        ExpectPlate(*SaveAndRead(), 1, 85, 1, true, 10);
    }
}

/// What comes first after it was taken before Start, and all flaws would lie behind their places.
TEST_P(LiveBScanHardware, StartByTimeIsClosedInASilence) {
    Choices().WriteInt("TimeBased", 1);
    Choices().WriteFloat("TimeOut", 0);
    Open();
    Order("still 60000");
    ASSERT_TRUE(WaitUntil(
        [this] { return Readout(CLiveLineScreen::IdLength) == LangText(Text::NoData); }, Patience));
    EXPECT_FALSE(IsEnabled(CLiveLineScreen::IdStartStop));
    Press(Key::F8);
    EXPECT_EQ(Screen->GetState(), State::Idle);
    Order("still 0");
    Start();
    EXPECT_TRUE(Reaches(State::Scanning));
}

/// On a busy machine they wait for a picture that is being drawn, or for another program.
TEST_P(LiveBScanHardware, StopKeepsTheAScansThatCameBeforeIt) {
    GetActivePulrec().ChangeParamValue(Param::PRF, 100); // so that all of them can wait
    Open();
    BeginScan();
    Order("move 50 40");
    const auto waitFor = [](const auto& isSo) { // without an event loop nothing is handled
        for (int i = 0; i < 3000 && !isSo(); ++i)
            QThread::msleep(10);
    };
    waitFor([&] {
        return Instrument.Simulator.Ask([](auto& it) { return it.ProbePosition(); }) >= 40;
    });
    const int enough = InstrumentLink().WaitingDataMessages() + 10;
    waitFor([&] { return InstrumentLink().WaitingDataMessages() >= enough; });
    Press(Key::F8);
    ASSERT_EQ(Screen->GetState(), State::Idle);
    const auto scan = SaveAndRead();
    ASSERT_TRUE(scan);
    const float step = scan->GetStep();
    EXPECT_NE(scan->GetDepth(scan->PositionToColumn(40 - step)), BScanData::NeverFilled);
}

TEST_P(LiveBScanHardware, LosesNothingByEncoderWhileTheNetworkStandsStill) {
    Open();
    BeginScan();
    MoveTo(20);
    Order("still 60000");
    Order("move 20 80");
    const auto tells = [this](Text text) {
        return WaitUntil([&] { return StatusOf(*Screen) == LangText(text); }, Patience);
    };
    ASSERT_TRUE(tells(Text::NoDataFromInstrument));
    Order("still 0");
    ASSERT_TRUE(HasSeenProbeAt(80) && tells(Text::DataWereMissing));
    EXPECT_EQ(Screen->GetState(), State::Scanning);
    Press(Key::F8);
    ExpectPlate(*SaveAndRead(), 1, 80);
}

TEST_P(LiveBScanHardware, StartsHoweverFarTheProbeHasCome) {
    Open();
    for (const int metres : {150, 300, 450}) { // the counter cannot tell more in one step
        Order(QString("probe %1").arg(metres * 1000));
        QTest::qWait(500);
    }
    Start();
    EXPECT_TRUE(Reaches(State::Scanning));
}

TEST_P(LiveBScanScreen, TellsThatTheEncoderRunsTheWrongWay) {
    Open();
    const auto scan = [&](const std::vector<int>& ways, int sign) {
        BeginScan();
        for (const int way : ways) {
            Order(QString("move 150 %1").arg(way));
            EXPECT_TRUE(HasSeenProbeAt(sign * way));
        }
        Press(Key::F8);
        EXPECT_TRUE(Reaches(State::Idle));
        return StatusOf(*Screen).contains(LangText(Text::EncoderRunsTheWrongWay));
    };
    EXPECT_FALSE(scan({-20, 40}, 1)); // a hand that reached back for its start
    ASSERT_TRUE(SaveAndRead());
    Order("backwards on");
    EXPECT_TRUE(scan({20, 60, 0}, -1));
    Screen->Control<QCheckBox>(CLiveLineScreen::IdTimeBased).click();
    Press(Key::F3); // behind the message
    EXPECT_TRUE(Screen->Control<CParamControl>(CLiveLineScreen::IdTimeOut).IsSelected());
}

bool TellsOfTheEnd(const QWidget& screen) {
    return std::ranges::any_of(screen.findChildren<QLabel*>(), [](const QLabel* label) {
        return label->isVisible() && label->text() == LangText(Text::ScanEndedByItself);
    });
}

TEST_P(LiveBScanScreen, KeepsAScanThatEndedByItselfUntilTheOperatorGivesItUp) {
    Choices().WriteInt("TimeBased", 1);
    Choices().WriteFloat("TimeOut", 0);
    Order("pass 60");
    Open();
    Start();
    ASSERT_TRUE(Reaches(State::Scanning) && Reaches(State::Idle));
    const std::vector<float> depths(Screen->Scan().Depths().begin(), Screen->Scan().Depths().end());
    const auto isThere = [&] {
        return Screen->isVisible() && Screen->GetState() == State::Idle &&
               std::ranges::equal(Screen->Scan().Depths(), depths);
    };
    for (const Key late : {Key::F8, Key::Escape}) {
        Press(late);
        EXPECT_TRUE(isThere()) << int(late);
    }
    QTest::mouseClick(Screen->FindControl(CBScanDialog::IdStartStop), Qt::LeftButton);
    EXPECT_TRUE(isThere());
    EXPECT_EQ(QApplication::activeModalWidget(), nullptr);
    EXPECT_TRUE(TellsOfTheEnd(*Screen));

    QTest::qWait(int(LatePress / 1ms) + 100);
    const QString sound = Folder.filePath("sound.lbsi");
    JobContext job;
    ASSERT_EQ(PrepareSave(Screen->Scan(), sound)(job).Code, ResultCode::Ok);
    const struct {
        Key WayOut;
        QString File;
        Text Told;
        int Answer;
    } ways[] = {{Key::Escape, {}, Text::SaveScanQuestion, IDCANCEL},
                {Key::F11, sound, Text::SaveScanQuestion, IDCANCEL},
                {Key::F11, SOURCE_DIR "/README.md", Text::FileNotOpened, IDOK}};
    for (const auto& way : ways) {
        DialogScript script;
        if (way.WayOut == Key::F11)
            script.ChooseFile(way.File);
        bool told = false;
        script.In<CNoticeBox>([&](CNoticeBox& box) {
            EXPECT_EQ(box.Content().Text, LangText(way.Told));
            told = true;
            box.Control<QAbstractButton>(way.Answer).click();
        });
        Press(way.WayOut);
        EXPECT_TRUE(WaitUntil([&] { return told; }, Patience));
        QTest::qWait(100);
        EXPECT_TRUE(isThere()) << &way - ways;
    }
    SaveAndRead();
    EXPECT_FALSE(TellsOfTheEnd(*Screen));
    Press(Key::Escape);
    EXPECT_FALSE(Screen->isVisible()) << "nothing is lost any more";
}

TEST_P(LiveBScanScreen, TellsWhoeverStopsItLateThatItHasEnded) {
    Choices().WriteInt("TimeBased", 1);
    Choices().WriteFloat("TimeOut", 0);
    Open();
    Start();
    ASSERT_TRUE(Reaches(State::Scanning) && Reaches(State::Idle));
    QTest::qWait(int(LatePress / 1ms) + 300);
    Press(Key::F8);
    EXPECT_TRUE(!Screen->IsUnderWay() && TellsOfTheEnd(*Screen));
    QTest::qWait(int(LatePress / 1ms) + 100);
    Press(Key::F8);
    EXPECT_TRUE(Screen->IsUnderWay());
    EXPECT_FALSE(TellsOfTheEnd(*Screen));
}

TEST_P(LiveBScanScreen, ANewScanErasesNoneWhoseEndWasOnlyReadInAMessage) {
    Open();
    BeginScan();
    MoveTo(20);
    Order("encoder off");
    const auto reads = [this](const QStringList& texts) {
        return WaitUntil([&] { return StatusOf(*Screen) == texts.join("\n\n"); }, Patience);
    };
    const QString why = LangText(Text::EncoderLostInScan);
    ASSERT_TRUE(reads({why}));
    Order("silence on");
    EXPECT_TRUE(reads({why, LangText(Text::NoDataFromInstrument)}));
    Order("encoder on");
    Order("silence off");
    EXPECT_TRUE(reads({why}));
    PressKeys(*Screen->findChild<CDLG_MessageBox*>(), {Key::Enter});
    ASSERT_TRUE(reads({}) && WaitUntil([&] { return IsEnabled(CBScanDialog::IdStartStop); }));

    QTest::qWait(6000); // however long he looks at his probe
    Press(Key::F8);
    EXPECT_TRUE(!Screen->IsUnderWay() && Screen->Scan().HasScanData());
    Order("lose");
    ASSERT_TRUE(Reaches(State::Lost));
    EXPECT_TRUE(TellsOfTheEnd(*Screen));
}

TEST_P(LiveBScanScreen, AsksWhenTheProbeHasLeftItsPlaceAndNoFileHasTheScan) {
    Open();
    BeginScan();
    ASSERT_TRUE(WaitUntil([&] { return Screen->Scan().HasScanData(); }, Patience));
    Press(Key::F8);
    EXPECT_FALSE(HasUnsavedWork(Screen));
    BeginScan();
    MoveTo(16);
    Press(Key::F8);
    EXPECT_TRUE(HasUnsavedWork(Screen));
    DialogScript script;
    Save(script);
    EXPECT_FALSE(HasUnsavedWork(Screen));
    BeginScan();
    MoveTo(32);
    Press(Key::F8);
    EXPECT_TRUE(HasUnsavedWork(Screen)) << "the next scan";
    const QString file = Save(script);
    EXPECT_FALSE(HasUnsavedWork(Screen));
    EXPECT_TRUE(QFile::remove(file));
    EXPECT_TRUE(HasUnsavedWork(Screen)) << "the last copy";
}

TEST_P(LiveBScanScreen, KeepsAScanHoweverOftenStopIsPressed) {
    Open();
    BeginScan();
    MoveTo(20);
    for (int i = 0; i < 7; ++i) {
        PressKeys(*Screen, {Key::F8});
        QTest::qWait(QApplication::doubleClickInterval() * 3 / 4);
    }
    EXPECT_EQ(Screen->GetState(), State::Idle);
    EXPECT_TRUE(Screen->Scan().HasScanData());

    QTest::qWait(int(LatePress / 1ms) + 100);
    ASSERT_TRUE(WaitUntil([&] { return IsEnabled(CBScanDialog::IdStartStop); }));
    DialogScript script; // a click on Start asks, as nobody scans with a mouse in the hand
    script.Press<CNoticeBox>(IDCANCEL);
    QTest::mouseClick(Screen->FindControl(CBScanDialog::IdStartStop), Qt::LeftButton);
    QTest::qWait(300);
    EXPECT_TRUE(Screen->GetState() == State::Idle && Screen->Scan().HasScanData());
}

TEST_P(LiveBScanHardware, MeasuresFromTheInterfaceEcho) {
    Order("water 5");
    GetActivePulrec().ChangeParamValue(Param::aStart, 3);
    GetActivePulrec().ChangeParamValue(Param::IEActive, 1);
    Order("habit settings 300");
    Open();
    BeginScan();
    MoveTo(20);
    Order("water 6.5");
    MoveTo(60);
    Press(Key::F8);
    const auto scan = SaveAndRead();
    for (const auto& [position, depth] : {std::pair{1.0F, 12}, {10, 12}, {30, 12}, {50, 5}})
        EXPECT_NEAR(scan->GetDepth(scan->PositionToColumn(position)), depth, 0.5) << position;

    Open(true); // behind more water by now, which is no new setting
    EXPECT_EQ(Screen->GetState(), State::Idle);
}

TEST_P(LiveBScanHardware, KeepsTheAveragingOfWhoLeavesWhileItsRateIsMeasured) {
    const auto averaged = [] { return GetActivePulrec().GetParamFloat(Param::Averaging); };
    GetActivePulrec().ChangeParamValue(Param::Averaging, 4);
    Open(true);
    ASSERT_TRUE(WaitUntil([&] { return averaged() == 0; }));
    Close();
    EXPECT_EQ(averaged(), 4);
}

TEST_P(LiveBScanHardware, MeasuresItsRateOnceForTheSameSettings) {
    const size_t before = Instrument.Simulator.Ask([](auto& it) { return it.Commands().size(); });
    Open(true);
    EXPECT_EQ(Screen->GetState(), State::Measuring);
    Press(Key::Escape);
    ASSERT_TRUE(Reaches(State::Idle));
    EXPECT_FALSE(Screen->Scan().HasScanData());
    EXPECT_EQ(QApplication::activeModalWidget(), nullptr);

    std::vector<int32_t> codes;
    for (const auto& command : Instrument.Simulator.Ask([](auto& it) { return it.Commands(); }))
        codes.push_back(command.Code);
    codes.erase(codes.begin(), codes.begin() + ptrdiff_t(before));
    std::erase_if(codes, [](int code) { return code < 4102 || (code > 4104 && code < 4122); });
    std::vector<int32_t> expected = {4129, 4122, 4123, 4104, 4102, 4123, 4129};
    if (GetParam().Generation >= 2)
        expected = {4130, 4130, 4122, 4123, 4104, 4102, 4123, 4130};
    // On a slow machine it hears some of them again.
    std::ranges::sort(codes);
    std::ranges::sort(expected);
    EXPECT_TRUE(std::ranges::includes(codes, expected)) << testing::PrintToString(codes);

    Open(true);
    EXPECT_EQ(Screen->GetState(), State::Idle);
    GetActivePulrec().ChangeParamValue(Param::aStart, 2.5);
    Open(true);
    EXPECT_EQ(Screen->GetState(), State::Measuring);
    GetActivePulrec().ChangeParamValue(Param::aStart, 2); // what did not finish was not stored
    Open(true);
    EXPECT_EQ(Screen->GetState(), State::Idle);
    CurrentInstrument().HardwareType = 9; // another one, which may be faster
    Open(true);
    EXPECT_EQ(Screen->GetState(), State::Measuring);
    CurrentInstrument().HardwareType = 8;
    // Within three seconds, over a poor network.
    CRegistry("KAVORN\\PELVISTA\\BScanInit").WriteInt("ProcessedAScans", 200);
    Open(true);
    EXPECT_EQ(Screen->GetState(), State::Measuring);
}

/// Else all later scans with these settings would be coarse.
TEST_P(LiveBScanHardware, ASilenceIsNoPartOfTheRate) {
    SteppedLineScreen<CBScanDialog> screen(ScanStage::BScan);
    EXPECT_NEAR(screen.RateDespite(Instrument, "still 60000", "still 0", "BScanInit"), 100, 3);
    Send(&screen, {MessageId::F10Key, int(Key::F5)}); // again
    EXPECT_NEAR(screen.RateDespite(Instrument, "silence on", "silence off", "BScanInit"), 100, 3);
}

TEST_P(LiveBScanScreen, KeepsTheScanWhateverHappensToTheInstrument) {
    Open();
    for (const auto& [trouble, cure, told] :
         {std::tuple{"encoder off", "encoder on", Text::EncoderLostInScan},
          {"lose", "", Text::NoText}}) {
        SCOPED_TRACE(trouble);
        BeginScan();
        MoveTo(60);
        Order(trouble);
        ASSERT_TRUE(Reaches(told == Text::NoText ? State::Lost : State::Idle));
        EXPECT_EQ(StatusOf(*Screen), LangText(told));
        EXPECT_EQ(Readout(CBScanDialog::IdDepth).isEmpty(), told != Text::EncoderLostInScan);
        EXPECT_TRUE(IsEnabled(CBScanDialog::IdBack));
        ExpectPlate(*SaveAndRead(), 1, 60); // also while the message stands there
        if (told != Text::NoText)
            Press(Key::Enter);
        Order(cure);
    }
    EXPECT_FALSE(IsEnabled(CBScanDialog::IdStartStop));
    Press(Key::Escape);
    EXPECT_FALSE(Screen->isVisible());
}

TEST_P(LiveBScanHardware, GoesOnByEncoderWhenTheInstrumentWasSilent) {
    const auto tells = [this](Text text) {
        return WaitUntil([&] { return StatusOf(*Screen) == LangText(text); }, Patience);
    };
    Open();
    BeginScan();
    MoveTo(60);
    Order("silence on");
    ASSERT_TRUE(tells(Text::NoDataFromInstrument));
    EXPECT_TRUE(Screen->GetState() == State::Scanning && Readout(CBScanDialog::IdDepth).isEmpty());
    Order("probe 100");
    Order("silence off");
    ASSERT_TRUE(HasSeenProbeAt(100) && tells(Text::DataWereMissing));
    Order("move 40 140"); // a busy machine leaves no gap
    ASSERT_TRUE(HasSeenProbeAt(140));
    PressKeys(*Screen->findChild<CDLG_MessageBox*>(), {Key::F8});
    ASSERT_TRUE(Reaches(State::Idle));
    const auto scan = SaveAndRead();
    for (const auto& [millimetres, recorded] :
         {std::pair(20, true), {58, true}, {62, false}, {98, false}, {102, true}, {138, true}})
        EXPECT_EQ(scan->GetDepth(scan->PositionToColumn(float(millimetres))) >= 0, recorded)
            << millimetres;
}

/// Else all flaws would lie as far aside as the probe was moved meanwhile.
TEST_P(LiveBScanHardware, DoesNotStartWhileTheNetworkKeepsWhereTheProbeIs) {
    Open();
    Order("probe 90");
    ASSERT_TRUE(WaitUntil([&] { return IsEnabled(CLiveLineScreen::IdStartStop); }, Patience));
    Order("still 60000");
    Order("probe 20");
    QTest::qWait(200);
    Press(Key::F8);
    EXPECT_EQ(Screen->GetState(), State::Idle);
    EXPECT_EQ(Readout(CLiveLineScreen::IdNotice), LangText(Text::NotStartedInSilence));
    Order("still 0");
    Start();
    Order("move 100 100");
    ASSERT_TRUE(HasSeenProbeAt(100 - 20));
    Press(Key::F8);
    const auto scan = SaveAndRead();
    const auto depthAt = [&](float x) { return scan->GetDepth(scan->PositionToColumn(x)); };
    EXPECT_NEAR(depthAt(50 - 20), 5, 0.2);
    EXPECT_NEAR(depthAt(70 - 20), 12, 0.2);
}

/// The network may hold A-scans of half a minute, which tell where the probe was then.
TEST_P(LiveBScanHardware, CountsFromWhereTheProbeIsAlsoOverAPoorNetwork) {
    Open();
    CRegistry("KAVORN\\PELVISTA\\BScanInit").WriteInt("ProcessedAScans", 100); // in three seconds
    Order("slow 55000");
    Order("probe 35");
    Open(true);
    QTest::qWait(2000);
    Order("probe 20");
    ASSERT_TRUE(WaitUntil([&] { return IsEnabled(CLiveLineScreen::IdStartStop); }, 90'000));
    Start();
    Order("move 40 80");
    ASSERT_TRUE(HasSeenProbeAt(80 - 20));
    Press(Key::F8);
    const auto scan = SaveAndRead();
    EXPECT_NEAR(scan->GetDepth(scan->PositionToColumn(50 - 20)), 5, 0.2);
}

/// What comes behind a pause was taken before Stop or after it: nobody knows.
TEST_P(LiveBScanHardware, StopTellsThatTheEndMayBeMissingNearAPause) {
    Order("slow 12000000"); // 100 Mbit/s
    Open();
    for (const auto& [pause, press, missing] :
         {std::tuple(1000, 300, true), {1000, 1020, true}, {300, 1000, false}}) {
        SCOPED_TRACE(testing::Message() << pause << ", " << press);
        BeginScan();
        MoveTo(40);
        Order(QString("still %1").arg(pause));
        Order("move 100 90");
        QTest::qWait(press);
        Press(Key::F8);
        const bool told = Readout(CLiveLineScreen::IdNotice) == LangText(Text::StoppedInSilence);
        EXPECT_TRUE(told || !missing); // a busy machine may pause at any time
        const auto scan = SaveAndRead();
        EXPECT_GE(scan->GetDepth(scan->PositionToColumn(missing ? 38 : 88)), 0);
    }
}

/// The scan of before is still there, and would pass for the new one.
TEST_P(LiveBScanHardware, TellsThatItWasStoppedBeforeItBegan) {
    Choices().WriteInt("TimeBased", 1);
    for (const auto& [delay, stopped] : {std::pair(15, State::Armed), {1, State::Scanning}}) {
        Close(); // which stores its choices
        Choices().WriteFloat("TimeOut", float(delay));
        Open();
        Start();
        Order("still 60000");
        ASSERT_TRUE(Reaches(stopped));
        Press(Key::F8);
        EXPECT_EQ(Screen->GetState(), State::Idle);
        EXPECT_EQ(Readout(CLiveLineScreen::IdNotice), LangText(Text::StoppedBeforeStart));
        Order("still 0");
    }
}

/// With nothing to lose, too: he lays the probe aside, and the next scan would record that.
TEST_P(LiveBScanScreen, StaysStoppedThoughStopIsPressedTwice) {
    Choices().WriteInt("TimeBased", 1);
    Choices().WriteFloat("TimeOut", 15);
    Open();
    Start();
    ASSERT_TRUE(Reaches(State::Armed));
    for (int i = 0; i < 2; ++i) {
        Press(Key::F8);
        EXPECT_EQ(Screen->GetState(), State::Idle) << i;
    }
}

TEST_P(LiveBScanScreen, EndsByTimeWhenTheInstrumentIsSilent) {
    Choices().WriteInt("TimeBased", 1);
    Choices().WriteFloat("TimeOut", 0);
    Choices().WriteFloat("ScanTime", 60);
    Open();
    Start();
    ASSERT_TRUE(Reaches(State::Scanning));
    Order("silence on");
    ASSERT_TRUE(Reaches(State::Idle));
    EXPECT_EQ(StatusOf(*Screen), LangText(Text::SilenceEndedScan));
}

TEST_P(LiveBScanScreen, CanBeStoppedWhateverOpensOverIt) {
    const StopThroughMenus stops(qApp);
    Open();
    BeginScan();
    Order("alarm 1");
    CNoticeBox* news = nullptr;
    ASSERT_TRUE(WaitUntil([&] { return news = OpenBox(); }, Patience));
    EXPECT_FALSE(news->geometry().intersects(Screen->StopPlace()));
    MoveTo(20);
    PressKeys(*news, {Key::F8});
    ASSERT_TRUE(Reaches(State::Idle));
    EXPECT_TRUE(SaveAndRead());
    PressButton(*news, 0);
    BeginScan();

    const auto openMenu = [&] {
        const QList<QAction*> menus = Screen->findChild<QMenuBar*>()->actions();
        menus.back()->menu()->popup(Screen->mapToGlobal(QPoint(50, 50)));
        return menus.back()->menu();
    };
    QMenu* menu = openMenu();
    QTest::mousePress(menu, Qt::LeftButton, {}, menu->mapFromGlobal(Screen->StopPlace().center()));
    EXPECT_EQ(Screen->GetState(), State::Idle);
    EXPECT_FALSE(menu->isVisible());
    ASSERT_TRUE(SaveAndRead());
    BeginScan();
    QTest::keyClick(openMenu(), Qt::Key_F8);
    EXPECT_EQ(Screen->GetState(), State::Idle);
}

TEST_P(LiveBScanScreen, TellsOfSilenceWhenItsDialogHasEnded) {
    Open();
    BeginScan();
    Press(Key::F8);
    DialogScript script;
    script.In<QDialog>([&](QDialog& dialog) {
        const auto hold = script.Hold();
        Order("silence on");
        EXPECT_TRUE(WaitUntil([&] { return Readout(CBScanDialog::IdDepth).isEmpty(); }, Patience));
        EXPECT_EQ(StatusOf(*Screen), "");
        dialog.reject();
    });
    Press(Key::F12);
    EXPECT_TRUE(WaitUntil([&] { return StatusOf(*Screen) == LangText(Text::NoDataFromInstrument); },
                          Patience));
}

TEST_P(LiveBScanScreen, WaitsForNoDataWhenTheConnectionWasLostBehindAFile) {
    Order("lose");
    ASSERT_TRUE(WaitUntil([] { return !InstrumentConnection()->IsConnected(); }));
    Open();
    EXPECT_EQ(Screen->GetState(), State::Lost);
}

TEST_P(LiveBScanScreen, KeepsTheScanUntilTheNextOneHasAnAScan) {
    Open();
    const auto startsUnheard = [&] {
        BeginScan();
        MoveTo(60);
        Press(Key::F8);
        QTest::qWait(int(LatePress / 1ms) + 100);
        EXPECT_TRUE(StartScan(*Screen));
        Order("silence on");
        EXPECT_TRUE(WaitUntil(
            [&] { return StatusOf(*Screen) == LangText(Text::NoDataFromInstrument); }, Patience));
        if (Screen->Scan().GetDepth(30) > 0)
            return true;
        Order("silence off"); // a busy machine came too late
        Press(Key::F8);
        return false;
    };
    ASSERT_TRUE(WaitUntil(startsUnheard, Patience));
    EXPECT_TRUE(Screen->IsUnderWay());
    Press(Key::F8);
    EXPECT_FALSE(Screen->IsUnderWay());
    EXPECT_TRUE(HasUnsavedWork(Screen));
    ExpectPlate(*SaveAndRead(), 1, 60);
}

TEST_P(LiveBScanScreen, FollowsTheProbeOverALongPlate) {
    Choices().WriteFloat("ScanLength", 5000);
    Order("long on");
    Order("answer 200");
    Open();
    BeginScan();
    Order("move 3000 2900");
    const auto& picture = Screen->Control<CBScanCtrl>(CBScanDialog::IdPicture);
    const int pocket = Screen->Scan().PositionToColumn(2900);
    ASSERT_TRUE(WaitUntil(
        [&] { return Screen->Scan().GetDepth(pocket) > 0 && picture.Geometry().Shows(pocket); },
        Patience));
    EXPECT_NEAR(Screen->Scan().GetDepth(pocket), 6.8, 0.8);
    const DialogScript noQuestion;
    PressWithF10(Key::F5); // would measure the rate
    EXPECT_EQ(Screen->GetState(), State::Scanning);
}

TEST_P(LiveBScanScreen, MakesThePulserSafeAndScansOn) {
    GetActivePulrec().ChangeParamValue(Param::PulseWidth, 200);
    Open();
    BeginScan();
    BoxReader boxes;
    Order("alarm 1");
    Order("alarm 1");
    MoveTo(40);
    EXPECT_EQ(boxes.Texts, QStringList{LangText(Text::PulserAlarmReset)});
    EXPECT_LT(GetActivePulrec().GetParamFloat(Param::PulseWidth), 200);
}

TEST_P(LiveBScanScreen, SavesNothingBeforeAScanAndTriesAgainAfterAFailure) {
    Open();
    {
        BoxReader boxes;
        Press(Key::F12);
        EXPECT_EQ(boxes.Texts, QStringList{LangText(Text::NoScanToSave)});
    }
    Press(Key::Right);
    EXPECT_EQ(Screen->Scan().ScanLength, 290);
    BeginScan();
    MoveTo(60);
    Press(Key::Right);
    Press(Key::F8);
    QTest::mouseDClick(Screen->FindControl(CBScanDialog::IdStartStop), Qt::LeftButton);
    QTest::mouseRelease(Screen->FindControl(CBScanDialog::IdStartStop), Qt::LeftButton);
    Press(Key::Right);
    EXPECT_EQ(Screen->Scan().ScanLength, 290);
    ASSERT_TRUE(TellsAFullDisk());
    Press(Key::F8); // for the next scan, as if this one were saved
    EXPECT_TRUE(TellsOfTheEnd(*Screen));
    ExpectPlate(*SaveAndRead(), 1, 60);
}

TEST_P(LiveBScanScreen, RemembersItsChoicesWithinTheirLimits) {
    Choices().WriteFloat("ScanLength", 5000);
    Choices().WriteString("Encoder", "wheel");
    Open();
    auto& encoder = Screen->Control<QComboBox>(CBScanDialog::IdEncoder);
    ASSERT_TRUE(WaitUntil([&] { return encoder.currentText() == "Wheel"; }));
    EXPECT_EQ(EncoderList().GetAxis(0)->scale, 0.1F);
    EXPECT_EQ(Screen->Scan().GetAScanCount(), 3000);

    auto& byTime = Screen->Control<QCheckBox>(CBScanDialog::IdTimeBased);
    byTime.click();
    for (const Key key : {Key::F2, Key::Right, Key::F3, Key::Left})
        Press(key);
    Open();
    for (const int length : {5000, 1000}) { // by encoder it is as long as it was set
        Screen->Control<QCheckBox>(CBScanDialog::IdTimeBased).click();
        EXPECT_EQ(Screen->Scan().ScanLength, length);
    }
    for (const Key key : {Key::F1, Key::Left, Key::Right})
        Press(key);
    for (int click = 0; click < 2; ++click) { // it is set to the limit itself now
        Screen->Control<QCheckBox>(CBScanDialog::IdTimeBased).click();
        EXPECT_EQ(Screen->Scan().ScanLength, 1000);
    }
    EXPECT_EQ(Screen->Scan().ScanTime, 11);
    EXPECT_EQ(Screen->Scan().StartDelay, 2);
    Start();
    EXPECT_TRUE(Readout(CBScanDialog::IdLength).endsWith(" s")) << "until it begins";
}

TEST_P(LiveBScanScreen, SaysWhatLimitsItsLengthUntilItIsInForceAgain) {
    const auto said = [this] {
        const auto& notice = Screen->Control<QLabel>(CBScanDialog::IdNotice);
        return notice.isVisible() ? notice.text() : QString();
    };
    Choices().WriteFloat("ScanLength", 730);
    Open();
    EXPECT_EQ(said(), "");
    GetAppPreferences().Increment = 1;
    for (const bool measures : {false, true}) {
        Open(measures);
        ASSERT_TRUE(Reaches(State::Idle));
        EXPECT_EQ(Screen->Scan().ScanLength, 300);
        EXPECT_EQ(said(), "\"Increment\" limits the Scan Length to 300 mm: 730 mm was set");
    }
    auto& byTime = Screen->Control<QCheckBox>(CBScanDialog::IdTimeBased);
    byTime.click();
    EXPECT_EQ(said(), "") << "it may be as long by time";
    byTime.click();
    BeginScan();
    EXPECT_EQ(said(), "");
    MoveTo(20);
    Press(Key::F8);
    EXPECT_EQ(said(), "") << "over the scan";

    GetAppPreferences().Increment = 3;
    Open();
    EXPECT_EQ(Screen->Scan().ScanLength, 730);
    EXPECT_EQ(said(), "");
}

TEST_P(LiveBScanScreen, NoOtherEncoderTakesThePlaceOfAMissingOne) {
    Choices().WriteString("Encoder", "Crawler");
    Open();
    auto& encoder = Screen->Control<QComboBox>(CBScanDialog::IdEncoder);
    ASSERT_TRUE(WaitUntil([&] { return encoder.count() == 2; }));
    const CDLG_MessageBox* box = nullptr;
    ASSERT_TRUE(WaitUntil([&] {
        Press(Key::F8);
        box = Screen->findChild<CDLG_MessageBox*>();
        return box && box->isVisible();
    }));
    EXPECT_EQ(Screen->GetState(), State::Idle);
    EXPECT_TRUE(box->Control<QLabel>(1177).text().contains("Crawler"));
    Open();
    QString chosen;
    Choices().ReadString("Encoder", chosen);
    EXPECT_EQ(chosen, "Crawler") << "it may be connected again";

    auto& list = Screen->Control<QComboBox>(CBScanDialog::IdEncoder);
    ASSERT_TRUE(WaitUntil([&] { return list.count() == 2; }));
    list.setCurrentIndex(1);
    emit list.activated(1);
    BeginScan();
}

TEST_P(LiveBScanScreen, AMissingEncoderIsNotReplacedWhateverItsName) {
    Open();
    auto listed = [this] { return &Screen->Control<QComboBox>(CBScanDialog::IdEncoder); };
    ASSERT_TRUE(WaitUntil([&] { return listed()->count() == 2; }));
    EXPECT_EQ(listed()->currentText(), "Default") << "nobody has chosen one";
    Close();
    InstrumentLink().SendEncoderDelete("Default");
    Open();
    ASSERT_TRUE(WaitUntil([&] { return listed()->count() == 1; }));
    EXPECT_EQ(listed()->currentIndex(), -1);
    Close();
    QString chosen;
    Choices().ReadString("Encoder", chosen);
    EXPECT_EQ(chosen, "Default");
}

TEST_P(LiveBScanScreen, StartsAndStopsByTheTriggerBox) {
    CTriggerBoxPoller box;
    const Provide<CTriggerBoxPoller> provided(box);
    Open();
    ASSERT_TRUE(WaitUntil([&] {
        if (!Screen->IsUnderWay())
            emit box.Triggered();
        return Screen->IsUnderWay();
    }));
    emit box.Triggered(); // by a hand that wasn't sure of the first press
    EXPECT_TRUE(Screen->IsUnderWay());
    QTest::qWait(QApplication::doubleClickInterval() + 50);
    emit box.Triggered();
    EXPECT_EQ(Screen->GetState(), State::Idle);
}

TEST_P(LiveBScanScreen, NothingThatIsTypedKeepsStopFromTheScan) {
    CTriggerBoxPoller box;
    const Provide<CTriggerBoxPoller> provided(box);
    const std::function<void(QWidget&)> ways[] = {
        [&](QWidget&) { PulserOperator::Touch(*Screen->FindControl(CBScanDialog::IdStartStop)); },
        [](QWidget& pad) { QTest::keyClick(&pad, Qt::Key_F8); },
        [&](QWidget&) { emit box.Triggered(); }};
    for (const auto& stop : ways) {
        Open();
        BeginScan();
        RefusedValue value(*Screen);
        stop(value.Pad);
        EXPECT_EQ(Screen->GetState(), State::Idle);
    }
}

TEST_P(LiveBScanScreen, OpensItsFileAndComesBack) {
    Open();
    BeginScan();
    MoveTo(20);
    Press(Key::F8);
    DialogScript script;
    const QString path = Save(script);
    TearDown();

    const auto isReady = [] { // no key counts while it measures the rate
        const auto* screen = dynamic_cast<CBScanDialog*>(NavigationScreen());
        return screen && screen->GetState() == State::Idle;
    };
    CNavigation navigation(Screens());
    const Provide<INavigator> provided(navigation);
    navigation.Navigate(nullptr, ScreenCode::BScanChannel, StageResult::Next);
    for (const bool byKey : {true, false}) {
        ASSERT_TRUE(Comes("CBScanDialog"));
        ASSERT_TRUE(WaitUntil(isReady, Patience));
        script.ChooseFile(path);
        PressKeys(*NavigationScreen(), {Key::F11});
        ASSERT_TRUE(Comes("CBScanPPDlg"));
        EXPECT_TRUE(WaitUntil([] { return NavigationScreen()->isMaximized(); }));
        EXPECT_FALSE(InstrumentLink().IsStreaming());
        Order("send 8194 0f"); // the live screen's calibration is answered late
        EXPECT_FALSE(
            WaitUntil([] { return dynamic_cast<CBScanDialog*>(NavigationScreen()); }, 300));
        if (byKey)
            PressKeys(*NavigationScreen(), {Key::Escape});
        else
            Order("send 8194");
    }
    ASSERT_TRUE(Comes("CBScanDialog"));
    ASSERT_TRUE(WaitUntil(isReady, Patience));
    QFile::resize(path, 1000);
    bool told = false;
    script.ChooseFile(path).In<CNoticeBox>([&](CNoticeBox& box) {
        told = true;
        PressButton(box, 0);
    });
    PressKeys(*NavigationScreen(), {Key::F11});
    ASSERT_TRUE(WaitUntil([&] { return told; }, Patience));
    ASSERT_TRUE(Comes("CBScanDialog"));
    PressKeys(*NavigationScreen(), {Key::Escape});
    ASSERT_TRUE(Comes("CPulrecDlg"));
    EXPECT_FALSE(GetActivePulrec().DgsAllowed);
}

} // namespace
