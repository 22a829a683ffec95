#include "made_scans.h"
#include "views/cscan/cscan_area.h"
#include "views/cscan/cscan_echoes.h"
#include "views/cscan/cscan_pictures.h"
#include "views/cscan/cscan_virtual_ascan.h"

#include <gtest/gtest.h>
#include <random>

namespace {

using Placed = CScanPlacement::Placed;

TEST(CScanGrid, FollowsFromSetUpAndChannel) {
    const struct {
        CXYEncoderSettings Setup;
        bool Inches;
        int Rows, Columns;
        double Length, RowSize;
    } cases[] = {
        {CXYScanSettings{.RegionWidth = 50}, false, 100, 50, 100, 1},
        {CXYScanSettings{.ScanIdx = 0.7F, .BaseWidth = 70}, false, 100, 86, 70, 0.7},
        {CXYScanSettings{.IsCurvatureDiameterOn = true}, false, 100, 111, 54.189, 0.54189},
        {CXYScanSettings{.ScanIdx = 0.05F, .BaseWidth = 4, .RegionWidth = 2.5}, true, 80, 50, 101.6,
         1.27},
        {CMotorXYScanSettings{.ScanIdx = 0.5F, .RegionWidth = 520, .RegionLength = 540}, false,
         1080, 1040, 540, 0.5},
        {CFloorMapSettings{.base = 2000, .Range = 3000.2F}, false, 2000, 3001, 2000, 1},
        {CFloorMapSettings{.base = 4, .Range = 4}, true, 102, 102, 101.6, 101.6 / 102},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Length);
        const auto channel = MakeChannelFor({.Setup = c.Setup, .Imperial = c.Inches});
        const auto grid = MakeCScanGrid(c.Setup, *channel, CScanGate::Of(*channel), 400);
        ASSERT_TRUE(grid);
        EXPECT_EQ(grid->Rows, c.Rows);
        EXPECT_EQ(grid->Columns, c.Columns);
        EXPECT_NEAR(grid->LengthExtent, c.Length, 1e-3);
        EXPECT_NEAR(grid->RowSize, c.RowSize, 1e-5);
        EXPECT_NEAR(grid->Slices, KindOf(c.Setup) == CScanKind::FloorMap ? 1 : 176, c.Inches);
    }
}

TEST(CScanGrid, EveryCellIsShownByAPixel) {
    for (const CScanAxis axis : {CScanAxis{100, 1, 100, 37},
                                 {99.1, 1, 100, 100},
                                 {101.4, 1, 101, 530},
                                 {60, 0.1F, 600, 315}}) {
        int next = 0;
        for (int pixel = 0; pixel < axis.Pixels; ++pixel) {
            const CScanAxis::Range cells = axis.CellsOf(pixel);
            ASSERT_LE(cells.First, next) << pixel;
            ASSERT_LT(cells.First, cells.End);
            EXPECT_NEAR(axis.MiddleOfCell(cells.First), axis.ToMillimetres(pixel + 0.5),
                        std::max(axis.CellSize, axis.ToMillimetres(1)));
            next = std::max(next, cells.End);
        }
        EXPECT_EQ(next, axis.Cells);
    }
}

