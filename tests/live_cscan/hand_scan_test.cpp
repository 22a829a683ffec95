#include "devtools/samples/painted_camera.h"
#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "support/full_disk.h"
#include "support/hand_desk.h"
#include "tools/palette_editor.h"
#include "ui/buttons.h"
#include "ui/theme.h"

#include <QTest>

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
using Ids = CDLGT_CScan::Ids;

struct PlateCase {
    const char* Name;
    CScanSample Sample;
    int16_t Generation;
    QStringList Orders;
};
void PrintTo(const PlateCase& plate, std::ostream* out) {
    *out << plate.Name;
}
using HandScanOf = testing::TestWithParam<PlateCase>;

TEST_P(HandScanOf, ShowsThePlateAsItsFileDoes) {
    const CScanSample& sample = GetParam().Sample;
    HandDesk desk(sample, GetParam().Generation);
    for (const QString& order : GetParam().Orders)
        desk.Order(order);
    desk.Begin();
    const CScanGrid grid = desk.Scan().Grid();
    desk.Raster(QString("0 %1 %2 %3 %4")
                    .arg(Edge)
                    .arg((grid.Rows - 0.1) * grid.RowSize)
                    .arg((grid.Columns - 0.1) * grid.RowSize)
                    .arg(grid.RowSize));
    ASSERT_EQ(desk.Count(), grid.CellCount());

    const CSpecimen plate(sample.Plate, 0);
    int flawed = 0;
    for (int column = 0; column < grid.Columns; ++column)
        for (int row = 0; row < grid.Rows; ++row) {
            const double length = (row + 0.5) * grid.RowSize, width = (column + 0.5) * grid.RowSize;
            const double truth =
                plate.InclusionDepth(length, width).value_or(plate.Thickness(length, width));
            flawed += truth < sample.Plate.Thickness - 1;
            // The flank lies a little before the peak, which is the reflector's place.
            ASSERT_NEAR(desk.Scan().Distance({row, column}).value_or(0), truth, 1.2 * 25 / 399)
                << row << ", " << column;
        }
    EXPECT_GT(flawed, 20);

    desk.Click(Ids::IdFlip);
    desk.Click(Ids::IdRealShape);
    const auto reopened = desk.SaveAndRead();
    ASSERT_TRUE(reopened);
    EXPECT_EQ(reopened->View.CurvedSection, reopened->IsCurved());
    EXPECT_EQ(PicturesOf(*reopened), PicturesOf(desk.Scan()));
}

CScanSample ThinPatch() {
    CScanSample patch = HandPatch;
    patch.Range = 14; // fewer samples than the screen shows
    return patch;
}

CScanSample OnPipe(bool inches) {
    const double unit = inches ? 25 : 1; // for round numbers
    return {.Setup = CXYScanSettings{.ScanIdx = float(5 / unit),
                                     .BaseWidth = float(100 / unit),
                                     .RegionWidth = 40 / unit,
                                     .CurvatureDiameter = 200 / unit,
                                     .ZeroLineOffset = -Edge,
                                     .IsCurvatureDiameterOn = true},
            .Imperial = inches,
            .Plate = PipeSpecimen().Wall,
            .GateEnd = 11};
}

INSTANTIATE_TEST_SUITE_P(
    , HandScanOf,
    testing::Values(PlateCase{"plate", HandPatch, 2, {}},
                    PlateCase{"older hardware", HandPatch, 1, {}},
                    PlateCase{"inches",
                              {.Setup = CXYScanSettings{.ScanIdx = 0.16F,
                                                        .BaseWidth = 4,
                                                        .RegionWidth = 2.4,
                                                        .ZeroLineOffset = -Edge},
                               .Imperial = true},
                              2,
                              {"base 101.6"}},
                    PlateCase{"a sample more than expected", ThinPatch(), 2, {"habit samples 1"}},
                    PlateCase{"one fewer", ThinPatch(), 1, {"habit samples -1"}},
                    PlateCase{"pipe", OnPipe(false), 2, {"specimen pipe"}},
                    PlateCase{
                        "pipe in inches", OnPipe(true), 1, {"specimen pipe 203.2", "base 101.6"}}));

TEST(HandScan, MeasuresFromTheInterfaceEcho) {
    for (const auto& [generation, habit] :
         {std::pair(1, "perfect"), {1, "habit nobit 1"}, {1, "habit infront 1"}, {2, "perfect"}}) {
        SCOPED_TRACE(testing::Message() << generation << habit);
        HandDesk desk(HandPatch, int16_t(generation));
        desk.Order(habit);
        desk.Order("water 5");
        GetActivePulrec().ChangeParamValue(Param::aStart, 3);
        GetActivePulrec().ChangeParamValue(Param::IEActive, 1);
        desk.Begin();
        desk.PutProbe(18, Edge + 18);
        desk.Order("water 6.5");
        desk.PutProbe(42, Edge + 2);
        desk.PutProbe(50, 300);
        const auto reopened = desk.SaveAndRead();
        EXPECT_NEAR(reopened->Distance({4, 4}).value_or(0), 5, 0.5);
        EXPECT_NEAR(reopened->Distance({10, 0}).value_or(0), 12, 0.5);
        EXPECT_EQ(PicturesOf(*reopened), PicturesOf(desk.Scan()));
    }
}

