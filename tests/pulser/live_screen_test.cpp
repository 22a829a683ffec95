#include "link/data_record.h"
#include "link/multi_ascan_mode.h"
#include "model/echo_path.h"
#include "pulser/pulser_test_support.h"
#include "report/print_dialogs.h"
#include "setup/channel_files.h"
#include "setup/file_type_menu.h"
#include "setup/measurement_tools.h"
#include "setup/pulser/live_data.h"
#include "signal/trace_scale.h"
#include "support/box_reader.h"
#include "support/dialog_script.h"
#include "support/synthetic_ascan.h"
#include "ui/message_box.h"
#include "ui/zoom_label.h"

#include <QComboBox>
#include <QLabel>
#include <QTemporaryDir>

using namespace Qt;

INSTANTIATE_TEST_SUITE_P(Generation, LivePulser, testing::Values(1, 2),
                         testing::PrintToStringParamName());

TEST_P(LivePulser, MeasuresThePlateAndItsInclusion) {
    Open();
    EXPECT_TRUE(Reads(12.0, OneSample));
    Order("probe 50");
    Set(Param::aWidth, 7);
    EXPECT_TRUE(Reads(5.0, OneSample));
}

TEST_P(LivePulser, PrintsWhatTheProbeSawWhenPrintWasPressed) {
    Open();
    Set(Param::aWidth, 7); // before the back wall
    Order("probe 50");
    ASSERT_TRUE(Reads(5.0, OneSample));
    const QTemporaryDir folder;
    QFile report(folder.filePath("inclusion.doc"));
    bool told = false;
    DialogScript script;
    script.In<CDLG_PrintTypeSel>([&](CDLG_PrintTypeSel& output) {
        const auto hold = script.Hold();
        Order("probe 95"); // over another one, while the hand types a name
        EXPECT_TRUE(Reads(7.5, OneSample));
        PressKeys(output, {InstrumentKey::F2}); // Word
    });
    script.ChooseFile(report.fileName()).In<QDialog>([&](QDialog& saved) {
        told = true;
        saved.reject();
    });
    Touch(PulserButton::Print);
    ASSERT_TRUE(WaitUntil([&] { return told; }));
    ASSERT_TRUE(report.open(QIODevice::ReadOnly));
    const auto reading =
        QRegularExpression("s\\(A\\): ([\\d.]+)").match(QString::fromLatin1(report.readAll()));
    EXPECT_NEAR(reading.captured(1).toDouble(), 5, OneSample);
}

TEST_P(LivePulser, GainFollowsKeysAndTouch) {
    Open();
    Keys({Key_F7, Key_F7, Key_F7, Key_F7, Key_F7, Key_F7, Key_F7, Key_F2});
    Keys({Key_Right, Key_Right, Key_Right, Key_Right});
    EXPECT_THAT(Measure().Title().toStdString(), testing::EndsWith("H(A)"));
    EXPECT_TRUE(Reads(80, 1.5));

    House.preferences.GainStepIndex = 4; // 6 dB
    Keys({Key_Down});
    EXPECT_NEAR(HeightBetween(AScan(), 10, 14), 0.4, 0.02); // at once, not with the next record
    EXPECT_TRUE(Reads(40, 1));
    EXPECT_TRUE(InstrumentHas(Param::Gain, 24));

    Keys({Key_F7}); // after the last page the first
    Touch(*Slot(1).findChildren<CSmallButton*>().last());
    EXPECT_GT(Value(Param::Range), 50);
    EXPECT_TRUE(Slot(1).IsSelected());
    EXPECT_TRUE(InstrumentHas(Param::Range, Value(Param::Range)));
}

TEST_P(LivePulser, LampsFreezeAndPeakHold) {
    Open();
    Set(Param::aWidth, 7); // before the back wall
    Set(Param::AlarmSwitchA, 1);
    const auto inclusion = [&] { return HeightBetween(AScan(), 4, 6); };
    EXPECT_EQ(Measure().Lamps(), (GateAlarms{false, false}));
    Order("probe 50");
    EXPECT_TRUE(WaitUntil([&] { return Measure().Lamps() == GateAlarms{true, false}; }));

    PressFreeze();
    EXPECT_EQ(Button(PulserButton::Freeze).text(), "Peak Hold");
    const std::vector<float> frozen = AScan().Drawing.Trace;
    Order("probe 95");
    AwaitRecords();
    EXPECT_EQ(AScan().Drawing.Trace, frozen);

    Touch(PulserButton::Freeze);
    EXPECT_TRUE(WaitUntil([&] { return HeightBetween(AScan(), 7, 8) > 0.15; }));
    EXPECT_GT(inclusion(), 0.25);

    Order("probe 20");
    Touch(PulserButton::Freeze);
    EXPECT_TRUE(WaitUntil([&] { return inclusion() < 0.05 && !Measure().Lamps()[0]; }));
}

TEST_P(LivePulser, HoldsNoPeaksOfAnotherWindow) {
    CPulrec& channel = GetActivePulrec();
    channel.SetFreezeMode(FreezeMode::PeakHold);
    LiveData data(channel);
    data.Start(0);
    ObjectPool pool;
    const auto take = [&](double place, bool toldAgain = false) {
        constexpr int Samples = 400;
        const auto trace =
            SyntheticTrace(Samples, {{place, 0.6}}, channel.GetParamFloat(Param::Gain));
        CLinkDataRecord record;
        record.toldAgain = toldAgain;
        record.channels.resize(1);
        record.channels[0].scans.push_back(pool.Take());
        record.channels[0].scans[0]->Resize(Samples);
        record.channels[0].scans[0]->SetData(trace, trace);
        EXPECT_TRUE(data.Take(record));
    };
    const auto height = [&](int sample) {
        return channel.CurrentAScan().Display()[size_t(sample)] / FullOrdinate;
    };
    take(0.2);
    for (int i = 0; i < 12; ++i) { // the instrument obeys a moment after the screen was entered
        QTest::qWait(50);
        take(0.6);
    }
    EXPECT_LT(height(80), 0.1);
    take(0.8);
    EXPECT_GT(height(240), 0.4) << "held";
    take(0.4, true);
    EXPECT_GT(height(240), 0.4) << "also through a silence in which the window stayed";
}

TEST_P(LivePulser, GateViewsShowTheGateAndEndWithTheRange) {
    Open();
    Set(Param::bSwitch, 1);
    Set(Param::bStart, 20);
    Set(Param::bWidth, 8);
    Touch(PulserButton::ViewA);
    EXPECT_TRUE(InstrumentHas(Param::Range, Value(Param::Range)));
    EXPECT_NEAR(Value(Param::Range), 12, 0.01);
    EXPECT_TRUE(Reads(12.0, 0.06));

    Touch(PulserButton::ViewB);
    EXPECT_NEAR(Value(Param::Range), 8, 0.01);
    EXPECT_FALSE(Button(PulserButton::ViewA).IsPressed());
    EXPECT_TRUE(Button(PulserButton::ViewB).IsPressed());

    Keys({Key_F2, Key_Right});
    EXPECT_FALSE(Button(PulserButton::ViewB).IsPressed());
    EXPECT_EQ(Value(Param::Range), 51); // a step from the range behind the view
    EXPECT_TRUE(Reads(12.0, OneSample));
}

