// Over a short range an instrument may send a sample more or fewer than the program works out. No
// kind of scan loses an A-scan by that, live or in its file.

#include "simulator/area_specimens.h"
#include "support/hand_desk.h"
#include "support/line_scan_desk.h"
#include "support/motor_desk.h"
#include "support/strips_desk.h"
#include "support/tofd_desk.h"

namespace {

struct SampleCount {
    int16_t Generation;
    bool BehindWater;
    int More;
};
void PrintTo(const SampleCount& count, std::ostream* out) {
    *out << "generation " << count.Generation << (count.BehindWater ? ", behind water, " : ", ")
         << count.More;
}

void TurnOnGate(CPulrec& channel, float start, float end) {
    channel.SetIEGateTimes(start, end);
    channel.ChangeParamValue(Param::IEActive, 1);
    ASSERT_EQ(channel.GetParamFloat(Param::IEStart), start);
    ASSERT_EQ(channel.GetParamFloat(Param::IEEnd), end);
}

class OtherSampleCount : public testing::TestWithParam<SampleCount> {
protected:
    static constexpr float ShortRange = 14; // mm
    static constexpr double Resolution = 0.15;
    static LiveCase Live() { return {.Generation = GetParam().Generation}; }

    template <class Desk>
    static void SetUp(Desk& desk, CPulrec& channel) {
        desk.Order(QString("habit samples %1").arg(GetParam().More));
        channel.ChangeParamValue(Param::Range, ShortRange);
        if (!GetParam().BehindWater)
            return;
        desk.Order("water 10");
        TurnOnGate(channel, 11.5F, 15.5F);
    }
    static void ExpectPatch(const CScanData& scan, int rows, int columns) {
        const CSpecimen plate(PlatePatch(), 0);
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column) {
                const CScanPlace place = scan.Grid().MiddleOf({row, column});
                const double wall = plate.Thickness(place.Length, place.Width);
                EXPECT_NEAR(scan.Distance({row, column}).value_or(0),
                            plate.InclusionDepth(place.Length, place.Width).value_or(wall),
                            Resolution)
                    << row << ", " << column;
            }
    }
    template <class Kind>
    static void ExpectWholeStrips(StripsDesk& desk, const char* file,
                                  const StripFileFormat& format) {
        desk.Open<Kind>();
        desk.BeginScan();
        desk.Sweep(5, 20);
        desk.Press(InstrumentKey::F8);
        const auto saved = desk.SaveAndRead(file, format);
        ASSERT_TRUE(saved);
        for (const StripInspection* scan : {&desk.Screen->Inspection(), saved.get()})
            for (int column = 5; column <= 20; ++column)
                EXPECT_TRUE(scan->Strips[0].HasSampleData(column)) << column;
    }
};
INSTANTIATE_TEST_SUITE_P(, OtherSampleCount,
                         testing::Values(SampleCount{1, false, -1}, SampleCount{2, false, 1},
                                         SampleCount{1, true, 1}, SampleCount{1, true, -1},
                                         SampleCount{2, true, 1}, SampleCount{2, true, -1}));

template <class Desk>
auto ScanAndSave(Desk& desk) {
    desk.Open();
    desk.BeginScan();
    desk.MoveTo(28);
    desk.Press(InstrumentKey::F8);
    return desk.SaveAndRead();
}

TEST_P(OtherSampleCount, InABScan) {
    BScanDesk desk(Live());
    SetUp(desk, GetActivePulrec());
    const auto saved = ScanAndSave(desk);
    ASSERT_TRUE(saved);
    for (const BScanData* scan : {&desk.Screen->Scan(), saved.get()})
        for (float place = 1; place < 27; ++place)
            EXPECT_NEAR(scan->GetDepth(scan->PositionToColumn(place)),
                        CSpecimen().Thickness(place, 0), Resolution)
                << place;
}

struct ShortTofdDesk : TofdDesk {
    explicit ShortTofdDesk(const SampleCount& count) : TofdDesk({.Generation = count.Generation}) {
        Order(QString("habit samples %1").arg(count.More));
        CPulrec& channel = GetActivePulrec();
        channel.ChangeParamValue(Param::Range, 45);
        if (!count.BehindWater)
            return;
        Order("water 2");
        channel.ChangeParamValue(Param::IEThreshold, 30);
        TurnOnGate(channel, 17, 24); // over the lateral wave
    }
};

