#include "ascan/ctl_ascan_z8m1.h"
#include "devtools/samples/sample_inspections.h"
#include "foundation/current.h"
#include "foundation/external_settings.h"
#include "model/preferences.h"
#include "report/printer.h"
#include "views/bscan/bscan_ctrl.h"
#include "views/bscan/bscan_file.h"

#include <QApplication>
#include <QScopedValueRollback>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

#include <gtest/gtest.h>

namespace {

using Pair = CBScanCtrl::CursorPair;

/// A sample inspection as its file gives it.
std::unique_ptr<BScanData> RecordedScan(size_t sample = 0) {
    static const QTemporaryDir folder;
    const SampleInspection& inspection = SampleInspections()[sample];
    const QString path = folder.filePath(inspection.FileName);
    CPulrec channel;
    JobContext context;
    PrepareSave(*Record(inspection, channel), path)(context);
    return OpenInspection(path, context).Data;
}

size_t LongestSample() {
    const auto& samples = SampleInspections();
    const auto longest = std::ranges::max_element(
        samples, {}, [](const SampleInspection& s) { return s.Setup.Length; });
    return size_t(longest - samples.begin());
}

class BScanControl : public testing::Test {
protected:
    BScanControl() : keys(qApp) {
        view.setParent(&window);
        ascan.setParent(&window);
        ascan.setGeometry(0, 230, 300, 200);
        window.resize(640, 440);
        view.resize(626, 221); // a picture of 600 x 174 pixels: one for each column and row
        view.SetAScanView(&ascan);
        view.SetData(RecordedScan());
        window.show();
        window.activateWindow();
        QTest::mouseMove(&window, {1, 1}); // moves to the same place are none
    }
    QPoint PointOf(int column, int row) const {
        const LineScanGeometry geometry = view.Geometry();
        return {geometry.XOf(column), geometry.Area.top() + row};
    }
    void MoveTo(int column, int row = 50) { QTest::mouseMove(&view, PointOf(column, row)); }
    void Click(int column, int row = 50) {
        QTest::mouseClick(&view, Qt::LeftButton, {}, PointOf(column, row));
    }
    void RightClick() { QTest::mouseClick(&view, Qt::RightButton, {}, PointOf(10, 10)); }
    void Press(Qt::Key key) {
        QTest::keyClick(&view, key);
        QCoreApplication::processEvents();
    }
    BScanData& Data() { return *view.Data(); }

    KeyRouter keys;
    QWidget window;
    CCTL_AScanZ8M1 ascan;
    CBScanCtrl view;
};

} // namespace

TEST_F(BScanControl, MeasuresALengthWithTwoClicks) {
    view.BeginCursorPick(Pair::Length);
    MoveTo(100);
    EXPECT_FLOAT_EQ(*view.GetCursorValue(Pair::Length, 0), Data().IndexToPosition(100));
    EXPECT_FALSE(view.GetCursorValue(Pair::Length, 1));
    Click(100);
    EXPECT_EQ(Data().Cursors[BScanData::LengthSecond], 100);
    MoveTo(340);
    Click(340);
    EXPECT_FALSE(view.Pick());
    MoveTo(500);
    EXPECT_EQ(Data().Cursors[BScanData::LengthFirst], 100);
    EXPECT_EQ(Data().Cursors[BScanData::LengthSecond], 340);
}

TEST_F(BScanControl, MeasuresAThicknessWithTheKeys) {
    view.BeginCursorPick(Pair::Thickness);
    MoveTo(300, 40);
    Press(Qt::Key_Down);
    Press(Qt::Key_Return);
    for (int i = 0; i < 3; ++i)
        Press(Qt::Key_Down);
    Press(Qt::Key_Return);
    EXPECT_FALSE(view.Pick());
    EXPECT_EQ(Data().Cursors[BScanData::DepthFirst], 41);
    EXPECT_EQ(Data().Cursors[BScanData::DepthSecond], 44);
    const float row = Data().GateWidth() / float(CBScanCtrl::RowCount - 1);
    EXPECT_NEAR(*view.GetCursorValue(Pair::Thickness, 1) - *view.GetCursorValue(Pair::Thickness, 0),
                3 * row, 1e-4);
}

