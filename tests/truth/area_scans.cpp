#include "foundation/language.h"
#include "report/printer.h"
#include "setup/cscan/probe_monitor_page.h"
#include "support/hand_desk.h"
#include "support/motor_desk.h"
#include "support/operated_screen.h"
#include "truth/sightings.h"
#include "views/cscan/screen/cscan_menu.h"
#include "views/cscan/screen/recorded_cscan.h"

#include <cmath>

namespace {

/// Of the patch's flaws only the first inclusion lies so high.
constexpr float PatchGateEnd = 6.5F;

/// The plan and the side view of a control, on the screen or on paper.
struct AreaPictures {
    AreaPictures(const QImage& image, const CScanGeometry& geometry, const CScanData& scan,
                 bool flipped)
        : Plan{image,
               geometry.Plan,
               {0, 0, scan.Grid().LengthExtent, scan.Grid().WidthExtent},
               flipped},
          Side{image, geometry.Section, {0, 2, Plan.Shows.width(), PatchGateEnd - 2}, flipped} {
        if (scan.IsFloorMap()) // it counts from the bottom
            Plan.Shows = QRectF(Plan.Shows.bottomLeft(), Plan.Shows.topRight());
    }
    Sighting FlawIn(const char* source, const QRectF& window) const {
        const QPointF middle = Plan.SpotIn(window);
        if (Side.Area.isEmpty())
            return {source, middle.x(), middle.y()};
        return {source, middle.x(), middle.y(), Side.SpotIn({middle.x() - 2, 3, 4, 3.3}).y()};
    }

    RuledPicture Plan, Side;
};

/// Its headings are where the cells begin.
Sighting FlawInCScanTable(const CScanData& scan, const QString& path) {
    JobContext job;
    EXPECT_EQ(ExportText(scan, path, job), ResultCode::Ok);
    QFile file(path);
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    const QStringList parts = QString::fromUtf8(file.readAll()).split("\n\n");
    const QStringList lengths = parts.value(1).split(u',');
    const double unit = scan.UnitFactor();
    const double halfCell = LengthAfter(parts[0], LangText(Text::RowSize) + ": ") / 2;
    double along = 0, across = 0, depth = 0, count = 0;
    for (const QString& line : parts.value(2).split(u'\n')) {
        const QStringList cells = line.split(u',');
        for (int i = 1; i < cells.size(); ++i)
            if (cells[i].toDouble() > 0) {
                along += lengths.value(i).toDouble() * unit + halfCell;
                across += cells[0].toDouble() * unit + halfCell;
                depth += cells[i].toDouble() * unit;
                ++count;
            }
    }
    return {"exported table", along / count, across / count, depth / count};
}

struct ReopenedCScan : Operated<CDLGT_CScanPP> {
    ReopenedCScan(const QString& path, CScanKind kind) {
        SetUp({.Path = path, .Kind = kind});
        EXPECT_EQ(Open(path), ResultCode::Ok);
        show();
    }
    CCTLT_CScan& View() const { return *findChild<CCTLT_CScan*>(); }
    void Click(QPoint pixel) { QTest::mouseClick(&View(), Qt::LeftButton, {}, pixel); }
    /// What the first cursor says there.
    double Measure(int command, QPoint pixel, const QString& label) {
        Choose(command);
        Click(pixel);
        Click(pixel + QPoint(9, 9));
        QString readouts;
        for (const QLabel* text : findChildren<QLabel*>())
            readouts += u'|' + text->text();
        return LengthAfter(readouts, label);
    }
    Printed Report() const {
        CPrinter report;
        BuildReport(report, CScanReportExtent::GraphicsOnly);
        return Printed(report);
    }
};

/// The flaw lies somewhere in the window, and not in its first corner.
Sightings SeenInCScan(LiveCScanDesk& desk, const QRectF& window) {
    Sightings seen;
    for (const bool flipped : {false, true}) {
        std::vector<Sighting>& all = seen.Of(flipped);
        if (flipped)
            desk.Click(CDLGT_CScan::IdFlip);
        CCTLT_CScan& shown = *desk.Screen->findChild<CCTLT_CScan*>();
        shown.TrackProbePosition({}); // its marks may cover the flaw
        all.push_back(
            AreaPictures(shown.CreateSnapshotBitmap(), shown.Geometry(), desk.Scan(), flipped)
                .FlawIn("live picture", window));

        ReopenedCScan screen(desk.Save(), desk.Kind);
        const CScanData& scan = *screen.Plan().Data();
        const CScanGeometry geometry = screen.Plan().Geometry();
        const AreaPictures pictures(screen.View().grab().toImage(), geometry, scan, flipped);
        const Sighting flaw = all.emplace_back(pictures.FlawIn("reopened picture", window));
        all.push_back(
            AreaPictures(screen.Report().Pictures.back(), geometry.ForPaper(scan), scan, flipped)
                .FlawIn("report's picture", window));

        const QPoint pixel = pictures.Plan.PixelOf({*flaw.Along, *flaw.Across});
        Sighting read{"readouts", screen.Measure(CScanCommand::MeasureLength, pixel, "Lg = "),
                      screen.Measure(CScanCommand::MeasureWidth, pixel, "Xg = ")};
        if (flaw.Depth) {
            read.Depth = screen.Measure(CScanCommand::MeasureHeight,
                                        pictures.Side.PixelOf({*flaw.Along, *flaw.Depth}), "Dg = ");
            screen.Choose(CScanCommand::MarkOn);
            screen.Click(pixel);
        }
        const QString report = screen.Report().Text;
        Sighting printed{"report's numbers", LengthAfter(report, "Lg = "),
                         LengthAfter(report, "Xg = ")};
        if (flaw.Depth) {
            printed.Depth = LengthAfter(report, "Dg = ");
            const double time = report.section("TOF(A) = ", 1).section(u' ', 0, 0).toDouble();
            all.push_back({"report's A-scan", {}, {}, time * PlatePatch().Velocity / 2000});
            all.push_back(FlawInCScanTable(scan, scan.FilePath + ".csv"));
        }
        all.insert(all.end(), {read, printed});
    }
    return seen;
}

} // namespace