TEST(CScanEchoes, AreStretchesAboveTheThreshold) {
    using Found = std::vector<std::tuple<int, int, float>>;
    const struct {
        std::vector<float> Ordinates;
        int Threshold;
        bool RF;
        Found Echoes;
    } cases[] = {
        {{0, 110, 300, 300.05F, 0, 102.05F, 0, 200}, 20, false, {{1, 2, 300}, {7, 7, 200}}},
        {{512, 400, 600, 700, 512}, 20, true, {{2, 3, 378}}},
        {{512, 400, 311, 700, 512}, -20, true, {{1, 2, 400}}},
    };
    for (const auto& c : cases)
        for (const int silence : {0, 37}) {
            std::vector<float> ordinates(size_t(silence), c.RF ? 512 : 0);
            ordinates.insert(ordinates.end(), c.Ordinates.begin(), c.Ordinates.end());
            EchoItem items[MostEchoes];
            Found found;
            const EchoSearch search{0, int(ordinates.size()), c.Threshold, c.RF};
            for (const EchoItem& echo : std::span(items, FindEchoes(ordinates, search, items)))
                found.emplace_back(echo.Start - silence, echo.Peak - silence, echo.Amplitude);
            EXPECT_EQ(found, c.Echoes);
        }

    std::vector<float> comb(400);
    for (size_t i = 0; i < comb.size(); i += 2)
        comb[i] = 400;
    EchoItem items[MostEchoes];
    EXPECT_EQ(FindEchoes(comb, {0, 400, 20}, items), 100u);

    const std::vector<float> rf = {312, 600, 712, 512};
    EXPECT_EQ(FindPeak(rf, {0, 4, 0, true})->Peak, 0);
    EXPECT_EQ(FindPeak(rf, {1, 4, 0, true})->Amplitude, 400);
    EXPECT_FALSE(FindPeak(rf, {3, 2}));
}

TEST(CScanEchoes, HaveLevelsByTheirHeight) {
    const LevelScale scale({});
    EXPECT_EQ(scale.EchoLevel(scale.Height(664)), 0);
    EXPECT_EQ(scale.EchoLevel(scale.Height(329.45)), 126);
    EXPECT_EQ(scale.EchoLevel(scale.Height(0)), LevelNoData);
    EXPECT_EQ(scale.AttenuationLevel(scale.Height(1e6)), 1);
    EXPECT_EQ(scale.EchoLevel(scale.HeightOnCurve(1)), 130); // 40 of 82 dB
    EXPECT_EQ(scale.FloorLevel(scale.Height(0)), LevelWeakest);
    const LevelScale step({.MinDB = 0.5F, .MaxDB = 0.5F});
    EXPECT_EQ(step.EchoLevel(step.Height(240)), LevelNoData);
    EXPECT_EQ(step.EchoLevel(step.Height(260)), 0);
}

TEST(CScanData, DistancesAreThoseOfThePlate) {
    CScanSample inches = CScanSampleOf(CScanSampleId::Inches); // with a probe delay
    std::get<CXYScanSettings>(inches.Setup).ScanIdx = 0.1F;
    CScanSample narrowGate = CoarsePatch();
    narrowGate.Plate = {.PocketPosition = 999, .Inclusions = {}, .WaterPath = 2};
    narrowGate.GateStart = 11.8F;
    narrowGate.GateEnd = 12.1F;
    for (const CScanSample& sample :
         {CoarsePatch(), inches, narrowGate, CScanSampleOf(CScanSampleId::Pipe)}) {
        SCOPED_TRACE(qPrintable(sample.FileName));
        const auto scan = Record(sample);
        const CSpecimen plate(sample.Plate, 0);
        const CScanGrid& grid = scan->Grid();
        for (int column = 0; column < grid.Columns; ++column)
            for (int row = 0; row < grid.Rows; ++row) {
                const auto [length, width] = grid.MiddleOf({row, column});
                const double truth =
                    plate.InclusionDepth(length, width).value_or(plate.Thickness(length, width));
                // The flank lies a little before the peak, which is the reflector's place.
                ASSERT_NEAR(scan->Distance({row, column}).value_or(0), truth, 1.2 * 25 / 399)
                    << length << ' ' << width;
            }
    }
}

