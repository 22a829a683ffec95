#include "careful/evaluation_walk.h"

#include "careful/pulser_hands.h"
#include "setup/curve_dialog.h"

namespace {

/// The settings that he keeps an eye on.
struct Watched {
    Param Id;
    const char* Name;
    bool IsLength = false;
};
constexpr Watched WatchedParams[] = {
    {Param::Gain, "Gain"},
    {Param::Range, "Range", true},
    {Param::USVelocity, "USVelocity"},
    {Param::DisplayDelay, "DisplayDelay"},
    {Param::ProbeDelay, "ProbeDelay"},
    {Param::PulseWidth, "PulseWidth"},
    {Param::Reject, "Reject"},
    {Param::Display, "Display"},
    {Param::aSwitch, "aSwitch"},
    {Param::aStart, "aStart", true},
    {Param::aWidth, "aWidth", true},
    {Param::aThreshold, "aThreshold"},
    {Param::bSwitch, "bSwitch"},
    {Param::bStart, "bStart", true},
    {Param::bWidth, "bWidth", true},
    {Param::bThreshold, "bThreshold"},
    {Param::MeasMode, "MeasMode"},
    {Param::MeasValue, "MeasValue"},
    {Param::IEActive, "IEActive"},
    {Param::IEStart, "IEStart"},
    {Param::IEEnd, "IEEnd"},
    {Param::IEThreshold, "IEThreshold"},
    {Param::Thickness, "Thickness"},
    {Param::Diameter, "Diameter"},
    {Param::UseThickness, "UseThickness"},
    {Param::UseDiameter, "UseDiameter"},
    {Param::Angle, "Angle"},
    {Param::DACMode, "DACMode"},
};

const Watched* WatchedCalled(const QString& name) {
    const auto found = std::ranges::find_if(
        WatchedParams, [&](const Watched& it) { return name == QLatin1String(it.Name); });
    return found == std::end(WatchedParams) ? nullptr : found;
}

ParamValues ValuesOf(const CPulrec& channel) {
    ParamValues values;
    for (const Watched& watched : WatchedParams)
        values[watched.Id] = channel.GetParamFloat(watched.Id);
    return values;
}

/// For an angled beam. What wasn't chosen may follow, as a tube has a wall.
void ChooseSurface(CPulrecDlg& screen, const EvaluationWindow::ChosenSurface& surface,
                   Answers& answers, ParamValues& taken) {
    answers.Surface = surface.Button;
    answers.SurfaceSize = float(surface.Size);
    if (screen.Channel().GetParamInt(Param::Angle) == 0 ||
        !PulserHands{screen}.Press(PulserButton::MeasurementTools))
        return;
    PulserOperator::Settle();
    for (const Param param :
         {Param::UseDiameter, Param::UseThickness, Param::Diameter, Param::Thickness})
        taken[param] = screen.Channel().GetParamFloat(param);
    const bool curved = surface.Button == CCurveDlg::Curved;
    if (surface.Button == CCurveDlg::Flat || curved)
        taken[Param::UseDiameter] = curved;
    else
        taken[Param::UseThickness] = surface.Button == CCurveDlg::Walled;
}

/// Types them, one after the other, and ends the screen. Gives what it has taken.
std::optional<ParamValues> TypeAll(CPulrecDlg& screen, const EvaluationWindow::Change& change,
                                   Answers& answers) {
    PulserOperator::Settle();
    ParamValues taken;
    for (const auto& [param, value] : change.Wanted) {
        if (PulserHands{screen}.Type(param, value))
            taken[param] = screen.Channel().At(param).RoundTyped(value);
        PulserOperator::Settle();
    }
    if (change.Surface)
        ChooseSurface(screen, *change.Surface, answers, taken);
    const QPointer shown(&screen);
    if (change.Approve)
        screen.Control<QAbstractButton>(int(PulserButton::Next)).click();
    PulserOperator::Settle();
    if (!shown || !shown->isVisible())
        return taken;
    // He doesn't want them, or a condition isn't met, and it says so.
    screen.Control<QAbstractButton>(int(PulserButton::Close)).click();
    return {};
}

} // namespace