TEST_P(OtherSampleCount, InATofdScan) {
    ShortTofdDesk desk(GetParam());
    const auto saved = ScanAndSave(desk);
    ASSERT_TRUE(saved);
    for (const TofdData* scan : {&desk.Shown(), static_cast<const TofdData*>(saved.get())})
        for (float place = 1; place < 27; ++place)
            EXPECT_TRUE(scan->IsFilled(scan->PositionToColumn(place))) << place;
}

TEST_P(OtherSampleCount, TheRateOfATofdScanIsMeasuredOnce) {
    ShortTofdDesk desk(GetParam());
    for (const auto state : {TofdDesk::State::Measuring, TofdDesk::State::Idle}) {
        desk.Open(true);
        EXPECT_EQ(desk.Screen->GetState(), state);
        ASSERT_TRUE(desk.Reaches(TofdDesk::State::Idle));
    }
}

TEST_P(OtherSampleCount, InStrips) {
    StripsDesk desk(Live());
    desk.House.channels.GetChannel(2)->Active = false;
    SetUp(desk, GetActivePulrec());
    ExpectWholeStrips<CDLG_MultiStrip>(desk, "MSS00001.lmss", MultiStripFormat);
}

TEST_P(OtherSampleCount, InAnFdbScan) {
    StripsDesk desk(Live());
    desk.SetUpForSpectra();
    desk.House.channels.GetChannel(2)->Active = false;
    SetUp(desk, GetActivePulrec());
    ExpectWholeStrips<CDLG_FDBScan>(desk, "FDB00001.lfdb", FdbScanFormat);
}

TEST_P(OtherSampleCount, InAScanByHand) {
    HandDesk desk(HandPatch, GetParam().Generation);
    SetUp(desk, GetActivePulrec());
    desk.Begin();
    desk.Raster(QString("0 %1 23 15 4").arg(Edge));
    ExpectPatch(desk.Scan(), 5, 3);
    const auto saved = desk.SaveAndRead();
    ASSERT_TRUE(saved);
    ExpectPatch(*saved, 5, 3);
}

TEST_P(OtherSampleCount, InAMotorisedScan) {
    MotorDesk desk(MotorPatch(), GetParam().Generation);
    SetUp(desk, GetActivePulrec());
    desk.Open();
    desk.StartAndRecord();
    ASSERT_TRUE(desk.Ends());
    EXPECT_EQ(desk.Count(), 96u);
    const auto saved = desk.SaveAndRead();
    ASSERT_TRUE(saved);
    EXPECT_EQ(saved->Records().Count(), 96u);
}

/// There the instrument halves its rate, and its A-scans end behind the range.
TEST(LongRange, AnFdbScanHasTheWallWhereItIs) {
    constexpr double HalfWave = 0.6; // mm, by which a flank may come before the peak
    for (const int16_t generation : {1, 2})
        for (const float range : {160, 200, 400}) {
            SCOPED_TRACE(testing::Message() << generation << ", " << range << " mm");
            StripsDesk desk({.Generation = generation});
            desk.SetUpForSpectra();
            desk.House.channels.GetChannel(2)->Active = false;
            for (const auto& [param, value] : {std::pair{Param::Range, range},
                                               {Param::aStart, 8},
                                               {Param::aWidth, 10},
                                               {Param::aThreshold, 10}})
                GetActivePulrec().ChangeParamValue(param, value);
            desk.Open<CDLG_FDBScan>();
            desk.BeginScan();
            desk.Sweep(5, 10);
            desk.Press(InstrumentKey::F8);
            const auto saved = desk.SaveAndRead("FDB00001.lfdb", FdbScanFormat);
            ASSERT_TRUE(saved);
            for (const StripInspection* scan : {&desk.Screen->Inspection(), saved.get()})
                EXPECT_NEAR(scan->Strips[0].EvaluateAllSamples()[7].Depth, 12, HalfWave);
        }
}

} // namespace