TEST_F(BScanControl, APickIsCancelled) {
    struct Case {
        const char* How;
        std::function<void()> Cancel;
    };
    QWidget other(&window);
    other.setFocusPolicy(Qt::StrongFocus);
    other.show();
    const Case cases[] = {{"Esc", [&] { Press(Qt::Key_Escape); }},
                          {"right click", [&] { RightClick(); }},
                          {"hidden", [&] { view.hide(), view.show(); }},
                          {"focus lost", [&] { other.setFocus(); }}};
    for (const int measured : {-1, 200})
        for (const Case& test : cases) {
            SCOPED_TRACE(test.How);
            Data().Cursors[BScanData::LengthFirst] = measured;
            Data().Cursors[BScanData::LengthSecond] = measured;
            view.BeginCursorPick(Pair::Length);
            MoveTo(100);
            Click(100);
            view.BeginCursorPick(Pair::Length); // once more, by keys
            Click(100);
            test.Cancel();
            EXPECT_FALSE(view.Pick());
            EXPECT_EQ(Data().Cursors[BScanData::LengthFirst], measured);
            EXPECT_EQ(Data().Cursors[BScanData::LengthSecond], measured);
        }
}

TEST_F(BScanControl, AClickThatSlipsOverTheEdgeCountsThereAndOneElsewhereDoesNot) {
    const auto clickInWindow = [&](QPoint point) {
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, point);
    };
    view.resize(620, 220); // fewer pixels than columns and rows
    view.BeginCursorPick(Pair::Thickness);
    clickInWindow(PointOf(300, 40));
    clickInWindow(PointOf(300, CBScanCtrl::RowCount - 1) + QPoint(0, 12));
    EXPECT_FALSE(view.Pick());
    EXPECT_EQ(Data().Cursors[BScanData::DepthSecond], CBScanCtrl::RowCount - 1);

    view.BeginCursorPick(Pair::Length);
    clickInWindow(PointOf(0, 40) - QPoint(12, 0));
    EXPECT_EQ(Data().Cursors[BScanData::LengthFirst], 0);
    clickInWindow(ascan.geometry().center());
    EXPECT_TRUE(view.Pick()) << "a mistake, which drops nothing";
    EXPECT_EQ(Data().Cursors[BScanData::LengthFirst], 0);
}

TEST_F(BScanControl, APickGoesOnAfterANotice) {
    view.BeginSegmentPick();
    QTimer::singleShot(0, [] {
        for (QWidget* box : QApplication::topLevelWidgets())
            if (box->inherits("QDialog"))
                box->close();
    });
    view.ShowNotice(QStringLiteral("Not here"));
    EXPECT_TRUE(view.Pick());
}

TEST_F(BScanControl, AClickKeepsTheAScan) {
    view.BeginAScanRecovery();
    Click(120);
    MoveTo(300);
    EXPECT_FALSE(view.Pick());
    EXPECT_EQ(view.SelectedColumn(), 120);
    EXPECT_FALSE(ascan.Drawing.Trace.empty());
}

TEST_F(BScanControl, TheAScanFollowsTheEndsOfASegment) {
    view.BeginSegmentPick();
    for (const int column : {100, 400}) {
        MoveTo(column);
        EXPECT_EQ(view.SelectedColumn(), column);
        EXPECT_TRUE(
            std::ranges::equal(ascan.AScan.GetSamples(), Data().GetAScan(column)->GetSamples()));
        Click(column);
    }
}

TEST_F(BScanControl, PicksAreLabelledInTheUnitOfTheScan) {
    for (const auto begin : {&CBScanCtrl::BeginSegmentPick, &CBScanCtrl::BeginManualDefect}) {
        (view.*begin)();
        Click(200);
        MoveTo(400);
        const QImage metric = view.grab().toImage();
        const QScopedValueRollback inches(GetAppPreferences().MeasUnit, LengthUnit::Inches);
        EXPECT_EQ(view.grab().toImage(), metric);
    }
}

