#include "cscan_setup/pages_test_support.h"
#include "foundation/language.h"
#include "link/devices/trigger_box.h"
#include "setup/cscan/motor_settings_page.h"
#include "setup/cscan/motor_strategy_page.h"
#include "support/refused_value.h"

#include <QComboBox>
#include <QTest>

namespace {

using Area = CDLG_MotorXYSettings;
using Strategy = CDLG_MotorXyScanningStrategy;

class MotorPages : public SetupPages {
protected:
    void OpenMotorChannel() {
        OpenChannel(CScanMenuResult::MotorXY, ScreenCode::MotorXYChannel);
        ASSERT_TRUE(WaitUntil([&] { return m_motor.IsConnected(); }, 20'000));
        AwaitRecords();
    }
    /// Saves the channel with the motor's place, and goes there after the instrument did this.
    void GoBackAfter(const QString& order) {
        const QString file = m_folder.filePath("place.prmm");
        DialogScript script;
        script.In<CBaseDialog>([](auto& menu) { PressKeys(menu, {InstrumentKey::F1}); })
            .ChooseFile(file);
        Click(PulserButton::Save);
        ASSERT_TRUE(WaitUntil([&] { return QFile::exists(file); }));
        Order(order);
        script.ChooseFile(file);
        Click(PulserButton::Open);
        Click(PulserButton::GoToXY);
    }
    void BeginMoveOfTheChannelScreen() {
        m_boxes.stop();
        Order("probe 400 400");
        OpenMotorChannel();
        GoBackAfter("probe 0 0");
    }
    void OpenArea() {
        OpenMotorChannel();
        Click(PulserButton::Next);
        ASSERT_TRUE(Reaches(ScreenCode::MotorXYSettings));
    }
    void OpenStrategy() {
        OpenArea();
        Click(Area::Next);
        ASSERT_TRUE(Reaches(ScreenCode::MotorStrategy));
    }
    void Mark(int button, const QString& place) {
        Order("probe " + place);
        AwaitRecords();
        Click(button);
    }
    [[nodiscard]] bool MotorComesTo(const QString& place) {
        return WaitUntil([&] { return m_instrument.Simulator.Order("where").startsWith(place); },
                         20'000);
    }
    static QComboBox& List(int id) { return Screen().Control<QComboBox>(id); }
    static void Choose(int id, const QString& text) {
        ASSERT_TRUE(WaitUntil([&] { return List(id).findText(text) >= 0; }));
        List(id).setCurrentText(text);
        emit List(id).activated(List(id).currentIndex());
    }
    static CMotorXYScanSettings Saved() {
        return CMotorXYScanSettings::LoadFromRegistry(GetAppPreferences().MeasUnit);
    }
};
INSTANTIATE_TEST_SUITE_P(Generations, MotorPages, testing::Values(1, 2));

TEST_P(MotorPages, APlaceIsSavedAndVisitedAgain) {
    m_boxes.stop();
    Order("probe 20 30");
    OpenMotorChannel();
    EXPECT_FALSE(IsEnabled(int(PulserButton::GoToXY)));
    Click(PulserButton::MarkZ);
    EXPECT_TRUE(Shows(1556, "Z Position: 12.50 mm"));
    EXPECT_EQ(LoadMotorZPosition(), 12.5);

    const QString file = m_folder.filePath("place.prmm");
    DialogScript script;
    script.In<CBaseDialog>([](auto& menu) { PressKeys(menu, {InstrumentKey::F1}); })
        .ChooseFile(file);
    Click(PulserButton::Save);
    ASSERT_TRUE(WaitUntil([&] { return QFile::exists(file); })); // with an A-scan of its settings
    Order("probe 25 20");
    Order("height 3");
    Click(PulserButton::MarkZ);
    EXPECT_TRUE(Shows(1556, "Z Position: 3.00 mm"));
    script.ChooseFile(file);
    Click(PulserButton::Open);
    Click(PulserButton::GoToZ);
    Click(PulserButton::GoToXY);
    EXPECT_TRUE(MotorComesTo("20 30 12.5"));
    EXPECT_TRUE(Hears("3"));
    EXPECT_EQ(Heard(), QStringList({"7", "7", "17 12.5", "0 50 50 (20 30 0)", "1", "3"}));

    GetActivePulrec().MotorX = 600; // as a file may have it
    Click(PulserButton::GoToXY);
    EXPECT_TRUE(PopsUp(Text::OutsideMotorTravel));
    PressKeys(Screen(), {InstrumentKey::Enter});

    script.Press<CDLG_MessageBox>(1175); // keep the height
    Click(PulserButton::Close);
    ASSERT_TRUE(Reaches(ScreenCode::CScanMenu));
    EXPECT_EQ(LoadMotorZPosition(), 12.5);
    EXPECT_TRUE(WaitUntil([&] { return Received(Command::Command4134).size() == 1; }));
    OpenMotorChannel();
    Click(PulserButton::Close);
    EXPECT_TRUE(Reaches(ScreenCode::CScanMenu)) << "that height is kept already";
}

TEST_P(MotorPages, AHeightThatNobodyHasMarkedIsNotAskedAbout) {
    OpenMotorChannel();
    const DialogScript none;
    Click(PulserButton::Close);
    EXPECT_TRUE(Reaches(ScreenCode::CScanMenu));
}

TEST_P(MotorPages, AFileSavedWithoutAMotorLeadsNowhere) {
    m_boxes.stop();
    Order("probe 20 30");
    OpenMotorChannel();
    Order("motor off");
    AwaitRecords();
    GoBackAfter("motor on");
    EXPECT_TRUE(PopsUp(Text::OutsideMotorTravel));
}

TEST_P(MotorPages, TheMotorGoesToTheCornersAndRoundTheArea) {
    OpenArea();
    EXPECT_TRUE(Hears("18 01000000"));
    Mark(Area::MarkTopLeft, "100 200");
    EXPECT_EQ(TextOf(Area::SecondCorner), "(150.0 , 250.0)");
    EXPECT_EQ(ParamOf(Area::RegionWidth).Max(), 420);
    Order("probe 145 250");
    Click(Area::GotoPos2);
    EXPECT_FALSE(IsEnabled(Area::ShowArea));
    EXPECT_TRUE(Shows(Area::CurrentLocation, "150.0 , 250.0(mm)"));
    Click(Area::ShowArea);
    EXPECT_TRUE(Hears("0 50 50 (100 200 0) (150 200 0) (150 250 0) (100 250 0) (100 200 0)"));

    Click(Area::Back); // the client stays
    ASSERT_TRUE(Reaches(ScreenCode::MotorXYChannel));
    AwaitRecords();
    Click(PulserButton::Next);
    ASSERT_TRUE(Reaches(ScreenCode::MotorXYSettings));
    EXPECT_EQ(TextOf(Area::FirstCorner), "(100.0 , 200.0)");
}

TEST_P(MotorPages, TheAreaStaysWhereItWasMarked) {
    const auto comeBack = [] {
        Click(Area::Back);
        ASSERT_TRUE(Reaches(ScreenCode::MotorXYChannel));
        AwaitRecords();
        Click(PulserButton::Next);
        ASSERT_TRUE(Reaches(ScreenCode::MotorXYSettings));
    };
    OpenArea();
    Mark(Area::MarkTopLeft, "10 20");
    ParamOf(Area::RegionWidth).SetValue(100);
    ParamOf(Area::RegionLength).SetValue(60);
    comeBack();
    EXPECT_EQ(TextOf(Area::FirstCorner) + TextOf(Area::SecondCorner),
              "(10.0 , 20.0)(110.0 , 80.0)");
    EXPECT_EQ(ParamOf(Area::RegionWidth).GetValue(), 100);

    Click(Area::TwoPointsRectangle);
    Mark(Area::MarkTopLeft, "300 5");
    Mark(Area::MarkBottomRight, "0 90");
    comeBack();
    EXPECT_EQ(TextOf(Area::FirstCorner) + TextOf(Area::SecondCorner), "(300.0 , 5.0)(0.0 , 90.0)");
    EXPECT_EQ(Popups().size(), 0);

    Click(Area::Back);
    ASSERT_TRUE(Reaches(ScreenCode::MotorXYChannel));
    SetupKey("Motor XY Settings").WriteString("TwoPointsPoint1X", "700"); // of another scanner
    AwaitRecords();
    Click(PulserButton::Next);
    ASSERT_TRUE(Reaches(ScreenCode::MotorXYSettings));
    EXPECT_TRUE(PopsUp(Text::CornerOutsideTravel));
    EXPECT_EQ(TextOf(Area::FirstCorner), "(520.0 , 5.0)");
}

TEST_P(MotorPages, AMoveEndsWhenThePageIsLeft) {
    OpenArea();
    Mark(Area::MarkTopLeft, "470 490");
    Order("probe 0 0");
    Click(Area::ShowArea);
    {
        const RefusedValue typed(Screen());
        QTest::mouseClick(Screen().FindControl(Area::Next), Qt::LeftButton);
    }
    ASSERT_TRUE(Reaches(ScreenCode::MotorStrategy));
    EXPECT_TRUE(Hears("3"));
}

TEST_P(MotorPages, AMoveOfTheChannelScreenEndsWhenThatIsLeft) {
    BeginMoveOfTheChannelScreen();
    Click(PulserButton::Next);
    ASSERT_TRUE(Reaches(ScreenCode::MotorXYSettings));
    EXPECT_TRUE(Hears("3"));
    EXPECT_FALSE(m_instrument.Simulator.Order("where").startsWith("400 400"));
}

TEST_P(MotorPages, AMoveOfTheChannelScreenEndsWhenTheMotorIsUnplugged) {
    BeginMoveOfTheChannelScreen();
    Order("motor off");
    EXPECT_TRUE(Hears("3"));
}

TEST_P(MotorPages, AMoveEndsWhenTheMotorIsUnplugged) {
    OpenArea();
    Order("probe 500 500");
    Click(Area::GotoPos1);
    Order("motor off");
    EXPECT_TRUE(Hears("3"));
}

TEST_P(MotorPages, AnAreaHasToFitTravelIndexAndMemory) {
    OpenArea();
    Click(Area::TwoPointsRectangle);
    Mark(Area::MarkTopLeft, "515 100");
    Mark(Area::MarkBottomRight, "520 300");
    Click(Area::Next);
    Click(Area::Next);
    EXPECT_EQ(std::exchange(m_boxes.Texts, {}),
              QStringList({LangText(Text::AreaTooNarrow), LangText(Text::OutsideMotorTravel)}));

    Click(Area::RelativePosition);
    Mark(Area::MarkTopLeft, "0 0");
    ParamOf(Area::RegionWidth).SetValue(519);
    ParamOf(Area::RegionLength).SetValue(500);
    ParamOf(Area::ScanIdx).SetValue(0.1F);
    Click(Area::Next);
    ParamOf(Area::ScanIdx).SetValue(7);
    Click(Area::Next);
    EXPECT_EQ(m_boxes.Texts, QStringList({LangText(Text::ScanNeedsMoreMemory),
                                          LangText(Text::RegionReduced) + " 518.00"}));
    ASSERT_TRUE(Reaches(ScreenCode::MotorStrategy));
    EXPECT_EQ(std::tuple(Saved().RegionWidth, Saved().RegionLength, Saved().OffsetX),
              std::tuple(518.0, 504.0F, 0.0));
}

TEST_P(MotorPages, TheSizeStaysAsItWasTypedWhileTheMotorGoesOverWholeCells) {
    OpenArea();
    Mark(Area::MarkTopLeft, "10 20");
    ParamOf(Area::RegionWidth).SetValue(171.5F);
    ParamOf(Area::RegionLength).SetValue(60);
    EXPECT_EQ(TextOf(Area::ScannedSize), "Scan Width 172.0 mm");
    ParamOf(Area::ScanIdx).SetValue(0.1F);
    EXPECT_EQ(TextOf(Area::ScannedSize), "");
    ParamOf(Area::ScanIdx).SetValue(4);
    Click(Area::Next);
    ASSERT_TRUE(Reaches(ScreenCode::MotorStrategy));
    EXPECT_EQ(std::pair(Saved().RegionWidth, Saved().RegionLength), std::pair(172.0, 60.0F));
    Click(Strategy::Back);
    ASSERT_TRUE(Reaches(ScreenCode::MotorXYSettings));
    EXPECT_EQ(ParamOf(Area::RegionWidth).GetValue(), 171.5F);
    EXPECT_EQ(TextOf(Area::SecondCorner), "(182.0 , 80.0)") << "as far as the motor goes";
}

TEST_P(MotorPages, ASizeThatTheTravelCutsIsToldAndComesBack) {
    OpenArea();
    Mark(Area::MarkTopLeft, "10 20");
    ParamOf(Area::RegionWidth).SetValue(100);
    ParamOf(Area::RegionLength).SetValue(60);
    Mark(Area::MarkTopLeft, "450 20");
    EXPECT_TRUE(PopsUp(Text::CornerOutsideTravel));
    EXPECT_EQ(ParamOf(Area::RegionWidth).GetValue(), 70);
    Mark(Area::MarkTopLeft, "471 20");
    EXPECT_TRUE(PopsUp(Text::OutsideMotorTravel)) << "not even the smallest area fits there";
    EXPECT_EQ(TextOf(Area::FirstCorner) + TextOf(Area::SecondCorner),
              "(450.0 , 20.0)(520.0 , 80.0)");
    Click(Area::Back);
    ASSERT_TRUE(Reaches(ScreenCode::MotorXYChannel));
    for (const auto& [name, place] : {std::pair("RelativePoint1X", "500"), // as it was possible
                                      std::pair("RelativePoint2X", "600")})
        SetupKey("Motor XY Settings").WriteString(name, place);
    AwaitRecords();
    Click(PulserButton::Next);
    ASSERT_TRUE(Reaches(ScreenCode::MotorXYSettings));
    EXPECT_TRUE(PopsUp(Text::CornerOutsideTravel));
    EXPECT_EQ(TextOf(Area::FirstCorner) + TextOf(Area::SecondCorner),
              "(470.0 , 20.0)(520.0 , 80.0)");
    Mark(Area::MarkTopLeft, "10 20");
    EXPECT_EQ(
        std::pair(ParamOf(Area::RegionWidth).GetValue(), ParamOf(Area::RegionLength).GetValue()),
        std::pair(100.0F, 60.0F));
}

TEST_P(MotorPages, InInchesTheCornersStayMillimetres) {
    UseInches();
    OpenArea();
    Click(Area::TwoPointsRectangle);
    Mark(Area::MarkTopLeft, "254 254");
    Mark(Area::MarkBottomRight, "127 178");
    ParamOf(Area::ScanSpeed).SetValue(8);
    Click(Area::Next);
    ASSERT_TRUE(Reaches(ScreenCode::MotorStrategy));
    EXPECT_EQ(std::tuple(Saved().OffsetX, Saved().OffsetY, Saved().RegionWidth,
                         Saved().RegionLength, Saved().ScanSpeed),
              std::tuple(127.0, 178.0, 5.0, 3.0F, 198));
}

TEST_P(MotorPages, InInchesAnAreaMayReachTheEndOfTheTravel) {
    UseInches();
    OpenArea();
    Click(Area::TwoPointsRectangle);
    Mark(Area::MarkTopLeft, "124 100"); // 396 mm are 15.5906 in, and those are 396.0012 mm
    Mark(Area::MarkBottomRight, "520 227");
    Click(Area::ShowArea);
    EXPECT_TRUE(Hears("0 50 50 (124 100 0) (520 100 0) (520 227 0) (124 227 0) (124 100 0)"));
}

TEST_P(MotorPages, AnAngleProbeIsRefusedWithItsReason) {
    OpenMotorChannel();
    GetActivePulrec().ChangeParamValue(Param::Angle, 45);
    Click(PulserButton::Next);
    EXPECT_TRUE(WaitUntil([&] { return m_boxes.Texts.contains(LangText(Text::AngleMustBeZero)); }));
    EXPECT_TRUE(Reaches(ScreenCode::MotorXYChannel));
}

TEST_P(MotorPages, WithoutAClientAMoveIsToldAndBlocksNothing) {
    ASSERT_TRUE(Step(ScreenCode::MotorStrategy, PageResult::Back, ScreenCode::MotorXYSettings));
    Click(Area::GotoPos1);
    EXPECT_EQ(m_boxes.Texts, QStringList{LangText(Text::MotorCommandNotSent)});
    EXPECT_TRUE(IsEnabled(Area::GotoPos1));
    AwaitRecords();
    Order("motor off");
    EXPECT_TRUE(PopsUp(Text::MotorNotConnected));
}

TEST_P(MotorPages, NoCornerIsMarkedWhereTheMotorStoodBeforeTheInstrumentFellSilent) {
    Order("probe 100 200");
    OpenArea();
    ASSERT_TRUE(Shows(Area::CurrentLocation, "100.0 , 200.0(mm)"));
    const auto& trace = Screen().Control<CCTL_AScanZ8M1>(Area::AScan).Drawing.Trace;
    EXPECT_TRUE(WaitUntil([&] { return !trace.empty(); }));
    ASSERT_TRUE(WaitUntil([] { return IsEnabled(Area::MarkTopLeft); }));
    Order("silence on");
    Order("probe 150 250");
    EXPECT_TRUE(WaitUntil([] { return !IsEnabled(Area::MarkTopLeft); }, 2500))
        << "before it counts as lost";
    EXPECT_TRUE(Shows(Area::CurrentLocation, "---"));
    EXPECT_TRUE(WaitUntil([&] { return trace.empty(); })); // an old echo
    EXPECT_TRUE(PopsUp(Text::MotorNotConnected));
    EXPECT_FALSE(IsEnabled(Area::MarkTopLeft));
    Order("silence off");
    EXPECT_TRUE(Shows(Area::CurrentLocation, "150.0 , 250.0(mm)"));
    EXPECT_TRUE(WaitUntil([] { return IsEnabled(Area::MarkTopLeft); }));
}

TEST_P(MotorPages, LinesFartherApartThanTheIndexAreRefusedWithTheReason) {
    UseInches();
    OpenStrategy();
    ParamOf(Strategy::ScanPitch).SetValue(0.5F);
    Click(Strategy::Next);
    ASSERT_EQ(Popups().size(), 1);
    EXPECT_TRUE(Popups()[0].contains("0.50 in") && Popups()[0].contains("0.05 in"));
    EXPECT_TRUE(Reaches(ScreenCode::MotorStrategy));
    ParamOf(Strategy::ScanPitch).SetValue(0.05F);
    Click(Strategy::Next);
    EXPECT_TRUE(Reaches(ScreenCode::MotorXY));
}

TEST_P(MotorPages, TwoEncodersGoOutInTheOrderOfTheirInputs) {
    OpenStrategy();
    Click(Strategy::UseEncoder);
    Click(Strategy::SpiralPattern);
    EXPECT_FALSE(IsEnabled(Strategy::SingleEncoder));
    Choose(Strategy::YInput, "3");
    Choose(Strategy::XInput, "3");
    Choose(Strategy::XList, "Wheel");
    Click(Strategy::Next);
    EXPECT_TRUE(PopsUp(Text::EncodersShareInput));

    Choose(Strategy::YInput, "1");
    Click(Strategy::Next);
    const QByteArray choice = MakePayload(7, 5, QString("Default"), QString("Wheel"));
    EXPECT_TRUE(WaitUntil([&] { return Received(Command::Encoder).contains(choice); }));
    EXPECT_EQ(EncoderList().GetAxis(2)->name, "Wheel");

    ASSERT_TRUE(Reaches(ScreenCode::MotorXY));
    PressKeys(Screen(), {InstrumentKey::Escape});
    ASSERT_TRUE(Reaches(ScreenCode::MotorStrategy));
    // The first records may still be those of the scan, which tell only of its two inputs.
    const auto showsTheChoice = [&] {
        return List(Strategy::XInput).currentText() + List(Strategy::YInput).currentText() == "31";
    };
    EXPECT_TRUE(WaitUntil(showsTheChoice, 30'000));
    Click(Strategy::Back);
    ASSERT_TRUE(Reaches(ScreenCode::MotorXYSettings));
    EXPECT_EQ(InstrumentLink().EncoderMode(), 1);
    const CMotorXYScanSettings saved = Saved();
    EXPECT_EQ(std::tuple(saved.ScanStrategy, saved.XAxisEncoderIndex, saved.YAxisEncoderIndex),
              std::tuple(ScanPattern::Spiral, 2, 0));
    EXPECT_EQ(saved.XAxisEncoderName, "Wheel 10.000 Ticks/MM");
    EXPECT_EQ(saved.YAxisEncoderName, "Default 20.000 Ticks/MM"); // its list was not touched

    Click(Area::Next);
    ASSERT_TRUE(Reaches(ScreenCode::MotorStrategy));
    EXPECT_TRUE(WaitUntil(showsTheChoice, 30'000));
}

TEST_P(MotorPages, AnEncoderThatIsPluggedInOrOutMovesNoOtherOne) {
    Order("encoder off 1");
    OpenStrategy();
    Click(Strategy::UseEncoder);
    Click(Strategy::MultiEncoder);
    const auto shows = [](const QString& inputs) {
        return WaitUntil(
            [&] {
                return List(Strategy::XList).count() > 0 && // Next needs the encoders, too
                       List(Strategy::XInput).currentText() +
                               List(Strategy::YInput).currentText() ==
                           inputs;
            },
            30'000);
    };
    ASSERT_TRUE(shows("23"));
    Choose(Strategy::XInput, "4");
    Choose(Strategy::YInput, "2");
    Click(Strategy::Back);
    ASSERT_TRUE(Reaches(ScreenCode::MotorXYSettings));
    Click(Area::Next);
    ASSERT_TRUE(Reaches(ScreenCode::MotorStrategy));
    EXPECT_TRUE(shows("42")) << "after a look back";
    Click(Strategy::Next);
    ASSERT_TRUE(Reaches(ScreenCode::MotorXY));
    PressKeys(Screen(), {InstrumentKey::Escape});
    ASSERT_TRUE(Reaches(ScreenCode::MotorStrategy));
    Order("encoder on 1");
    Order("encoder off 3");
    EXPECT_TRUE(shows("42"));
    Order("encoder off 2");
    EXPECT_TRUE(shows("4")) << "none takes its place";
    Click(Strategy::Next);
    EXPECT_TRUE(PopsUp(Text::CheckDualEncoders));
    Order("encoder on 2");
    EXPECT_TRUE(shows("42"));
    Click(Strategy::Next);
    ASSERT_TRUE(Reaches(ScreenCode::MotorXY));
    const CMotorXYScanSettings saved = Saved();
    EXPECT_EQ(std::tuple(saved.XAxisEncoderIndex, saved.YAxisEncoderIndex), std::tuple(3, 1));
}

TEST_P(MotorPages, TheSingleEncoderCounts) {
    Order("habit chosen 1"); // only once it is told to begin at zero
    OpenStrategy();
    ASSERT_TRUE(WaitUntil([] { return List(Strategy::SingleList).count() > 0; }));
    AwaitRecords();
    const auto ticks = [] { return EncoderList().GetAxis(0)->ticks; };
    const int32_t before = ticks();
    Order("roll 30");
    EXPECT_TRUE(WaitUntil([&] { return ticks() == before + 600; })) << ticks() - before;
}

TEST_P(MotorPages, ALookAtTheSpiralChangesNoEncoder) {
    OpenStrategy();
    Click(Strategy::UseEncoder);
    Click(Strategy::SpiralPattern);
    EXPECT_TRUE(Screen().Control<QAbstractButton>(Strategy::MultiEncoder).isChecked());
    Click(Strategy::Back);
    ASSERT_TRUE(Reaches(ScreenCode::MotorXYSettings));
    Click(Area::Next);
    ASSERT_TRUE(Reaches(ScreenCode::MotorStrategy));
    Click(Strategy::LengthPattern);
    EXPECT_TRUE(Screen().Control<QAbstractButton>(Strategy::SingleEncoder).isChecked());
    EXPECT_TRUE(WaitUntil([] { return InstrumentLink().EncoderMode() == 0; }));
}

TEST_P(MotorPages, TheTriggerBoxPressesNext) {
    CTriggerBoxPoller box;
    const Provide<CTriggerBoxPoller> provided(box);
    OpenArea();
    ASSERT_TRUE(WaitUntil([] { return IsEnabled(Area::Next); }, 20'000));
    emit box.Triggered();
    EXPECT_TRUE(Reaches(ScreenCode::MotorStrategy));
}

} // namespace
