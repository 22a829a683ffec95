// Immersion testing. The echoes with which a DAC curve was recorded lie on it behind any water
// path: while somebody looks, in what is recorded, and in what is saved.

#include "pulser/pulser_test_support.h"
#include "setup/channel_files.h"
#include "support/hand_desk.h"
#include "support/line_scan_desk.h"
#include "support/strips_desk.h"

namespace {

/// The first echoes of the plate's back wall, in millimetres of steel.
constexpr float BackWalls[] = {12, 24, 36};
constexpr double OnCurve = 0.8; ///< dB that the phase of an echo and its noise leave open

void GateOver(CPulrec& channel, float path) {
    channel.ChangeParamValue(Param::aStart, path - 3);
    channel.ChangeParamValue(Param::aWidth, 6);
}

/// On the pulser/receiver screen, behind the 10 mm of water that there are.
void RecordCurve(const PulserOperator& at) {
    SetUpForPlate(at.Channel());
    at.Channel().SetIEGateTimes(8, 22);
    at.Set(Param::IEActive, 1);
    ASSERT_TRUE(WaitUntil([&] { return at.Value(Param::ProbeDelay) > 13; })); // microseconds
    ASSERT_TRUE(at.Reads(12, 0.5));
    at.ShowPage(CPulrec::DacPage);
    at.Keys({Qt::Key_F2, Qt::Key_Right, Qt::Key_F4});
    for (const float path : BackWalls) {
        GateOver(at.Channel(), path);
        at.Keys({Qt::Key_Right});
        ASSERT_TRUE(at.ConfirmDacPoint());
    }
    ASSERT_EQ(at.Value(Param::DACPoints), std::size(BackWalls));
    at.Keys({Qt::Key_F2, Qt::Key_Left, Qt::Key_Left});
    ASSERT_EQ(at.Channel().GetDacMode(), DacMode::Curve);
}

class BehindWater : public LivePulser {
protected:
    /// With the gate over the back wall.
    void OpenOverWall() {
        Order("water 10");
        Open();
        Channel().SetIEGateTimes(8, 22);
        Set(Param::IEActive, 1);
        GateOver(Channel(), BackWalls[0]);
    }
    void ExpectOnCurve(const QString& water) {
        SCOPED_TRACE(water.toStdString());
        Order(water);
        Channel().SetChoice(ReadoutKind::CurveLevelA);
        for (const float path : BackWalls) {
            GateOver(Channel(), path);
            AwaitRecords();
            EXPECT_TRUE(Reads(0, OnCurve)) << path;
        }
    }
};
INSTANTIATE_TEST_SUITE_P(Generation, BehindWater, testing::Values(1, 2),
                         testing::PrintToStringParamName());

TEST_P(BehindWater, TheCurveStaysOnItsEchoes) {
    Order("water 10");
    Open();
    RecordCurve(*this);
    for (const char* water : {"water 8", "water 12", "water 10"})
        ExpectOnCurve(water);

    const QTemporaryDir folder;
    const QString file = folder.filePath("immersion.prms");
    ASSERT_EQ(Channel().SaveSettingsFile(file, {}), ResultCode::Ok);
    ExpectOnCurve("water 8");
    ASSERT_EQ(Channel().LoadSettingsFile(file), ResultCode::Ok);
    Channel().SetFreezeMode(FreezeMode::Live);
    ExpectOnCurve("water 12");

    Keys({Qt::Key_F2, Qt::Key_Right});
    ASSERT_EQ(Channel().GetDacMode(), DacMode::Tcg);
    for (const char* water : {"water 8", "water 12"}) {
        SCOPED_TRACE(water);
        Order(water);
        AwaitRecords();
        for (const float path : BackWalls)
            EXPECT_NEAR(HeightBetween(AScan(), path - 2, path + 2), 0.8, 0.06) << path;
    }
}

TEST_P(BehindWater, AProbeThatRingsReadsTheWallOverShortRanges) {
    OpenOverWall();
    Set(Param::MeasMode, ValueOf(MeasuringMode::Flank));
    Order("habit cycles 3");
    for (const float range : {20, 30}) {
        Set(Param::Range, range);
        for (const char* water : {"water 9.98", "water 10", "water 10.02"}) {
            Order(water);
            AwaitRecords();
            EXPECT_TRUE(Reads(12, 0.17)) << range << ", " << water;
        }
    }
}

TEST_P(BehindWater, TheWallIsAsThickAtThePeakAsItIs) {
    OpenOverWall();
    for (const char* water : {"water 10", "water 8.3"}) {
        SCOPED_TRACE(water);
        Order(water);
        AwaitRecords();
        EXPECT_TRUE(Reads(12, OneSample));
    }

    const QTemporaryDir folder;
    const QString file = folder.filePath("wall.prms");
    for (const MeasuringMode saved : {MeasuringMode::Peak, MeasuringMode::Flank}) {
        SCOPED_TRACE(int(saved));
        const auto goOnLive = [&] {
            Channel().Unfreeze();
            Set(Param::MeasMode, ValueOf(MeasuringMode::Peak));
            AwaitRecords();
        };
        CurrentInstrument().IEAvailable = true;
        Set(Param::IEActive, 1);
        Set(Param::MeasMode, ValueOf(saved));
        AwaitRecords();
        ASSERT_EQ(Channel().SaveSettingsFile(file, {}), ResultCode::Ok);
        ASSERT_EQ(LoadChannelFile(Channel(), file), ResultCode::Ok);
        goOnLive();
        Set(Param::IEActive, 0);
        AwaitRecords();
        EXPECT_TRUE(Reads(12, OneSample)) << "with the file's delays, once the gate is off";
        CurrentInstrument().IEAvailable = false;
        ASSERT_EQ(LoadChannelFile(Channel(), file), ResultCode::Ok);
        EXPECT_TRUE(Reads(12, OneSample)) << "on an instrument without the gate";
        goOnLive();
        EXPECT_TRUE(Reads(12, OneSample)) << "live, behind the same water";
    }
}

TEST_P(BehindWater, TheWallIsAsThickInAViewedGate) {
    Order("water 10");
    Open();
    Channel().SetIEGateTimes(8.8F, 17);
    Set(Param::IEActive, 1);
    Set(Param::aStart, 2);
    Set(Param::aWidth, 18);
    for (const int pulse : {12, 42}) { // 5 and 2 MHz
        Set(Param::PulseWidth, float(pulse));
        Channel().SetGateAView(true);
        ASSERT_TRUE(WaitUntil([&] { return Channel().InGateView(); }));
        for (const DisplayMode display :
             {DisplayMode::FullWave, DisplayMode::Negative, DisplayMode::Positive, DisplayMode::RF})
            for (const MeasuringMode mode :
                 {MeasuringMode::Flank, MeasuringMode::Peak, MeasuringMode::FirstPeak}) {
                SCOPED_TRACE(testing::Message()
                             << pulse << ' ' << int(display) << ' ' << int(mode));
                Set(Param::Display, ValueOf(display));
                Set(Param::MeasMode, ValueOf(mode));
                AwaitRecords();
                EXPECT_TRUE(Reads(12, OneSample));
            }
        Channel().SetGateAView(false);
    }
}

TEST_P(BehindWater, TheWallIsAsThickWhereAViewIsInForceWithTheNextRange) {
    Order("habit gate 1");
    OpenOverWall();
    for (const bool viewed : {true, false}) {
        Channel().SetGateAView(viewed);
        ASSERT_TRUE(WaitUntil([&] { return Channel().InGateView() == viewed; }));
        AwaitRecords();
        EXPECT_TRUE(Reads(12, OneSample)) << viewed;
    }
}

/// Steel returns far more at its surface than at its back wall. With older hardware the view
/// doesn't show that, also when it is left for a moment, or when the program is started in it.
TEST_P(BehindWater, TheWallIsAsThickInAViewedGateBehindAClippedSurface) {
    Order("water 10");
    Order("habit clipping 100");
    Order("habit settings 300");
    Open();
    Channel().SetIEGateTimes(8.8F, 17);
    Set(Param::IEActive, 1);
    Set(Param::aStart, 7);
    Set(Param::aWidth, 13);
    for (const double surface : {1, 12})
        for (const int pulse : {2, 12, 42}) { // 10, 5 and 2 MHz
            SCOPED_TRACE(testing::Message() << surface << " times as high, " << pulse);
            Order(QString("habit surface %1").arg(surface));
            Set(Param::PulseWidth, float(pulse));
            QTest::qWait(800); // then it surely obeys
            Touch(PulserButton::ViewA);
            ASSERT_TRUE(WaitUntil([&] { return Channel().InGateView(); }));
            AwaitRecords();
            EXPECT_TRUE(Reads(12, OneSample));
            Touch(PulserButton::ViewA);
            AwaitRecords();
            Touch(PulserButton::ViewA);
            QTest::qWait(500);
            EXPECT_TRUE(Reads(12, OneSample));
            if (pulse == 42) {
                Order("water 30"); // its surface comes too late
                EXPECT_TRUE(WaitUntil([&] { return AScan().AScan.SurfaceMissing; }));
                Order("water 10");
                EXPECT_TRUE(Reads(12, OneSample));
                CPulrec& channel = Channel(); // outlives the screen
                channel.SaveToRegistry();
                Close();
                channel.LoadFromRegistry(channel.ContextName);
                Open();
                ASSERT_TRUE(Channel().InGateView());
                EXPECT_TRUE(Reads(12, OneSample));
                Touch(PulserButton::Dgs);
                Touch(PulserButton::DgsClose);
                QTest::qWait(800);
                ASSERT_TRUE(Channel().InGateView());
                EXPECT_TRUE(Reads(12, OneSample)) << "after a look at the DGS panel";
            }
            Touch(PulserButton::ViewA);
        }
}

/// A half wave that the display doesn't show may be the first of the surface.
TEST_P(BehindWater, TheWallIsAsThickInEachDisplayBehindAClippedSurface) {
    constexpr double TenthOfWavelength = 0.3;
    Order("habit clipping 100");
    Order("habit surface 10");
    Order("habit cycles 2");
    Order("habit rise 0.4");
    OpenOverWall();
    Set(Param::PulseWidth, 42); // 2 MHz
    Set(Param::IEThreshold, 40);
    for (const DisplayMode display :
         {DisplayMode::FullWave, DisplayMode::Negative, DisplayMode::Positive}) {
        SCOPED_TRACE(int(display));
        Set(Param::Display, ValueOf(display));
        AwaitRecords();
        EXPECT_TRUE(Reads(12, TenthOfWavelength));
    }
}

/// The end of the search is in sight as well, and can be dragged.
TEST_P(BehindWater, AViewedGateStaysWhereItIsWithAnotherSearch) {
    Order("water 10"); // 13.5 microseconds
    Open();
    Channel().SetIEGateTimes(8.8F, 17);
    Set(Param::IEActive, 1);
    Set(Param::aStart, 5);
    Set(Param::aThreshold, 40); // or the mouse takes gate A
    Channel().SetGateAView(true);
    ASSERT_TRUE(WaitUntil([&] { return Channel().InGateView(); }));
    ASSERT_TRUE(WaitUntil([&] { return Value(Param::ProbeDelay) > 13; })); // it obeys
    AwaitRecords();
    const ASCAN_GATE& search = AScan().Drawing.Gates[AScanDrawing::GateIE];
    const QRect plot = AScan().ClientRect();
    const QPoint end =
        plot.topLeft() + QPoint(int((search.Start + search.Width) * float(plot.width())),
                                int((1 - search.Level) * float(plot.height())));
    const QPoint sooner = end - QPoint(plot.width() / 4, 0);
    QTest::mouseMove(&AScan(), end);
    QTest::mousePress(&AScan(), Qt::LeftButton, {}, end);
    QTest::mouseMove(&AScan(), sooner);
    QTest::mouseRelease(&AScan(), Qt::LeftButton, {}, sooner);
    ASSERT_NEAR(Value(Param::IEEnd), 16, 0.1);
    Order("water 9");
    EXPECT_TRUE(WaitUntil([&] { return Value(Param::ProbeDelay) < 12.5; }));
    AwaitRecords();
    EXPECT_TRUE(Reads(12, OneSample));
}

/// Full height at depth 0, and from there so many dB less for each millimetre, there and back.
TEST_P(BehindWater, ACurveInDecibelsFallsFromDepth0On) {
    Order("water 10");
    Open();
    SetUpForPlate(Channel());
    Channel().SetIEGateTimes(8, 22);
    Set(Param::IEActive, 1);
    Channel().StepParamDown(Param::DACMode);
    Set(Param::DBMM, 1);
    Channel().StepParamDown(Param::DACMode);
    Channel().StepParamDown(Param::DACMode);
    ASSERT_EQ(Channel().GetDacMode(), DacMode::Curve);
    const QTemporaryDir folder;
    const QString file = folder.filePath("slope.prms");
    const auto expectTrue = [](CPulrec& channel, float path, const char* when) {
        CAScan scan = channel.CurrentAScan();
        scan.Invalidate();
        channel.EvaluateGates(scan);
        const auto read = [&](ReadoutKind what) {
            return double(channel.FormatReadout(scan, what).value_or(Readout()).Value);
        };
        const double slope = channel.GetParamFloat(Param::DBMM);
        EXPECT_NEAR(read(ReadoutKind::CurveLevelA),
                    20 * std::log10(read(ReadoutKind::HeightA) / 100) + 2 * slope * path,
                    0.1 + 2 * slope * OneSample)
            << when << ", " << path << " mm, " << slope << " dB/mm";
    };
    for (const char* water : {"water 10", "water 8.3"})
        for (const float slope : {1.0F, 0.2F})
            for (const float path : {BackWalls[0], BackWalls[1]}) {
                SCOPED_TRACE(water);
                Order(water);
                Set(Param::DBMM, slope);
                GateOver(Channel(), path);
                AwaitRecords();
                expectTrue(Channel(), path, "live");
                ASSERT_EQ(Channel().SaveSettingsFile(file, {}), ResultCode::Ok);
                CPulrec recorded;
                recorded.Recorded = true;
                ASSERT_EQ(LoadChannelFile(recorded, file), ResultCode::Ok);
                expectTrue(recorded, path, "recorded");
                ASSERT_EQ(LoadChannelFile(Channel(), file), ResultCode::Ok);
                expectTrue(Channel(), path, "frozen");
                Channel().Unfreeze();
                AwaitRecords();
                expectTrue(Channel(), path, "live again");
                const float range = Value(Param::Range);
                for (const float next : {2 * range, 110.0F, range}) {
                    Set(Param::Range, next);
                    AwaitRecords();
                    expectTrue(Channel(), path, "in another range");
                }
                Channel().EnterDgsMode();
                AwaitRecords();
                Channel().CloseDgsPanel();
                AwaitRecords();
                expectTrue(Channel(), path, "after a look at the DGS panel");
            }
}

/// 0.5 dB for each millimetre that the sound goes, also when only the gate is in sight.
TEST_P(BehindWater, TimeCorrectedGainGivesBackWhatTheMaterialTakes) {
    Order("water 10");
    Open();
    Channel().SetIEGateTimes(8, 22);
    Set(Param::IEActive, 1);
    Set(Param::Gain, 24);
    Channel().StepParamDown(Param::DACMode);
    Set(Param::DBMM, 0.25F);
    for (const float path : {BackWalls[0], BackWalls[1]}) {
        GateOver(Channel(), path);
        Channel().SetChoice(DacMode::Curve);
        AwaitRecords();
        const auto height = [&] {
            const auto read = Channel().FormatReadout(AScan().AScan, ReadoutKind::HeightA);
            return read.value_or(Readout()).Value;
        };
        const double before = height();
        Channel().SetChoice(DacMode::Tcg);
        for (const bool viewed : {false, true, false}) {
            Channel().SetGateAView(viewed);
            ASSERT_TRUE(WaitUntil([&] { return Channel().InGateView() == viewed; }));
            AwaitRecords();
            EXPECT_NEAR(20 * std::log10(height() / before), 0.5 * path, 0.3)
                << path << " mm, viewed: " << viewed;
        }
    }
}

TEST_P(BehindWater, WithoutASurfaceThereIsNoDepth) {
    Order("water 10");
    Open();
    Channel().SetIEGateTimes(12.5F, 15);
    Set(Param::IEActive, 1);
    GateOver(Channel(), BackWalls[0]);
    ASSERT_TRUE(Reads(12, OneSample));
    const float surface = Value(Param::ProbeDelay);
    const QImage before = AScan().grab().toImage();
    Order("water 13"); // its echo comes after 17.6 microseconds
    EXPECT_TRUE(WaitUntil([&] { return Measure().Value() == LangText(Text::NoReading); }));
    AwaitRecords();
    EXPECT_EQ(Measure().Value(), LangText(Text::NoReading));
    EXPECT_FALSE(AScan().Drawing.Trace.empty()) << "to set the gate by it";
    EXPECT_TRUE(AScan().AScan.SurfaceMissing);
    EXPECT_NE(AScan().grab().toImage(), before);
    EXPECT_EQ(Value(Param::ProbeDelay), surface);
    const QTemporaryDir folder;
    const QString file = folder.filePath("dry.prms");
    const auto opensWith = [&](double path) {
        ASSERT_EQ(Channel().SaveSettingsFile(file, {}), ResultCode::Ok);
        CPulrec opened;
        opened.Recorded = true;
        ASSERT_EQ(LoadChannelFile(opened, file), ResultCode::Ok);
        const auto read = opened.FormatReadout(opened.CurrentAScan());
        EXPECT_NEAR(read.value_or(Readout()).Value, path, OneSample);
    };
    opensWith(-1);
    Order("water 10");
    EXPECT_TRUE(Reads(12, OneSample));
    opensWith(12);
}

// --- Scans of one A-scan behind 8 mm of water and another behind 12 mm

template <class Desk>
void RecordCurveFor(Desk& desk) {
    for (const char* order : {"specimen plate", "probe 20 200", "water 10"})
        desk.Order(order);
    CPulrecDlg screen;
    screen.SetUp({});
    screen.show();
    RecordCurve({&screen});
    GateOver(screen.Channel(), BackWalls[0]);
}

/// `levels`: dB over the curve.
void ExpectAtCurve(CPulrec& settings, const CAScan* recorded, std::array<double, 3> levels) {
    ASSERT_TRUE(recorded);
    for (size_t i = 0; i < levels.size(); ++i) {
        const float path = BackWalls[i];
        GateOver(settings, path);
        CAScan scan = *recorded;
        scan.Invalidate();
        settings.EvaluateGates(scan);
        const auto level = settings.FormatReadout(scan, ReadoutKind::CurveLevelA);
        EXPECT_NEAR(level.value_or(Readout()).Value, levels[i], OnCurve) << path;
    }
}

void ExpectOnCurve(CPulrec& settings, const CAScan* recorded) {
    ExpectAtCurve(settings, recorded, {0, 0, 0});
}

std::unique_ptr<BScanData> ScanWhileTheWaterChanges(BScanDesk& desk) {
    desk.Order("water 8");
    desk.Open();
    desk.BeginScan();
    desk.MoveTo(20);
    desk.Order("water 12");
    desk.MoveTo(40);
    desk.Press(InstrumentKey::F8);
    return desk.SaveAndRead();
}

using ScanBehindWater = testing::TestWithParam<int>;
INSTANTIATE_TEST_SUITE_P(Generation, ScanBehindWater, testing::Values(1, 2),
                         testing::PrintToStringParamName());

TEST_P(ScanBehindWater, ABScanIsRatedByTheCurve) {
    BScanDesk desk({.Generation = int16_t(GetParam())});
    RecordCurveFor(desk);
    const auto scan = ScanWhileTheWaterChanges(desk);
    ASSERT_TRUE(scan);
    for (const float position : {10.0F, 30.0F})
        ExpectOnCurve(scan->BaseSettings(), scan->GetAScan(scan->PositionToColumn(position)));
}

/// It loses 0.4 dB for each millimetre of steel, there and back, and begins at full height. The
/// echoes are 80 % high, and each is 4.15 dB lower than the one before.
TEST_P(ScanBehindWater, ABScanIsRatedByACurveInDecibelsThatWasMadeOnBareSteel) {
    BScanDesk desk({.Generation = int16_t(GetParam())});
    for (const char* order : {"specimen plate", "probe 20 200", "water 0"})
        desk.Order(order);
    {
        CPulrecDlg screen;
        screen.SetUp({});
        screen.show();
        const PulserOperator at{&screen};
        SetUpForPlate(at.Channel());
        at.Channel().StepParamDown(Param::DACMode);
        at.Channel().ChangeParamValue(Param::DBMM, 0.2F);
        at.Channel().StepParamDown(Param::DACMode);
        at.Channel().StepParamDown(Param::DACMode);
        ASSERT_EQ(at.Channel().GetDacMode(), DacMode::Curve);
        desk.Order("water 10");
        at.Channel().SetIEGateTimes(8, 22);
        at.Set(Param::IEActive, 1);
        ASSERT_TRUE(WaitUntil([&] { return at.Value(Param::ProbeDelay) > 13; }));
        GateOver(at.Channel(), BackWalls[0]);
    }
    const auto scan = ScanWhileTheWaterChanges(desk);
    ASSERT_TRUE(scan);
    for (const float position : {10.0F, 30.0F})
        ExpectAtCurve(scan->BaseSettings(), scan->GetAScan(scan->PositionToColumn(position)),
                      {2.9, 3.5, 4.2});
}

TEST_P(ScanBehindWater, AStripIsRatedByTheCurve) {
    StripsDesk desk({.Generation = int16_t(GetParam())});
    desk.House.channels.GetChannel(2)->Active = false;
    RecordCurveFor(desk);
    desk.Order("water 8");
    desk.Open();
    desk.BeginScan();
    desk.Sweep(0, 20, 10);
    desk.Order("water 12");
    desk.Sweep(25, 35, 10);
    desk.Press(InstrumentKey::F8);
    const auto scan = desk.SaveAndRead();
    ASSERT_TRUE(scan);
    for (const int column : {10, 35}) {
        const CAScan recorded = scan->Strips[0].GetAScan(column);
        ExpectOnCurve(scan->Strips[0].Settings(), &recorded);
    }
}

TEST_P(ScanBehindWater, ACScanIsRatedByTheCurve) {
    HandDesk desk(HandPatch, int16_t(GetParam()));
    RecordCurveFor(desk);
    for (const char* order : {"specimen patch", "probe 50 300", "water 8"})
        desk.Order(order);
    desk.Begin();
    desk.PutProbe(42, Edge + 2);
    desk.Order("water 12");
    desk.PutProbe(46, Edge + 2);
    desk.PutProbe(50, 300);
    const auto scan = desk.SaveAndRead();
    for (const int row : {10, 11}) {
        const std::optional<CAScan> recorded = scan->AScanAt({row, 0});
        ExpectOnCurve(scan->Channel(), recorded ? &*recorded : nullptr);
    }
}

} // namespace