TEST_F(BScanControl, CursorLinesHaveOneWidth) {
    view.resize(784, 221); // some columns are one pixel wide, some two
    for (int column = 100; column < 108; ++column) {
        Data().Cursors[BScanData::LengthSecond] = column;
        const QImage picture = view.grab().toImage();
        int width = 0;
        for (int x = 0; x < picture.width(); ++x)
            width += picture.pixel(x, 60) == qRgb(255, 0, 0);
        EXPECT_EQ(width, 1) << column;
    }
}

TEST_F(BScanControl, ASegmentWithAnotherGateShowsTheSameWall) {
    const QImage screen = Data().DrawColumns(0, 600, 174);
    Data().ShowSegments = false;
    const std::vector<QImage> paper = view.CreateImageBitmaps();
    Data().PendingSegment = {.Start = 110, .End = 240, .Settings = nullptr};
    Data().CreatePendingSegmentSettings().SetGateA(5, 12, 15);
    view.ApplyScanSettings();
    EXPECT_EQ(Data().DrawColumns(0, 600, 174), screen);
    EXPECT_EQ(view.CreateImageBitmaps(), paper);
}

TEST_F(BScanControl, AColumnIsReadWithTheGateOfItsSegment) {
    // Inclusions lie 5.0 mm deep at 50 mm, and 3.5 mm deep at 255 mm; the plate has 12 mm.
    Data().BaseSettings().SetGateA(6, 5, 15);
    Data().PendingSegment = {.Start = 20, .End = 140, .Settings = nullptr};
    Data().CreatePendingSegmentSettings().SetGateA(2, 11, 15);
    view.ApplyScanSettings();
    EXPECT_EQ(view.FormatColumnDepth(Data().PositionToIndex(50)).section(u' ', 0, 0), "5");
    // The picture begins at 6 mm, and shows that there is an echo.
    const QImage picture = Data().DrawColumns(0, 600, 174);
    EXPECT_EQ(picture.pixelIndex(Data().PositionToIndex(50), 0), BScanData::Bar);
    EXPECT_EQ(picture.pixelIndex(Data().PositionToIndex(280), 0), BScanData::Background);
    EXPECT_EQ(view.FormatColumnDepth(Data().PositionToIndex(280)), "##");
    CDefectRecord sound{.Start = 110, .End = 130};
    Data().EvaluateDefect(sound);
    EXPECT_NEAR(sound.Depth, 12, 0.1);
}

TEST_F(BScanControl, AnEchoInWhichTheGateBeginsIsReadAndDrawn) {
    const int column = Data().PositionToIndex(50); // over an inclusion 5.0 mm deep
    for (const float start : {5.05F, 5.08F, 5.1F, 5.13F, 5.15F}) {
        Data().BaseSettings().SetGateA(start, 3, 15);
        view.ApplyScanSettings();
        EXPECT_TRUE(view.FormatColumnDepth(column).startsWith("5.")) << start;
        EXPECT_EQ(Data().DrawColumns(column, 1, 1000).pixelIndex(0, 0), BScanData::Bar) << start;
    }
}

TEST_F(BScanControl, ARecordedCurveMayBecomeTcg) {
    auto scan = RecordedScan();
    scan->BaseSettings().At(Param::DACMode).Enable(true);
    scan->BaseSettings().At(Param::DACMode).SetValue(1);
    scan->BaseSettings().At(Param::DACMode).Enable(false);
    view.SetData(std::move(scan));
    EXPECT_TRUE(Data().BaseSettings().At(Param::DACMode).IsEnabled());
    EXPECT_TRUE(Data().BaseSettings().Curves.DacTcgSwitchOnly);
}