Sightings SeenInXyScan(const LiveCase& live) {
    const bool inches = live.Imperial;
    HandDesk desk({.Setup = CXYScanSettings{.ScanIdx = inches ? 0.08F : 2,
                                            .BaseWidth = inches ? 4.0F : 100,
                                            .RegionWidth = inches ? 2.4 : 60,
                                            .ZeroLineOffset = -Edge},
                   .Imperial = inches,
                   .GateEnd = PatchGateEnd},
                  live.Generation);
    desk.Order(inches ? "base 101.6" : "base 100");
    desk.Begin();
    const double cell = desk.Scan().Grid().RowSize;
    desk.Raster(
        QString("%1 %2 %3 %3 %4").arg(2 * cell).arg(Edge + cell).arg(14.9 * cell).arg(cell));
    return SeenInCScan(desk, {5, 3, 28, 28});
}

/// The operator puts the zero line where the probe is, on the page before the scan.
static void SetZeroLine(HandDesk& desk, double fromBar, bool inches) {
    using Page = CDLG_ProbeLocationMonitor;
    desk.Order(QString("probe 20 %1").arg(fromBar));
    Page page;
    page.SetUp({.Kind = CScanKind::XY});
    page.show();
    const QString place = inches ? QString::number(fromBar / 25.4, 'f', 2) + " in"
                                 : QString::number(fromBar, 'f', 0) + " mm";
    EXPECT_TRUE(
        WaitUntil([&] { return page.Control<QLabel>(Page::Readout).text() == place; }, 10'000))
        << page.Control<QLabel>(Page::Readout).text().toStdString();
    page.Control<QAbstractButton>(Page::SetZeroLine).click();
}

Sightings SeenOnPipe(const LiveCase& live) {
    const bool inches = live.Imperial;
    HandDesk desk({.Setup = CXYScanSettings{.ScanIdx = inches ? 0.08F : 2,
                                            .BaseWidth = inches ? 4.0F : 100,
                                            .RegionWidth = inches ? 2.4 : 60,
                                            .CurvatureDiameter = inches ? 8.0 : 200,
                                            .IsCurvatureDiameterOn = true},
                   .Imperial = inches,
                   .Plate = PipeSpecimen().Wall,
                   .GateEnd = PatchGateEnd},
                  live.Generation);
    desk.Order(inches ? "specimen pipe 203.2" : "specimen pipe");
    desk.Order(inches ? "base 101.6" : "base 100");
    SetZeroLine(desk, Edge, inches);
    desk.Begin();
    const double cell = desk.Scan().Grid().RowSize;
    desk.Raster(QString("%1 %2 %3 %3 %1").arg(cell).arg(Edge + cell).arg(14.9 * cell));
    return SeenInCScan(desk, {3, 3, 13, 13});
}

Sightings SeenInMotorScan(const LiveCase& live) {
    CScanSample sample = MotorPatch(ScanPattern::Width, 0, live.Imperial);
    auto& setup = std::get<CMotorXYScanSettings>(sample.Setup);
    const double cell = live.Imperial ? 0.1 : 2.5;
    setup.ScanIdx = float(setup.ScanPitch = cell);
    setup.RegionWidth = 11 * cell;
    setup.RegionLength = float(14 * cell);
    setup.OffsetX = 3; // the width runs along X
    setup.OffsetY = 2;
    sample.GateEnd = PatchGateEnd;
    MotorDesk desk(sample, live.Generation);
    desk.StartAndRecord();
    EXPECT_TRUE(desk.Ends());
    return SeenInCScan(desk, {1, 1, 32, 26});
}

Sightings SeenInFloorMap(const LiveCase& live) {
    CScanSample sample = FloorSample(false, false);
    if (auto& setup = std::get<CFloorMapSettings>(sample.Setup); live.Imperial) {
        setup.base = setup.Range = 4;
        sample.Range = 101.6F;
        sample.Imperial = true;
    }
    HandDesk desk(sample, live.Generation);
    for (const char* order :
         {"specimen floor", "lay 0 100", "angle 0", live.Imperial ? "base 101.6" : "base 100"})
        desk.Order(order);
    desk.Begin();
    desk.Raster("25 105 35 1 1 1");
    return SeenInCScan(desk, {27, 20, 31, 40});
}
