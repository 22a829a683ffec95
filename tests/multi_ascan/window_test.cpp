#include "app/app_test_support.h"
#include "model/multi_ascan.h"
#include "support/set_params.h"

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

TEST(WindowCutter, GivesAPartOfTheWideAScanAndSilenceBeyondIt) {
    const std::vector<int16_t> first{1, 2, 3, 4}, second{5, 6, 7, 8};
    const std::vector<int32_t> times{11, 12, 13, 14}, secondTimes{15, 16, 17, 18};
    const TraceRecord wide{first, second, times, secondTimes};
    const auto all = [](auto values) { return std::vector(values.begin(), values.end()); };
    WindowCutter cutter;

    const TraceRecord inside = cutter.Cut(wide, {1, 3});
    EXPECT_EQ(inside.First.data(), &first[1]);
    EXPECT_THAT(all(inside.SecondTimes), ElementsAre(16, 17, 18));
    const TraceRecord late = cutter.Cut(wide, {2, 3});
    EXPECT_THAT(all(late.Second), ElementsAre(7, 8, 0));
    EXPECT_THAT(all(late.FirstTimes), ElementsAre(13, 14, 0));
    EXPECT_THAT(all(cutter.Cut(wide, {-2, 3}).First), ElementsAre(0, 0, 1));
    EXPECT_THAT(all(cutter.Cut(wide, {-4, 2}).First), ElementsAre(0, 0));
    EXPECT_THAT(all(cutter.Cut(wide, {4, 2}).First), ElementsAre(0, 0));
    EXPECT_FALSE(cutter.Cut({first, second}, {2, 3}).HasTimes());
    EXPECT_FALSE(cutter.Cut({}, {0, 3}).HasSamples());
}

TEST(LimitWindow, MovesAWindowInsideBeforeItShortensIt) {
    const DisplayWindow wide{2, 40, 2000};
    const auto limits = [&](float delay, float range) {
        const WindowLimits l = LimitWindow(wide, {delay, range, 2000});
        return std::vector{l.Delay, l.Range, l.MinDelay, l.MaxDelay, l.MaxRange};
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
            const WindowLimits after = LimitWindow(wide, {delay, range, wide.Velocity});
            ASSERT_EQ(std::pair(after.Delay, after.Range), std::pair(delay, range));
        }
}

TEST(StoredViews, ComeBackInsideTheWideWindowOrAsTheWideChannel) {
    AppHouse house;
    CPulrec wide;
    Set(wide, {{Param::USVelocity, 2000}, {Param::Range, 40}, {Param::DisplayDelay, 2}});
    ChannelsSettingsManager views;
    views.Allocate(1, ChannelKind::Offline);
    CChannelSettingsEntry& view = *views.GetChannel(1);
    StartView(view, wide);
    Set(*view.Settings, {{Param::Range, 10}, {Param::DisplayDelay, 30}, {Param::Gain, 44}});
    KeepWindowInside(*view.Settings, wide);
    Set(*view.Settings, {{Param::DisplayDelay, 30}});
    view.Settings->SetFreezeMode(FreezeMode::Frozen);
    view.StripType = 4;
    SaveView(view, wide);
    EXPECT_TRUE(CRegistry("KAVORN\\PELVISTA\\MultiAScan\\View 1\\CH1").Exists());

    Set(wide, {{Param::Range, 20}});
    SaveNumOfViews(5);
    LoadViews(views, wide);
    ASSERT_EQ(views.Count(), 2);
    const CPulrec& first = *views.GetChannelSettings(1);
    EXPECT_EQ(first.GetDisplayWindow(), (DisplayWindow{12, 10, 2000}));
    EXPECT_EQ(first.GetParamFloat(Param::Gain), 44);
    EXPECT_EQ(first.Freeze, FreezeMode::Live);
    EXPECT_EQ(views.GetChannel(1)->StripType, 4);
    EXPECT_EQ(views.GetChannelSettings(2)->GetDisplayWindow(), wide.GetDisplayWindow());
    EXPECT_EQ(views.GetChannel(2)->StripType, 1);

    house.preferences.MeasUnit = LengthUnit::Inches;
    const CPulrec inInches;
    LoadViews(views, inInches);
    EXPECT_EQ(views.GetChannelSettings(1)->GetDisplayWindow(), inInches.GetDisplayWindow());
}
