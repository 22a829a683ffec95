#include "devtools/samples/painted_camera.h"
#include "foundation/language.h"
#include "setup/pulser/button_states.h"
#include "setup/pulser/pulrec_dlg.h"
#include "support/box_reader.h"
#include "tofd/screen_support.h"
#include "ui/meas_dialog.h"
#include "ui/param_control.h"
#include "views/scan/scan_input.h"
#include "views/tofd/screen/picks.h"
#include "views/tofd/screen/probe_dialog.h"
#include "views/tofd/screen/zoom_dialog.h"
#include "views/tofd/tofd_file.h"

namespace {

class TofdScreen : public TofdScreenFixture {};

/// What the popup of a measurement says; the operator closes it with `answer`.
std::string PopupOf(OperatedTofdScreen& screen, size_t index, int answer = CMeasDlg::Close) {
    QStringList lines;
    DialogScript script;
    script.In<CMeasDlg>([&](CMeasDlg& popup) {
        lines = QStringList(popup.Lines.begin(), popup.Lines.end());
        popup.EndDialog(answer);
    });
    screen.OpenPopup(index);
    lines.removeAll(QString());
    return lines.join(u'|').toStdString();
}

void PickLateralWave(OperatedTofdScreen& screen) {
    screen.Pick({{60, 0}, {60, 72}, {60, 48}, {5, 0}, {330, 0}});
}

} // namespace

TEST_F(TofdScreen, MeasuresTheCrackOnTheTimeAxis) {
    OperatedTofdScreen screen(Write());
    EXPECT_EQ(screen.Scan().Sight().Area.height(), TofdData::ViewHeight);
    EXPECT_FALSE(screen.AScan().isVisible());

    screen.Choose(CmdMeasureHeight);
    EXPECT_TRUE(screen.AScan().isVisible());
    EXPECT_LT(screen.Scan().PictureSize().width(), 551);
    screen.Pick({{238, 10}});
    EXPECT_EQ(screen.Readouts(), "L = 129.8 mm|H = ###|t = 11.41µs");
    screen.Pick({{100, 92}, {100, 92}}); // no height: the pick goes on
    screen.PointAt({100, 75});
    EXPECT_EQ(screen.Readouts(), "L = 129.8 mm|H = 18 mm|dH = -6 mm|t = 14.81µs|dt = -0.71µs");
    screen.Key(InstrumentKey::Enter);
    EXPECT_FALSE(screen.AScan().isVisible());
    EXPECT_EQ(screen.Readouts(), "");

    screen.Choose(CmdMeasureLength);
    screen.Pick({{202, 75}, {150, 75}}); // the second end lies to the right
    screen.PointAt({275, 75});
    EXPECT_EQ(screen.Readouts(), "L = 110.2 mm|dL = 39.8 mm");
    screen.Pick({{275, 75}});

    const char* height = "Measurement 1|L = 129.8 mm|t=14.1 µs, dt=0.71 µs|H=11.9 mm, dH=6 mm";
    EXPECT_EQ(PopupOf(screen, 0), height);
    screen.Choose(CmdZoom400);
    screen.Choose(CmdSharp);
    EXPECT_EQ(PopupOf(screen, 0, CMeasDlg::DeleteMeasurement), height);
    EXPECT_EQ(PopupOf(screen, 0), "Measurement 1|L = 110.2 mm|dL = 39.8 mm");
}

TEST_F(TofdScreen, MeasuresOnTheDepthAxisOfAFlippedScan) {
    OperatedTofdScreen screen(Write());
    screen.Choose(CmdFlip);
    screen.Choose(CmdSaftOn);
    EXPECT_TRUE(screen.IsChecked(CmdLinearizationOn));
    for (const int id : {int(CmdMarkZeroLine), int(TofdMenu::Zoom), int(TofdMenu::Removal),
                         int(TofdMenu::Recovery), int(TofdMenu::ChangeSettings)})
        EXPECT_FALSE(screen.IsEnabled(id)) << id;

    screen.Choose(CmdMeasureLength);
    EXPECT_FALSE(screen.AScan().isVisible());
    screen.Pick({{0, 68}, {275, 0}, {348, 0}});
    EXPECT_EQ(PopupOf(screen, 0), "Measurement 1|L = 150 mm|dL = -39.8 mm|H = 11.9 mm");

    auto script = std::make_unique<DialogScript>();
    script->In<CTofdZoomDlg>([](CTofdZoomDlg& zoom) {
        EXPECT_EQ(zoom.Shown().Picture.size(), QSize(100, 36));
        EXPECT_EQ(zoom.Shown().Left + u'|' + zoom.Shown().Right, "150 mm|110.2 mm");
        EXPECT_EQ(zoom.Shown().Top + u'|' + zoom.Shown().Bottom, "11.9 mm|17.9 mm");
        zoom.reject();
    });
    screen.Drag({275, 68}, {280, 103}); // too narrow
    screen.Drag({348, 103}, {275, 68});
    script.reset();

    screen.Choose(CmdLinearizationOff);
    EXPECT_TRUE(screen.IsChecked(CmdSaftOff));
    EXPECT_EQ(PopupOf(screen, 0), "Measurement 1|L = 150 mm|dL = -39.8 mm");
}

