#include "devtools/samples/tofd_samples.h"
#include "model/preferences.h"
#include "signal/gain_table.h"
#include "views/scan/scan_input.h"
#include "views/tofd/tofd_file.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>
#include <numbers>

namespace {

/// A map of 1101 columns, one for each millimetre from 0 to 1100 but for a hair.
class TofdMap : public testing::Test {
protected:
    static constexpr int Samples = 600;
    TofdMap() { SetUpOnWeld(m_channel); }

    std::unique_ptr<TofdData> Create(int length = 1101, bool imperial = false,
                                     int samples = Samples) {
        return TofdData::CreateMap({imperial, 80, length, samples, TraceLogic::Maximum}, m_channel);
    }
    /// Its second trace tells it from the others; the first has an echo of that height at 30 dB.
    static CAScan Numbered(int16_t number, float height = 0.4F, int samples = Samples) {
        CAScan scan(samples);
        std::vector<int16_t> first(static_cast<size_t>(samples));
        first[first.size() / 2] = PackSample(-CGainTable::SampleLevel(height, 30));
        scan.SetData(first, std::vector<int16_t>(first.size(), number));
        return scan;
    }
    /// Of the first columns; 0 for an empty one.
    static std::vector<int> Numbers(const TofdData& scan, int count) {
        std::vector<int> numbers;
        for (int column = 0; column < count; ++column) {
            numbers.push_back(scan.IsFilled(column) ? scan.Traces(column).Second[0] : 0);
            EXPECT_EQ(scan.Picture().pixelIndex(column, 0) != 255, scan.IsFilled(column));
        }
        return numbers;
    }
    static int PeakOf(const TofdData& scan, int column) {
        return std::ranges::max(scan.Ordinates(column)) - 512;
    }

    CPulrec m_channel;
};

} // namespace

TEST_F(TofdMap, HasTheColumnsOfItsLength) {
    const std::tuple<int, bool, int> cases[] = {
        {300, false, 551}, {5000, false, 5000}, {7000, false, 3500}, {20000, false, 5000},
        {20001, false, 0}, {0, false, 0},       {10, true, 551},     {200, true, 5009},
        {201, true, 2576}, {551, true, 7060},   {800, true, 5067},   {801, true, 0}};
    for (const auto& [length, imperial, columns] : cases) {
        const auto scan = Create(length, imperial);
        EXPECT_EQ(scan ? scan->GetAScanCount() : 0, columns) << length;
    }
    EXPECT_FALSE(Create(300, false, 0));
}

TEST_F(TofdMap, AnAScanFillsTheWayFromTheLastOne) {
    const auto scan = Create();
    ProbeWay way;
    const auto add = [&](CAScan taken, float position) {
        scan->AddAScans(way.Follow({{&taken}}, {{position}}, false));
    };
    add(Numbered(9, 0.4F, 400), 1);
    EXPECT_FALSE(scan->HasScanData());
    for (const auto& [number, position] : {std::pair{1, 2}, {2, 6}, {3, 4}, {4, 4}})
        add(Numbered(int16_t(number)), float(position));
    EXPECT_THAT(Numbers(*scan, 8), testing::ElementsAre(0, 1, 1, 2, 4, 3, 2, 0));
    EXPECT_TRUE(scan->HasScanData() && scan->LiveHead()->OnMap);

    add(Numbered(9), 1102);
    EXPECT_FALSE(scan->IsFilled(1100) || scan->LiveHead()->OnMap);
    EXPECT_EQ(scan->LiveHead()->Column, 1100);
}

TEST_F(TofdMap, APlaceThatNoProbeHasTouchedStaysEmpty) {
    std::array scans{Numbered(1), Numbered(2), Numbered(3), Numbered(4)};
    const std::array<float, 4> positions{0, 10, 21, 1110};
    const auto scan = Create();
    ProbeWay way;
    for (size_t i = 0; i < scans.size(); ++i)
        scan->AddAScans(way.Follow({{&scans[i]}}, {{positions[i]}}, false));
    const std::vector<int> found = Numbers(*scan, 1101);
    EXPECT_EQ(std::ranges::count(found, 1) + std::ranges::count(found, 2), 11);
    EXPECT_EQ(std::ranges::find(found, 3) - found.begin(), 21);
    EXPECT_EQ(std::ranges::count(found, 0), 1101 - 12);
}

