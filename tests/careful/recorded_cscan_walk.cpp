#include "careful/recorded_cscan_walk.h"

#include "careful/motor_walk.h"
#include "careful/xy_walk.h"
#include "setup/gain_dialog.h"
#include "support/hand_desk.h"
#include "support/operated_screen.h"
#include "tools/filter_dialog.h"
#include "tools/palette_editor.h"
#include "views/cscan/cscan_readouts.h"
#include "views/cscan/screen/cscan_menu.h"
#include "views/cscan/screen/recorded_cscan.h"
#include "views/cscan/screen/roi_edit.h"

namespace {

/// On the floor that is scanned, in millimetres.
constexpr CScanPlace Pit{40, 35};
/// Where the colours end that tell how far an echo is over the curve; dB.
constexpr double WeakestOverCurve = -40;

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
        if (!Scan().IsFloorMap())
            EditRegion(change.Place);
        if (change.Wanted.contains(Param::Gain))
            Choose(CScanCommand::GainChange);
        answers.Own = {};
        return change.Approve ? std::optional(taken) : std::nullopt;
    }
    void Flip() override { Choose(CScanCommand::Flip); }
    void MoveCursors(double first, double second) override {
        Choose(CScanCommand::MeasureLength);
        const double length = Scan().Grid().LengthExtent; // beside it a click places nothing
        for (const double place : {std::min(first, length / 3), std::min(second, length * 2 / 3)})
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
    void Use(const Step& step, Choices& chosen, Answers& answers) override {
        const auto is = [&](const char* what) { return step.What == QLatin1String(what); };
        const bool on = step.Value != 0;
        if (Scan().IsFloorMap())
            return; // it has none of these
        if (is("distances") || is("thickness")) {
            Choose(is("distances") ? on ? CScanCommand::Distance : CScanCommand::Amplitude
                   : on            ? CScanCommand::ThicknessOn
                                   : CScanCommand::ThicknessOff);
            chosen[step.What] = on;
        } else if (is("filter")) {
            Filter(step.Value, answers);
            chosen[NameOfCut()] = on ? ShownCut() : WeakestOverCurve;
        } else if (is("scale") && !Scan().Normalized) {
            BeginColorsAt(step.Value, answers);
            chosen["scale"] = step.Value;
        } else if (is("normalized")) {
            auto& box = m_screen.findChild<CScanSidePanel*>()->Normalized;
            if (box.isVisible() && box.isChecked() != on)
                box.click();
            m_screen.Wait();
        }
    }
    std::optional<Fault> Check(const Choices& chosen) const override {
        for (const auto& [name, is] : {std::pair("distances", Scan().View.DistanceMap),
                                       {"thickness", Scan().View.ThicknessMask}})
            if (const auto set = chosen.find(name); set != chosen.end() && set->second != is)
                return Fault{QString(name) + " in C-scan", QString("it was %1").arg(set->second)};
        if (const auto cut = chosen.find(NameOfCut()); cut != chosen.end()) {
            // Beyond the scale it leaves nothing out, until that is another one.
            const auto scale = chosen.find("scale");
            const double weakest = Scan().Normalized       ? WeakestOverCurve
                                   : scale == chosen.end() ? 1
                                                           : 1 + scale->second;
            const double is = Scan().IsFiltered() ? ShownCut() : weakest;
            const double right = std::max(cut->second, weakest);
            constexpr double Level = 0.6; // percent of the screen, or dB over the curve
            if (std::abs(is - right) > Level)
                return Fault{"the filter's amplitude in C-scan",
                             QString("it is %1, and %2 is right").arg(is).arg(right)};
        }
        if (!Scan().IsFloorMap())
            return {};
        // The middle of the cells that are as strong as any.
        const CScanGrid& grid = Scan().Grid();
        uint8_t strongest = LevelNoData;
        CScanPlace sum;
        int count = 0;
        for (int column = 0; column < grid.Columns; ++column)
            for (int row = 0; row < grid.Rows; ++row) {
                const uint8_t level = Scan().Volume().Strongest({row, column});
                if (level > strongest || level >= LevelNoData)
                    continue;
                if (std::exchange(strongest, level) != level)
                    sum = {}, count = 0;
                const CScanPlace place = grid.MiddleOf({row, column});
                sum = {sum.Length + place.Length, sum.Width + place.Width};
                ++count;
            }
        const double along = sum.Length / count;
        const double across = double(grid.WidthExtent) - sum.Width / count; // from the bottom
        if (std::abs(along - Pit.Length) < 1.5 && std::abs(across - Pit.Width) < 1.5)
            return {};
        return Fault{"the pit in a floor map", QString("it is at %1, %2, and %3, %4 is right")
                                                   .arg(along)
                                                   .arg(across)
                                                   .arg(Pit.Length)
                                                   .arg(Pit.Width)};
    }
    std::vector<SeenPlace> LookAt() const override {
        if (Scan().IsFloorMap())
            return {{}}; // only for its settings
        std::vector<SeenPlace> seen =
            Scan().Kind() == CScanKind::MotorXY ? PlacesOfMotorScan(Scan()) : PlacesOf(Scan());
        if (Scan().IsFiltered()) // what it leaves out may be the first echo
            std::erase_if(seen, [](const SeenPlace& place) { return !place.Depth; });
        return seen;
    }
    const CPulrec& SettingsAt(const SeenPlace&) const override { return Scan().Channel(); }

private:
    const CScanData& Scan() const { return *m_screen.Plan().Data(); }
    /// Leaves out weak echoes, and the deepest; none for 0.
    void Filter(double pixels, Answers& answers) {
        answers.Own = [&](QDialog& dialog) {
            auto* filter = dynamic_cast<CDLG_FilterSet*>(&dialog);
            if (!filter)
                return false;
            auto& bar = filter->Control<FilterBar>(CDLG_FilterSet::Bar);
            for (const auto marker : {FilterBar::Marker::Amplitude, FilterBar::Marker::Maximum}) {
                if (!bar.Has(marker))
                    continue;
                const QPoint from = bar.Handle(marker), to = from - QPoint(int(pixels), 0);
                QTest::mousePress(&bar, Qt::LeftButton, {}, from);
                QTest::mouseMove(&bar, to);
                QTest::mouseRelease(&bar, Qt::LeftButton, {}, to);
            }
            filter->Control<QAbstractButton>(IDOK).click();
            return true;
        };
        Choose(pixels > 0 ? CScanCommand::FilteringOn : CScanCommand::FilteringOff);
        answers.Own = {};
    }
    QString NameOfCut() const {
        return QLatin1String(Scan().Normalized ? "cut over the curve" : "cut");
    }
    /// Below which echoes are left out: in percent of the screen, or in dB over the curve.
    double ShownCut() const {
        const double decibels = FilterStatus(Scan()).section(u'd', 0, 0).toDouble();
        return Scan().Normalized ? decibels : std::pow(10, decibels / 20);
    }
    /// So many percent of the screen above the weakest echoes.
    void BeginColorsAt(double percent, Answers& answers) {
        answers.Own = [&](QDialog& dialog) {
            auto* editor = dynamic_cast<CDLG_CustomColor*>(&dialog);
            if (!editor)
                return false;
            editor->Control<QAbstractButton>(CDLG_CustomColor::Default).click();
            for (int step = 0; step < int(percent); ++step)
                editor->Control<QAbstractButton>(CDLG_CustomColor::RaiseLower).click();
            editor->Control<QAbstractButton>(IDOK).click();
            return true;
        };
        emit m_screen.findChild<CScanSidePanel*>()->Coloring.activated(ScanPaletteCount);
        m_screen.Wait();
        answers.Own = {};
    }
    void EditRegion(double along) {
        Choose(CScanCommand::MarkOn);
        const CScanGrid& grid = Scan().Grid();
        const CScanPlace place{std::min(along, double(grid.LengthExtent) - 1),
                               double(grid.ColumnSize) / 2};
        QTest::mouseClick(m_screen.findChild<CCTLT_CScan*>(), Qt::LeftButton, {},
                          m_screen.Plan().Geometry().PositionOf(place).toPoint());
        Choose(CScanCommand::Roi);
    }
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
        const int cancel = dynamic_cast<CGCDlg*>(&dialog) ? CGCDlg::SecondButton : int(IDCANCEL);
        dialog.Control<QAbstractButton>(cancel).click(); // Esc would ask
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

const std::vector<EvaluationWalk::RecordedFile>& FloorFiles(const LiveCase& live) {
    static std::map<std::pair<int, bool>, std::vector<EvaluationWalk::RecordedFile>> all;
    auto& files = all[{live.Generation, live.Imperial}];
    if (!files.empty())
        return files;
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
    Recording known;
    known.Kind = "floor map";
    known.Settings.emplace_back();
    known.ProbeOffsets = {0};
    QFile file(desk.Save());
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    files.push_back({known, file.readAll()});
    return files;
}

} // namespace