static const std::map<QString, int>& SurfaceButtons() {
    static const std::map<QString, int> buttons = {{"flat", CCurveDlg::Flat},
                                                   {"tube", CCurveDlg::Curved},
                                                   {"endless", CCurveDlg::Endless},
                                                   {"wall", CCurveDlg::Walled}};
    return buttons;
}

/// Each echo of the first channel is brought to the same height.
static bool HasLevel(const EvaluationWindow::Choices& chosen, size_t channel) {
    const auto level = chosen.find(StandardLevelChoice);
    return channel == 0 && level != chosen.end() && level->second != 0;
}

std::optional<ParamValues> EvaluationWindow::TypeSettings(const Change& change, Answers& answers,
                                                          const std::function<void()>& bringUp) {
    std::optional<ParamValues> taken;
    answers.Own = [&](QDialog& dialog) {
        auto* screen = dynamic_cast<CPulrecDlg*>(&dialog);
        if (screen)
            taken = TypeAll(*screen, change, answers);
        return screen != nullptr;
    };
    bringUp();
    answers.Own = {};
    return taken;
}

std::span<const Habit> EvaluationWalk::Habits() {
    static const Habit habits[] = {
        {"Gain", 8, {20, 24, 30, 34}},
        {"aStart", 6, {2, 3, 4, 6.3}},
        {"aWidth", 6, {3, 5, 7, 11.3}},
        {"aThreshold", 5, {10, 20, 35}},
        {"aSwitch", 2, {0, 1, 1, 1}},
        {"MeasMode", 5, {0, 1}},
        {"Reject", 1, {0, 0, 5}},
        {"Display", 2, {0, 0, 0, 3}},
        {"bSwitch", 1, {0, 1}},
        {"bStart", 1, {5, 8}},
        {"whole", 14, {12, 45, 75, 97}},
        {"segment", 14, {5, 20, 40, 70}},
        {"wideSegment", 4, {10, 30}},
        {"drop", 6, {12, 45, 75, 97}},
        {"drag", 6, {12, 45, 75, 97}},
        {"delete", 5, {12, 45, 75, 89}},
        {"restore", 7, {}},
        {"flip", 6, {}},
        {"cursors", 5, {20, 33, 61}},
        {"save", 12, {3, 4}},
        {"open", 14, {0, 1, 2, 3, 3, 4, 4}},
        {"other", 8, {}},
        {"channel", 6, {0, 1}},
        {"unit", 4, {0, 1}},
        {"logic", 4, {0, 1, 2, 3}},
        {"accuracy", 2, {0, 1}},
        {"instrument", 3, {0, 81, 82, 92}},
    };
    return habits;
}

EvaluationWalk::~EvaluationWalk() {
    CurrentInstrument() = {};
}

QString EvaluationWalk::PathOf(int number) const {
    return m_folder.filePath(QString("%1.scan").arg(number));
}

void EvaluationWalk::Begin() {
    int number = 0;
    for (const RecordedFile& recorded : m_recorded) {
        QFile file(PathOf(number));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(recorded.Bytes);
        m_files[number].Known = &recorded.Known;
        m_files[number++].Chosen = recorded.Chosen;
    }
    for (Shown& at : m_shown) {
        at.Window = MakeWindow();
        GetAppPreferences().MeasUnit =
            m_case.Imperial ? LengthUnit::Inches : LengthUnit::Millimetres;
        EXPECT_FALSE(Open(at, 0));
    }
}

std::optional<Fault> EvaluationWalk::Open(Shown& at, int number) {
    if (!m_files.contains(number))
        return {};
    const bool inches = GetAppPreferences().MeasUnit == LengthUnit::Inches;
    const ResultCode right = inches == m_case.Imperial ? ResultCode::Ok
                             : inches                  ? ResultCode::FileIsMetric
                                                       : ResultCode::FileIsImperial;
    const ResultCode result = at.Window->Open(PathOf(number));
    if (result != right)
        return Fault{"opening a " + m_files[number].Known->Kind,
                     QString("it ends with %1, and %2 is right").arg(int(result)).arg(int(right))};
    if (right != ResultCode::Ok)
        return {};
    Notes& notes = m_files[number];
    for (size_t channel = notes.Channels.size(); channel < notes.Known->Settings.size();
         ++channel) { // nobody has changed it yet
        const ParamValues values = ValuesOf(at.Window->SettingsAt({.Channel = channel}));
        notes.Channels.push_back({values, values});
    }
    at.Has = notes;
    return {};
}