TEST(CScanData, GainGateAndWindowCountFromTheNextRebuild) {
    const auto scan = EmptyScan(CXYScanSettings{});
    scan->AddRecord({3, 7}, MadeTrace{{50, 60}, {80, 200}, {120, 300}, {200, 500}});
    const CScanCell cell{7, 3};
    const auto distance = [&] {
        Rebuild(*scan);
        return scan->Distance(cell).value_or(-1);
    };
    EXPECT_NEAR(distance(), 8, 1e-3);
    EXPECT_NEAR(scan->Volume().Strongest(cell), 138, 1);
    EXPECT_NEAR(scan->Volume().Levels(cell)[size_t(scan->Grid().SliceAt(8.001))], 176, 1);

    scan->SetGain(36);
    EXPECT_NEAR(distance(), 5, 1e-3);
    EXPECT_EQ(scan->GainChange(), 36);
    EXPECT_NEAR(scan->AScanAt(cell)->Display()[80], 399, 2);
    scan->SetGain(*scan->RecordedGain);
    EXPECT_EQ(scan->GainChange(), 0) << "as recorded";
    scan->SetGain(36);

    scan->SetDepthWindow({9, 13});
    EXPECT_NEAR(distance(), 12, 1e-3);
    EXPECT_TRUE(scan->IsFiltered());

    ASSERT_EQ(scan->SetGate({15, 10, 20}), ResultCode::Ok);
    EXPECT_NEAR(distance(), 20, 1e-3);
    EXPECT_FALSE(scan->IsFiltered());
    EXPECT_EQ(scan->RecordedGate, (CScanGate{2, 11, 15}));
    scan->SetDepthWindow({17, 25});
    ASSERT_EQ(scan->SetGate({14, 10, 20}), ResultCode::Ok);
    Rebuild(*scan);
    EXPECT_NEAR(scan->DepthWindow().Start, 17, 1e-3) << "still filtered, where the gate reaches";
    EXPECT_NEAR(scan->DepthWindow().End, 24, 0.1);
    for (const float start : {18, 15}) {
        ASSERT_EQ(scan->SetGate({start, 7, 20}), ResultCode::Ok);
        Rebuild(*scan);
    }
    EXPECT_NEAR(scan->DepthWindow().Start, 17, 1e-3) << "again, after a gate that began behind it";
    scan->SetDepthWindow(scan->WholeDepth());
    ASSERT_EQ(scan->SetGate({15, 10, 20}), ResultCode::Ok);
    Rebuild(*scan);
    EXPECT_FALSE(scan->HasDepthWindow());

    EXPECT_EQ(scan->SetGate({1, 0, 20}), ResultCode::Damaged);
    EXPECT_EQ(CScanGate::Of(scan->Channel()), (CScanGate{15, 10, 20}));
}

TEST(CScanData, AllScansTogetherKeepToTheMemoryLimit) {
    const CMotorXYScanSettings tooFine{.ScanIdx = 0.1F, .RegionWidth = 520, .RegionLength = 540};
    EXPECT_EQ(GuardFileOperation(
                  [&] { return EmptyScan(tooFine) ? ResultCode::Ok : ResultCode::Damaged; }),
              ResultCode::OutOfMemory);

    const auto scan = EmptyScan(CMotorXYScanSettings{.RegionWidth = 300, .RegionLength = 300});
    EXPECT_EQ(scan->SetGate({0, 3000, 20}), ResultCode::OutOfMemory);
    EXPECT_EQ(CScanGate::Of(scan->Channel()), scan->RecordedGate);
}

TEST(CScanData, AnEchoOnTheDacCurveIsZeroDecibelsOverIt) {
    for (const auto technique :
         {InspectionTechnique::PulseEcho, InspectionTechnique::Attenuation}) {
        const auto scan =
            EmptyScan(CXYScanSettings{.ScanMethod = technique, .NormalizeToDAC = true});
        constexpr int FullScreen = 511;
        const double curve = scan->Channel().Curves.DacTable[0][100] * FullScreen;
        scan->AddRecord({0, 0}, MadeTrace{{100, curve}});
        scan->AddRecord({0, 1}, MadeTrace{{100, curve / 2}});
        EXPECT_NEAR(scan->Volume().Strongest({0, 0}), 130, 1);
        EXPECT_NEAR(scan->Volume().Strongest({1, 0}), 148, 1);

        // The same echoes through a gate with 6 dB more.
        CPulrec raised;
        raised.CopyFrom(scan->Channel());
        raised.ChangeParamValue(Param::AGain, raised.GetParamFloat(Param::Gain) + 6);
        CScanData more(scan->Setup(), raised);
        more.AddRecord({0, 0}, MadeTrace{{100, curve}});
        EXPECT_NEAR(more.Volume().Strongest({0, 0}), 130, 1);
    }
}

