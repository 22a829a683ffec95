#include "foundation/crash.h"
#include "foundation/language.h"
#include "support/full_disk.h"
#include "support/hand_desk.h"
#include "support/motor_desk.h"
#include "support/refused_value.h"
#include "ui/buttons.h"

#include <QDir>
#include <QRegularExpression>
#include <QTest>
#include <QtEndian>

#include <csignal>
#include <gmock/gmock.h>
#include <thread>

namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using Ids = CDLGT_CScan::Ids;

/// Each cell shows a depth that the plate has in it, or half a millimetre from it.
void ExpectThePlate(const CScanData& scan, const CScanSample& sample) {
    const auto& setup = std::get<CMotorXYScanSettings>(sample.Setup);
    const CSpecimen plate(sample.Plate, 0);
    const double cell = scan.Grid().RowSize, tolerance = 1.2 * 25 / 399;
    // Two encoders count what is within half an index of a line to that line.
    const double margin = setup.SingleEncoder ? 0.5 : 0.5 + cell / 2;
    int flawed = 0;
    for (int column = 0; column < 12; ++column)
        for (int row = 0; row < 8; ++row) {
            double least = INFINITY, most = 0;
            for (double dx = -margin; dx < cell + margin; dx += 0.25)
                for (double dy = -margin; dy < cell + margin; dy += 0.25) {
                    const double x = setup.OffsetX + column * cell + dx;
                    const double y = setup.OffsetY + row * cell + dy;
                    const double depth = plate.InclusionDepth(x, y).value_or(plate.Thickness(x, y));
                    least = std::min(least, depth);
                    most = std::max(most, depth);
                }
            const std::optional<double> shown = scan.Distance({row, column});
            flawed += shown && most < sample.Plate.Thickness - 1;
            EXPECT_TRUE(shown && *shown > least - tolerance && *shown < most + tolerance)
                << shown.value_or(0) << " in row " << row << ", column " << column;
        }
    EXPECT_GT(flawed, 5);
}

using MotorisedScan = testing::TestWithParam<std::tuple<int, int, int, bool>>;

TEST_P(MotorisedScan, ShowsThePlateAsItsFileDoes) {
    const auto [pattern, encoders, generation, inches] = GetParam();
    const CScanSample sample = MotorPatch(ScanPattern(pattern), encoders, inches);
    MotorDesk desk(sample, int16_t(generation));
    desk.StartAndRecord();
    ASSERT_TRUE(desk.Ends());
    EXPECT_THAT(desk.Label(Ids::IdStep).toStdString(), testing::EndsWith("(100%)"));
    EXPECT_EQ(desk.Label(Ids::IdTimeLeft), "Time Left : 0:00:00");
    EXPECT_EQ(desk.Status(), "");
    ExpectThePlate(desk.Scan(), sample);

    const std::string codes = encoders == 2 ? "0 7 16 7 1 13 16 3 0 16" : "0 7 16 7 1 13 3 0 16";
    EXPECT_TRUE(desk.Soon([&] { return desk.Codes() == codes; })) << desk.Codes();
    const auto reopened = desk.SaveAndRead();
    ASSERT_TRUE(reopened);
    EXPECT_EQ(PicturesOf(*reopened), PicturesOf(desk.Scan()));
    EXPECT_TRUE(desk.Soon([&] { return desk.Codes() == codes + " 7"; }));
}

std::string NameOfMotorCase(const testing::TestParamInfo<MotorisedScan::ParamType>& info) {
    const auto [pattern, encoders, generation, inches] = info.param;
    return QString("%1_%2Encoders_Generation%3_%4")
        .arg(std::array{"Width", "Length", "Spiral"}[size_t(pattern)])
        .arg(encoders)
        .arg(generation)
        .arg(inches ? "in" : "mm")
        .toStdString();
}
INSTANTIATE_TEST_SUITE_P(Lines, MotorisedScan,
                         testing::Combine(testing::Values(0, 1), testing::Values(0, 1, 2),
                                          testing::Values(1, 2), testing::Bool()),
                         NameOfMotorCase);
// One encoder is not offered for it.
INSTANTIATE_TEST_SUITE_P(Spiral, MotorisedScan,
                         testing::Combine(testing::Values(2), testing::Values(0, 2),
                                          testing::Values(1, 2), testing::Bool()),
                         NameOfMotorCase);

