#include "careful/views_walk.h"

#include "setup/multi_ascan/multi_ascan_dialog.h"
#include "setup/multi_ascan/option_selector.h"
#include "views/strips/multi/live_multi_ascan.h"

namespace {

/// What can be set in a view by itself.
constexpr Param ViewParams[] = {Param::Gain,    Param::DisplayDelay, Param::Range,
                                Param::Display, Param::MeasValue,    Param::aSwitch,
                                Param::aStart,  Param::aWidth,       Param::aThreshold};

} // namespace

std::span<const Habit> ViewsWalk::Habits() {
    static const Habit habits[] = {
        {"probe", 8, {20, 50, 95, 180, 255}},
        {"next", 10, {}},
        {"back", 8, {}},
        {"other", 3, {ScansResult::BScan, ScansResult::Tofd, ScansResult::FDBScan}},
        {"openChannel", 3, {ScansResult::BScan, ScansResult::Tofd, ScansResult::FDBScan}},
        {"restart", 1, {}},
        {"measure", 8, {1, 2}},
        {"views", 4, {2, 3, 4}},
        {"view", 12, {0, 1, 2, 3}},
        {"strip", 3, {1, 2, 4}},
        {"save", 2, {}},
        {"open", 3, {}},
        {"live", 3, {}},
        {"freeze", 1, {}},

        {"Gain", 6, {24, 30, 36}},
        {"Range", 8, {8, 12, 25, 50, 100}},
        {"DisplayDelay", 6, {0, 1, 3, 6}},
        {"ProbeDelay", 1, {0, 0.5}},
        {"Display", 3, {0, 0, 3}},
        {"MeasValue", 2, {1, 2, 6}},
        {"MeasMode", 1, {0, 1}},
        {"aSwitch", 3, {0, 1, 1}},
        {"aStart", 6, {3, 8, 10, 20}},
        {"aWidth", 4, {4, 7, 12}},
        {"aThreshold", 2, {10, 20}},
    };
    return habits;
}

ViewsWalk::ViewsWalk(const LiveCase& live) : m_road(live), m_wide(GetActivePulrec()) {
    GetAppPreferences().SetDefaultFolder(ScanStage::MultiAScan, m_folder.path());
    Begin();
    for (const Step& step : Walk{{"Velocity", 5920},
                                 {"Range", 50},
                                 {"DisplayDelay", 0},
                                 {"aSwitch", 1},
                                 {"aStart", 3},
                                 {"aWidth", 12},
                                 {"MeasMode", 1},
                                 {"MeasValue", 2}})
        Do(step);
    m_wide.ReadAnew();
}

/// From the menu to the wide channel's screen.
void ViewsWalk::Begin() {
    m_road.Leave(OperateResult::Scans);
    m_road.Leave(ScansResult::MultiAScan);
    const Notes known = m_wide.Known;
    m_wide = KnownChannel(GetActivePulrec());
    m_wide.Known = known;
}

// --- What he does

bool ViewsWalk::Set(Param param, double value) {
    const auto typed = float(value / m_wide.UnitOf(param));
    if (auto* screen = m_road.Here<CPulrecDlg>()) {
        if (!PulserHands{*screen}.Type(param, typed))
            return false;
        m_wide.Note(param);
        return true;
    }
    return m_road.Here<CDLG_MultiAscan>() && SetInView(param, typed);
}

bool ViewsWalk::SetInView(Param param, float value) {
    CCTL_MASinglePRAScan& pane = m_road.Here<CDLG_MultiAscan>()->Grid().ActivePane();
    for (int menu = 0; menu < 2; ++menu) {
        if (CParamControl* control = ControlOf(pane, param)) {
            if (!TypeInto(*control, value))
                return false;
            auto& [own, strip, ownBefore] = m_views[m_active];
            const bool isOfWindow = param == Param::DisplayDelay || param == Param::Range;
            for (const Param each : {param, Param::DisplayDelay, Param::Range}) {
                if (each != param && !isOfWindow) // which is set as a whole
                    continue;
                const float now = pane.Channel().GetParamFloat(each);
                const auto set = ownBefore.find(each);
                const bool isAsSet = set != ownBefore.end() && set->second == now;
                if (IsAsInTheWide(each, now) && !isAsSet)
                    own.erase(each); // back with the wide channel, which it follows again
                else
                    own[each] = now;
            }
            return true;
        }
        pane.findChild<QCheckBox*>()->click();
        PulserOperator::Settle();
    }
    return false;
}

