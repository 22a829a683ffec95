#include "signal/curves.h"

#include <array>
#include <gtest/gtest.h>
#include <vector>

namespace {

using Curve = std::array<float, 400>;

/// 20 microseconds from 10 on.
constexpr DisplayWindow Window{.Delay = 10, .Range = 30, .Velocity = 3000};

TEST(Curves, RunStraightFromPointToPoint) {
    struct Case {
        const char* name;
        std::vector<CurvePoint> points;
        bool inSight;
        std::vector<std::pair<int, float>> values;
    };
    const Case cases[] = {
        {"falls to the middle, then level",
         {{10, 0.8F}, {20, 0.4F}},
         true,
         {{0, 0.8F}, {50, 0.7F}, {100, 0.6F}, {200, 0.4F}, {201, 0.4F}, {399, 0.4F}}},
        {"points beyond both edges", {{0, 1}, {40, 0.2F}}, true, {{0, 0.8F}, {399, 0.4F}}},
        {"starts level", {{20, 0.8F}, {30, 0.4F}}, true, {{0, 0.8F}, {200, 0.8F}, {399, 0.4F}}},
        {"two points in one place", {{20, 0.8F}, {20, 0.4F}}, true, {{0, 0.8F}, {399, 0.4F}}},
        {"all before the display", {{1, 0.8F}, {9, 0.4F}}, false, {{0, 0.4F}, {399, 0.4F}}},
        {"all behind the display", {{31, 0.8F}, {40, 0.4F}}, false, {{0, 0.8F}, {399, 0.8F}}},
        {"nothing to divide by 0", {{10, 0}, {30, 0}}, true, {{0, 1}, {200, 1}, {399, 1}}},
        {"times out of all proportion",
         {{-3e38F, 0.8F}, {3e38F, 0.4F}},
         true,
         {{0, 0.6F}, {399, 0.6F}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Curve curve;
        curve.fill(-1);
        EXPECT_EQ(DrawCurve(c.points, Window, curve), c.inSight);
        for (const auto& [index, value] : c.values)
            EXPECT_NEAR(curve[size_t(index)], value, 0.0015) << "at " << index;
        for (const float value : curve)
            EXPECT_GT(value, 0);
    }
}

TEST(Curves, TimeCorrectedGainLevelsTheCurve) {
    Curve curve, factors;
    DrawCurve(std::array<CurvePoint, 3>{{{10, 0.8F}, {20, 0.4F}, {30, 0.1F}}}, Window, curve);
    InvertCurve(curve, 0.8F, factors);
    for (size_t i = 0; i < curve.size(); ++i)
        ASSERT_FLOAT_EQ(curve[i] * factors[i], 0.8F);
}

TEST(Curves, AttenuationCountsThereAndBack) {
    EXPECT_FLOAT_EQ(AttenuatedAmplitude(0, 0.1F, 0), 1);
    EXPECT_NEAR(AttenuatedAmplitude(200, 0.1F, 0), 0.1, 1e-6);
    EXPECT_NEAR(AttenuatedAmplitude(200, 0.1F, 14), 0.5012, 1e-4);
}

} // namespace

TEST(Curves, APointWithoutHeightBringsNoGainOfMillions) {
    const CurvePoint points[] = {{10, 0}, {26, 0.8F}};
    std::array<float, 400> curve, factors;
    DrawCurve(points, {.Delay = 10, .Range = 32, .Velocity = 4000}, curve);
    InvertCurve(curve, 0.8F, factors);
    EXPECT_EQ(curve[0], 1);
    EXPECT_EQ(factors[0], 0.8F);
    EXPECT_NEAR(factors[1], 399, 0.01);
}
