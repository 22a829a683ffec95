#include "setup/curve_dialog.h"
#include "setup/dialog_fixture.h"
#include "setup/gain_dialog.h"
#include "setup/instrument_dialog.h"
#include "setup/param_popup.h"
#include "setup/preference_dialogs.h"
#include "support/wait_until.h"
#include "ui/notice_box.h"

#include <QRadioButton>
#include <QSignalSpy>
#include <QTest>

#include <gmock/gmock.h>

using Popups = ChannelDialogs;

TEST_F(Popups, KeysSelectChangeTheStepSizeAndStep) {
    using enum InstrumentKey;
    CParamPopup popup(&screen, channel, CParamPopup::Kind::InterfaceEcho);
    std::vector<InstrumentKey> passedOn;
    QObject::connect(&popup, &CParamPopup::KeyForOwner,
                     [&](InstrumentKey key) { passedOn.push_back(key); });
    popup.Create();
    EXPECT_EQ(popup.geometry().bottomRight(), screen.rect().bottomRight());

    const CPulrecParam& threshold = channel.At(Param::IEThreshold);
    const float before = threshold.GetValue();
    const int step = threshold.StepIndex();
    PressKeys(screen, {F4, Right});
    EXPECT_EQ(threshold.StepIndex(), step) << "the first press only selects";
    EXPECT_EQ(threshold.GetValue(), before + threshold.Steps()[size_t(step)]);
    PressKeys(screen, {F5, Left, F4, Up});
    EXPECT_EQ(threshold.GetValue(), before) << "there is no fifth control";
    EXPECT_NE(threshold.StepIndex(), step);
    EXPECT_THAT(passedOn, testing::ElementsAre(Up));
    PressKeys(screen, {Escape});
    EXPECT_FALSE(popup.isVisible());
    EXPECT_FALSE(KeyTargetOf(&screen));
}

TEST_F(Popups, ATouchOfTheScreenClosesItButNotOneOfItselfOrOfAKeypad) {
    CParamPopup popup(&screen, channel, CParamPopup::Kind::Averaging);
    const QSignalSpy finished(&popup, &QDialog::finished);
    popup.Create();
    QDialog keypad(&popup);
    QTest::mouseClick(popup.Client(), Qt::LeftButton, {}, {2, 2});
    QTest::mouseClick(&keypad, Qt::LeftButton, {}, {2, 2});
    EXPECT_EQ(finished.size(), 0);
    QTest::mouseClick(&screen, Qt::LeftButton, {}, {2, 2});
    QTest::mouseClick(&screen, Qt::LeftButton, {}, {2, 2});
    EXPECT_EQ(finished.size(), 1);
}

TEST_F(Popups, OffEndsWhatTheArrowsBegan) {
    using Kind = CParamPopup::Kind;
    Set({{Param::aSwitch, 1}, {Param::bSwitch, 1}});
    const std::pair<Kind, std::function<bool()>> cases[] = {
        {Kind::GainA, [&] { return channel.AGainOn; }},
        {Kind::GainB, [&] { return channel.BGainOn; }},
        {Kind::Averaging, [&] { return Value(Param::Averaging) > 0; }},
    };
    for (const auto& [kind, isOn] : cases) {
        CParamPopup popup(&screen, channel, kind);
        popup.Create();
        PressKeys(screen, {InstrumentKey::Right, InstrumentKey::Right});
        EXPECT_TRUE(isOn()) << int(kind);
        ClickControl(popup, CParamPopup::OffButton);
        EXPECT_FALSE(isOn()) << int(kind);
        EXPECT_TRUE(popup.isVisible());
    }
}

TEST_F(Popups, GateGainOnlyShowsWhileDacPointsAreRecorded) {
    const KeyTargetScope screenKeys(&screen, this);
    channel.ChangeParamValue(Param::aSwitch, 1);
    channel.StepParamUp(Param::DACMode);
    CParamPopup popup(&screen, channel, CParamPopup::Kind::DacPoints);
    popup.Create();
    popup.Refresh();
    QTest::mouseClick(&screen, Qt::LeftButton, {}, {2, 2});
    EXPECT_TRUE(popup.isVisible());
    EXPECT_FALSE(popup.isEnabled());
    EXPECT_EQ(KeyTargetOf(&screen), TargetRef(this));
}

