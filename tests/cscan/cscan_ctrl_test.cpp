#include "made_scans.h"
#include "support/wait_until.h"
#include "ui/buttons.h"
#include "views/cscan/control/cscan_ctrl.h"
#include "views/cscan/control/end_view.h"

#include <QApplication>
#include <QTest>

#include <gtest/gtest.h>
#include <numbers>

namespace {

using MouseMode = CScanMouseMode;

class CScanControl : public testing::Test {
protected:
    CScanControl() {
        window.resize(800, 600);
        plan.setGeometry(220, 0, 570, 541);
        end.setGeometry(0, 0, 200, 350);
        window.show();
        window.activateWindow();
        QTest::mouseMove(&window, {1, 1}); // moves to the same place are none
        QObject::connect(&plan, &CCTLT_CScan::CellShown, [this](const CAScan* shown) {
            peak = shown ? std::ranges::max(shown->Display()) : -1;
        });
        QObject::connect(&plan, &CCTLT_CScan::AreaMeasured,
                         [this](const CScanArea& measured) { area = measured; });
        QObject::connect(&plan, &CCTLT_CScan::PickEnded,
                         [this](MouseMode, bool done) { completed = done; });
    }
    void Show(std::unique_ptr<CScanData> next) {
        plan.SetData(next.get());
        scan = std::move(next);
    }
    /// 800 x 500 cells of half a millimetre; only a square of them has echoes, 300 to 320 mm along
    /// and 200 to 220 mm across.
    void ShowMotorised() {
        auto made = EmptyScan(
            CMotorXYScanSettings{.ScanIdx = 0.5F, .RegionWidth = 250, .RegionLength = 400});
        const MadeTrace trace{{50, 300}};
        for (int column = 400; column < 440; ++column)
            for (int row = 600; row < 640; ++row)
                made->AddRecord({column, row}, trace);
        Show(std::move(made));
    }
    void Click(QPoint position) { QTest::mouseClick(&plan, Qt::LeftButton, {}, position); }
    void RightClick() { QTest::mouseClick(&plan, Qt::RightButton, {}, {100, 100}); }
    void Press(Qt::Key key) {
        QTest::keyClick(&plan, key);
        QCoreApplication::processEvents();
    }
    /// Around the pixels of this colour.
    static QRect BoxOf(const QImage& image, const QRect& within, QRgb color) {
        QRect box;
        for (int y = within.top(); y <= within.bottom(); ++y)
            for (int x = within.left(); x <= within.right(); ++x)
                if (image.pixel(x, y) == color)
                    box |= QRect(x, y, 1, 1);
        return box;
    }
    /// Where a cell's colour is to be seen.
    QRect SeenAs(CScanCell cell, const QRect& within) {
        return BoxOf(plan.CreateSnapshotBitmap(), within,
                     plan.ColorTable()[scan->Volume().Strongest(cell)]);
    }
    std::pair<float, float> Cursors(CScanMeasure measure) {
        return std::minmax(scan->View.Cursor(measure, 0).Value,
                           scan->View.Cursor(measure, 1).Value);
    }

