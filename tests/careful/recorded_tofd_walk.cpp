#include "careful/recorded_tofd_walk.h"

#include "support/operated_screen.h"
#include "support/tofd_desk.h"
#include "views/tofd/screen/probe_dialog.h"
#include "views/tofd/screen/readouts.h"
#include "views/tofd/screen/recorded_tofd.h"
#include "views/tofd/screen/tofd_menu.h"

#include <cmath>

namespace {

const CWeldSpecimen::Shape Weld;
constexpr double CrackTop = 12, CrackBottom = 18, CrackPlace = 130; // millimetres
constexpr double TraceBegins = 15, TraceEnds = 35;                  // microseconds

/// The probes as the operator has set them; m/s, microseconds and millimetres.
struct Probes {
    double Velocity = Weld.Velocity, Delay = Weld.ProbeDelay, Separation = Weld.Separation;

    double DepthAt(double time) const {
        const double path = (time - Delay) * Velocity / 2000;
        return std::sqrt(std::max(path * path - Separation * Separation / 4, 0.0));
    }
};
Probes ProbesOf(const EvaluationWindow::Choices& chosen) {
    const auto value = [&](const char* name, double usual) {
        const auto found = chosen.find(QLatin1String(name));
        return found == chosen.end() ? usual : found->second;
    };
    const Probes usual;
    return {value("velocity", usual.Velocity), value("delay", usual.Delay),
            value("base", usual.Separation)};
}

/// When the weld answers from this depth.
double TimeOf(double depth) {
    return Weld.ProbeDelay + 2000 * std::hypot(depth, Weld.Separation / 2) / Weld.Velocity;
}

class WeldWindow : public EvaluationWindow {
public:
    WeldWindow() {
        m_screen.resize(1300, 700);
        m_screen.show();
    }
    ResultCode Open(const QString& path) override { return m_screen.Open(path); }
    void Save(const QString& path) override { m_screen.Save(path); }
    std::optional<ParamValues> Make(const Change& change, Answers& answers) override {
        return TypeSettings(change, answers, [&] {
            if (change.End)
                Pick(CmdSegmentAdd,
                     {{change.Place, 0}, {*change.End, 0}, {(change.Place + *change.End) / 2, 0}});
            else
                Pick(CmdMapSettingsOn, {{change.Place, 0}});
        });
    }
    void DeleteSegmentAt(size_t, double place) override {
        Scan().SelectedSegment = -1;
        Click({place, 0});
        Choose(CmdSegmentDelete);
    }
    bool Restore(size_t) override { return Choose(CmdMapSettingsOff); }
    void Flip() override { Choose(CmdFlip); }

    void Use(const Step& step, Choices& chosen, Answers& answers) override {
        const auto is = [&](const char* what) { return step.What == QLatin1String(what); };
        const auto choose = [&](int on, int off) {
            if (Choose(step.Value != 0 ? on : off))
                chosen[step.What] = step.Value;
        };
        if (is("velocity") || is("delay") || is("base")) {
            const Probes before = ProbesOf(chosen);
            SetProbes(step, chosen, answers);
            const Probes now = ProbesOf(chosen);
            if (is("delay"))
                chosen["marked"] = 0;
            else if (Chosen(chosen, "marked") != 0) // the line stays where it is
                chosen["delay"] = before.Delay + 1000 * before.Separation / before.Velocity -
                                  1000 * now.Separation / now.Velocity;
        } else if (is("zeroLine")) {
            if (!Pick(CmdMarkZeroLine, {{20, 0}, {20, RowOf(TimeOf(0), ProbesOf(chosen))}}))
                return;
            const Probes before = ProbesOf(chosen);
            const double found = Scan().Geometry().ProbeDelay;
            const double right = TimeOf(0) - 1000 * before.Separation / before.Velocity;
            chosen["delay"] = std::abs(found - right) < 0.05 ? found : right; // a row is 0.04 us
            chosen["marked"] = 1;
        } else if (is("linear")) {
            choose(CmdLinearizationOn, CmdLinearizationOff);
            chosen["saft"] = Scan().IsSaftOn();
        } else if (is("saft")) {
            choose(CmdSaftOn, CmdSaftOff);
            chosen["linear"] = Scan().IsLinearized();
        } else if (step.What == StandardLevelChoice) {
            if (m_screen.IsEnabled(TofdMenu::StandardLevel))
                choose(CmdTofdStandardLevelOn, CmdTofdStandardLevelOff);
        } else if (is("zoom")) {
            Choose(CmdZoom100 + int(step.Value));
        } else if (is("contrast")) {
            Choose(CmdNatural + int(step.Value));
        } else if (is("straight") || is("removal")) {
            const bool straight = is("straight");
            if (step.Value == 0)
                Choose(straight ? CmdStraighteningOff : CmdRemovalOff);
            else if (!Scan().IsLinearized())
                PickLateralWave(straight ? CmdStraighteningOn : CmdRemovalOn, ProbesOf(chosen));
            chosen["straight"] = Scan().IsStraightened();
            chosen["removal"] = Scan().IsLateralWaveRemoved();
        } else if (is("height") && Scan().Measurements.size() < 8) {
            const Probes probes = ProbesOf(chosen);
            if (Pick(CmdMeasureHeight, {{step.Value, 0},
                                        {step.Value, RowOf(TimeOf(CrackTop), probes)},
                                        {step.Value, RowOf(TimeOf(CrackBottom), probes)}}))
                chosen[QString("height %1").arg(Scan().Measurements.size())] = step.Value;
        } else if (is("clear")) {
            while (Choose(CmdClearLast))
                ;
            std::erase_if(chosen, [](const auto& it) { return it.first.startsWith("height"); });
        }
    }

