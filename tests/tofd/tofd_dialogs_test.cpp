#include "model/channel/channel_list.h"
#include "setup/tofd_base_dialog.h"
#include "tofd/screen_support.h"
#include "ui/param_control.h"
#include "views/tofd/screen/display_dialog.h"
#include "views/tofd/screen/probe_dialog.h"
#include "views/tofd/screen/zoom_dialog.h"

class TofdDialogs : public TofdScreenFixture {};

TEST_F(TofdDialogs, DisplayChoicesAreStoredByOkAloneAndOnlyUnderAKey) {
    const auto run = [](const CTFDDisplay::Options& options, std::initializer_list<int> clicks) {
        CTFDDisplay dialog(options);
        for (const int id : clicks)
            dialog.Control<QAbstractButton>(id).click();
        return dialog.Choice();
    };
    using enum CTFDDisplay::ControlIds;
    const QString key = CTFDDisplay::TofdKey();
    const TofdDisplay chosen = {
        .Logic = TofdLogic::Positive, .Contrast = TofdContrast::Sharp, .Rectified = true};
    EXPECT_EQ(run({true, key}, {Positive, Sharp, Rectified, IDCANCEL}), chosen);
    EXPECT_EQ(run({.Preset = chosen}, {IDOK}), chosen);
    EXPECT_TRUE(store.SubKeys("SOFTWARE").empty());

    run({true, key}, {Positive, Sharp, Rectified, IDOK});
    EXPECT_EQ(run({false, key}, {IDOK}), chosen);
    const QString stored = "SOFTWARE\\" + key + "\\TOFDDisplay";
    EXPECT_EQ(store.Get(stored, "TOFDRectified"), SettingsStore::Value(1u));
    store.Set(stored, "TOFDHardness", 5u);
    store.Set(stored, "TOFDLogic", 2u);
    const CTFDDisplay dialog({false, key});
    for (const int id : {Negative, Natural})
        EXPECT_TRUE(dialog.Control<QAbstractButton>(id).isChecked());
}

TEST_F(TofdDialogs, ProbeSettingsAreSteppedWithTheKeysAndOthersStayExact) {
    using enum InstrumentKey;
    CTOFDSettings dialog({.Velocity = 233.07F, .ProbeDelay = 4.003F, .Separation = 3}, true);
    dialog.show();
    PressKeys(dialog, {F2, Right, F2, Right});
    EXPECT_FLOAT_EQ(dialog.Values().Separation, 6);
    EXPECT_EQ(dialog.Values().Velocity, 233.07F);
    EXPECT_EQ(dialog.Values().ProbeDelay, 4.003F);
}

TEST_F(TofdDialogs, ProbeSettingsShowWhatCounts) {
    const auto shown = [](float separation, bool inches, float delay = 0) {
        const CTOFDSettings dialog({.Velocity = 500, .ProbeDelay = delay, .Separation = separation},
                                   inches);
        const auto value = [&](CTOFDSettings::Row row) {
            return dialog.Control<CParamControl>(CTOFDSettings::FirstRowId + row)
                .GetParam()
                ->FormatValue();
        };
        return value(CTOFDSettings::Base) + " | " + value(CTOFDSettings::ProbeDelay);
    };
    EXPECT_EQ(shown(3.15F, true), "3.15 | 0");
    EXPECT_EQ(shown(62.5F, false), "62.5 | 0");
    EXPECT_EQ(shown(80, false, 4.25F), "80 | 4.25");
    // A strip whose base nobody has set, behind an interface gate.
    EXPECT_EQ(shown(0, false, -2.5F), "0 | -2.5");
}

TEST_F(TofdDialogs, TheBaseOfAChannelGoesInTheOperatorsIncrement) {
    ChannelsSettingsManager channels;
    const Provide<ChannelsSettingsManager> provide(channels);
    channels.Allocate(2, ChannelKind{});
    channels.GetChannel(2)->TofdBase = 64;
    CAppPreferences& preferences = GetAppPreferences();
    const struct {
        LengthUnit Unit;
        uint32_t Increment;
        int Channel;
        float Step, Max, Value;
    } cases[] = {{LengthUnit::Inches, 5, 2, 0.32F, 80, 64},
                 {LengthUnit::Millimetres, 3, 2, 2, 2000, 64},
                 {LengthUnit::Millimetres, 1, 3, 0.5F, 2000, 0},
                 {LengthUnit::Millimetres, 0, 0, 1, 2000, 0}};
    for (const auto& c : cases) {
        preferences.MeasUnit = c.Unit;
        preferences.Increment = c.Increment;
        CDLG_TOFDBaseParam dialog(c.Channel);
        dialog.show();
        const CPulrecParam& base = *dialog.findChild<CParamControl*>()->GetParam();
        EXPECT_THAT(base.Steps(),
                    testing::Pointwise(testing::FloatEq(), {c.Step, 10 * c.Step, 50 * c.Step}));
        EXPECT_FLOAT_EQ(base.Max(), c.Max);
        EXPECT_EQ(dialog.Value(), c.Value);
    }
}

TEST(TofdZoomWindow, MagnifiesSmallPartsMostAndStaysOnTheScreen) {
    const std::pair<QSize, QSize> cases[] = {{{15, 100}, {120, 800}},
                                             {{30, 100}, {180, 600}},
                                             {{60, 60}, {240, 240}},
                                             {{500, 100}, {1000, 200}},
                                             {{100, 450}, {200, 900}}};
    for (const auto& [part, magnified] : cases)
        EXPECT_EQ(CTofdZoomDlg::Magnified(part, {1000, 900}), magnified);
}
