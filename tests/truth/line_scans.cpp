#include "report/printer.h"
#include "support/operated_screen.h"
#include "support/tofd_desk.h"
#include "truth/sightings.h"
#include "views/bscan/recorded_bscan.h"
#include "views/tofd/screen/recorded_tofd.h"
#include "views/tofd/screen/tofd_menu.h"

#include <cmath>

namespace {

/// Records this stretch, and saves the scan.
template <class Desk>
QString RecordStretch(Desk& desk, double from, int to) {
    desk.Open();
    desk.BeginScan();
    for (const QString& order : RecordOrders(from, to, 0.2))
        desk.Order(order);
    EXPECT_TRUE(desk.HasSeenProbeAt(to));
    desk.Press(InstrumentKey::F8);
    DialogScript script;
    return desk.Save(script);
}

template <class Screen>
struct ReopenedLineScan : Operated<Screen> {
    /// A flipped one has been saved so, too.
    ReopenedLineScan(const QString& path, bool flipped) {
        this->show();
        EXPECT_EQ(this->Open(path), ResultCode::Ok);
        if (!flipped)
            return;
        this->Choose(CmdFlip);
        this->Save(path);
        EXPECT_EQ(this->Open(path), ResultCode::Ok);
    }
    void Click(QPoint pixel) { QTest::mouseClick(this->m_view, Qt::LeftButton, {}, pixel); }
    QImage Picture() const { return this->m_view->grab().toImage(); }
    QString Readouts() const {
        QString text;
        for (const ReadoutPanel* panel : this->template findChildren<ReadoutPanel*>())
            for (const QStringList& row : panel->Rows())
                text += u'|' + row.join(u'|');
        return text;
    }
    Printed Report() const {
        CPrinter report;
        WriteLineScanReport(*this->m_view, {}, this->ReportParts(), report);
        return Printed(report);
    }
};

/// The middles of the first and the last column are the ends of the scan.
QRectF EdgesOf(const LineScanData& scan, double unit, double top, double bottom) {
    const double length = scan.ScanLength * unit, step = length / (scan.GetAScanCount() - 1);
    return {-step / 2, top, length + step, bottom - top};
}

QRectF AreaOnPaper(const QImage& picture, const QMarginsF& axes) {
    return QRectF({}, picture.deviceIndependentSize()).marginsRemoved(axes);
}

// --- B-scan: a bar reaches from the start of the gate down to the echo

constexpr double BarsBegin = 2, BarsEnd = 13;

Sighting FlawAmongBars(const char* source, const RuledPicture& picture) {
    const double along = picture.SpotIn({35, 8, 33, 0.3}).x();
    const double middleOfBar =
        picture
            .MiddleOf({along - 1, BarsBegin, 2, BarsEnd - BarsBegin - 0.5},
                      [](QRgb color) { return qRed(color) == 0 && qBlue(color) == 128; })
            .y();
    return {source, along, {}, 2 * middleOfBar - BarsBegin};
}

Sighting FlawInBScanTable(const QString& text, double unit) {
    const QStringList lines = text.split(u'\n');
    const QStringList positions = lines.value(7).split(u','), depths = lines.value(8).split(u',');
    double along = 0, least = INFINITY, count = 0;
    for (int i = 1; i < depths.size(); ++i) {
        const double depth = depths[i].toDouble() * unit;
        if (depth > 0 && depth < 8) {
            along += positions.value(i).toDouble() * unit;
            least = std::min(least, depth);
            ++count;
        }
    }
    return {"exported table", along / count, {}, least};
}

// --- TOFD: microseconds between the probes run down the picture

constexpr double TraceBegins = 11, TraceEnds = 31;

QPointF TipIn(const RuledPicture& picture) {
    return picture.SpotIn({90, 13.87, 100, 0.55}); // between the lateral wave and the lower tip
}

Sighting FlawAmongWaves(const char* source, const RuledPicture& picture) {
    const CWeldSpecimen::Shape weld;
    const double along = TipIn(picture).x();
    const double path = picture.SpotIn({along - 10, 13.87, 20, 0.55}).y() * weld.Velocity / 2000;
    return {source, along, {}, std::sqrt(path * path - std::pow(weld.Separation / 2, 2))};
}

} // namespace