TEST(LiveFloorMap, FindsThePitAndShowsItAsItsFileDoes) {
    for (const auto& [swivelling, behind] :
         {std::pair(false, false), {true, false}, {true, true}}) {
        SCOPED_TRACE(testing::Message() << swivelling << behind);
        HandDesk desk(FloorSample(swivelling, behind));
        desk.Order("specimen floor");
        desk.Order("lay 0 100");
        desk.Order(behind ? "angle 0 behind" : "angle 0");
        desk.Begin();
        EXPECT_EQ(desk.Tracking(), swivelling ? 3 : 2);
        desk.Raster(swivelling ? "25 105 30 1 1 1 8.5" : "25 105 30 1 1 1");
        EXPECT_EQ(desk.Count(), swivelling ? 90u : 30u);

        // The pit is 40 mm along the bar and 35 mm beyond the zero line, counted from the bottom.
        const CScanCell pit = desk.Scan().Volume().StrongestOf({0, 100}, {0, 90});
        EXPECT_NEAR(pit.Row, 40, 1);
        EXPECT_NEAR(99 - pit.Column, 35, 1);
        EXPECT_EQ(PicturesOf(*desk.SaveAndRead()), PicturesOf(desk.Scan()));
    }
}

/// The farther apart the microphones are, the less does a wrong time turn the probe.
TEST(LiveFloorMap, RecordsNoAngleThatIsOnlyMisheard) {
    for (const float base : {100.0F, 200.0F, 480.0F}) {
        SCOPED_TRACE(base);
        CScanSample floor = FloorSample(true, false);
        auto& setup = std::get<CFloorMapSettings>(floor.Setup);
        setup.maxAngle = 30;
        setup.base = base;
        HandDesk desk(floor);
        desk.Order(QString("base %1").arg(base));
        desk.Order("angle 0");
        desk.Begin();
        desk.Order("habit outliers 9");
        desk.Raster("25 105 60 5 1 1");
        constexpr size_t Moving = 200; // at the end the probe rests, as still as no hand does
        ASSERT_GT(desk.Count(), Moving);
        for (size_t i = 0; i < Moving; ++i)
            EXPECT_NEAR(desk.Scan().Records()[i].Angle, 0, 1);
    }
}

/// As under a hand that covers it.
TEST(LiveFloorMap, RecordsNothingWhileAMicrophoneHearsNothing) {
    CScanSample floor = FloorSample(false, false);
    std::get<CFloorMapSettings>(floor.Setup).SetZeroLineOffset(45);
    for (const auto& [habit, count] : {std::pair("habit deaf 1000", 0u), {"perfect", 90}}) {
        HandDesk desk(floor);
        desk.Begin();
        desk.Order(habit);
        desk.Raster("5 60 90 1 1 1");
        EXPECT_EQ(desk.Count(), count) << habit;
    }
}

TEST(LiveFloorMap, ReadoutsTurnRedOutsideTheirLimits) {
    HandDesk desk(FloorSample(true, false));
    desk.Begin();
    const struct {
        double Along, Away, Angle;
        int Id;
        const char* Text;
        bool Recorded;
    } cases[] = {{30, 80, 5.5, Ids::IdPosX, " PosX  20mm", true},
                 {30, 160, 5.5, Ids::IdPosX, " PosX -60mm", false},
                 {104, 80, 5.5, Ids::IdPosY, " PosY 104mm", false},
                 {40, 80, -12.7, Ids::IdAngle, " Angle -13°", false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Text);
        desk.PutProbe(50, 300);
        const size_t before = desk.Count();
        desk.Order(QString("angle %1").arg(c.Angle));
        desk.PutProbe(c.Along, c.Away);
        ASSERT_TRUE(desk.Soon([&] { return desk.Label(c.Id) == c.Text; }));
        for (const int id : {Ids::IdPosX, Ids::IdPosY, Ids::IdAngle})
            EXPECT_TRUE(desk.Soon([&] { return desk.IsRed(id) == (id == c.Id && !c.Recorded); }));
        EXPECT_EQ(desk.Count() - before, c.Recorded);
        EXPECT_EQ(desk.Notice(), c.Recorded             ? QString()
                                 : c.Id == Ids::IdAngle ? LangText(Text::AngleOutsideLimits)
                                                        : LangText(Text::OutsideScanArea));
    }
    desk.Order("airborne code");
    desk.Rest();
    EXPECT_TRUE(desk.Soon([&] { return desk.Label(Ids::IdPosY) == " PosY ---"; }));
}

