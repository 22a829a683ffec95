#include "foundation/index_scaler.h"
#include "foundation/round.h"

#include <gtest/gtest.h>
#include <limits>

TEST(Round, GoesHalfAwayFromZeroAndStaysInRange) {
    constexpr double huge = 1e300;
    const std::pair<double, int> cases[] = {{2.5, 3},          {-2.5, -3},         {2.49, 2},
                                            {huge, INT32_MAX}, {-huge, INT32_MIN}, {NAN, 0}};
    for (const auto& [value, rounded] : cases)
        EXPECT_EQ(RoundToInt(value), rounded) << value;
    EXPECT_DOUBLE_EQ(RoundToDecimals(-1.25, 1), -1.3);
    EXPECT_DOUBLE_EQ(RoundToDecimals(1250, -2), 1300);
}

using Range = CIndexScaler::Range;

TEST(IndexScaler, MapsSamplesAndColumnsBothWays) {
    const CIndexScaler moreSamples(1000, 250);
    EXPECT_EQ(moreSamples.MapToFirst(10), (Range{40, 44}));
    EXPECT_EQ(moreSamples.MapToFirst(249), (Range{996, 1000}));
    EXPECT_EQ(moreSamples.MapToFirst(250), Range());
    const CIndexScaler moreColumns(250, 1000);
    EXPECT_EQ(moreColumns.MapToFirst(10), (Range{2, 3}));
    EXPECT_EQ(moreColumns.MapToSecond(10), (Range{40, 44}));
    EXPECT_EQ(CIndexScaler(0, 10).MapToFirst(3), Range());
}

TEST(IndexScaler, CoversTheLargerCountWithoutGapOrOverlap) {
    for (const uint32_t smaller : {1, 7, 299, 400, 599, 600}) {
        const CIndexScaler scaler(600, smaller);
        uint32_t end = 0;
        for (uint32_t i = 0; i < smaller; ++i) {
            EXPECT_EQ(scaler.MapToFirst(i).from, end);
            end = scaler.MapToFirst(i).to;
        }
        EXPECT_EQ(end, 600u);
        for (uint32_t i = 0; i < 600; ++i) // never beyond the smaller count
            EXPECT_LE(scaler.MapToSecond(i).to, smaller);
    }
}