bool ViewsWalk::ChooseStrip(int type) {
    auto* screen = m_road.Here<CDLG_MultiAscan>();
    if (!screen)
        return false;
    auto& types = *screen->Grid().ActivePane().findChild<QComboBox*>();
    const int item = types.findData(type);
    if (item < 0)
        return false;
    types.setCurrentIndex(item);
    emit types.activated(item);
    m_views[m_active].Strip = type;
    return true;
}

bool ViewsWalk::ChooseCount(int count) {
    auto* screen = m_road.Here<CDLG_MultiAscan>();
    if (!screen || count == screen->Grid().Count())
        return false;
    const auto buttons = screen->findChildren<CSmallButton*>(); // some of which go with their view
    const int id = CCTL_MultiOptnSelector::FirstButtonId + count - 1;
    (*std::ranges::find(buttons, id, [](auto* button) { return ControlId(button); }))->click();
    PulserOperator::Settle();
    for (View& view : m_views)
        view.OwnBefore = view.Own;
    for (; std::ssize(m_views) > count; m_views.pop_back())
        m_switchedOff.push_back(m_views.back());
    while (std::ssize(m_views) < count)
        if (m_switchedOff.empty()) { // new ones are set up like the last one
            View copy = m_views.back();
            copy.Strip = 1;
            copy.OwnBefore.clear();
            ForgetWhatIsAsInTheWide(copy.Own);
            m_views.push_back(copy);
        } else {
            m_views.push_back(m_switchedOff.back());
            m_switchedOff.pop_back();
        }
    m_active = 0;
    return true;
}

bool ViewsWalk::Measure(int echo) {
    if (m_road.Here<CDLG_MAInsp>())
        return false;
    const auto all = [this](const Walk& parts) {
        return std::ranges::all_of(parts, [this](const Step& part) { return Do(part); });
    };
    const Walk onTheWall = {{"Display", 0},     {"aSwitch", 1},      {"Gain", 30},
                            {"aThreshold", 20}, {"DisplayDelay", 0}, {"Range", 45}};
    if (m_road.Here<CPulrecDlg>()) // there has to be such a part of the wide window
        all(onTheWall), Do({"Range", 50}), Do({"next"});
    return Do({"probe", 20}) && all(onTheWall) && all({{"aStart", 12 * echo - 3.5}, {"aWidth", 7}});
}

/// As it was set there, also while it waits for something.
bool ViewsWalk::IsAsInTheWide(Param param, float value) const {
    const auto set = m_wide.Known.Set.find(param);
    return set != m_wide.Known.Set.end() && set->second == value;
}

/// Which the view follows from then on.
void ViewsWalk::ForgetWhatIsAsInTheWide(std::map<Param, float>& own) const {
    std::erase_if(own, [&](const auto& each) { return IsAsInTheWide(each.first, each.second); });
}

/// The channel of another kind of scan is set up in between, on the same channel of the instrument,
/// and saved for all of them.
bool ViewsWalk::DoSomethingElse(int scan) {
    if (!m_road.Here<CPulrecDlg>() || !m_road.LeaveBy(InstrumentKey::Escape))
        return false;
    m_road.Leave(scan);
    const PulserHands hands{*m_road.Here<CPulrecDlg>()};
    const auto display = scan == ScansResult::FDBScan ? DisplayMode::Spectrum : DisplayMode::RF;
    for (const auto& [param, value] :
         {std::pair(Param::Gain, 24.0F), {Param::aThreshold, 15}, {Param::Display, float(display)}})
        hands.Type(param, value);
    if (!m_channelFiles.contains(scan) &&
        m_road.Told.SaveAs(PathOfChannel(scan), [&] { return hands.Press(PulserButton::Save); })) {
        KnownChannel known(GetActivePulrec());
        known.ReadAnew();
        m_channelFiles[scan] = known.NotesForFile();
    }
    m_road.LeaveBy(InstrumentKey::Escape);
    m_road.Leave(ScansResult::MultiAScan);
    return true;
}

