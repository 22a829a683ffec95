#include "careful/recorded_strips_walk.h"

#include "careful/views_scan_walk.h"
#include "strips/operated_strips.h"
#include "views/strips/fft/recorded_fdb.h"
#include "views/strips/multi/recorded_multi_ascan.h"

namespace {

template <class Screen>
class StripsWindow : public EvaluationWindow {
public:
    ResultCode Open(const QString& path) override { return m_screen.Open(path); }
    void Save(const QString& path) override { m_screen.Save(path); }
    std::optional<ParamValues> Make(const Change& change, Answers& answers) override {
        const int strip = int(change.Channel);
        if (IsOfSpectra(change.Channel) && change.End)
            return {}; // segments are those of the first strip
        return TypeSettings(change, answers, [&] {
            m_screen.ChooseFor(strip, change.End ? StripEditRecord::AddSegment
                                                 : StripEditRecord::EditSettings);
            if (change.End)
                m_screen.Drag(strip, PositionOf(change.Place), PositionOf(*change.End));
            m_screen.Click(
                strip, PositionOf(change.End ? (change.Place + *change.End) / 2 : change.Place));
            m_screen.Chart().CancelPick(); // a segment that touches another
        });
    }
    void DeleteSegmentAt(size_t channel, double place) override {
        m_screen.At(int(channel)).SelectedSegment = -1;
        m_screen.Click(int(channel), PositionOf(place));
        m_screen.ChooseFor(int(channel), StripEditRecord::DeleteSegment);
    }
    bool Restore(size_t channel) override {
        m_screen.ApplyStripEdit({.StripIndex = int(channel), .Changed = StripEditRecord::Restore});
        return true;
    }
    bool TakesThoseOfThePlace() const override { return false; }
    std::vector<SeenPlace> LookAt() const override {
        return PlacesOf(*m_screen.Inspection(), Unit());
    }
    std::vector<SeenPlace> Export(const QString&, Answers&) override {
        return PlacesInBScans(*m_screen.Inspection(), Unit());
    }
    const CPulrec& SettingsAt(const SeenPlace& place) const override {
        return StripOf(place).GetSampleSettings(ColumnOf(place));
    }
    std::optional<CAScan> AScanAt(const SeenPlace& place) const override {
        CAScan scan = StripOf(place).GetAScan(ColumnOf(place));
        SettingsAt(place).EvaluateGates(scan);
        return scan;
    }
    void Use(const Step& step, Choices& chosen, Answers&) override {
        StripEditRecord record = MakeStripEditRecord(*m_screen.Inspection(), 0);
        if (step.What != StandardLevelChoice || record.StandardLevelLocked)
            return;
        record.StandardLevel = step.Value != 0;
        record.Changed = StripEditRecord::Level;
        m_screen.ApplyStripEdit(record);
        chosen[StandardLevelChoice] = step.Value;
    }
    std::optional<Fault> Check(const Choices& chosen) const override {
        const auto set = chosen.find(StandardLevelChoice);
        const Strip& strip = m_screen.Inspection()->Strips[0];
        const double level = double(strip.Settings().StandardLevel);
        if (set == chosen.end())
            return {};
        if (strip.Settings().StandardLevelOn != (set->second != 0))
            return Fault{"the standard level in strips", QString("it was %1").arg(set->second)};
        for (int column = 2; set->second != 0 && column < strip.Count(); column += 7) {
            CAScan scan = strip.GetAScan(column);
            if (!strip.Settings().EvaluateGates(scan) || scan.GateA.FlankPos < 0)
                continue;
            if (std::abs(double(scan.GateA.PeakAmp) - level) > 0.05)
                return Fault{"an echo beside the standard level in strips",
                             QString("in column %1 it is %2 high, and %3 is right")
                                 .arg(column)
                                 .arg(scan.GateA.PeakAmp)
                                 .arg(level)};
        }
        return {};
    }

private:
    bool IsOfSpectra(size_t channel) const {
        return m_screen.Inspection()->Strips[channel].Type() == StripType::Fft;
    }
    const Strip& StripOf(const SeenPlace& place) const {
        return m_screen.Inspection()->Strips[place.Channel];
    }
    int ColumnOf(const SeenPlace& place) const {
        return StripOf(place).ColumnAt(float((place.Where.Along - place.Where.Reach) / Unit()));
    }
    double Unit() const {
        return m_screen.Inspection()->Strips[0].Settings().InInches() ? 25.4 : 1;
    }
    float PositionOf(double place) const { return float(place / Unit()); }

    OperatedStripScreen<Screen> m_screen;
};

} // namespace

std::span<const Habit> RecordedStripsWalk::Habits() {
    static const std::vector<Habit> habits = [] {
        std::vector<Habit> all(EvaluationWalk::Habits().begin(), EvaluationWalk::Habits().end());
        for (const Habit& own : {Habit{"standardLevel", 5, {0, 1, 1}},
                                 {"export", 4, {}},
                                 {"DACMode", 3, {0, 1, 2}},
                                 {"flat", 2, {}},
                                 {"tube", 3, {60, 100, 600}},
                                 {"endless", 2, {}},
                                 {"wall", 4, {5, 12, 25}},
                                 {"open", 8, {2, 3}}})
            all.push_back(own);
        return all;
    }();
    return habits;
}

RecordedStripsWalk::RecordedStripsWalk(const LiveCase& live)
    : EvaluationWalk(live, RecordOnce<StripsWalk>(
                               live, {"pe 1; move 100; save",
                                      "pe 1; IEStart 8; IEEnd 20; water 10; IEActive 1; move 60; "
                                      "water 8; move 40; save",
                                      "Angle 60; aWidth 11.3; move 100; save",
                                      "pe 1; curve 1; aWidth 11.3; move 100; save"})) {
    Begin();
}

std::unique_ptr<EvaluationWindow> RecordedStripsWalk::MakeWindow() {
    return std::make_unique<StripsWindow<CDLG_MultiStripPP>>();
}

RecordedFdbWalk::RecordedFdbWalk(const LiveCase& live)
    : EvaluationWalk(
          live, RecordOnce<FdbWalk>(live, {"aWidth 7; move 100; save",
                                           "aWidth 7; IEStart 8; IEEnd 20; water 10; IEActive 1; "
                                           "move 60; water 8; move 40; save"})) {
    Begin();
}

std::unique_ptr<EvaluationWindow> RecordedFdbWalk::MakeWindow() {
    return std::make_unique<StripsWindow<CDLG_FDBScanPP>>();
}

/// He also moves the windows over the wide A-scan.
std::span<const Habit> RecordedViewsWalk::Habits() {
    static const std::vector<Habit> habits = [] {
        std::vector<Habit> all(EvaluationWalk::Habits().begin(), EvaluationWalk::Habits().end());
        for (const Habit& own : {Habit{"Range", 6, {9, 13, 20}},
                                 {"DisplayDelay", 6, {0, 1.5, 4}},
                                 {"channel", 6, {0, 1, 2}},
                                 {"export", 4, {}}})
            all.push_back(own);
        return all;
    }();
    return habits;
}

RecordedViewsWalk::RecordedViewsWalk(const LiveCase& live)
    : EvaluationWalk(live, RecordOnce<ViewsScanWalk>(live, {"move 100; save"})) {
    Begin();
}

std::unique_ptr<EvaluationWindow> RecordedViewsWalk::MakeWindow() {
    return std::make_unique<StripsWindow<CDLG_MultiAScanPP>>();
}
