#include "cscan_setup/pages_test_support.h"
#include "foundation/language.h"
#include "link/devices/trigger_box.h"
#include "setup/cscan/airborne_velocity_page.h"
#include "setup/cscan/floor_map_page.h"
#include "setup/cscan/linear_encoder_page.h"
#include "setup/cscan/probe_monitor_page.h"
#include "setup/cscan/xy_settings_page.h"
#include "ui/num_pad.h"

namespace {

using Air = CDLG_AirborneVelocity;
using XY = CDLG_XYSettings;
using Floor = CDLG_FloorMapSettings;
using Monitor = CDLG_ProbeLocationMonitor;

class AirbornePages : public SetupPages {
protected:
    void OpenPage(int choice, ScreenCode channel, ScreenCode page) {
        SavePositionCalc({.USVelocity = 0.0343});
        OpenChannel(choice, channel);
        AwaitRecords();
        Click(PulserButton::Next);
        ASSERT_TRUE(Reaches(page));
        AwaitRecords();
    }
    void OpenXY() { OpenPage(CScanMenuResult::XY, ScreenCode::XYChannel, ScreenCode::XYSettings); }
    void Measure(int button, double distance) {
        Order(QString("probe 0 %1").arg(distance));
        // What is shown counts; it is the middle one of the last 500 ms, in air of 380 m/s.
        const double shown = 8.4 + (distance - 8.4) * 380 / 343;
        ASSERT_TRUE(WaitUntil([=] {
            return std::abs(double(ParamOf(Air::CurrentDistance).GetValue()) - shown) < 0.5;
        }));
        Click(button);
    }
};
INSTANTIATE_TEST_SUITE_P(Generations, AirbornePages, testing::Values(1, 2));

TEST_P(AirbornePages, TwoReadingsFindTheVelocity) {
    Order("habit outliers 10");
    Order("habit unheard 7");
    Order("habit deaf 4");
    ASSERT_TRUE(Step(ScreenCode::Encoders, PageResult::Next, ScreenCode::AirborneVelocity));
    Measure(Air::ShortDistance, 60);
    Measure(Air::LongDistance, 70);
    EXPECT_EQ(m_boxes.Texts, QStringList{LangText(Text::CalibrationFailed)});
    EXPECT_EQ(LoadPositionCalc().USVelocity, 0.038);

    PressKeys(Screen(), {InstrumentKey::F3});
    Measure(Air::ShortDistance, 60);
    Measure(Air::LongDistance, 120);
    EXPECT_NEAR(LoadPositionCalc().MetresPerSecond(), 343, 1);
    EXPECT_EQ(ParamOf(Air::ZeroOffset).GetValueText(), "8.4 mm");
}

// A task bar gives the keys to the window that it lists.
TEST_P(AirbornePages, LieInTheMiddleOfTheOnlyWindow) {
    ASSERT_NO_FATAL_FAILURE(OpenXY());
    EXPECT_EQ(std::ranges::count_if(qApp->topLevelWidgets(), &QWidget::isVisible), 1);
    EXPECT_EQ(Screen().size(), Screen().screen()->availableSize());
    const QRect page = Screen().Client()->geometry();
    EXPECT_LT(page.width(), Screen().width() - 20);
    EXPECT_NEAR(page.left(), Screen().width() - page.right(), 2);
}

TEST_P(AirbornePages, FollowChannelsThatHearTheInstrumentAfterAnyOther) {
    Order("habit ends 1");
    for (const auto& [choice, code] :
         {std::pair{int(CScanMenuResult::XY), ScreenCode::XYChannel},
          {int(CScanMenuResult::FloorMap), ScreenCode::FloorMapChannel},
          {int(CScanMenuResult::MotorXY), ScreenCode::MotorXYChannel}}) {
        ASSERT_TRUE(Step(ScreenCode::OperateMenu, OperateResult::Channel, ScreenCode::Channel));
        ASSERT_TRUE(Step(ScreenCode::Channel, StageResult::Next, ScreenCode::OperateMenu));
        ASSERT_TRUE(Step(ScreenCode::OperateMenu, OperateResult::CScans, ScreenCode::CScanMenu));
        ASSERT_TRUE(Step(ScreenCode::CScanMenu, choice, code));
        AwaitRecords();
    }
}

TEST_P(AirbornePages, NextNeedsNoLuckWithTheMicrophones) {
    Order("habit unheard 2");
    for (int i = 0; i < 6; ++i) {
        OpenXY();
        ASSERT_TRUE(Step(ScreenCode::XYSettings, PageResult::Back, ScreenCode::XYChannel));
    }
}

TEST_P(AirbornePages, AVelocityIsTypedInInches) {
    UseInches();
    ASSERT_TRUE(Step(ScreenCode::Encoders, PageResult::Next, ScreenCode::AirborneVelocity));
    CPulrecParam& velocity = ParamOf(Air::Velocity);
    velocity.SetValue(velocity.RoundTyped(13.5F));
    EXPECT_EQ(velocity.GetValueText(), "13.5 in/ms");
    EXPECT_NEAR(LoadPositionCalc().MetresPerSecond(), 342.9, 0.01);
    EXPECT_NEAR(LoadPositionCalc().ZeroOffset(), 50.8 - 42.4 * 342.9 / 380, 0.01);
}

TEST_P(AirbornePages, BaseAndIndexAreThoseThatWereTyped) {
    UseInches();
    OpenXY();
    // 250 and 2 mm, between two of their steps.
    for (const auto& [id, typed] : {std::pair(XY::BaseWidth, 9.84F), {XY::ScanIdx, 0.08F}}) {
        CPulrecParam& param = ParamOf(id);
        param.SetValue(param.RoundTyped(typed));
        EXPECT_EQ(param.GetValueText(), QString("%1 in").arg(typed));
    }
}

TEST_P(AirbornePages, AMapOverDacWaitsForTheNextCurve) {
    CXYScanSettings chosen = CXYScanSettings::LoadFromRegistry(LengthUnit::Millimetres);
    chosen.NormalizeToDAC = true;
    chosen.SaveToRegistry();
    OpenXY();
    EXPECT_FALSE(
        qobject_cast<QAbstractButton*>(Screen().FindControl(XY::NormalizeToDAC))->isChecked());
    Click(XY::Next);
    ASSERT_TRUE(Reaches(ScreenCode::XYProbeLocation));
    EXPECT_TRUE(CXYScanSettings::LoadFromRegistry(LengthUnit::Millimetres).NormalizeToDAC);
}

TEST_P(AirbornePages, AGeometryThatCannotBeIsRefused) {
    OpenXY();
    Click(XY::Curved);
    EXPECT_EQ(ParamOf(XY::ScanLength).GetValueText(), "54.2 mm");
    EXPECT_EQ(TextOf(XY::LinesApart), "Lines at most 0.54 mm apart"); // 54.2 of 100 mm
    ParamOf(XY::CurvatureDiameter).SetValue(140);
    ParamOf(XY::BaseWidth).SetValue(480);
    Click(XY::Next);
    EXPECT_EQ(m_boxes.Texts, QStringList{LangText(Text::BaseTooWide)});

    Click(XY::Curved);
    EXPECT_EQ(ParamOf(XY::ScanLength).GetValueText(), "480 mm");
    Click(XY::Distance);
    PressKeys(Screen(),
              {InstrumentKey::Down, InstrumentKey::F2, InstrumentKey::Right, InstrumentKey::Enter});
    ASSERT_TRUE(Reaches(ScreenCode::XYProbeLocation));
    const auto saved = CXYScanSettings::LoadFromRegistry(LengthUnit::Millimetres);
    EXPECT_EQ(std::tuple(saved.RegionWidth, saved.BaseWidth, saved.USVelocity),
              std::tuple(62.0, 480.0F, 343.0));
    EXPECT_FALSE(LoadAmplitudeMapChoice(MapOf::XY));
}

TEST_P(AirbornePages, AirThatWasNeverCalibratedIsTold) {
    const auto warning = [] {
        const QWidget* label = Screen().FindControl(XY::AirWarning);
        return label && label->isVisible() ? TextOf(XY::AirWarning) : QString();
    };
    OpenXY();
    EXPECT_EQ(warning(), "");
    SavePositionCalc({}); // as the page of the calibration does when it is only looked at
    ASSERT_TRUE(Step(ScreenCode::XYProbeLocation, PageResult::Back, ScreenCode::XYSettings));
    EXPECT_TRUE(warning().contains("Settings > Encoders > XY Encoder")) << qPrintable(warning());
}

TEST_P(AirbornePages, TheTriggerBoxPressesNext) {
    CTriggerBoxPoller box;
    const Provide<CTriggerBoxPoller> provided(box);
    OpenXY();
    emit box.Triggered();
    EXPECT_TRUE(Reaches(ScreenCode::XYProbeLocation));
}

TEST_P(AirbornePages, APopupWaitsForTheKeypad) {
    OpenXY();
    auto& base = Screen().Control<CParamControl>(XY::BaseWidth);
    base.OnEditValue();
    Order("airborne off");
    EXPECT_TRUE(WaitUntil([] { return !IsEnabled(XY::Next); }));
    EXPECT_EQ(Popups(), QStringList());
    base.findChild<CDLG_NumPad*>()->reject();
    EXPECT_TRUE(PopsUp(Text::ProbeSignalLost));
}

TEST_P(AirbornePages, TheMonitorFollowsTheProbeFromItsZeroLine) {
    Order("probe 36 48");
    Order("habit deaf 4");
    OpenXY();
    Click(XY::Next);
    ASSERT_TRUE(Reaches(ScreenCode::XYProbeLocation));
    EXPECT_TRUE(Shows(Monitor::Readout, "48 mm"));
    PressKeys(Screen(), {InstrumentKey::Enter});
    EXPECT_EQ(TextOf(Monitor::Readout), "0 mm");
    Order("probe 70 148");
    EXPECT_TRUE(Shows(Monitor::Readout, "100 mm"));

    Order("airborne off");
    EXPECT_TRUE(PopsUp(Text::ProbeSignalLost));
    EXPECT_EQ(TextOf(Monitor::Readout), "---");
    PressKeys(Screen(), {InstrumentKey::Enter, InstrumentKey::Enter}); // the first is the popup's
    EXPECT_NEAR(CXYScanSettings::LoadFromRegistry(LengthUnit::Millimetres).ZeroLineOffset, -48,
                0.1);
    EXPECT_FALSE(IsEnabled(Monitor::Next));
    PressKeys(Screen(), {InstrumentKey::F8});
    QApplication::processEvents();
    EXPECT_TRUE(Reaches(ScreenCode::XYProbeLocation));
    Order("airborne on");
    EXPECT_TRUE(PopsUp(Text::ProbeSignalFound));
    Order("lose");
    EXPECT_TRUE(Shows(Monitor::Readout, "---"));
}

TEST_P(AirbornePages, TakeNoPlaceOfBeforeAStandstill) {
    const auto closesInAStandstill = [this](int button) {
        ASSERT_TRUE(WaitUntil([=] { return IsEnabled(button); }));
        Screen().FindControl(button)->setFocus();
        Order("still 60000");
        Order("probe 70 148");
        // After 3 s the signal counts as lost anyway.
        EXPECT_TRUE(WaitUntil([=] { return !IsEnabled(button); }, 2500));
        EXPECT_EQ(Screen().focusWidget(), &Screen()) << "else a key presses the button beside it";
    };
    ASSERT_TRUE(Step(ScreenCode::Encoders, PageResult::Next, ScreenCode::AirborneVelocity));
    Measure(Air::ShortDistance, 60);
    closesInAStandstill(Air::LongDistance);
    Order("still 0");

    Order("probe 36 48");
    OpenXY();
    Click(XY::Next);
    ASSERT_TRUE(Reaches(ScreenCode::XYProbeLocation));
    EXPECT_TRUE(Shows(Monitor::Readout, "48 mm"));
    closesInAStandstill(Monitor::SetZeroLine);
    EXPECT_EQ(TextOf(Monitor::Readout), "---");
    PressKeys(Screen(), {InstrumentKey::Enter});
    Order("still 0");
    Click(Monitor::SetZeroLine);
    EXPECT_NEAR(CXYScanSettings::LoadFromRegistry(LengthUnit::Millimetres).ZeroLineOffset, -148,
                0.5);
}

TEST_P(AirbornePages, InInchesTheZeroLineStaysInMillimetres) {
    UseInches();
    Order("specimen pipe 200");
    Order("base 101.6");
    Order("probe 36 50.8");
    OpenXY();
    Click(XY::Curved);
    ParamOf(XY::CurvatureDiameter).SetValue(200 / 25.4F);
    EXPECT_EQ(ParamOf(XY::ScanLength).GetValueText(), "2.17 in"); // of a base of 4 in
    Click(XY::Next);
    ASSERT_TRUE(Reaches(ScreenCode::XYProbeLocation));
    EXPECT_TRUE(Shows(Monitor::Readout, "2.00 in"));
    Click(Monitor::SetZeroLine);
    EXPECT_NEAR(CXYScanSettings::LoadFromRegistry(LengthUnit::Inches).ZeroLineOffset, -50.8, 0.1);
}

TEST_P(AirbornePages, TheFloorMapShowsTheProbesAngle) {
    Order("probe 50 150");
    OpenPage(CScanMenuResult::FloorMap, ScreenCode::FloorMapChannel, ScreenCode::FloorMapSettings);
    const auto isRed = [] {
        return Screen().FindControl(Floor::Angle)->palette().color(QPalette::Window) ==
               ThemeColor(ThemeFloorMapMark);
    };
    Click(Floor::Swiveling);
    Order("angle 17");
    EXPECT_TRUE(Shows(Floor::Angle, "17 °"));
    EXPECT_TRUE(isRed());
    ParamOf(Floor::MaxAngle).SetValue(20);
    ParamOf(Floor::MinAngle).SetValue(25);
    EXPECT_EQ(ParamOf(Floor::MinAngle).GetValue(), 15);
    Click(Floor::Behind);
    Order("angle -16 behind");
    EXPECT_TRUE(Shows(Floor::Angle, "-16 °"));
    EXPECT_FALSE(isRed());
    Order("habit deaf 1000"); // a hand covers a microphone
    EXPECT_TRUE(Shows(Floor::Angle, "---"));
    EXPECT_TRUE(IsEnabled(Floor::Next));
    Order("perfect");
    EXPECT_TRUE(Shows(Floor::Angle, "-16 °"));

    Order("airborne off");
    EXPECT_TRUE(PopsUp(Text::ProbeSignalLost));
    EXPECT_FALSE(IsEnabled(Floor::Next));
    EXPECT_EQ(TextOf(Floor::Angle), "---");
    PressKeys(Screen(), {InstrumentKey::Escape});
    AwaitRecords();
    EXPECT_EQ(Popups(), QStringList());

    Order("airborne on");
    Click(Floor::OnTheShell);
    Click(Floor::Next);
    ASSERT_TRUE(Reaches(ScreenCode::FloorMapProbeLocation));
    Click(Monitor::SetZeroLine);
    Order("probe 50 110"); // towards the shell
    EXPECT_TRUE(Shows(Monitor::Readout, "40 mm"));
}

TEST_P(AirbornePages, TheLinearPageTakesItsPointsInOrder) {
    using Linear = CDLG_CXYEncoderLinearSettings;
    UseInches();
    ASSERT_TRUE(
        Step(ScreenCode::CScanMenu, CScanMenuResult::LinearEncoder, ScreenCode::LinearEncoder));
    EXPECT_EQ(ParamOf(Linear::ShapeWidth).GetValueText(), "0.4 in");
    EXPECT_FALSE(IsEnabled(Linear::SetEndPoint) || ParamOf(Linear::ShapeWidth).IsEnabled());
    Click(Linear::SetStartPoint);
    Click(Linear::SetEndPoint);
    EXPECT_TRUE(ParamOf(Linear::ShapeWidth).IsEnabled());
    EXPECT_FALSE(IsEnabled(Linear::Next));
    PressKeys(Screen(), {InstrumentKey::Escape});
    EXPECT_TRUE(Reaches(ScreenCode::CScanMenu));
}

} // namespace