    std::optional<Fault> Check(const Choices& chosen) const override {
        const auto fault = [](const QString& what, double is, double right) {
            return Fault{what + " in TOFD scan",
                         QString("it is %1, and %2 is right").arg(is).arg(right)};
        };
        const Probes probes = ProbesOf(chosen);
        const TofdGeometry shown = Scan().Geometry();
        for (const auto& [name, is, right, tolerance] :
             {std::tuple("velocity", shown.Velocity * Unit(), probes.Velocity, 1.0),
              {"delay", double(shown.ProbeDelay), probes.Delay, 0.05},
              {"base", shown.Separation * Unit(), probes.Separation, 0.06},
              {"standard level", double(Scan().IsStandardLevelOn()),
               Chosen(chosen, "standardLevel"), 0.0},
              {"linear", double(Scan().IsLinearized()), Chosen(chosen, "linear"), 0.0},
              {"saft", double(Scan().IsSaftOn()), Chosen(chosen, "saft"), 0.0},
              {"straight", double(Scan().IsStraightened()), Chosen(chosen, "straight"), 0.0},
              {"removal", double(Scan().IsLateralWaveRemoved()), Chosen(chosen, "removal"), 0.0}})
            if (std::abs(is - right) > tolerance)
                return fault(name, is, right);

        constexpr double Sample = (TraceEnds - TraceBegins) / 1599;
        const double wave = probes.Delay + 1000 * probes.Separation / probes.Velocity;
        const double surface = Scan().GetDepthScale().value_or(DepthScale()).TopDepth * Unit();
        if (surface > probes.DepthAt(wave + 1.5 * Sample))
            return fault("the surface", surface, 0);
        const double top = probes.DepthAt(TimeOf(CrackTop));
        const double seen = ShownCrack(), row = RowOf(TimeOf(CrackTop), probes);
        const double rowsInMillimetre = std::abs(RowOf(TimeOf(CrackTop + 1), probes) - row);
        if (std::abs(seen - row) > 2 + 0.4 * rowsInMillimetre)
            return fault("the row of the crack", seen, row);

        size_t heights = 0;
        for (const auto& [name, place] : chosen) {
            if (!name.startsWith("height"))
                continue;
            if (heights == Scan().Measurements.size())
                return fault("measurements", double(heights), double(heights + 1));
            const MeasurementItem& item = Scan().Measurements[heights++];
            const QString text = BuildMeasurementText(Scan(), item).join(u'|');
            const double along = NumberAfter(text, "L = ");
            if (std::abs(along - place) > 1)
                return fault("the place of a measurement", along, place);
            const double depth = NumberAfter(text, Scan().IsLinearized() ? "|H = " : "|H=");
            if (!(std::abs(depth - top) < 0.4))
                return fault("the depth of a measurement", depth, top);
            const double height = NumberAfter(text, Scan().IsLinearized() ? "dH = " : "dH=");
            const double right = probes.DepthAt(TimeOf(CrackBottom)) - top;
            if (!(std::abs(height - right) < 0.5))
                return fault("a measured height", height, right);
        }
        return {};
    }