TEST_F(TofdScreen, MeasurementsAreOnlyGivenUpWhenTheOperatorSaysSo) {
    OperatedTofdScreen screen(Write());
    screen.Choose(CmdMeasureHeight);
    screen.Pick({{238, 0}, {238, 75}, {238, 92}});
    const std::string inTime =
        "Measurement 1|L = 129.8 mm|t=14.1 µs, dt=0.71 µs|H=11.9 mm, dH=6 mm";
    const std::string inDepth = "Measurement 1|L = 129.8 mm|H = 11.9 mm|dH = 6 mm";
    {
        DialogScript script;
        script.In<CTOFDSettings>(
            [](CTOFDSettings& dialog) { PressKeys(dialog, {InstrumentKey::Enter}); });
        screen.Choose(CmdProbeSettings);
    }
    screen.Choose(CmdFlip);
    EXPECT_EQ(PopupOf(screen, 0), inTime);
    screen.Choose(CmdLinearizationOn);
    EXPECT_EQ(PopupOf(screen, 0), inDepth);
    screen.Choose(CmdLinearizationOff);
    EXPECT_EQ(PopupOf(screen, 0), inTime);

    screen.Choose(CmdMeasureHeight);
    screen.Pick({{238, 0}, {238, 10}, {238, 92}}); // from above the lateral wave
    for (const bool agreed : {false, true}) {
        EXPECT_FALSE(screen.Data().IsLinearized());
        EXPECT_EQ(screen.Data().Measurements.size(), 2U);
        DialogScript script;
        script.In<CNoticeBox>([agreed](CNoticeBox& box) {
            if (agreed)
                box.Control<QAbstractButton>(IDYES).click();
            else // in haste
                QTest::keyClick(&box, Qt::Key_Return);
        });
        screen.Choose(CmdSaftOn);
    }
    EXPECT_TRUE(screen.Data().IsSaftOn());
    EXPECT_EQ(screen.Data().Measurements.size(), 1U);
    EXPECT_EQ(PopupOf(screen, 0), inDepth);
}

TEST_F(TofdScreen, TheArcOfThePointerIsThatOfACracksEnd) {
    CPulrec channel;
    const auto scan = Record({}, channel);
    const CWeldSpecimen weld;
    for (const int zoom : {0, 2}) {
        scan->SetVerticalZoom(zoom);
        const auto rowOf = [&](double time) { return (time - 15) / 20 * (scan->ImageRows() - 1); };
        const int apex = int(std::lround(rowOf(weld.TimeOf(12))));
        EXPECT_NEAR(DiffractionRow(*scan, apex, 55), rowOf(weld.TimeOf(12, 30)), 1);
    }
}