TEST(CScanData, AnEchoHasTheDecibelsOfTheScaleInEveryKindOfScan) {
    const std::tuple<float, float, std::vector<double>> windows[] = {
        {0.01F, 1.3F, {0.4, 0.7, 1, 1.25}}, {0.5F, 1.3F, {0.6, 1, 1.25}}, {0.5F, 1, {0.6, 0.9}}};
    for (const auto& [lowest, highest, heights] : windows)
        for (const CXYEncoderSettings& setup : {CXYEncoderSettings(CXYScanSettings{}),
                                                CXYEncoderSettings(CFloorMapSettings{.Range = 40})})
            for (const double height : heights) {
                SCOPED_TRACE(testing::Message() << setup.index() << ": " << height << " between "
                                                << lowest << " and " << highest);
                const auto scan = EmptyScan(setup);
                scan->Colors.MinDB = lowest;
                scan->Colors.MaxDB = highest;
                Rebuild(*scan);
                scan->AddRecord({0, 0}, MadeTrace{{60, height * 511}});
                const CScanGrid& grid = scan->Grid();
                const CScanCell cell =
                    scan->Volume().StrongestOf({0, grid.Rows}, {0, grid.Columns});
                const double place = scan->Volume().Strongest(cell) / 253.0;
                EXPECT_NEAR(DecibelsOnScale(scan->Colors, ColorMode::Linear, place),
                            40 + 20 * std::log10(height), 0.3);
            }
}

TEST(CScanData, AnEchoIsWhereTheAScanShowsItInEveryDisplayAndWithDelays) {
    for (const auto display : {DisplayMode::FullWave, DisplayMode::Positive, DisplayMode::RF}) {
        SCOPED_TRACE(int(display));
        const CXYScanSettings setup;
        const auto channel = MakeChannelFor({.Setup = setup, .Range = 39.9F});
        channel->SetChoice(display);
        channel->Settle();
        channel->SetParamValue(Param::aThreshold, display == DisplayMode::RF ? -15 : 15);
        channel->SetParamValue(Param::ProbeDelay, 3);
        channel->SetParamValue(Param::DisplayDelay, 4);
        channel->UpdateGates(CPulrec::AllGates);
        CScanData scan(setup, *channel);
        scan.AddRecord({0, 0}, MadeTrace{{50, 300}});
        EXPECT_GE(scan.AScanAt({0, 0})->GateA.FlankPos, 0);
        EXPECT_NEAR(scan.Distance({0, 0}).value_or(0), 5 + 2.96, 0.01);
        EXPECT_NEAR(scan.Volume().Strongest({0, 0}), 138, 1);
    }
}

TEST(CScanData, TheDacCurveFollowsTheGain) {
    const auto scan = EmptyScan(CXYScanSettings{.NormalizeToDAC = true});
    scan->AddRecord({0, 0}, MadeTrace{{50, 150}});
    const int before = scan->Volume().Strongest({0, 0});
    ASSERT_LT(before, LevelNoData);
    scan->SetGain(34);
    Rebuild(*scan);
    EXPECT_NEAR(scan->Volume().Strongest({0, 0}), before, 1);
}