TEST_P(LivePulser, TheProbeDelayIsTrimmedByTheEchoInAViewedGate) {
    Open();
    Touch(PulserButton::ViewA);
    ASSERT_TRUE(Reads(12.0, 0.06));
    ShowPage(CPulrec::MeasurePage);
    ASSERT_EQ(Slot(3).GetParam()->Id(), Param::ProbeDelay);
    for (int step = 0; step < 10; ++step) // 0.1 microseconds
        Touch(*Slot(3).findChildren<CSmallButton*>().last());
    EXPECT_TRUE(Button(PulserButton::ViewA).IsPressed());
    EXPECT_NEAR(Value(Param::Range), 12, 0.01);
    EXPECT_TRUE(Reads(12.0 - 0.1 * 5.92 / 2, 0.06));
}

TEST_P(LivePulser, TheInterfaceGateFollowsTheSurface) {
    Order("water 5");
    Open();
    Touch(PulserButton::InterfaceGate);
    EXPECT_TRUE(AScan().Drawing.Gates[AScanDrawing::GateIE].Visible);
    Keys({Key_Right, Key_Up}); // on; the gain stays with the screen
    EXPECT_EQ(Value(Param::Gain), 30.5);
    EXPECT_TRUE(Reads(12.0, 0.5));
    AwaitRecords();
    const float surface = Value(Param::DisplayDelay);
    EXPECT_NEAR(surface, 6.75, 0.2);

    Touch(Measure());
    EXPECT_EQ(Screen->findChild<CParamPopup*>(), nullptr);
    EXPECT_TRUE(Button(PulserButton::InterfaceGate).IsPressed());
    Order("water 6.5");
    EXPECT_TRUE(WaitUntil([&] { return Value(Param::DisplayDelay) > surface + 1.5; }));
    EXPECT_TRUE(Reads(12.0, 0.5));
}

TEST_P(LivePulser, TheInterfaceGateMeasuresInEveryViewWithoutBeingConfirmed) {
    Order("confirm off");
    Order("water 5");
    Open();
    Channel().SetChoice(MeasuringMode::Flank);
    Set(Param::IEActive, 1);
    double thickness = 12;
    const auto followsThePlate = [&] {
        thickness = 22 - thickness;
        Order("plate " + QString::number(thickness));
        return Reads(thickness, GetParam() == 1 ? 0.5 : 0.2); // the first tracks the echo's peak
    };
    EXPECT_TRUE(followsThePlate());
    Set(Param::Range, 70);
    EXPECT_TRUE(followsThePlate());
    QTest::mouseDClick(&AScan(), LeftButton);
    EXPECT_TRUE(followsThePlate());
    Keys({Key_Escape});
    Touch(PulserButton::ViewA);
    EXPECT_TRUE(followsThePlate());
    Touch(PulserButton::ViewA);
    EXPECT_TRUE(followsThePlate());
}

TEST_P(LivePulser, PopupsTakeTheKeysAndGiveThemBack) {
    Open();
    Set(Param::bSwitch, 1);
    ShowPage(CPulrec::PulserPage);
    for (const auto& [button, param, key] :
         {std::tuple{PulserButton::GainA, Param::AGain, Key_Left},
          {PulserButton::GainB, Param::BGain, Key_Left},
          {PulserButton::Averaging, Param::Averaging, Key_Right},
          {PulserButton::FiringLevel, Param::FiringLevel, Key_Left}}) {
        Touch(button);
        const float before = Value(param);
        Keys({key, Key_Return});
        EXPECT_NE(Value(param), before) << int(button);
        EXPECT_FALSE(Screen->findChild<CParamPopup*>());
        EXPECT_EQ(Button(button).IsPressed(), button != PulserButton::FiringLevel);
    }
    EXPECT_NEAR(HeightBetween(AScan(), 10, 14), 0.8 / 1.12, 0.03); // gate A has 1 dB less
    Keys({Key_Up});
    EXPECT_EQ(Value(Param::Gain), 30.5);
}

/// Tab and the space bar reach what lies behind an open popup.
TEST_P(LivePulser, NoPopupSetsTheGainOfAGateWhileDacPointsAreRecorded) {
    Open();
    Set(Param::bSwitch, 1);
    ShowPage(CPulrec::DacPage);
    for (const PulserButton button : {PulserButton::GainA, PulserButton::GainB}) {
        Touch(button);
        Slot(1).OnStepUp();
        Settle();
        ASSERT_EQ(Channel().GetDacMode(), DacMode::Recording);
        EXPECT_FALSE(Screen->findChild<CParamPopup*>()->isEnabled());
        Keys({Key_F2, Key_Left});
        EXPECT_FALSE(Screen->findChild<CParamPopup*>());
        EXPECT_FALSE(Channel().AGainOn || Channel().BGainOn);
    }
}

TEST_P(LivePulser, FillsALargerWindowButNotTheReport) {
    Open();
    const auto picture = [&] {
        return TakeReportPictures(Channel(), {.AScan = &AScan()}).AScan.size();
    };
    const QSize printed = picture();
    const QRect next = Button(PulserButton::Next).geometry();
    Touch(PulserButton::Averaging);
    Screen->resize(1920, 1080);
    Settle();
    EXPECT_EQ(picture(), printed);
    EXPECT_GT(AScan().width(), 900);
    EXPECT_LT(AScan().ScaleHeight(), 20);
    EXPECT_GT(Button(PulserButton::Next).geometry().right(), 1880);
    EXPECT_GT(Measure().geometry().right(), 1880);
    EXPECT_EQ(Screen->findChild<CParamPopup*>()->geometry().bottomRight(),
              Screen->Client()->geometry().bottomRight());

    Screen->resize(800, 600);
    Settle();
    EXPECT_EQ(Button(PulserButton::Next).geometry(), next);
}

TEST_P(LivePulser, TheSpectrumHasItsOwnToolsAndIsNoSetUpForAScan) {
    Open({.Mask = 0x6});
    ShowPage(CPulrec::ReceiverPage);
    Button(PulserButton::Api).setFocus(TabFocusReason);
    Keys({Key_F4, Key_Right, Key_Right, Key_Right, Key_Right});
    EXPECT_EQ(Screen->focusWidget(), Screen); // not Close, which comes next
    ASSERT_EQ(Channel().GetDisplayMode(), DisplayMode::Spectrum);
    EXPECT_TRUE(Control(1049).isVisible());
    EXPECT_FALSE(Control(1024).isVisible());
    EXPECT_EQ(Slot(1).GetParam()->Id(), Param::LowFFT);
    EXPECT_TRUE(Reference().isVisible());
    EXPECT_EQ(Reference().Drawing.DisplayMode, DisplayMode::RF);
    Set(Param::aStart, 8);
    Set(Param::aWidth, 10);
    Set(Param::aThreshold, 10);
    // The echoes ring at 5 MHz; over long ranges the instrument takes half as many samples.
    for (const float range : {180.0F, 290.0F, 400.0F, 50.0F}) {
        Set(Param::Range, range);
        ASSERT_TRUE(InstrumentHas(Param::Range, range));
        AwaitRecords();
        const std::vector<float>& trace = AScan().Drawing.Trace;
        const float place = float(std::ranges::max_element(trace) - trace.begin());
        EXPECT_NEAR(place / float(trace.size()) * Value(Param::HighFFT), 5, 0.7) << range;
        EXPECT_NEAR(EchoPath(Channel())(Channel().CurrentAScan()), 12, 0.7) << range;
    }

    Keys({Key_F8});
    const auto* box = Screen->findChild<CDLG_MessageBox*>();
    ASSERT_TRUE(box);
    EXPECT_EQ(box->findChild<QLabel*>()->text(), LangText(Text(521)) + '\n' + LangText(Text(185)));
    Keys({Key_Escape});
    ASSERT_TRUE(Screen->isVisible());

    Keys({Key_F8, Key_Right}); // the list stays while the operator works on it
    EXPECT_TRUE(Screen->findChild<CDLG_MessageBox*>());
    Keys({Key_Right}); // over the logarithmic display back to full wave
    EXPECT_FALSE(Screen->findChild<CDLG_MessageBox*>()) << "all is done";
    EXPECT_TRUE(Reads(12.0, OneSample));
    Keys({Key_F8});
    EXPECT_FALSE(Screen->isVisible());
}