TEST_F(TofdScreen, AProcessedScanComesBackAsItWasSaved) {
    OperatedTofdScreen first(Write({.Weld = {.Wander = 0.15}}));
    first.Choose(CmdRemovalOn);
    PickLateralWave(first);
    ASSERT_TRUE(first.IsChecked(CmdRemovalOn) && first.IsChecked(CmdStraighteningOn));
    EXPECT_EQ(first.Data().StraightenWindow(), (TofdWindow{5, 330, 159, 238, 60}));
    for (const int command :
         {int(CmdFlip), int(CmdThermal), int(CmdZoom200), int(CmdMeasureHeight)})
        first.Choose(command);
    first.Pick({{312, 150}, {312, 150}, {312, 184}});
    first.Choose(CmdRecoveryOn);
    first.Scan().ScrollTo(120, 40);
    first.Pick({{300, 100}});
    const QString saved = folder.filePath(QStringLiteral("saved.ltfd"));
    first.Save(saved);

    OperatedTofdScreen second(saved);
    EXPECT_EQ(second.Readouts(), "L = 136.4 mm");
    EXPECT_EQ(second.Scan().Sight().Seen.topLeft(), QPoint(120, 40));
    EXPECT_EQ(second.Scan().grab().toImage(), first.Scan().grab().toImage());
    EXPECT_EQ(second.AScan().Drawing.Trace, first.AScan().Drawing.Trace);
    EXPECT_EQ(PopupOf(second, 0), PopupOf(first, 0));
    second.Choose(CmdStraighteningOff);
    EXPECT_TRUE(second.IsChecked(CmdRemovalOff));

    const TofdData* const open = &second.Data();
    EXPECT_NE(second.Open(folder.filePath(QStringLiteral("none.ltfd"))), ResultCode::Ok);
    EXPECT_EQ(&second.Data(), open);
}

TEST_F(TofdScreen, AWindowAroundTheLateralWaveIsPickedEachTime) {
    OperatedTofdScreen screen(Write({.Weld = {.Wander = 0.15}}));
    const auto choose = [&screen](int command) {
        screen.Choose(command);
        return screen.Data().Picture();
    };
    const QImage asRecorded = choose(CmdStraighteningOn);
    PickLateralWave(screen);
    const QImage straight = screen.Data().Picture();
    ASSERT_NE(straight, asRecorded);

    EXPECT_EQ(choose(CmdRemovalOn), asRecorded) << "as long as the window is picked";
    screen.Pick({{60, 0}});
    screen.Key(InstrumentKey::Escape);
    EXPECT_EQ(screen.Data().Picture(), straight) << "a pick that came to nothing";
    choose(CmdRemovalOn);
    BoxReader boxes;
    screen.Pick({{60, 0}, {60, 440}, {60, 470}, {5, 0}, {200, 0}}); // noise
    EXPECT_EQ(boxes.Texts, QStringList(LangText(Text::NothingAligned)));
    EXPECT_EQ(screen.Data().Picture(), straight);

    choose(CmdRemovalOn);
    PickLateralWave(screen);
    const QImage removed = screen.Data().Picture();
    ASSERT_NE(removed, straight);
    for (const int command : {CmdRemovalOn, CmdStraighteningOn}) {
        EXPECT_EQ(choose(command), removed) << "it is on";
        EXPECT_FALSE(screen.Scan().Pick());
    }
    EXPECT_EQ(choose(CmdRemovalOff), straight);
    EXPECT_EQ(choose(CmdStraighteningOff), asRecorded);
    choose(CmdStraighteningOn);
    screen.Pick({{100, 0}, {100, 72}, {100, 48}, {5, 0}, {330, 0}});
    EXPECT_EQ(screen.Data().StraightenWindow()->Reference, 100);
}

TEST_F(TofdScreen, FilesHoldTheSameOfAMeasurementFromAnyWindow) {
    OperatedTofdScreen screen(Write());
    screen.Choose(CmdMeasureHeight);
    screen.Pick({{238, 10}, {238, 75}, {238, 92}});
    const auto held = [&screen] {
        screen.grab();
        return screen.Data().Measurements;
    };
    const auto before = held();
    ASSERT_FALSE(before.at(0).Label.isEmpty());
    screen.resize(1600, 1100);
    EXPECT_TRUE(held() == before);
}

TEST_F(TofdScreen, AScanFillsTheWidthOfAnyWindow) {
    OperatedTofdScreen screen(Write());
    for (const QSize size : {QSize(800, 600), QSize(1600, 1200)}) {
        screen.resize(size);
        const QImage picture = screen.Scan().grab().toImage();
        const int edge = 20, middle = picture.height() / 2;
        int white = 0;
        for (int x = edge; x < picture.width() - edge; ++x)
            white += picture.pixelColor(x, middle) == Qt::white;
        EXPECT_LT(white, picture.width() / 10);
    }

    screen.Choose(CmdMeasureHeight);
    screen.Pick({{238, 75}, {238, 75}, {238, 92}});
    const MeasurementItem& item = screen.Data().Measurements.at(0);
    EXPECT_EQ(std::tuple(item.Column1, item.Column2), std::tuple(238, 238));
}

