#include "careful/recorded_xy_walk.h"

#include "careful/xy_walk.h"
#include "setup/gain_dialog.h"
#include "support/operated_screen.h"
#include "views/cscan/screen/cscan_menu.h"
#include "views/cscan/screen/recorded_cscan.h"
#include "views/cscan/screen/roi_edit.h"

namespace {

class XyWindow : public EvaluationWindow {
public:
    XyWindow() {
        m_screen.SetUp({.Kind = CScanKind::XY});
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
        const CScanPlace place{change.Place, m_screen.Plan().Data()->Grid().ColumnSize / 2};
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
    std::vector<SeenPlace> LookAt() const override { return PlacesOf(Scan()); }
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

} // namespace

RecordedXyWalk::RecordedXyWalk(const LiveCase& live)
    : EvaluationWalk(live, RecordOnce<XyWalk>(live, {"move 60; move 60; move 60; move 60; save",
                                                     "IEStart 8; IEEnd 20; water 10; IEActive 1; "
                                                     "move 60; move 60; water 8; move 60; save"})) {
    Begin();
}

std::unique_ptr<EvaluationWindow> RecordedXyWalk::MakeWindow() {
    return std::make_unique<XyWindow>();
}