TEST(HandScan, RecordsOnlyWhenWarmedUpAndFound) {
    HandDesk desk;
    desk.Order("probe 50 30");
    desk.Open();
    desk.Listen();
    EXPECT_EQ(desk.Count(), 0u);
    EXPECT_EQ(desk.Status(), "");

    // A loss during the warm-up gives the window back.
    ASSERT_TRUE(desk.IsWaiting());
    for (const char* loss : {"airborne none", "airborne off", "habit deaf 1000"}) {
        desk.Order(loss);
        ASSERT_TRUE(desk.Soon([&] { return desk.Status().contains("was lost"); })) << loss;
        EXPECT_FALSE(desk.IsWaiting());
        EXPECT_TRUE(desk.Screen->FindControl(Ids::IdBack)->isEnabled());
        desk.Screen->Time += std::chrono::seconds(5);
        desk.Order("airborne on");
        desk.Order("perfect");
        desk.Listen();
        EXPECT_THAT(desk.Status().toStdString(), HasSubstr("signal found"));
        EXPECT_EQ(desk.Count(), 0u);
    }
    desk.WarmUp();
    desk.Rest();
    EXPECT_EQ(desk.Count(), 1u);

    for (const char* loss : {"airborne zero", "airborne code", "airborne none"}) {
        desk.Order(loss);
        desk.PutProbe(10, 50);
        EXPECT_EQ(desk.Count(), 1u) << loss;
        EXPECT_TRUE(GetActivePulrec().CurrentAScan().HasSamples());
    }
}

TEST(HandScan, GoesOnWhenSomeRecordsAreWithoutTheProbesSound) {
    HandDesk desk;
    desk.Begin();
    desk.Order("habit unheard 5");
    desk.Raster(QString("0 %1 99 59 4").arg(Edge));
    EXPECT_NEAR(double(desk.Count()), 0.8 * double(desk.Scan().Grid().CellCount()), 5);
    EXPECT_EQ(desk.Status(), "");
    desk.Order("habit unheard 3");
    const auto isToldOutside = [&] { return desk.Notice() == LangText(Text::OutsideScanArea); };
    ASSERT_TRUE(desk.Soon(isToldOutside));
    EXPECT_FALSE(WaitUntil([&] { return !isToldOutside(); }, 500)) << "it flickers";
}

TEST(HandScan, RecordsNothingWhereTheProbeIsOnlyMisheard) {
    for (const int16_t generation : {1, 2})
        // Where this fast hand stops at once, a place one step further on fits its speed.
        for (const auto& [step, way, rows, habit, misheard] : // step: mm from record to record
             {std::tuple(2.0, 95, 25, "perfect", 8.6),
              {2, 95, 25, "habit unheard 3", 8.6},
              {2, 95, 25, "habit unheard 7", 8.6},
              {1, 96, 25, "habit repeated 3", 20.0}, // elsewhere on each line
              {0.5, 96, 25, "habit repeated 6", 20.0},
              {8, 95, 12, "perfect", 20.0}}) {
            SCOPED_TRACE(testing::Message() << generation << ", " << step << ", " << habit);
            HandDesk desk(HandPatch, generation);
            desk.Begin();
            desk.Order(habit);
            desk.Order(QString("habit outliers %1").arg(misheard));
            desk.Raster(QString("2 %1 %2 19 %3 1").arg(Edge).arg(way).arg(step));
            const CScanGrid& grid = desk.Scan().Grid();
            EXPECT_EQ(desk.Count(), size_t(rows) * 5);
            for (int column = 5; column < grid.Columns; ++column)
                for (int row = 0; row < grid.Rows; ++row)
                    EXPECT_FALSE(desk.Scan().Records().Find({column, row}))
                        << row << ", " << column;
        }
}

/// There a wrong time moves the place by half of what it would on a plate.
TEST(HandScan, NoPlaceOnAPipeIsOnlyMisheard) {
    CScanSample pipe = OnPipe(false);
    auto& setup = std::get<CXYScanSettings>(pipe.Setup);
    setup.CurvatureDiameter = 140;
    setup.ScanIdx = 2;
    HandDesk desk(pipe);
    desk.Order("specimen pipe 140");
    desk.Begin();
    desk.Order("habit outliers 8.6");
    const CScanGrid& grid = desk.Scan().Grid();
    const int line = 30;
    desk.Raster(QString("0 %1 %2 0.1 0.5 0.1")
                    .arg(Edge + (line + 0.5) * grid.ColumnSize)
                    .arg(grid.LengthExtent - 0.1));
    EXPECT_GT(desk.Count(), 45u);
    for (size_t i = 0; i < desk.Count(); ++i)
        EXPECT_EQ(desk.Scan().Records()[i].Column, line);
}