TEST_F(Popups, GainDialogTellsItsOwnerAndItsButtonTakesTheGainBack) {
    CGCDlg dialog(this, CGCDlg::Mode::Gain, channel, &screen);
    dialog.Create();
    told.clear();
    PressKeys(screen, {InstrumentKey::Right});
    EXPECT_THAT(told, testing::Contains(Param::Gain));
    ASSERT_GT(Value(Param::Gain), 30);
    ClickControl(dialog, CGCDlg::SecondButton);
    EXPECT_EQ(dialog.result(), IDCANCEL);
    EXPECT_EQ(Value(Param::Gain), 30);
}

TEST_F(Popups, EscDropsASingleValueAtOnce) {
    const auto level = [] { return float(CAppPreferences().PeakCorrectionPercent); };
    const std::pair<std::function<CBaseDialog*()>, std::function<float()>> cases[] = {
        {[&] { return new CGCDlg(this, CGCDlg::Mode::Gain, channel, &screen); },
         [&] { return Value(Param::Gain); }},
        {[&] { return new CDLG_PeakSettings(&screen); }, level},
    };
    for (const auto& [open, value] : cases) {
        const float before = value();
        const std::unique_ptr<CBaseDialog> dialog(open());
        dialog->Create();
        PressKeys(screen, {InstrumentKey::Right, InstrumentKey::Escape});
        EXPECT_FALSE(dialog->isVisible()) << dialog->metaObject()->className();
        EXPECT_EQ(value(), before) << dialog->metaObject()->className();
    }
}

TEST_F(Popups, EscAsksBeforeItDropsSeveralValues) {
    Set({{Param::Angle, 45}});
    channel.SetUseDiameter(true);
    const float before = Value(Param::Diameter);
    for (const int answer : {IDCANCEL, IDNO, IDYES}) {
        CCurveDlg dialog(&screen, channel);
        dialog.Create();
        PressKeys(screen, {InstrumentKey::Right, InstrumentKey::Escape});
        DialogScript script;
        bool asked = false;
        script.In<CNoticeBox>([&](CNoticeBox& box) {
            asked = true;
            ClickControl(box, answer);
        });
        EXPECT_TRUE(WaitUntil([&] { return asked; }));
        EXPECT_EQ(dialog.isVisible(), answer == IDCANCEL);
        if (answer == IDCANCEL)
            dialog.done(IDCANCEL);
        EXPECT_EQ(Value(Param::Diameter) != before, answer == IDYES);
    }
}

TEST_F(Popups, ATubeHasAWallAndCancelBringsTheTestPieceBack) {
    using enum InstrumentKey;
    Set({{Param::Angle, 45}, {Param::Diameter, 200}, {Param::Thickness, 90}});
    const auto piece = [&] {
        return std::vector{Value(Param::UseDiameter),
                           Value(Param::UseThickness),
                           Value(Param::Diameter),
                           Value(Param::Thickness),
                           channel.At(Param::Thickness).Max(),
                           float(channel.At(Param::Thickness).IsEnabled()),
                           float(channel.At(Param::Diameter).IsEnabled()),
                           channel.GetDepth(300)};
    };
    for (const int form : {CCurveDlg::Endless, CCurveDlg::Walled, CCurveDlg::Curved}) {
        CCurveDlg first(&screen, channel);
        ClickControl(first, form);
        ClickControl(first, CCurveDlg::Apply);
        const auto before = piece();

        CCurveDlg dialog(&screen, channel);
        dialog.Create();
        PressKeys(screen, {F1});
        EXPECT_TRUE(dialog.Control<QRadioButton>(CCurveDlg::Walled).isChecked());
        channel.ChangeParamValue(Param::Diameter, 150);
        EXPECT_EQ(Value(Param::Thickness), 75);
        ClickControl(dialog, CCurveDlg::Endless);
        EXPECT_TRUE(dialog.Control<QRadioButton>(CCurveDlg::Flat).isChecked());
        ClickControl(dialog, IDCANCEL);
        EXPECT_EQ(piece(), before) << form;
    }
}

