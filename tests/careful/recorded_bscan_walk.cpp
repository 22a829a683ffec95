#include "careful/recorded_bscan_walk.h"

#include "careful/bscan_walk.h"
#include "careful/strips_walk.h"
#include "support/gate_drag.h"
#include "support/wait_until.h"
#include "ui/param_control.h"
#include "views/scan/defects/defects_table.h"
#include "views/scan/defects/detection_limit_dialog.h"
#include "views/scan/defects/line_scan_defects.h"
#include "views/strips/output/strip_hand_over.h"

namespace {

class BScanWindow : public EvaluationWindow {
public:
    BScanWindow() { m_screen.show(); }

    ResultCode Open(const QString& path) override { return m_screen.Open(path); }
    void Save(const QString& path) override { m_screen.Save(path); }
    std::optional<ParamValues> Make(const Change& change, Answers& answers) override {
        return TypeSettings(change, answers, [&] {
            m_screen.Choose(change.End ? CmdSegmentAdd : CmdMapSettingsOn);
            if (change.End)
                Click({change.Place, *change.End, (change.Place + *change.End) / 2});
            else
                Click({change.Place});
        });
    }
    std::optional<float> DragGate(double place) override {
        m_screen.Choose(CmdRecoveryOn);
        Click({place});
        const std::optional<float> way = DragGateA(m_screen.AScan(), 0.05F);
        if (!way)
            return {};
        PulserOperator::Settle();
        return *way * Scan().GetSettingsAt(ColumnAt(place)).GetParamFloat(Param::Range);
    }
    void DeleteSegmentAt(size_t, double place) override {
        Scan().SelectedSegment = -1;
        Click({place});
        m_screen.Choose(CmdSegmentDelete);
    }
    bool Restore(size_t) override { return m_screen.Choose(CmdMapSettingsOff), true; }
    void Flip() override { m_screen.Choose(CmdFlip); }
    std::optional<std::vector<Defect>> FindDefects(double& limit, Answers& answers) override {
        std::optional<std::vector<Defect>> defects;
        answers.Own = [&](QDialog& dialog) {
            if (auto* search = dynamic_cast<CDLG_ThicknessLimitSetup*>(&dialog)) {
                auto& control = *search->findChild<CParamControl*>();
                const CPulrecParam& asked = *control.GetParam();
                control.ChangeValue(std::clamp(float(limit / Unit()), asked.Min(), asked.Max()));
                limit = search->Value() * Unit();
                search->Control<QAbstractButton>(IDOK).click();
                return true;
            }
            auto* list = dynamic_cast<CDLG_LineScanDefects*>(&dialog);
            if (!list)
                return false;
            defects = RowsOf(*list->findChild<CCTL_DefectsTable*>()->model());
            list->Control<QAbstractButton>(CDLG_LineScanDefects::CloseButton).click();
            return true;
        };
        m_screen.Choose(CmdDefects);
        EXPECT_TRUE(WaitUntil([&] { return defects.has_value(); }));
        answers.Own = {};
        return defects;
    }
    void MoveCursors(double first, double second) override {
        m_screen.Choose(CmdLengthOn);
        Click({first, second});
    }
    std::vector<double> Cursors() const override {
        std::vector<double> places;
        for (const int cursor : {0, 1})
            if (const auto place = m_screen.Scan().GetCursorValue(CBScanCtrl::Length, cursor))
                places.push_back(*place * Unit());
        return places;
    }
    std::vector<SeenPlace> LookAt() const override { return PlacesOf(Scan(), Unit()); }
    std::vector<SeenPlace> Export(const QString& path, Answers& answers) override {
        answers.File = path;
        m_screen.Choose(CmdExport);
        QFile table(path);
        EXPECT_TRUE(table.open(QFile::ReadOnly));
        const QList<QByteArray> lines = table.readAll().split('\n');
        const QList<QByteArray> places = lines.at(7).split(','), depths = lines.at(8).split(',');
        std::vector<SeenPlace> seen = LookAt();
        for (SeenPlace& place : seen) {
            const int cell = 1 + ColumnAt(place.Where.Along);
            place.Where.Along = places.at(cell).toDouble() * Unit();
            place.Depth.reset();
            if (depths.at(cell) != "#")
                place.Depth = depths.at(cell).toDouble() * Unit();
        }
        return seen;
    }
    const CPulrec& SettingsAt(const SeenPlace& place) const override {
        return Scan().GetSettingsAt(ColumnAt(place.Where.Along));
    }

private:
    BScanData& Scan() const { return *m_screen.Scan().Data(); }
    double Unit() const { return Scan().Imperial ? 25.4 : 1; }
    int ColumnAt(double place) const { return Scan().PositionToIndex(float(place / Unit())); }
    std::vector<Defect> RowsOf(const QAbstractItemModel& table) const {
        std::vector<Defect> defects;
        for (int row = 0; row < table.rowCount(); ++row) {
            const auto shown = [&](int column) {
                const QString text = table.index(row, column).data().toString();
                return text.section(u' ', 0, 0).toDouble() * Unit();
            };
            defects.push_back({.From = shown(1), .To = shown(2), .Depth = shown(3)});
        }
        return defects;
    }
    void Click(std::initializer_list<double> places) {
        auto& view = const_cast<CBScanCtrl&>(m_screen.Scan());
        for (const double place : places) {
            const LineScanGeometry geometry = view.Geometry();
            QTest::mouseClick(
                &view, Qt::LeftButton, {},
                QPoint(int(geometry.XOf(ColumnAt(place) + 0.5)), geometry.Area.top() + 20));
        }
        if (view.Pick())
            view.CancelPick(); // a segment that touches another
    }

