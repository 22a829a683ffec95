#include "signal/ascan_window.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(CutWindow, GoesByTheLengthOfTheAScanThatIsCut) {
    const DisplayWindow wide{2, 40, 2000}; // 2 to 42 microseconds
    const struct {
        int Samples;
        DisplayWindow View;
        SampleWindow Expected;
    } cases[] = {
        {400, {7, 10, 2000}, {50, 101}},     {1600, {7, 10, 2000}, {200, 401}},
        {400, {32, 10, 2000}, {300, 100}},   {400, wide, {0, 400}},
        {400, {2.25F, 0.25F, 2000}, {3, 3}}, // halves go up
        {400, {2, 0.001F, 2000}, {0, 1}},    {400, {-2.5F, 1e9F, 2000}, {-45, 400}},
        {400, {1e9F, 10, 2000}, {400, 101}}, {0, {7, 10, 2000}, {0, 0}},
    };
    for (const auto& [samples, view, expected] : cases)
        EXPECT_EQ(CutWindow(wide, samples, view), expected) << view.Delay << " " << view.Range;
    EXPECT_EQ(WideSampleCount({0, 10, 2000}), 800);
    EXPECT_EQ(WideSampleCount({0, 30, 2000}), 1600);
}

TEST(CutWindow, AViewReadsEverySampleWithinHalfASampleOfItsTime) {
    const DisplayWindow wide{0.15F, 50, 5920};
    constexpr int Samples = 1351;
    const double period = wide.Duration() / Samples;
    for (float delay = wide.Delay; delay < 12; delay += 0.031F)
        for (const float range : {5.0F, 8.0F, 9.3F, 12.0F}) {
            const DisplayWindow view{delay, range, wide.Velocity};
            const auto [start, count] = CutWindow(wide, Samples, view);
            ASSERT_NEAR(view.TimeAt(0), wide.Delay + start * period, 0.501 * period);
            ASSERT_NEAR(view.TimeAt(1), wide.Delay + (start + count - 1) * period, 0.501 * period);
        }
}

/// Delay and range of a window that is held to them.
static std::pair<float, float> Held(const DisplayWindow& view, const WindowLimits& limits) {
    return {std::clamp(view.Delay, limits.MinDelay, limits.MaxDelay),
            std::min(view.Range, limits.MaxRange)};
}

TEST(LimitWindow, MovesAWindowInsideBeforeItShortensIt) {
    const DisplayWindow wide{2, 40, 2000};
    const auto limits = [&](float delay, float range) {
        const DisplayWindow view{delay, range, 2000};
        const WindowLimits l = LimitWindow(wide, view);
        const auto [heldDelay, heldRange] = Held(view, l);
        return std::vector{heldDelay, heldRange, l.MinDelay, l.MaxDelay, l.MaxRange};
    };
    EXPECT_THAT(limits(7, 10), ElementsAre(7, 10, 2, 32, 35));
    EXPECT_THAT(limits(7, 35), ElementsAre(7, 35, 2, 7, 35));
    EXPECT_THAT(limits(40, 10), ElementsAre(32, 10, 2, 32, 10));
    EXPECT_THAT(limits(0, 10), ElementsAre(2, 10, 2, 32, 40));
    EXPECT_THAT(limits(7, 90), ElementsAre(2, 40, 2, 2, 40));
}

TEST(LimitWindow, AValueAtItsRoundedLimitDoesNotPushTheOther) {
    for (const DisplayWindow wide : {DisplayWindow{0.15F, 50, 5920}, {0.15F, 1.969F, 233.1F}})
        for (float delay = 0.15F; delay < 15; delay += 0.07F) {
            const float range = LimitWindow(wide, {delay, 0.1F, wide.Velocity}).MaxRange;
            const DisplayWindow view{delay, range, wide.Velocity};
            ASSERT_EQ(Held(view, LimitWindow(wide, view)), std::pair(delay, range));
        }
}