TEST(CScanData, ALivePictureIsThatOfARebuild) {
    const auto scan = EmptyScan(CXYScanSettings{.BaseWidth = 5, .RegionWidth = 4});
    std::mt19937 random(1);
    const auto upTo = [&](int end) { return int(random() % unsigned(end)); };
    const auto pictures = [&] {
        const CScanGrid& grid = scan->Grid();
        QList<QImage> all{PlanPicture(*scan, grid.LengthAxis(5), grid.WidthAxis(4), {0, 0, 5, 4})};
        for (const bool mask : {false, true}) {
            scan->View.ThicknessMask = mask;
            all << SectionPicture(*scan, DepthProfile::Of::Rows, grid.LengthAxis(5), 0, 5,
                                  grid.DepthAxis().Fine())
                << SectionPicture(*scan, DepthProfile::Of::Columns, grid.WidthAxis(4), 0, 4,
                                  grid.DepthAxis().Fine());
        }
        return all;
    };
    // Neighbouring samples join into one echo, whose peak moves.
    for (int shot = 0; shot < 150; ++shot)
        scan->AddRecord({upTo(4), upTo(5)}, MadeTrace{{60 + upTo(12), 100 + upTo(400)}});
    const QList<QImage> live = pictures();
    Rebuild(*scan);
    EXPECT_EQ(pictures(), live);
    EXPECT_EQ(scan->Records().Count(), 20u);
}

TEST(CScanPictures, ASmallFlawDoesNotVanishBetweenPixels) {
    const auto scan = EmptyScan(CXYScanSettings{});
    for (int column = 0; column < 60; ++column)
        scan->AddRecord({column, 0}, column == 31 ? MadeTrace{{50, 700}} : MadeTrace{{120, 200}});
    scan->AddRecord({0, 99}, MadeTrace{});
    const auto picture = [&] {
        return PlanPicture(*scan, scan->Grid().LengthAxis(10), scan->Grid().WidthAxis(6),
                           {0, 0, 10, 6});
    };
    EXPECT_EQ(picture().pixelIndex(0, 3), 5);
    EXPECT_NEAR(picture().pixelIndex(0, 2), 176, 1);
    for (const bool distances : {true, false}) {
        scan->View.DistanceMap = distances;
        EXPECT_EQ(picture().pixelIndex(9, 0), LevelNoData);
        EXPECT_EQ(picture().pixelIndex(9, 1), LevelNotDrawn);
    }

    scan->ChooseCut(100);
    EXPECT_EQ(picture().pixel(0, 2), qRgb(234, 234, 234));
    scan->View.DistanceMap = true;
    EXPECT_EQ(picture().pixelIndex(0, 3), 69); // 3 of 11 mm
    EXPECT_NE(picture().pixel(0, 2), qRgb(234, 234, 234));

    scan->View = {.Section = {.Mode = CScanSectionState::Kind::Slice, .Depth = 12.001F}};
    EXPECT_NEAR(picture().pixelIndex(0, 3), 176, 1);
    scan->View.Section.Depth = 9;
    EXPECT_EQ(picture().pixelIndex(0, 3), LevelNotDrawn);
}