    KeyRouter keys{qApp};
    std::unique_ptr<CScanData> scan;
    QWidget window;
    CCTLT_CScan plan{&window};
    CCTL_EndView end{plan, &window};
    std::optional<float> peak;
    std::optional<CScanArea> area;
    std::optional<bool> completed;
};

TEST_F(CScanControl, WhatIsClickedOnIsMeasuredFlippedAndScrolled) {
    for (const bool flipped : {false, true}) {
        SCOPED_TRACE(flipped);
        ShowMotorised();
        scan->View.Flipped = flipped;
        plan.ScrollTo({200, 170});
        const CScanGeometry g = plan.Geometry();
        const QRect flaw = SeenAs({600, 400}, g.Plan), side = SeenAs({600, 400}, g.Section);
        ASSERT_EQ(flaw.size(), QSize(40, 40));
        EXPECT_EQ(side.left(), flaw.left());
        const QRect fromEnd = BoxOf(end.CreateSnapshotBitmap(g), end.ImageRect(),
                                    plan.ColorTable()[scan->Volume().Strongest({600, 400})]);
        EXPECT_EQ(fromEnd.top(), flaw.top());
        EXPECT_NEAR(end.ImageRect().right() - fromEnd.left(), 148 * 3 / 11., 1.5);
        const QPoint first = flaw.topLeft(), last = flaw.bottomRight() + QPoint(1, 1);

        plan.EnterMouseMode(MouseMode::Polygon);
        for (const QPoint corner : {first - QPoint(9, 9), QPoint(last.x() + 9, first.y() - 9),
                                    last + QPoint(9, 9), last + QPoint(9, 9)})
            Click(corner);
        ASSERT_TRUE(area);
        EXPECT_NEAR(area->area, 2, 0.06);
        EXPECT_EQ(std::pair(area->horizontalFrom, area->verticalTo), std::pair(295.5, 224.5));
        const QRect outline = BoxOf(area->scanSnapshot.scaledToWidth(plan.width()), g.Plan,
                                    QColor(Qt::magenta).rgb());
        EXPECT_TRUE(outline.contains(flaw) && flaw.adjusted(-12, -12, 12, 12).contains(outline));

        for (const auto mode : {MouseMode::Length, MouseMode::Width}) {
            plan.EnterMouseMode(mode);
            Click(first);
            Click(last);
        }
        EXPECT_EQ(Cursors(CScanMeasure::Length), std::pair(300.F, 320.F));
        EXPECT_EQ(Cursors(CScanMeasure::Width), std::pair(200.F, 220.F));
        EXPECT_TRUE(BoxOf(plan.CreateSnapshotBitmap(), g.Section, qRgb(255, 0, 0))
                        .contains(last.x(), side.y()));

        plan.EnterMouseMode(MouseMode::Depth);
        Click(side.center());
        EXPECT_NEAR(scan->View.Cursor(CScanMeasure::Depth, 0).Value, 5, 0.11);
        RightClick();
        EXPECT_FALSE(scan->View.Cursor(CScanMeasure::Depth, 0).On);
        EXPECT_EQ(completed, false);

        std::optional<CScanSegmentPick> segment;
        const QObject listener;
        QObject::connect(&plan, &CCTLT_CScan::SegmentPicked, &listener,
                         [&](const CScanSegmentPick& picked) { segment = picked; });
        plan.EnterMouseMode(MouseMode::Segment);
        Click(last);
        Click(first);
        ASSERT_TRUE(segment);
        EXPECT_EQ(
            std::tie(segment->LengthFrom, segment->LengthTo, segment->WidthFrom, segment->WidthTo),
            std::tuple(300, 320, 200, 220));

        plan.EnterMouseMode(MouseMode::Mark);
        Click(first);
        EXPECT_NEAR(peak.value(), 300, 1);
        plan.EnterMouseMode(MouseMode::Mark); // begins at the mark
        Press(Qt::Key_Left);
        EXPECT_EQ(peak, -1);
        Press(Qt::Key_Right);
        Press(Qt::Key_Return);
        EXPECT_EQ(scan->Grid().CellAt(*scan->View.Mark), (CScanCell{flipped ? 639 : 600, 400}));
    }
}

TEST_F(CScanControl, ACursorIsSeenOnAWallOfItsOwnColour) {
    ShowMotorised();
    plan.ScrollTo({200, 170});
    const QRect flaw = SeenAs({600, 400}, plan.Geometry().Plan);
    plan.EnterMouseMode(MouseMode::Length);
    Click(flaw.center() - QPoint(9, 0));
    Click(flaw.center() + QPoint(9, 0));
    const QImage image = plan.CreateSnapshotBitmap();
    for (const Qt::GlobalColor color : {Qt::green, Qt::red}) {
        const QRect line = BoxOf(image, flaw, QColor(color).rgb());
        ASSERT_EQ(line.width(), 2);
        for (const int beside : {line.left() - 1, line.right() + 1})
            EXPECT_EQ(image.pixelColor(beside, flaw.top()), QColor(Qt::white));
    }
    plan.EnterMouseMode(MouseMode::Length);
    Click(flaw.center());
    Click(flaw.center() + QPoint(2, 0));
    for (const Qt::GlobalColor color : {Qt::green, Qt::red})
        EXPECT_EQ(BoxOf(plan.CreateSnapshotBitmap(), flaw, QColor(color).rgb()).width(), 2);
}

TEST_F(CScanControl, PaperShowsWhatIsInSightOfALargeWindowWithLegibleNumbers) {
    plan.resize(2200, 1400);
    ShowMotorised();
    scan->View.Flipped = true;
    plan.SetProjectionMode(CScanProportion::Width);
    plan.ScrollTo({0, 300});
    const CScanGeometry screen = plan.Geometry(), paper = screen.ForPaper(*scan);
    ASSERT_EQ(screen.Scroll.y(), 300);
    const QImage sheet = plan.CreateSnapshotBitmap(paper);
    EXPECT_LE(sheet.deviceIndependentSize().width(), 640);

    const auto inDetail = [&](const QRect& r) {
        return QRect(r.topLeft() * paper.Detail, r.size() * paper.Detail);
    };
    const auto partOf = [](const QRect& part, const QRect& whole) {
        const QPointF middle = QRectF(part).center() - whole.topLeft();
        return QPointF(middle.x() / whole.width(), middle.y() / whole.height());
    };
    const QRgb flaw = plan.ColorTable()[scan->Volume().Strongest({600, 400})];
    const QPointF seen = partOf(SeenAs({600, 400}, screen.Plan), screen.Plan);
    const QRect top = inDetail(paper.Plan);
    EXPECT_LT((partOf(BoxOf(sheet, top, flaw), top) - seen).manhattanLength(), 0.005);
    const QImage fromEnd = end.CreateSnapshotBitmap(paper);
    EXPECT_EQ(BoxOf(fromEnd, fromEnd.rect(), flaw).top(), BoxOf(sheet, top, flaw).top());
}

TEST_F(CScanControl, PaperShowsAWholePlanAlikeFromAnyWindow) {
    Show(Record(CScanSampleOf(CScanSampleId::Flat)));
    const auto paper = [this] {
        return plan.CreateSnapshotBitmap(plan.Geometry().ForPaper(*scan));
    };
    const QImage sheet = paper();
    plan.resize(1600, 900);
    EXPECT_EQ(paper(), sheet);
}

TEST_F(CScanControl, ThePointerShowsAScansUntilAMarkHoldsOne) {
    Show(EmptyScan(CXYScanSettings{}));
    scan->AddRecord({0, 0}, MadeTrace{{50, 300}});
    QTest::mouseMove(&plan, {14, 21});
    EXPECT_NEAR(peak.value(), 300, 1);
    QTest::mouseMove(&plan, {100, 100});
    EXPECT_EQ(peak, -1);

    plan.EnterMouseMode(MouseMode::Mark);
    Click({5, 12}); // slipped over the corner
    QTest::mouseMove(&plan, {120, 100});
    EXPECT_NEAR(peak.value(), 300, 1);

    const QImage before = window.grab().toImage();
    plan.Suspend();
    scan->SetGain(36);
    Rebuild(*scan);
    EXPECT_EQ(window.grab().toImage(), before);
    plan.Resume();
    EXPECT_NE(window.grab().toImage(), before);
    EXPECT_NEAR(peak.value(), 599, 2);

    RightClick();
    EXPECT_FALSE(scan->View.Mark);
}

TEST_F(CScanControl, AnInclusionsAreaIsItsOwn) {
    CScanSample sample{.Setup = CXYScanSettings{.BaseWidth = 36, .RegionWidth = 30}};
    Show(Record(sample));
    scan->SetDepthWindow({4, 6});
    Rebuild(*scan);
    plan.EnterMouseMode(MouseMode::Polygon);
    const QRect all = plan.Geometry().Plan;
    const QPoint crossing(all.center().x(), all.top()); // is refused
    for (const QPoint corner : {all.topLeft() + QPoint(0, 9), all.topRight() + QPoint(0, 9),
                                all.bottomRight(), crossing, all.bottomLeft(), all.bottomLeft()})
        Click(corner);
    ASSERT_TRUE(area);
    EXPECT_NEAR(area->area * 100 / sample.Plate.Inclusions[0].Area(), 1, 0.05);
    EXPECT_EQ(area->polygonImage.size(), area->box.size());
}

TEST_F(CScanControl, APolygonEndsWithItsTenthCornerAndMayBeTooSmall) {
    Show(EmptyScan(CXYScanSettings{}));
    bool tooSmall = false;
    QObject::connect(&plan, &CCTLT_CScan::AreaTooSmall, [&] { tooSmall = true; });
    plan.EnterMouseMode(MouseMode::Polygon);
    for (int i = 0; i < 10; ++i) {
        EXPECT_EQ(plan.MouseMode(), MouseMode::Polygon);
        const double angle = i * std::numbers::pi / 5;
        Click(QPoint(200, 150) + (90 * QPointF(std::cos(angle), std::sin(angle))).toPoint());
    }
    EXPECT_EQ(plan.MouseMode(), MouseMode::Off);
    EXPECT_TRUE(tooSmall);
}

TEST_F(CScanControl, ProfilesShowTheWallWhereTheLinesAre) {
    constexpr QRgb Wall = qRgb(0, 0, 177);
    for (const CScanSample& sample : {CoarsePatch(), CScanSampleOf(CScanSampleId::Pipe)}) {
        Show(Record(sample));
        scan->View.ThicknessMask = scan->View.Flipped = true;
        const CSpecimen plate(sample.Plate, 0);
        const CScanGeometry g = plan.Geometry();
        const CScanPlace beside{sample.Plate.PocketPosition, sample.Plate.PocketAcross + 6};
        plan.EnterMouseMode(MouseMode::SectionLine);
        Click(g.PositionOf(beside).toPoint());
        const CScanSectionState& section = scan->View.Section;
        EXPECT_NEAR(section.Length, beside.Length, 0.3);

        // Down the side view until the wall ends, and the depth cursor there.
        const CScanPlace cell =
            scan->Grid().MiddleOf(scan->Grid().CellAt({section.Length, section.Width}));
        const QImage image = plan.CreateSnapshotBitmap();
        const int x = int(g.Curved ? g.Curved->PositionOf(cell.Length, 8).x() : g.XOf(cell.Length));
        const QRect wall = BoxOf(image, {x, g.Section.top(), 1, g.Section.height()}, Wall);
        plan.EnterMouseMode(MouseMode::Depth);
        Click(wall.bottomLeft() + QPoint(0, 1));
        EXPECT_NEAR(scan->View.Cursor(CScanMeasure::Depth, 0).Value,
                    plate.Thickness(cell.Length, cell.Width), 0.25);

        plan.EnterMouseMode(MouseMode::DepthSlice); // takes the place of the unfinished pick
        EXPECT_FALSE(scan->View.Cursor(CScanMeasure::Depth, 0).On);
        const int slice = scan->Grid().SliceAt(section.Depth);
        Press(Qt::Key_Down);
        EXPECT_EQ(scan->Grid().SliceAt(section.Depth), slice + 1);
        Press(Qt::Key_Escape);
        EXPECT_EQ(section.Mode, CScanSectionState::Kind::Off);
    }
}

TEST_F(CScanControl, APipesRealShapeIsTrueToScaleHoweverWideTheScanner) {
    for (const float base : {100.0F, 300.0F}) { // the wider one spans a quarter of the pipe
        const auto pipe = EmptyScan(CXYScanSettings{
            .BaseWidth = base, .CurvatureDiameter = 140, .IsCurvatureDiameterOn = true});
        const auto shape = CurvedSection::Of(*pipe, {12, 400, 530, 120}).value();
        const auto way = [&](double length, double depth) {
            return QLineF(shape.PositionOf(20, 0), shape.PositionOf(length, depth)).length();
        };
        EXPECT_NEAR(way(21, 0) / way(20, 1), 1, 0.001) << "a millimetre along, and one deep";
    }
}

TEST_F(CScanControl, ASliceShowsTheEchoPointedAtWhereSlicesShareAPixel) {
    for (const bool curved : {false, true}) {
        SCOPED_TRACE(curved);
        // An echo in each of some neighbouring slices, of which there are 220.
        auto made = EmptyScan(
            CXYScanSettings{.ScanIdx = 2, .CurvatureDiameter = 200, .IsCurvatureDiameterOn = true},
            19.95F);
        made->View.CurvedSection = curved;
        constexpr int Echoes = 8;
        const auto cellOf = [](int i) { return CScanCell{5 + 5 * i, 0}; };
        for (int i = 0; i < Echoes; ++i)
            ASSERT_EQ(made->AddRecord({0, cellOf(i).Row}, MadeTrace{{200 + i, 200 + 30 * i}}),
                      CScanData::Added::Yes);
        Show(std::move(made));
        for (int i = 0; i < Echoes; ++i) {
            scan->View.Section = {}; // its line would hide some of them
            const QRect echo = SeenAs(cellOf(i), plan.Geometry().Section);
            ASSERT_FALSE(echo.isEmpty());
            // On a shell it slants through that box.
            const QRect middle(echo.center().x(), echo.top(), 1, echo.height());
            plan.EnterMouseMode(MouseMode::DepthSlice);
            Click(SeenAs(cellOf(i), middle).center());
            EXPECT_FALSE(SeenAs(cellOf(i), plan.Geometry().Plan).isEmpty()) << i;
        }
        plan.EnterMouseMode(MouseMode::SectionLine); // on a flat section
        EXPECT_FALSE(plan.Geometry().Curved);
        plan.EnterMouseMode(MouseMode::Off);
        EXPECT_EQ(plan.Geometry().Curved.has_value(), curved);
    }
}

TEST_F(CScanControl, AMotorisedScanScrollsByButtonsAndAtItsEdges) {
    Show(EmptyScan(CMotorXYScanSettings{}));
    auto* right = plan.findChildren<CScrollButton*>().at(1);
    EXPECT_FALSE(right->isVisible());
    ShowMotorised();
    QTest::mouseClick(right, Qt::LeftButton);
    emit right->Scroll(ScrollCode::PageForward); // when it has been held for a while
    EXPECT_EQ(plan.Geometry().Scroll, QPoint(130, 0));
    for (int i = 0; i < 20; ++i)
        QTest::mouseClick(right, Qt::LeftButton);
    EXPECT_EQ(plan.Geometry().Scroll, QPoint(800 - 526, 0));
    EXPECT_FALSE(right->isEnabled());
    scan->View.Flipped = true;
    plan.Refresh();
    EXPECT_TRUE(right->isEnabled());

    plan.EnterMouseMode(MouseMode::Width);
    QTest::mouseMove(&plan, {200, plan.Geometry().Plan.bottom()});
    EXPECT_TRUE(WaitUntil([&] { return plan.Geometry().Scroll.y() >= 20; }));

    plan.SetProjectionMode(CScanProportion::Length);
    EXPECT_EQ(plan.MouseMode(), MouseMode::Off);
    Show(EmptyScan(CMotorXYScanSettings{.RegionWidth = 20}));
    plan.SetProjectionMode(CScanProportion::Length);
    EXPECT_NEAR(plan.Geometry().Length.ToPixels(10), plan.Geometry().Width.ToPixels(10), 0.2);
}

TEST_F(CScanControl, AVirtualAScanIsDrawnFromTheBottom) {
    Show(EmptyScan(CFloorMapSettings{.Range = 100}, 100));
    plan.EnterMouseMode(MouseMode::Polygon);
    EXPECT_EQ(plan.MouseMode(), MouseMode::Off);
    scan->View.Flipped = true;
    plan.EnterMouseMode(MouseMode::VirtualAScan);
    const QRect map = plan.Geometry().Plan;
    Click({map.left() + 106, 100});
    EXPECT_EQ(scan->View.Line.Start, 80);
    Click({map.left() + 206, map.bottom() + 1 - 100});
    EXPECT_NEAR(scan->View.Line.Angle, -45, 0.01);
    EXPECT_NEAR(scan->View.Line.Length, std::hypot(80, 424 / 4.7), 0.1);
    EXPECT_EQ(completed, true);
}

} // namespace
