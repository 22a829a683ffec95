// Slanting beams behind water that rises and falls before, during and after the scan. For a while
// the surface lies outside its gate. What a scan shows lies where the specimen has it, or the place
// is empty, live and in the file.

#include "support/hand_desk.h"
#include "support/operated_screen.h"
#include "support/tofd_desk.h"
#include "truth/sightings.h"
#include "ui/param_control.h"
#include "views/tofd/screen/probe_dialog.h"
#include "views/tofd/screen/recorded_tofd.h"
#include "views/tofd/screen/tofd_menu.h"

namespace {

using WaterUnderBeams = testing::TestWithParam<int>;
INSTANTIATE_TEST_SUITE_P(Generation, WaterUnderBeams, testing::Values(1, 2),
                         testing::PrintToStringParamName());

// --- TOFD: the crack's upper tip, from 110 to 150 mm along the weld

/// The depth of the strongest sample near the tip, which comes between the lateral wave's end and
/// the lower tip.
double DepthOfTip(const TofdData& scan, int column) {
    const std::vector<int32_t> amplitudes = scan.Amplitudes(column);
    const TofdGeometry probes = scan.Geometry();
    double tip = 0;
    int32_t highest = 0;
    for (int i = 0; i < int(amplitudes.size()); ++i)
        if (const double depth = probes.DepthOfSample(i).value_or(0);
            depth > 9 && depth < 15 && std::abs(amplitudes[size_t(i)]) > highest) {
            highest = std::abs(amplitudes[size_t(i)]);
            tip = depth;
        }
    return tip;
}

constexpr double Tip = 12;
constexpr double SamplePath = 5.92 / 2 / 80;     // millimetres
constexpr double Sample = SamplePath * 42 / Tip; // deeper down a path ends sooner

/// In water the lateral wave comes after 17.5 microseconds, and 1.35 more for each millimetre.
void PutUnderWater(TofdDesk& desk) {
    desk.Choices().WriteFloat("Averaging", 50); // noise would move the peak
    desk.Order("water 1");
    GetActivePulrec().SetIEGateTimes(17, 24);
    GetActivePulrec().ChangeParamValue(Param::IEThreshold, 30);
    GetActivePulrec().ChangeParamValue(Param::IEActive, 1);
}

TEST_P(WaterUnderBeams, ATofdScan) {
    TofdDesk desk({.Generation = int16_t(GetParam())});
    PutUnderWater(desk);
    desk.Open();
    desk.BeginScan();
    int from = 40;
    for (const auto& [water, to] :
         {std::pair("water 2", 100), {"water 4", 124}, {"water 6", 136}, {"water 3", 170}}) {
        desk.Order(water);
        for (const QString& order : RecordOrders(std::exchange(from, to), to, 0.25))
            desk.Order(order);
        ASSERT_TRUE(desk.HasSeenProbeAt(to));
    }
    desk.Press(InstrumentKey::F8);
    const auto expectTrue = [&](const TofdData& scan) {
        for (const int place : {60, 114, 120, 139, 145, 160})
            EXPECT_TRUE(scan.IsFilled(scan.PositionToColumn(float(place)))) << place;
        for (const int place : {127, 130, 133})
            EXPECT_FALSE(scan.IsFilled(scan.PositionToColumn(float(place)))) << place;
        for (const int place : {114, 118, 120, 140, 143, 146})
            EXPECT_NEAR(DepthOfTip(scan, scan.PositionToColumn(float(place))), Tip, Sample)
                << place;
        EXPECT_TRUE(scan.GetDepthScale());
    };
    expectTrue(desk.Shown());
    auto& shown = const_cast<TofdData&>(desk.Shown());
    CAScan ofOldFile(shown.SampleCount());
    const std::vector<int16_t> noSurface(size_t(shown.SampleCount()));
    ofOldFile.SetData(noSurface, noSurface);
    shown.AddAScans(std::array{PlacedAScan{&ofOldFile, 130, 130}});
    ASSERT_TRUE(shown.IsFilled(shown.PositionToColumn(130)));
    desk.Order("water 1");
    const auto reopened = desk.SaveAndRead();
    ASSERT_TRUE(reopened);
    expectTrue(*reopened);
    EXPECT_TRUE(reopened->Traces(reopened->PositionToColumn(130)).HasSamples()) << "to be saved";
}

/// With the base of a scan that was made for other probes, and a velocity to match.
TEST_P(WaterUnderBeams, ATofdScanWhoseProbesAreCorrectedAfterwards) {
    TofdDesk desk({.Generation = int16_t(GetParam())});
    PutUnderWater(desk);
    desk.Choices().WriteFloat("Base", 200);
    desk.Open();
    desk.BeginScan();
    for (const QString& order : RecordOrders(110, 126, 0.25))
        desk.Order(order);
    ASSERT_TRUE(desk.HasSeenProbeAt(126));
    desk.Press(InstrumentKey::F8);

    DialogScript script;
    const QString path = desk.Save(script);
    const auto expectTrue = [](const TofdData& scan) {
        EXPECT_NEAR(scan.GetDepthScale().value_or(DepthScale{.TopDepth = -1}).TopDepth, 0, 1.5);
        for (const int place : {114, 118, 122})
            EXPECT_NEAR(DepthOfTip(scan, scan.PositionToColumn(float(place))), Tip, Sample);
    };
    const auto correct = [&](Operated<CTOFDPPDlg>& screen, CTOFDSettings::Row row, float value) {
        script.In<CTOFDSettings>([=](CTOFDSettings& dialog) {
            dialog.Control<CParamControl>(CTOFDSettings::FirstRowId + row).ChangeValue(value);
            PressKeys(dialog, {InstrumentKey::Enter});
        });
        screen.Choose(CmdProbeSettings);
    };
    Operated<CTOFDPPDlg> screen;
    ASSERT_EQ(screen.Open(path), ResultCode::Ok);
    correct(screen, CTOFDSettings::Base, 80);
    expectTrue(*screen.Scan().Data());
    correct(screen, CTOFDSettings::Velocity, 5700);
    screen.Save(path);
    ASSERT_EQ(screen.Open(path), ResultCode::Ok);
    correct(screen, CTOFDSettings::Velocity, 5920);
    expectTrue(*screen.Scan().Data());
}

// --- A floor map: pits far ahead of the probe

/// The middle of the cells that answer most, among those of 10 mm to either side.
CScanPlace StrongestNear(const CScanData& scan, int along) {
    const CScanGrid& grid = scan.Grid();
    uint8_t best = LevelNoData;
    CScanPlace sum;
    int count = 0;
    for (int row = along - 10; row < along + 10 && row < grid.Rows; ++row)
        for (int column = 0; column < grid.Columns; ++column) {
            const uint8_t level = scan.Volume().Strongest({row, column});
            if (level > best || level >= LevelNoData)
                continue;
            if (level < best) {
                best = level;
                sum = {};
                count = 0;
            }
            const CScanPlace place = grid.MiddleOf({row, column});
            sum.Length += place.Length;
            sum.Width += grid.WidthExtent - place.Width; // it counts from the bottom
            ++count;
        }
    return {sum.Length / count, sum.Width / count};
}

TEST_P(WaterUnderBeams, AFloorMap) {
    constexpr double Cell = 1;
    HandDesk desk(FloorSample(false, false), int16_t(GetParam()));
    for (const char* order : {"specimen floor", "lay 0 100", "angle 0", "base 100", "water 9"})
        desk.Order(order);
    GetActivePulrec().SetIEGateTimes(8, 14.4F);
    GetActivePulrec().ChangeParamValue(Param::IEActive, 1);
    desk.Begin();
    desk.Order("water 10");
    desk.Raster("34 105 12 1 1 1");
    desk.Order("water 13.5");
    desk.Raster("60 105 6 1 1 1");
    desk.Order("water 8.5");
    desk.Raster("89 105 10 1 1 1");
    const auto expectTrue = [](const CScanData& scan) {
        for (const auto& pit : {CScanPlace{40, 35}, {95, 70}}) {
            const CScanPlace seen = StrongestNear(scan, int(pit.Length));
            EXPECT_NEAR(seen.Length, pit.Length, Cell);
            EXPECT_NEAR(seen.Width, pit.Width, Cell);
        }
        EXPECT_EQ(scan.Volume().Strongest({63, 50}), LevelNotDrawn);
    };
    expectTrue(desk.Scan());
    desk.Order("water 11");
    const auto reopened = desk.SaveAndRead();
    ASSERT_TRUE(reopened);
    expectTrue(*reopened);
}

} // namespace