TEST_F(TofdMap, AQuickWayBackChangesOnlyWhereAnAScanWasTaken) {
    const auto scan = Create();
    ProbeWay way;
    const auto add = [&](int number, int place) {
        CAScan taken = Numbered(int16_t(number));
        scan->AddAScans(way.Follow({{&taken}}, {{float(place)}}, false));
    };
    for (const int place : {0, 1, 2, 3, 4, 10, 11}) // 5 to 9 are copies
        add(place + 1, place);
    add(20, 7);
    add(30, 1);
    EXPECT_THAT(Numbers(*scan, 13),
                testing::ElementsAre(1, 30, 3, 4, 5, 30, 30, 20, 20, 20, 11, 12, 0));
}

TEST_F(TofdMap, InABatchTheLastAScanOfAColumnWins) {
    const auto scan = Create();
    std::array scans{Numbered(1), Numbered(2), Numbered(3), Numbered(4), Numbered(5, 0.4F, 400)};
    scan->AddAScans({{{&scans[0], -9, -5}}});
    EXPECT_FALSE(scan->HasScanData() || scan->LiveHead()->OnMap);
    scan->AddAScans(
        {{{&scans[1], -0.4F, 3}, {&scans[2], 3, 6}, {&scans[3], 5, 4}, {&scans[4], 4, 7}}});
    EXPECT_THAT(Numbers(*scan, 8), testing::ElementsAre(2, 2, 2, 2, 4, 4, 3, 0));
    EXPECT_TRUE(scan->HasScanData());

    const QImage grown = scan->Picture();
    scan->Reevaluate();
    EXPECT_EQ(scan->Picture(), grown);
}

TEST_F(TofdMap, TheViewJumpsAfterTheProbes) {
    const auto scan = Create();
    const std::tuple<int, int, int> cases[] = {{480, 0, 0},     {481, 0, 200},  {219, 200, 0},
                                               {220, 200, 200}, {1099, 0, 601}, {5, 150, 0}};
    for (const auto& [column, before, after] : cases) {
        CAScan taken = Numbered(1);
        const float place = scan->IndexToPosition(float(column));
        scan->AddAScans({{{&taken, place, place}}});
        EXPECT_EQ(scan->FollowHead(before, 500), after) << column;
    }
}

TEST_F(TofdMap, TheStandardLevelGivesEachLineAGain) {
    for (const auto& [param, value] : {std::pair{Param::aSwitch, 1},
                                       {Param::aStart, 50},
                                       {Param::aWidth, 25},
                                       {Param::aThreshold, 10}})
        m_channel.SetParamValue(param, float(value));
    m_channel.UpdateGates(CPulrec::AllGates);
    m_channel.AScanLogic = TraceLogic::Maximum;
    m_channel.EnableStandardLevel(true);
    const double level = m_channel.StandardLevel * 255.5;
    const auto live = Create();
    std::array scans{Numbered(1, 0.2F), Numbered(2, 0.4F)};
    live->AddAScans({{{&scans[0], 0, 1}, {&scans[1], 2, 2}}});
    EXPECT_EQ(live->GainAt(0), live->GainAt(1));
    EXPECT_EQ(live->GainAt(0) - live->GainAt(2), 6);

    const QTemporaryDir folder;
    JobContext context;
    ASSERT_EQ(PrepareSave(*live, folder.filePath("a"))(context).Code, ResultCode::Ok);
    const auto scan = OpenTofd(folder.filePath("a"), context).Data;
    EXPECT_EQ(scan->Picture(), live->Picture());
    EXPECT_NEAR(PeakOf(*scan, 0), level, level * 0.04);
    scan->SetStandardLevel(false);
    EXPECT_NEAR(PeakOf(*scan, 0), 0.2 * 255.5, 1);
    EXPECT_NE(scan->Picture(), live->Picture());
}

TEST_F(TofdMap, ZoomKeepsTheTimeAtTheTop) {
    const std::pair<int, std::array<int, 3>> percents[] = {
        {484, {100, 0, 0}}, {726, {100, 150, 0}}, {1600, {100, 200, 331}}, {4000, {100, 200, 400}}};
    for (const auto& [samples, expected] : percents)
        for (int level = 0; level < 3; ++level)
            EXPECT_EQ(Create(300, false, samples)->GetZoomPercent(level), expected[size_t(level)]);

    const auto scan = Create(300, false, 1600);
    scan->SetVerticalZoom(1);
    scan->InSight.setY(300);
    const double time = scan->RowToTime(300);
    scan->SetVerticalZoom(7);
    EXPECT_EQ(scan->Picture().height(), 1600);
    EXPECT_NEAR(scan->RowToTime(scan->InSight.y()), time, 0.007);
    scan->InSight.setY(1100);
    scan->SetVerticalZoom(1);
    EXPECT_EQ(scan->InSight.y(), 484);
}