Sightings SeenInBScan(const LiveCase& live) {
    BScanDesk desk(live);
    const QString path = RecordStretch(desk, 30, 72);
    const QRectF edges = EdgesOf(desk.Screen->Scan(), desk.Unit(), BarsBegin, BarsEnd);
    auto& shown = desk.Screen->Control<CBScanCtrl>(CBScanDialog::IdPicture);
    Sightings seen;
    seen.Unflipped = {FlawAmongBars("live picture",
                                    {shown.grab().toImage(), shown.Geometry().Area, edges, false})};

    for (const bool flipped : {false, true}) {
        std::vector<Sighting>& all = seen.Of(flipped);
        ReopenedLineScan<CBScanPPDlg> screen(path, flipped);
        const RuledPicture picture{screen.Picture(), screen.Scan().Geometry().Area, edges, flipped};
        const Sighting flaw = all.emplace_back(FlawAmongBars("reopened picture", picture));
        const QImage paper = screen.Report().Pictures.at(0);
        all.push_back(FlawAmongBars("report's picture",
                                    {paper, AreaOnPaper(paper, {16, 17, 10, 30}), edges, flipped}));
        all.push_back(FlawInBScanTable(screen.Scan().Data()->ExportText({}), desk.Unit()));

        const QPoint pixel = picture.PixelOf({*flaw.Along, *flaw.Depth});
        for (const int command : {CmdLengthOn, CmdThicknessOn}) {
            screen.Choose(command);
            screen.Click(pixel);
            screen.Click(pixel + QPoint(20, 20));
        }
        screen.Choose(CmdRecoveryOn);
        screen.Click(pixel);
        const QString readouts = screen.Readouts(), report = screen.Report().Text;
        all.push_back(
            {"readouts", LengthAfter(readouts, "X1 = "), {}, LengthAfter(readouts, "Y1 = ")});
        all.push_back(
            {"report's numbers", LengthAfter(report, "Lg = "), {}, LengthAfter(report, "Dg = ")});
        all.push_back(
            {"A-scan", LengthAfter(readouts, "|L = "), {}, LengthAfter(readouts, "|D = ")});
        all.push_back({"report's A-scan", LengthAfter(report, "|L = ")});
    }
    return seen;
}

Sightings SeenInTofd(const LiveCase& live) {
    TofdDesk desk(live);
    desk.Choices().WriteFloat("Base", float(80 / desk.Unit()));
    desk.Choices().WriteFloat("Averaging", 50); // noise would move the ends of the flaw
    const QString path = RecordStretch(desk, 85, 195);
    const double halfRow = (TraceEnds - TraceBegins) / (TofdData::ViewHeight - 1) / 2;
    const QRectF edges =
        EdgesOf(desk.Shown(), desk.Unit(), TraceBegins - halfRow, TraceEnds + halfRow);
    auto& shown = desk.Screen->Control<CTOFDPPCtrl>(CTOFDDlg::IdPicture);
    Sightings seen;
    seen.Unflipped = {
        FlawAmongWaves("live picture", {shown.grab().toImage(), shown.Sight().Area, edges, false})};

    for (const bool flipped : {false, true}) {
        std::vector<Sighting>& all = seen.Of(flipped);
        ReopenedLineScan<CTOFDPPDlg> screen(path, flipped);
        const TofdSight sight = screen.Scan().Sight();
        const RuledPicture picture{screen.Picture(), sight.Area, edges, flipped};
        all.push_back(FlawAmongWaves("reopened picture", picture));
        const QImage paper = screen.Report().Pictures.at(0);
        all.push_back(FlawAmongWaves(
            "report's picture", {paper, AreaOnPaper(paper, TofdSight::Around), edges, flipped}));

        // The picture makes room for the A-scan; there is enough in a wider window.
        screen.resize(screen.size() + QSize(400, 0));
        screen.Choose(CmdMeasureHeight);
        const RuledPicture wider{screen.Picture(), screen.Scan().Sight().Area, edges, flipped};
        const QPoint pixel = wider.PixelOf(TipIn(picture));
        screen.Click(pixel);
        screen.Click(pixel);
        const QString readouts = screen.Readouts();
        screen.Click(pixel + QPoint(0, 17));
        const QString report = screen.Report().Text;
        all.push_back(
            {"readouts", LengthAfter(readouts, "|L = "), {}, LengthAfter(readouts, "|H = ")});
        all.push_back(
            {"report's numbers", LengthAfter(report, "|L = "), {}, LengthAfter(report, "|H=")});
    }
    return seen;
}