const ParamValues& EvaluationWalk::ChannelNotes::SetAt(double place) const {
    for (auto piece = Segments.rbegin(); piece != Segments.rend(); ++piece)
        if (place > piece->From && place < piece->To)
            return piece->Set;
    return Whole;
}

/// Segments lie beside or inside each other: at the edge of another one a new one ends.
double EvaluationWalk::ChannelNotes::EndOfSegment(double start, double end) const {
    for (const Piece& other : Segments) {
        if (std::abs(other.From - start) < 3 || std::abs(other.To - start) < 3)
            return start;
        for (const double edge : {other.From, other.To})
            if (edge > start)
                end = std::min(end, edge);
    }
    return end;
}

/// Types what he has in mind into the settings of the whole channel, or of a new segment.
void EvaluationWalk::ChangeSettings(Shown& at, EvaluationWindow::Change change) {
    ChannelNotes& notes = at.Has.Channels[change.Channel];
    const bool hasLevel = HasLevel(at.Has.Chosen, change.Channel);
    if (hasLevel && change.End)
        return; // segments aren't offered
    if (change.End)
        change.End = notes.EndOfSegment(change.Place, *change.End);
    if (change.End && *change.End < change.Place + 3)
        return; // there is no room for it
    change.Wanted = std::exchange(m_inMind, {});
    change.Surface = std::exchange(m_surfaceInMind, {});
    ParamValues set = change.End || at.Window->TakesThoseOfThePlace()
                          ? notes.SetAt(change.Place + 0.01)
                          : notes.Whole;
    auto taken = at.Window->Make(change, m_answers);
    if (!taken)
        return;
    if (at.Window->DropsCursors())
        at.Has.Cursors.clear();
    if (hasLevel)
        taken->erase(Param::Gain); // it has moved the level
    taken->merge(set);
    if (hasLevel && taken->at(Param::aSwitch) == 0)
        at.Has.Chosen.erase(StandardLevelChoice); // nothing is left to be brought there
    if (change.End) {
        notes.Segments.push_back({change.Place, *change.End, *taken});
    } else {
        notes.Whole = *taken;
        notes.Segments.clear();
        notes.WholeIsChanged = true;
    }
}

std::optional<Fault> EvaluationWalk::DragGate(Shown& at, size_t channel, double place) {
    const auto moved = at.Window->DragGate(place);
    if (!moved)
        return {};
    ChannelNotes& notes = at.Has.Channels[channel];
    ParamValues& set = notes.SetAt(place);
    notes.WholeIsChanged |= &set == &notes.Whole;
    const CPulrec& settings =
        at.Window->SettingsAt({.Where = {.Along = place}, .Channel = channel});
    const float start = settings.GetParamFloat(Param::aStart);
    const float right = set[Param::aStart] + *moved;
    set[Param::aStart] = start; // the pixels leave the last decimals open
    set[Param::aThreshold] = settings.GetParamFloat(Param::aThreshold);
    if (std::abs(start - right) <= *moved / 8)
        return {};
    return Fault{"a dragged gate in " + at.Has.Known->Kind,
                 QString("it begins at %1, and %2 is right").arg(start).arg(right)};
}

/// With all inside it.
void EvaluationWalk::ChannelNotes::ForgetSegmentAt(double place) {
    const auto inner =
        std::ranges::find_if(Segments.rbegin(), Segments.rend(), [&](const Piece& piece) {
            return place > piece.From && place < piece.To;
        });
    if (inner == Segments.rend())
        return;
    const double from = inner->From, to = inner->To;
    std::erase_if(Segments,
                  [&](const Piece& piece) { return piece.From >= from && piece.To <= to; });
}

