#include "app/app_test_support.h"
#include "devtools/samples/sample_inspections.h"
#include "devtools/samples/view_package_sample.h"
#include "foundation/inch.h"
#include "foundation/round.h"
#include "link/data_record.h"
#include "live/live_test_support.h"
#include "model/multi_ascan.h"
#include "setup/pulser/live_data.h"
#include "support/connected_instrument.h"
#include "support/dialog_script.h"
#include "support/gate_drag.h"
#include "support/plate_views.h"
#include "support/start_scan.h"
#include "views/strips/multi/live_multi_ascan.h"
#include "views/strips/strip_kinds.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

namespace {

/// The three views of the sample, as the set-up screen leaves them, on the simulated plate. The
/// parameters are the hardware generation and whether lengths are inches.
class Inspection : public testing::TestWithParam<std::tuple<int, bool>> {
protected:
    using State = CLiveLineScreen::State;
    static constexpr int Patience = 30'000;

    void SetUp() override {
        House.preferences.MeasUnit = LengthUnit(std::get<1>(GetParam()));
        House.preferences.Increment = 2;
        House.preferences.SetDefaultFolder(ScanStage::MultiAScan, Folder.path());
        StorePlateViews();
        Choices().WriteInt("IsTimeMode", 0);
        Choices().WriteFloat("TimeOut", 0);
    }
    static CRegistry Choices() { return CRegistry("KAVORN\\PELVISTA\\MultiAScan"); }
    static double Unit() { return MillimetresPerUnit(std::get<1>(GetParam())); }

    struct Visited : CDLG_MAInsp {
        void LoadSettings(const CRegistry& key) override {
            CDLG_MAInsp::LoadSettings(key);
            StoredRate{"MultiAScan", RateSettings()}.Save(300);
            m_parameters.ScanLength.SetValue(Length);
            m_parameters.ScanTime.SetMin(0);
            m_parameters.ScanTime.SetValue(Seconds);
        }
        void OnDataPacket(const CLinkDataRecord& record) override {
            if (!*Deaf)
                CDLG_MAInsp::OnDataPacket(record);
        }
        using CDLG_MAInsp::Acquisition;
        float Length, Seconds;
        const bool* Deaf;
    };

    /// With the rate of an earlier visit.
    void Open(float millimetres = 250, float seconds = 10) {
        Screen.reset();
        auto screen = std::make_unique<Visited>();
        screen->Length = float(millimetres / Unit());
        screen->Seconds = seconds;
        screen->Deaf = &Deaf;
        Screen = std::move(screen);
        Screen->SetUp({.Scan = ScanStage::MultiAScan});
        Screen->show();
    }
    void Start() {
        Instrument.Simulator.Order("probe 0");
        ASSERT_TRUE(Instrument.IsHeardOut());
        ASSERT_TRUE(StartScan(*Screen));
        ASSERT_TRUE(WaitUntil([&] { return Columns().Count() > 0; }, Patience));
    }
    const StripColumns& Columns() const { return *Screen->Inspection().Strips[0].Columns; }

    /// Where the wall is a quarter of a millimetre thinner, by the first echo and by the second.
    static void ExpectThePocket(const StripInspection& scan) {
        const double step = scan.Step * Unit();
        for (const int echo : {1, 2}) {
            const std::vector<ColumnResult> results =
                scan.Strips[size_t(echo)].Evaluate({131, 231});
            const auto isThin = [&](const ColumnResult& result) {
                return !result.Echo || (results[0].Depth - result.Depth) * Unit() > 0.25 * echo;
            };
            const auto from = std::ranges::find_if(results, isThin) - results.begin();
            const auto to =
                std::find_if(results.rbegin(), results.rend(), isThin).base() - results.begin();
            EXPECT_NEAR(results[0].Depth * Unit(), 12 * echo, 0.6);
            EXPECT_GT(to - from, 40);
            const ColumnResult& floor = results[size_t(RoundToInt(180 / step) - 131)];
            EXPECT_NEAR(floor.Depth * Unit(), CSpecimen().Thickness(180) * echo,
                        echo); // it is rough
            EXPECT_NEAR((131 + double(from + to) / 2) * step, 180, step) << "echo " << echo;
        }
    }

