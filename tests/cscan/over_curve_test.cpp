// An echo lies so many dB above the curve, whatever gains show it: in every kind of C-scan, while
// it is recorded and after it was opened.

#include "made_scans.h"
#include "support/curve_cases.h"
#include "views/cscan/cscan_file.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

struct KindOverCurve {
    const char* Name;
    CXYEncoderSettings Setup;
};
void PrintTo(const KindOverCurve& kind, std::ostream* out) {
    *out << kind.Name;
}

using CScanOverCurve = testing::TestWithParam<KindOverCurve>;

/// The strongest level within two millimetres of an echo.
int LevelOf(const CScanData& scan, const RatedEcho& echo) {
    const CScanGrid& grid = scan.Grid();
    const CScanVolume& volume = scan.Volume();
    int strongest = LevelNoData;
    if (scan.IsFloorMap()) {
        for (int away = int(echo.Path) - 2; away <= int(echo.Path) + 2; ++away)
            strongest = std::min<int>(strongest, volume.Strongest({5, grid.Columns - 1 - away}));
        return strongest;
    }
    const auto levels = volume.Levels({0, 0});
    for (int slice = grid.SliceAt(echo.Path - 2); slice <= grid.SliceAt(echo.Path + 2); ++slice)
        strongest = std::min<int>(strongest, levels[size_t(slice)]);
    return strongest;
}

void ExpectRated(const CScanData& scan) {
    int seen = 0;
    for (const RatedEcho& echo : RatedEchoes) {
        const int level = LevelOf(scan, echo);
        if (scan.IsAttenuation() && level == LevelNoData) // it shows the strongest echo only
            continue;
        EXPECT_NEAR(DecibelsOnScale(scan.Colors, ColorMode::Dac, level / 253.0), echo.AboveCurve,
                    0.4)
            << echo.Path;
        ++seen;
    }
    EXPECT_EQ(seen, scan.IsAttenuation() ? 1 : 3);
}

TEST_P(CScanOverCurve, RatesAnEchoAlikeWhateverGainsShowIt) {
    const QTemporaryDir folder;
    for (const CurveCase& c : CurveCase::All()) {
        SCOPED_TRACE(testing::PrintToString(c));
        const bool floor = KindOf(GetParam().Setup) == CScanKind::FloorMap;
        CPulrec channel;
        RatedChannel::SetUp(channel, c, floor ? 30 : 85);
        CScanData scan(GetParam().Setup, channel);
        scan.Normalized = true;
        const std::vector<int16_t> trace = RatedChannel::Trace(c);
        scan.AddRecord({0, floor ? 5 : 0}, {trace, trace});
        ExpectRated(scan);

        JobContext context;
        const QString path = folder.filePath("scan");
        ASSERT_EQ(PrepareSave(scan, path, CScanSavedFrom::LiveScreen)(context).Code,
                  ResultCode::Ok);
        const auto opened = OpenCScan(scan.Kind(), path, context).Data;
        ASSERT_TRUE(opened);
        SCOPED_TRACE("opened");
        ExpectRated(*opened);
    }
}

TEST(CScanBehindWater, BegunWithADryProbeRatesAnEchoByItsDepth) {
    const CurveCase dac{CurveCase::Dac};
    CPulrec channel; // whose curve was recorded without the gate
    RatedChannel::SetUp(channel, dac, 85);
    channel.Recorded = false;
    Set(channel, {{Param::IEStart, 4}, {Param::IEEnd, 8}});
    channel.ChangeParamValue(Param::IEActive, 1);
    const CXYScanSettings setup{.NormalizeToDAC = true};
    CScanData scan(setup, channel);

    constexpr double Water = 6 * 1.5; // millimetres of the material
    channel.TrackInterfaceEcho(6);
    const std::vector<int16_t> trace =
        SyntheticTrace(400, {{0.45, RatedChannel::CurveAt(dac, 45 + Water)}}, RatedChannel::Gain);
    scan.TakeSurface(channel);
    scan.AddRecord({0, 0}, {trace, trace});
    const auto decibels = [](const CScanData& of) {
        return DecibelsOnScale(of.Colors, ColorMode::Dac, of.Volume().Strongest({0, 0}) / 253.0);
    };
    EXPECT_NEAR(decibels(scan), 0, 0.4);

    const QTemporaryDir folder;
    JobContext context;
    const QString path = folder.filePath("scan");
    ASSERT_EQ(PrepareSave(scan, path, CScanSavedFrom::LiveScreen)(context).Code, ResultCode::Ok);
    EXPECT_NEAR(decibels(*OpenCScan(CScanKind::XY, path, context).Data), 0, 0.4);
}

using enum InspectionTechnique;
const KindOverCurve Kinds[] = {
    {"FloorMap", CFloorMapSettings{.base = 10, .Range = 100, .NormalizeToDAC = true}},
    {"Xy", CXYScanSettings{.NormalizeToDAC = true}},
    {"XyAttenuation", CXYScanSettings{.ScanMethod = Attenuation, .NormalizeToDAC = true}},
    {"Motorised", CMotorXYScanSettings{.NormalizeToDAC = true}}};
INSTANTIATE_TEST_SUITE_P(, CScanOverCurve, testing::ValuesIn(Kinds),
                         [](const auto& kind) { return kind.param.Name; });

} // namespace
