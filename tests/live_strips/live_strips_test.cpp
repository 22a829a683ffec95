#include "foundation/language.h"
#include "link/data_record.h"
#include "link/payload.h"
#include "support/gate_drag.h"
#include "support/rate_in_silence.h"
#include "support/strips_desk.h"
#include "views/strips/fft/strip_spectra.h"

#include <QTest>
#include <QtEndian>

namespace {

using LiveStripsTest = DeskTest<StripsDesk>;
using LiveStripsEverywhere = LiveStripsTest;
using LiveStripsHardware = LiveStripsTest;
using LiveStripsScreen = LiveStripsTest;
INSTANTIATE_TEST_SUITE_P(, LiveStripsEverywhere,
                         testing::Values(LiveCase{1}, LiveCase{2}, LiveCase{1, true},
                                         LiveCase{2, true}));
INSTANTIATE_TEST_SUITE_P(, LiveStripsHardware, testing::Values(LiveCase{1}, LiveCase{2}));
INSTANTIATE_TEST_SUITE_P(, LiveStripsScreen, testing::Values(LiveCase{2}));

/// The middle of the columns between 30 and 70 mm that have an echo in gate A, in millimetres.
double InclusionIn(const Strip& strip, double unit) {
    const ColumnRange near = {strip.ColumnAt(float(30 / unit)), strip.ColumnAt(float(70 / unit))};
    double sum = 0, count = 0;
    for (int column = near.First; const ColumnResult& result : strip.Evaluate(near)) {
        sum += result.Echo * strip.MiddleOf(column++) * unit;
        count += result.Echo;
    }
    return sum / count;
}

TEST_P(LiveStripsEverywhere, BothProbesFindTheInclusionAtItsPlace) {
    Open();
    BeginScan();
    EXPECT_FALSE(IsEnabled(CLiveLineScreen::IdBack) || IsEnabled(CLiveLineScreen::IdScanLength) ||
                 IsEnabled(CDLG_MultiStrip::SaveButton) || IsEnabled(CDLG_MultiStrip::OpenButton));
    Sweep(0, 80, 8);
    EXPECT_EQ(StripAt(1).Columns->State(43), ColumnState::GapCopy);
    Sweep(80, 2, -1);
    Press(Key::Escape);
    ASSERT_TRUE(Screen->IsHolding());
    EXPECT_FALSE(IsEnabled(CLiveLineScreen::IdScanLength) ||
                 IsEnabled(CDLG_MultiStrip::OpenButton));

    const auto saved = SaveAndRead();
    ASSERT_TRUE(saved);
    EXPECT_FALSE(saved->TimeBased);
    EXPECT_EQ(saved->EncoderName, "Default");
    EXPECT_GT(saved->DistancePerCount, 0);
    ASSERT_EQ(saved->Strips.size(), 2u);
    for (const Strip& strip : saved->Strips) {
        EXPECT_EQ(strip.Count(), 81);
        EXPECT_EQ(strip.Columns->State(43), ColumnState::Recorded);
        EXPECT_NEAR(InclusionIn(strip, Unit()), 50, saved->Step * Unit());
    }
    ExpectSamePicture(*saved);

    PressKeys(*Screen, {Key::F8}); // a double press clears it, and starts nothing
    Press(Key::F8);
    EXPECT_EQ(Screen->GetState(), State::Idle);
    EXPECT_EQ(StripAt(0).Count(), 0);
    EXPECT_TRUE(IsEnabled(CLiveLineScreen::IdScanLength) &&
                !IsEnabled(CDLG_MultiStrip::SaveButton));
}

TEST_P(LiveStripsEverywhere, TheFdbScanHasTheProbesFrequency) {
    SetUpForSpectra();
    Open<CDLG_FDBScan>();
    BeginScan();
    EXPECT_FALSE(InstrumentLink().IsStreaming());
    Sweep(0, 30, 3);
    Press(Key::Escape);
    ASSERT_TRUE(Screen->IsHolding());
    EXPECT_EQ(StripAt(0).Columns, StripAt(1).Columns);
    const auto saved = SaveAndRead("FDB00001.lfdb", FdbScanFormat);
    ASSERT_TRUE(saved);
    const Strip &map = saved->Strips[0], &spectra = saved->Strips[1];
    EXPECT_EQ(map.Settings().GetDisplayMode(), DisplayMode::RF);
    ASSERT_EQ(spectra.Type(), StripType::Fft);
    // A short echo's spectrum has a flat top, on which noise moves the peak of a single column.
    constexpr int columns = 27;
    const StripSpectra measuring(spectra.Settings());
    double sum = 0;
    for (int column = 0; column < columns; ++column)
        sum += measuring.Measure(spectra.Traces(column), 2, 8).Main.Frequency;
    EXPECT_NEAR(sum / columns, 5, 0.2);
    ExpectSamePicture(*saved);
}

TEST_P(LiveStripsScreen, AGateThatWasMovedInAnFdbScanStaysThere) {
    SetUpForSpectra();
    const CPulrec& channel = GetActivePulrec();
    const float before = channel.GetParamFloat(Param::aStart);
    Open<CDLG_FDBScan>();
    BeginScan();
    EXPECT_TRUE(DragGateA(Screen->Pane(0).AScan, 0.2F));
    const float moved = StripAt(0).Settings().GetParamFloat(Param::aStart);
    EXPECT_NEAR(moved - before, 4, 0.2);
    EXPECT_EQ(channel.GetParamFloat(Param::aStart), moved);
    Screen.reset();
    CPulrec next;
    next.LoadFromRegistry(channel.ContextName);
    EXPECT_EQ(next.GetParamFloat(Param::aStart), moved);
}

TEST_P(LiveStripsScreen, AGateBelowTheZeroLineStaysThereInAnFdbScan) {
    SetUpForSpectra();
    CPulrec& channel = GetActivePulrec();
    channel.ChangeParamValue(Param::Display, ValueOf(DisplayMode::RF));
    channel.ChangeParamValue(Param::aThreshold, -30);
    channel.ChangeParamValue(Param::Display, ValueOf(DisplayMode::Spectrum));
    channel.ChangeParamValue(Param::Reject, 40);
    Open<CDLG_FDBScan>();
    EXPECT_EQ(StripAt(0).Settings().GetParamFloat(Param::aThreshold), -30);
    EXPECT_EQ(StripAt(0).Settings().GetParamFloat(Param::Reject), 0) << "RF shows every sample";
    BeginScan();
    EXPECT_TRUE(DragGateA(Screen->Pane(0).AScan, 0.2F));
    const float dragged = StripAt(0).Settings().GetParamFloat(Param::aThreshold);
    EXPECT_NEAR(dragged, -30, 3);
    Screen.reset();
    channel.LoadFromRegistry(QString(channel.ContextName));
    EXPECT_GT(channel.GetParamFloat(Param::aThreshold), 0) << "a spectrum's trace has none there";
    channel.ChangeParamValue(Param::Display, ValueOf(DisplayMode::RF));
    EXPECT_EQ(channel.GetParamFloat(Param::aThreshold), dragged);
}

TEST_P(LiveStripsHardware, TheHandMovesTheProbeInAnFdbScan) {
    SetUpForSpectra();
    Open<CDLG_FDBScan>();
    Order("pass 60");
    ASSERT_TRUE(StartScan(*Screen));
    EXPECT_TRUE(WaitUntil([&] { return StripAt(0).Count() > 20; }, Patience));
}

TEST_P(LiveStripsHardware, TurningBackInsideOneRecordSpoilsNothing) {
    Open();
    BeginScan();
    Order("record 8 17 26 35 41.5 50.5 60.5 70.5 62 53 44 35 26 20.5 11 2 -4 140 160 25.5");
    ASSERT_TRUE(WaitUntil([&] { return Position().contains("25.0"); }, Patience));
    const Strip& strip = StripAt(0);
    ASSERT_EQ(strip.Count(), 71); // it has jumped over the rest
    for (const auto& [column, state] : {std::pair{50, ColumnState::Recorded},
                                        {70, ColumnState::Recorded},
                                        {49, ColumnState::GapCopy}})
        EXPECT_EQ(strip.Columns->State(column), state) << column;
    const std::vector<ColumnResult> results = strip.EvaluateAllSamples();
    EXPECT_TRUE(results[50].Echo && results[49].Echo);
    EXPECT_FALSE(results[0].Echo);
}

TEST_P(LiveStripsHardware, OnlyTheSecondChannelIsActive) {
    House.channels.GetChannel(1)->Active = false;
    Open();
    BeginScan();
    Sweep(0, 60);
    Press(Key::F8);
    const auto saved = SaveAndRead();
    ASSERT_TRUE(saved && saved->Strips.size() == 1);
    EXPECT_EQ(saved->Strips[0].Entry().Channel, 2);
    EXPECT_NEAR(InclusionIn(saved->Strips[0], 1), 50, 1);
}

TEST_P(LiveStripsHardware, AProbeThatHasFallenSilentShowsNoEchoAnyMore) {
    Open();
    BeginScan();
    Sweep(0, 10);
    const auto shows = [this](int strip) {
        return !Screen->Pane(strip).AScan.Drawing.Trace.empty();
    };
    ASSERT_TRUE(WaitUntil([&] { return shows(0) && shows(1); }, Patience));
    Order("habit mute 2");
    EXPECT_TRUE(WaitUntil([&] { return !shows(1); }, Patience));
    EXPECT_TRUE(shows(0));
    Sweep(11, 20);
    EXPECT_EQ(StripAt(0).Count(), 21);
    EXPECT_EQ(StripAt(1).Count(), 11) << "the other one goes on alone";
    Order("habit mute 0");
    EXPECT_TRUE(WaitUntil([&] { return shows(1); }, Patience));
}

TEST_P(LiveStripsHardware, ALongScanFollowsTheProbeBothWays) {
    Choices().WriteFloat("ScanLength", 3000);
    Choices().WriteInt("IsFlippedMode", GetParam().Generation - 1);
    Open();
    BeginScan();
    for (const auto& [from, to] : {std::pair{0, 500}, {500, 700}, {700, 720}, {720, 60}, {60, 0}}) {
        Sweep(from, to, to > from ? 10 : -10);
        const auto inSight = [&, to = to] {
            const ColumnRange shown = Screen->Chart().Geometry().VisibleSlots();
            return shown.First <= to && to + 20 < shown.End;
        };
        EXPECT_TRUE(WaitUntil(inSight, Patience)) << to;
        Screen->grab();
    }
    Press(Key::F8);
    ExpectSamePicture(Screen->Inspection());
}

TEST_P(LiveStripsEverywhere, ATimedScanEndsWithItsLastColumn) {
    ByTime();
    FireSlowly(); // a busy machine simulates no more in time, and would leave a gap
    struct Quick : CDLG_MultiStrip {
        void LoadSettings(const CRegistry& key) override {
            CDLG_MultiStrip::LoadSettings(key);
            m_parameters.ScanTime.SetMin(1);
            m_parameters.ScanTime.SetValue(6);
        }
    };
    Order("encoder off");
    Open<Quick>();
    ASSERT_TRUE(StartScan(*Screen));
    QWidget* const stop = Screen->FindControl(CLiveLineScreen::IdStartStop);
    QTest::mousePress(stop, Qt::LeftButton);
    ASSERT_TRUE(WaitUntil([&] { return Screen->IsHolding(); }, Patience));
    QTest::mouseRelease(stop, Qt::LeftButton); // too late to stop it, and not meant to clear it
    ASSERT_TRUE(Screen->IsHolding());
    EXPECT_TRUE(Position().contains(GetParam().Imperial ? " 4.00" : " 100.0"));
    const auto saved = SaveAndRead();
    ASSERT_TRUE(saved && saved->TimeBased);
    for (const Strip& strip : saved->Strips) {
        EXPECT_LE(strip.Count(), 100);
        if (GetParam().Generation < 2)
            continue; // older hardware goes by the clock of a busy machine, which may leave a gap
        EXPECT_EQ(strip.Count(), 100);
        EXPECT_EQ(strip.Columns->State(99), ColumnState::Recorded);
    }
    EXPECT_EQ(Instrument.Simulator.Received(4097).back()[0], 67);
}

TEST_P(LiveStripsHardware, APulledEncoderEndsTheScanAndTheNextOneWaitsForIt) {
    const auto isByTime = [this] {
        return Screen->Control<QCheckBox>(CLiveLineScreen::IdTimeBased).isChecked();
    };
    const auto comesBack = [&](bool waits) {
        Order(waits ? "encoder off" : "encoder on");
        return WaitUntil(
                   [&] {
                       return IsEnabled(CLiveLineScreen::IdStartStop) != waits &&
                              Position().contains(LangText(Text::NoEncoderShort)) == waits;
                   },
                   Patience) &&
               !isByTime() && IsEnabled(CLiveLineScreen::IdTimeBased);
    };
    Open();
    EXPECT_TRUE(comesBack(true) && comesBack(false)); // a loose plug, before the scan
    BeginScan();
    Sweep(0, 30);
    Order("encoder off");
    ASSERT_TRUE(WaitUntil([&] { return Screen->IsHolding(); }, Patience));
    EXPECT_TRUE(TextOf(*Screen).contains(LangText(Text::EncoderLostInScan)));
    EXPECT_FALSE(isByTime());
    Press(Key::Enter);
    const auto saved = SaveAndRead();
    ASSERT_TRUE(saved);
    EXPECT_FALSE(saved->TimeBased);
    EXPECT_EQ(saved->Strips[0].Count(), 31);
    Press(Key::F8); // clears it
    EXPECT_TRUE(comesBack(true));
    Open(); // the choice is kept for the next visit, too
    EXPECT_TRUE(comesBack(true) && comesBack(false));
}

TEST_P(LiveStripsScreen, SilenceEndsATimedScanWithOneMessage) {
    ByTime();
    Choices().WriteFloat("ScanTime", 60); // else it may end by itself before
    Open();
    BeginScan();
    ASSERT_TRUE(WaitUntil([&] { return StripAt(0).Count() > 0; }, Patience));
    Order("silence on");
    ASSERT_TRUE(WaitUntil([&] { return Screen->IsHolding(); }, Patience));
    const auto boxes = Screen->findChildren<CDLG_MessageBox*>();
    ASSERT_EQ(boxes.size(), 1);
    EXPECT_TRUE(TextOf(*boxes[0]).contains("the scan was stopped"));
    Order("silence off");
    Press(Key::Enter);
    EXPECT_TRUE(SaveAndRead());
}

TEST_P(LiveStripsScreen, TellOfPlacesThatASilenceCostUntilTheyAreCleared) {
    Open();
    BeginScan();
    Sweep(0, 30, 3);
    const auto box = [this] { return Screen->findChild<CDLG_MessageBox*>(); };
    const auto tells = [&](Text text) {
        return WaitUntil([&] { return box() && TextOf(*box()) == LangText(text); }, Patience);
    };
    Order("silence on");
    ASSERT_TRUE(tells(Text::NoDataFromInstrument));
    Order("silence off");
    ASSERT_TRUE(tells(Text::DataWereMissing));
    Press(Key::F8);
    ASSERT_TRUE(SaveAndRead());
    EXPECT_TRUE(tells(Text::DataWereMissing));
    QTest::qWait(QApplication::doubleClickInterval() + 50);
    Press(Key::F8);
    ASSERT_FALSE(Screen->IsHolding());
    EXPECT_FALSE(box());
}

TEST_P(LiveStripsScreen, AreNotClearedForNothingWhileTheInstrumentIsSilent) {
    Open();
    BeginScan();
    Sweep(0, 30, 3);
    const std::vector<float>& trace = Screen->Pane(0).AScan.Drawing.Trace;
    ASSERT_TRUE(WaitUntil([&] { return !trace.empty(); }, Patience));
    Press(Key::F8);
    ASSERT_TRUE(Screen->IsHolding());
    QTest::qWait(int(LatePress / std::chrono::milliseconds(1)));
    Order("silence on");
    const auto staysWhenAsked = [&] {
        BoxReader question;
        question.Button = 2;
        Press(Key::F8);
        return WaitUntil([&] { return !question.Texts.isEmpty() && !OpenBox(); }, Patience) &&
               Screen->IsHolding();
    };
    ASSERT_TRUE(WaitUntil([] { return !HearsInstrument(); }, Patience));
    EXPECT_TRUE(staysWhenAsked()) << "from when on none can start";
    ASSERT_TRUE(
        WaitUntil([&] { return !Screen->findChildren<CDLG_MessageBox*>().empty(); }, Patience));
    Press(Key::Enter);
    EXPECT_FALSE(trace.empty()) << "it is the scan's";
    EXPECT_TRUE(staysWhenAsked());
    BoxReader question;
    question.Button = 1;
    Press(Key::F8);
    EXPECT_TRUE(WaitUntil([&] { return !Screen->IsHolding(); }, Patience));
    EXPECT_TRUE(trace.empty()) << "nobody knows what the probe sees";
}

TEST_P(LiveStripsHardware, AnAlarmResetsTheInstrumentAndNotTheScan) {
    for (const bool fdb : {false, true}) {
        GetActivePulrec().ChangeParamValue(Param::PRF, 500);
        fdb ? Open<CDLG_FDBScan>() : Open();
        BeginScan();
        Sweep(0, 10);
        const auto isReset = [&](int channel) {
            return Instrument.Simulator.Channel(channel).At(ChannelSetup::PRF) == 200;
        };
        ExpectMessage(
            Text::PulserAlarmReset, [&] { Order("alarm 1"); },
            [&] { EXPECT_TRUE(WaitUntil([&] { return isReset(1) && isReset(2); }, Patience)); });
        Order("alarm 0");
        Screen->OnMessage({MessageId::RateAcknowledged}); // is none of a scan's business
        Sweep(10, 20);
        PressKeys(*Screen, {Key::F8, Key::F8}); // two presses on Stop do not clear it
        EXPECT_EQ(StripAt(0).Count(), 21);
        EXPECT_EQ(StripAt(0).Settings().GetParamInt(Param::PRF), 500);
        QTest::qWait(int(LatePress / std::chrono::milliseconds(1)));
        {
            BoxReader question; // a click asks, as it may have been meant for a neighbour
            question.Button = 2;
            Screen->Control<QAbstractButton>(CLiveLineScreen::IdStartStop).click();
            EXPECT_TRUE(WaitUntil([&] { return !question.Texts.isEmpty() && !OpenBox(); }));
            EXPECT_EQ(StripAt(0).Count(), 21);
        }
        BoxReader busy; // on a busy machine nothing may come just then, and F8 asks, too
        busy.Button = 1;
        Press(Key::F8);
        ASSERT_TRUE(WaitUntil([&] { return !Screen->IsHolding(); }, Patience));
        EXPECT_EQ(StripAt(0).Settings().GetParamInt(Param::PRF), 200);
    }
}

TEST_P(LiveStripsHardware, MeasuresItsRateOnceForEachSetUp) {
    FireSlowly(); // so that a busy machine answers in time
    Open(false);
    EXPECT_EQ(Screen->GetState(), State::Measuring);
    EXPECT_FALSE(IsEnabled(CLiveLineScreen::IdStartStop));
    // The real road; a busy machine may see nothing of it before it ends.
    ASSERT_TRUE(WaitUntil(
        [&] { return StripAt(1).Count() > 0 || Screen->GetState() == State::Idle; }, Patience));
    ASSERT_TRUE(Reaches(State::Idle));
    EXPECT_EQ(StripAt(1).Count(), 0);
    EXPECT_FALSE(Screen->IsHolding());
    Open(false);
    EXPECT_EQ(Screen->GetState(), State::Idle);
    House.channels.GetChannelSettings(2)->ChangeParamValue(Param::PRF, 400);
    Open(false);
    EXPECT_EQ(Screen->GetState(), State::Measuring);
}

TEST_P(LiveStripsHardware, ASilenceIsNoPartOfTheRate) {
    SteppedLineScreen<CDLG_MultiStrip> screen(ScanStage::MultiStrip);
    EXPECT_NEAR(screen.RateDespite(Instrument, "still 60000", "still 0", "MultiStripInit"), 100, 3);
}

TEST_P(LiveStripsHardware, TheSlowRateOfTheSetUpDoesNotHoldItBack) {
    const auto sentRate = [&] {
        const bool newer = GetParam().Generation >= 2;
        const QList<QByteArray> sent = Instrument.Simulator.Received(newer ? 4130 : 4129);
        return sent.isEmpty() ? 0 : qFromLittleEndian<uint16_t>(sent.last().data() + 4 - newer);
    };
    for (const bool visited : {false, true}) {
        InstrumentLink().SendDataRate(25, false);
        ASSERT_TRUE(WaitUntil([&] { return sentRate() == 25; }, Patience));
        Open(visited);
        EXPECT_TRUE(WaitUntil([&] { return sentRate() / 500 == (visited ? 2 : 5); }, Patience))
            << sentRate();
        EXPECT_TRUE(InstrumentLink().IsStreaming());
        Screen.reset();
        EXPECT_FALSE(InstrumentLink().IsStreaming());
    }
}

TEST_P(LiveStripsHardware, TheStandardLevelCanBeSwitchedInAScanByEncoder) {
    for (const int n : {1, 2})
        House.channels.GetChannelSettings(n)->StandardLevel = 0.5F;
    Open();
    QCheckBox* box = &Screen->Pane(0).StandardLevel;
    BeginScan();
    Sweep(0, 30);
    ASSERT_TRUE(box->isEnabled());
    box->click();
    EXPECT_EQ(Screen->GetState(), State::Scanning);
    Sweep(30, 60);
    Press(Key::F8);
    const auto saved = SaveAndRead();
    ASSERT_TRUE(saved);
    EXPECT_TRUE(saved->Strips[0].Settings().StandardLevelOn);
    EXPECT_EQ(saved->Strips[0].Count(), 61);
    ExpectSamePicture(*saved);

    Screen.reset(); // it stores its own choice
    ByTime();
    Open();
    BeginScan();
    EXPECT_EQ(Screen->Pane(0).StandardLevel.isEnabled(), GetParam().Generation >= 2);
}

TEST_P(LiveStripsHardware, TheStandardLevelRestsBesideAGatesOwnGain) {
    CPulrec& channel = *House.channels.GetChannelSettings(1);
    const float gain = channel.GetParamFloat(Param::Gain);
    channel.ChangeParamValue(Param::AGain, gain + 12);
    channel.EnableStandardLevel(true);
    Open();
    BeginScan();
    const QCheckBox& box = Screen->Pane(0).StandardLevel;
    EXPECT_FALSE(box.isChecked() || box.isEnabled());
    Sweep(0, 60);
    Press(Key::F8);
    const auto saved = SaveAndRead();
    ASSERT_TRUE(saved);
    ExpectSamePicture(*saved);
    const Strip& strip = saved->Strips[0];
    EXPECT_TRUE(strip.Settings().StandardLevelOn) << "as it was set";
    for (int column = 0; column < strip.Count(); ++column) {
        CAScan scan = strip.GetAScan(column);
        strip.Settings().ProcessAScan(scan);
        ASSERT_EQ(scan.GetProcParams().Gain, gain) << column;
    }
}

TEST_P(LiveStripsHardware, TheSecondProbeMayTrailAndFireInTurn) {
    Order("offset 2 -15");
    House.channels.GetChannel(2)->Offset = -15;
    InstrumentLink().Send(Command::FiringMode, int32_t(House.channels.ParallelFiring = false));
    Open();
    BeginScan();
    Sweep(0, 90);
    Press(Key::F8);
    const auto saved = SaveAndRead();
    ASSERT_TRUE(saved && saved->Strips.size() == 2);
    EXPECT_FALSE(saved->Channels.ParallelFiring);
    for (const Strip& strip : saved->Strips)
        EXPECT_NEAR(InclusionIn(strip, 1), 50, 1);
    ExpectSamePicture(*saved);
}

TEST_P(LiveStripsScreen, ACoarseIncrementLosesNothingOfTheEnd) {
    GetAppPreferences().Increment = 5; // 8 mm
    Choices().WriteFloat("ScanLength", 99);
    Open();
    BeginScan();
    Sweep(0, 12);
    Press(Key::F8);
    const auto saved = SaveAndRead();
    ASSERT_TRUE(saved);
    EXPECT_EQ(saved->ScanLength.GetValue(), 99);
    EXPECT_EQ(saved->Strips[0].Count(), 13) << "96 mm and what is left";
    ExpectSamePicture(*saved);
}

TEST_P(LiveStripsScreen, ThePositionIsThatOfTheAScanUnderThePointer) {
    Open();
    BeginScan();
    Sweep(0, 80, 8);
    Press(Key::F8);
    emit Screen->Chart().Hovered(1, 50);
    EXPECT_EQ(Position(), "Position: 50.0mm");
}

TEST_P(LiveStripsScreen, WhatTheySayHidesNothing) {
    for (const bool vertical : {false, true}) {
        GetAppPreferences().StripsOrientation = vertical;
        Open();
        BeginScan();
        Sweep(0, -20, -10, 0);
        const auto& notice = Screen->Control<QLabel>(CDLG_MultiStrip::IdNotice);
        ASSERT_TRUE(WaitUntil([&] { return notice.isVisible(); }, Patience));
        EXPECT_EQ(notice.text(), LangText(Text::BeforeScanStart));
        QRegion used;
        for (const auto* control :
             notice.parentWidget()->findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
            if (const auto* menu = qobject_cast<const QMenuBar*>(control))
                used += menu->actionGeometry(menu->actions().back()).translated(menu->pos());
            else if (control != &notice && control->isVisible())
                used += control->geometry();
        EXPECT_FALSE(used.intersects(notice.geometry()));
    }
}

TEST_P(LiveStripsScreen, TheBoxBelowAPaneGrowsWithTheWindow) {
    Open();
    const QCheckBox& box = Screen->Pane(1).StandardLevel;
    const int letters = box.fontInfo().pixelSize();
    Screen->resize(1920, 1080);
    ASSERT_TRUE(WaitUntil([&] { return box.fontInfo().pixelSize() > letters; }));
    EXPECT_GE(box.height(), box.sizeHint().height());
    EXPECT_TRUE(Screen->Pane(1).rect().contains(box.geometry()));
}

TEST_P(LiveStripsHardware, BothProbesMeasureFromTheirInterfaceEchoes) {
    Order("water 5");
    for (const int n : {1, 2}) {
        CPulrec& channel = *House.channels.GetChannelSettings(n);
        channel.ChangeParamValue(Param::Range, n == 1 ? 50 : 40);
        channel.ChangeParamValue(Param::aStart, 3);
        channel.ChangeParamValue(Param::IEActive, 1);
    }
    Open();
    BeginScan();
    Order("water 6.5");
    Sweep(0, 60, 10);
    Press(Key::F8);
    const auto saved = SaveAndRead();
    ASSERT_TRUE(saved && saved->Strips.size() == 2);
    for (const Strip& strip : saved->Strips) {
        ASSERT_EQ(strip.Count(), 61);
        EXPECT_NEAR(strip.EvaluateAllSamples()[size_t(strip.ColumnAt(50))].Depth, 5, 0.5);
    }
}

TEST_P(LiveStripsHardware, MeasuresFromTheInterfaceEcho) {
    Order("water 5");
    GetActivePulrec().ChangeParamValue(Param::Range, 50);
    GetActivePulrec().ChangeParamValue(Param::aStart, 3);
    GetActivePulrec().ChangeParamValue(Param::IEActive, 1);
    House.channels.GetChannel(2)->Active = false;
    Open();
    BeginScan();
    Order("water 6.5");
    Sweep(0, 60, 10);
    Press(Key::F8);
    const auto saved = SaveAndRead();
    ASSERT_TRUE(saved);
    EXPECT_NEAR(saved->Strips[0].EvaluateAllSamples()[50].Depth, 5, 0.5);
}

TEST_P(LiveStripsScreen, ASpectrumIsDrawnOnce) {
    SetUpForSpectra();
    Choices("FDBScan").WriteFloat("ScanLength", 1000);
    Open<CDLG_FDBScan>();
    BeginScan();
    Sweep(0, 20);
    Press(Key::F8);
    CCTL_AScanStrip& spectra = Screen->Chart().StripAt(1);
    const QImage before = spectra.Picture();
    const std::vector<int16_t> silence(size_t(StripAt(1).Columns->SampleCount()));
    for (const int column : {5, 15})
        StripAt(1).Columns->PutAScan({silence, silence}, column);
    spectra.RedrawColumns({15, 16});
    const auto isKept = [&](int x) {
        const QRect line(x, 0, 1, before.height());
        return spectra.Picture().copy(line) == before.copy(line);
    };
    EXPECT_TRUE(isKept(5));
    EXPECT_FALSE(isKept(15));
}

TEST_P(LiveStripsScreen, AreNeverShorterThanTheirProbesNeed) {
    Choices().WriteFloat("ScanLength", 100);
    House.channels.GetChannel(2)->Offset = 150;
    Open();
    for (int click = 0; click < 3; ++click) {
        EXPECT_EQ(Screen->Inspection().ScanLength.GetValue(), 300) << click;
        EXPECT_TRUE(std::ranges::any_of(Screen->findChildren<QLabel*>(), [](const QLabel* label) {
            return label->isVisible() &&
                   label->text() == "\"Offset\" limits the Scan Length to 300 mm: 100 mm was set";
        }));
        Screen->Control<QCheckBox>(CDLG_MultiStrip::IdTimeBased).click();
    }
    House.channels.GetChannel(2)->Offset = 20;
    Open();
    EXPECT_EQ(Screen->Inspection().ScanLength.GetValue(), 100);
}

TEST_P(LiveStripsScreen, RemembersItsChoices) {
    ByTime();
    Choices().WriteInt("NormalizeToDAC", 1);
    Open();
    EXPECT_FALSE(Screen->findChild<StripOptions*>()->Normalize.isChecked()) << "without a curve";
    for (const Key key : {Key::Right, Key::F7, Key::Right})
        Press(key);
    const TofdStripLook look = {.DisplayChoice = TofdStripLook::Soft,
                                .Inverted = true,
                                .Upper = 1022,
                                .Lower = 0,
                                .Rectified = true};
    for (const int strip : {0, 1}) // as Customize does
        StripAt(strip).Tofd = look;
    Screen.reset();
    Open();
    EXPECT_GT(Screen->Inspection().ScanLength.GetValue(), 100);
    EXPECT_EQ(Screen->Inspection().ScanTime.GetValue(), 11);
    EXPECT_TRUE(Screen->Inspection().TimeBased);
    EXPECT_TRUE(Screen->Inspection().Coloring.NormalizeToDac) << "it waits for the next curve";
    EXPECT_EQ(StripAt(1).Tofd, look);
}

} // namespace
