#include "report/printer.h"
#include "strips/operated_strips.h"
#include "support/plate_views.h"
#include "support/strips_desk.h"
#include "truth/sightings.h"
#include "views/strips/fft/recorded_fdb.h"
#include "views/strips/multi/live_multi_ascan.h"
#include "views/strips/multi/recorded_multi_ascan.h"
#include "views/strips/output/strip_report.h"

namespace {

/// One strip of a chart: what lies at the edges of its pictures, and how it shows a flaw.
struct StripScale {
    StripScale(const StripInspection& inspection, int index, double unit)
        : IsPe(inspection.Strips[size_t(index)].Type() == StripType::Pe) {
        const CPulrec& settings = inspection.Strips[size_t(index)].Settings();
        const auto value = [&](Param param) { return double(settings.GetParamFloat(param)); };
        const StripGeometry chart = inspection.Geometry(1);
        Edges.setLeft(chart.Origin * unit);
        Edges.setWidth(double(chart.Step) * chart.Slots * unit);
        // A PE strip has gate A from the bottom up, a map the whole A-scan from the top down.
        Edges.setTop(unit * (IsPe ? value(Param::aStart) + value(Param::aWidth)
                                  : value(Param::DisplayDelay) * value(Param::USVelocity) / 2000));
        Edges.setHeight(unit * (IsPe ? -value(Param::aWidth) : value(Param::Range)));
    }
    Sighting FlawIn(const char* source, const RuledPicture& picture) const {
        if (!IsPe) {
            const QPointF middle = picture.SpotIn({35, 3.5, 33, 4});
            return {source, middle.x(), {}, middle.y()};
        }
        const auto isBar = [](QRgb color) { return color == qRgb(0xA0, 0xA0, 0xA0); };
        const double along = picture.MiddleOf({35, 2.3, 33, 0.5}, isBar).x();
        const double middleOfBar = picture.MiddleOf({along - 1, 2.01, 2, 8}, isBar).y();
        return {source, along, {}, 2 * middleOfBar - Edges.bottom()};
    }
    RuledPicture Of(CCTL_AScanStrip& control, bool flipped) const {
        return {control.grab().toImage(), control.ClientRect(), Edges, flipped};
    }
    /// The strips lie below the ruler, a line between them.
    RuledPicture Of(const QImage& image, int index, int count, bool flipped) const {
        const int ruler = StripRuler::ThicknessFor(false);
        const int pitch = (image.height() - ruler + 1) / count;
        return {image, QRect(0, ruler + index * pitch, image.width(), pitch - 1), Edges, flipped};
    }