    /// Only the settings of some columns; depths are measured in the picture.
    std::vector<SeenPlace> LookAt() const override {
        std::vector<SeenPlace> seen;
        for (double place = 2; place < 150; place += 5)
            seen.push_back({{.Along = place}});
        return seen;
    }
    const CPulrec& SettingsAt(const SeenPlace& place) const override {
        return Scan().GetSettingsAt(ColumnAt(place.Where.Along));
    }
    bool IsSetting(Param param) const override {
        return param == Param::Gain || param == Param::Display || param == Param::MeasMode ||
               param == Param::aSwitch || param == Param::aThreshold;
    }

private:
    struct Place {
        double Along, Row;
    };
    struct Screen : Operated<CTOFDPPDlg> {
        bool IsEnabled(int id) const {
            for (const QAction* item : m_menu.findChildren<QAction*>())
                if (item->data().toInt() == id)
                    return item->isEnabled();
            return false;
        }
    };
    TofdData& Scan() const { return *m_screen.Scan().Data(); }
    double Unit() const { return Scan().Imperial ? 25.4 : 1; }
    int ColumnAt(double place) const { return Scan().PositionToIndex(float(place / Unit())); }
    static double Chosen(const Choices& chosen, const char* name) {
        const auto found = chosen.find(QLatin1String(name));
        return found == chosen.end() ? 0 : found->second;
    }
    double NumberAfter(const QString& text, const char* label) const {
        const qsizetype begin = text.indexOf(QLatin1String(label));
        if (begin < 0)
            return NAN;
        const QString rest = text.mid(begin + qsizetype(std::strlen(label)));
        return rest.section(u' ', 0, 0).toDouble() * Unit();
    }

    /// Where the weld's answer of this time has to be seen.
    double RowOf(double time, const Probes& probes) const {
        const int last = Scan().ImageRows() - 1;
        if (!Scan().IsLinearized())
            return (time - TraceBegins) / (TraceEnds - TraceBegins) * last;
        // The first row is that of the first sample behind the lateral wave.
        const double from = Scan().GetDepthScale().value_or(DepthScale()).TopDepth * Unit();
        const double to = probes.DepthAt(TraceEnds);
        return (probes.DepthAt(time) - from) / (to - from) * last;
    }
    /// The row in which the upper tip of the crack is strongest.
    double ShownCrack() const {
        const QImage& picture = Scan().ShownPicture();
        const int column = ColumnAt(CrackPlace);
        int first = 0, last = 0, least = INT_MAX;
        const Probes probes{Scan().Geometry().Velocity * Unit(), Scan().Geometry().ProbeDelay,
                            Scan().Geometry().Separation * Unit()};
        const int from = std::max(int(RowOf(TimeOf(9), probes)), 0);
        for (int row = from; row < int(RowOf(TimeOf(15), probes)); ++row) {
            const int level = picture.pixelIndex(column, row);
            if (level < least)
                first = row;
            if (level <= least)
                last = row;
            least = std::min(least, level);
        }
        return (first + last) / 2.0;
    }