void SignalOwnChildren(int signal) {
    for (const QString& process : QDir("/proc").entryList({"[0-9]*"}))
        if (QFile status("/proc/" + process + "/status");
            status.open(QIODevice::ReadOnly) &&
            status.readAll().contains("\nPPid:\t" + QByteArray::number(getpid()) + '\n'))
            kill(process.toInt(), signal);
}

TEST(MotorScreen, AreaPauseResumeAndASecondScan) {
    const CScanSample sample = MotorPatch(ScanPattern::Length, 1);
    MotorDesk desk(sample, 2, 4);
    desk.GetReady();
    desk.Click(Ids::IdArea);
    EXPECT_TRUE(desk.Offers(Ids::IdClear, Text::Stop));
    EXPECT_TRUE(
        desk.Hears("0 100 100 (17.3 9.1 0) (65.3 9.1 0) (65.3 41.1 0) (17.3 41.1 0) (17.3 9.1 0)"));
    desk.Press(Ids::IdClear, Text::Clear);
    EXPECT_EQ(desk.Count(), 0u);
    ASSERT_TRUE(desk.Soon([&] { return desk.Codes().ends_with("3 0 16"); }));
    desk.CatchUp();

    desk.Start();
    ASSERT_TRUE(desk.Soon([&] { return desk.Count() > 1; }));
    desk.Press(Ids::IdClear, Text::Stop);
    ASSERT_TRUE(desk.Soon([&] { return desk.Codes().ends_with("13 0 3 16"); }));
    desk.CatchUp();
    EXPECT_GT(desk.Count(), 1u);
    {
        BoxReader question;
        question.Button = 1; // discards it
        desk.Press(Ids::IdClear, Text::Clear);
        EXPECT_TRUE(desk.Soon([&] { return desk.Count() == 0; }));
    }

    desk.Start();
    ASSERT_TRUE(desk.Soon([&] { return desk.Count() > 3; }));
    SignalOwnChildren(SIGSTOP);
    desk.CatchUp();
    desk.Press(Ids::IdStart, Text::Pause);
    SignalOwnChildren(SIGCONT);
    ASSERT_TRUE(desk.Offers(Ids::IdStart, Text::Resume));
    EXPECT_TRUE(desk.MotorStands());
    EXPECT_FALSE(desk.Screen->FindControl(Ids::IdSave)->isEnabled());
    desk.Click(Ids::IdStart);
    ASSERT_TRUE(desk.Ends());
    ExpectThePlate(desk.Scan(), sample);
}

/// What it counts lies before the region, and must not pile up at its edge.
TEST(MotorScreen, AnEncoderThatRunsTheWrongWayIsToldAndPutsNoFlawElsewhere) {
    for (const int encoders : {1, 2}) {
        SCOPED_TRACE(encoders);
        const CScanSample sample = MotorPatch(ScanPattern::Width, encoders);
        MotorDesk desk(sample);
        desk.Order(encoders == 1 ? "backwards on" : "backwards on 2");
        desk.GetReady();
        desk.Start();
        EXPECT_TRUE(desk.Soon([&] { return desk.Status().contains("another place"); }));
        EXPECT_TRUE(desk.Ends());
        for (int column = 0; column < 12; ++column)
            for (int row = 0; row < 8; ++row)
                if (encoders == 1 ? column > 0 : row > 0) {
                    EXPECT_FALSE(desk.Scan().Distance({row, column})) << row << ", " << column;
                }
    }
}

/// Lines may take a minute, and none of them is recorded.
TEST(MotorScreen, AnEncoderAcrossTheLinesThatRunsTheWrongWayIsToldOnTheThird) {
    MotorDesk desk(MotorPatch(ScanPattern::Width, 2));
    desk.Order("backwards on 2");
    desk.Order("habit stuck 4");
    desk.GetReady();
    desk.Start();
    EXPECT_TRUE(desk.Soon([&] { return desk.Status().contains("another place"); }));
}

/// A square map would come out whole, with its flaws elsewhere.
TEST(MotorScreen, EncodersInEachOthersInputsAreTold) {
    CScanSample sample = MotorPatch(ScanPattern::Width, 2);
    auto& setup = std::get<CMotorXYScanSettings>(sample.Setup);
    setup.RegionWidth = double(setup.RegionLength);
    std::swap(setup.XAxisEncoderIndex, setup.YAxisEncoderIndex);
    MotorDesk desk(sample);
    desk.GetReady();
    desk.Start();
    EXPECT_TRUE(desk.Soon([&] { return desk.Status().contains("another place"); }));
}