    struct Screen : Operated<CBScanPPDlg> {
        CCTL_AScanZ8M1& AScan() { return m_ascan; }
    };
    Screen m_screen;
};

/// Opens a strip that he has saved as a B-scan, and saves that.
class StripAsBScan : public StripsWalk {
public:
    using StripsWalk::StripsWalk;

    QString SavedPath() const {
        JobContext job;
        const QString path = StripsWalk::SavedPath();
        const auto strips = OpenStripFile(path, MultiStripFormat, job).Data;
        Operated<CBScanPPDlg> view;
        EXPECT_TRUE(view.OpenFromInput(PrepareViewParams(*strips, strips->Strips[0], path)));
        view.Save(path + ".lbsi");
        return path + ".lbsi";
    }
    /// A B-scan's columns lie anywhere between those of the strip.
    std::optional<Recording> Saved() const {
        Recording known = StripsWalk::Saved().value();
        known.Kind = "B-scan of a strip";
        known.AlwaysAtFlank = false; // until he wants it otherwise
        known.Settings.resize(1);
        std::vector<Leg> way;
        for (const Leg& leg : known.Way)
            if (way.empty() || way.back().Water != leg.Water)
                way.push_back(leg);
            else
                way.back().To = leg.To;
        known.Way = way;
        return known;
    }
};

} // namespace

std::span<const Habit> RecordedBScanWalk::Habits() {
    static const std::vector<Habit> habits = [] {
        std::vector<Habit> all(EvaluationWalk::Habits().begin(), EvaluationWalk::Habits().end());
        all.push_back({"defects", 4, {5, 8, 11}});
        all.push_back({"export", 3, {}});
        return all;
    }();
    return habits;
}

std::vector<EvaluationWalk::RecordedFile> RecordedBScanWalk::Files(const LiveCase& live) {
    // What strips need, B-scans pass over.
    const char* behindWater = "pe 1; MeasMode 1; aWidth 11.3; IEStart 8; IEEnd 20; water 10; "
                              "IEActive 1; move 60; water 8; move 40; save";
    std::vector<RecordedFile> files =
        RecordOnce<BScanWalk>(live, {"MeasMode 1; aWidth 11.3; move 100; save",
                                     "MeasMode 0; aWidth 11.3; move 100; save", behindWater});
    const auto& strips =
        RecordOnce<StripAsBScan>(live, {"pe 1; aWidth 11.3; move 100; save", behindWater});
    files.insert(files.end(), strips.begin(), strips.end());
    return files;
}

RecordedBScanWalk::RecordedBScanWalk(const LiveCase& live) : EvaluationWalk(live, Files(live)) {
    Begin();
}

std::unique_ptr<EvaluationWindow> RecordedBScanWalk::MakeWindow() {
    return std::make_unique<BScanWindow>();
}
