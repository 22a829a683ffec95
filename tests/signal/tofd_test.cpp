#include "foundation/round.h"
#include "signal/correlation.h"
#include "signal/saft.h"
#include "signal/tofd_column.h"
#include "support/plain_saft.h"

#include <gmock/gmock.h>
#include <numeric>
#include <random>

using testing::ElementsAre;

namespace {

constexpr TofdGeometry WeldGeometry{.Velocity = 5920,
                                    .Range = 59.2F,
                                    .DisplayDelay = 15,
                                    .ProbeDelay = 4,
                                    .Separation = 80,
                                    .SampleCount = 1600};

std::vector<int> Rendered(const ColumnRenderer& renderer, const std::vector<int32_t>& ordinates) {
    std::vector<uint8_t> levels(size_t(renderer.Rows()), 77);
    renderer.Render(ordinates, levels);
    return {levels.begin(), levels.end()};
}

std::vector<int> NaturalLevels(std::vector<int> ordinates) {
    for (int& value : ordinates)
        value = LevelOf(value, ThresholdsOf(TofdContrast::Natural));
    return ordinates;
}

/// A line that is silent but for a small wave at each of these samples.
std::vector<int32_t> LineWithWavesAt(std::initializer_list<int> places, int samples = 200) {
    std::vector<int32_t> line(size_t(samples), 512);
    for (const int place : places)
        std::ranges::copy(std::array{400, 700, 450}, line.begin() + place - 1);
    return line;
}

std::vector<uint8_t> FastSaft(const std::vector<uint8_t>& image, size_t columns,
                              const SaftFocus::Grid& grid) {
    const SaftFocus focus(grid);
    const SaftFocus::Picture picture{image.data(), columns, columns};
    std::vector<float> averages(image.size());
    const int half = grid.Rows / 2; // as two threads would
    const size_t cut = size_t(half) * columns;
    auto extremes = focus.Average(picture, 0, std::span(averages).first(cut));
    extremes.Include(focus.Average(picture, half, std::span(averages).subspan(cut)));
    std::vector<uint8_t> levels(image.size());
    SaftFocus::Spread(averages, extremes, levels.data());
    return levels;
}

} // namespace

TEST(TofdGeometry, TurnsSamplesIntoDepths) {
    EXPECT_EQ(WeldGeometry.LateralWaveSample(), 201);
    EXPECT_NEAR(WeldGeometry.TimeOfSample(249), 14.114, 0.001);
    EXPECT_NEAR(*WeldGeometry.DepthOfSample(249), 12.06, 0.01);
    EXPECT_FALSE(WeldGeometry.DepthOfSample(200));
    const DepthScale scale = *WeldGeometry.FindDepthScale();
    EXPECT_NEAR(scale.TopDepth, 0.36, 0.01);
    EXPECT_NEAR(scale.BottomDepth, 82.58, 0.01);

    TofdGeometry early = WeldGeometry; // the line begins long before the sound leaves the wedge
    early.ProbeDelay = 40;
    EXPECT_FALSE(early.DepthOfSample(0));
}

TEST(TofdGeometry, HasNoDepthScaleWhenTheLateralWaveComesLate) {
    TofdGeometry geometry = WeldGeometry;
    for (int sample = 0; sample < 1600; ++sample) {
        geometry.ProbeDelay = float(geometry.ProbeDelayForLateralWave(sample));
        ASSERT_EQ(geometry.LateralWaveSample(), sample);
        ASSERT_EQ(geometry.FindDepthScale().has_value(), sample < 1400) << sample;
    }
    geometry.ProbeDelay = 22;
    EXPECT_FALSE(geometry.LateralWaveSample());
    geometry.ProbeDelay = 0; // before the line begins
    EXPECT_EQ(geometry.LateralWaveSample(), 0);
    EXPECT_NEAR(geometry.FindDepthScale()->TopDepth, 19.27, 0.01);
}

TEST(TofdColumn, LevelsFollowTheContrast) {
    using enum TofdContrast;
    const std::tuple<TofdContrast, int, int> cases[] = {
        {Soft, 0, 253},      {Soft, 1, 253},     {Soft, 511, 127},  {Soft, 1023, 0},
        {Natural, 256, 253}, {Natural, 600, 83}, {Natural, 766, 0}, {Natural, -500000, 253},
        {Sharp, 384, 253},   {Sharp, 600, 38},   {Sharp, 639, 0},   {Sharp, 500000, 0}};
    for (const auto& [contrast, ordinate, level] : cases)
        EXPECT_THAT(Rendered({1, 2, contrast}, {ordinate}), ElementsAre(level, level)) << ordinate;
}

TEST(TofdColumn, RowTableCoversAllSamples) {
    EXPECT_THAT(BuildRowTable(6, 11), ElementsAre(3, 4, 4));
    EXPECT_THAT(BuildRowTable(3, 3), ElementsAre(0, 1, 2));
    EXPECT_THAT(BuildRowTable(6, 3), ElementsAre(0, 0, 1, 1, 2, 2));
    const std::vector<int> table = BuildRowTable(484, 1600);
    EXPECT_EQ(std::accumulate(table.begin(), table.end(), 0), 1600);
}

TEST(TofdColumn, PairsOfRowsKeepBothExtremesInTheirOrder) {
    const std::vector<int32_t> ordinates{
        520,      700, 300, /**/ 400, 511, 600, /**/ 560, 640, 520,
        /**/ 500, 420, 480, /**/ 511, 511, 511, /**/ 511, 530, 511};
    auto expected = NaturalLevels({700, 300, 400, 600, 640, 530, 420, 465, 0, 0, 530, 530});
    expected[8] = expected[9] = 128;
    EXPECT_EQ(Rendered({18, 12, TofdContrast::Natural}, ordinates), expected);
    expected.push_back(expected.back());
    EXPECT_EQ(Rendered({18, 13, TofdContrast::Natural}, ordinates), expected);
    EXPECT_EQ(Rendered({18, 1, TofdContrast::Natural}, ordinates), NaturalLevels({300}));
}

