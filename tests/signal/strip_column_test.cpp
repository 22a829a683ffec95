#include "signal/strip_column.h"

#include <gmock/gmock.h>

using testing::Each;
using testing::ElementsAre;

namespace {

template <class Column>
std::vector<int> StripPixels(const Column& column, const std::vector<float>& ordinates,
                             size_t pixels) {
    std::vector<uint8_t> drawn(pixels, 253);
    column.Render(ordinates, drawn);
    return {drawn.begin(), drawn.end()};
}

/// '#' the dot, '=' the bar.
std::string PeText(float share, float amplitude, std::optional<float> before = {}) {
    std::vector<uint8_t> column(11, 2);
    DrawPeColumn(column, share, amplitude);
    if (before)
        JoinPeDots(column, *before, amplitude);
    std::string text;
    for (const uint8_t index : column)
        text += "#=."[index];
    return text;
}

} // namespace

TEST(MapColumn, APixelShowsItsStrongestEchoBetweenTheLimits) {
    const std::vector<float> trace = {0, 511, 256, 3, 0, 0, 9000, 0};
    EXPECT_THAT(StripPixels(MapColumn(8, 4, 0.01F, 1.3F), trace, 4), ElementsAre(52, 152, 250, 0));
    EXPECT_THAT(StripPixels(MapColumn(8, 4, 0.5F, 1), trace, 4), ElementsAre(0, 126, 126, 0));
    EXPECT_THAT(StripPixels(MapColumn(2, 5, 0.01F, 1.3F), {511, 0}, 5),
                ElementsAre(52, 52, 52, 250, 250));
    EXPECT_THAT(StripPixels(MapColumn(8, 4, 0.5F, 0.5F), trace, 4), Each(StripWeakest));
}

TEST(MapColumn, OverTheCurveAnEchoCountsByItsHeightThere) {
    const std::vector<float> curve = {1, 0.1F, 0.1F, 0}, trace = {51.1F, 51.1F, 0, 100};
    EXPECT_THAT(StripPixels(MapColumn(4, 4, curve, -40, 40), trace, 4),
                ElementsAre(189, 126, 252, 252));
    EXPECT_THAT(StripPixels(MapColumn(4, 4, curve, 6, 6), trace, 4), Each(StripWeakest));
}

TEST(PeColumn, BarAndDotGrowFromTheFarEnd) {
    EXPECT_EQ(PeText(0, 0), "..........#");
    EXPECT_EQ(PeText(0.3F, 1), "#.......===");
    EXPECT_EQ(PeText(1, 0.5F), "=====#=====");
    EXPECT_EQ(PeText(1.2F, 0.5F), ".....#.....");
    EXPECT_EQ(PeText(-0.5F, 1.5F), "...........");
    EXPECT_EQ(PeText(0, 0.5F, 0.2F), ".....####..");
    EXPECT_EQ(PeText(0, 0.8F, 1e9F), "###........");
}

TEST(TofdStripColumn, PairsOfPixelsKeepThePhase) {
    const auto pixels = [](const std::vector<float>& trace, size_t count) {
        return StripPixels(TofdStripColumn(int(trace.size()), int(count), 256, 766), trace, count);
    };
    EXPECT_THAT(pixels(std::vector<float>(8, 511), 4), Each(126));
    EXPECT_THAT(pixels({511, 800, 200, 511, 256, 511, 511, 766}, 4), ElementsAre(0, 252, 252, 0));
    // A lone lobe leads over to the next pair, or is repeated at the end.
    EXPECT_THAT(pixels({511, 766, 600, 511, 511, 256, 400, 511}, 4), ElementsAre(0, 126, 252, 252));
    EXPECT_THAT(pixels({511, 511, 511, 511, 511, 766}, 3), ElementsAre(126, 126, 0));
    EXPECT_THAT(pixels({766, 256}, 4), ElementsAre(0, 0, 252, 252));
    EXPECT_THAT(StripPixels(TofdStripColumn(2, 2, 500, 500), {400, 600}, 2), Each(StripWeakest));
}