    bool Deaf = false; ///< the screen takes no records
    QTemporaryDir Folder;
    AppHouse House;
    KeyRouter Router{qApp};
    ConnectedInstrument Instrument{{.Generation = int16_t(std::get<0>(GetParam()))}};
    std::unique_ptr<Visited> Screen;
};
class OneInspection : public Inspection {};
class NewerInspection : public Inspection {};

/// With one echo.
CAScan WideAScanWith(int echoAt, int samples = 8) {
    std::vector<int32_t> values(static_cast<size_t>(samples));
    values[size_t(echoAt)] = 2000;
    CAScan scan(samples);
    scan.SetData(PackSamples(values), PackSamples(values));
    return scan;
}

std::vector<int> EchoesIn(const TraceRecord& traces) {
    std::vector<int> echoes;
    for (int i = 0; i < traces.SampleCount(); ++i)
        if (traces.First[size_t(i)] != 0)
            echoes.push_back(i);
    return echoes;
}

} // namespace

INSTANTIATE_TEST_SUITE_P(Plate, Inspection,
                         testing::Combine(testing::Values(1, 2), testing::Bool()));
INSTANTIATE_TEST_SUITE_P(Plate, NewerInspection,
                         testing::Combine(testing::Values(2), testing::Bool()));
INSTANTIATE_TEST_SUITE_P(Plate, OneInspection, testing::Values(std::tuple(2, false)));

TEST(WidePlacement, AScansOfOneColumnMergeInOneRecordOrInMany) {
    using testing::ElementsAre;
    const AppHouse house;
    const StripPlacement scan{.Step = 2, .Columns = 9};
    const float positions[] = {-0.9F, 5, 7.1F, 6.9F, NAN, 9, 18.5F, -3, 300};
    std::vector<CAScan> scans;
    std::vector<CAScan*> batch;
    scans.reserve(std::size(positions));
    while (batch.size() < std::size(positions))
        batch.push_back(&scans.emplace_back(WideAScanWith(int(batch.size()), 9)));
    const std::vector<PlacedAScan> placed = ProbeWay().Follow(batch, positions, false);

    for (const size_t inOneRecord : {placed.size(), size_t(1)}) {
        SCOPED_TRACE(inOneRecord);
        StripColumns columns(false, scan.Columns);
        const CMAInspProcessor processor(GetActivePulrec());
        for (size_t first = 0; first < placed.size(); first += inOneRecord)
            processor.AddAScans(columns, scan, std::span(placed).subspan(first, inOneRecord));
        EXPECT_THAT(EchoesIn(columns.Traces(2)), ElementsAre(1));
        EXPECT_THAT(EchoesIn(columns.Traces(3)), ElementsAre(2, 3));
        EXPECT_THAT(EchoesIn(columns.Traces(4)), ElementsAre(5));
        EXPECT_THAT(EchoesIn(columns.Traces(8)), ElementsAre(6));
        EXPECT_EQ(columns.State(7), ColumnState::GapCopy);
        // A probe that runs on beyond either end would put what it meets there in the wrong place.
        EXPECT_EQ(processor.AddAScans(columns, scan, std::span(placed).last(2)), ColumnRange());
    }
}