/// It may have been rolled back since it was zeroed, as to the corner of another region.
TEST(MotorScreen, AnEncoderRunsNoWrongWayBeforeTheScan) {
    for (const int generation : {1, 2}) {
        SCOPED_TRACE(generation);
        MotorDesk desk(MotorPatch(ScanPattern::Width, 1), int16_t(generation));
        desk.Order("roll -60 1");
        desk.GetReady();
        EXPECT_EQ(desk.Status(), "");
    }
}

/// What it has not counted meanwhile moves nothing when it is back.
TEST(MotorScreen, ASingleEncoderThatIsUnpluggedIsToldAndTheMotorTellsThePlaces) {
    for (const int generation : {1, 2}) {
        SCOPED_TRACE(generation);
        const CScanSample sample = MotorPatch(ScanPattern::Width, 1);
        MotorDesk desk(sample, int16_t(generation), 4);
        desk.StartAndRecord();
        desk.Order("encoder off 1");
        EXPECT_TRUE(desk.Soon([&] { return desk.Status().contains("motor alone"); }));
        EXPECT_TRUE(desk.Offers(Ids::IdClear, Text::Stop));
        // Lines may begin, which zeroes it, before any record tells that it is back.
        desk.Instrument.Simulator.Ask([](auto& instrument) {
            for (const char* order : {"step 4", "roll -9", "encoder on 1"})
                instrument.Order(order);
            return true;
        });
        EXPECT_TRUE(desk.Soon([&] { return desk.Status().contains("connected again"); }));
        ASSERT_TRUE(desk.Ends());
        ExpectThePlate(desk.Scan(), sample);
    }
}

TEST(MotorScreen, StepsThatAreToldLateMoveNothing) {
    for (const int encoders : {1, 2})
        for (const int generation : {1, 2}) {
            SCOPED_TRACE(testing::Message() << encoders << " encoders, generation " << generation);
            const CScanSample sample = MotorPatch(ScanPattern::Width, encoders);
            MotorDesk desk(sample, int16_t(generation), 2);
            desk.Order("habit late 400"); // lines take 240 ms, and 200 ms to the next one
            desk.StartAndRecord();
            ASSERT_TRUE(desk.Soon([&] { return desk.Count() > 30; }));
            desk.Press(Ids::IdStart, Text::Pause);
            desk.Press(Ids::IdStart, Text::Resume);
            ASSERT_TRUE(desk.Ends());
            ExpectThePlate(desk.Scan(), sample);
            EXPECT_EQ(desk.Status(), "");
        }
}

TEST(MotorScreen, ASilenceCostsWhatWasPassedMeanwhileAndItIsTold) {
    for (const int encoders : {0, 2}) {
        SCOPED_TRACE(encoders);
        MotorDesk desk(MotorPatch(ScanPattern::Width, encoders), 2, 1);
        desk.StartAndRecord();
        ASSERT_TRUE(desk.Soon([&] { return desk.Count() > 13; })); // on the second line
        const auto lost = [&] {
            return desk.Instrument.Simulator.Ask([](const auto& it) { return it.TimeLost(); });
        };
        QElapsedTimer silence;
        silence.start();
        const int64_t before = lost();
        const auto seconds = [&] {
            return double(silence.nsecsElapsed()) / 1e9 - double(lost() - before) / 1e6;
        };
        desk.Order("silence on");
        ASSERT_TRUE(desk.Soon([&] { return seconds() > 0.4; }));
        desk.Order("silence off");
        const double passed = seconds() * 100 / 4;
        ASSERT_TRUE(desk.Ends());
        const int empty = 96 - int(desk.Count());
        EXPECT_TRUE(empty > 0 && empty < passed + 2) << empty << " of " << passed;
        EXPECT_THAT(desk.Status().toStdString(),
                    HasSubstr(QString("in %1 of its 96 cells").arg(empty).toStdString()));
    }
}

/// Also of the corners of its rings, which it only touches.
TEST(MotorScreen, ASpiralThatIsNotWholeTellsOfAllItsEmptyCells) {
    MotorDesk desk(MotorPatch(ScanPattern::Spiral), 2, 1);
    desk.StartAndRecord();
    desk.Order("send 8198"); // at the end of its path
    ASSERT_TRUE(desk.Ends());
    EXPECT_THAT(desk.Status().toStdString(),
                HasSubstr(QString("in %1 of its 96 cells").arg(96 - desk.Count()).toStdString()));
}