TEST_F(BScanControl, ARunningScanIsPaintedNoMoreOftenThanTheSettingsSay) {
    struct Counting : CBScanCtrl {
        void DrawContents(QPainter&) override { ++Paints; }
        int Paints = 0;
    };
    CZ8M1Settings settings;
    settings.redrawRefreshRate = 5;
    const Provide<CZ8M1Settings> provide(settings);
    Counting live;
    live.SetData(RecordedScan());
    live.show();
    ASSERT_TRUE(QTest::qWaitFor([&] { return live.Paints > 0; }));
    live.Paints = 0;
    QElapsedTimer time;
    time.start();
    for (int i = 0; i < 100; ++i)
        live.ShowProbe(float(i));
    const int paints = live.Paints;
    EXPECT_LE(paints, 1 + time.elapsed() / 199);
    EXPECT_TRUE(QTest::qWaitFor([&] { return live.Paints > paints; })); // the last place
}

TEST_F(BScanControl, AButtonThatWentDownInAnotherWindowPicksNothing) {
    view.BeginCursorPick(Pair::Length);
    for (const Qt::MouseButton button : {Qt::LeftButton, Qt::RightButton})
        QTest::mouseRelease(&view, button, {}, PointOf(100, 50));
    EXPECT_TRUE(view.Pick());
    EXPECT_FALSE(view.GetCursorValue(Pair::Length, 1));
}

TEST_F(BScanControl, ShowsTheAScanUnderThePointer) {
    EXPECT_TRUE(ascan.Drawing.Trace.empty());
    view.BeginAScanRecovery();
    MoveTo(120);
    EXPECT_FALSE(ascan.Drawing.Trace.empty());
    EXPECT_EQ(view.SelectedColumn(), 120);
    const auto shown = ascan.AScan.GetSamples();
    EXPECT_TRUE(std::ranges::equal(shown, Data().GetAScan(120)->GetSamples()));
    Press(Qt::Key_Right);
    EXPECT_EQ(view.SelectedColumn(), 121);
    RightClick();
    EXPECT_TRUE(ascan.Drawing.Trace.empty());
    EXPECT_EQ(view.SelectedColumn(), -1);
}

TEST_F(BScanControl, CursorsAreTakenAwayWithoutEndingAnotherPick) {
    view.BeginCursorPick(Pair::Length);
    Click(100);
    Click(200);
    view.BeginAScanRecovery();
    MoveTo(120);
    view.RemoveCursors(Pair::Length);
    EXPECT_FALSE(view.GetCursorValue(Pair::Length, 0));
    EXPECT_EQ(view.SelectedColumn(), 120);
    EXPECT_TRUE(view.Pick());

    view.BeginCursorPick(Pair::Thickness);
    view.EndAScanRecovery();
    EXPECT_EQ(view.SelectedColumn(), -1);
    EXPECT_TRUE(view.Pick());
    view.RemoveCursors(Pair::Thickness);
    EXPECT_FALSE(view.Pick());
}

TEST_F(BScanControl, TheAScanStaysWhileTheOperatorIsInAnotherWindow) {
    view.BeginAScanRecovery();
    MoveTo(120);
    QFocusEvent leave(QEvent::FocusOut, Qt::ActiveWindowFocusReason);
    QCoreApplication::sendEvent(&view, &leave);
    EXPECT_FALSE(view.Pick());
    EXPECT_EQ(view.SelectedColumn(), 120);
    EXPECT_FALSE(ascan.Drawing.Trace.empty());
}

TEST_F(BScanControl, AGateThatIsMovedInTheAScanHoldsForTheWholeScan) {
    view.BeginAScanRecovery();
    MoveTo(300);
    const QImage before = Data().DrawColumns(0, 600, 174);
    const float start = Data().GateStart();
    Data().Cursors[BScanData::DepthFirst] = 60;
    Data().BaseSettings().SetParamValue(Param::Gain, 20);
    view.ApplyScanSettings();
    EXPECT_TRUE(view.GetCursorValue(Pair::Thickness, 0));
    ascan.Drawing.Gates[AScanDrawing::GateA].Start += 0.2F;
    emit ascan.GateMoved(AScanDrawing::GateA);
    EXPECT_GT(Data().GateStart(), start);
    EXPECT_NE(Data().DrawColumns(0, 600, 174), before);
    EXPECT_FALSE(view.GetCursorValue(Pair::Thickness, 0)) << "the same row is another depth";
    EXPECT_TRUE(Data().MapSettingsChanged);
    EXPECT_TRUE(view.Pick());
}