TEST_P(Inspection, EveryBackWallStripShowsThePocketAndSoDoesTheFile) {
    Open();
    Start();
    const double step = Screen->Inspection().Step * Unit();
    QString order = "record";
    for (int column = 130; column <= 230; ++column)
        order += QString(" %1").arg((column + 0.25) * step);
    Instrument.Simulator.Order(order);
    ASSERT_TRUE(WaitUntil([&] { return Columns().Count() == 231; }, Patience));
    PressKeys(*Screen, {InstrumentKey::Up});
    ASSERT_TRUE(Screen->IsHolding());

    DialogScript script;
    script.ChooseFile();
    PressKeys(*Screen, {InstrumentKey::F12});
    const QString path = Folder.filePath("MA000001.lmai");
    ASSERT_TRUE(WaitUntil([&] { return QFile::exists(path) && !QApplication::activeModalWidget(); },
                          Patience));
    JobContext job;
    const auto saved = OpenStripFile(path, MultiAScanFormat, job).Data;
    ASSERT_TRUE(saved);
    ASSERT_EQ(saved->Strips.size(), 3u);
    for (int i = 0; const Strip& strip : saved->Strips) {
        CCTL_AScanStrip& shown = Screen->Chart().StripAt(i++);
        EXPECT_TRUE(shown.Picture() == DrawStripColumns(strip, saved->Coloring, shown.Geometry(),
                                                        shown.GetStripThickness()));
    }
    ExpectThePocket(*saved);

    QTest::qWait(QApplication::doubleClickInterval()); // no hand saves so quickly
    PressKeys(*Screen, {InstrumentKey::F8});
    EXPECT_EQ(Columns().Count(), 0);
    EXPECT_EQ(Instrument.Simulator.Channel().MultiAScanSamples, 1351);
    Screen.reset();
    EXPECT_TRUE(WaitUntil([&] { return Instrument.Simulator.Channel().MultiAScanSamples == 0; }));
}

TEST_P(Inspection, AScanByTimeWithoutDelayEndsAtItsLength) {
    Choices().WriteInt("IsTimeMode", 1);
    RequestSetUpRate();
    Open(127, 6); // slow enough for a busy machine to leave no gap
    if (std::get<0>(GetParam()) == 1) {
        EXPECT_TRUE(WaitUntil([&] { return Instrument.Simulator.Received(4129).size() > 1; }))
            << "it stays at the slow rate of the set-up";
    }
    Instrument.Simulator.Order("probe 20");
    ASSERT_TRUE(WaitUntil([&] { return Screen->Pane(2).AScan.AScan.GateA.FlankPos > 0; }));
    Start();
    ASSERT_TRUE(WaitUntil([&] { return Screen->IsHolding(); }, Patience));
    const int columns = std::get<1>(GetParam()) ? 125 : 127;
    EXPECT_LE(Columns().Count(), columns);
    if (std::get<0>(GetParam()) == 2) { // older hardware goes by the clock of a busy machine
        EXPECT_EQ(Columns().Count(), columns);
    }
    EXPECT_FALSE(Screen->Inspection().InspectionDate.isEmpty());
}

TEST_P(NewerInspection, AScanByTimeShowsThePocketWhereTheProbeWasAtEachPulse) {
    constexpr double Length = 254, Seconds = 10;
    constexpr int64_t Begin = 1'000'000'000'000, Period = 20'000; // microseconds
    Choices().WriteInt("IsTimeMode", 1);
    Open(Length, Seconds);
    ASSERT_TRUE(WaitUntil(
        [&] { return Screen->FindControl(CLiveLineScreen::IdStartStop)->isEnabled(); }, Patience));
    Deaf = true;
    ASSERT_TRUE(StartScan(*Screen));
    Deaf = false; // no event is handled from here on

    PulseSettings pulse = PulseOf(GetActivePulrec());
    pulse.SampleCount = 1351;
    for (int64_t time = 0; Screen->IsUnderWay() && time < 2e6 * Seconds;) {
        CLinkDataRecord record;
        record.positions = {0};
        CChannelAScans& item = record.channels.emplace_back();
        for (int i = time == 0 ? 6 : 0; i < 7; ++i, time += Period) {
            // The scan begins at the press, which is a moment before the first record comes.
            const int64_t start = time == 0 ? Begin : Screen->Acquisition().StartStamp();
            const double place = double(Begin + time - start) / 1e6 / Seconds * Length;
            const RawTraces raw = CSpecimen().Measure(place, pulse, uint64_t(time));
            CAScan& scan = *item.scans.emplace_back(AScanPool().Take());
            scan.Resize(pulse.SampleCount);
            scan.SetData(PackSamples(raw.Maximum), PackSamples(raw.Minimum));
            record.timeStamps.push_back(Begin + time);
        }
        Screen->OnMessage({MessageId::AScanData, 0, &std::as_const(record)});
    }
    EXPECT_TRUE(Screen->IsHolding());
    ExpectThePocket(Screen->Inspection());
}

