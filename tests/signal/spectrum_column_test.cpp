#include "signal/spectrum_column.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

std::vector<uint8_t> ColumnOf(const std::vector<int16_t>& values, SpectrumBand band,
                              size_t pixels) {
    std::vector<uint8_t> column(pixels, 99);
    DrawSpectrumColumn(values, band, column);
    return column;
}

TEST(SpectrumColumn, ShowsTheBandRelativeToItsPeak) {
    const std::vector<int16_t> values = {250, 0, 100, 50, 25, 0, 250};
    EXPECT_THAT(ColumnOf(values, {1, 5}, 4), ElementsAre(252, 0, 126, 189));
    EXPECT_THAT(ColumnOf(values, {1, 5}, 2), ElementsAre(0, 126)) << "the greatest of each pixel";
    EXPECT_THAT(ColumnOf(values, {2, 4}, 4), ElementsAre(0, 0, 126, 126));
    EXPECT_THAT(ColumnOf(values, {4, 6}, 2), ElementsAre(227, 252)) << "the last counts as peak";
}

TEST(SpectrumColumn, NothingToShowIsTheWeakestColor) {
    EXPECT_THAT(ColumnOf({0, 0, 0}, {0, 2}, 2), ElementsAre(252, 252));
    EXPECT_THAT(ColumnOf({}, {0, 2}, 2), ElementsAre(252, 252));
    EXPECT_THAT(ColumnOf({1, 2, 3}, {1, 1}, 2), ElementsAre(252, 252));
    EXPECT_THAT(ColumnOf({1, 2, 3}, {1, 3}, 2), ElementsAre(252, 252));
}

TEST(SpectrumColumn, ABandEndsAtTheNearestValuesAtItsLevel) {
    // One value for each MHz.
    const std::vector<int16_t> values = {20, 21, 100, 142, 143, 200, 186, 185, 101, 100, 30};
    const struct {
        BandDepth Depth;
        bool Logarithmic;
        float Lower, Upper;
    } cases[] = {{BandDepth::Narrow, false, 3, 8},
                 {BandDepth::Wide, false, 0, -1},
                 {BandDepth::Narrow, true, 4, 7},
                 {BandDepth::Wide, true, 2, 9}};
    for (const auto& c : cases) {
        const SpectrumEdges edges =
            FindSpectrumEdges(values, {5, 200}, c.Depth, {.Top = 10, .Logarithmic = c.Logarithmic});
        EXPECT_EQ(std::pair(edges.Lower.Frequency, edges.Upper.Frequency),
                  std::pair(c.Lower, c.Upper));
    }
    EXPECT_EQ(FindSpectrumEdges(values, {}, BandDepth::Narrow, {.Top = 10}).Upper.Frequency, -1);
}

} // namespace