/// As the wide channel.
bool ViewsWalk::OpenChannel(int scan) {
    auto* screen = m_road.Here<CPulrecDlg>();
    const auto file = m_channelFiles.find(scan);
    if (!screen || file == m_channelFiles.end())
        return false;
    m_road.Told.File = PathOfChannel(scan);
    if (!PulserHands{*screen}.Press(PulserButton::Open))
        return false;
    m_wide.Known = file->second;
    return true;
}

bool ViewsWalk::Save() {
    auto* screen = m_road.Here<CDLG_MultiAscan>();
    if (!screen)
        return false;
    const auto press = [&] {
        screen->Control<CSmallButton>(CDLG_MultiAscan::IdSave).click();
        return true;
    };
    if (!m_road.Told.SaveAs(m_folder.filePath("views.lmlt"), press))
        return false;
    m_saved = {m_wide.NotesForFile(), m_views};
    for (View& view : m_saved->Views) {
        ForgetWhatIsAsInTheWide(view.Own);
        view.OwnBefore.clear();
    }
    return true;
}

bool ViewsWalk::Open() {
    auto* screen = m_road.Here<CDLG_MultiAscan>();
    if (!screen || !m_saved)
        return false;
    m_road.Told.File = m_folder.filePath("views.lmlt");
    screen->Control<CSmallButton>(CDLG_MultiAscan::IdOpen).click();
    m_wide.Known = m_saved->Wide;
    m_views = m_saved->Views;
    m_switchedOff.clear();
    m_active = 0;
    return true;
}

bool ViewsWalk::Do(const Step& step) {
    const auto is = [&](const char* what) { return step.What == QLatin1String(what); };
    auto* views = m_road.Here<CDLG_MultiAscan>();
    if (auto* channel = m_road.Here<CPulrecDlg>())
        PulserHands{*channel}.ClosePopup();
    if (const KnownSetting* setting = SettingCalled(step.What))
        return Set(setting->Id, step.Value);
    if (is("probe")) {
        m_sight.Place = step.Value;
        m_road.Order(QString("probe %1").arg(step.Value));
        return true;
    }
    if (is("next"))
        return !m_road.Here<CDLG_MAInsp>() && m_road.LeaveBy(InstrumentKey::F8);
    if (is("back"))
        return m_road.Here<CDLG_MAInsp>() ? m_road.LeaveBy(CLiveLineScreen::IdBack)
                                          : views && m_road.LeaveBy(InstrumentKey::Escape);
    if (is("other"))
        return DoSomethingElse(int(step.Value));
    if (is("openChannel"))
        return OpenChannel(int(step.Value));
    if (is("restart")) {
        m_road.Restart();
        Begin();
        return true;
    }
    if (is("measure")) // an echo of the wall, in the active view
        return Measure(int(step.Value));
    if (is("views"))
        return ChooseCount(int(step.Value));
    if (is("view")) {
        if (!views || step.Value >= views->Grid().Count())
            return false;
        m_active = size_t(step.Value);
        QTest::mouseClick(&views->Grid().Pane(int(m_active)), Qt::LeftButton, {}, {2, 2});
        return true;
    }
    if (is("strip"))
        return ChooseStrip(int(step.Value));
    if (is("save"))
        return Save();
    if (is("open"))
        return Open();
    if (is("freeze") || is("live")) {
        if (!views || (is("live") && GetActivePulrec().Freeze == FreezeMode::Live))
            return false;
        do
            views->Control<CSmallButton>(CDLG_MultiAscan::IdFreeze).click();
        while (is("live") && GetActivePulrec().Freeze != FreezeMode::Live);
        return true;
    }
    return false;
}

// --- What he sees

/// None on the wide channel's screen.
size_t ViewsWalk::ViewsShown() const {
    if (auto* screen = m_road.Here<CDLG_MultiAscan>())
        return size_t(screen->Grid().Count());
    auto* screen = m_road.Here<CDLG_MAInsp>();
    return screen ? screen->Inspection().Strips.size() : 0;
}

