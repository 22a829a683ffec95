#include "foundation/text.h"
#include "link/payload.h"
#include "live/live_test_support.h"
#include "support/rate_in_silence.h"
#include "support/tofd_desk.h"
#include "views/tofd/screen/display_dialog.h"

// What the live TOFD screen has in common with the live B-scan is tested there.

namespace {

class LiveTofdTest : public DeskTest<TofdDesk> {
protected:
    void ChooseMapping(int item) const {
        auto& mapping = Screen->Control<QComboBox>(CTOFDDlg::IdMapping);
        mapping.setCurrentIndex(item);
        emit mapping.activated(item);
        PulserOperator::Settle();
    }
    void ScanTo(int millimetres) {
        BeginScan();
        MoveTo(millimetres);
        Press(Key::F8);
    }
};
using LiveTofdEverywhere = LiveTofdTest;
using LiveTofdHardware = LiveTofdTest;
using LiveTofdScreen = LiveTofdTest;
INSTANTIATE_TEST_SUITE_P(, LiveTofdEverywhere,
                         testing::Values(LiveCase{1}, LiveCase{2}, LiveCase{1, true},
                                         LiveCase{2, true}));
INSTANTIATE_TEST_SUITE_P(, LiveTofdHardware, testing::Values(LiveCase{1}, LiveCase{2}));
INSTANTIATE_TEST_SUITE_P(, LiveTofdScreen, testing::Values(LiveCase{2}));

/// Microseconds from the start of the trace to the highest (+1) or lowest (-1) point between two
/// such times, finer than the samples.
double PeakTime(const TofdData& scan, int column, double from, double to, int sign) {
    constexpr double PerMicrosecond = 80;
    const std::vector<int32_t> line = scan.Amplitudes(column);
    const auto peak = std::ranges::max_element(line.begin() + int(from * PerMicrosecond),
                                               line.begin() + int(to * PerMicrosecond), {},
                                               [sign](int32_t value) { return sign * value; });
    const double before = peak[-3], after = peak[3];
    const double aside = 1.5 * (before - after) / (before - 2.0 * *peak + after);
    return (double(peak - line.begin()) + aside) / PerMicrosecond;
}

TEST_P(LiveTofdEverywhere, RecordsTheCrackAtItsPlaceAndTime) {
    GetActivePulrec().ChangeParamValue(Param::PRF, 100); // which any machine keeps up with
    Open();
    BeginScan();
    EXPECT_FALSE(IsEnabled(CTOFDDlg::IdBase) || IsEnabled(CTOFDDlg::IdAveraging) ||
                 IsEnabled(CTOFDDlg::IdMapping) || IsEnabled(CTOFDDlg::IdBack));
    // An A-scan for each fifth of a millimetre, however busy the machine is.
    for (int tenths = 0; tenths <= 2030; tenths += 290) {
        QString record = "record";
        for (int i = 1; i <= 290; i += 2)
            record += " " + QString::number((tenths + i) / 10.0);
        Order(record);
    }
    ASSERT_TRUE(WaitUntil(
        [&] { return Instrument.Simulator.Ask([](auto& it) { return it.ProbePosition(); }) > 230; },
        Patience));
    MoveTo(240); // by encoder it runs on
    Press(Key::Escape);

    const auto scan = SaveAndRead();
    ASSERT_TRUE(scan);
    EXPECT_EQ(scan->Imperial, GetParam().Imperial);
    EXPECT_EQ(scan->InspectionName, "Default");
    EXPECT_NEAR(scan->ProbeSeparation * Unit(), 80, 1.3);
    EXPECT_EQ(scan->SampleCount(), 1600);
    EXPECT_EQ(scan->Picture(), Shown().Picture());

    const auto columnAt = [&](double mm) { return scan->PositionToColumn(float(mm / Unit())); };
    const auto tipDelay = [&](int column) {
        return PeakTime(*scan, column, 2.9, 3.45, -1) - PeakTime(*scan, column, 2.4, 2.6, 1);
    };
    double sum = 0;
    for (int column = columnAt(111); column < columnAt(149); ++column)
        sum += tipDelay(column);
    EXPECT_NEAR(sum / (columnAt(149) - columnAt(111)), 0.595, 0.005);

    // The arcs at the crack's ends fit the weld best where they lie, not some columns aside.
    const CWeldSpecimen weld({.Noise = 0}, 1);
    const PulseSettings pulse = PulseOf(GetActivePulrec());
    for (const int arc : {97, 163}) {
        const auto misfit = [&](double aside) {
            double squares = 0;
            for (int column = columnAt(arc - 3); column <= columnAt(arc + 3); ++column) {
                const double position = scan->IndexToPosition(float(column + aside)) * Unit();
                const auto truth = weld.Measure(position, pulse, 0).Maximum;
                const auto line = scan->Amplitudes(column);
                for (size_t i = 230; i < 330; ++i)
                    squares += std::pow(double(line[i]) - truth[i], 2);
            }
            return squares;
        };
        const double best =
            std::ranges::min({-3., -2., -1.25, -0.5, 0., 0.5, 1.25, 2., 3.}, {}, misfit);
        EXPECT_LT(std::abs(best), 1) << "at " << arc;
    }
}

TEST_P(LiveTofdHardware, NeitherASilenceNorAveragingIsPartOfTheRate) {
    Choices().WriteFloat("Averaging", 10);
    const auto averages = [&](int count) {
        return WaitUntil([&] {
            return Instrument.Simulator.Channel().At(ChannelSetup::Averaging) == float(count);
        });
    };
    SteppedLineScreen<CTOFDDlg> screen(ScanStage::Tofd);
    EXPECT_TRUE(averages(0));
    EXPECT_NEAR(screen.RateDespite(Instrument, "still 60000", "still 0", "TOFDInit"), 100, 3);
    EXPECT_TRUE(averages(10)) << "in the scan";
}

TEST_P(LiveTofdHardware, MeasuresUnseenOnTheWayFromThePulserScreenAndScansLeftAlone) {
    Order("specimen auto");
    GetActivePulrec().ChangeParamValue(Param::Averaging, 4);
    GetActivePulrec().SaveToRegistry();
    CNavigation navigation(Screens());
    const Provide<INavigator> provided(navigation);
    Instrument.Connection.CalibrationFiles().SendCalibrationToInstrument(CalibrationKind::LineScan,
                                                                         CalibrationFile::Tofd);
    navigation.Navigate(nullptr, ScreenCode::ScansMenu, ScansResult::Tofd);
    ASSERT_TRUE(Comes("CPulrecDlg"));
    QWidget& next =
        *static_cast<CPulrecDlg*>(NavigationScreen())->FindControl(int(PulserButton::Next));
    ASSERT_TRUE(WaitUntil([&] { return next.isEnabled(); }, Patience));
    PulserOperator::Touch(next);
    ASSERT_TRUE(Comes("CTOFDDlg"));
    Screen = static_cast<CTOFDDlg*>(NavigationScreen());
    ASSERT_TRUE(WaitUntil([&] { return Screen->Scan().HasScanData(); }, Patience));
    EXPECT_EQ(Screen->GetState(), State::Measuring);
    EXPECT_FALSE(Shown().HasScanData());
    ASSERT_TRUE(Reaches(State::Idle));
    EXPECT_FALSE(Screen->Scan().HasScanData());
    int32_t points = 0;
    CRegistry("KAVORN\\PELVISTA\\TOFDInit").ReadInt("PointsCount", points);
    EXPECT_EQ(points, 1600);
    const auto rates = Instrument.Simulator.Received(4129); // not the pulser screen's is measured
    EXPECT_TRUE(GetParam().Generation >= 2 || rates.contains(MakePayload(0, 2500)));

    Start();
    ASSERT_TRUE(WaitUntil([&] { return Shown().IsFilled(Shown().PositionToColumn(6)); }, Patience));
    EXPECT_NEAR(PeakTime(Shown(), 5, 0.1, 4, 1), CWeldSpecimen().TimeOf(0) - 15, 0.02);
    Press(Key::Escape);
    BoxReader discard;
    discard.Button = 1;
    Press(Key::Escape);
    ASSERT_TRUE(Comes("CPulrecDlg"));
    EXPECT_EQ(GetActivePulrec().GetParamInt(Param::Averaging), 4);
    EXPECT_EQ(GetActivePulrec().GetParamInt(Param::TofdMode), 1);
}

TEST_P(LiveTofdHardware, CanBeSavedThoughItBeginsJustBelowZero) {
    Open();
    BeginScan(300);
    Order("probe -3");
    MoveTo(10);
    Press(Key::F8);
    EXPECT_TRUE(SaveAndRead()->IsFilled(0));
}

TEST_P(LiveTofdHardware, CountsDownAndScansByTime) {
    Choices().WriteInt("TimeBased", 1);
    Choices().WriteFloat("TimeOut", 1);
    Order("encoder off");
    Open();
    for (const Key key : {Key::F4, Key::Right, Key::F5, Key::Right, Key::Right})
        Press(key);
    Start();
    EXPECT_TRUE(Readout(CTOFDDlg::IdLength).endsWith(" s"));
    const auto isFilledFrom = [&](int column) { // a busy machine may leave a gap
        while (column < Shown().GetAScanCount() && !Shown().IsFilled(column))
            ++column;
        return column < Shown().GetAScanCount();
    };
    ASSERT_TRUE(WaitUntil([&] { return isFilledFrom(10); }, Patience));
    Press(Key::F8);
    const auto scan = SaveAndRead();
    EXPECT_EQ(std::tuple(scan->ScanTime, scan->StartDelay, scan->ProbeSeparation),
              std::tuple(10, 1, 90));
    EXPECT_GT(scan->Averaging, 0);
    EXPECT_EQ(scan->Averaging, Instrument.Simulator.Channel().At(ChannelSetup::Averaging));
}

TEST_P(LiveTofdHardware, PlacesWhatComesBehindTheInterfaceGate) {
    for (const auto& [param, value] :
         {std::pair{Param::IEEnd, 19}, {Param::IEStart, 16}, {Param::IEActive, 1}})
        GetActivePulrec().ChangeParamValue(param, float(value));
    Open();
    ScanTo(20);
    EXPECT_TRUE(Shown().IsFilled(Shown().PositionToColumn(15)));
}

TEST_P(LiveTofdScreen, SavesTheSettingsOfTheScanAlsoAtTheSecondTry) {
    GetActivePulrec().ChangeParamValue(Param::PulseWidth, 14);
    GetActivePulrec().ChangeParamValue(Param::aSwitch, 1);
    GetActivePulrec().ChangeParamValue(Param::MeasValue, ValueOf(ReadoutKind::HeightA));
    Open();
    ScanTo(30);
    for (const Key key : {Key::Left, Key::F2, Key::Right, Key::F3, Key::Right})
        Press(key);
    EXPECT_TRUE(WaitUntil([&] {
        const auto& notice = Screen->Control<QLabel>(CTOFDDlg::IdNotice);
        return notice.isVisible() && notice.text() == LangText(Text::BaseOfNextScan);
    }));
    {
        BoxReader boxes;
        Order("alarm 1");
        ASSERT_TRUE(WaitUntil([&] { return !boxes.Texts.isEmpty(); }, Patience));
    }
    ASSERT_TRUE(TellsAFullDisk());
    const auto scan = SaveAndRead();
    ASSERT_TRUE(scan);
    EXPECT_EQ(std::pair(scan->ScanLength, scan->ProbeSeparation), std::pair(200.0F, 80.0F));
    EXPECT_EQ(scan->OwnSettings().GetReadoutKind(), ReadoutKind::Off) << "as it was scanned";
    for (const auto& [param, value] :
         {std::pair{Param::PRF, 500}, {Param::PulseWidth, 14}, {Param::Averaging, 0}}) {
        EXPECT_EQ(scan->OwnSettings().GetParamInt(param), value);
        EXPECT_NE(GetActivePulrec().GetParamInt(param), value);
    }
}

TEST_P(LiveTofdScreen, RedrawsWithWhatIsAcceptedAndKeepsIt) {
    Choices().WriteInt("ColorPaletteNum", 7);
    Open();
    ScanTo(30);
    EXPECT_EQ(Shown().Display(), TofdDisplay());
    const QImage natural = Shown().Picture().copy();
    for (const int end : {IDCANCEL, IDOK}) {
        DialogScript script;
        script.Press<CTFDDisplay>(CTFDDisplay::Sharp).Press<CTFDDisplay>(CTFDDisplay::Positive);
        script.Press<CTFDDisplay>(end);
        ChooseMapping(CTOFDDlg::CustomizeItem);
        EXPECT_EQ(Screen->Control<QComboBox>(CTOFDDlg::IdMapping).currentIndex(), 0);
        QImage levels = Shown().Picture().copy();
        EXPECT_EQ(levels.colorTable() == natural.colorTable(), end == IDCANCEL);
        levels.setColorTable(natural.colorTable());
        EXPECT_EQ(levels == natural, end == IDCANCEL);
    }
    ChooseMapping(1);
    Open();
    EXPECT_EQ(Shown().Display(),
              (TofdDisplay{TofdPalette::Thermal, TofdLogic::Positive, TofdContrast::Sharp}));
}

TEST_P(LiveTofdScreen, BringsTheLinesToTheStandardLevel) {
    Open();
    EXPECT_FALSE(IsMenuItemEnabled(Text::StandardLevelItem));
    CPulrec& channel = GetActivePulrec();
    for (const auto& [param, value] : {std::pair{Param::aSwitch, 1},
                                       {Param::aStart, 37},
                                       {Param::aWidth, 4},
                                       {Param::Gain, 20},
                                       {Param::aThreshold, 10}})
        channel.ChangeParamValue(param, float(value));
    channel.StandardLevel = 0.8F;
    Open();
    ScanTo(20);
    ASSERT_TRUE(IsMenuItemEnabled(Text::StandardLevelItem));
    EXPECT_EQ(Shown().GainAt(10), 20);
    emit Screen->findChild<CMyMenuBar*>()->Command(CTOFDDlg::CmdStandardLevel);
    EXPECT_GT(Shown().GainAt(10), 24);
    EXPECT_EQ(SaveAndRead()->Picture(), Shown().Picture());
}

TEST_P(LiveTofdScreen, RecordsThoughTheAScanBeforeTheStartWasOfAnotherSetUp) {
    Open();
    Order("probe 0");
    ASSERT_TRUE(WaitUntil([&] { return IsEnabled(CTOFDDlg::IdStartStop); }, Patience));
    CAScan late(400);
    GetActivePulrec().SetCurrentAScan(late);
    Start();
    ASSERT_TRUE(Reaches(State::Scanning));
    MoveTo(20);
    Press(Key::F8);
    EXPECT_EQ(Shown().SampleCount(), 1600);
    EXPECT_TRUE(Shown().IsFilled(Shown().PositionToColumn(10)));
}

/// They would tell how long all A-scans of the scan are.
TEST_P(LiveTofdHardware, NoScanByTimeBeginsWithAScansOfTheSettingsBefore) {
    GetActivePulrec().ChangeParamValue(Param::PRF, 100); // which any machine keeps up with
    Choices().WriteInt("TimeBased", 1);
    Choices().WriteFloat("TimeOut", 0);
    Order("habit settings 300");
    Open();
    Start();
    EXPECT_TRUE(WaitUntil([&] { return Shown().HasScanData(); }));
    Press(Key::F8);
    EXPECT_EQ(Shown().SampleCount(), 1600);
}

TEST_P(LiveTofdEverywhere, LimitsItsLengthInItsUnit) {
    const bool inches = GetParam().Imperial;
    GetAppPreferences().Increment = 3;
    Choices().WriteFloat("ScanLength", 30000);
    Open();
    EXPECT_EQ(Shown().ScanLength, inches ? 400 : 10000);
    Screen->Control<QCheckBox>(CTOFDDlg::IdTimeBased).click();
    EXPECT_EQ(Shown().ScanLength, inches ? 40 : 1000);
    Screen->Control<QCheckBox>(CTOFDDlg::IdTimeBased).click();
    EXPECT_EQ(Shown().ScanLength, inches ? 400 : 10000);
}

TEST_P(LiveTofdScreen, BeginsWithTheAveragingOfTheSetUpAndThenKeepsItsOwn) {
    CPulrec& channel = GetActivePulrec();
    CPulrecParam& averaging = channel.At(Param::Averaging);
    channel.ChangeParamValue(Param::Averaging, 8);
    for (const auto& [expected, step] : {std::pair(8, 0), {4, 2}}) {
        averaging.SetStepIndex(0);
        Open();
        EXPECT_EQ(channel.GetParamInt(Param::Averaging), expected);
        EXPECT_EQ(averaging.StepIndex(), step);
        Screen->Control<CParamControl>(CTOFDDlg::IdAveraging).ChangeValue(4);
        averaging.SetStepIndex(2);
        Close();
        EXPECT_EQ(channel.GetParamInt(Param::Averaging), 8) << "whatever comes next";
        EXPECT_EQ(channel.GetParamInt(Param::TofdMode), 1);
    }
}

} // namespace
