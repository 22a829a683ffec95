#include "report/texts.h"
#include "support/curve_cases.h"
#include "support/synthetic_ascan.h"
#include "views/bscan/bscan_data.h"
#include "views/bscan/bscan_file.h"
#include "views/scan/scan_input.h"

#include <QFile>
#include <QTemporaryDir>

#include <algorithm>
#include <gmock/gmock.h>
#include <oneapi/tbb/global_control.h>

using testing::ElementsAre;
using testing::Field;
using testing::FieldsAre;

namespace {

constexpr float None = BScanData::NoEcho, Empty = BScanData::NeverFilled;

/// A scan of 599 mm, a column each millimetre, on a display of 100 mm that gate A fills.
struct BScanDataTest : testing::Test {
    BScanDataTest() {
        const std::pair<Param, float> values[] = {
            {Param::USVelocity, 5000}, {Param::Range, 100},  {Param::DisplayDelay, 0},
            {Param::aSwitch, 1},       {Param::aStart, 5},   {Param::aWidth, 90},
            {Param::aThreshold, 30},   {Param::MeasMode, 1}, {Param::Gain, 30}};
        for (const auto& [param, value] : values)
            Channel.SetParamValue(param, value);
        Channel.UpdateGates(CPulrec::AllGates);
        EXPECT_TRUE(Scan.BeginScan({.Length = 599}, Channel));
    }
    /// An A-scan with its echo at a depth; none for a negative one.
    CAScan* Echo(float depth, double height = 0.8) {
        const auto trace = SyntheticTrace(400, {{depth / 100, depth < 0 ? 0 : height}}, 30);
        CAScan& scan = *m_scans.emplace_back(std::make_unique<CAScan>(400));
        scan.SetData(trace, trace);
        return &scan;
    }
    void Add(std::initializer_list<std::tuple<float, float, float>> scans) {
        std::vector<PlacedAScan> placed;
        for (const auto& [from, to, depth] : scans)
            placed.push_back({Echo(depth), from, to});
        Scan.AddAScans(placed);
    }
    /// Rounded to whole millimetres.
    std::vector<float> Depths(int first, int count) const {
        std::vector<float> depths;
        for (int i = first; i < first + count; ++i)
            depths.push_back(std::round(Scan.GetDepth(i)));
        return depths;
    }