TEST(TofdColumn, DepthRowsShareOutSamples) {
    using Run = SampleRun;
    // Seven samples over three rows, two over five, and the last one alone.
    const std::vector<int> rows{0, 0, 0, 0, 0, 0, 0, 3, 3, 8};
    EXPECT_THAT(PlanDepthRows(rows, 10, 9),
                ElementsAre(Run{10, 2}, Run{12, 2}, Run{14, 3}, Run{17, 1}, Run{17, 1}, Run{18, 1},
                            Run{18, 1}, Run{18, 1}, Run{19, 1}));

    TofdGeometry single = WeldGeometry; // no range of depths at all
    single.SampleCount = 1;
    single.ProbeDelay = 0;
    EXPECT_EQ(Rendered({single, {0, 5, 5}, 3, TofdContrast::Natural}, {600}),
              NaturalLevels({600, 600, 600}));
}

std::optional<int> LaterIn(const std::vector<int32_t>& candidate,
                           const std::vector<int32_t>& reference, int start, int end) {
    const auto found = CorrelateColumns(reference, candidate, start, end);
    return found ? std::optional(RoundToInt(*found)) : std::nullopt;
}

TEST(Correlation, FindsAWaveHalfAWindowToEitherSide) {
    const auto reference = LineWithWavesAt({100});
    const auto find = [&](std::initializer_list<int> places) {
        return LaterIn(LineWithWavesAt(places), reference, 95, 105);
    };
    EXPECT_EQ(find({95}), -5);
    EXPECT_EQ(find({104}), 4);
    EXPECT_FALSE(find({94}));
    EXPECT_FALSE(find({105}));
    EXPECT_FALSE(find({})); // flat
    // More places than are tried at once. What follows the wave counts with it.
    EXPECT_EQ(LaterIn(LineWithWavesAt({135}), reference, 55, 145), 35);
    EXPECT_EQ(LaterIn(LineWithWavesAt({90, 109}), reference, 98, 117), 9);
    // No room at the end of the line.
    EXPECT_FALSE(CorrelateColumns(reference, reference, 0, 199));
}

/// A crack takes away the beginning of a wave that rings for several cycles: what is left looks
/// most like the whole one a cycle later. Where it takes all, its tip may look just like the wave.
/// But only the coupling moves the back wall.
TEST(Correlation, KnowsAJumpFromACrack) {
    constexpr double Cycle = 16;
    const auto column = [](double phase, double middle, double backWall) {
        std::vector<int32_t> line(400);
        const auto add = [&](double top, double around) {
            for (size_t i = 0; i < line.size(); ++i)
                line[i] +=
                    int32_t(1000 * std::cos(2 * std::numbers::pi * (double(i) - top) / Cycle) *
                            std::exp(-std::pow((double(i) - around) / 20, 2)));
        };
        add(phase, middle);
        add(backWall, backWall);
        return line;
    };
    const auto reference = column(100, 100, 280);
    EXPECT_EQ(LaterIn(column(101, 114, 281), reference, 60, 140), 1);
    for (const int jump : {-30, -14, 14, 30}) {
        const auto laterWith = [&](double backWall) {
            return LaterIn(column(100 + jump, 100 + jump, backWall), reference, 60, 140);
        };
        EXPECT_EQ(laterWith(280 + jump), jump);
        EXPECT_LT(std::abs(laterWith(280).value_or(0)), Cycle / 2) << jump;
    }
}

TEST(Correlation, ShiftsFillUpWithSilence) {
    const auto shifted = [](int by) {
        std::vector<int32_t> line{1, 2, 3, 4, 5};
        ShiftColumn(line, by);
        return line;
    };
    EXPECT_THAT(shifted(3), ElementsAre(4, 5, 0, 0, 0));
    EXPECT_THAT(shifted(-3), ElementsAre(0, 0, 0, 1, 2));
    EXPECT_THAT(shifted(0), ElementsAre(1, 2, 3, 4, 5));
    EXPECT_THAT(shifted(-9), ElementsAre(0, 0, 0, 0, 0));
}

TEST(Saft, GivesTheBytesOfItsDefinition) {
    constexpr int Columns = 130, Rows = 484;
    std::mt19937 random(3);
    std::vector<uint8_t> image(Columns * Rows);
    for (size_t i = 0; i < image.size(); ++i)
        image[i] = i % Columns > 70 ? 255 : uint8_t(random() % 255); // unfinished, with marks
    // Fine columns, wide ones, deep ones whose arcs leave the picture, and such as files may claim.
    for (const SaftFocus::Grid& grid : std::initializer_list<SaftFocus::Grid>{
             {Rows, 0.125, 0.17, 0.4}, {Rows, 2, 0.17, 0.4}, {Rows, 1, 0.02, 300}, {Rows, 0, 1, 0}})
        EXPECT_EQ(FastSaft(image, Columns, grid), PlainSaft(image.data(), Columns, Columns, grid))
            << grid.ColumnDistance;

    const SaftFocus::Grid grid{Rows, 1, 1, 0};
    EXPECT_THAT(FastSaft(std::vector<uint8_t>(Rows, 90), 1, grid), testing::Each(0));
    EXPECT_THAT(FastSaft(std::vector<uint8_t>(Rows, 255), 1, grid), testing::Each(255));
}