    bool Choose(int command) {
        if (!m_screen.IsEnabled(command))
            return false;
        m_screen.Choose(command);
        return true;
    }
    void Click(const Place& place) {
        CTOFDPPCtrl& view = m_screen.Scan();
        const QPoint at(ColumnAt(place.Along), int(std::lround(place.Row)));
        view.ScrollTo(view.FirstColumn(), at.y() - 200);
        view.ScrollToColumn(at.x());
        QTest::mouseClick(&view, Qt::LeftButton, {}, view.Sight().At(at));
    }
    bool Pick(int command, std::initializer_list<Place> places) {
        if (!Choose(command))
            return false;
        for (const Place& place : places)
            if (m_screen.Scan().Pick()) // there is none for a tool that is on
                Click(place);
        if (!m_screen.Scan().Pick())
            return true;
        m_screen.Scan().CancelPick();
        return false;
    }
    void PickLateralWave(int command, const Probes& probes) {
        const double row = RowOf(TimeOf(0), probes);
        const double reach = 0.6 / (TraceEnds - TraceBegins) * Scan().ImageRows();
        Pick(command, {{40, 0}, {40, row - reach}, {40, row + reach}, {5, 0}, {145, 0}});
    }
    void SetProbes(const Step& step, Choices& chosen, Answers& answers) {
        const CTOFDSettings::Row row = step.What == "velocity" ? CTOFDSettings::Velocity
                                       : step.What == "delay"  ? CTOFDSettings::ProbeDelay
                                                               : CTOFDSettings::Base;
        const double unit = step.What == "delay" ? 1 : Unit();
        answers.Own = [&](QDialog& dialog) {
            auto* probes = dynamic_cast<CTOFDSettings*>(&dialog);
            if (!probes)
                return false;
            auto& control = probes->Control<CParamControl>(CTOFDSettings::FirstRowId + row);
            const float typed = control.GetParam()->RoundTyped(float(step.Value / unit));
            control.ChangeValue(typed);
            chosen[step.What] = typed * unit;
            PressKeys(*probes, {InstrumentKey::Enter});
            return true;
        };
        Choose(CmdProbeSettings);
        answers.Own = {};
    }

    Screen m_screen;
};

const std::vector<EvaluationWalk::RecordedFile>& TofdFiles(const LiveCase& live) {
    static std::map<std::pair<int, bool>, std::vector<EvaluationWalk::RecordedFile>> all;
    auto& files = all[{live.Generation, live.Imperial}];
    if (!files.empty())
        return files;
    // As the weld is, and as somebody has set it who will have to mark the zero line.
    for (const Probes& set : {Probes(), Probes{.Delay = 3.5, .Separation = 78}}) {
        TofdDesk desk(live);
        GetActivePulrec().ChangeParamValue(Param::ProbeDelay, float(set.Delay));
        const double base = std::round(set.Separation / desk.Unit() * 100) / 100;
        desk.Choices().WriteFloat("Base", float(base));
        desk.Open();
        desk.BeginScan();
        desk.MoveTo(160);
        desk.Press(InstrumentKey::F8);
        DialogScript script;
        QFile file(desk.Save(script));
        EXPECT_TRUE(file.open(QFile::ReadOnly));
        Recording known;
        known.Kind = "TOFD scan";
        known.Settings.emplace_back();
        files.push_back(
            {known, file.readAll(), {{"delay", set.Delay}, {"base", base * desk.Unit()}}});
    }
    return files;
}

} // namespace

std::span<const Habit> RecordedTofdWalk::Habits() {
    static const Habit habits[] = {
        {"velocity", 3, {5920, 5900, 5950}},
        {"delay", 3, {4, 3.9, 4.1}},
        {"base", 3, {80, 79, 81}},
        {"zeroLine", 5, {}},
        {"linear", 10, {0, 1}},
        {"saft", 4, {0, 1}},
        {"zoom", 5, {0, 1, 2}},
        {"contrast", 2, {0, 1, 2}},
        {"straight", 5, {0, 1, 1}},
        {"removal", 5, {0, 1, 1}},
        {"height", 10, {125, 130, 135}},
        {"clear", 2, {}},
        {"Gain", 6, {26, 30, 34}},
        {"standardLevel", 4, {0, 1, 1}},
        {"aSwitch", 3, {0, 1, 1, 1}}, // over the crack
        {"aStart", 2, {41.2}},
        {"aWidth", 2, {4}},
        {"aThreshold", 2, {10, 12}},
        {"whole", 6, {12, 45, 75, 97}},
        {"segment", 5, {5, 20, 40, 70, 120}},
        {"drop", 2, {12, 45}},
        {"delete", 3, {12, 45, 75, 89}},
        {"restore", 4, {}},
        {"flip", 5, {}},
        {"save", 12, {3, 4}},
        {"open", 12, {0, 1, 3, 3, 4, 4}},
        {"other", 6, {}},
        {"unit", 1, {0, 1}},
        {"logic", 2, {0, 1, 2, 3}},
        {"instrument", 2, {0, 81, 82, 92}},
    };
    return habits;
}

RecordedTofdWalk::RecordedTofdWalk(const LiveCase& live) : EvaluationWalk(live, TofdFiles(live)) {
    Begin();
}

std::unique_ptr<EvaluationWindow> RecordedTofdWalk::MakeWindow() {
    return std::make_unique<WeldWindow>();
}