TEST_F(TofdScreen, AWindowNeedsAColumnWithDataAndSomethingToAlign) {
    OperatedTofdScreen screen(Write({.Finished = 0.5}));
    BoxReader boxes;
    screen.Choose(CmdStraighteningOn);
    screen.Pick({{300, 0}, // empty
                 {60, 0},
                 {60, 440}, // noise
                 {60, 454}, // too low
                 {60, 480},
                 {5, 0}});
    ASSERT_TRUE(screen.Scan().Pick());
    screen.Pick({{200, 0}});
    EXPECT_EQ(boxes.Texts, QStringList(LangText(Text::NothingAligned)));
    EXPECT_TRUE(screen.IsChecked(CmdStraighteningOff));
}

TEST_F(TofdScreen, EveryPickEndsWithEscAndWithTheScreen) {
    const QString path = Write();
    for (const int command :
         std::initializer_list<int>{CmdMeasureHeight, CmdMeasureLength, CmdRemovalOn,
                                    CmdMarkZeroLine, CmdRecoveryOn, CmdSegmentAdd}) {
        auto screen = std::make_unique<OperatedTofdScreen>(path);
        const QImage before = screen->Client()->grab().toImage();
        screen->Choose(command);
        if (command != CmdRecoveryOn)
            screen->Pick({{100, 100}});
        ASSERT_TRUE(screen->Scan().Pick()) << command;
        screen->Key(InstrumentKey::Escape);
        EXPECT_TRUE(screen->isVisible());
        EXPECT_EQ(screen->Client()->grab().toImage(), before) << command;
        screen->Choose(command);
        screen.reset();
    }
}

TEST_F(TofdScreen, APickScrollsAZoomedPictureOnlyTheWayThatItGoes) {
    OperatedTofdScreen screen(Write());
    screen.resize(900, 900);
    screen.Choose(CmdZoom400);
    screen.Choose(CmdMeasureHeight);
    const CTOFDPPCtrl& view = screen.Scan();
    const QPoint beyond = view.rect().bottomRight();
    screen.MoveMouse(beyond);
    ASSERT_TRUE(QTest::qWaitFor([&] { return view.Sight().Seen.right() == 550; }));
    EXPECT_EQ(view.FirstRow(), 0);
    screen.Pick({{500, 0}, {500, 249}});
    screen.MoveMouse({0, beyond.y()});
    ASSERT_TRUE(QTest::qWaitFor([&] { return view.FirstRow() > 100; }));
    EXPECT_EQ(view.Sight().Seen.right(), 550);
    screen.Pick({{500, 570}});
    const MeasurementItem& item = screen.Data().Measurements.at(0);
    EXPECT_EQ(std::tuple(item.Column1, item.Sample1, item.Sample2), std::tuple(500, 249, 570));
}

TEST_F(TofdScreen, HoldsTenMeasurementsWhoseNumbersDoNotCoverEachOther) {
    OperatedTofdScreen screen(Write());
    for (int i = 0; i < 11; ++i) {
        EXPECT_EQ(screen.IsEnabled(TofdMenu::AddMeasurement), i < 10);
        screen.Choose(CmdMeasureHeight);
        screen.Pick({{100, 100}, {100, 100}, {100, 200}});
    }
    const std::vector<QRect> labels = PlaceMeasurementLabels(screen.Data(), screen.Scan().Sight());
    ASSERT_EQ(labels.size(), 10u);
    for (size_t i = 0; i < 9; ++i) // eight corners, and the middle
        for (size_t k = 0; k < i; ++k)
            EXPECT_FALSE(labels[i].intersects(labels[k])) << i << ' ' << k;
    screen.Choose(CmdClearLast);
    EXPECT_TRUE(screen.IsEnabled(TofdMenu::AddMeasurement));
    screen.Choose(CmdZoom400);
    screen.Scan().ScrollTo(0, 1000);
    EXPECT_TRUE(PlaceMeasurementLabels(screen.Data(), screen.Scan().Sight()).at(0).isEmpty());
    screen.Choose(CmdClearAll);
    EXPECT_TRUE(screen.Data().Measurements.empty());
}