TEST_P(LivePulser, AnInstrumentThatComesLaterKnowsHowTheSpectrumIsScaled) {
    Open();
    Channel().SetInstrumentFlag4118(true);
    Close();
    Order("forget");
    Open();
    EXPECT_THAT(Instrument.Simulator.Received(4118), testing::Contains(QByteArray("\1\0\0\0", 4)));
}

TEST_P(LivePulser, TheFullScreenViewHasMoreSamples) {
    Open();
    Set(Param::Range, 100);
    QTest::mouseDClick(&AScan(), LeftButton);
    EXPECT_EQ(AScan().size(), Screen->size());
    EXPECT_TRUE(WaitUntil([&] { return AScan().Drawing.Trace.size() == 1600; }));
    Keys({Key_Up, Key_F7});
    ASSERT_TRUE(AScan().ZoomLabel());
    EXPECT_EQ(AScan().ZoomLabel()->HeadlineText, "30.5 dB");
    EXPECT_NEAR(AScan().ZoomLabel()->ValueText.chopped(3).toDouble(), 12, OneSample);

    Keys({Key_Escape});
    EXPECT_TRUE(WaitUntil([&] { return AScan().Drawing.Trace.size() == 400; }));
    EXPECT_TRUE(Screen->isVisible());
    EXPECT_TRUE(Button(PulserButton::Close).isVisible());
    EXPECT_FALSE(Reference().isVisible());
    EXPECT_EQ(Slot(1).GetParam()->Id(), Param::Range);
}

TEST_P(LivePulser, TheStandardLevelChangesOnlyTheSecondAScan) {
    Open();
    Channel().SetChoice(ReadoutKind::HeightA);
    Touch(PulserButton::StandardLevel);
    EXPECT_TRUE(Reference().isVisible());
    EXPECT_NEAR(HeightBetween(Reference(), 10, 14), 0.5, 0.03);
    EXPECT_NEAR(HeightBetween(AScan(), 10, 14), 0.8, 0.03);
    EXPECT_TRUE(Reads(80, 1.5));
    for (const auto& [param, value] : // beside the echo
         {std::pair(Param::bStart, 13.5F), {Param::bSwitch, 1}, {Param::BGain, 36}})
        Set(param, value);
    AwaitRecords();
    EXPECT_NEAR(HeightBetween(Reference(), 10, 13), 0.5, 0.03);

    ShowPage(CPulrec::ReceiverPage);
    for (const auto& [button, shown] : {std::pair(PulserButton::Reference, true),
                                        {PulserButton::Reference, false},
                                        {PulserButton::Reference, true},
                                        {PulserButton::NextPage, false}}) {
        Touch(button);
        EXPECT_TRUE(Channel().HasStandardLevel()) << "the other trace is only looked at";
        EXPECT_EQ(Reference().Drawing.DisplayMode == DisplayMode::Logarithmic, shown);
        EXPECT_EQ(HeightBetween(Reference(), 10, 14) > 0.55, shown);
    }
}

