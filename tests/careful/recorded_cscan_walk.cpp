#include "careful/recorded_cscan_walk.h"

#include "careful/xy_walk.h"
#include "setup/gain_dialog.h"
#include "support/motor_desk.h"
#include "support/operated_screen.h"
#include "views/cscan/screen/cscan_menu.h"
#include "views/cscan/screen/recorded_cscan.h"
#include "views/cscan/screen/roi_edit.h"

namespace {

/// What the motor has met in each cell. Its lines run where the cells begin; at their ends it goes
/// from one to the next.
std::vector<SeenPlace> PlacesOfMotorScan(const CScanData& scan) {
    const auto& setup = std::get<CMotorXYScanSettings>(scan.Setup());
    const double cell = double(scan.Grid().RowSize);
    std::vector<SeenPlace> seen;
    for (int column = 1; column < scan.Grid().Columns - 1; ++column)
        for (int row = 0; row < scan.Grid().Rows; ++row)
            seen.push_back({{.Along = setup.OffsetX + (column + 0.5) * cell,
                             .Across = setup.OffsetY + row * cell,
                             .Reach = cell / 2},
                            scan.Distance({row, column})});
    return seen;
}

class CScanWindow : public EvaluationWindow {
public:
    explicit CScanWindow(CScanKind kind) {
        m_screen.SetUp({.Kind = kind});
        m_screen.show();
    }
    ResultCode Open(const QString& path) override { return m_screen.Open(path); }
    void Save(const QString& path) override { m_screen.Save(path); }
    /// The gate is that of the region of interest; the gain has a dialog of its own.
    std::optional<ParamValues> Make(const Change& change, Answers& answers) override {
        if (change.End)
            return {};
        ParamValues taken;
        answers.Own = [&](QDialog& dialog) {
            if (auto* region = dynamic_cast<CDLG_ROIEdit*>(&dialog)) {
                taken.merge(Type(*region,
                                 {{Param::aStart, CDLG_ROIEdit::Start},
                                  {Param::aWidth, CDLG_ROIEdit::Width},
                                  {Param::aThreshold, CDLG_ROIEdit::Threshold}},
                                 change));
                return true;
            }
            if (auto* gain = dynamic_cast<CGCDlg*>(&dialog)) {
                taken.merge(Type(*gain, {{Param::Gain, 1016}}, change));
                return true;
            }
            return false;
        };
        Choose(CScanCommand::MarkOn);
        const CScanGrid& grid = Scan().Grid();
        const CScanPlace place{std::min(change.Place, double(grid.LengthExtent) - 1),
                               double(grid.ColumnSize) / 2};
        QTest::mouseClick(m_screen.findChild<CCTLT_CScan*>(), Qt::LeftButton, {},
                          m_screen.Plan().Geometry().PositionOf(place).toPoint());
        Choose(CScanCommand::Roi);
        if (change.Wanted.contains(Param::Gain))
            Choose(CScanCommand::GainChange);
        answers.Own = {};
        return change.Approve ? std::optional(taken) : std::nullopt;
    }
    void Flip() override { Choose(CScanCommand::Flip); }
    void MoveCursors(double first, double second) override {
        Choose(CScanCommand::MeasureLength);
        for (const double place : {first, second})
            QTest::mouseClick(m_screen.findChild<CCTLT_CScan*>(), Qt::LeftButton, {},
                              m_screen.Plan().Geometry().PositionOf({place, 10}).toPoint());
    }
    std::vector<double> Cursors() const override {
        std::vector<double> places;
        for (const int cursor : {0, 1})
            if (const auto& item = Scan().View.Cursor(CScanMeasure::Length, cursor); item.On)
                places.push_back(double(item.Value));
        return places;
    }
    bool DropsCursors() const override { return true; }
    std::vector<SeenPlace> LookAt() const override {
        return Scan().Kind() == CScanKind::MotorXY ? PlacesOfMotorScan(Scan()) : PlacesOf(Scan());
    }
    const CPulrec& SettingsAt(const SeenPlace&) const override { return Scan().Channel(); }

private:
    const CScanData& Scan() const { return *m_screen.Plan().Data(); }
    void Choose(int command) {
        m_screen.Choose(command);
        m_screen.Wait();
    }
    static ParamValues Type(CBaseDialog& dialog, const std::map<Param, int>& controls,
                            const Change& change) {
        ParamValues taken;
        for (const auto& [param, id] : controls) {
            if (!change.Wanted.contains(param))
                continue;
            auto& control = dialog.Control<CParamControl>(id);
            const CPulrecParam& shown = *control.GetParam();
            const float typed = shown.RoundTyped(change.Wanted.at(param));
            if (typed < shown.Min() || typed > shown.Max())
                continue;
            control.ChangeValue(typed);
            taken[param] = typed;
        }
        PulserOperator::Settle();
        auto& approve = dialog.Control<QAbstractButton>(IDOK);
        if (change.Approve && approve.isEnabled()) {
            approve.click();
            return taken;
        }
        dialog.reject();
        return {};
    }

    Operated<CDLGT_CScanPP> m_screen;
};

const std::vector<EvaluationWalk::RecordedFile>& MotorFiles(const LiveCase& live) {
    static std::map<std::pair<int, bool>, std::vector<EvaluationWalk::RecordedFile>> all;
    auto& files = all[{live.Generation, live.Imperial}];
    if (!files.empty())
        return files;
    const CScanSample sample = MotorPatch(ScanPattern::Width, 0, live.Imperial);
    const auto& setup = std::get<CMotorXYScanSettings>(sample.Setup);
    MotorDesk desk(sample, live.Generation);
    desk.StartAndRecord();
    EXPECT_TRUE(desk.Ends());
    const double unit = live.Imperial ? 25.4 : 1;
    Recording known{.Kind = "motorised scan",
                    .Plate = PlatePatch(),
                    .ProbeOffsets = {0},
                    .AlwaysAtFlank = true};
    known.Settings.push_back(
        SettingsFrom([](Param param) { return GetActivePulrec().GetParamFloat(param); }, unit));
    const View& shown = known.Settings[0].Shown;
    known.Sample = shown.PathOf(shown.To - shown.From) / 400;
    for (int row = 0; row < desk.Scan().Grid().Rows; ++row)
        known.Way.push_back({.From = setup.OffsetX - 1,
                             .To = setup.OffsetX + (setup.RegionWidth + 1) * unit,
                             .Across = setup.OffsetY + row * double(desk.Scan().Grid().RowSize)});
    QFile file(desk.Save());
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    files.push_back({known, file.readAll()});
    return files;
}

} // namespace

RecordedMotorWalk::RecordedMotorWalk(const LiveCase& live)
    : EvaluationWalk(live, MotorFiles(live)) {
    Begin();
}

std::unique_ptr<EvaluationWindow> RecordedMotorWalk::MakeWindow() {
    return std::make_unique<CScanWindow>(CScanKind::MotorXY);
}

RecordedXyWalk::RecordedXyWalk(const LiveCase& live)
    : EvaluationWalk(live, RecordOnce<XyWalk>(live, {"move 60; move 60; move 60; move 60; save",
                                                     "IEStart 8; IEEnd 20; water 10; IEActive 1; "
                                                     "move 60; move 60; water 8; move 60; save"})) {
    Begin();
}

std::unique_ptr<EvaluationWindow> RecordedXyWalk::MakeWindow() {
    return std::make_unique<CScanWindow>(CScanKind::XY);
}