/// The table has what its scan shows, and nothing else.
std::optional<Fault> EvaluationWalk::CompareDefects(Shown& at, double limit) {
    constexpr double AtEdge = 1, Near = 0.15; // millimetres
    const auto defects = at.Window->FindDefects(limit, m_answers);
    if (!defects)
        return {};
    for (const SeenPlace& place : at.Window->LookAt()) {
        const double along = place.Where.Along;
        const auto reaches = [&](double more) {
            return std::ranges::find_if(*defects, [&](const EvaluationWindow::Defect& it) {
                return along > it.From - more && along < it.To + more;
            });
        };
        const auto found = reaches(-AtEdge);
        if (found != reaches(AtEdge) || std::abs(place.Depth.value_or(0) - limit) < Near)
            continue;
        ++m_compared;
        const bool isDefect = place.Depth && *place.Depth < limit;
        const bool isListed = found != defects->end();
        const ParamValues& set = at.Has.Channels[place.Channel].SetAt(along);
        if (isListed && !isDefect && set.at(Param::MeasMode) != 0)
            continue; // it lies before the highest echo
        if (isDefect != isListed || (isListed && found->Depth > *place.Depth + Near))
            return Fault{"the defects in " + at.Has.Known->Kind,
                         QString("%1 mm at %2 mm, with a limit of %3: listed as %4")
                             .arg(place.Depth.value_or(-1))
                             .arg(along)
                             .arg(limit)
                             .arg(isListed ? found->Depth : -1)};
    }
    return {};
}

std::optional<Fault> EvaluationWalk::Do(const Step& step) {
    const auto is = [&](const char* what) { return step.What == QLatin1String(what); };
    Shown& at = m_shown[m_at];
    const size_t channel = std::min(m_channel, at.Has.Channels.size() - 1);
    ChannelNotes& notes = at.Has.Channels[channel];
    const double place = step.Value;
    if (const Watched* watched = WatchedCalled(step.What)) {
        const bool inches = watched->IsLength && m_case.Imperial;
        m_inMind[watched->Id] = float(inches ? step.Value / 25.4 : step.Value);
    } else if (const auto button = SurfaceButtons().find(step.What);
               button != SurfaceButtons().end()) {
        m_surfaceInMind = {button->second, step.Value / (m_case.Imperial ? 25.4 : 1)};
    } else if (is("whole") || is("drop")) {
        ChangeSettings(at, {.Channel = channel, .Place = place, .Approve = is("whole")});
    } else if (is("segment") || is("wideSegment")) {
        // Beside the beginning of its strip there is nothing to begin with.
        if (channel == 0 || place > at.Has.Known->ProbeOffsets[channel] + 3)
            ChangeSettings(
                at, {.Channel = channel, .Place = place, .End = place + (is("segment") ? 17 : 52)});
    } else if (is("drag")) {
        return DragGate(at, channel, place);
    } else if (is("delete")) {
        at.Window->DeleteSegmentAt(channel, place);
        notes.ForgetSegmentAt(place);
    } else if (is("restore")) {
        // "Off" does nothing while the whole is as recorded.
        if (notes.WholeIsChanged && at.Window->Restore(channel)) {
            notes = {notes.AsRecorded, notes.AsRecorded};
            if (channel == 0)
                at.Has.Chosen.erase(StandardLevelChoice);
        }
    } else if (is("flip")) {
        at.Window->Flip();
    } else if (is("cursors")) {
        at.Window->MoveCursors(place, place + 30);
        at.Has.Cursors = at.Window->Cursors();
    } else if (is("defects")) {
        return CompareDefects(at, step.Value);
    } else if (is("export")) {
        const QString path = m_folder.filePath("table.csv");
        QFile::remove(path);
        auto fault = ComparePlaces(at, at.Window->Export(path, m_answers));
        if (fault)
            fault->Name.prepend("exported: ");
        return fault;
    } else if (is("save")) {
        at.Window->Save(PathOf(int(step.Value)));
        m_files[int(step.Value)] = at.Has;
    } else if (is("open")) {
        return Open(at, int(step.Value));
    } else if (is("other")) {
        m_at = 1 - m_at;
    } else if (is("channel")) {
        m_channel = size_t(step.Value);
    } else if (is("unit")) {
        GetAppPreferences().MeasUnit = LengthUnit(int(step.Value));
    } else if (is("logic")) {
        GetAppPreferences().SetAScanLogic(int(step.Value));
    } else if (is("accuracy")) {
        GetAppPreferences().SetExtraTOFAccuracy(int(step.Value));
    } else if (is("instrument")) { // is connected meanwhile, or none
        CurrentInstrument() = {};
        CurrentInstrument().HardwareType = int(step.Value) / 10;
        CurrentInstrument().HardwareGeneration = int(step.Value) % 10;
    } else {
        at.Window->Use(step, at.Has.Chosen, m_answers);
    }
    return {};
}