TEST_F(BScanControl, PicksASegmentInsideAnother) {
    const auto pick = [&](int from, int to) {
        view.BeginSegmentPick();
        for (const int column : {from, to, (from + to) / 2}) {
            MoveTo(column);
            Click(column);
        }
        EXPECT_FALSE(view.Pick());
        view.ApplyScanSettings();
    };
    QSignalSpy hints(&view, &CCTLT_BaseScan::HintChanged);
    pick(100, 400);
    EXPECT_EQ(hints.size(), 4);
    pick(300, 450); // ends where the segment around its start ends
    ASSERT_EQ(Data().Segments().GetCount(), 3);
    const Segment& inner = *Data().Segments().FindSegmentById(2);
    EXPECT_EQ(inner.Parent->Id, 1);
    EXPECT_EQ(Data().PositionToIndex(inner.Start), 300);
    EXPECT_EQ(Data().PositionToIndex(inner.End), 400);

    Click(200);
    EXPECT_EQ(Data().SelectedSegment, 1);
    Click(350);
    EXPECT_EQ(Data().SelectedSegment, 2);

    view.BeginSegmentPick();
    MoveTo(450);
    Click(450);
    Press(Qt::Key_Escape);
    EXPECT_FALSE(Data().PendingSegment);
    EXPECT_EQ(Data().Segments().GetCount(), 3);
}

TEST_F(BScanControl, DrawsADefectFromLeftToRight) {
    for (const bool flipped : {false, true}) {
        SCOPED_TRACE(flipped);
        Data().ClearDefects();
        if (flipped)
            view.ToggleFlip();
        QSignalSpy added(&view, &CCTLT_BaseScan::DefectAdded);
        view.BeginManualDefect();
        MoveTo(200);
        Click(200);
        Click(150); // not behind the start
        EXPECT_TRUE(view.Pick());
        MoveTo(260);
        Click(260);
        ASSERT_EQ(added.size(), 1);
        const CDefectRecord& defect = Data().Defects.begin()->second;
        EXPECT_LT(defect.Start, defect.End);
        EXPECT_EQ(Data().PositionToIndex(flipped ? defect.End : defect.Start), 200);
        EXPECT_GT(defect.Depth, 0);
    }
    Click(230);
    EXPECT_EQ(Data().SelectedDefect, Data().Defects.begin()->first);
}

TEST_F(BScanControl, AFlippedScanIsAMirrorImageWithItsCursors) {
    const QImage before = Data().DrawColumns(0, 600, 174);
    Data().Cursors[BScanData::LengthFirst] = 100;
    const std::optional<float> place = view.GetCursorValue(CBScanCtrl::Length, 0);
    view.BeginAScanRecovery();
    MoveTo(120);
    view.ToggleFlip();
    EXPECT_EQ(Data().Cursors[BScanData::LengthFirst], Data().GetAScanCount() - 1 - 100);
    EXPECT_NEAR(*view.GetCursorValue(CBScanCtrl::Length, 0), *place, 0.01);
    EXPECT_FALSE(view.GetCursorValue(CBScanCtrl::Length, 1));
    EXPECT_EQ(view.SelectedColumn(), -1);
    EXPECT_TRUE(ascan.Drawing.Trace.empty());
    EXPECT_EQ(Data().DrawColumns(0, 600, 174), before.mirrored(true, false));
}