TEST_F(TofdScreen, TheZeroLineFindsTheProbeDelay) {
    OperatedTofdScreen screen(Write({.ProbeDelay = 2}));
    screen.Choose(CmdZoom400);
    screen.Choose(CmdMarkZeroLine);
    screen.Pick({{20, 0}});
    QTest::mouseClick(screen.Scan().AScanView(), Qt::LeftButton); // which ends nothing
    screen.Pick({{20, 201}});
    EXPECT_NEAR(screen.Data().Geometry().ProbeDelay, 4, 0.01);

    screen.Data().SetProbeSettings({5920, 0, 120});
    BoxReader boxes;
    screen.Choose(CmdMarkZeroLine);
    screen.Pick({{20, 0}, {20, 201}});
    EXPECT_EQ(boxes.Texts, QStringList(LangText(Text::ZeroLineImpossible)));
    EXPECT_EQ(screen.Data().Geometry().ProbeDelay, 0);
}

TEST_F(TofdScreen, WithoutADepthScaleItAsksUntilThereIsOne) {
    const auto setDelay = [](float delay) {
        return [delay](CTOFDSettings& dialog) {
            dialog.Control<CParamControl>(CTOFDSettings::FirstRowId + CTOFDSettings::ProbeDelay)
                .GetParam()
                ->SetValue(delay);
            PressKeys(dialog, {InstrumentKey::Enter});
        };
    };
    DialogScript script;
    script.Press<CNoticeBox>(IDYES).In<CTOFDSettings>(setDelay(20)).Press<CNoticeBox>(IDNO);
    OperatedTofdScreen screen(Write({.ProbeDelay = 30}));
    const auto depthTools = [&screen] {
        return screen.IsEnabled(TofdMenu::Measurements) +
               screen.IsEnabled(TofdMenu::Linearization) + screen.IsEnabled(TofdMenu::Saft);
    };
    EXPECT_EQ(depthTools(), 0);
    EXPECT_TRUE(screen.IsEnabled(CmdMarkZeroLine));
    script.In<CTOFDSettings>(setDelay(4));
    screen.Choose(CmdProbeSettings);
    EXPECT_EQ(depthTools(), 3);
}

TEST_F(TofdScreen, TheStandardLevelIsThatOfTheEchoWithWhichTheSettingsWereChanged) {
    OperatedTofdScreen screen(Write());
    EXPECT_FALSE(screen.IsEnabled(TofdMenu::StandardLevel));
    CPulrec& settings = screen.Data().BaseSettings();
    for (const auto& [param, value] : {std::pair(Param::aSwitch, 1.0F),
                                       {Param::aStart, 41.2F},
                                       {Param::aWidth, 4.0F},
                                       {Param::aThreshold, 10.0F}})
        settings.SetParamValue(param, value);
    settings.UpdateGates(CPulrec::AllGates);
    DialogScript script;
    script.Press<CPulrecDlg>(int(PulserButton::Next));
    screen.Choose(CmdMapSettingsOn);
    screen.Pick({{238, 0}});
    ASSERT_TRUE(screen.IsEnabled(TofdMenu::StandardLevel));

    screen.Choose(CmdTofdStandardLevelOn);
    EXPECT_NEAR(screen.Data().GainAt(238), 30, 0.5);
    float highest = 0;
    for (int column = 0; column < screen.Data().GetAScanCount(); ++column)
        highest = std::max(highest, screen.Data().GainAt(column));
    EXPECT_GT(highest, 31) << "where the crack is seen from its side";
    EXPECT_EQ(screen.Data().GainAt(20), 30) << "noise is not raised";
    EXPECT_FALSE(screen.IsEnabled(TofdMenu::Segments));

    int raised = 0;
    while (screen.Data().GainAt(raised) < 31)
        ++raised;
    script.In<CPulrecDlg>([](CPulrecDlg& dialog) {
        dialog.Channel().ChangeParamValue(Param::aThreshold, 12);
        dialog.Control<QAbstractButton>(int(PulserButton::Next)).click();
    });
    screen.Choose(CmdMapSettingsOn);
    screen.Pick({{raised, 0}});
    EXPECT_EQ(screen.Data().GainAt(20), 30) << "the scan has its gain";

    screen.Choose(CmdTofdStandardLevelOff);
    EXPECT_EQ(screen.Data().GainAt(raised), 30);
    script.Press<CPulrecDlg>(int(PulserButton::Next));
    screen.Choose(CmdMapSettingsOn);
    screen.Pick({{20, 0}});
    screen.Choose(CmdTofdStandardLevelOn);
    EXPECT_NEAR(screen.Data().GainAt(238), 30, 0.5) << "the noise of sound steel is no echo";
}

