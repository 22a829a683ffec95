#include "app/app_test_support.h"
#include "devtools/samples/view_package_sample.h"
#include "foundation/inch.h"
#include "foundation/language.h"
#include "foundation/result_info.h"
#include "model/channel/dgs_data.h"
#include "model/multi_ascan.h"
#include "setup/channel_files.h"
#include "setup/multi_ascan/multi_ascan_dialog.h"
#include "setup/multi_ascan/option_selector.h"
#include "support/connected_instrument.h"
#include "support/dialog_script.h"
#include "support/newer_file.h"
#include "ui/notice_box.h"
#include "ui/zoom_label.h"

#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

namespace {

using Screen = CDLG_MultiAscan;
using Pane = CCTL_MASinglePRAScan;
using Key = InstrumentKey;

template <class T>
T& ChildOf(const QWidget& parent, int id) {
    const auto children = parent.findChildren<T*>();
    return **std::ranges::find(children, id, [](const T* child) { return ControlId(child); });
}

/// The screen on the simulated plate, in a wide window of 50 mm. The parameters are the hardware
/// generation and whether lengths are inches.
class Views : public testing::TestWithParam<std::tuple<int, bool>>, public INavigator {
protected:
    void SetUp() override {
        House.preferences.MeasUnit = LengthUnit(std::get<1>(GetParam()));
        Wide().ApplyAppSettings();
        LoadScanTypeSettings("MultiAScan");
        for (const auto& [param, value] : {std::pair{Param::USVelocity, Length(5920)},
                                           {Param::Range, Length(50)},
                                           {Param::DisplayDelay, 0},
                                           {Param::Gain, 30},
                                           {Param::aSwitch, 1},
                                           {Param::aThreshold, 10},
                                           {Param::MeasMode, ValueOf(MeasuringMode::Peak)}})
            Wide().ChangeParamValue(param, value);
        Wide().SetChoice(ReadoutKind::SoundPathA);
        Instrument.Simulator.Order("probe 20");
    }
    void Navigate(QWidget*, ScreenCode, int result) override { Left = result; }

    static CPulrec& Wide() { return GetActivePulrec(); }
    float Length(double mm) const {
        return float(mm / MillimetresPerUnit(std::get<1>(GetParam())));
    }
    Pane& PaneAt(int index) const { return Shown->Grid().Pane(index); }
    CPulrec& View(int index) const { return PaneAt(index).Channel(); }

    void Open(ScreenSetup setup = {}) {
        setup.Code = ScreenCode::MultiAScan;
        Shown.reset();
        Shown = std::make_unique<Screen>();
        Shown->SetUp(setup);
        Shown->OpenFile([](ResultCode result) { ASSERT_EQ(result, ResultCode::Ok); });
        Shown->show();
    }
    void ChooseCount(int count) {
        ChildOf<CSmallButton>(*Shown, CCTL_MultiOptnSelector::FirstButtonId + count - 1).click();
    }
    /// Window and gate, in millimetres.
    void LookAt(int index, double from, double to) {
        CPulrec& view = View(index);
        view.ChangeParamValue(Param::DisplayDelay, 0);
        view.ChangeParamValue(Param::Range, Length(to - from));
        view.ChangeParamValue(Param::DisplayDelay, float(from / 2.96));
        view.ChangeParamValue(Param::aStart, Length(from + 0.5));
        view.ChangeParamValue(Param::aWidth, Length(to - from - 1));
    }
    /// What the pane's caption shows comes within a sample of this, and the readout's rounding.
    [[nodiscard]] testing::AssertionResult Reads(int index, double mm) const {
        const QLabel& caption = ChildOf<QLabel>(PaneAt(index), Pane::IdCaption);
        const double tolerance = Length(0.037) + (Wide().InInches() ? 0.0005 : 0.005);
        if (WaitUntil([&] {
                const QString value = caption.text().section(" = ", 1).section(' ', 0, 0);
                return std::abs(value.toDouble() - Length(mm)) <= tolerance;
            }))
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << caption.text().toStdString();
    }
    void AwaitWideAScans() {
        ASSERT_TRUE(WaitUntil([&] { return Wide().CurrentAScan().SampleCount() > 1300; }));
    }
    [[nodiscard]] bool ModeIs(int samples) {
        return WaitUntil(
            [&] { return Instrument.Simulator.Channel().MultiAScanSamples == samples; });
    }
    QString FreezeCaption() const { return Shown->Control<CSmallButton>(Screen::IdFreeze).text(); }

