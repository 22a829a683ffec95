#include "ascan/ascan_logic_dialog.h"
#include "ascan/float_ascan.h"
#include "ascan/without_screen/ascan_meas.h"
#include "ascan/without_screen/roi_dialog.h"
#include "foundation/current.h"
#include "model/preferences.h"
#include "platform/settings_store.h"
#include "support/synthetic_ascan.h"

#include <QRadioButton>
#include <QTest>
#include <QTimer>

#include <gtest/gtest.h>

TEST(AScanLogicDialog, AppliesEachChoiceAndTakesItBackOnCancel) {
    KeyRouter router(qApp);
    SettingsStore store;
    const Provide<SettingsStore> provideStore(store);
    CAppPreferences preferences;
    const Provide<CAppPreferences> provide(preferences);
    preferences.AScanLogic = 3;
    CDLG_AScanLogic dialog;
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    EXPECT_TRUE(dialog.Control<QRadioButton>(1112).isChecked());

    QTest::mouseClick(dialog.FindControl(1111), Qt::LeftButton, {}, {9, 15});
    EXPECT_EQ(preferences.AScanLogic, 2);
    QTest::keyClick(&dialog, Qt::Key_F2);
    EXPECT_EQ(preferences.AScanLogic, 0);
    EXPECT_TRUE(dialog.Control<QRadioButton>(1110).isChecked());
    QTest::keyClick(&dialog, Qt::Key_Escape);
    EXPECT_EQ(preferences.AScanLogic, 3);
    EXPECT_FALSE(dialog.isVisible());

    dialog.show();
    QTest::mouseClick(dialog.FindControl(1109), Qt::LeftButton, {}, {9, 15});
    QTest::mouseClick(dialog.FindControl(IDOK), Qt::LeftButton);
    EXPECT_EQ(preferences.AScanLogic, 1);
    EXPECT_EQ(dialog.result(), IDOK);
}

TEST(FloatAScan, OpensOverTheTopRightQuarter) {
    QWidget parent;
    parent.setGeometry(0, 0, 1024, 768);
    const DLG_FloatAScan window(&parent);
    EXPECT_TRUE(window.isVisible());
    EXPECT_EQ(QRect(window.pos(), window.size()), QRect(768, 0, 256, 192));
    EXPECT_EQ(window.AScan.size(), window.ClientRect().size());
}

namespace {

/// The region picker as the operator has it in front of him.
struct RegionPicker {
    RegionPicker(DisplayMode display, float level) {
        channel.SetParamValue(Param::Gain, 40);
        channel.SetChoice(display);
        channel.At(Param::aThreshold).ForceValue(level);
        ShowEchoes(channel, {{0.4, 0.8}}, 40);
        dialog = std::make_unique<CROIDlg>(channel, channel.CurrentAScan());
        dialog->show();
    }
    enum Button { Earlier, Later, Higher, Lower, Narrower, Wider, Accept, Cancel };
    void Press(Button button, int times = 1) const {
        const auto buttons = dialog->findChild<GatePanel*>()->findChildren<CSmallButton*>();
        for (int i = 0; i < times; ++i)
            QTest::mouseClick(buttons.at(button), Qt::LeftButton);
        QCoreApplication::processEvents();
    }
    CPulrec channel;
    std::unique_ptr<CROIDlg> dialog;
};

} // namespace

TEST(RegionPicker, GivesTheRegionThatTheButtonsMade) {
    const RegionPicker picker(DisplayMode::FullWave, 40);
    picker.Press(RegionPicker::Wider); // it has the whole width already
    picker.Press(RegionPicker::Narrower, 20);
    picker.Press(RegionPicker::Later, 10);
    picker.Press(RegionPicker::Higher, 3);
    picker.Press(RegionPicker::Accept);
    EXPECT_EQ(picker.dialog->result(), IDOK);
    EXPECT_FALSE(picker.dialog->isVisible());
    const auto& [start, width, level] = picker.dialog->Region;
    EXPECT_EQ(start, 50);
    EXPECT_EQ(width, 100);
    EXPECT_EQ(level, 55);
}

TEST(RegionPicker, KeepsTheRegionInsideItsLimits) {
    const RegionPicker picker(DisplayMode::RF, 10);
    picker.Press(RegionPicker::Narrower, 50);
    picker.Press(RegionPicker::Later, 50);
    picker.Press(RegionPicker::Lower, 2); // from 10 over the zero line
    picker.Press(RegionPicker::Accept);
    const auto& [start, width, level] = picker.dialog->Region;
    EXPECT_EQ(width, 20);
    EXPECT_EQ(start, 179); // 0.9 of the last column
    EXPECT_EQ(level, -5);
}

TEST(RegionPicker, ShowsTheSamplesWithTheGainOfTheChannel) {
    CPulrec channel;
    channel.SetParamValue(Param::Gain, 40);
    ShowEchoes(channel, {{0.4, 0.4}}, 40);
    CAScan recorded = channel.CurrentAScan();
    CAScanProcParams params = recorded.GetProcParams();
    params.Fixed |= PP_FIX_GAIN;
    params.Gain = 46;
    recorded.SetProcParams(params);
    const CROIDlg dialog(channel, recorded);
    const AScanDrawing& drawing = dialog.findChild<CAScanPainter*>()->View().Drawing;
    EXPECT_NEAR(std::ranges::max(drawing.Trace), 0.4 * 511, 3);
}

TEST(RegionPicker, CancelPicksNothing) {
    const RegionPicker picker(DisplayMode::FullWave, 40);
    picker.Press(RegionPicker::Cancel);
    EXPECT_FALSE(picker.dialog->isVisible());
    EXPECT_EQ(picker.dialog->result(), IDCANCEL);
}

TEST(MeasurementBox, ShowsOnlyWhatItsLayoutHasPlaceFor) {
    CAScanMeas box;
    box.resize(160, 40);
    box.Background = Qt::black;
    box.TextColor = Qt::white;
    const auto picture = [&box](const QString& a, const QString& vc) {
        box.BuildLayout();
        const QString t = QStringLiteral(" 12.5"), h = QStringLiteral(" 8.0");
        box.ShowValues(t, a, h, vc);
        return box.grab().toImage();
    };
    const QString none, value = QStringLiteral(" 7.7");
    EXPECT_NE(picture(value, none), picture(none, none));
    EXPECT_EQ(picture(none, value), picture(none, none));
    box.SingleRow = true;
    EXPECT_EQ(picture(value, none), picture(none, none));
    box.ShowVC = true;
    EXPECT_NE(picture(none, value), picture(none, none));
}