TEST_F(TofdScreen, ShowsTheAScansOfAnotherViewUntilItIsLeft) {
    CPulrec channel;
    const auto recorded = Record({}, channel);
    const TraceRecord line = recorded->Traces(0);
    CScanPPInput input{.Channel = &channel, .Length = 3, .AScans = {line, line, line}};
    input.Separation = 80;
    input.InspectionPath = QStringLiteral("/scans/%2 seam.lmss");
    input.ScanName = QStringLiteral("Channel: 3");

    CTOFDPPDlg screen;
    EXPECT_FALSE(screen.OpenFromInput({}));
    ASSERT_TRUE(screen.OpenFromInput(input));
    DialogScript script;
    script.In<CTOFDPPDlg>([](CTOFDPPDlg& shown) {
        EXPECT_EQ(shown.windowTitle(), "/scans/%2 seam.lmss - Channel: 3");
        EXPECT_TRUE(shown.Scan().isVisible());
        PressKeys(shown, {InstrumentKey::Escape});
    });
    EXPECT_EQ(screen.DoModal(), IDOK);
}

TEST_F(TofdScreen, TheCameraPicturesOfAnotherViewKeepTheirPlaces) {
    CPulrec channel;
    const auto recorded = Record({.Finished = 0.01}, channel);
    const CScanPPInput input{.Channel = &channel,
                             .Length = 40,
                             .Spacing = 4,
                             .AScans = std::vector(10, recorded->Traces(0)),
                             .Pictures = PaintedRecording(40, 10),
                             .Separation = 80};
    const QString path = folder.filePath(QStringLiteral("strip.ltfd"));
    JobContext context;
    ASSERT_EQ(PrepareSave(*TofdData::FromScanInput(input), path)(context).Code, ResultCode::Ok);

    OperatedTofdScreen screen(path);
    screen.Choose(CmdCamera);
    // Each A-scan stands for the way to the next one. Every other place has a picture of its own.
    for (const auto& [position, place] : {std::pair(24, 24), {27, 24}, {40, 32}}) {
        screen.Scan().SelectColumn(screen.Data().PositionToIndex(float(position)));
        EXPECT_NEAR(PositionInPicture(screen.Camera().GetFrameBitmaps().at(0)), place, 1)
            << position;
    }
}

TEST_F(TofdScreen, LogicAndContrastAreRememberedForTheNextScan) {
    OperatedTofdScreen screen(Write({.Finished = 0.01}));
    for (const int command : {CmdThermal, CmdPositive, CmdSharp})
        screen.Choose(command);
    EXPECT_EQ(LoadDisplaySettings(),
              (TofdDisplay{.Logic = TofdLogic::Positive, .Contrast = TofdContrast::Sharp}));
    EXPECT_EQ(store.Get("SOFTWARE\\KAVORN\\PELVISTA", "TOFDContrast"), SettingsStore::Value(2u));
}

TEST(TofdRuler, HasRoundLabelsWithRoomBetweenThem) {
    const struct {
        double ColumnsPerUnit;
        bool Inches;
        double Step;
    } cases[] = {{550 / 300.0, false, 50}, {1, false, 50},         {0.5, false, 100},
                 {0.25, false, 200},       {550 / 20.0, false, 2}, {25, true, 2},
                 {12.8, true, 4},          {6.3, true, 8},         {275, true, 0.25}};
    for (const auto& c : cases)
        EXPECT_DOUBLE_EQ(TofdLabelStep(c.ColumnsPerUnit, c.Inches), c.Step) << c.ColumnsPerUnit;
}

TEST_F(TofdScreen, TheControlKeepsTheProbesOfARunningScanInSight) {
    CPulrec channel;
    const auto recorded = Record({.Finished = 0.01}, channel);
    CTOFDPPCtrl view;
    view.resize(581, 538);
    view.SetData(TofdData::CreateMap(
        {.Separation = 80, .Length = 2000, .SampleCount = recorded->SampleCount()}, channel));
    CAScan taken = *recorded->GetAScan(0);
    for (float position = 0; position < 1000; position += 10) {
        view.Data()->AddAScans({{{&taken, position - 10, position}}});
        view.ShowLiveColumns();
        ASSERT_TRUE(view.Sight().Seen.contains(view.Data()->LiveHead()->Column, 0)) << position;
    }
    const QImage shown = view.grab().toImage();
    EXPECT_NE(shown.pixelColor(view.Sight().At({980, 400})), Qt::white);
    EXPECT_EQ(shown.pixelColor(view.Sight().At({1000, 400})), Qt::white);
}