CPulrec* ViewsWalk::ChannelOf(size_t view) const {
    if (auto* screen = m_road.Here<CDLG_MultiAscan>())
        return &screen->Grid().Pane(int(view)).Channel();
    if (auto* screen = m_road.Here<CDLG_MAInsp>())
        return &screen->Inspection().Strips[view].Settings();
    return nullptr;
}

int ViewsWalk::StripOf(size_t view) const {
    if (auto* screen = m_road.Here<CDLG_MultiAscan>())
        return screen->Grid().Pane(int(view)).findChild<QComboBox*>()->currentData().toInt();
    return int(m_road.Here<CDLG_MAInsp>()->Inspection().Strips[view].Type());
}

Notes ViewsWalk::Expected(const View& view) const {
    Notes notes = m_wide.Known;
    notes.Hidden.clear();
    for (const auto& [param, value] : view.Own)
        notes.Set[param] = value;
    const auto endOf = [&](const std::map<Param, float>& set) {
        const double range = set.at(Param::Range) * m_wide.Unit();
        return set.at(Param::DisplayDelay) + range * 2000 / m_wide.Real(Param::USVelocity);
    };
    const std::map<Param, float>& wide = m_wide.Known.Set;
    const bool fits = notes.Set[Param::DisplayDelay] >= wide.at(Param::DisplayDelay) - 0.002 &&
                      endOf(notes.Set) <= endOf(wide) + 0.01;
    for (const Param edge : {Param::DisplayDelay, Param::Range})
        if (!fits) // while the wide window has no such part
            notes.Set.erase(edge);
    return notes;
}

std::optional<Fault> ViewsWalk::Look(const QString& after) {
    if (auto fault = m_wide.CompareSettings(after))
        return fault;
    const size_t count = ViewsShown();
    if (count > 0 && count != m_views.size())
        return Fault{QString("the number of views after %1").arg(after), QString::number(count)};
    for (size_t i = 0; i < count; ++i) {
        KnownChannel view(*ChannelOf(i));
        view.Known = Expected(m_views[i]);
        const auto named = [&](Fault fault) {
            fault.Name += m_road.Here<CDLG_MAInsp>() ? " in a strip" : " in a view";
            fault.Details += QString(", in view %1").arg(i + 1);
            return fault;
        };
        if (const auto fault = view.CompareSettings(after))
            return named(*fault);
        const int strip = m_views[i].Strip;
        const bool possible = strip == 1 || (strip == 2 && ChannelOf(i)->IsGateInRange(0)) ||
                              (strip == 4 && view.Choice(Param::Display) == 3);
        if (const int kind = StripOf(i); kind != (possible ? strip : 1))
            return named({QString("the kind of strip after %1").arg(after),
                          QString("it was %1, and is %2").arg(strip).arg(kind)});
        if (const auto fault = view.CompareReadouts(m_sight, m_compared))
            return named(*fault);
    }
    return {};
}

std::optional<Fault> ViewsWalk::Take(const Step& step) {
    if (!Do(step))
        return {};
    if (!m_road.Here<CDLG_MultiAscan>()) {
        m_active = 0; // whichever he had touched
        for (View& view : m_views)
            view.OwnBefore = view.Own;
    }
    ++m_taken;
    m_road.Listen(4);
    std::optional<Fault> fault = Look(step.What);
    for (int patience = 100; fault && patience > 0; --patience) { // records of before may come yet
        m_road.Listen(1);
        QThread::msleep(5);
        fault = Look(step.What);
    }
    if (fault)
        ReadAnew();
    else
        m_wide.LearnWhatAppears();
    return fault;
}

void ViewsWalk::ReadAnew() {
    m_wide.ReadAnew();
    const size_t count = ViewsShown();
    if (count > 0)
        m_views.resize(count);
    for (size_t i = 0; i < count; ++i) {
        m_views[i].Own.clear();
        m_views[i].OwnBefore.clear();
        for (const Param param : ViewParams)
            if (const float value = ChannelOf(i)->GetParamFloat(param);
                value != m_wide.Shown(param))
                m_views[i].Own[param] = value;
        m_views[i].Strip = StripOf(i);
    }
}