std::optional<Fault> EvaluationWalk::Take(const Step& step) {
    ++m_taken;
    if (auto fault = Do(step))
        return fault;
    QCoreApplication::processEvents();
    for (const Shown& at : m_shown)
        if (const auto fault = Compare(at))
            return fault;
    return {};
}

std::optional<Fault> EvaluationWalk::Compare(const Shown& at) {
    const std::vector<double> cursors = at.Window->Cursors();
    for (size_t i = 0; i < at.Has.Cursors.size(); ++i)
        if (i >= cursors.size() || std::abs(cursors[i] - at.Has.Cursors[i]) > 0.01)
            return Fault{"a cursor elsewhere in " + at.Has.Known->Kind,
                         QString("it was at %1, and is at %2")
                             .arg(at.Has.Cursors[i])
                             .arg(i < cursors.size() ? cursors[i] : -1)};
    if (auto fault = at.Window->Check(at.Has.Chosen))
        return fault;
    return ComparePlaces(at, at.Window->LookAt());
}

std::optional<Fault> EvaluationWalk::ComparePlaces(const Shown& at,
                                                   const std::vector<SeenPlace>& seen) {
    for (const SeenPlace& place : seen) {
        constexpr double AtEdge = 1; // millimetres; a column may belong to either side
        const double along = place.Where.Along;
        const ChannelNotes& notes = at.Has.Channels[place.Channel];
        if (std::ranges::any_of(notes.Segments, [&](const Piece& piece) {
                return std::abs(along - piece.From) < AtEdge || std::abs(along - piece.To) < AtEdge;
            }))
            continue;
        const ParamValues& set = notes.SetAt(along);
        const auto display = DisplayMode(int(set.at(Param::Display)));
        const CPulrec& settings = at.Window->SettingsAt(place);
        for (const Watched& watched : WatchedParams) {
            const float now = settings.GetParamFloat(watched.Id), right = set.at(watched.Id);
            const bool isReadout = watched.Id == Param::MeasValue;
            if (!at.Window->IsSetting(watched.Id) || std::abs(now - right) <= 0.002F ||
                (isReadout && set.at(Param::aSwitch) == 0) || // there is nothing to read
                (watched.Id == Param::Reject && display == DisplayMode::RF)) // it shows all
                continue;
            return Fault{QString("%1 in %2").arg(watched.Name, at.Has.Known->Kind),
                         QString("at %1 mm it was %2, and is %3").arg(along).arg(right).arg(now)};
        }
        const bool hasDepths =
            IsRectified(display) || (display == DisplayMode::RF && at.Has.Known->HalfWave > 0);
        if (!hasDepths || set.at(Param::aSwitch) == 0 || set.at(Param::Reject) > 0 ||
            DacMode(int(set.at(Param::DACMode))) == DacMode::Tcg)
            continue;
        ScanSettings measured =
            SettingsFrom([&](Param param) { return set.at(param); }, m_case.Imperial ? 25.4 : 1);
        measured.AtFlank |= at.Has.Known->AlwaysAtFlank;
        if (display == DisplayMode::RF)
            measured.Kept = OneHalfWave;
        // What is found goes by the height, which isn't that of the gain then.
        const bool hasLevel = HasLevel(at.Has.Chosen, place.Channel);
        const Verdict verdict =
            hasLevel ? Verdict{.IsCertain = true} : Judge(place, *at.Has.Known, measured);
        m_compared += verdict.IsCertain;
        if (verdict.Wrong)
            return verdict.Wrong;
        if (verdict.IsCertain && place.Depth)
            if (auto fault = CompareReadouts(at, place, set, measured))
                return fault;
    }
    return {};
}