TEST_F(Popups, APlateThatWasTakenForATubeIsAsThickAsBefore) {
    Set({{Param::Angle, 60}, {Param::Diameter, 100}, {Param::Thickness, 10}});
    for (const int form : {CCurveDlg::Endless, CCurveDlg::Walled}) {
        const auto choose = [&](std::initializer_list<int> choices) {
            CCurveDlg dialog(&screen, channel);
            for (const int choice : choices)
                ClickControl(dialog, choice);
            ClickControl(dialog, CCurveDlg::Apply);
            return channel.GetDepth(23.8F); // 11.9 mm deep, or 8.1 after a wall of 10 mm
        };
        EXPECT_NEAR(choose({form}), form == CCurveDlg::Endless ? 11.9 : 8.1, 0.01);
        const float depth = channel.GetDepth(23.8F);
        EXPECT_EQ(choose({CCurveDlg::Curved, CCurveDlg::Flat}), depth);
        choose({CCurveDlg::Curved});
        EXPECT_EQ(choose({CCurveDlg::Flat}), depth);
    }
}

TEST_F(Popups, InstrumentTableHasTheRowsThatTheSettingsNeed) {
    CCTL_Instrument table;
    Set({{Param::Display, 1}, {Param::DACMode, 1}, {Param::Curve2, -3}, {Param::aStart, 20}});
    table.Init(channel);
    ASSERT_EQ(table.Sections().size(), 8u);
    EXPECT_EQ(table.Sections()[0].Rows[3], "Range = 50 mm");
    EXPECT_TRUE(table.Sections()[2].Rows[3].endsWith(" = 20.0 mm"));
    EXPECT_EQ(table.Sections()[6].Title, "DAC/DGS:");
    EXPECT_EQ(table.Sections()[6].Rows[4], "Curve 2 = -3 dB");
    EXPECT_EQ(table.Sections()[3].Rows.size(), 3);
    const int height = table.sizeHint().height();

    Set({{Param::Display, 4}});
    channel.InstrumentName = QStringLiteral("An instrument with a name of many words in it");
    table.Init(channel);
    EXPECT_EQ(table.Sections()[3].Rows.size(), 4);
    EXPECT_GT(table.sizeHint().height(), height);
}

TEST_F(Popups, PreferencesChangeOnlyWhenTheyAreSaved) {
    using enum InstrumentKey;
    const auto use = [&](CBaseDialog&& dialog, std::initializer_list<InstrumentKey> keys) {
        dialog.Create();
        PressKeys(screen, keys);
        EXPECT_FALSE(dialog.isVisible());
        return CAppPreferences(); // as the next start finds them
    };
    preferences.GainStepIndex = 4;
    EXPECT_EQ(use(CDLG_GainStep(&screen), {Down, Up, F12}).GetGainStep(), 3);
    EXPECT_EQ(use(CIncrementDlg(&screen), {Left, Right, Right, Enter}).Increment, 2u);
    EXPECT_EQ(use(CDLG_PeakSettings(&screen), {Left, Right, Enter}).PeakCorrectionPercent, 60);
    EXPECT_EQ(use(CDLG_TOFSettings(&screen), {F2}).ExtraTOFAccuracy, 1);
    EXPECT_EQ(use(CDLG_FFTLog_Settings(&screen), {Down, Enter}).FFTLogDB, -100);
    EXPECT_EQ(use(CDLG_FFTLog_Settings(&screen), {Up, Up, Escape}).FFTLogDB, -100);
    EXPECT_EQ(use(CDLG_FFTLog_Settings(&screen), {Up, Enter}).FFTLogDB, -40);
    EXPECT_EQ(use(CDLG_StripsOrentationSettings(&screen), {Up, F12}).StripsOrientation, 1);
    EXPECT_EQ(use(CDLG_StripsOrentationSettings(&screen), {Enter}).StripsOrientation, 1);
    use(CDLG_StripsOrentationSettings(&screen), {Down, Escape});
    EXPECT_EQ(preferences.StripsOrientation, 1);
    use(CDLG_GainStep(&screen), {Up, Escape});
    use(CDLG_PeakSettings(&screen), {Right, Left, Escape});
    EXPECT_EQ(preferences.GainStepIndex, 3u);
    EXPECT_EQ(preferences.PeakCorrectionPercent, 60);
}