TEST_P(OneInspection, AScanByTimeRunsAlsoOnTheWayBackFromTheRecordedView) {
    Choices().WriteInt("IsTimeMode", 1);
    Open(); // it leaves its rate and its channel in the store
    Screen.reset();
    CNavigation navigation(Screens());
    navigation.Navigate(nullptr, ScreenCode::MultiAScanPP, StageResult::Back);
    ASSERT_TRUE(Comes("CDLG_MAInsp"));
    ASSERT_TRUE(WaitUntil(
        [&] { return Instrument.Simulator.Received(4097).last().mid(1, 1) == QByteArray(1, 20); }));
    const auto& screen = *static_cast<CDLG_MAInsp*>(NavigationScreen());
    ASSERT_TRUE(StartScan(screen));
    const auto columns = [&] { return screen.Inspection().Strips[0].Count(); };
    WaitUntil([&] { return columns() > 10 || screen.GetState() == State::Idle; }, Patience);
    EXPECT_GT(columns(), 10);
}

TEST_P(OneInspection, AnArrowEndsTheScanAndNeverErasesIt) {
    Open();
    Start();
    const auto pressUp = [&](bool repeated) {
        QKeyEvent press(QEvent::KeyPress, Qt::Key_Up, Qt::NoModifier, {}, repeated);
        QApplication::sendEvent(Screen.get(), &press);
    };
    for (const bool repeated : {false, true, true, false})
        pressUp(repeated);
    QCoreApplication::processEvents();
    EXPECT_TRUE(Screen->IsHolding());
}

TEST_P(OneInspection, AScansOfTheLengthBeforeTheSwitchDoNotDecide) {
    Open();
    Screen->OnMessage({MessageId::EncoderList});
    const auto hear = [&](int samples, float position) {
        CLinkDataRecord record;
        record.encoderConnected = 1;
        record.positions = {position};
        *record.channels.emplace_back().scans.emplace_back(AScanPool().Take()) =
            WideAScanWith(0, samples);
        Screen->OnMessage({MessageId::AScanData, 0, &std::as_const(record)});
    };
    ASSERT_TRUE(StartScan(*Screen));
    hear(400, 0);
    hear(1351, 3);
    hear(400, 9);
    EXPECT_EQ(Columns().SampleCount(), 1351);
    EXPECT_EQ(Columns().Count(), 4);
}

TEST_P(OneInspection, AGateThatWasMovedIsThatOfItsView) {
    constexpr int strip = 1;
    const auto start = [&] {
        return Screen->Inspection().Strips[strip].Settings().GetParamFloat(Param::aStart);
    };
    Open();
    Start();
    const float before = start();
    ASSERT_TRUE(DragGateA(Screen->Pane(strip).AScan, 0.1F));
    const float moved = start();
    EXPECT_GT(moved, before + 0.5F);
    Open();
    EXPECT_EQ(start(), moved);
}

TEST_P(OneInspection, TurnsOnlyBeforeAScanAndRemembersIt) {
    for (const bool vertical : {true, false}) { // so far it was never turned here
        Screen.reset();
        House.preferences.StripsOrientation = vertical;
        Open();
        EXPECT_EQ(Screen->Chart().Geometry().Vertical, vertical);
    }
    const auto box = [&]() -> QCheckBox& { return Screen->findChild<StripOptions*>()->Vertical; };
    EXPECT_FALSE(Screen->Chart().Geometry().Vertical);
    box().click();
    EXPECT_FALSE(Screen->findChild<StripOptions*>()->Align.isEnabled()) << "there is no marker yet";
    for (const bool others : {true, false}) {
        Screen.reset();
        House.preferences.StripsOrientation = others;
        Open();
        EXPECT_TRUE(Screen->Chart().Geometry().Vertical);
    }
    EXPECT_TRUE(Screen->Pane(2).isVisible());
    Start();
    PressKeys(*Screen, {InstrumentKey::Down});
    ASSERT_TRUE(Screen->IsHolding());
    EXPECT_FALSE(box().isEnabled());
}