TEST_P(LivePulser, TheSecondAScanHasNoCurvesWhateverGainItsStandardLevelNeeds) {
    Open();
    Channel().At(Param::DACPoints).SetMax(2);
    Channel().At(Param::DACPoints).ForceValue(2);
    Channel().TakeStoredPoints(
        std::vector<DacPoint>{{.Time = 3, .Gain = 30, .SampleLevel = 900'000},
                              {.Time = 9, .Gain = 30, .SampleLevel = 500'000}});
    Set(Param::DACMode, ValueOf(DacMode::Curve));
    Touch(PulserButton::StandardLevel);
    ASSERT_TRUE(Reference().isVisible());
    bool isSeen = false;
    for (int turn = 0; turn < 200; ++turn) {
        if (turn % 40 == 0)
            Channel().ChangeParamValue(Param::Gain, turn % 80 == 0 ? 24 : 33);
        QTest::qWait(2);
        isSeen |= std::ranges::any_of(Reference().Drawing.Curves, &ASCAN_CURVE::Visible);
    }
    EXPECT_FALSE(isSeen);
}

TEST_P(LivePulser, FrozenRightAfterANewRangeTheWallIsAsThickAsBefore) {
    const std::tuple<bool, const char*, float> cases[] = {{false, "habit settings 400", 0},
                                                          {true, "habit settings 1000", 0},
                                                          {false, "habit averages 1", 500}};
    for (const auto& [exactTimes, habit, averaging] : cases) {
        SCOPED_TRACE(habit);
        House.preferences.SetExtraTOFAccuracy(exactTimes);
        Open();
        Set(Param::Averaging, averaging);
        Order(habit);
        Channel().SetChoice(ReadoutKind::SoundPathA);
        for (const float range : {100.0F, 30.0F, 50.0F}) {
            Channel().ChangeParamValue(Param::Range, range);
            PressFreeze();
            const auto path = Channel().FormatReadout(Channel().CurrentAScan());
            ASSERT_TRUE(path);
            EXPECT_NEAR(path->Value, 12, 0.5) << range;
            Channel().SetFreezeMode(FreezeMode::Live);
        }
        Order("perfect");
    }
}

TEST_P(LivePulser, AnAScanThatWaitedForABusyComputerIsNotFrozenForANewRange) {
    Open();
    Order("habit settings 400");
    Channel().SetChoice(ReadoutKind::SoundPathA);
    for (const auto& [range, busy] :
         {std::pair(100.0F, 700), {30.0F, 700}, {50.0F, 700}, {100.0F, 3300}, {50.0F, 3300}}) {
        AwaitRecords();
        Channel().ChangeParamValue(Param::Range, range);
        QTest::qWait(100);
        QThread::msleep(unsigned(busy));
        PressFreeze();
        const auto path = Channel().FormatReadout(Channel().CurrentAScan());
        ASSERT_TRUE(path);
        EXPECT_NEAR(path->Value, 12, 0.5) << range << ' ' << busy;
        Channel().SetFreezeMode(FreezeMode::Live);
    }
}

TEST_P(LivePulser, AnAScanThatTheNetworkHeldUpIsNotFrozenForANewRange) {
    Open();
    Order("habit settings 400");
    Channel().SetChoice(ReadoutKind::SoundPathA);
    for (const char* pause : {"still 400", "still 1500"})
        for (const float range : {100.0F, 50.0F}) {
            AwaitRecords();
            Channel().ChangeParamValue(Param::Range, range);
            QTest::qWait(300);
            Order(pause);
            PressFreeze();
            const auto path = Channel().FormatReadout(Channel().CurrentAScan());
            ASSERT_TRUE(path);
            EXPECT_NEAR(path->Value, 12, 0.5) << range << ' ' << pause;
            Channel().SetFreezeMode(FreezeMode::Live);
        }
}

/// It outlasts the patience of whoever has pressed Freeze.
TEST_P(LivePulser, FrozenInALongStandstillOfTheNetworkTheFirstAScanOfTheNewRangeIsKept) {
    Open();
    Order("habit settings 400");
    Channel().SetChoice(ReadoutKind::SoundPathA);
    Channel().ChangeParamValue(Param::Range, 100);
    QTest::qWait(100);
    Order("still 4000");
    PressFreeze();
    ASSERT_TRUE(WaitUntil([&] { return Channel().CurrentAScan().HasSamples(); }));
    const auto path = Channel().FormatReadout(Channel().CurrentAScan());
    ASSERT_TRUE(path);
    EXPECT_NEAR(path->Value, 12, 0.5);
}

TEST_P(LivePulser, WhatIsTypedRightAfterSaveSetsNothing) {
    const QTemporaryDir folder;
    Open();
    Order("habit settings 400");
    for (const auto& keys : {QList{Key_F12}, {Key_F6, Key_F12}}) {
        SCOPED_TRACE(keys.size());
        Set(Param::Range, Value(Param::Range) * 2);
        const auto set = Channel().ExportParamArray();
        const QString path = folder.filePath(QString("%1.prms").arg(keys.size()));
        DialogScript script;
        script.Press<CDLG_FileTypeMenu>(CDLG_FileTypeMenu::Params).ChooseFile(path);
        for (const Key key : keys + QList{Key_F1, Key_2, Key_Return}) // for settings called "2"
            QTest::keyClick(Screen->windowHandle(), key);
        ASSERT_TRUE(WaitUntil([&] { return QFile::exists(path); }));
        Settle();
        EXPECT_EQ(Channel().Freeze == FreezeMode::Frozen, keys[0] == Key_F6);
        Channel().SetFreezeMode(FreezeMode::Live);
        EXPECT_EQ(Channel().ExportParamArray(), set);
        CPulrec saved;
        ASSERT_EQ(LoadChannelFile(saved, path), ResultCode::Ok);
        EXPECT_EQ(saved.GetParamFloat(Param::Range), Value(Param::Range));
        const auto wall = saved.FormatReadout(saved.CurrentAScan());
        EXPECT_NEAR(wall.value_or(Readout()).Value, 12, 0.5);
    }
}

TEST_P(LivePulser, FreezesSoonWhateverTheSamplesTimesBelongTo) {
    House.preferences.SetExtraTOFAccuracy(1);
    Order("water 8");
    Open();
    for (const auto& [param, value] : {std::pair(Param::IEActive, 1.0F),
                                       {Param::IEActive, 0},
                                       {Param::Range, 10},
                                       {Param::Display, ValueOf(DisplayMode::Spectrum)},
                                       {Param::Range, 400}}) {
        Set(param, value);
        QElapsedTimer time;
        time.start();
        PressFreeze();
        EXPECT_LT(time.elapsed(), 2500) << int(param) << ' ' << value;
        Channel().SetFreezeMode(FreezeMode::Live);
    }
}

TEST_P(LivePulser, FrozenWhileLookingAroundTheDisplayIsBackAndStaysFrozen) {
    Open();
    Channel().SetChoice(ReadoutKind::SoundPathA);
    DragTrace(0.5);
    ASSERT_NEAR(Value(Param::DisplayDelay), 50 / 5.92, 0.2);
    Keys({Key_F6});
    ASSERT_TRUE(WaitUntil([&] { return Channel().Freeze == FreezeMode::Frozen; }));
    Order("plate 8");
    QTest::qWait(1100);
    EXPECT_EQ(Channel().Freeze, FreezeMode::Frozen);
    EXPECT_EQ(Value(Param::DisplayDelay), 0);
    EXPECT_TRUE(Reads(12, OneSample));
}

TEST_P(LivePulser, APulseOfOtherHardwareIsToldAndStaysSet) {
    CurrentInstrument().HardwareType = 9;
    {
        CPulrec other{ChannelKind::Live};
        for (const auto& [param, value] :
             {std::pair(Param::PulseWidth, 150), {Param::PulseShape, 1}, {Param::PulseWidth, 612}})
            other.ChangeParamValue(param, float(value));
        other.SaveToRegistry("Thick\\VEX7-4");
    }
    CurrentInstrument().HardwareType = 8;
    LoadScanTypeSettings("Thick");
    Open();
    const auto* notice = Screen->findChild<CDLG_MessageBox*>();
    ASSERT_TRUE(notice);
    const auto labels = notice->findChildren<QLabel*>();
    EXPECT_TRUE(std::ranges::any_of(
        labels, [](const QLabel* label) { return label->text().contains("995 ns"); }));
    EXPECT_EQ(Channel().At(Param::PulseWidth).OwnValue(), 612);
}

/// As long as its A-scan stands still, all is as the file says.
TEST_P(LivePulser, NextTellsWhatThisInstrumentMakesOfAFileBeforeAScanBeginsWithIt) {
    struct : INavigator {
        void Navigate(QWidget*, ScreenCode, int) override { Left = true; }
        bool Left = false;
    } navigator;
    const Provide<INavigator> provided(navigator);
    const QTemporaryDir folder;
    const QString file = folder.filePath("tank.prms");
    CurrentInstrument().HardwareType = 9;
    {
        CPulrec other;
        SetUpForPlate(other);
        for (const auto& [param, value] : {std::pair(Param::PulseWidth, 150.0F),
                                           {Param::PulseShape, 1},
                                           {Param::PulseWidth, 992},
                                           {Param::ProbeDelay, 4.1F},
                                           {Param::IEActive, 1}})
            other.ChangeParamValue(param, value);
        other.TrackInterfaceEcho(11);
        ASSERT_EQ(other.SaveSettingsFile(file, {}), ResultCode::Ok);
    }
    CurrentInstrument().HardwareType = 8;
    CurrentInstrument().IEAvailable = false;
    Open({.Code = ScreenCode::BScanChannel});
    ASSERT_EQ(LoadChannelFile(Channel(), file), ResultCode::Ok);
    Settle();
    EXPECT_FALSE(Screen->findChild<CDLG_MessageBox*>());
    EXPECT_EQ(Channel().At(Param::PulseWidth).GetValueText(), "5000 ns");

    Touch(PulserButton::Next);
    EXPECT_FALSE(navigator.Left);
    auto* notice = Screen->findChild<CDLG_MessageBox*>();
    ASSERT_TRUE(notice);
    QString told;
    for (const QLabel* label : notice->findChildren<QLabel*>())
        told += label->text();
    for (const char* value : {"Pulse Width: 995 ns", "IE Gate: Off", "Probe Delay: 11"})
        EXPECT_THAT(told.toStdString(), testing::HasSubstr(value));
    Touch(PulserButton::Next);
    EXPECT_TRUE(navigator.Left);
}

TEST_P(LivePulser, ANoticeAboutValuesGoesWithThemOrWithEscBeforeThePopupBelowIt) {
    Open();
    const auto hasNotice = [&] { return Screen->findChild<CDLG_MessageBox*>() != nullptr; };
    const auto tell = [&] {
        Send(Screen,
             {MessageId::LeftByMode, int(Text::NotInSettingsFile), std::vector{Param::ProbeDelay}});
        ASSERT_TRUE(WaitUntil(hasNotice));
    };
    Touch(PulserButton::InterfaceGate);
    tell();
    Keys({Key_Escape});
    EXPECT_FALSE(hasNotice());
    ASSERT_TRUE(Screen->findChild<CParamPopup*>());
    Keys({Key_Escape});
    EXPECT_FALSE(Screen->findChild<CParamPopup*>());

    tell();
    Set(Param::Gain, 31);
    EXPECT_TRUE(hasNotice()) << "what it says is still so";
    Set(Param::ProbeDelay, 3);
    EXPECT_TRUE(WaitUntil([&] { return !hasNotice(); }));
}

TEST_P(LivePulser, ADoubleClickAtTheEdgeEndsNoFreeze) {
    Open();
    const auto clickEdge = [&] {
        QTest::mouseDClick(&AScan(), Qt::LeftButton, {}, {AScan().width() - 2, 20});
        Settle();
    };
    for (const FreezeMode state : {FreezeMode::Frozen, FreezeMode::PeakHold}) {
        Keys({Key_F6});
        ASSERT_TRUE(WaitUntil([&] { return Channel().Freeze == state; }));
        clickEdge();
        EXPECT_EQ(Channel().Freeze, state);
        EXPECT_FALSE(Channel().IsExtendedView());
        EXPECT_FALSE(AScan().size() == Screen->size()) << "nor does it fill the screen";
    }
    Keys({Key_F6});
    clickEdge();
    EXPECT_TRUE(Channel().IsExtendedView());
}

TEST_P(LivePulser, AHeldKeyTakesNoMoreThanOnePointOfACurve) {
    Open();
    Set(Param::aWidth, 6);
    ShowPage(CPulrec::DacPage);
    Keys({Key_F2, Key_Right, Key_F4});
    for (const int echo : {1, 2, 3}) {
        Set(Param::aStart, float(12 * echo - 3));
        Keys({Key_Right});
        ASSERT_TRUE(ConfirmDacPoint());
    }
    for (const int left : {2, 1}) {
        for (int stroke = 0; stroke < 6; ++stroke) {
            QKeyEvent held(QEvent::KeyPress, Key_Left, NoModifier, {}, stroke > 0);
            QCoreApplication::sendEvent(Screen, &held);
            Settle();
        }
        QTest::keyRelease(Screen, Key_Left);
        EXPECT_EQ(Value(Param::DACPoints), left);
    }
}

TEST_P(LivePulser, TellsWhyANearerEchoIsNoDacPoint) {
    Open();
    Set(Param::aStart, 21);
    Set(Param::aWidth, 6);
    ShowPage(CPulrec::DacPage);
    Keys({Key_F2, Key_Right, Key_F4, Key_Right});
    ASSERT_TRUE(ConfirmDacPoint());
    Set(Param::aStart, 9);
    const auto isTold = [&] {
        const auto* notice = Screen->findChild<CDLG_MessageBox*>();
        return notice &&
               notice->findChild<QLabel*>()->text() == LangText(Text::NoEchoBehindDacPoint);
    };
    Keys({Key_Right});
    EXPECT_TRUE(isTold());
    Keys({Key_Return});
    EXPECT_FALSE(isTold());

    Order("habit settings 400");
    Set(Param::Range, 125); // the first echo seems to lie behind the second
    Set(Param::aWidth, 31);
    Keys({Key_Right});
    ASSERT_TRUE(DacQuestion());
    EXPECT_TRUE(WaitUntil([&] {
        if (!isTold())
            Keys({Key_Return});
        return isTold();
    }));
    EXPECT_EQ(Value(Param::DACPoints), 1);
}

TEST_P(LivePulser, ADacPointRightAfterANewRangeIsOfItsOwnEcho) {
    Open();
    Set(Param::aWidth, 6);
    ShowPage(CPulrec::DacPage);
    Keys({Key_F2, Key_Right, Key_F4});
    Order("habit settings 400");
    for (const int echo : {1, 2}) {
        Set(Param::Range, float(50 * echo)); // the first echo seems to lie where the second is
        Set(Param::aStart, float(12 * echo - 3));
        Keys({Key_Right});
        ASSERT_TRUE(ConfirmDacPoint());
    }
    const auto& points = Channel().Curves.DacPoints[0];
    EXPECT_NEAR(double(points[1].SampleLevel) / points[0].SampleLevel, 0.62, 0.02);
}

TEST_P(LivePulser, ANoticeGivesWayToTheQuestionForADacPoint) {
    Open();
    Set(Param::aWidth, 12);
    ShowPage(CPulrec::DacPage);
    Keys({Key_F2, Key_Right, Key_F4});
    Send(Screen, {MessageId::LimitedByInstrument, 0, std::vector{Param::PulseWidth}});
    ASSERT_TRUE(WaitUntil([&] { return Screen->findChild<CDLG_MessageBox*>(); }));
    Touch(*Slot(3).findChildren<CSmallButton*>().last());
    EXPECT_EQ(Value(Param::DACPoints), 0);
    EXPECT_TRUE(ConfirmDacPoint());
    EXPECT_EQ(Value(Param::DACPoints), 1);
    EXPECT_GT(Channel().Curves.DacPoints[0][0].SampleLevel, 0);
}

TEST_P(LivePulser, ANoticeOfAValueGoesWithThatValue) {
    Open();
    ShowPage(CPulrec::PulserPage);
    Send(Screen, {MessageId::LimitedByInstrument, 0, std::vector{Param::PulseWidth}});
    ASSERT_TRUE(WaitUntil([&] { return Screen->findChild<CDLG_MessageBox*>(); }));
    AwaitRecords();
    const float before = Value(Param::PulseWidth);
    Touch(*Slot(2).findChildren<CSmallButton*>().last());
    ASSERT_NE(Value(Param::PulseWidth), before);
    EXPECT_TRUE(WaitUntil([&] { return !Screen->findChild<CDLG_MessageBox*>(); }));
}

TEST_P(LivePulser, AWeakEchoIsOfferedAsADacPointWithoutAFlicker) {
    Open();
    for (const auto& [param, value] :
         {std::pair{Param::Range, 100}, {Param::Gain, 10}, {Param::aStart, 92}, {Param::aWidth, 8}})
        Set(param, float(value));
    ShowPage(CPulrec::DacPage);
    Keys({Key_F2, Key_Right, Key_F4, Key_Right});
    auto* question = DacQuestion();
    ASSERT_TRUE(question);
    const auto saysYes = [question] {
        const auto buttons = question->findChildren<CSmallButton*>();
        return std::ranges::any_of(buttons, [](const CSmallButton* button) {
            return button->text() == LangText(Text::Yes);
        });
    };
    ASSERT_TRUE(WaitUntil(saysYes));
    int changes = 0;
    for (int i = 0; i < 100; ++i) {
        const bool before = saysYes();
        QTest::qWait(20);
        changes += saysYes() != before;
    }
    EXPECT_LE(changes, 2) << "in two seconds";
    ASSERT_TRUE(ConfirmDacPoint());
    EXPECT_EQ(Value(Param::DACPoints), 1);
}

TEST_P(LivePulser, ADacPassesThroughItsEchoesAndTcgLevelsThem) {
    Open();
    Set(Param::aWidth, 6);
    ShowPage(CPulrec::DacPage);
    Keys({Key_F2, Key_Right, Key_F4});
    ASSERT_EQ(Channel().GetDacMode(), DacMode::Recording);
    EXPECT_TRUE(Screen->findChild<CParamPopup*>());
    {
        BoxReader boxes;
        Keys({Key_Escape});
        EXPECT_EQ(boxes.Texts, QStringList{LangText(Text(544))});
    }
    const auto mayAddPoint = [&] { // it needs an echo in the gate
        return WaitUntil([&] { return Channel().At(Param::DACPoints).CanIncrease(); });
    };
    for (const int echo : {1, 2, 3}) {
        Set(Param::aStart, float(12 * echo - 3));
        ASSERT_TRUE(mayAddPoint());
        Keys({Key_Right});
        const auto* question = DacQuestion();
        ASSERT_TRUE(question);
        Screen->resize(echo % 2 == 1 ? QSize(1600, 1200) : QSize(800, 600)); // it doesn't block it
        QCoreApplication::processEvents();
        EXPECT_NEAR(question->width(), Screen->width() / 2, 20);
        EXPECT_TRUE(Screen->geometry().contains(question->geometry()));
        ASSERT_TRUE(ConfirmDacPoint());
        ASSERT_EQ(Value(Param::DACPoints), echo);
    }

    // The lock keeps the curve while the gain changes, and stands in the way of a point.
    Keys({Key_F6});
    Touch(PulserButton::DacLock);
    Keys({Key_Up, Key_Up});
    Set(Param::aStart, 44);
    Channel().At(Param::DACPoints).SetMax(MaxDacPoints); // until the next A-scan
    Keys({Key_Right});
    ASSERT_TRUE(Screen->findChild<CDLG_MessageBox*>());
    Keys({Key_Return});
    EXPECT_FALSE(Button(PulserButton::DacLock).IsPressed());
    EXPECT_EQ(Value(Param::Gain), 30) << "at which he locked it";
    ASSERT_TRUE(mayAddPoint());
    Keys({Key_Right});
    ASSERT_TRUE(DacQuestion());
    Keys({Key_Escape}); // a point that is declined leaves the keys working
    EXPECT_EQ(Value(Param::DACPoints), 3);

    Keys({Key_F2, Key_Left});
    ASSERT_EQ(Channel().GetDacMode(), DacMode::Tcg);
    EXPECT_FALSE(Screen->findChild<CParamPopup*>());
    for (const float path : {12.0F, 24.0F, 36.0F})
        EXPECT_NEAR(HeightBetween(AScan(), path - 1, path + 1), 0.8, 0.06) << path;

    Keys({Key_Left});
    const auto& curves = AScan().Drawing.Curves;
    const auto curveAt = [&](int curve, float path) {
        return curves[size_t(curve)].Points[size_t(path / 50 * 400)];
    };
    ASSERT_TRUE(curves[AScanDrawing::DacCurve].Visible);
    for (const float path : {12.0F, 24.0F, 36.0F})
        EXPECT_NEAR(curveAt(AScanDrawing::DacCurve, path),
                    HeightBetween(AScan(), path - 1, path + 1), 0.02);

    Touch(PulserButton::Curve1);
    Keys({Key_F2, Key_Down, Key_Down, Key_Down, Key_Down, Key_Down, Key_Down});
    EXPECT_EQ(Button(PulserButton::Curve2).text(), "-6 dB");
    EXPECT_NEAR(curveAt(AScanDrawing::Curve2, 12), 0.4, 0.02);
    EXPECT_EQ(Value(Param::Gain), 30);
}

TEST_P(LivePulser, DgsIsAppliedModifiedAndLeft) {
    Open();
    Channel().SetAGainFromGain();
    Channel().SetBGainFromGain();
    const auto before = Channel().ExportParamArray();
    ShowPage(CPulrec::DacPage);
    Touch(PulserButton::Dgs);
    EXPECT_EQ(Slot(1).GetParam()->Id(), Param::Range); // what the probe's choice changes
    EXPECT_FALSE(Button(PulserButton::Close).isVisible());
    auto& probes = Control<QComboBox>(1041);
    Touch(Control(1042));
    Keys({Key_Right, Key_Up});
    EXPECT_EQ(Value(Param::Gain), 30.5);
    const QString probe = probes.currentText();
    EXPECT_EQ(probe, probes.itemText(1));
    Touch(PulserButton::DgsBackWallGain);
    const float gain = Value(Param::Gain);
    EXPECT_GT(gain, 30.5);
    Keys({Key_Up});
    Touch(PulserButton::DgsApply);
    Keys({Key_Escape});
    EXPECT_EQ(Channel().GetDacMode(), DacMode::Dgs);
    EXPECT_THAT(Screen->windowTitle().toStdString(), testing::HasSubstr(probe.toStdString()));
    EXPECT_TRUE(AScan().Drawing.Curves[AScanDrawing::DacCurve].Visible);
    EXPECT_TRUE(InstrumentHas(Param::Gain, gain));

    Touch(PulserButton::Dgs);
    EXPECT_FALSE(probes.isEnabled());
    Touch(PulserButton::DgsModify);
    BoxReader boxes;
    boxes.Button = 1; // he only wanted to look: the reference echo's gain is still there
    Keys({Key_Escape});
    EXPECT_EQ(std::exchange(boxes.Texts, {}), QStringList{LangText(Text::EndDgsQuestion)});
    Screen->close();
    Settle();
    EXPECT_EQ(boxes.Texts, QStringList{LangText(Text::EndDgsQuestion)});
    ASSERT_TRUE(Screen->isVisible() && Channel().DgsPanelOpen);
    Touch(PulserButton::DgsBackWallGain);
    EXPECT_EQ(Value(Param::Gain), gain);
    Touch(PulserButton::DgsModify);
    boxes.Button = 0;
    Touch(PulserButton::DgsClose);
    EXPECT_THAT(Channel().ExportParamArray(), testing::ElementsAreArray(before));
    EXPECT_EQ(Screen->windowTitle(), "Pulser/Receiver");
    EXPECT_TRUE(InstrumentHas(Param::Range, 50));
    EXPECT_TRUE(Reads(12.0, OneSample));
}

TEST_P(LivePulser, TheGainOfADgsReferenceIsNotLostUnasked) {
    Open();
    Touch(PulserButton::Dgs);
    Touch(PulserButton::DgsBackWallGain);
    const float gain = Value(Param::Gain);
    ASSERT_GT(gain, 30);
    BoxReader boxes;
    boxes.Button = 1;
    Keys({Key_Escape});
    Touch(PulserButton::DgsClose);
    EXPECT_EQ(boxes.Texts, QStringList(2, LangText(Text::EndDgsQuestion)));
    ASSERT_TRUE(Channel().DgsPanelOpen);
    EXPECT_EQ(Value(Param::Gain), gain);
    boxes.Button = 0;
    Touch(PulserButton::DgsClose);
    EXPECT_EQ(Value(Param::Gain), 30);
    boxes.Texts.clear();
    Touch(PulserButton::Dgs); // without a reference there is nothing to lose
    Keys({Key_Escape});
    EXPECT_FALSE(Channel().DgsPanelOpen);
    EXPECT_EQ(boxes.Texts, QStringList());
}

/// As when the system ends the program.
TEST_P(LivePulser, AMeasuredDgsReferenceOutlastsAnEndThatNobodyIsAskedAbout) {
    float gain = 0;
    for (const PulserButton last : {PulserButton::DgsBackWallGain, PulserButton::DgsModify}) {
        Open();
        Touch(PulserButton::Dgs);
        Touch(last);
        if (gain == 0)
            gain = Value(Param::Gain);
        Close();
        CPulrec next;
        next.LoadFromRegistry(GetActivePulrec().ContextName);
        for (const CPulrec* channel : {&GetActivePulrec(), &next}) {
            EXPECT_EQ(channel->GetDacMode(), DacMode::Dgs);
            EXPECT_GT(channel->GetParamFloat(Param::Gain), 30);
            EXPECT_EQ(channel->GetParamFloat(Param::Gain), gain);
            ASSERT_TRUE(channel->SettingsWithoutDgs());
            EXPECT_EQ(channel->SettingsWithoutDgs()->GetParamFloat(Param::Gain), 30);
        }
    }
    Open();
    Touch(PulserButton::Dgs);
    Touch(PulserButton::DgsModify);
    const BoxReader boxes; // he is there, and agrees
    Screen->close();
    Settle();
    Close();
    EXPECT_EQ(boxes.Texts, QStringList{LangText(Text::EndDgsQuestion)});
    EXPECT_EQ(GetActivePulrec().GetDacMode(), DacMode::Off);
    EXPECT_EQ(GetActivePulrec().GetParamFloat(Param::Gain), 30);
}

TEST_P(LivePulser, ADigitIsForTheLitParameterAlsoAfterAListWasUsed) {
    Open();
    Touch(PulserButton::Dgs);
    auto& diameters = Control<QComboBox>(1043);
    diameters.setFocus();
    const int chosen = diameters.currentIndex();
    Keys({Key_F2});
    QTest::keyClick(&diameters, Key_4);
    EXPECT_EQ(diameters.currentIndex(), chosen);
    auto* pad = Screen->findChild<CDLG_NumPad*>();
    ASSERT_TRUE(pad && pad->isVisible());
    QTest::keyClick(pad, Key_Return);
    Settle();
    EXPECT_EQ(Value(Param::TransLoss), 4);
}

TEST_P(LivePulser, AGateViewOutlastsTheLogarithmicDisplayAndALookAtTheDgsPanel) {
    Open();
    Touch(PulserButton::ViewA);
    const std::function<void()> looks[] = {
        [&] {
            Set(Param::Display, ValueOf(DisplayMode::Logarithmic));
            EXPECT_EQ(Value(Param::Range), 50);
            Set(Param::Display, ValueOf(DisplayMode::FullWave));
        },
        [&] {
            Touch(PulserButton::Dgs);
            EXPECT_NE(Value(Param::Range), 12);
            Touch(PulserButton::DgsClose);
        },
    };
    for (const auto& look : looks) {
        SCOPED_TRACE(&look - looks);
        look();
        EXPECT_TRUE(Channel().GateView.ShowsA());
        EXPECT_TRUE(Button(PulserButton::ViewA).IsPressed());
        EXPECT_EQ(Value(Param::Range), 12);
        EXPECT_TRUE(Reads(12.0, OneSample));
    }
    Touch(PulserButton::ViewA);
    EXPECT_EQ(Value(Param::Range), 50);
}

/// A double click on the DAC mode loses as much as the panel's end, and may be a slip.
TEST_P(LivePulser, ADgsCurveBecomesAnOrdinaryOneOnlyWhenThatIsMeant) {
    Open();
    Touch(PulserButton::Dgs);
    Touch(PulserButton::DgsBackWallGain);
    Touch(PulserButton::DgsApply);
    Touch(PulserButton::DgsClose);
    ShowPage(CPulrec::DacPage);
    ASSERT_EQ(Slot(1).GetParam()->Id(), Param::DACMode);
    for (const auto& [answer, mode] : {std::pair(size_t(1), DacMode::Dgs), {0, DacMode::Curve}}) {
        BoxReader boxes;
        boxes.Button = answer;
        QTest::mouseDClick(&Slot(1), LeftButton, {}, {5, 5});
        Settle();
        EXPECT_EQ(boxes.Texts, QStringList{LangText(Text::KeepDgsCurveQuestion)});
        EXPECT_EQ(Channel().GetDacMode(), mode);
        EXPECT_EQ(Value(Param::aSwitch), float(mode == DacMode::Curve)) << "as before DGS";
    }
}

/// It goes on with the thaw, and depths count from elsewhere. The windows of a multi-A-scan would
/// move with the water.
TEST_P(LivePulser, AnInterfaceGateThatWaitedForANewAScanIsToldBeforeTheScanThatNeedsNone) {
    Order("water 8");
    for (const unsigned needs : {0U, unsigned(Needs::NoInterfaceGate)}) {
        Open({.Mask = needs});
        PressFreeze();
        // As a file of an instrument without one brings it.
        Channel().At(Param::IEActive).TakeOwnValue(1);
        Keys({Key_F8});
        ASSERT_TRUE(Screen->isVisible());
        EXPECT_EQ(Value(Param::IEActive), 1);
        const auto* told = Screen->findChild<CDLG_MessageBox*>();
        ASSERT_TRUE(told);
        EXPECT_TRUE(told->findChild<QLabel*>()->text().startsWith(LangText(Text::GateHasWaited)));
        if (needs) {
            Keys({Key_F8});
            EXPECT_TRUE(Screen->isVisible());
            Set(Param::IEActive, 0);
        }
        Keys({Key_F8});
        EXPECT_FALSE(Screen->isVisible());
        Set(Param::IEActive, 0);
    }
}

TEST_P(LivePulser, AFrozenAScanStandsStillUntilItsInterfaceGateIsChanged) {
    Order("water 8");
    Open();
    PressFreeze();
    const std::vector<float> trace = AScan().Drawing.Trace;
    Touch(PulserButton::InterfaceGate);
    EXPECT_EQ(Channel().Freeze, FreezeMode::Frozen) << "he only looks";
    Set(Param::IEStart, 6);
    EXPECT_EQ(Channel().Freeze, FreezeMode::Frozen) << "the gate is off";
    EXPECT_EQ(AScan().Drawing.Trace, trace);
    for (const auto& [param, value] :
         {std::pair(Param::IEActive, 1.0F), {Param::IEStart, 5}, {Param::IEThreshold, 30}}) {
        Channel().SetFreezeMode(FreezeMode::Frozen);
        Set(param, value);
        EXPECT_EQ(Channel().Freeze, FreezeMode::Live) << int(param);
    }
}

TEST_P(LivePulser, TwoEchoesCalibrateDelayAndVelocity) {
    Order("water 3.7");
    Open();
    for (const auto& [param, value] : {std::pair{Param::USVelocity, 5000.0F},
                                       {Param::aStart, 19},
                                       {Param::aWidth, 5},
                                       {Param::bSwitch, 1},
                                       {Param::bStart, 30},
                                       {Param::bWidth, 5}})
        Set(param, value);
    PressFreeze();
    Keys({Key_F6, Key_F6});
    ShowPage(CPulrec::MeasurePage);

    // Each step of the modal dialogs, when the one before has had its effect.
    QTimer steps;
    int turns = 0;
    steps.callOnTimeout([&] {
        auto* dialog = qobject_cast<CBaseDialog*>(QApplication::activeModalWidget());
        const auto press = [&](int id) {
            auto* button =
                dialog ? qobject_cast<QAbstractButton*>(dialog->FindControl(id)) : nullptr;
            if (!button || !button->isEnabled())
                return false;
            button->click();
            return true;
        };
        if (dialog && ++turns > 300)
            return dialog->reject();
        if (dialog && dialog->inherits("CAutoCalDlg")) {
            Channel().SetParamValue(Param::MTDSA, 12);
            Channel().SetParamValue(Param::MTDSB, 24);
            if (std::abs(Channel().FormatReadout(Channel().CurrentAScan())->Value - 22.6) > 0.2)
                return; // still of the earlier velocity
        }
        press(CMeasDialog::FirstButton + 1) || press(1054) || press(1053) || press(1046);
    });
    steps.start(50);
    Touch(PulserButton::MeasurementTools);

    constexpr double Sample = 20.0 / 400; // microseconds
    EXPECT_NEAR(Value(Param::ProbeDelay), 5.0, 1.5 * Sample);
    EXPECT_NEAR(Value(Param::USVelocity), 5920, 5920 * Sample / 4.05);
    Keys({Key_F1, Key_Right});
    EXPECT_EQ(Channel().At(Param::Gain).NotifyWindow(), &Slot(0));
}

TEST_P(LivePulser, ApiSizesByTheHalfAmplitudeWidth) {
    Open();
    Touch(PulserButton::Api);
    PressFreeze();
    PressFreeze(); // which holds the peaks
    Touch(PulserButton::Define);
    EXPECT_THAT(Control<QLabel>(1198).text().toStdString(), testing::StartsWith("K = "));
    EXPECT_LT(Value(Param::aWidth), 4) << "over the echo at half its height";
    Touch(PulserButton::Api); // closed, with the peaks still held
    EXPECT_EQ(std::tuple(Value(Param::aStart), Value(Param::aWidth)), std::tuple(3, 12));
    Touch(PulserButton::Api);
    Touch(PulserButton::Define);
    EXPECT_LT(Value(Param::aWidth), 4);
    Keys({Key_F6});
    EXPECT_EQ(std::tuple(Value(Param::aStart), Value(Param::aWidth)), std::tuple(3, 12));
    Set(Param::Gain, 24);
    Keys({Key_F6, Key_F6});
    Touch(PulserButton::Evaluate);
    EXPECT_EQ(Control<QLabel>(1197).text(), "Out Of Range");
}

TEST_P(LivePulser, WhatIsTypedAfterAClickOnTheSizeOfTheReferenceIsThatSize) {
    Open();
    Touch(PulserButton::Api);
    const float gain = Value(Param::Gain);
    Touch(Control(1026), {20, 10});
    Keys({Key_5});
    auto* pad = Screen->findChild<CDLG_NumPad*>();
    ASSERT_TRUE(pad);
    QTest::keyClick(pad, Key_Return);
    Settle();
    EXPECT_EQ(Value(Param::APIDR), 5);
    Keys({Key_Right});
    EXPECT_GT(Value(Param::APIDR), 5);
    EXPECT_EQ(Value(Param::Gain), gain);
    Keys({Key_F1, Key_Right});
    EXPECT_GT(Value(Param::Gain), gain);
    Touch(Control(1026), {20, 10});
    Touch(PulserButton::Api); // the tool goes, and the keys are the page's again
    Keys({Key_Left});
    EXPECT_EQ(Value(Param::Gain), gain);
}

TEST_P(LivePulser, ThePulseRateIsLockedUntilTheInstrumentReleasesIt) {
    Open();
    ShowPage(CPulrec::PulserPage);
    Touch(PulserButton::PrfLock);
    EXPECT_TRUE(Button(PulserButton::PrfLock).IsPressed());
    EXPECT_TRUE(WaitUntil([&] { return Instrument.Simulator.Channel().PRFLocked; }));
    Order("unlock");
    EXPECT_TRUE(WaitUntil([&] { return !Button(PulserButton::PrfLock).IsPressed(); }));
}

TEST_P(LivePulser, AnAlarmMakesThePulserSafeBeforeAnybodyAnswers) {
    Open();
    Set(Param::PRF, 2000);
    int warnings = 0;
    QTimer reader;
    reader.callOnTimeout([&] {
        // Under the open box the link goes on: the end of the alarm and new A-scans come through.
        if (!OpenBox() || Instrument.Simulator.Channel().Params[size_t(Param::PRF)] != 200)
            return;
        Order("plate 7.5");
        if (HeightBetween(AScan(), 7, 8) > 0.2) {
            ++warnings;
            PressButton(*OpenBox(), 0);
        }
    });
    reader.start(10);
    Order("alarm 1");
    Order("alarm 1");
    EXPECT_TRUE(WaitUntil([&] { return warnings > 0; }));
    AwaitRecords();
    EXPECT_EQ(warnings, 1);
}

TEST_P(LivePulser, TheChannelOutlivesTheScreenAndIsStored) {
    Open();
    Set(Param::Gain, 33);
    Touch(PulserButton::Dgs); // left in the middle of something
    Close();

    CPulrec& channel = GetActivePulrec();
    EXPECT_FALSE(channel.DgsPanelOpen);
    EXPECT_FALSE(channel.OwnerWindow());
    channel.SelectPage(CPulrec::GateAPage); // would reach the controls
    channel.EnterDgsMode();
    channel.CloseDgsPanel();
    CPulrec stored;
    stored.LoadFromRegistry(channel.ContextName);
    EXPECT_EQ(stored.GetParamFloat(Param::Gain), 33);
    EXPECT_EQ(stored.GetParamFloat(Param::Range), 50);
}

TEST_P(LivePulser, AScanHasTheRangeThatWasSetThoughATenthMoreWasInSight) {
    Open();
    QTest::mouseDClick(&AScan(), LeftButton, {}, {AScan().width() - 5, 20});
    EXPECT_FLOAT_EQ(Value(Param::Range), 55);
    Close();
    EXPECT_EQ(GetActivePulrec().GetParamFloat(Param::Range), 50);
    EXPECT_TRUE(InstrumentHas(Param::Range, 50));
}

TEST_P(LivePulser, TheEchoOfASilentInstrumentDoesNotStay) {
    Open();
    ASSERT_TRUE(Reads(12.0, OneSample));
    Order("silence on");
    ASSERT_TRUE(WaitUntil([&] { return Screen->windowTitle().contains("No data"); }, 20'000));
    EXPECT_LT(HeightBetween(AScan(), 10, 14), 0.05);
    EXPECT_FALSE(Measure().Value().contains("12"));
    if (GetParam() == 1)
        PressFreeze(); // there is nothing to keep yet
    Order("silence off");
    EXPECT_TRUE(Reads(12.0, OneSample));
    EXPECT_FALSE(Screen->windowTitle().contains("No data"));
}

TEST_P(LivePulser, AnInstrumentThatWasSilentHearsWhatWasSetMeanwhile) {
    Open();
    float range = 50;
    for (const int milliseconds : {600, 4000}) {
        ASSERT_TRUE(Reads(12.0, OneSample));
        Order("silence on");
        QTest::qWait(milliseconds);
        Set(Param::Range, range *= 2);
        Order("silence off");
        PressFreeze();
        EXPECT_TRUE(Reads(12.0, range / 50 * OneSample)) << milliseconds;
        Channel().SetFreezeMode(FreezeMode::Live);
    }
}

TEST_P(LivePulser, MeasuresWhereAMultiAScanHasLostTheInstrument) {
    Order("habit keeps 1");
    Order("water 5");
    {
        const MultiAScanMode mode(GetActivePulrec());
        ASSERT_TRUE(WaitUntil([&] { return Instrument.Simulator.Channel().MultiAScanSamples; }));
        Order("lose");
        ASSERT_TRUE(WaitUntil([] { return !InstrumentLink().IsConnected(); }));
    }
    Instrument.Operate();
    SetUpForPlate(GetActivePulrec());
    Open();
    Set(Param::IEActive, 1);
    EXPECT_TRUE(Reads(12.0, 0.5));
}

TEST_P(LivePulser, AFrozenEchoGoesWithItsFreezeOnceTheInstrumentIsLost) {
    Open();
    ASSERT_TRUE(Reads(12.0, OneSample));
    PressFreeze();
    Order("lose");
    ASSERT_TRUE(WaitUntil([&] { return Screen->windowTitle().contains("No data"); }));
    EXPECT_GT(HeightBetween(AScan(), 10, 14), 0.3);
    Touch(PulserButton::Freeze); // which holds the peaks
    Touch(PulserButton::Freeze);
    EXPECT_TRUE(WaitUntil([&] { return HeightBetween(AScan(), 10, 14) < 0.05; }, 20'000));
}

TEST_P(LivePulser, AnEchoGoesWhenOnlyAScansOfOtherSettingsFollow) {
    if (GetParam() < 2)
        GTEST_SKIP() << "older hardware has one length of A-scans";
    Order("water 5");
    Open();
    Set(Param::IEActive, 1);
    ASSERT_TRUE(Reads(12.0, 0.5));
    InstrumentLink().SetSendBlocked(true); // an instrument that does not obey
    Set(Param::Range, 70);
    EXPECT_TRUE(WaitUntil([&] { return Screen->windowTitle().contains("No data"); }, 20'000));
    EXPECT_TRUE(AScan().Drawing.Trace.empty());
}
