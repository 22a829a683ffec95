#include "app/app_test_support.h"
#include "model/multi_ascan.h"
#include "support/set_params.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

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
    for (int visit = 0; visit < 2; ++visit) {
        LoadViews(views, inInches);
        const CPulrec& anew = *views.GetChannelSettings(1);
        EXPECT_EQ(anew.GetDisplayWindow(), inInches.GetDisplayWindow());
        EXPECT_EQ(anew.GetParamFloat(Param::Gain), inInches.GetParamFloat(Param::Gain));
        SaveView(*views.GetChannel(1), inInches);
    }
}

TEST(StoredViews, KeepWhatWasSetWhileTheWideChannelHasTheSameOrNoRoomForIt) {
    AppHouse house;
    CPulrec wide;
    Set(wide, {{Param::USVelocity, 2000}, {Param::Range, 40}, {Param::DisplayDelay, 2}});
    ChannelsSettingsManager views;
    views.Allocate(1, ChannelKind::Offline);
    CChannelSettingsEntry& view = *views.GetChannel(1);
    const auto visit = [&](float gain, float range) {
        Set(wide, {{Param::Gain, gain}, {Param::Range, range}});
        LoadView(view, wide);
        const auto seen =
            std::pair(view.Settings->GetParamFloat(Param::Gain), view.Settings->GetDisplayWindow());
        SaveView(view, wide);
        return seen;
    };
    const DisplayWindow window{12, 10, 2000}, small{2, 8, 2000};
    StartView(view, wide);
    Set(*view.Settings, {{Param::Range, window.Range}, {Param::Gain, 36}});
    KeepWindowInside(*view.Settings, wide);
    Set(*view.Settings, {{Param::DisplayDelay, window.Delay}});
    view.WantStrip(2, false); // its gate is off
    SaveView(view, wide);
    EXPECT_EQ(visit(36, small.Range), std::pair(36.0F, small));
    EXPECT_EQ(std::pair(view.StripType, view.WantedStrip()), std::pair(1, 2));
    EXPECT_EQ(visit(24, 40), std::pair(36.0F, window));
}

TEST(StoredViews, AreAsTheyWereSetLastWhenTheWideWindowHasRoomAgain) {
    AppHouse house;
    using enum Param;
    const struct {
        std::vector<Setting> WhileItIsShort; ///< 8 of 40 mm, each of them a microsecond long
        DisplayWindow Then;
    } cases[] = {
        {{}, {12, 10, 2000}},
        {{{Gain, 36}}, {12, 10, 2000}},
        {{{Range, 5}}, {2, 5, 2000}},
        {{{Range, 5}, {DisplayDelay, 4}}, {4, 5, 2000}},
        {{{Range, 5}, {Range, 8}}, {2, 40, 2000}}, // all that there is, as the wide channel
        {{{Range, 8}}, {2, 40, 2000}},
    };
    for (const auto& each : cases) {
        CPulrec wide;
        Set(wide, {{USVelocity, 2000}, {Range, 40}, {DisplayDelay, 2}});
        ChannelsSettingsManager views;
        views.Allocate(1, ChannelKind::Offline);
        CChannelSettingsEntry& view = *views.GetChannel(1);
        const auto type = [&](const std::vector<Setting>& settings) {
            for (const auto& [param, value] : settings) {
                view.Settings->ChangeParamValue(param, value);
                KeepWindowInside(*view.Settings, wide);
            }
            SaveView(view, wide);
        };
        ForgetView(1);
        StartView(view, wide);
        type({{Range, 10}, {DisplayDelay, 12}});
        Set(wide, {{Range, 8}});
        LoadView(view, wide);
        EXPECT_EQ(view.Settings->GetDisplayWindow(), wide.GetDisplayWindow());
        type(each.WhileItIsShort);
        Set(wide, {{Range, 40}});
        LoadView(view, wide);
        EXPECT_EQ(view.Settings->GetDisplayWindow(), each.Then) << &each - cases;
    }
}

TEST(StoredViews, FollowTheirChannelsReadoutAlsoWhereItWaitedForGateA) {
    AppHouse house;
    CPulrec wide;
    for (const auto& [param, value] :
         {std::pair(Param::aSwitch, 1), {Param::MeasValue, 2}, {Param::aSwitch, 0}})
        wide.ChangeParamValue(param, float(value));
    ChannelsSettingsManager views;
    views.Allocate(1, ChannelKind::Offline);
    CChannelSettingsEntry& view = *views.GetChannel(1);
    StartView(view, wide);
    view.Settings->ChangeParamValue(Param::aSwitch, 1); // only here
    SaveView(view, wide);
    wide.ChangeParamValue(Param::aSwitch, 1);
    wide.ChangeParamValue(Param::MeasValue, 6);
    LoadView(view, wide);
    EXPECT_EQ(view.Settings->GetParamInt(Param::MeasValue), 6);
}