    CPulrec Channel;
    BScanData Scan;

private:
    std::vector<std::unique_ptr<CAScan>> m_scans;
};

// --- The set-up

TEST(BScanScale, DependsOnLengthAndUnit) {
    struct Case {
        float length;
        bool imperial;
        int span, tick, columns;
    };
    for (const Case& c : {Case{300, false, 300, 25, 600}, Case{500.6F, false, 501, 100, 600},
                          Case{1000.4F, false, 1000, 100, 600}, Case{1001, false, 1000, 100, 601},
                          Case{5000, false, 1000, 100, 3000}, Case{10000, false, 2000, 200, 3000},
                          Case{20000, false, 4000, 400, 3000}, Case{20, true, 20, 2, 600},
                          Case{21, true, 21, 4, 600}, Case{200, true, 40, 4, 3000},
                          Case{201, true, 80, 8, 1508}, Case{800, true, 160, 16, 3000}}) {
        const BScanScale scale = GetBScanScale(c.length, c.imperial);
        EXPECT_EQ(scale.AxisSpan, c.span) << c.length;
        EXPECT_EQ(scale.TickStep, c.tick) << c.length;
        EXPECT_EQ(scale.ColumnCount, c.columns) << c.length;
    }
}

TEST_F(BScanDataTest, ScansBeyondTheGreatestLengthDoNotBegin) {
    struct Case {
        BScanData::ScanSetup setup;
        bool allowed;
    };
    for (const Case& c : {Case{{false, 1000.4F, 10}, true}, Case{{false, 1000.6F, 10}, false},
                          Case{{false, 20000, 0}, true}, Case{{false, 20001, 0}, false},
                          Case{{true, 41, 10}, false}, Case{{true, 800, 0}, true},
                          Case{{false, 0, 0}, false}, Case{{false, 10, -1}, false}})
        EXPECT_EQ(Scan.BeginScan(c.setup, Channel), c.allowed) << c.setup.Length;
}

// --- Placing A-scans

TEST_F(BScanDataTest, WhereItWasTakenTheThinnestPlaceWinsAndNoEchoHidesNone) {
    Add({{10, 12, 40}, {12, 14, 30}, {13, 14, None}, {14, 15, None}, {15, 15, 50}, {15, 15, 60}});
    EXPECT_THAT(Depths(9, 8), ElementsAre(Empty, 40, 40, 40, 30, 30, 50, Empty));
    Add({{10, 10, None}, {11, 11, 45}, {12, 12, 35}, {14, 14, None}, {16, 16, None}});
    EXPECT_THAT(Depths(9, 8), ElementsAre(Empty, None, 45, 35, 30, 30, 50, None));
    Add({{16, 16, 70}, {-9, -5, 10}, {598, 700, 33}});
    EXPECT_THAT(Depths(16, 1), ElementsAre(70));
    EXPECT_THAT(Depths(0, 1), ElementsAre(Empty));
    EXPECT_THAT(Depths(597, 3), ElementsAre(Empty, 33, 33));
}

TEST_F(BScanDataTest, ThePictureIsTheSameOnAnyNumberOfCores) {
    std::vector<PlacedAScan> placed;
    for (int i = 0; i < 900; ++i) // some equal depths, several in each column
        placed.push_back(
            {Echo(float(10 + i * 7 % 60)), float(i * 13 % 590), float(i * 13 % 590 + 4)});
    std::vector<std::vector<int16_t>> traces[2];
    for (const size_t cores : {1, 8}) {
        const tbb::global_control limit(tbb::global_control::max_allowed_parallelism, cores);
        Scan.BeginScan({.Length = 599}, Channel);
        Scan.AddAScans(placed);
        for (int i = 0; i < 600; ++i) {
            const auto samples = Scan.GetAScan(i)->GetSamples();
            traces[cores == 8].emplace_back(samples.begin(), samples.end());
        }
    }
    EXPECT_EQ(traces[0], traces[1]);
}

TEST_F(BScanDataTest, EachAScanStandsForTheWayBehindIt) {
    ProbeWay way;
    const auto add = [&](float position, float depth) {
        Scan.AddAScans(way.Follow({{Echo(depth)}}, {{position}}, false));
    };
    add(3, 50);
    EXPECT_THAT(Depths(0, 5), ElementsAre(50, 50, 50, 50, Empty));
    add(6, None);
    add(2, 45); // back over it
    EXPECT_THAT(Depths(0, 8), ElementsAre(50, 50, 45, 50, 45, 45, None, Empty));
    for (const float position : {591.F, 605.F, 606.F}) // it leaves the scan, and comes back
        add(position, 60);
    add(597, 30);
    EXPECT_THAT(Depths(590, 10),
                ElementsAre(Empty, 60, Empty, Empty, Empty, Empty, Empty, 30, 30, 30));
}

TEST_F(BScanDataTest, AQuickWayBackLeavesEachFlawAsItWasMeasured) {
    const auto wall = [](int place) { return place >= 31 && place <= 39 ? 20.F : 40.F; };
    ProbeWay way;
    const auto add = [&](int place) {
        Scan.AddAScans(way.Follow({{Echo(wall(place))}}, {{float(place)}}, false));
    };
    for (int place = 0; place <= 60; ++place)
        add(place);
    for (int place = 53; place >= 0; place -= 9) // 35 is in the flaw, 44 and 26 beside it
        add(place);
    for (int place = 0; place <= 60; ++place)
        EXPECT_EQ(std::round(Scan.GetDepth(place)), wall(place)) << place;
}

/// Whoever lifts the probe sees white there, and no sound wall.
TEST_F(BScanDataTest, APlaceThatNoProbeHasTouchedStaysEmpty) {
    const auto recorded = [&](bool imperial) {
        const float unit = imperial ? 25.4F : 1;
        Scan.BeginScan({.Imperial = imperial, .Length = 599 / unit}, Channel);
        ProbeWay way;
        for (const float millimetres : {0, 4, 14, 30, 31, 19})
            Scan.AddAScans(way.Follow({{Echo(millimetres == 30 ? 20.F : 40.F)}},
                                      {{millimetres / unit}}, imperial));
        QString columns;
        for (int column = 0; column < 35; ++column)
            columns += Scan.GetAScan(column)->HasSamples() ? u'#' : u'.';
        return columns.toStdString();
    };
    EXPECT_EQ(recorded(true).substr(0, 19), "###############....");
    EXPECT_EQ(recorded(false), "###############....#..........##...");

    const QStringList depths = Scan.ExportText({}).split(u'\n')[8].split(u',');
    EXPECT_EQ(depths[1 + 25], QStringLiteral("#"));
    FileWriter file;
    JobContext job;
    WriteInspection(file, Scan, job);
    FileReader reader(file.Bytes());
    const auto opened = ReadInspection(reader, job);
    ASSERT_EQ(opened.Code, ResultCode::Ok);
    BScanData& scan = *opened.Data;
    scan.AutoDetectDefects();
    std::vector<float> places;
    for (const auto& [id, defect] : scan.Defects)
        places.insert(places.end(), {std::round(defect.Start), std::round(defect.End)});
    EXPECT_THAT(places, ElementsAre(0, 15, 19, 20, 30, 32));
    CDefectRecord byHand{.Start = 10, .End = 32};
    scan.EvaluateDefect(byHand);
    EXPECT_NEAR(byHand.Depth, 20, 0.3); // and not nothing, as between the two
}

TEST(ProbeWay, CountsFromTheAScanBeforeUnlessNoSurfaceWasSeenThere) {
    std::array<CAScan, 4> scans;
    scans[1].SurfaceMissing = true;
    ProbeWay way;
    const auto from = [&](std::array<float, 4> positions) {
        std::vector<float> places;
        const std::array batch{&scans[0], &scans[1], &scans[2], &scans[3]};
        for (const PlacedAScan& placed : way.Follow(batch, positions, false))
            places.push_back(placed.From);
        return places;
    };
    EXPECT_THAT(from({1, 5, 10, 5}), ElementsAre(0, 1, 10, 10));
    way.Break();
    EXPECT_THAT(from({4, 15, 14, 13}), ElementsAre(4, 15, 14, 14));
}

TEST_F(BScanDataTest, AnotherViewsAScansFillTheWayToTheNextOne) {
    Channel.SetParamValue(Param::Angle, 45);
    CScanPPInput input{.Channel = &Channel, .Length = 599, .Spacing = 100};
    for (const float depth : {10.F, 20.F, None, 40.F})
        input.AScans.push_back(Echo(depth)->Traces());
    input.Defects = {{.Id = 3, .Start = 50, .End = 250}, {.Id = 7, .Start = 300, .End = 399}};
    const auto scan = BScanData::FromScanInput(input);
    std::vector<float> depths;
    for (const int column : {0, 99, 100, 199, 200, 299, 300})
        depths.push_back(std::ceil(scan->GetDepth(column)));
    EXPECT_THAT(depths, ElementsAre(10, 10, 20, 20, None, None, 40));
    constexpr double Rise = 0.7;                            // of an echo before its peak
    EXPECT_NEAR(scan->Defects.at(3).Depth, 10 - Rise, 0.1); // there is no echo behind 200 mm
    EXPECT_NEAR(scan->Defects.at(7).Depth, 40 - Rise, 0.1);
    EXPECT_EQ(Channel.GetParamInt(Param::Angle), 45);

    // A pit narrower than a column is not lost, and a long scan by time is as good as any other.
    input.AScans.assign(10'000, Echo(40)->Traces());
    input.AScans[5001] = Echo(20)->Traces();
    input.Length = 10'000;
    input.Spacing = 1;
    input.ScanTime = 600;
    const auto longScan = BScanData::FromScanInput(input);
    ASSERT_TRUE(longScan);
    const auto pit = std::ranges::min_element(longScan->Depths()) - longScan->Depths().begin();
    EXPECT_NEAR(longScan->GetDepth(int(pit)), 20 - Rise, 0.1);
    EXPECT_NEAR(longScan->IndexToPosition(float(pit)), 5001.5, longScan->ScanLength / 2999 / 2);
    EXPECT_EQ(std::ranges::count(longScan->Depths(), None), 0);
}

TEST_F(BScanDataTest, AnotherViewsPlacesStayAndWhatLiesBeforeZeroIsNamed) {
    CScanPPInput input{.Channel = &Channel, .Length = 500};
    for (int i = 0; i <= 500; ++i)
        input.AScans.push_back(Echo(i == 100 ? 20.F : 40.F)->Traces());
    for (const float start : {0.F, 30.F, -30.F}) {
        input.Start = start;
        const auto scan = BScanData::FromScanInput(input);
        const auto isPit = [](float depth) { return depth > 0 && depth < 30; };
        const auto pit = std::ranges::find_if(scan->Depths(), isPit) - scan->Depths().begin();
        const float found = scan->IndexToPosition(float(pit)) + input.Zero();
        EXPECT_NEAR(found, start + 100, 1);
        EXPECT_EQ(scan->GetDepth(0), start > 0 ? Empty : scan->GetDepth(1));
    }
}

// --- Defects

TEST_F(BScanDataTest, DetectionFindsRunsOfEchoesInEitherDirection) {
    Add({{0, 599, None}, {3, 5, 40}, {6, 6, 20}, {9, 9, 60}, {595, 598, 70}, {599, 599, 65}});
    const auto expected = [this] {
        return ElementsAre(testing::Pair(1, 20.F), testing::Pair(2, 60.F), testing::Pair(3, 65.F));
    };
    for (const bool flipped : {false, true}) {
        SCOPED_TRACE(flipped);
        Scan.AutoDetectDefects();
        std::vector<std::pair<int, float>> depths;
        std::vector<float> places;
        for (const auto& [id, defect] : Scan.Defects) {
            depths.emplace_back(id, std::round(defect.Depth));
            places.insert(places.end(), {std::round(defect.Start), std::round(defect.End)});
        }
        EXPECT_THAT(depths, expected());
        EXPECT_THAT(places, ElementsAre(3, 7, 9, 10, 595, 599));
        EXPECT_EQ(Scan.FindDefectAtColumn(flipped ? 599 - 9 : 9), 2);
        Scan.ToggleFlip();
    }
    // An end of the gate at 50 mm leaves out what lies deeper.
    EXPECT_EQ(Scan.DetectDefects(50).size(), 1U);
    EXPECT_EQ(Scan.DetectDefects(2).size(), 3U);
}

/// An echo rises before its peak, a strong one earlier than a weak one.
TEST_F(BScanDataTest, ASearchComparesTheThicknessThatIsListed) {
    Channel.SetChoice(MeasuringMode::Peak);
    std::vector<PlacedAScan> pit;
    for (int x = 100; x <= 120; ++x)
        pit.push_back({Echo(50.2F, x == 110 ? 0.35 : 0.8), float(x), float(x)});
    Scan.AddAScans(pit);
    Add({{121, 150, None}, {151, 599, 70}});
    EXPECT_TRUE(Scan.DetectDefects(50).empty());
    Scan.AutoDetectDefects(50.5F);
    ASSERT_EQ(Scan.Defects.size(), 1U);
    EXPECT_NEAR(Scan.Defects.at(1).Depth, 50.2, 0.1);

    CDefectRecord byHand{.Start = 125, .End = 140};
    Scan.EvaluateDefect(byHand);
    EXPECT_EQ(byHand.Depth, CDefectRecord::Unmeasured);
    byHand.End = 160;
    Scan.EvaluateDefect(byHand);
    EXPECT_NEAR(byHand.Depth, 70, 0.3) << "and not where the gate begins";
}

TEST_F(BScanDataTest, DefectsAreSplitWhereTheReflectorCrossesTheLimit) {
    struct SplittingScan : BScanData {
        std::optional<float> GetDefectThreshold() const override { return 30; }
    };
    SplittingScan scan;
    scan.BeginScan({.Length = 599}, Channel);
    std::vector<PlacedAScan> placed;
    for (const auto& [position, depth] : {std::pair{10.F, 20.F}, {11, 20}, {12, 40}, {13, 40}})
        placed.push_back({Echo(depth), position, position});
    scan.AddAScans(placed);
    std::vector<float> places;
    for (const auto& [id, defect] : scan.DetectDefects())
        places.insert(places.end(), {std::round(defect.Start), std::round(defect.End)});
    EXPECT_THAT(places, ElementsAre(10, 11, 12, 14));
}

TEST_F(BScanDataTest, MergingKeepsTheSeverestStatusAndAllChannels) {
    using enum DefectStatus;
    AddDefect(Scan.Defects, {.Start = 15, .End = 30, .Status = Reject, .ChannelMask = 2});
    AddDefect(Scan.Defects, {.Start = 10, .End = 20, .Status = Ignore});
    AddDefect(Scan.Defects, {.Start = 40, .End = 50, .Status = Ignore});
    AddDefect(Scan.Defects, {.Start = 42, .End = 45, .Status = Note, .ChannelMask = 4});
    for (const int32_t id : {1, 4})
        Scan.MergeDefects(id);
    const auto is = [](int id, float start, float end, DefectStatus status, uint32_t mask) {
        return testing::Pair(id, testing::AllOf(Field(&CDefectRecord::Start, start),
                                                Field(&CDefectRecord::End, end),
                                                Field(&CDefectRecord::Status, status),
                                                Field(&CDefectRecord::ChannelMask, mask)));
    };
    EXPECT_THAT(Scan.Defects, ElementsAre(is(2, 10, 30, Reject, 3), is(3, 40, 50, Note, 5)));
}

TEST_F(BScanDataTest, DefectsByHandAreNumberedAndStoredFromStartToEnd) {
    Scan.ToggleFlip();
    Scan.CreatePendingDefect();
    Scan.PendingDefect->Start = 80;
    Scan.PendingDefect->End = 60;
    EXPECT_EQ(Scan.CommitPendingDefect(), 1);
    EXPECT_EQ(Scan.Defects[1].Start, 60);
    Scan.CreatePendingDefect();
    EXPECT_EQ(Scan.PendingDefect->Id, 2);

    FileWriter file;
    SaveDefectMap(file, {{4, {.Id = 4, .Start = 1, .End = 2}}, {7, {.Id = 7}}});
    FileReader reader(file.Bytes());
    DefectMap read;
    LoadDefectMap(reader, read);
    EXPECT_EQ(NextDefectId(read), 8);
    EXPECT_EQ(read[4].End, 2);
}

// --- Segments

TEST_F(BScanDataTest, ASegmentIsEvaluatedWithItsOwnSettings) {
    Add({{0, 599, 40}});
    std::vector<const CPulrec*> shown;
    Scan.OnCurrentSettings = [&](CPulrec& settings) { shown.push_back(&settings); };
    Scan.PendingSegment = BScanData::NewSegment{.Start = 599, .End = 300, .Settings = {}};
    CPulrec& settings = Scan.CreatePendingSegmentSettings();
    settings.SetGateA(50, 40, 30); // begins below the echo
    Scan.CommitPendingSegment();
    EXPECT_TRUE(Scan.ExportText({}).contains("300.00 ... 599.00"));
    for (const bool flipped : {false, true}) {
        Scan.ReevaluateColumns();
        const int inside = flipped ? 299 : 300, beside = flipped ? 300 : 299;
        EXPECT_THAT(Depths(inside, 1), ElementsAre(None)) << flipped;
        EXPECT_THAT(Depths(beside, 1), ElementsAre(40)) << flipped;
        EXPECT_THAT(Depths(flipped ? 0 : 599, 1), ElementsAre(None)) << flipped;
        Scan.ToggleFlip();
    }
    Scan.SelectSettingsAt(400);
    Scan.SelectedSegment = 1;
    Scan.DeleteSelectedSegment();
    EXPECT_THAT(shown, ElementsAre(&settings, &Channel));
    Scan.ReevaluateColumns();
    EXPECT_THAT(Depths(400, 1), ElementsAre(40));
}

// --- The picture and the text

TEST_F(BScanDataTest, BarsReachFromTheStartOfTheGateToTheEcho) {
    Add({{0, 0, 50}, {1, 1, 5.2F}, {2, 2, None}, {3, 3, 94.5F}});
    const QImage picture = Scan.DrawColumns(0, 600, 91); // a row each millimetre
    std::vector<int> heights;
    for (int x = 0; x < 5; ++x) {
        int height = 0;
        while (height < 91 && picture.pixelIndex(x, height) == BScanData::Bar)
            ++height;
        heights.push_back(height);
    }
    EXPECT_THAT(heights, ElementsAre(testing::AnyOf(45, 46, 47), 1, 0, testing::AnyOf(90, 91), 0));
}

TEST_F(BScanDataTest, TheTextHasOneItemForEachColumn) {
    Add({{0, 0, 50}, {2, 2, None}});
    const QStringList lines = Scan.ExportText(QStringLiteral("a.csv")).split(u'\n');
    ASSERT_EQ(lines.size(), 9);
    EXPECT_TRUE(lines[0].endsWith(QStringLiteral(": 600")));
    const QStringList positions = lines[7].split(u','), depths = lines[8].split(u',');
    EXPECT_EQ(positions.size(), 602);
    EXPECT_EQ(positions[600], QStringLiteral("599.00"));
    EXPECT_EQ(depths.size(), 602);
    EXPECT_NEAR(depths[1].toDouble(), 50, 0.3);
    EXPECT_EQ(depths[3], QStringLiteral("#"));
    EXPECT_EQ(Scan.ExportText(QStringLiteral("/x,=1+1.csv")).split(u'\n')[5],
              QStringLiteral("\": /x,=1+1.csv\""));
    Scan.ToggleFlip();
    EXPECT_EQ(Scan.ExportText({}).split(u'\n')[7].split(u',')[1], QStringLiteral("599.00"));
}

TEST_F(BScanDataTest, InInchesTheTextIsAsFineAsInMillimetres) {
    Scan.Imperial = true;
    Scan.ScanLength = 2.75;
    const QStringList lines = Scan.ExportText({}).split(u'\n');
    EXPECT_TRUE(lines[1].endsWith(QStringLiteral(": 2.75"))) << lines[1].toStdString();
    const QStringList positions = lines[7].split(u',');
    EXPECT_EQ(QSet<QString>(positions.begin() + 1, positions.end() - 1).size(), 600);
}

TEST_F(BScanDataTest, ChangedSettingsMoveNoLineOfTheText) {
    const Texts texts;
    Add({{0, 0, 50}, {2, 2, None}});
    const QStringList before = Scan.ExportText({}).split(u'\n');
    Scan.PendingSegment = BScanData::NewSegment{.Start = 300, .End = 400, .Settings = {}};
    Scan.CreatePendingSegmentSettings().SetChoice(DisplayMode::Negative);
    Scan.CommitPendingSegment();
    Scan.ReevaluateColumns();
    const QStringList lines = Scan.ExportText({}).split(u'\n');
    ASSERT_EQ(lines.size(), before.size());
    EXPECT_TRUE(before[6].isEmpty());
    EXPECT_TRUE(lines[6].contains("300.00 ... 400.00"));
    EXPECT_TRUE(lines[6].contains("Half Wave -"));
    EXPECT_EQ(lines[7], before[7]);
}

TEST_F(BScanDataTest, TheTextSaysThatACurveRaisesItsEchoes) {
    const Texts texts;
    RatedChannel::SetUp(Channel, {CurveCase::Dac}, 90);
    Channel.SetParamValue(Param::aThreshold, 30);
    Channel.UpdateGates(CPulrec::AllGates);
    ASSERT_TRUE(Scan.BeginScan({.Length = 599}, Channel));
    Scan.AddAScans(std::vector<PlacedAScan>{{Echo(75, 0.25), 0, 0}});
    EXPECT_EQ(Scan.GetDepth(0), None);
    Scan.PendingSegment = BScanData::NewSegment{.Start = 0, .End = 400, .Settings = {}};
    Scan.CreatePendingSegmentSettings().SetChoice(DacMode::Tcg);
    Scan.CommitPendingSegment();
    Scan.ReevaluateColumns();
    EXPECT_NEAR(Scan.GetDepth(0), 75, 1);
    EXPECT_TRUE(Scan.ExportText({}).split(u'\n')[6].contains("DAC Mode = TCG"));
}

TEST_F(BScanDataTest, ASpreadsheetIsToldOfLettersThatAreNotEnglish) {
    const QTemporaryDir folder;
    const auto beginningOf = [&](const QString& name) {
        const QString path = folder.filePath(name);
        EXPECT_EQ(Scan.ExportCsv(path), ResultCode::Ok);
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.read(3) : QByteArray();
    };
    EXPECT_EQ(beginningOf(QStringLiteral("Länge.csv")), "\xEF\xBB\xBF");
    EXPECT_NE(beginningOf(QStringLiteral("length.csv")), "\xEF\xBB\xBF");
}

} // namespace