TEST_F(TofdMap, AnotherViewsAScansAreSpreadByPosition) {
    const std::array scans{Numbered(1), CAScan(Samples), Numbered(3), Numbered(4)};
    CScanPPInput input{.Channel = &m_channel, .Length = 550, .Spacing = 2, .Separation = 80};
    EXPECT_FALSE(TofdData::FromScanInput(input));
    for (const CAScan& one : scans)
        input.AScans.push_back(one.Traces());
    const auto scan = TofdData::FromScanInput(input);
    EXPECT_THAT(Numbers(*scan, 8), testing::ElementsAre(1, 1, 0, 0, 3, 3, 4, 0));
    EXPECT_TRUE(scan->IsRecorded() && scan->GetDepthScale());
}

/// What the probes receive from the surface, off the scale, and from a point, `aside` from the line
/// between them: 5 MHz, with times by Pythagoras.
static CAScan SeenFrom(double aside, double depth) {
    constexpr int Samples = 1600;
    constexpr double Velocity = 5.92, HalfBase = 40, ProbeDelay = 4; // as SetUpOnWeld has them
    std::vector<int16_t> trace(Samples);
    for (int i = 0; i < Samples; ++i) {
        const double time = 15 + 20.0 * i / (Samples - 1) - ProbeDelay;
        double height = 0;
        for (const auto& [path, part] :
             {std::pair(HalfBase, 1.5),
              {std::sqrt(HalfBase * HalfBase + depth * depth + aside * aside), 0.8}}) {
            const double since = time - 2 * path / Velocity;
            height +=
                part * std::cos(10 * std::numbers::pi * since) * std::exp(-25 * since * since);
        }
        const double level = CGainTable::SampleLevel(float(std::abs(height)), 30);
        trace[size_t(i)] = PackSample(height < 0 ? -level : level);
    }
    CAScan scan(Samples);
    scan.SetData(trace, trace);
    return scan;
}

TEST_F(TofdMap, SaftFocusesAPointAtAnyDistanceOfColumns) {
    struct Blob {
        double Width = 0; ///< at half its contrast
        int Contrast = 0;
    };
    for (const int length : {69, 138, 300, 551, 10000}) // 0.125, 0.25, 0.54, 1 and 2 mm a column
        for (const double depth : {25, 35, 60}) {
            const auto scan = Create(length, false, 1600);
            const int middle = scan->GetAScanCount() / 2;
            const double column = double(length) / (scan->GetAScanCount() - 1);
            for (int c = std::max(middle - int(80 / column), 0); c < 2 * middle; ++c)
                if (const double aside = (c - middle) * column; std::abs(aside) < 80) {
                    CAScan taken = SeenFrom(aside, depth);
                    scan->AddAScans({{{&taken, float(c * column), float(c * column)}}});
                }
            scan->SetLinearized(true);

            const auto measure = [&] {
                const auto contrast = [&,
                                       quiet = scan->ShownPicture().pixelIndex(middle, 60)](int c) {
                    int most = 0;
                    for (int row = 0; row < scan->ImageRows(); ++row)
                        if (std::abs(*scan->RowToDepth(row) - depth) < 0.5)
                            most = std::max(
                                most, std::abs(scan->ShownPicture().pixelIndex(c, row) - quiet));
                    return most;
                };
                const int peak = contrast(middle);
                int columns = 1;
                for (const int step : {-1, 1})
                    for (int c = middle + step; contrast(c) * 2 >= peak; c += step)
                        ++columns;
                return Blob{columns * column, peak};
            };
            const Blob plain = measure();
            scan->SetSaft(true);
            const Blob focused = measure();
            EXPECT_LT(focused.Width, 0.65 * plain.Width) << length << ' ' << depth;
            EXPECT_GT(focused.Contrast, 0.9 * plain.Contrast) << length << ' ' << depth;
        }
}

TEST(TofdDisplay, ColoursFollowPaletteAndLogic) {
    using enum TofdPalette;
    using enum TofdLogic;
    const std::tuple<TofdDisplay, int, QRgb> cases[] = {
        {{Grayscale, Negative}, 10, qRgb(10, 10, 10)},
        {{Thermal, Positive}, 10, qRgb(255, 245, 0)},
        {{Grayscale, Negative, {}, true}, 137, qRgb(234, 234, 234)},
        {{Thermal, Positive, {}, true}, 117, qRgb(255, 21, 0)},
        {{Thermal, Positive, {}, true}, 254, qRgb(0, 0, 255)},
        {{Grayscale, Positive}, 255, qRgb(255, 255, 255)}};
    for (const auto& [display, level, color] : cases)
        EXPECT_EQ(display.Colors().at(level), color) << level;
}