TEST(MotorScreen, SaysWhereTheMotorStands) {
    for (const auto& [habit, stands] :
         {std::pair{"habit aside 0.1", "The motor stands at X 17.40, Y 9.20 mm. "
                                       "The scan waits for it at X 17.30, Y 9.10 mm."},
          {"habit stuck 1", "The motor stands at X 65.30, Y 9.10 mm."}}) {
        SCOPED_TRACE(habit);
        MotorDesk desk;
        desk.Order(habit);
        desk.GetReady();
        desk.Start();
        EXPECT_TRUE(desk.Soon([&] {
            desk.Screen->Time += 1s;
            desk.Listen();
            return !desk.Notice().isEmpty();
        }));
        EXPECT_EQ(desk.Notice(), QString(stands));
        desk.Press(Ids::IdClear, Text::Stop);
        EXPECT_TRUE(desk.Soon([&] { return desk.Notice().isEmpty(); }));
    }
}

/// Older hardware counts from its own zero, which may be long in coming, or never come.
TEST(MotorScreen, SaysThatTheEncodersZeroIsMissingAndRecordsAllWhenItComes) {
    for (const auto& [what, trouble, cure, anew] :
         {std::tuple{"waited for", "answer hold zero", "answer 0 zero", false},
          {"stopped and started anew", "answer hold zero", "answer 0 zero", true},
          {"lost, and started anew", "habit zero -1", "habit zero 0", true}}) {
        SCOPED_TRACE(what);
        const CScanSample sample = MotorPatch(ScanPattern::Width, 2);
        MotorDesk desk(sample, 1);
        desk.GetReady();
        desk.Order(trouble);
        desk.Start();
        ASSERT_TRUE(desk.Soon([&] {
            desk.Screen->Time += 1s;
            desk.Listen();
            return !desk.Notice().isEmpty();
        }));
        EXPECT_EQ(desk.Notice(), "The scan waits for the instrument: it has not confirmed the "
                                 "encoders' zero.");
        EXPECT_EQ(desk.Count(), 0u);
        if (anew) {
            desk.Press(Ids::IdClear, Text::Stop);
            EXPECT_EQ(desk.Notice(), "");
            ASSERT_TRUE(desk.Soon([&] { return desk.Codes().ends_with("3 16"); }));
            desk.Press(Ids::IdClear, Text::Clear);
        }
        desk.Order(cure);
        if (anew)
            desk.Start();
        ASSERT_TRUE(desk.Ends());
        EXPECT_EQ(desk.Notice(), "");
        ExpectThePlate(desk.Scan(), sample);
    }
}

/// The zero of the scan before is confirmed while the next one is still to come.
TEST(MotorScreen, AScanThatIsStartedAnewWhileTheEncodersAreZeroedShowsThePlate) {
    const CScanSample sample = MotorPatch(ScanPattern::Width, 2);
    MotorDesk desk(sample, 1, 4);
    desk.GetReady();
    desk.Order("habit settings 1000");
    desk.Start();
    const auto isZeroing = [](const auto& it) { return it.Commands().back().Code == 4123; };
    ASSERT_TRUE(desk.Soon([&] { return desk.Instrument.Simulator.Ask(isZeroing); }));
    desk.Press(Ids::IdClear, Text::Stop);
    QTest::qWait(200); // in which the motor goes 80 mm
    desk.Press(Ids::IdClear, Text::Clear);
    desk.Start();
    ASSERT_TRUE(desk.Ends());
    ExpectThePlate(desk.Scan(), sample);
}

TEST(MotorScreen, ClosingAnotherBoxIsNoYes) {
    MotorDesk desk;
    desk.GetReady();
    desk.Click(Ids::IdStart);
    desk.PressInBox(InstrumentKey::Escape);
    desk.Press(Ids::IdStart, Text::Start);
    desk.Order("motor off");
    ASSERT_TRUE(desk.Soon([&] { return desk.Status().contains("not available"); }));
    EXPECT_FALSE(desk.Screen->FindControl(Ids::IdStart)->isVisible());
    desk.Order("motor on");
    ASSERT_TRUE(desk.Soon([&] { return desk.Status().contains("now connected"); }));
    desk.PressInBox(InstrumentKey::Enter);
    desk.Click(Ids::IdStart); // the answer of that box is still on its way
    desk.Listen();
    desk.Click(Ids::IdBack);
    const std::string codes = "0 7 16 7 7 3 16 7 0 3 3";
    EXPECT_TRUE(desk.Soon([&] { return desk.Codes() == codes; })) << desk.Codes();
}