/// Each tenth place is wrong, which is sooner than a place that stays is believed.
TEST(HandScan, FindsAProbeThatRestsThoughItIsMisheardAgainAndAgain) {
    for (const int16_t generation : {1, 2}) {
        HandDesk desk(FloorSample(true, false), generation);
        desk.Order("specimen floor");
        desk.Order("lay 0 100");
        desk.Begin();
        desk.Order("habit outliers 10");
        desk.Order("probe 50 100");
        EXPECT_TRUE(desk.Soon([&] {
            desk.Screen->Time = std::chrono::milliseconds(10'000 + 10 * desk.Screen->Records);
            return desk.Label(Ids::IdPosY) == " PosY  50mm";
        }));
    }
}

TEST(HandScan, KnowsAFastHandFromAMisheardPlace) {
    const struct {
        const char* Name;
        std::vector<double> Heard; ///< along a line, from record to record
        std::vector<int> Recorded; ///< cells of 4 mm
    } cases[] = {{"fast", {2, 18, 34, 50, 66, 82, 98}, {0, 4, 8, 12, 16, 20, 24}},
                 {"to and fro", {34, 50, 66, 58, 42, 26}, {8, 12, 16, 14, 10, 6}},
                 {"misheard after a pause", {30, 42, 42.1, 42}, {10}},
                 {"misheard on the way", {2, 12, 22, 46, 42, 52, 62}, {0, 3, 5, 10, 13, 15}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Name);
        HandDesk desk;
        desk.Begin();
        desk.PutProbe(150, Edge + 18); // outside
        desk.Instrument.Simulator.Ask([&](auto& instrument) {
            for (const double along : c.Heard)
                instrument.Order(QString("record %1").arg(along));
            return instrument.Order("record 150");
        });
        for (size_t heard = 0; heard < c.Heard.size(); heard += 4)
            desk.Listen();
        std::vector<int> recorded;
        for (size_t i = 0; i < desk.Count(); ++i)
            recorded.push_back(desk.Scan().Records()[i].Row);
        EXPECT_EQ(recorded, c.Recorded);
    }
}

TEST(HandScan, AFastHandLosesNoPlacesThatWereHeard) {
    for (const auto& [habit, heard] :
         {std::pair("habit unheard 3", 8u), {"habit repeated 2", 5u}}) {
        SCOPED_TRACE(habit);
        HandDesk desk;
        desk.Begin();
        desk.PutProbe(150, Edge + 18); // outside
        desk.Order(habit);
        desk.Instrument.Simulator.Ask([](auto& instrument) {
            for (int along = 2; along < 100; along += 8)
                instrument.Order(QString("record %1").arg(along));
            return instrument.Order("record 150");
        });
        for (int i = 0; i < 4; ++i)
            desk.Listen();
        EXPECT_GE(desk.Count(), heard); // of 13
    }
}

/// A place has its noise, and lies before the line as often as behind it.
TEST(HandScan, AlongTheZeroLineNoCellStaysEmpty) {
    HandDesk desk;
    desk.Begin();
    for (int along = 2; along < 100; along += 4)
        desk.PutProbe(along, Edge - 0.3 + along % 3 * 0.3);
    EXPECT_EQ(desk.Count(), 25u);
}

/// After a silence the first A-scans of a record are from far away.
TEST(HandScan, ARecordsPlaceIsThatOfItsLastAScan) {
    HandDesk desk;
    desk.Begin();
    desk.PutProbe(150, Edge + 18);
    desk.Instrument.Simulator.Ask([](auto& instrument) {
        // back wall, inclusion; outside
        for (const char* order : {"record 42 18", "record 42 18.5", "record 42 18.6", "record 150"})
            instrument.Order(order);
        return true;
    });
    desk.Listen();
    EXPECT_NEAR(desk.Scan().Distance({4, 4}).value_or(0), 5, 0.5);
}

TEST(HandScan, IsNoMapOverDacWithoutACurve) {
    CScanSample sample = HandPatch;
    std::get<CXYScanSettings>(sample.Setup).NormalizeToDAC = true;
    HandDesk desk(sample);
    GetActivePulrec().SetChoice(DacMode::Off);
    desk.Begin();
    EXPECT_FALSE(desk.Scan().HasDac());
}

TEST(HandScan, ShowsWhereTheProbeIs) {
    HandDesk desk;
    desk.Begin();
    const auto colorAt = [&](CScanPlace place) {
        const CCTLT_CScan& plan = desk.Screen->Plan();
        const QPointF position = plan.Geometry().PositionOf(place);
        return plan.CreateSnapshotBitmap().pixelColor(int(position.x()), int(position.y()));
    };
    desk.Rest();
    EXPECT_TRUE(desk.Soon([&] { return colorAt({50, 30}) != Qt::white; })) << "outside";
    const CScanGeometry g = desk.Screen->Plan().Geometry();
    const CScanPlace probe{g.Length.ToMillimetres(100.5), g.Width.ToMillimetres(50.5)};
    desk.PutProbe(probe.Length, probe.Width + Edge);
    EXPECT_TRUE(desk.Soon([&] { return colorAt({probe.Length, 55}) == Qt::magenta; }));
    EXPECT_EQ(colorAt({90, probe.Width}), Qt::magenta);
    EXPECT_EQ(colorAt({50, 30}), Qt::white);
}

TEST(HandScan, CanBeSavedAndLeftWithoutItsInstrument) {
    for (const char* trouble : {"silence on", "lose"}) {
        HandDesk desk;
        desk.Begin();
        desk.PutProbe(50, 32);
        desk.Order(trouble);
        ASSERT_TRUE(desk.Soon([] { return !GetActivePulrec().CurrentAScan().HasSamples(); }));
        EXPECT_EQ(desk.Status().isEmpty(), trouble == QLatin1String("lose"));
        EXPECT_EQ(desk.SaveAndRead()->Records().Count(), 1u);
        desk.Click(Ids::IdBack);
        EXPECT_EQ(desk.Left, std::vector{0});
    }
}

TEST(HandScan, SavingAddsNothingAndAFailureLosesNothing) {
    HandDesk desk;
    const PaintedCamera camera([] { return 42.0; });
    desk.Begin();
    {
        BoxReader boxes;
        desk.Click(Ids::IdSave);
        EXPECT_EQ(boxes.Texts, QStringList{"There is no scan to save."});
    }
    desk.PutProbe(50, 32);
    const QString path = desk.ProposedPath();
    {
        const FullDisk disk(1000);
        DialogScript script;
        QString told;
        script
            .In<QFileDialog>([&](QFileDialog&) {
                const auto held = script.Hold();
                desk.PutProbe(10, 50);
                EXPECT_EQ(desk.Count(), 1u);
                EXPECT_EQ(desk.Notice(), LangText(Text::ScanWaitsForSaving));
            })
            .ChooseFile()
            .In<CNoticeBox>([&](CNoticeBox& box) {
                told = box.Content().Path;
                PressButton(box, 0);
            });
        PressKeys(*desk.Screen, {InstrumentKey::F12});
        ASSERT_TRUE(desk.Soon([&] { return told == path; }));
    }
    desk.Rest();
    EXPECT_EQ(desk.Count(), 2u);

    // The file has the settings of its records, and the camera's picture.
    const float gain = GetActivePulrec().GetParamFloat(Param::Gain);
    GetActivePulrec().SetParamValue(Param::Gain, gain + 6);
    desk.Screen->OnMessage({MessageId::F10Key, int(InstrumentKey::F1)});
    ASSERT_TRUE(
        desk.Soon([&] { return !desk.Screen->Services().Camera.GetFrameBitmaps().empty(); }));
    DialogScript script;
    script.Press<CNoticeBox>(IDYES).ChooseFile();
    desk.Click(Ids::IdSave);
    ASSERT_TRUE(desk.Soon([&] { return !desk.IsWaiting(); }));
    JobContext job;
    const auto saved = OpenCScan(desk.Kind, path, job).Data;
    ASSERT_TRUE(saved);
    EXPECT_EQ(saved->Channel().GetParamFloat(Param::Gain), gain);
    EXPECT_EQ(saved->CameraFrames.Frames.size(), 1u);
    desk.Screen.reset();
}

TEST(HandScan, TellsItsModeBeforeCommand4135) {
    HandDesk desk;
    desk.Open();
    ASSERT_TRUE(desk.Instrument.IsHeardOut());
    QStringList told;
    for (const auto& [code, payload] :
         desk.Instrument.Simulator.Ask([](auto& it) { return it.Commands(); }))
        if (code == 4124 || code == 4135)
            told << QString::number(code) + payload.toHex();
    EXPECT_EQ(told.join(' '), "412402000000 4135");
}

TEST(HandScan, TheHandThatIsLeftAloneGoesOverTheArea) {
    HandDesk desk;
    desk.Order("pass 25");
    InstrumentLink().SendTrackingMode(1); // as the page before leaves it
    desk.Begin();
    desk.Screen->TimePasses = true;
    EXPECT_TRUE(WaitUntil([&] { return desk.Count() > 20; }));
}

TEST(HandScan, AsksNothingWhereAHandOnlyTrembles) {
    for (const CScanSample& sample : {HandPatch, FloorSample(false, false)}) {
        HandDesk desk(sample);
        const double away = sample.Kind() == CScanKind::XY ? Edge + 20 : 100; // between two cells
        const auto tremble = [&] {
            for (const double by : {0.0, 0.6, -0.3, 0.3, -0.6})
                desk.PutProbe(48 + by / 2, away + by);
        };
        desk.Begin();
        tremble();
        EXPECT_GT(desk.Count(), 1u);
        EXPECT_EQ(desk.Screen->SaveQuestion(), "");
        desk.PutProbe(40, away);
        EXPECT_EQ(desk.Screen->SaveQuestion(), LangText(Text::SaveScanQuestion));
        desk.Save();
        tremble();
        EXPECT_EQ(desk.Screen->SaveQuestion(), "");
    }
}

/// The scan waits behind its own file.
QString OpenSavedScanOver(HandDesk& desk) {
    desk.Begin();
    desk.PutProbe(50, 32);
    QString path = desk.Save();
    DialogScript script;
    script.ChooseFile(path);
    desk.Click(Ids::IdOpen);
    return path;
}

TEST(HandScan, WaitsBehindARecordedScanAndGoesOn) {
    HandDesk desk;
    const QString path = OpenSavedScanOver(desk);
    EXPECT_EQ(desk.Left, std::vector{1});
    EXPECT_EQ(desk.Screen->FilePath(), path);
    EXPECT_TRUE(desk.Soon([&] { return desk.Tracking() == 0; }));
    desk.Screen->hide();
    desk.Order("send 8194 63"); // a calibration is answered late
    // The second time also what it was told in answer has arrived.
    EXPECT_TRUE(desk.Instrument.IsHeardOut() && desk.Instrument.IsHeardOut());
    EXPECT_NE(desk.Instrument.Simulator.Received(4097).back(), QByteArray(1, 0)) << "its end";
    desk.Order("probe 10 50");

    desk.Screen->setEnabled(true);
    desk.Screen->show();
    EXPECT_EQ(desk.Count(), 1u);
    desk.Rest();
    EXPECT_EQ(desk.Count(), 2u);
    EXPECT_EQ(desk.Status(), "");
    EXPECT_EQ(desk.Screen->SaveQuestion(), "") << "a place where the probe was laid aside";
    desk.PutProbe(30, 50);

    BoxReader questions;
    questions.Button = 1; // discards what has come since it was saved
    PressKeys(*desk.Screen, {InstrumentKey::Escape});
    EXPECT_TRUE(desk.Soon([&] { return desk.Left == std::vector{1, 0}; }));
    EXPECT_EQ(questions.Texts, QStringList{LangText(Text::SaveScanQuestion)});
    EXPECT_TRUE(desk.Soon([&] { return desk.Tracking() == 1; }));
    EXPECT_EQ(desk.Instrument.Simulator.Received(4135).size(), 2);
}

TEST(HandScan, IsAskedAboutWhenNoFileHasItAnyMore) {
    HandDesk desk;
    desk.Begin();
    desk.PutProbe(50, 32);
    const QString path = desk.Save();
    JobContext job;
    const auto replaceBy = [&](const CScanData& scan) {
        EXPECT_TRUE(PrepareSave(scan, path)(job).IsWhole());
    };
    const auto evaluated = OpenCScan(desk.Kind, path, job).Data;
    ASSERT_TRUE(evaluated);
    evaluated->Channel().ChangeParamValue(Param::aThreshold, 70);
    evaluated->ChooseCut(3);
    replaceBy(*evaluated);
    EXPECT_EQ(desk.Screen->SaveQuestion(), "") << "in its file's window";

    const QString question = LangText(Text::SaveGoneFileQuestion).arg(GetFileNameFromPath(path));
    replaceBy(*Record(HandPatch));
    EXPECT_EQ(desk.Screen->SaveQuestion(), question);
    EXPECT_TRUE(QFile::remove(path));
    EXPECT_EQ(desk.Screen->SaveQuestion(), question);
    BoxReader questions;
    questions.Button = 1; // Discard
    desk.Click(Ids::IdClear);
    EXPECT_TRUE(desk.Soon([&] { return desk.Screen->SaveQuestion().isEmpty(); }));
}

TEST(HandScan, IsSavedBehindTheMessageThatNoDataCome) {
    HandDesk desk;
    desk.Begin();
    desk.PutProbe(50, 32);
    desk.Order("silence on");
    ASSERT_TRUE(desk.Soon([&] { return !desk.Status().isEmpty(); }));
    const QString path = desk.ProposedPath();
    DialogScript script;
    script.ChooseFile();
    PressKeys(*desk.Screen, {InstrumentKey::F12});
    EXPECT_TRUE(desk.Soon([&] { return QFile::exists(path); }));
}

TEST(HandScan, TellsOfPlacesThatASilenceCostUntilItIsCleared) {
    HandDesk desk;
    desk.Begin();
    desk.PutProbe(50, 32);
    const auto tells = [&](Text text) {
        return desk.Soon([&] { return desk.Status() == LangText(text); });
    };
    desk.Order("silence on");
    ASSERT_TRUE(tells(Text::NoDataFromInstrument));
    desk.Order("silence off");
    ASSERT_TRUE(tells(Text::DataWereMissing));
    desk.Save();
    desk.Click(Ids::IdClear);
    EXPECT_EQ(desk.Status(), "");

    desk.Order("silence on");
    ASSERT_TRUE(tells(Text::NoDataFromInstrument));
    desk.Click(Ids::IdClear);
    EXPECT_TRUE(tells(Text::NoDataFromInstrument)) << "that is still so";

    desk.Order("silence off");
    ASSERT_TRUE(desk.Soon([&] { return desk.Status().isEmpty(); }));
    desk.PutProbe(50, 32);
    for (const bool silent : {true, false, true}) {
        desk.Order(silent ? "silence on" : "silence off");
        ASSERT_TRUE(desk.Soon([&] {
            return desk.Status().endsWith(
                LangText(silent ? Text::NoDataFromInstrument : Text::DataWereMissing));
        }));
    }
    desk.Click(Ids::IdClear);
    EXPECT_TRUE(tells(Text::NoDataFromInstrument)) << "in a second silence";
}

/// Nothing is recorded then.
TEST(HandScan, LacksNothingByASilenceWhileItIsSaved) {
    HandDesk desk;
    desk.Begin();
    desk.PutProbe(50, 32);
    for (const bool outlastsIt : {false, true}) {
        const QString path = desk.ProposedPath();
        DialogScript script;
        script.In<QFileDialog>([&](QFileDialog& dialog) {
            const auto hold = script.Hold();
            desk.Order("silence on");
            QTest::qWait(3500);
            if (!outlastsIt) {
                desk.Order("silence off");
                desk.Listen();
            }
            QMetaObject::invokeMethod(&dialog, "accept");
        });
        desk.Click(Ids::IdSave);
        ASSERT_TRUE(desk.Soon([&] { return QFile::exists(path) && !desk.IsWaiting(); }));
        QTest::qWait(outlastsIt ? 3500 : 300);
        EXPECT_EQ(desk.Status(), outlastsIt ? LangText(Text::NoDataFromInstrument) : QString());
    }
    desk.Order("silence off");
    EXPECT_TRUE(desk.Soon([&] { return desk.Status() == LangText(Text::DataWereMissing); }));
}

TEST(HandScan, TellsNoSilenceOfAConnectionThatWasLostBehindARecordedScan) {
    HandDesk desk;
    OpenSavedScanOver(desk);
    desk.Screen->hide();
    desk.Order("lose");
    ASSERT_TRUE(desk.Soon([] { return !InstrumentConnection()->IsConnected(); }));
    desk.Screen->setEnabled(true);
    desk.Screen->show();
    QTest::qWait(3500);
    EXPECT_EQ(desk.Status(), "");
}

TEST(HandScan, TellsNoSilenceAfterItWasBusyForLong) {
    HandDesk desk;
    desk.Begin();
    desk.PutProbe(50, 32);
    QThread::msleep(3500); // as with new colours for a large scan
    desk.Listen();
    EXPECT_EQ(desk.Status(), "");
}

/// As the file tells it of a scan that begins now.
static int SavedPulseRate(HandDesk& desk) {
    desk.PutProbe(50, 32);
    JobContext job;
    const auto saved = OpenCScan(desk.Kind, desk.Save(), job).Data;
    return saved ? saved->Channel().GetParamInt(Param::PRF) : 0;
}

TEST(HandScan, HasThePulseOfNowAlsoAfterAnAlarmBehindARecordedScan) {
    HandDesk desk;
    GetActivePulrec().ChangeParamValue(Param::PRF, 500);
    const QString before = OpenSavedScanOver(desk);
    desk.Screen->hide();
    desk.Screen->setEnabled(true);
    desk.Screen->show();
    desk.PutProbe(50, 300); // beside the area
    desk.Click(Ids::IdClear);
    {
        DialogScript script;
        script.ChooseFile(before);
        desk.Click(Ids::IdOpen);
    }
    desk.Screen->hide();
    desk.Order("alarm 1");
    ASSERT_TRUE(desk.Soon([] { return GetActivePulrec().GetParamInt(Param::PRF) == 200; }));
    desk.Order("alarm 0");
    desk.Order("send 8208 0000000000002940"); // comes behind it
    ASSERT_TRUE(desk.Soon([] { return CurrentInstrument().MotorZ == 12.5; }));
    desk.Screen->setEnabled(true);
    desk.Screen->show();
    EXPECT_EQ(SavedPulseRate(desk), 200);
}

TEST(HandScan, HasThePulseRateThatTheInstrumentHasSetBeforeItsFirstRecord) {
    HandDesk desk;
    desk.Begin();
    desk.PutProbe(50, 300); // beside the area
    desk.Click(Ids::IdClear);
    desk.Order("send 4100 2C01");
    ASSERT_TRUE(desk.Soon([] { return GetActivePulrec().GetParamInt(Param::PRF) == 300; }));
    EXPECT_EQ(SavedPulseRate(desk), 300);
}

TEST(HandScan, KeepsItsLookThroughClearAndUntilTheNextVisit) {
    HandDesk desk;
    SetupKey("cscan state").WriteInt("curvature", 1); // for the next pipe
    desk.Begin();
    desk.PutProbe(50, 32);
    EXPECT_EQ(desk.Count(), 1u);
    desk.Click(Ids::IdClear); // without a question: the probe rests where it began
    EXPECT_EQ(desk.Count(), 0u);
    desk.PutProbe(60, 32);
    desk.PutProbe(50, 32);
    desk.PutProbe(50, 300);
    const CScanCell cell = desk.Scan().Grid().CellAt({50, 32 - Edge});
    const int level = desk.Scan().Volume().Strongest(cell);
    auto& coloring = desk.Screen->Control<QComboBox>(Ids::IdColoring);
    emit coloring.activated(2);
    {
        DialogScript script;
        script.In<CDLG_CustomColor>([](CDLG_CustomColor& editor) {
            for (int step = 0; step < 20; ++step)
                editor.Control<QAbstractButton>(CDLG_CustomColor::LowerUpper).click();
            editor.Control<QAbstractButton>(IDOK).click();
        });
        emit coloring.activated(7);
    }
    EXPECT_EQ(coloring.currentIndex(), 2);
    EXPECT_LT(desk.Scan().Volume().Strongest(cell), level - 10);
    for (const int id : {Ids::IdFlip, Ids::IdDistance, Ids::IdThickness})
        desk.Click(id);
    const CScanView view{.Flipped = true, .DistanceMap = true, .ThicknessMask = true};

    for (const auto& [answer, cleared] : {std::pair(2, false), {1, true}}) {
        BoxReader question;
        question.Button = size_t(answer);
        desk.Click(Ids::IdClear);
        EXPECT_TRUE(desk.Soon([&] { return !question.Texts.isEmpty() && !OpenBox(); }));
        EXPECT_EQ(desk.Count() == 0, cleared);
    }
    EXPECT_EQ(desk.Scan().View, view);
    desk.Screen.reset();
    int32_t curved = 0;
    SetupKey("cscan state").ReadInt("curvature", curved);
    EXPECT_EQ(curved, 1) << "a plate was scanned";

    CColorRepresentation colors;
    ASSERT_TRUE(colors.LoadFromRegistry("CScanXY"));
    EXPECT_EQ(colors.ColorPaletteNum, 2);
    desk.Begin();
    desk.PutProbe(50, 32);
    EXPECT_EQ(desk.Scan().View, view);
    EXPECT_TRUE(desk.Screen->Control<CSmallButton>(Ids::IdFlip).IsPressed());
    EXPECT_LT(desk.Scan().Volume().Strongest(cell), level - 10);
}

TEST(HandScan, StopsAtTheLimitOfMemoryAndCanBeSaved) {
    HandDesk desk({.Setup = CXYScanSettings{.ZeroLineOffset = -Edge}});
    desk.Begin();
    desk.PutProbe(0.5, Edge + 0.5);
    ScanMemory others;
    TakeAllThatIsLeft(others);

    desk.Order("hurry on");
    desk.Order("raster");
    ASSERT_TRUE(desk.Soon([] { return OpenBox(); }));
    desk.Order("hurry off");
    const size_t count = desk.Count();
    desk.Listen();
    EXPECT_EQ(OpenBox()->Content().Text, LangText(Text::ScanHasUsedUpMemory));
    EXPECT_EQ(desk.Count(), count);
    ASSERT_TRUE(others.Reserve({}));
    const QString path = desk.ProposedPath();
    DialogScript script;
    script.ChooseFile();
    PressKeys(*OpenBox(), {InstrumentKey::F12}); // as the message says
    ASSERT_TRUE(desk.Soon([&] { return QFile::exists(path) && !desk.IsWaiting(); }));
    EXPECT_TRUE(desk.Soon([&] { return desk.Notice() == LangText(Text::FullScanIsSaved); }));
    JobContext job;
    EXPECT_EQ(OpenCScan(desk.Kind, path, job).Data->Records().Count(), count);
}

} // namespace