TEST_F(BScanControl, ALongScanMovesOnWhileThePointerIsBesideIt) {
    view.SetData(RecordedScan(LongestSample()));
    const int last = Data().GetAScanCount() - 1;
    ASSERT_GT(last, 1000);
    view.ScrollTo(last - 700);
    view.BeginCursorPick(Pair::Length);
    const QRect picture = view.Geometry().Area;
    QTest::mouseMove(&view, {picture.right() + 5, picture.center().y()});
    EXPECT_TRUE(QTest::qWaitFor([&] { return view.FirstColumn() == last + 1 - 600; }, 20000));
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return Data().Cursors[BScanData::LengthFirst] == last; }, 1000));
    QTest::mouseMove(&view, picture.center());
    const int first = view.FirstColumn();
    QTest::qWait(250);
    EXPECT_EQ(view.FirstColumn(), first);
}

TEST_F(BScanControl, ASegmentMayBeLongerThanWhatIsInSight) {
    view.SetData(RecordedScan(LongestSample()));
    view.BeginSegmentPick();
    Click(100);
    const QRect picture = view.Geometry().Area;
    QTest::mouseMove(&view, {picture.right() + 5, picture.center().y()});
    ASSERT_TRUE(QTest::qWaitFor([&] { return view.FirstColumn() > 200; }, 20000));
    const int end = view.FirstColumn() + 550;
    Click(end);
    EXPECT_EQ(Data().PositionToIndex(Data().PendingSegment->End), end);

    // Its A-scan is chosen inside it: the scan moves no further than to its start.
    QTest::mouseMove(&view, {picture.left() - 5, picture.center().y()});
    EXPECT_TRUE(QTest::qWaitFor([&] { return view.SelectedColumn() == 100; }, 20000));
    EXPECT_GT(view.FirstColumn(), 0);
}

TEST_F(BScanControl, SelectingADefectBringsItIntoSight) {
    view.SetData(RecordedScan(LongestSample()));
    const CDefectRecord& defect = AddDefect(Data().Defects, {.Start = Data().IndexToPosition(2000),
                                                             .End = Data().IndexToPosition(2050)});
    view.SelectDefect(defect.Id);
    EXPECT_TRUE(view.Geometry().Shows(2000));
}

TEST_F(BScanControl, APixelIsOfTheColumnThatItShows) {
    view.resize(784, view.height()); // some columns have two pixels, most have one
    const LineScanGeometry geometry = view.Geometry();
    for (int column = 0; column < BScanData::ImageWidth; ++column)
        ASSERT_EQ(view.PlaceAt({geometry.MiddleOf(column), 50}).x(), column);
}

TEST_F(BScanControl, OnPaperEachColumnOfALongScanInInchesHasItsPixel) {
    CPulrec channel;
    auto scan = std::make_unique<BScanData>();
    ASSERT_TRUE(scan->BeginScan({.Imperial = true, .Length = 200}, channel));
    view.SetData(std::move(scan));
    const std::vector<QImage> strips = view.CreateImageBitmaps();
    EXPECT_GT(double(strips.size()) * strips.front().deviceIndependentSize().width(), 3000);
}

TEST_F(BScanControl, AWallInInchesIsReadToAThousandthInAnyGate) {
    CPulrec channel;
    channel.SetGateA(0, 2, 20);
    auto scan = std::make_unique<BScanData>();
    ASSERT_TRUE(scan->BeginScan({.Imperial = true, .Length = 10}, channel));
    view.SetData(std::move(scan));
    EXPECT_TRUE(view.FormatDepth(0.296).startsWith("0.296 "));
}

TEST_F(BScanControl, TheReportListsThePairsThatAreSet) {
    CPrinter empty;
    view.AddReportMeasurements(empty);
    EXPECT_TRUE(empty.IsEmpty());
    Data().Cursors[BScanData::DepthFirst] = 10;
    Data().Cursors[BScanData::DepthSecond] = 20;
    CPrinter report;
    view.AddReportMeasurements(report);
    EXPECT_FALSE(report.IsEmpty());
    EXPECT_GE(view.CreateImageBitmaps().front().width(), 600);
}