struct MotorTrouble {
    const char* Name;
    std::function<void(MotorDesk&)> Happen;
    const char* Told = "";
};
void PrintTo(const MotorTrouble& trouble, std::ostream* out) {
    *out << trouble.Name;
}
using MotorScanWith = testing::TestWithParam<MotorTrouble>;

TEST_P(MotorScanWith, StopsAndCanBeSaved) {
    MotorDesk desk(MotorPatch(ScanPattern::Length, 2), 2, 1);
    desk.StartAndRecord();
    GetParam().Happen(desk);
    ASSERT_TRUE(desk.Ends());
    EXPECT_TRUE(!desk.Client.IsConnected() || desk.Hears("3"));
    EXPECT_TRUE(desk.MotorStands());
    EXPECT_THAT(desk.Status().toStdString(), HasSubstr(GetParam().Told));
    const auto saved = desk.SaveAndRead();
    ASSERT_TRUE(saved);
    EXPECT_EQ(saved->Records().Count(), desk.Count());
    desk.Click(Ids::IdBack);
    EXPECT_EQ(desk.Left, std::vector<int>{PageResult::Back});
}

INSTANTIATE_TEST_SUITE_P(
    , MotorScanWith,
    testing::Values(
        MotorTrouble{"NoMotor", [](auto& desk) { desk.Order("motor off"); }, "not available"},
        MotorTrouble{"NoEncoder", [](auto& desk) { desk.Order("encoder off 2"); }, "encoder"},
        MotorTrouble{"NoLine", [](auto& desk) { desk.Order("lose"); }},
        MotorTrouble{"NoClient", [](auto&) { SignalOwnChildren(SIGKILL); }}),
    testing::PrintToStringParamName());

TEST(MotorScreen, SavesNoPositionOfAnotherTime) {
    MotorDesk desk;
    GetActivePulrec().Gps.emplace(); // since its settings were saved, out in the yard
    desk.Open();
    desk.StartAndRecord();
    ASSERT_TRUE(desk.Ends());
    const auto saved = desk.SaveAndRead();
    ASSERT_TRUE(saved);
    EXPECT_FALSE(saved->Channel().Gps.has_value());
}

TEST(MotorScreen, SilencePausesTheMotorAndResumeGoesOn) {
    CScanSample sample = MotorPatch(ScanPattern::Length, 2);
    std::get<CMotorXYScanSettings>(sample.Setup).ScanSpeed = 10;
    MotorDesk desk(sample, 2, 1);
    desk.StartAndRecord();
    desk.Order("silence on");
    ASSERT_TRUE(desk.Hears("2") && desk.MotorStands());
    EXPECT_THAT(desk.Status().toStdString(), HasSubstr("has paused"));
    EXPECT_FALSE(desk.Screen->FindControl(Ids::IdStart)->isVisible());
    const size_t before = desk.Count();
    desk.Order("silence off");
    desk.Press(Ids::IdStart, Text::Resume);
    EXPECT_EQ(desk.Status(), "");
    EXPECT_TRUE(desk.Soon([&] { return desk.Count() > before + 3; }));
    desk.Press(Ids::IdStart, Text::Pause);
    ASSERT_TRUE(desk.Offers(Ids::IdStart, Text::Resume));
    desk.Order("silence on"); // a motor that stands passes nothing
    EXPECT_TRUE(
        desk.Soon([&] { return desk.Status().contains(LangText(Text::NoDataFromInstrument)); }));
    desk.Order("silence off");
    EXPECT_TRUE(desk.Soon([&] { return desk.Status().isEmpty(); }));
    desk.Order("send 8198"); // at the end of its path
    ASSERT_TRUE(desk.Ends());
    EXPECT_THAT(desk.Status().toStdString(), HasSubstr("nothing was recorded in"));
}