    AppHouse House;
    KeyRouter Router{qApp};
    Provide<INavigator> Navigator{*this};
    ConnectedInstrument Instrument{{.Generation = int16_t(std::get<0>(GetParam()))}};
    QTemporaryDir Folder;
    std::unique_ptr<Screen> Shown;
    int Left = -1;
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Plate, Views, testing::Combine(testing::Values(1, 2), testing::Bool()));

TEST_P(Views, EachReadsItsOwnEchoAndNoneReachesTheInstrument) {
    Open();
    EXPECT_TRUE(ModeIs(1351));
    ChooseCount(3);
    LookAt(0, 9, 17);
    LookAt(1, 20, 28);
    LookAt(2, 2, 10);
    View(1).ChangeParamValue(Param::Gain, 36);
    AwaitWideAScans();
    EXPECT_TRUE(Reads(0, 12));
    EXPECT_TRUE(Reads(1, 24));
    Instrument.Simulator.Order("probe 50");
    EXPECT_TRUE(Reads(2, 5));

    const ChannelSetup sent = Instrument.Simulator.Channel();
    EXPECT_EQ(sent.Params[size_t(Param::DisplayDelay)], 0);
    EXPECT_EQ(sent.Params[size_t(Param::Range)], Wide().GetParamFloat(Param::Range));
    EXPECT_EQ(sent.Params[size_t(Param::Gain)], 30);
}

TEST_P(Views, NoWindowLeavesTheWideOne) {
    Open();
    const double end = Wide().GetDisplayWindow().End();
    PressKeys(*Shown, {Key::F2, Key::Right, Key::Left, Key::Left, Key::F3, Key::Right});
    EXPECT_EQ(View(0).GetDisplayWindow(), Wide().GetDisplayWindow());

    LookAt(0, 9, 17);
    PressKeys(*Shown, {Key::F2});
    for (int step = 0; step < 3; ++step)
        PressKeys(*Shown, {Key::Right});
    EXPECT_GT(View(0).GetParamFloat(Param::DisplayDelay), 9 / 2.96 + 0.01);
    for (const Param param : {Param::DisplayDelay, Param::Range}) {
        LookAt(0, 9, 17);
        View(0).ChangeParamValue(param, 700);
        EXPECT_NEAR(View(0).GetDisplayWindow().End(), end, 0.005);
        EXPECT_FALSE(View(0).At(Param::DisplayDelay).CanIncrease());
        EXPECT_FALSE(View(0).At(Param::Range).CanIncrease());
    }
}

TEST_P(Views, FreezeAndPeakHoldGoForAllAndAFrozenWindowIsCutAnew) {
    Open();
    LookAt(0, 9, 17);
    LookAt(1, 2, 10);
    AwaitWideAScans();
    ASSERT_TRUE(Reads(0, 12));
    PressKeys(*Shown, {Key::F6});
    EXPECT_TRUE(WaitUntil([&] { return FreezeCaption() == "Peak Hold"; }));
    Instrument.Simulator.Order("probe 50");
    LookAt(0, 20, 28);
    EXPECT_TRUE(Reads(0, 24));
    EXPECT_EQ(View(0).Freeze, FreezeMode::Frozen);

    PressKeys(*Shown, {Key::F6});
    EXPECT_EQ(FreezeCaption(), "Unfreeze");
    ASSERT_TRUE(Reads(1, 5));
    Instrument.Simulator.Order("probe 180"); // the pocket's echo comes before the plate's
    LookAt(0, 6.5, 9);
    ASSERT_TRUE(Reads(0, CSpecimen().Thickness(180)));
    LookAt(1, 2, 6.5);
    PressKeys(*Shown, {Key::Up});
    EXPECT_TRUE(Reads(1, 5));

    PressKeys(*Shown, {Key::F6});
    EXPECT_EQ(FreezeCaption(), "Freeze");
    EXPECT_TRUE(WaitUntil([&] { return View(1).CurrentAScan().GateA.FlankPos < 0; }));
    View(1).ChangeParamValue(Param::Display, ValueOf(DisplayMode::RF));
    PressKeys(*Shown, {Key::F6});
    EXPECT_TRUE(WaitUntil([&] { return FreezeCaption() == "Unfreeze"; }));
}

TEST_P(Views, AreStoredForTheInspectionAndComeBackFromIt) {
    Open();
    LookAt(1, 20, 28);
    ChooseCount(4);
    ChooseCount(1);
    ASSERT_EQ(Shown->Grid().Count(), 4);
    EXPECT_EQ(View(3).GetDisplayWindow(), View(1).GetDisplayWindow());
    ChooseCount(3);
    LookAt(2, 9, 17);
    PaneAt(2).SetChoices({true, 2});
    const DisplayWindow window = View(2).GetDisplayWindow();
    ChooseCount(2); // by mistake
    ChooseCount(3);
    PressKeys(*Shown, {Key::F6, Key::F8});
    ASSERT_TRUE(WaitUntil([&] { return Left == StageResult::Next; }));
    Shown.reset();
    EXPECT_TRUE(ModeIs(0));
    EXPECT_EQ(Wide().Freeze, FreezeMode::Live);

    ChannelsSettingsManager views;
    LoadViews(views, Wide());
    ASSERT_EQ(views.Count(), 3);
    EXPECT_EQ(views.GetChannelSettings(3)->GetDisplayWindow(), window);
    EXPECT_EQ(views.GetChannel(3)->StripType, 2);

    Open();
    ASSERT_EQ(Shown->Grid().Count(), 3);
    EXPECT_EQ(PaneAt(2).Choices(), (PaneChoices{true, 2}));
    AwaitWideAScans();
    EXPECT_TRUE(Reads(2, 12));
}

TEST_P(Views, KeepWhatWasSetInThemAndFollowTheirChannelInAllElse) {
    Open();
    ChooseCount(3);
    LookAt(2, 9, 17);
    View(1).ChangeParamValue(Param::Gain, 36);
    PressKeys(*Shown, {Key::Escape});
    ASSERT_TRUE(WaitUntil([&] { return Left == StageResult::Back; }));
    Shown.reset();

    Wide().ChangeParamValue(Param::Gain, 32);
    Wide().ChangeParamValue(Param::ProbeDelay, 0.5F);
    Open();
    ASSERT_EQ(Shown->Grid().Count(), 3);
    EXPECT_EQ(View(0).GetParamFloat(Param::Gain), 32);
    EXPECT_EQ(View(1).GetParamFloat(Param::Gain), 36);
    EXPECT_EQ(View(1).GetDisplayWindow(), Wide().GetDisplayWindow());
    AwaitWideAScans();
    EXPECT_TRUE(Reads(2, 12 - 1.48)) << "half a microsecond less of the way is steel";
}

TEST_P(Views, ComeBackFromAPackageWithTheirWideChannel) {
    const QString path = Folder.filePath("MAS00001.lmlt");
    House.preferences.SetDefaultFolder(ScanStage::MultiAScan, Folder.path());
    Open({.Scan = ScanStage::MultiAScan});
    ChooseCount(3);
    LookAt(2, 20, 28);
    PaneAt(2).SetChoices({true, 2});
    AwaitWideAScans();
    ASSERT_TRUE(Reads(2, 24));
    DialogScript script;
    script.ChooseFile();
    Wide().DgsData().SelectDiameter(2);
    PressKeys(*Shown, {Key::F12, Key::F12}); // it asks once
    ASSERT_TRUE(WaitUntil([&] { return QFile::exists(path); }));

    Shown.reset();
    Wide().DgsData().SelectDiameter(1);
    Wide().ChangeParamValue(Param::Range, Length(20));
    Open();
    ASSERT_TRUE(ModeIs(541));
    ChooseCount(2);
    for (const int answer : {IDCANCEL, IDNO}) { // for the two views
        bool asked = false;
        script.ChooseFile(path).In<CNoticeBox>([&](CNoticeBox& box) {
            asked = true;
            box.done(answer);
        });
        PressKeys(*Shown, {Key::F11});
        ASSERT_TRUE(WaitUntil([&] { return asked; }));
        QCoreApplication::processEvents();
        ASSERT_EQ(Shown->Grid().Count(), answer == IDNO ? 3 : 2);
    }
    EXPECT_EQ(FreezeCaption(), "Peak Hold");
    EXPECT_EQ(PaneAt(2).Choices(), (PaneChoices{true, 2}));
    EXPECT_EQ(View(2).DgsData().DiameterIndex(), 2);
    EXPECT_TRUE(Reads(2, 24));
    EXPECT_TRUE(ModeIs(1351));

    Instrument.Simulator.Order("probe 180");
    PressKeys(*Shown, {Key::F6, Key::F6});
    EXPECT_TRUE(Reads(2, 3 * CSpecimen().Thickness(180)));
}

/// It would move the windows with the water; the page before this screen refuses it.
TEST_P(Views, APackageBringsNoInterfaceGate) {
    const QString path = Folder.filePath("MAS00001.lmlt");
    Open({.Scan = ScanStage::MultiAScan});
    ChooseCount(2);
    LookAt(1, 20, 28);
    AwaitWideAScans();
    for (const bool rested : {false, true}) { // where it was saved, no instrument had one
        for (CPulrec* channel : {&Wide(), &View(0), &View(1)}) {
            if (rested) {
                channel->At(Param::IEActive).Cover(0, CPulrecParam::Layer::Mode);
                channel->At(Param::IEActive).TakeOwnValue(1);
                channel->Settle();
            } else {
                channel->SetParamValue(Param::IEActive, 1);
            }
        }
        ASSERT_EQ(SaveViewPackage(path, Shown->Grid().MakePackage()), ResultCode::Ok);
        for (CPulrec* channel : {&Wide(), &View(0), &View(1)}) {
            channel->At(Param::IEActive).Uncover(CPulrecParam::Layer::Mode);
            channel->SetParamValue(Param::IEActive, 0);
        }
        Open();
        DialogScript script;
        script.ChooseFile(path);
        if (!rested) // so far no file has its views
            script.Press<CNoticeBox>(IDNO);
        PressKeys(*Shown, {Key::F11});
        ASSERT_TRUE(WaitUntil([&] { return FreezeCaption() == "Peak Hold"; }));
        EXPECT_EQ(Wide().GetParamInt(Param::IEActive), 0);
        EXPECT_TRUE(Reads(1, 24));
        PressKeys(*Shown, {Key::F6, Key::F6});
        AwaitWideAScans();
        EXPECT_EQ(Wide().GetParamInt(Param::IEActive), 0);
        EXPECT_TRUE(Reads(1, 24));
    }
}

TEST_P(Views, FrozenRightAfterANewDelayEachWindowIsCutAtItsPlace) {
    Open();
    AwaitWideAScans();
    for (const float delay : {2, 0}) {
        Wide().ChangeParamValue(Param::DisplayDelay, delay);
        PressKeys(*Shown, {Key::F6});
        ASSERT_TRUE(WaitUntil([&] { return Wide().Freeze == FreezeMode::Frozen; }));
        LookAt(0, 20, 28);
        EXPECT_TRUE(Reads(0, 24)) << delay;
        PressKeys(*Shown, {Key::F6, Key::F6});
    }
}

class MetricViews : public Views {};
INSTANTIATE_TEST_SUITE_P(Plate, MetricViews, testing::Values(std::tuple(2, false)));

TEST_P(MetricViews, KeysGoToThePaneThatWasTouched) {
    Open();
    const float step = House.preferences.GetGainStep();
    PressKeys(*Shown, {Key::Up});
    QTest::mouseClick(&PaneAt(1), Qt::LeftButton, {}, {2, 2});
    PressKeys(*Shown, {Key::Down, Key::Down});
    EXPECT_EQ(View(0).GetParamFloat(Param::Gain), 30 + step);
    EXPECT_EQ(View(1).GetParamFloat(Param::Gain), 30 - 2 * step);
    EXPECT_FALSE(ChildOf<CParamControl>(PaneAt(0), Pane::IdFirstParam).IsSelected());

    // The scan types follow gate and display.
    auto& types = ChildOf<QComboBox>(PaneAt(1), Pane::IdScanType);
    LookAt(1, 9, 17);
    PressKeys(*Shown, {Key::F4, Key::F5, Key::Left}); // there is no fifth
    EXPECT_EQ(View(1).GetDisplayMode(), DisplayMode::RF);
    ASSERT_EQ(types.count(), 3);
    QTest::keyClick(&types, Qt::Key_End);
    EXPECT_EQ(PaneAt(1).Choices().ScanType, 4);
    PressKeys(*Shown, {Key::Right});
    EXPECT_EQ(types.currentData().toInt(), 1);
    PressKeys(*Shown, {Key::Left}); // what was chosen comes back with the display that it needs
    EXPECT_EQ(types.currentData().toInt(), 4);

    ChildOf<QCheckBox>(PaneAt(0), Pane::IdMeasurements).click();
    PressKeys(*Shown, {Key::F5, Key::Right});
    EXPECT_GT(View(0).GetParamFloat(Param::aThreshold), 10);
    PressKeys(*Shown, {Key::F2, Key::Left});
    EXPECT_EQ(ChildOf<QComboBox>(PaneAt(0), Pane::IdScanType).count(), 1);
}

TEST_P(MetricViews, WhatNoFileHasIsAskedForAlsoAfterTheScreenWasLeft) {
    House.preferences.SetDefaultFolder(ScanStage::MultiAScan, Folder.path());
    const QString other = Folder.filePath("yesterday.lmlt");
    ASSERT_EQ(SaveViewPackage(other, PlateViews()), ResultCode::Ok);
    const auto leave = [this] { // and come back
        PressKeys(*Shown, {Key::Escape});
        ASSERT_TRUE(WaitUntil([&] { return std::exchange(Left, -1) == StageResult::Back; }));
        Open({.Scan = ScanStage::MultiAScan});
    };
    const auto openOther = [&](bool asks) {
        bool asked = false;
        DialogScript script;
        script.ChooseFile(other);
        if (asks)
            script.In<CNoticeBox>([&](CNoticeBox& box) {
                asked = true;
                box.done(IDCANCEL);
            });
        PressKeys(*Shown, {Key::F11});
        EXPECT_TRUE(WaitUntil([&] { return asked || FreezeCaption() == "Peak Hold"; }));
        QCoreApplication::processEvents();
    };
    Open({.Scan = ScanStage::MultiAScan});
    openOther(true); // the wide channel was set up before
    RememberInFile(Wide());
    ChooseCount(3);
    LookAt(2, 20, 28);
    const DisplayWindow window = View(2).GetDisplayWindow();
    leave();
    openOther(true);
    ASSERT_EQ(Shown->Grid().Count(), 3);
    EXPECT_EQ(View(2).GetDisplayWindow(), window);

    AwaitWideAScans();
    {
        DialogScript script;
        script.ChooseFile();
        PressKeys(*Shown, {Key::F12});
        ASSERT_TRUE(WaitUntil([&] { return QFile::exists(Folder.filePath("MAS00001.lmlt")); }));
    }
    for (int i = 0; i < 2; ++i) { // a file has them; then they came out of one
        leave();
        openOther(false);
    }
}

/// While a drive wakes up the program stands still, and clicks wait until the file has its name.
TEST_P(MetricViews, WhatWasClickedRightBehindTheNameOfTheirFileIsNotInIt) {
    House.preferences.SetDefaultFolder(ScanStage::MultiAScan, Folder.path());
    const QString other = Folder.filePath("other.lmlt");
    ASSERT_EQ(SaveViewPackage(other, PlateViews()), ResultCode::Ok);
    for (const bool live : {true, false}) {
        Open({.Path = live ? QString() : other, .Scan = ScanStage::MultiAScan});
        const QString path = Folder.filePath(live ? "live.lmlt" : "file.lmlt");
        DialogScript script;
        script.In<QFileDialog>([&](QFileDialog& dialog) {
            dialog.findChild<QLineEdit*>("fileNameEdit")->setText(path);
            QMetaObject::invokeMethod(&dialog, "accept");
            View(1).StepParamUp(Param::aThreshold);
        });
        PressKeys(*Shown, {Key::F12});
        ASSERT_TRUE(WaitUntil([&] { return QFile::exists(path) && !OpenBox(); }));
        bool asked = false;
        if (live)
            script.ChooseFile(other);
        script.In<CNoticeBox>([&](CNoticeBox& box) {
            asked = true;
            box.done(IDCANCEL);
        });
        PressKeys(*Shown, {live ? Key::F11 : Key::Escape});
        EXPECT_TRUE(WaitUntil([&] { return asked; })) << live;
    }
}

TEST_P(MetricViews, SavedOverTheVeryPackageThatIsBeingOpenedTheyStay) {
    House.preferences.SetDefaultFolder(ScanStage::MultiAScan, Folder.path());
    const QString path = Folder.filePath("plate.lmlt");
    Open({.Scan = ScanStage::MultiAScan});
    ASSERT_EQ(SaveViewPackage(path, PlateViews()), ResultCode::Ok);
    View(0).ChangeParamValue(Param::aThreshold, 66);
    DialogScript script;
    script.ChooseFile(path).Press<CNoticeBox>(IDYES).ChooseFile(path).Press<CNoticeBox>(IDYES);
    PressKeys(*Shown, {Key::F11});
    ASSERT_TRUE(WaitUntil([&] { return FreezeCaption() == "Peak Hold"; }));
    EXPECT_EQ(Shown->Grid().Count(), 2);
    EXPECT_EQ(View(0).GetParamInt(Param::aThreshold), 66);
}

TEST_P(MetricViews, ReplaceNoPackageOfANewerProgramWithoutAWordOfWhatIsLost) {
    House.preferences.SetDefaultFolder(ScanStage::MultiAScan, Folder.path());
    const QString path = Folder.filePath("newer.lmlt");
    ViewPackage package = PlateViews();
    MakeNewer(package.WideChannel, u"VEX7-4");
    ASSERT_EQ(SaveViewPackage(path, package), ResultCode::Ok);
    Open({.Scan = ScanStage::MultiAScan});
    DialogScript script;
    script.ChooseFile(path).Press<CNoticeBox>(IDNO); // the wide channel was set up before
    AnswerBox(script, GetResultText(ResultCode::NewerVersion), IDOK);
    Shown->Control<CSmallButton>(Screen::IdOpen).click();
    for (const Text question : {Text::ReplacePartlyReadQuestion, Text::ReplaceFileQuestion}) {
        script.ChooseFile(path);
        AnswerBox(script, LangText(question).arg("newer.lmlt"), IDYES);
        Shown->Control<CSmallButton>(Screen::IdSave).click();
    }
}

/// As long as its A-scan stands still, the pulse is that of the file.
TEST_P(MetricViews, NextTellsWhatThisInstrumentMakesOfEachPackage) {
    const auto packageWith = [](float pulse) {
        ViewPackage package = PlateViews();
        CurrentInstrument().HardwareType = 9;
        CPulrec other;
        TakeRecord(other, package.WideChannel);
        other.LeaveFreeze();
        for (const auto& [param, value] : {std::pair(Param::PulseWidth, 150.0F),
                                           {Param::PulseShape, 1},
                                           {Param::PulseWidth, pulse}})
            other.ChangeParamValue(param, value);
        other.SetFreezeMode(FreezeMode::Frozen);
        package.WideChannel = RecordOfWide(other);
        CurrentInstrument().HardwareType = 8;
        return package;
    };
    Open();
    for (const auto& [pulse, shown] : {std::pair(992.0F, "5000 ns"), {492, "2500 ns"}}) {
        Shown->Grid().TakePackage(packageWith(pulse));
        EXPECT_EQ(Wide().At(Param::PulseWidth).GetValueText(), shown);
        DialogScript script;
        script.In<CNoticeBox>([](CNoticeBox& box) {
            EXPECT_THAT(box.Content().Text.toStdString(),
                        testing::HasSubstr("Pulse Width: 995 ns"));
            box.done(IDOK);
        });
        PressKeys(*Shown, {Key::F8});
        QTest::qWait(50);
        EXPECT_EQ(Left, -1);
    }
    PressKeys(*Shown, {Key::F8});
    EXPECT_TRUE(WaitUntil([&] { return Left == StageResult::Next; }));
}

TEST_P(MetricViews, AViewThatWasSwitchedOffComesBackAfterTheScan) {
    Open();
    ChooseCount(4);
    LookAt(2, 9, 17);
    LookAt(3, 2, 10);
    View(3).ChangeParamValue(Param::Gain, 36);
    const DisplayWindow third = View(2).GetDisplayWindow(), fourth = View(3).GetDisplayWindow();
    ChooseCount(2);
    PressKeys(*Shown, {Key::F8});
    ASSERT_TRUE(WaitUntil([&] { return Left == StageResult::Next; }));
    Open();
    ASSERT_EQ(Shown->Grid().Count(), 2);
    ChooseCount(4);
    EXPECT_EQ(View(2).GetDisplayWindow(), third);
    EXPECT_EQ(View(3).GetDisplayWindow(), fourth);
    EXPECT_EQ(View(3).GetParamFloat(Param::Gain), 36);

    // Behind a package they are those of another set-up.
    ViewPackage package = PlateViews();
    package.Panes.resize(2);
    Shown->Grid().TakePackage(package);
    const DisplayWindow last = View(1).GetDisplayWindow();
    ChooseCount(4);
    EXPECT_EQ(View(3).GetDisplayWindow(), last);
}

TEST_P(MetricViews, ANewOneIsLikeTheLastOneAlsoInWhatWaits) {
    Open();
    LookAt(1, 20, 28);
    View(1).SetChoice(ReadoutKind::HeightA);
    const DisplayWindow window = View(1).GetDisplayWindow();
    Shown.reset();
    Wide().ChangeParamValue(Param::Range, 15);
    Wide().ChangeParamValue(Param::aSwitch, 0);
    Open();
    ChooseCount(3);
    EXPECT_EQ(View(2).GetReadoutKind(), ReadoutKind::Off);
    Shown.reset();
    Wide().ChangeParamValue(Param::Range, 50);
    Wide().ChangeParamValue(Param::aSwitch, 1);
    Open();
    for (const int like : {1, 2}) {
        EXPECT_EQ(View(like).GetDisplayWindow(), window) << like;
        EXPECT_EQ(View(like).GetReadoutKind(), ReadoutKind::HeightA) << like;
    }
}

TEST_P(MetricViews, APackageKeepsAWindowThatWaitsForRoom) {
    Open();
    LookAt(1, 20, 28);
    const DisplayWindow window = View(1).GetDisplayWindow();
    Shown.reset();
    Wide().ChangeParamValue(Param::Range, 15);
    Open();
    const DisplayWindow inside = View(1).GetDisplayWindow();
    const ViewPackage package = Shown->Grid().MakePackage();
    LookAt(1, 2, 10);
    Shown->Grid().TakePackage(package);
    EXPECT_EQ(View(1).GetDisplayWindow(), inside);
    Shown.reset();
    Wide().ChangeParamValue(Param::Range, 50);
    Open();
    EXPECT_NEAR(View(1).GetDisplayWindow().Delay, window.Delay, 0.0001);
    EXPECT_EQ(View(1).GetDisplayWindow().Range, window.Range);
}

TEST_P(MetricViews, EscapeLeavesTheZoomBeforeTheScreen) {
    Open();
    LookAt(1, 9, 17);
    CCTL_AScanZ8M1& ascan = PaneAt(1).AScan();
    ASSERT_TRUE(Reads(1, 12));
    const QRect place = ascan.geometry();
    QTest::mouseDClick(&ascan, Qt::LeftButton, {}, {5, 5});
    EXPECT_EQ(ascan.size(), Shown->size());
    ASSERT_TRUE(ascan.ZoomLabel());
    EXPECT_TRUE(WaitUntil([&] { return ascan.ZoomLabel()->ValueText.startsWith("12"); }));
    PressKeys(*Shown, {Key::Left, Key::F8, Key::Escape});
    QCoreApplication::processEvents();
    EXPECT_EQ(View(1).GetReadoutKind(), ReadoutKind::TimeA);
    EXPECT_EQ(ascan.geometry(), place);
    EXPECT_EQ(Left, -1);
    PressKeys(*Shown, {Key::Escape});
    EXPECT_TRUE(WaitUntil([&] { return Left == StageResult::Back; }));
}

TEST_P(MetricViews, ADamagedPackageIsToldAndChangesNothing) {
    ViewPackage package = PlateViews();
    package.Panes.back().Channel.chop(1);
    const QString path = Folder.filePath("damaged.lmlt");
    ASSERT_EQ(SaveViewPackage(path, package), ResultCode::Ok);
    Wide().ChangeParamValue(Param::Range, 30);
    Open();
    DialogScript script;
    script.ChooseFile(path).In<CNoticeBox>([](CNoticeBox& box) {
        EXPECT_EQ(box.Content().Text, LangText(Text::FileNotOpened));
        PressButton(box, 0);
    });
    Shown->Control<CSmallButton>(Screen::IdOpen).click();
    EXPECT_EQ(Shown->Grid().Count(), 2);
    EXPECT_EQ(Wide().GetParamFloat(Param::Range), 30);
    EXPECT_EQ(Wide().Freeze, FreezeMode::Live);
}

TEST_P(MetricViews, APackageFromTheBrowserLeavesInstrumentAndStoreAlone) {
    Instrument.Simulator.Order("forget");
    const MultiAScanMode ofAnotherScreen(Wide());
    Open({.Path = WriteViewPackageSample(Folder.path())});
    EXPECT_FALSE(Shown->FindControl(Screen::IdNext)->isVisible());
    EXPECT_TRUE(Reads(0, 5));
    EXPECT_TRUE(Reads(1, 12));
    EXPECT_TRUE(Reads(2, 24));
    ChooseCount(4);
    EXPECT_TRUE(Reads(3, 24));
    LookAt(3, 9, 17);
    EXPECT_TRUE(Reads(3, 12));
    EXPECT_EQ(View(3).Freeze, FreezeMode::Frozen);

    DialogScript dialogs;
    dialogs.Press<CNoticeBox>(IDNO); // there is one view more
    PressKeys(*Shown, {Key::F6, Key::F6, Key::F8, Key::F9, Key::F11, Key::Escape});
    EXPECT_TRUE(WaitUntil([&] { return Left == StageResult::ToBrowser; }));
    Shown.reset();
    EXPECT_FALSE(ViewKey(1).Exists());
    Wide().ChangeParamValue(Param::Gain, 12); // behind all that the screen might have sent
    ASSERT_TRUE(WaitUntil(
        [&] { return Instrument.Simulator.Channel().Params[size_t(Param::Gain)] == 12; }));
    EXPECT_EQ(Instrument.Simulator.Received(4116).size(), 1);
}

TEST_P(MetricViews, SayThatNoDataComeAlsoWhileTheyAreFrozen) {
    Open();
    AwaitWideAScans();
    PressKeys(*Shown, {Key::F6});
    ASSERT_TRUE(WaitUntil([&] { return View(0).Freeze == FreezeMode::Frozen; }));
    Instrument.Simulator.Order("lose");
    EXPECT_TRUE(WaitUntil([&] { return Shown->windowTitle().contains("No data"); }));
    EXPECT_TRUE(View(0).CurrentAScan().HasSamples());
}

TEST_P(MetricViews, APulserAlarmMakesThePulserSafe) {
    Wide().ChangeParamValue(Param::PRF, 1000);
    Open();
    const BoxReader boxes;
    Shown->OnMessage({MessageId::Alarm, 1});
    EXPECT_TRUE(WaitUntil([&] {
        return boxes.Texts.size() == 1 &&
               Instrument.Simulator.Channel().Params[size_t(Param::PRF)] == 200;
    }));
}