TEST(CScanPlacement, FindsTheRecordOfAPosition) {
    const CXYScanSettings xy{.ZeroLineOffset = -20};
    const CFloorMapSettings floor{.minAngle = 2,
                                  .maxAngle = 30,
                                  .ProbeSwiveling = true,
                                  .ZeroLineOffsetOnTheShell = 80,
                                  .Range = 100};
    CFloorMapSettings behind = floor;
    behind.microphonePos = MicrophonePlace::Behind;
    behind.ZeroLineOffsetBehind = -80;
    const struct {
        CXYEncoderSettings Setup;
        ProbePosition Position;
        std::optional<CScanRecord> Record;
    } cases[] = {
        {xy, {23.5, 7.9}, {{3, 7}}},
        {xy, {80, 100}, {{59, 99}}},
        {xy, {19.1, 5}, {{0, 5}}},
        {xy, {80.9, -0.9}, {{59, 0}}},
        {xy, {18.9, 5}, {}},
        {xy, {30, 101.1}, {}},
        {xy, {NAN, 5}, {}},
        {floor, {70, 10.5, -30}, {{40, 10, -30}}},
        {floor, {81, 100, 5}, {{-4, 99, 5}}},
        {floor, {20, 10, 5}, {}},
        {floor, {70, 10, 1}, {}},
        {floor, {70, 10, 31}, {}},
        {behind, {90, 10, 5}, {{40, 10, 5}}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(CScanPlacement(*EmptyScan(c.Setup)).RecordAt(c.Position), c.Record) << &c - cases;
}

TEST(CScanPlacement, AMotorFillsTheCellThatItJumpedOver) {
    const auto scan = EmptyScan(CMotorXYScanSettings{});
    CScanPlacement placement(*scan);
    for (const ProbePosition position :
         {ProbePosition{2.5, 3.5}, {2.5, 5.5}, {4.5, 5.5}, {4.5, 9.5}})
        EXPECT_EQ(placement.AddAScan(position, MadeTrace{}), Placed::Yes);
    std::vector<CScanRecord> places;
    for (size_t i = 0; i < scan->Records().Count(); ++i)
        places.push_back(scan->Records()[i]);
    EXPECT_EQ(places, (std::vector<CScanRecord>{{2, 3}, {2, 4}, {3, 5}, {4, 9}}));
    EXPECT_EQ(placement.AddAScan({51, 1}, MadeTrace{}), Placed::Outside);
    EXPECT_EQ(placement.AddAScan({1, 1}, {}), Placed::Unfit);
}

TEST(CScanPlacement, TellsWhatTheMapShowsAlready) {
    const auto scan = EmptyScan(CXYScanSettings());
    CScanPlacement placement(*scan);
    const auto add = [&](double ordinate) {
        return placement.AddAScan({10.5, 10.5}, MadeTrace{{50, ordinate}, {300, 20}});
    };
    EXPECT_EQ(add(200), Placed::Yes);
    EXPECT_EQ(add(200), Placed::Unseen);
    EXPECT_EQ(add(100), Placed::Unseen);
    EXPECT_EQ(add(300), Placed::Yes);
}

TEST(FloorMap, ShowsTheReflectorsWhereTheyAreAndEvenOnTheDacCurve) {
    const CScanSample& sample = CScanSampleOf(CScanSampleId::FloorMap);
    const auto scan = Record(sample);
    const auto levelAt = [&](const FloorSpecimen::Reflector& reflector) {
        const PlanLevels levels(*scan);
        const CScanCell near = scan->Grid().CellAt({reflector.Position, 100 - reflector.Across});
        int around = LevelNotDrawn, strongest = LevelNotDrawn;
        for (int row = -8; row <= 8; ++row)
            for (int column = -8; column <= 8; ++column) {
                int& best = std::abs(row) <= 1 && std::abs(column) <= 1 ? strongest : around;
                best =
                    std::min<int>(best, levels.Amplitude({near.Row + row, near.Column + column}));
            }
        EXPECT_LE(strongest, around) << reflector.Position;
        return strongest;
    };
    const auto& reflectors = sample.Floor.Reflectors;
    EXPECT_NEAR(levelAt(reflectors[0]), 130, 4); // 0 dB
    EXPECT_NEAR(levelAt(reflectors[3]), 130, 4);
    EXPECT_NEAR(levelAt(reflectors[2]), 158, 4); // -9 dB
    scan->Normalized = false;
    EXPECT_GT(levelAt(reflectors[3]), levelAt(reflectors[0]) + 40);

    scan->View.Line = VirtualLineThrough(*scan, 60, {95, 30});
    const auto samples = BuildVirtualAScan(*scan);
    const double part =
        double(std::ranges::max_element(samples) - samples.begin()) / double(samples.size());
    EXPECT_NEAR(part * scan->View.Line.Length, std::hypot(35, 70), 1.5);
    EXPECT_NEAR(scan->View.Line.Length, std::hypot(50, 100), 0.1);
    EXPECT_NEAR(VirtualLineAngle(*scan, scan->View.Line), 26.57, 0.01);
    scan->View.Line = VirtualLineThrough(*scan, 200, {300, 50});
    EXPECT_TRUE(BuildVirtualAScan(*scan).empty());
}

TEST(FloorMap, LaysAnEchoAboveItsReflector) {
    const struct {
        float ProbeDelay, DisplayDelay, Angle;
        double Away; ///< of an echo 46.41 microseconds after the left edge, at 3240 m/s
        double SeenFrom, SeenTo;
    } cases[] = {
        {0, 0, 0, 75.2, 0, 100},      // along the surface itself
        {5, 0, 0, 67.1, 0, 91.9},     // 8.1 mm of the path lie in the probe
        {5, 0, 70, 63.0, 0, 86.4},    // x sin 70
        {5, 15, 70, 85.9, 15.2, 100}, // the screen begins 16.2 mm behind the probe
        {5, 0, 45, 47.4, 0, 65.0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        const CFloorMapSettings setup{.base = 10, .Range = 100};
        const auto channel = MakeChannelFor({.Setup = setup, .Range = 100});
        channel->SetParamValue(Param::ProbeDelay, c.ProbeDelay);
        channel->SetParamValue(Param::DisplayDelay, c.DisplayDelay);
        channel->SetParamValue(Param::Angle, c.Angle);
        CScanData scan(setup, *channel);
        scan.AddRecord({0, 5}, MadeTrace{{300, 400}});
        const CScanCell echo = scan.Volume().StrongestOf({0, 10}, {0, 100});
        EXPECT_EQ(echo.Row, 5);
        EXPECT_NEAR(99.5 - echo.Column, c.Away, 0.55);
        for (int cell = 0; cell < 100; ++cell) {
            const bool seen = scan.Volume().Strongest({5, 99 - cell}) <= LevelWeakest;
            ASSERT_EQ(seen, cell + 1 > c.SeenFrom && cell < c.SeenTo) << cell;
        }
    }
}

TEST(FloorMap, ACoarseBeamHasNoGapsAndTheStrongestOfTwoBeamsStays) {
    const auto scan = EmptyScan(CFloorMapSettings{.Range = 1200}, 1200);
    scan->AddRecord({0, 5}, MadeTrace{{100, 200}, {200, 400}});
    scan->AddRecord({-10, 5}, MadeTrace{{110, 300}, {210, 100}});
    for (int column = 2; column < 1200; ++column) // up to the last sample
        ASSERT_LE(scan->Volume().Strongest({5, column}), LevelWeakest) << column;
    scan->View.Line = {.Start = 5, .Stage = VirtualAScanLine::Stages::Vertical, .Visible = true};
    const auto samples = BuildVirtualAScan(*scan);
    EXPECT_NEAR(samples[samples.size() / 4], 300, 1);
    EXPECT_NEAR(samples[samples.size() / 2], 400, 1);
}

TEST(CScanArea, CountsWhatThePictureShows) {
    const auto scan = EmptyScan(CXYScanSettings{.ScanIdx = 10, .RegionWidth = 100});
    for (int column = 0; column < 10; ++column)
        for (int row = 0; row < 5; ++row)
            scan->AddRecord({column, row}, row == 2 ? MadeTrace{{50, 500}} : MadeTrace{{90, 100}});
    const QPolygon square(QList<QPoint>{{100, 50}, {200, 50}, {200, 150}, {100, 150}});
    const auto measure = [&] { return ComputeAreaMeasurement(*scan, {500, 500}, square).value(); };

    CScanArea area = measure();
    EXPECT_EQ(area.areaText, QStringLiteral("S = 4.00 cm²"));
    EXPECT_EQ(
        std::tuple(area.horizontalFrom, area.horizontalTo, area.verticalFrom, area.verticalTo),
        std::tuple(20, 40, 10, 30));
    EXPECT_EQ(area.bandLabels.first() + area.bandLabels.last(), "42.00.0");
    EXPECT_NEAR(area.meanValue, (39.9 + 26.1) / 2, 0.2);
    EXPECT_NEAR(area.meanSquareDeviation, 6.9 * 6.9, 2);
    EXPECT_EQ(area.bandCounts[4], 5000);

    scan->ChooseCut(100);
    EXPECT_DOUBLE_EQ(measure().area, 2);
    for (const auto& [row, colored] : {std::pair(0, 4.0), {2, 2.0}}) {
        scan->ChooseCut(scan->Volume().Strongest({row, 0})); // these keep their colour
        EXPECT_DOUBLE_EQ(measure().area, colored);
    }

    scan->View.DistanceMap = true;
    area = measure();
    EXPECT_DOUBLE_EQ(area.area, 4);
    EXPECT_NEAR(area.meanValue, 7, 0.1);
    EXPECT_NEAR(area.meanSquareDeviation, 4, 0.2);
    EXPECT_FALSE(ComputeAreaMeasurement(*scan, {500, 500}, square.translated(150, 0)));

    scan->View.Section = {.Mode = CScanSectionState::Kind::Slice, .Depth = 5};
    area = measure();
    EXPECT_NEAR(area.meanValue, 5, 0.1) << "the plan shows nothing of the rest";
    EXPECT_EQ(area.pixelCount, 5000);
    scan->View.Section = {};

    // The colours leave out the echoes at 9 mm; the distance picture does not.
    scan->Colors.MinDB = 0.4F;
    Rebuild(*scan);
    EXPECT_NEAR(measure().meanValue, 7, 0.01);
}

TEST(CScanArea, DepthsTellHowMuchOfItSentNone) {
    const auto scan = EmptyScan(CXYScanSettings{.ScanIdx = 10, .RegionWidth = 10});
    scan->AddRecord({0, 0}, MadeTrace{{120, 400}});
    scan->AddRecord({0, 1}, MadeTrace{}); // a pit's steep side; the third cell was never scanned
    const auto empty = [&](int width) {
        const QPolygon cells(QList<QPoint>{{0, 0}, {width, 0}, {width, 50}, {0, 50}});
        return ComputeAreaMeasurement(*scan, {500, 50}, cells).value().emptyText.toStdString();
    };
    EXPECT_EQ(empty(150), "") << "an area of amplitudes is that of the echoes";
    scan->View.DistanceMap = true;
    EXPECT_EQ(empty(50), "");
    EXPECT_EQ(empty(100), ": 50.0 %"); // behind a word that tests of data don't have
    EXPECT_EQ(empty(150), ": 66.7 %");
}

TEST(CScanArea, ABarStandsWhereItsDecibelsAre) {
    const QPolygon cell(QList<QPoint>{{0, 0}, {50, 0}, {50, 50}, {0, 50}});
    for (const bool overCurve : {false, true}) {
        for (int height = 110; height <= 500; height += 10) {
            const auto scan = EmptyScan(
                CXYScanSettings{.ScanIdx = 10, .RegionWidth = 10, .NormalizeToDAC = overCurve});
            scan->AddRecord({0, 0}, MadeTrace{{50, height}});
            const CScanArea area = ComputeAreaMeasurement(*scan, {500, 50}, cell).value();
            const auto bar = std::ranges::max_element(area.bandCounts) - area.bandCounts.begin();
            constexpr double Rounding = 0.06;
            EXPECT_LE(area.meanValue, area.bandLabels[bar].toDouble() + Rounding) << height;
            EXPECT_GE(area.meanValue, area.bandLabels[bar + 1].toDouble() - Rounding) << height;
        }
    }
}

TEST(CScanArea, ALostBackWallCountsAsTheWeakestEcho) {
    const auto scan = EmptyScan(CXYScanSettings{
        .ScanIdx = 10, .RegionWidth = 10, .ScanMethod = InspectionTechnique::Attenuation});
    scan->AddRecord({0, 0}, MadeTrace{{120, 511}});
    scan->AddRecord({0, 1}, MadeTrace{}); // the third cell was never scanned
    const QPolygon cells(QList<QPoint>{{0, 0}, {150, 0}, {150, 50}, {0, 50}});
    const auto measure = [&] { return ComputeAreaMeasurement(*scan, {500, 50}, cells).value(); };
    EXPECT_DOUBLE_EQ(measure().area, 2);
    EXPECT_NEAR(measure().meanValue, -20, 0.3);
    EXPECT_EQ(measure().bandCounts.back(), 2500);
    scan->ChooseCut(200);
    EXPECT_DOUBLE_EQ(measure().area, 1);
}

} // namespace