    bool IsPe;
    QRectF Edges;
};

template <class Screen>
struct ReopenedStrips : OperatedStripScreen<Screen> {
    /// Of this strip alone.
    Printed Report(int index) {
        StripReportInput input;
        for (int i = 0; Strip & strip : this->Inspection()->Strips) {
            input.AScans.push_back({&this->Panel(i).Pane, this->Panel(i).ShownColumn()});
            strip.Hidden = i++ != index;
        }
        CPrinter report;
        WriteStripReport(*this->Inspection(), input, report);
        for (Strip& strip : this->Inspection()->Strips)
            strip.Hidden = false;
        return Printed(report);
    }
};

template <class Live, class Recorded>
Sightings SeenInStrip(StripsDesk& desk, int index, const QString& names) {
    desk.Open<Live>();
    desk.BeginScan();
    for (const QString& order : RecordOrders(5.25, 72, 0.5))
        desk.Order(order);
    EXPECT_TRUE(WaitUntil([&] { return desk.StripAt(0).Count() > 70; }, desk.Patience));
    desk.Press(InstrumentKey::F8);
    const double unit = desk.Unit();

    Sightings seen;
    for (const bool flipped : {false, true}) {
        std::vector<Sighting>& all = seen.Of(flipped);
        QCheckBox& flip = desk.Screen->findChild<StripOptions*>()->Flip;
        if (flip.isChecked() != flipped)
            flip.click();
        const StripScale live(desk.Screen->Inspection(), index, unit);
        all.push_back(
            live.FlawIn("live picture", live.Of(desk.Screen->Chart().StripAt(index), flipped)));

        ReopenedStrips<Recorded> screen;
        EXPECT_EQ(screen.Open(desk.Save(qPrintable(names.arg(flipped + 1)))), ResultCode::Ok);
        const StripInspection& scan = *screen.Inspection();
        const StripScale scale(scan, index, unit);
        CCTL_AScanStrip& control = screen.Chart().StripAt(index);
        const RuledPicture picture = scale.Of(control, flipped);
        const Sighting flaw = all.emplace_back(scale.FlawIn("reopened picture", picture));
        all.push_back(scale.FlawIn("report's picture",
                                   scale.Of(screen.Report(index).Pictures.at(0), 0, 1, flipped)));

        // From the column of 30 to that of 70.
        const double step = scan.Step * unit;
        DialogScript script;
        script.ChooseFile(QString("strips%1.bmp").arg(flipped));
        screen.Choose(CmdExportImage);
        screen.Drag(index, 30 * scan.Step, 70 * scan.Step);
        const QString path = desk.Folder.filePath(QString("strips%1.bmp").arg(flipped));
        EXPECT_TRUE(WaitUntil([&] { return QFile::exists(path); }, desk.Patience));
        RuledPicture exported = scale.Of(QImage(path), index, int(scan.Strips.size()), flipped);
        exported.Shows.setLeft(30 * step);
        exported.Shows.setWidth(41 * step);
        all.push_back(scale.FlawIn("exported picture", exported));

        StripPanel& panel = screen.Panel(index);
        const QPoint pixel = picture.PixelOf({*flaw.Along, *flaw.Depth});
        panel.CursorButton.click();
        QTest::mouseClick(&control, Qt::LeftButton, {}, pixel);
        panel.MeasureButton.click();
        QTest::mouseClick(&control, Qt::LeftButton, {}, pixel);
        QThread::msleep(LongestStripClick + 10);
        QTest::mouseClick(&control, Qt::LeftButton, {}, pixel + QPoint(30, 0));
        const QString report = screen.Report(index).Text;
        const Readout depth = panel.Pane.Channel()
                                  ->FormatReadout(panel.Pane.AScan, ReadoutKind::SoundPathA)
                                  .value_or(Readout());
        all.push_back({"readouts", LengthAfter(panel.PositionCaption(), {})});
        all.push_back({"report's numbers", LengthAfter(report, "X1 = ")});
        all.push_back({"A-scan", LengthAfter(report, "|L = "), {}, LengthAfter(depth.Text, {})});
    }
    return seen;
}

} // namespace

Sightings SeenInMapStrip(const LiveCase& live) {
    StripsDesk desk(live);
    return SeenInStrip<CDLG_MultiStrip, CDLG_MultiStripPP>(desk, 0, "MSS0000%1.lmss");
}

Sightings SeenInPeStrip(const LiveCase& live) {
    StripsDesk desk(live);
    return SeenInStrip<CDLG_MultiStrip, CDLG_MultiStripPP>(desk, 1, "MSS0000%1.lmss");
}

Sightings SeenInFdbScan(const LiveCase& live) {
    StripsDesk desk(live);
    desk.SetUpForSpectra();
    return SeenInStrip<CDLG_FDBScan, CDLG_FDBScanPP>(desk, 0, "FDB0000%1.lfdb");
}

Sightings SeenInMultiAScan(const LiveCase& live) {
    StripsDesk desk(live);
    StorePlateViews();
    desk.Choices("MultiAScan").WriteInt("IsTimeMode", 0);
    return SeenInStrip<CDLG_MAInsp, CDLG_MultiAScanPP>(desk, 0, "MA00000%1.lmai");
}