TEST(MotorScreen, KeepsWhatTheMotorHadPassedBeforeItPausedForAQuestion) {
    for (const bool fails : {false, true}) {
        SCOPED_TRACE(fails ? "saved on a full disk" : "not saved after all");
        MotorDesk desk(MotorPatch(ScanPattern::Length), 2, 4);
        desk.StartAndRecord();
        desk.Order("slow 60000");
        QTest::qWait(800);
        bool asked = false;
        DialogScript script;
        const auto letAllCome = [&](QDialog& dialog) {
            const auto hold = script.Hold();
            desk.Order("slow 0");
            QTest::qWait(1500);
            dialog.reject();
            asked = true;
        };
        std::optional<FullDisk> full;
        script.Press<CNoticeBox>(IDYES);
        if (fails)
            script.In<QFileDialog>([&](QFileDialog& dialog) {
                full.emplace(2'000);
                QMetaObject::invokeMethod(&dialog, "accept");
            });
        script.In<QDialog>(letAllCome);
        PressKeys(*desk.Screen, {InstrumentKey::Escape});
        ASSERT_TRUE(desk.Soon([&] { return asked; }));
        full.reset();
        desk.Press(Ids::IdStart, Text::Resume);
        ASSERT_TRUE(desk.Ends());
        EXPECT_EQ(desk.Count(), 96u);
    }
}

TEST(MotorScreen, APlanThatFollowsTheMotorCannotBeScrolledByHand) {
    CScanSample sample = MotorPatch();
    auto& setup = std::get<CMotorXYScanSettings>(sample.Setup);
    setup.ScanIdx = 0.5;
    setup.RegionLength = 400;
    MotorDesk desk(sample, 2, 1);
    const auto buttons = [&] {
        const auto all = desk.Screen->Plan().findChildren<CScrollButton*>();
        return std::ranges::count_if(all, &QWidget::isVisible);
    };
    desk.StartAndRecord();
    EXPECT_EQ(buttons(), 0);
    desk.Press(Ids::IdStart, Text::Pause);
    ASSERT_TRUE(desk.Offers(Ids::IdStart, Text::Resume));
    EXPECT_GT(buttons(), 0);
}

TEST(MotorScreen, NothingThatIsTypedKeepsPauseAndStopFromTheMotor) {
    MotorDesk desk(MotorPatch(ScanPattern::Length, 2), 2, 1);
    desk.StartAndRecord();
    for (const auto& [button, then] :
         {std::pair{Ids::IdStart, Text::Resume}, {Ids::IdClear, Text::Clear}}) {
        const RefusedValue value(*desk.Screen);
        QTest::mouseClick(desk.Screen->FindControl(button), Qt::LeftButton);
        EXPECT_TRUE(desk.Offers(button, then));
    }
    EXPECT_TRUE(desk.MotorStands());
}

TEST(MotorScreen, NoModalBoxStandsBeforeARunningMotor) {
    MotorDesk desk(MotorPatch(ScanPattern::Length, 2), 2, 1);
    desk.StartAndRecord();
    const auto* colorings = desk.Screen->Control<QComboBox>(Ids::IdColoring).model();
    const QModelIndex editor = colorings->index(colorings->rowCount() - 1, 0);
    EXPECT_FALSE(editor.flags().testFlag(Qt::ItemIsEnabled));
    BoxReader boxes;
    desk.Order("alarm 1");
    ASSERT_TRUE(desk.Soon([&] { return !boxes.Texts.isEmpty(); }));
    EXPECT_TRUE(desk.Screen->FindControl(Ids::IdSave)->isEnabled());
    EXPECT_TRUE(desk.Hears("3") && desk.MotorStands());
    EXPECT_TRUE(editor.flags().testFlag(Qt::ItemIsEnabled));
    EXPECT_EQ(desk.Scan().Channel().GetParamFloat(Param::PRF), 1000);
}

TEST(MotorScreen, AScanThatBeginsAfterAnAlarmHoldsTheSafePulse) {
    MotorDesk desk;
    desk.GetReady();
    {
        BoxReader boxes;
        desk.Order("alarm 1");
        ASSERT_TRUE(desk.Soon([&] { return !boxes.Texts.isEmpty(); }));
    }
    desk.Start();
    ASSERT_TRUE(desk.Soon([&] { return desk.Count() > 0; }));
    EXPECT_EQ(desk.Scan().Channel().GetParamFloat(Param::PRF), 200);
}

TEST(MotorScreen, AClickThatWasMeantForStopDoesNotClear) {
    MotorDesk desk(MotorPatch(ScanPattern::Length, 2), 2, 1);
    desk.StartAndRecord();
    QWidget* const button = desk.Screen->FindControl(Ids::IdClear);
    QTest::mousePress(button, Qt::LeftButton);
    desk.Screen->OnMessage({MessageId::MotorScanDone});
    QTest::mouseRelease(button, Qt::LeftButton);
    QTest::mouseClick(button, Qt::LeftButton);
    QTest::keyClick(button, Qt::Key_Space);
    EXPECT_GT(desk.Count(), 0u);
    QTest::qWait(int(LatePress / std::chrono::milliseconds(1)));
    BoxReader question;
    question.Button = 1;
    QTest::mouseClick(button, Qt::LeftButton); // one that comes later asks
    EXPECT_TRUE(desk.Soon([&] { return desk.Count() == 0; }));
    EXPECT_EQ(question.Texts, QStringList{LangText(Text::SaveScanQuestion)});
}

/// By hand the client may still be connected.
TEST(MotorScreen, AHandScanTellsTheClientThatAFileDialogHasEnded) {
    HandDesk desk;
    const MotorClientRecord heard;
    CMotorClient client({.Program = "MotionAgent"});
    client.Start();
    ASSERT_TRUE(desk.Soon([&] { return client.IsConnected(); }));
    desk.Begin();
    desk.PutProbe(50, 32);
    const auto told = [&] { return heard.Lines().count("7"); };
    for (const int id : {Ids::IdSave, Ids::IdOpen}) {
        const qsizetype before = told();
        DialogScript script;
        script.In<QFileDialog>([&](QFileDialog& dialog) {
            EXPECT_EQ(told(), before);
            dialog.reject();
        });
        desk.Click(id);
        EXPECT_TRUE(desk.Soon([&] { return told() == before + 1; })) << id;
    }
}

TEST(MotorScreen, LeavingStopsTheMotor) {
    for (const bool byKey : {true, false}) {
        MotorDesk desk(MotorPatch(ScanPattern::Length, 2), 2, 1);
        desk.StartAndRecord();
        BoxReader discard;
        discard.Button = 1;
        if (byKey)
            PressKeys(*desk.Screen, {InstrumentKey::Escape});
        else
            desk.Screen.reset();
        EXPECT_TRUE(desk.Hears("3"));
        EXPECT_TRUE(desk.MotorStands());
        EXPECT_TRUE(desk.Soon([] { return !InstrumentLink().IsStreaming(); }));
    }
}

TEST(MotorScreen, WhoeverStaysGoesOnWithTheScan) {
    MotorDesk desk(MotorPatch(ScanPattern::Length, 2), 2, 1);
    desk.StartAndRecord();
    bool asked = false;
    DialogScript script;
    script.In<CNoticeBox>([&](CNoticeBox& box) {
        const auto hold = script.Hold();
        EXPECT_TRUE(desk.MotorStands());
        asked = true;
        box.reject();
    });
    PressKeys(*desk.Screen, {InstrumentKey::Escape});
    ASSERT_TRUE(desk.Soon([&] { return asked; }));
    const size_t before = desk.Count();
    desk.Press(Ids::IdStart, Text::Resume);
    EXPECT_TRUE(desk.Soon([&] { return desk.Count() > before + 3; }));
}

TEST(MotorScreen, StaysForTheWarningWhenTheMotorCannotBeStopped) {
    MotorDesk desk(MotorPatch(), 2, 1);
    desk.StartAndRecord();
    SignalOwnChildren(SIGSTOP);
    const auto goOn = qScopeGuard([] { SignalOwnChildren(SIGCONT); });
    ASSERT_TRUE(desk.Soon([&] { // until its mailslot stays full
        desk.Listen();
        if (!desk.Client.SendMotorCode(MotorCode::Code7))
            return true;
        while (desk.Client.SendMotorCode(MotorCode::Code7)) {
        }
        return false;
    }));
    BoxReader boxes;
    desk.Click(Ids::IdBack);
    ASSERT_TRUE(desk.Left.empty());
    ASSERT_TRUE(desk.Soon([&] { return !boxes.Texts.isEmpty(); }));
    EXPECT_EQ(boxes.Texts, QStringList{LangText(Text::MotorNotStopped)});
    boxes.Button = 1; // discards the scan
    desk.Click(Ids::IdBack);
    EXPECT_TRUE(desk.Soon([&] { return desk.Left == std::vector<int>{PageResult::Back}; }));
}

TEST(MotorClientAtTheEnd, ReadsTheLastStopHoweverBusyItIs) {
    const AppHouse house;
    const ConnectedInstrument instrument;
    const MotorClientRecord heard;
    std::jthread wakesItLater;
    {
        CMotorClient client({.Program = "MotionAgent", .PatienceToStop = 60s});
        client.Start();
        ASSERT_TRUE(LiveCScanDesk::Soon([&] { return client.IsConnected(); }));
        SignalOwnChildren(SIGSTOP);
        EXPECT_TRUE(client.SendMotorCode(MotorCode::Stop));
        wakesItLater = std::jthread([] {
            std::this_thread::sleep_for(200ms);
            SignalOwnChildren(SIGCONT);
        });
    }
    EXPECT_EQ(heard.Lines(), QStringList{"3"});
}

TEST(MotorScreenDeathTest, ACrashStopsTheMotor) {
    MotorDesk desk(MotorPatch(), 2, 1);
    desk.StartAndRecord();
    // What crashes is a copy of this program. Client and instrument go on.
    EXPECT_EXIT((InstallCrashHandlers({}), std::abort()), testing::ExitedWithCode(1), "Aborted");
    EXPECT_EQ(desk.Heard.Lines().back(), "3");
    EXPECT_TRUE(desk.MotorStands());
}

TEST(MotorScreen, TheLimitOfMemoryStopsTheMotor) {
    CScanSample sample = MotorPatch();
    std::get<CMotorXYScanSettings>(sample.Setup).ScanIdx = 0.5;
    std::get<CMotorXYScanSettings>(sample.Setup).ScanPitch = 0.5;
    MotorDesk desk(sample);
    desk.StartAndRecord();
    ScanMemory others;
    TakeAllThatIsLeft(others);
    BoxReader boxes;
    ASSERT_TRUE(desk.Soon([&] { return !boxes.Texts.isEmpty(); }));
    EXPECT_EQ(boxes.Texts, QStringList{LangText(Text::ScanHasUsedUpMemory)});
    EXPECT_TRUE(desk.Ends() && desk.Hears("3") && desk.MotorStands());
    EXPECT_FALSE(desk.Label(Ids::IdStep).endsWith("(100%)"));
}

TEST(MotorScreen, TheRateIsNotMeasuredUnderTheLimitOfTheSetUp) {
    for (const auto& [generation, command, payload] :
         {std::tuple{1, 4129, "00000000c4090000"}, {2, 4130, "0100000000000000"}}) {
        MotorDesk desk(MotorPatch(), int16_t(generation));
        desk.Measure();
        EXPECT_EQ(desk.Instrument.Simulator.Received(command).value(0).toHex(), payload);
    }
}

TEST(MotorScreen, ASilenceIsNoPartOfTheRate) {
    for (const int generation : {1, 2}) {
        MotorDesk desk(MotorPatch(), int16_t(generation));
        desk.BeginToMeasure();
        desk.Screen->TimePasses = true;
        desk.Order("still 60000");
        ASSERT_TRUE(desk.Soon([] { return !InstrumentLink().HeardFor(); }));
        desk.Screen->Time += 5s;
        desk.Order("still 0");
        ASSERT_TRUE(desk.Soon([&] { return !desk.IsWaiting(); }));
        const QByteArray sent =
            desk.Instrument.Simulator.Received(generation == 1 ? 4129 : 4130).last();
        EXPECT_GT(qFromLittleEndian<uint16_t>(sent.data() + 5 - generation), 50) << generation;
    }
}

TEST(MotorScreen, AnUnansweredRateGivesTheWindowBack) {
    MotorDesk desk;
    desk.Order("answer hold");
    desk.Measure();
    bool told = false;
    DialogScript script;
    script.In<QDialog>([&](QDialog& box) { told = true, box.accept(); });
    desk.Screen->Time += 15s;
    ASSERT_TRUE(desk.Soon([&] { return told; }));
    EXPECT_FALSE(desk.IsWaiting());
    PressKeys(*desk.Screen, {InstrumentKey::Escape});
    EXPECT_EQ(desk.Left, std::vector<int>{PageResult::Back});
}

} // namespace