std::span<const Habit> RecordedCScanWalk::Habits() {
    static const std::vector<Habit> habits = [] {
        std::vector<Habit> all(EvaluationWalk::Habits().begin(), EvaluationWalk::Habits().end());
        all.push_back({"distances", 5, {0, 1}});
        all.push_back({"thickness", 4, {0, 1}});
        all.push_back({"filter", 5, {0, 0, 20, 60}});
        all.push_back({"scale", 4, {0, 10, 30}});
        all.push_back({"normalized", 4, {0, 1}});
        return all;
    }();
    return habits;
}

RecordedFloorWalk::RecordedFloorWalk(const LiveCase& live)
    : RecordedCScanWalk(live, FloorFiles(live)) {
    Begin();
}

std::unique_ptr<EvaluationWindow> RecordedFloorWalk::MakeWindow() {
    return std::make_unique<CScanWindow>(CScanKind::FloorMap);
}

RecordedMotorWalk::RecordedMotorWalk(const LiveCase& live)
    : RecordedCScanWalk(live, MotorFiles(live)) {
    Begin();
}

std::unique_ptr<EvaluationWindow> RecordedMotorWalk::MakeWindow() {
    return std::make_unique<CScanWindow>(CScanKind::MotorXY);
}

static constexpr const char* WholePatch = "move 60; move 60; move 60; move 60; save";

std::vector<EvaluationWalk::RecordedFile> RecordedXyWalk::Files(const LiveCase& live) {
    std::vector<RecordedFile> files =
        RecordOnce<XyWalk>(live, {WholePatch, "IEStart 8; IEEnd 20; water 10; IEActive 1; "
                                              "move 60; move 60; water 8; move 60; save"});
    files.push_back(RecordOnce<CurvedXyWalk>(live, {WholePatch}).front());
    return files;
}

RecordedXyWalk::RecordedXyWalk(const LiveCase& live) : RecordedCScanWalk(live, Files(live)) {
    Begin();
}

std::unique_ptr<EvaluationWindow> RecordedXyWalk::MakeWindow() {
    return std::make_unique<CScanWindow>(CScanKind::XY);
}
