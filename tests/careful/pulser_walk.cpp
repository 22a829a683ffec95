#include "careful/pulser_walk.h"

#include "setup/curve_dialog.h"
#include "setup/param_popup.h"

#include <cmath>
#include <numbers>

namespace {

enum class Kind { Plain, Length, Velocity };

/// The settings that he keeps an eye on, and the popup in which some of them stand.
struct Setting {
    Param Id;
    const char* Name;
    Kind What = Kind::Plain;
    std::optional<PulserButton> Popup = {};
};
/// No parameters, but set all the same: whether a gate has a gain of its own, and the pulse rate is
/// locked.
constexpr Param OwnGainA = Param(300), OwnGainB = Param(301), PrfLock = Param(302);

const Setting Settings[] = {
    {Param::Gain, "Gain"},
    {Param::Range, "Range", Kind::Length},
    {Param::USVelocity, "Velocity", Kind::Velocity},
    {Param::DisplayDelay, "DisplayDelay"},
    {Param::ProbeDelay, "ProbeDelay"},
    {Param::Reject, "Reject"},
    {Param::PulseWidth, "PulseWidth"},
    {Param::PulserMode, "PulserMode"},
    {Param::Damping, "Damping"},
    {Param::PRF, "PRF"},
    {Param::Filter, "Filter"},
    {Param::LowCut, "LowCut"},
    {Param::HighCut, "HighCut"},
    {Param::Display, "Display"},
    {Param::aSwitch, "aSwitch"},
    {Param::aStart, "aStart", Kind::Length},
    {Param::aWidth, "aWidth", Kind::Length},
    {Param::aThreshold, "aThreshold"},
    {Param::bSwitch, "bSwitch"},
    {Param::bStart, "bStart", Kind::Length},
    {Param::bWidth, "bWidth", Kind::Length},
    {Param::bThreshold, "bThreshold"},
    {Param::MeasValue, "MeasValue"},
    {Param::MeasMode, "MeasMode"},
    {Param::Angle, "Angle"},
    {Param::AlarmSwitchA, "AlarmSwitchA"},
    {Param::AlarmLogicA, "AlarmLogicA"},
    {Param::AlarmSwitchB, "AlarmSwitchB"},
    {Param::AlarmLogicB, "AlarmLogicB"},
    {Param::IEActive, "IEActive", Kind::Plain, PulserButton::InterfaceGate},
    {Param::IEStart, "IEStart", Kind::Plain, PulserButton::InterfaceGate},
    {Param::IEEnd, "IEEnd", Kind::Plain, PulserButton::InterfaceGate},
    {Param::IEThreshold, "IEThreshold", Kind::Plain, PulserButton::InterfaceGate},
    {Param::AGain, "AGain", Kind::Plain, PulserButton::GainA},
    {Param::BGain, "BGain", Kind::Plain, PulserButton::GainB},
    {OwnGainA, "OwnGainA"},
    {OwnGainB, "OwnGainB"},
    {PrfLock, "PrfLock"},
    {Param::Averaging, "Averaging", Kind::Plain, PulserButton::Averaging},
    {Param::FiringLevel, "FiringLevel", Kind::Plain, PulserButton::FiringLevel},
    {Param::Thickness, "Thickness", Kind::Length},
    {Param::Diameter, "Diameter", Kind::Length},
    {Param::UseThickness, "UseThickness"},
    {Param::UseDiameter, "UseDiameter"},
    {Param::DACMode, "DACMode"},
    {Param::DACPoints, "DACPoints"},
};

const Setting* SettingCalled(const QString& name) {
    const auto found = std::ranges::find_if(
        Settings, [&](const Setting& setting) { return name == QLatin1String(setting.Name); });
    return found == std::end(Settings) ? nullptr : found;
}
const Setting& SettingOf(Param param) {
    return *std::ranges::find(Settings, param, &Setting::Id);
}

/// The page on which a button can be pressed; -1 for any.
int PageOf(PulserButton button) {
    return button == PulserButton::InterfaceGate      ? CPulrec::BasicsPage
           : button == PulserButton::FiringLevel      ? CPulrec::PulserPage
           : button == PulserButton::PrfLock          ? CPulrec::PulserPage
           : button == PulserButton::MeasurementTools ? CPulrec::MeasurePage
                                                      : -1;
}

/// What else a change is seen to change.
std::vector<Param> FollowersOf(Param param) {
    switch (param) {
    case Param::AGain:
        return {OwnGainA};
    case Param::BGain:
        return {OwnGainB};
    case Param::IEStart:
        return {Param::IEEnd};
    case Param::IEEnd:
        return {Param::IEStart};
    default:
        return {};
    }
}

constexpr const char* Kinds[] = {"", "BScan", "XYSCAN"};

} // namespace

std::span<const Habit> PulserWalk::Habits() {
    static const Habit habits[] = {
        {"water", 8, {0, 3, 8, 10, 13}},
        {"probe", 6, {20, 50, 95, 180, 255}},
        {"wait", 2, {}},
        {"enter", 12, {0, 0, 0, 1, 2}},
        {"restart", 4, {}},
        {"lockPrf", 1, {}},
        {"save", 5, {1, 2}},
        {"open", 5, {1, 2}},
        {"live", 14, {}},
        {"freeze", 4, {}},
        {"viewA", 6, {}},
        {"viewB", 3, {}},
        {"seeInterfaceGate", 5, {}},
        {"ownGainOff", 3, {0, 1}},
        {"curve", 4, {}},
        {"DACMode", 4, {0, 1, 1, 2}},
        {"flat", 1, {}},
        {"tube", 1, {60, 100, 600}},
        {"endless", 1, {}},
        {"wall", 1, {8, 12, 25}},

        {"Gain", 5, {24, 30, 30, 36}},
        {"Range", 6, {10, 20, 50, 100.5, 200}},
        {"Velocity", 4, {3240, 5920, 5920, 5920, 6100}},
        {"DisplayDelay", 4, {0, 1, 4.5}},
        {"ProbeDelay", 4, {0, 1.2, 4.1}},
        {"Reject", 3, {0, 0, 0, 5, 50}},
        {"PulseWidth", 1, {1, 12, 32}},
        {"Damping", 1, {0, 3}},
        {"PRF", 1, {200, 500, 1000}},
        {"Filter", 1, {0, 1}},
        {"LowCut", 1, {0.5, 2}},
        {"HighCut", 1, {8, 15}},
        {"Display", 14, {0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 5, 5}},
        {"aSwitch", 10, {0, 1, 1, 1, 1, 1}},
        {"aStart", 6, {3, 8, 10.2, 17}},
        {"aWidth", 6, {4, 7, 12, 25}},
        {"aThreshold", 3, {15, 20, 35}},
        {"bSwitch", 5, {0, 1, 1}},
        {"bStart", 3, {5, 20, 30.5}},
        {"bWidth", 3, {5, 8, 12}},
        {"bThreshold", 1, {10, 40}},
        {"MeasValue", 2, {1, 2, 6}},
        {"MeasMode", 4, {0, 1, 1, 1, 1, 1, 3}},
        {"Angle", 2, {0, 0, 45, 60}},
        {"AlarmSwitchA", 1, {0, 1}},
        {"AlarmLogicA", 1, {0, 1}},
        {"IEActive", 10, {0, 1, 1}},
        {"IEStart", 5, {5, 8, 12.5}},
        {"IEEnd", 5, {10, 15, 20, 22}},
        {"IEThreshold", 2, {10, 20, 50}},
        {"AGain", 3, {18, 30, 36}},
        {"BGain", 2, {24, 36}},
        {"Averaging", 1, {0, 4}},
        {"FiringLevel", 1, {5, 14}},
    };
    return habits;
}

/// Counts the records that it has heard.
struct PulserWalk::Screen : CPulrecDlg {
    intptr_t OnMessage(const Message& message) override {
        const intptr_t answer = CPulrecDlg::OnMessage(message);
        Records += message.id == MessageId::AScanData;
        return answer;
    }
    int Records = 0;
};

PulserWalk::PulserWalk(const LiveCase& live)
    : m_case(live), m_instrument({.Generation = live.Generation}) {
    if (live.Imperial) {
        GetAppPreferences().MeasUnit = LengthUnit::Inches;
        m_house.channels.Allocate(1, ChannelKind::Live);
    }
    m_instrument.Simulator.Order(QStringLiteral("hurry on"));
    m_instrument.Simulator.Order(QStringLiteral("probe 20"));
    Enter({});
    for (const auto& [what, value] : Walk{{"Velocity", 5920},
                                          {"Range", 50},
                                          {"DisplayDelay", 0},
                                          {"aStart", 3},
                                          {"aWidth", 12},
                                          {"aSwitch", 1},
                                          {"MeasMode", 1},
                                          {"MeasValue", 2}})
        Do({what, value});
    Listen(4);
    ReadAnew();
}

PulserWalk::~PulserWalk() = default;

CPulrec& PulserWalk::Channel() const {
    return GetActivePulrec();
}

float PulserWalk::Shown(Param param) const {
    return param == OwnGainA   ? Channel().AGainOn
           : param == OwnGainB ? Channel().BGainOn
           : param == PrfLock  ? !Channel().PrfEnabled
                               : Channel().GetParamFloat(param);
}

double PulserWalk::Real(Param param) const {
    const auto known = m_memory.Set.find(param);
    const float value = known != m_memory.Set.end() ? known->second : Shown(param);
    return double(value) * (SettingOf(param).What == Kind::Plain ? 1 : Unit());
}

// --- What he does

void PulserWalk::Enter(const QString& kind) {
    m_kind = kind;
    m_memory = m_kinds[kind];
    LoadScanTypeSettings(kind);
    m_screen = std::make_unique<Screen>();
    m_screen->SetUp({});
    m_screen->show();
    if (!m_memory.Set.empty())
        return;
    for (const auto& [what, value] : Walk{{"Velocity", 5920},
                                          {"Range", 50},
                                          {"DisplayDelay", 0},
                                          {"aSwitch", 1},
                                          {"aStart", 3},
                                          {"aWidth", 12},
                                          {"MeasMode", 1},
                                          {"MeasValue", 2}})
        Do({what, value});
    Listen(4);
    ReadAnew();
}

void PulserWalk::Leave() {
    m_kinds[m_kind] = m_memory;
    m_screen.reset();
}

bool PulserWalk::Listen(int records) {
    const bool heard = WaitUntil(
        [&, enough = m_screen->Records + records] { return m_screen->Records >= enough; }, 3000);
    PulserOperator::Settle();
    return heard;
}

/// The control that shows the parameter; its page or popup is opened for that.
CParamControl* PulserWalk::Find(Param param) {
    const auto shown = [&]() -> CParamControl* {
        for (auto* control : m_screen->findChildren<CParamControl*>())
            if (control->isVisible() && control->isEnabled() && control->GetParam() &&
                control->GetParam()->Id() == param)
                return control;
        return nullptr;
    };
    if (const auto popup = SettingOf(param).Popup)
        return Press(*popup) ? shown() : nullptr;
    if (auto* control = shown())
        return control;
    auto& menu = m_screen->Control<CMenuControl>(1024);
    if (!menu.isVisible() || !menu.isEnabled())
        return nullptr;
    for (int page = 0; page < CMenuControl::PageCount; ++page)
        for (int slot = 0; slot < CPulrec::PageSlots; ++slot)
            if (Channel().PageParam(page, slot) == param) {
                menu.SelectPage(page);
                PulserOperator::Settle();
                return shown();
            }
    return nullptr;
}

bool PulserWalk::Press(PulserButton button) {
    if (const int page = PageOf(button); page >= 0) {
        auto& menu = m_screen->Control<CMenuControl>(1024);
        if (!menu.isVisible() || !menu.isEnabled())
            return false;
        menu.SelectPage(page);
        PulserOperator::Settle();
    }
    auto& control = m_screen->Control<QAbstractButton>(int(button));
    if (!control.isVisible() || !control.isEnabled())
        return false;
    control.click();
    PulserOperator::Settle();
    return true;
}

bool PulserWalk::Type(Param param, double value) {
    CParamControl* control = Find(param);
    if (!control || !control->GetParam()->IsEnabled())
        return false;
    CPulrecParam& chosen = *control->GetParam();
    if (!chosen.IsNumeric()) {
        for (int step = 0; step < chosen.ItemCount() && chosen.GetValue() != float(value); ++step) {
            control->OnStepUp();
            PulserOperator::Settle();
            control = Find(param);
            if (!control)
                return true;
        }
        return true;
    }
    const double inUnit = SettingOf(param).What == Kind::Plain ? value : value / Unit();
    const float typed = chosen.RoundTyped(float(inUnit));
    if (typed < chosen.Min() - 0.0001F || typed > chosen.Max() + 0.0001F)
        return false; // the keypad says so
    control->ChangeValue(typed);
    return true;
}

bool PulserWalk::Save(int number) {
    const QString path = m_folder.filePath(QString("%1.prms").arg(number));
    if (!m_screen->Control<QAbstractButton>(int(PulserButton::Save)).isEnabled())
        return false;
    m_files.erase(number);
    QFile::remove(path);
    m_answers.File = path;
    if (!Press(PulserButton::Save) || !QFile::exists(path))
        return false;
    Memory& notes = m_files[number] = m_memory;
    if (Choice(Param::IEActive) == 0)
        notes.Curve.EchoBehind.reset();
    for (const Setting& setting : Settings)
        if (const auto set = notes.Set.find(setting.Id);
            set != notes.Set.end() && IsHidden(setting.Id)) {
            notes.Hidden[setting.Id] = {set->second, Shown(setting.Id)};
            notes.Set.erase(set);
        }
    return true;
}

bool PulserWalk::Open(int number) {
    if (!m_files.contains(number))
        return false;
    m_answers.File = m_folder.filePath(QString("%1.prms").arg(number));
    if (!Press(PulserButton::Open))
        return false;
    m_memory = m_files[number];
    return true;
}

/// Through the first echoes of the back wall, whose level he knows.
bool PulserWalk::RecordCurve() {
    const PulserOperator at{m_screen.get()};
    const double surface = m_plate.WaterPath * 2000 / 1480;
    const bool usual = Choice(Param::IEActive) == 1 ? surface > Shown(Param::IEStart) + 0.5 &&
                                                          surface < Shown(Param::IEEnd) - 0.5
                                                    : surface == 0;
    if (m_place != 20 || !usual || Channel().Freeze != FreezeMode::Live ||
        Channel().GetDisplayMode() != DisplayMode::FullWave || Choice(Param::DACMode) != 0 ||
        Choice(Param::aSwitch) == 0 || IsGateViewed(Channel(), 0) || IsGateViewed(Channel(), 1) ||
        std::abs(Real(Param::USVelocity) - m_plate.Velocity) > 5 || Real(Param::Range) < 45 ||
        Real(Param::Reject) > 0 || !Type(Param::aWidth, 6))
        return false;
    if (Choice(Param::IEActive) == 0 &&
        (Real(Param::DisplayDelay) > 1 || Real(Param::ProbeDelay) > 0))
        return false;
    const auto mode = [&](DacMode wanted) {
        for (int step = 0; step < 4 && Channel().GetDacMode() != wanted; ++step)
            if (CParamControl* control = Find(Param::DACMode))
                control->OnStepUp(), PulserOperator::Settle();
        return Channel().GetDacMode() == wanted;
    };
    if (!mode(DacMode::Recording))
        return false;
    while (Choice(Param::DACPoints) > 0)
        Type(Param::DACPoints, Choice(Param::DACPoints) - 1);
    for (const int echo : {1, 2, 3}) {
        Type(Param::aStart, 12 * echo - 3);
        Listen(3);
        Find(Param::DACPoints)->OnStepUp();
        if (!at.ConfirmDacPoint()) {
            at.Keys({Qt::Key_Escape});
            return true;
        }
    }
    Type(Param::aStart, 9);
    return mode(DacMode::Curve);
}

bool PulserWalk::Do(const Step& step) {
    const auto is = [&](const char* what) { return step.What == QLatin1String(what); };
    const auto order = [&](const QString& text) {
        m_instrument.Simulator.Order(text);
        return true;
    };
    const auto surface = [&](int choice) {
        m_answers.Surface = choice;
        m_answers.SurfaceSize = float(step.Value / Unit());
        return Press(PulserButton::MeasurementTools);
    };
    m_answers.File.clear();
    if (const auto* popup = m_screen->findChild<CParamPopup*>(); popup && popup->isVisible())
        QTest::keyClick(m_screen.get(), Qt::Key_Return);
    if (const Setting* setting = SettingCalled(step.What))
        return Type(setting->Id, step.Value);
    if (is("water")) {
        m_plate.WaterPath = step.Value;
        return order(QString("water %1").arg(step.Value));
    }
    if (is("probe")) {
        m_place = step.Value;
        return order(QString("probe %1").arg(step.Value));
    }
    if (is("enter")) {
        if (!Press(PulserButton::Close) || m_screen->isVisible())
            return false;
        Leave();
        Enter(QLatin1String(Kinds[int(step.Value)]));
        return true;
    }
    if (is("restart")) {
        if (!Press(PulserButton::Close) || m_screen->isVisible())
            return false;
        Leave();
        m_house.channels.Allocate(FewestChannelEntries, ChannelKind::Live);
        Enter(m_kind);
        return true;
    }
    if (is("lockPrf"))
        return Press(PulserButton::PrfLock);
    if (is("save"))
        return Save(int(step.Value));
    if (is("open"))
        return Open(int(step.Value));
    if (is("live")) {
        if (Channel().Freeze == FreezeMode::Live)
            return false;
        for (int press = 0; press < 3 && Channel().Freeze != FreezeMode::Live; ++press)
            Press(PulserButton::Freeze);
        return true;
    }
    if (is("freeze"))
        return Press(PulserButton::Freeze);
    if (is("viewA"))
        return Press(PulserButton::ViewA);
    if (is("viewB"))
        return Press(PulserButton::ViewB);
    if (is("ownGainOff")) {
        if (!Press(step.Value == 0 ? PulserButton::GainA : PulserButton::GainB))
            return false;
        auto* popup = m_screen->findChild<CParamPopup*>();
        popup->Control<QAbstractButton>(CParamPopup::OffButton).click();
        return true;
    }
    if (is("curve"))
        return RecordCurve();
    if (is("flat"))
        return surface(CCurveDlg::Flat);
    if (is("tube"))
        return surface(CCurveDlg::Curved);
    if (is("endless"))
        return surface(CCurveDlg::Endless);
    if (is("wall"))
        return surface(CCurveDlg::Walled);
    if (is("seeInterfaceGate"))
        return Press(PulserButton::InterfaceGate);
    return is("wait");
}

// --- What he remembers

/// Whether a mode, a view or a limit shows something else there for a while.
bool PulserWalk::IsHidden(Param param) const {
    const CPulrec& channel = Channel();
    const bool followsEcho = Choice(Param::IEActive) == 1;
    const DisplayMode display = channel.GetDisplayMode();
    const bool viewsA = IsGateViewed(channel, 0), viewsB = IsGateViewed(channel, 1);
    if (param == PrfLock)
        return false;
    if (param == OwnGainA || param == OwnGainB)
        return !channel.CanUseGateGain(param == OwnGainA ? CPulrec::BitGateA : CPulrec::BitGateB);
    switch (param) {
    case Param::DisplayDelay:
        return followsEcho || viewsA || viewsB;
    case Param::ProbeDelay:
        return followsEcho;
    case Param::Range:
        return viewsA || viewsB;
    case Param::aStart:
        return viewsA && followsEcho;
    case Param::bStart:
        return viewsB && followsEcho;
    case Param::aSwitch:
    case Param::bSwitch:
        return display == DisplayMode::Logarithmic;
    case Param::Reject:
        return display == DisplayMode::Logarithmic || display == DisplayMode::RF;
    case Param::MeasValue:
        if (Choice(Param::aSwitch) == 0) // all that he chooses is measured there
            return true;
        [[fallthrough]];
    case Param::MeasMode:
        return display == DisplayMode::Logarithmic || channel.GetDacMode() == DacMode::Recording;
    case Param::AGain:
        return !channel.AGainOn || IsHidden(OwnGainA);
    case Param::BGain:
        return !channel.BGainOn || IsHidden(OwnGainB);
    case Param::UseThickness:
        return Choice(Param::UseDiameter) != 0;
    case Param::LowCut:
    case Param::HighCut: // each ends where the other begins
        return Real(Param::LowCut) > Real(Param::HighCut) - 0.15;
    case Param::Thickness:
        return Choice(Param::UseDiameter) != 0 &&
               Real(Param::Thickness) > Real(Param::Diameter) / 2;
    case Param::IEStart:
    case Param::IEEnd: { // nowhere to be seen, or cut to a display that is shorter
        if (!followsEcho && !channel.IEGateDisplayed)
            return true;
        const double search = Real(Param::IEEnd) - Real(Param::IEStart);
        return search > Real(Param::Range) * 2000 / Real(Param::USVelocity) - 0.02;
    }
    default:
        return false;
    }
}

void PulserWalk::ReadAnew() {
    m_memory = {};
    LearnWhatAppears();
}

void PulserWalk::LearnWhatAppears() {
    for (const Setting& setting : Settings) {
        if (!IsHidden(setting.Id)) {
            m_memory.Set.insert({setting.Id, Shown(setting.Id)});
            m_memory.Hidden.erase(setting.Id);
        } else if (const auto hidden = m_memory.Hidden.find(setting.Id);
                   hidden != m_memory.Hidden.end()) {
            hidden->second.InItsPlace = Shown(setting.Id);
        }
    }
}

/// What he has changed himself.
void PulserWalk::Note(const Step& step) {
    const auto note = [this](Param param) {
        m_memory.Set[param] = Shown(param);
        m_memory.Hidden.erase(param);
    };
    if (const Setting* setting = SettingCalled(step.What)) {
        // While points are recorded the readout is the program's; who knows what is meant then?
        const bool isReadout = setting->Id == Param::MeasValue || setting->Id == Param::MeasMode;
        if (isReadout && Channel().GetDacMode() == DacMode::Recording)
            m_memory.Set.erase(setting->Id);
        else
            note(setting->Id);
        for (const Param follower : FollowersOf(setting->Id))
            if (IsHidden(follower))
                m_memory.Set.erase(follower);
            else
                note(follower);
    } else if (step.What == "curve") {
        for (const Param param : {Param::DACMode, Param::DACPoints, Param::aStart, Param::aWidth})
            note(param);
        m_memory.Curve = {m_plate.WaterPath * 2000 / 1480, {}};
    } else if (step.What == "lockPrf") {
        note(PrfLock);
    } else if (step.What == "ownGainOff") {
        note(step.Value == 0 ? OwnGainA : OwnGainB);
    } else if (const QStringList surface = {"flat", "tube", "endless", "wall"};
               surface.contains(step.What)) {
        note(Param::UseDiameter);
        if (step.What == "tube") {
            note(Param::Diameter);
        } else if (step.What != "flat") {
            note(Param::UseThickness);
            if (step.What == "wall")
                note(Param::Thickness);
        }
    }
}

// --- What he sees

std::optional<Fault> PulserWalk::Take(const Step& step) {
    m_answers.TakeTold();
    if (!Do(step))
        return {};
    ++m_taken;
    Note(step);
    if (!Listen(4)) {
        ReadAnew();
        return Fault{QString("no A-scan after %1").arg(step.What), {}};
    }
    if (qEnvironmentVariableIsSet("CAREFUL_TALK")) {
        QString shown;
        for (const Setting& setting : Settings)
            if (const float value = Shown(setting.Id);
                std::exchange(m_shown[setting.Id], value) != value)
                shown += QString(" %1=%2").arg(QLatin1String(setting.Name)).arg(value);
        std::printf("   now%s\n", qUtf8Printable(shown));
    }
    FollowCurve();
    std::optional<Fault> fault = Look(step);
    for (int patience = 12; fault && patience > 0;
         --patience) { // records of before may be under way
        Listen(1);
        QThread::msleep(5);
        fault = Look(step);
    }
    if (fault)
        ReadAnew();
    else
        LearnWhatAppears();
    return fault;
}

std::optional<Fault> PulserWalk::Look(const Step& step) {
    if (auto fault = CompareSettings(step))
        return fault;
    return CompareReadouts();
}

std::optional<Fault> PulserWalk::CompareSettings(const Step& step) const {
    if (Shown(Param::LowCut) >= Shown(Param::HighCut))
        return Fault{QString("LowCut above HighCut after %1").arg(step.What),
                     QString("%1 and %2").arg(Shown(Param::LowCut)).arg(Shown(Param::HighCut))};
    for (const Setting& setting : Settings) {
        if (IsHidden(setting.Id))
            continue;
        const float shown = Shown(setting.Id);
        const auto is = [shown](float value) { return std::abs(shown - value) <= 0.002F; };
        const auto set = m_memory.Set.find(setting.Id);
        const auto hidden = m_memory.Hidden.find(setting.Id);
        // The latest echo of the surface may have come in this step, or none.
        const bool isEcho =
            (setting.Id == Param::DisplayDelay || setting.Id == Param::ProbeDelay) &&
            shown >= Shown(Param::IEStart) - 0.1F && shown <= Shown(Param::IEEnd) + 0.1F;
        QString right;
        if (set != m_memory.Set.end() && !is(set->second))
            right = QString::number(set->second);
        else if (hidden != m_memory.Hidden.end() && !is(hidden->second.Before) &&
                 !is(hidden->second.InItsPlace) && !isEcho)
            right = QString("%1 or %2").arg(hidden->second.Before).arg(hidden->second.InItsPlace);
        if (!right.isEmpty())
            return Fault{QString("%1 after %2").arg(QLatin1String(setting.Name), step.What),
                         QString("it was %1, and is %2").arg(right).arg(shown)};
    }
    return {};
}

View PulserWalk::CurrentView() const {
    const int pulse = Choice(Param::PulseWidth);
    return {.From = Real(Param::DisplayDelay),
            .To = 0,
            .Velocity = Real(Param::USVelocity),
            .PulseWidth = pulse < 2 ? 100.0 : 50.0 + 5 * (pulse - 2),
            .Gain = Real(Param::Gain)};
}

Finding PulserWalk::InterfaceEcho() const {
    const Gate search{Shown(Param::IEStart), Shown(Param::IEEnd), Real(Param::IEThreshold)};
    return FirstIn(search, CurrentView(), CSpecimen(m_plate, 1).Echoes(m_place));
}

/// It keeps its distance behind the interface echo. What the gate finds first after he recorded the
/// curve without it leaves it where it is: on its echoes, unless the water has changed.
void PulserWalk::FollowCurve() {
    auto& [surface, behind] = m_memory.Curve;
    if (!surface || Choice(Param::IEActive) == 0 || Channel().Freeze != FreezeMode::Live)
        return;
    const Finding echo = InterfaceEcho();
    if (echo.What == Finding::Doubtful)
        surface.reset();
    else if (echo.What == Finding::Echo && !behind)
        behind = echo.Time - *surface;
    else if (echo.What == Finding::Echo)
        surface = echo.Time - *behind;
}

/// In percent at 30 dB, for an echo that comes at this time. Each echo of the back wall is lower by
/// the same factor, and he has recorded three.
double PulserWalk::LevelOfCurve(double time) const {
    const double depth = (time - *m_memory.Curve.Surface) * m_plate.Velocity / 2000;
    const double place = std::clamp(depth / m_plate.Thickness - 1, 0.0, 2.0);
    const double before = std::floor(place);
    return 80 * std::pow(0.62, before) * (1 - (1 - 0.62) * (place - before));
}

std::optional<Fault> PulserWalk::CompareReadouts() {
    const CPulrec& channel = Channel();
    if (channel.Freeze != FreezeMode::Live || !channel.CurrentAScan().Evaluated ||
        channel.GetDisplayMode() != DisplayMode::FullWave ||
        channel.GetDacMode() == DacMode::Recording) // then gate A's gain is the program's
        return {};
    View view = CurrentView();
    double surface = Real(Param::ProbeDelay);
    if (Choice(Param::IEActive) == 1) {
        const Finding echo = InterfaceEcho();
        if (echo.What == Finding::Nothing) {
            const auto depth =
                channel.FormatReadout(channel.CurrentAScan(), ReadoutKind::SoundPathA);
            if (depth && depth->Value >= 0)
                return Fault{"s(A) without a surface", QString("it reads %1").arg(depth->Text)};
        }
        if (echo.What != Finding::Echo)
            return {};
        surface = view.From = echo.Time;
    }
    view.To = view.From + view.TimeOf(Real(Param::Range));
    for (const int gate : {0, 1})
        if (auto fault = CompareGate(gate, view, surface))
            return fault;
    return {};
}

std::optional<Fault> PulserWalk::CompareGate(int number, const View& screen, double surface) {
    const CPulrec& channel = Channel();
    const bool a = number == 0;
    if (Choice(a ? Param::aSwitch : Param::bSwitch) == 0)
        return {};
    View view = screen;
    const auto timeOf = [&](double path) { return surface + view.TimeOf(path); };
    const double start = Real(a ? Param::aStart : Param::bStart);
    const double end = start + Real(a ? Param::aWidth : Param::bWidth);
    const Gate gate{timeOf(start), timeOf(end), Real(a ? Param::aThreshold : Param::bThreshold)};
    double shownRange = Real(Param::Range);
    for (const int viewed : {0, 1})
        if (IsGateViewed(channel, viewed)) {
            const double from = Real(viewed == 0 ? Param::aStart : Param::bStart);
            shownRange = Real(viewed == 0 ? Param::aWidth : Param::bWidth);
            view.From = timeOf(from);
            view.To = timeOf(from + shownRange);
        }
    const auto hasOwnGain = [&](bool gateA) {
        return Choice(gateA ? Param::aSwitch : Param::bSwitch) != 0 &&
               Real(gateA ? OwnGainA : OwnGainB) != 0;
    };
    if (hasOwnGain(a))
        view.Gain = Real(a ? Param::AGain : Param::BGain);
    if (hasOwnGain(!a))
        return {}; // the other gate's gain may reach into this one

    const Finding echo = HighestIn(gate, view, CSpecimen(m_plate, 1).Echoes(m_place));
    const int mode = Choice(Param::MeasMode);
    if (echo.What != Finding::Echo || mode > 1 ||
        echo.Height < std::max(gate.Threshold, 1.2 * Real(Param::Reject)))
        return {};
    const auto readout = [&](ReadoutKind ofA, ReadoutKind ofB) {
        const auto read = channel.FormatReadout(channel.CurrentAScan(), a ? ofA : ofB);
        return read ? double(read->Value) : -1;
    };
    const auto fault = [&](const char* what, double read, double right) {
        QString name = QString("%1(%2)").arg(QLatin1String(what), a ? "A" : "B");
        if (Choice(Param::IEActive) == 1)
            name += " behind water";
        if (IsGateViewed(channel, 0) || IsGateViewed(channel, 1))
            name += " in a gate view";
        return Fault{name, QString("it reads %1, and %2 is right").arg(read).arg(right)};
    };
    ++m_compared;
    const double path = readout(ReadoutKind::SoundPathA, ReadoutKind::SoundPathB) * Unit();
    const double right = view.PathOf(echo.Time - surface);
    const double sample = shownRange / 400;
    const double flank = view.PathOf(view.EchoReach()); // so far it may lie before the peak
    const double tolerance = 1.5 * sample + 0.05;
    if (path < right - (mode == 0 ? flank : 0) - tolerance || path > right + tolerance + flank)
        return fault("s", path, right);
    if (path > right + tolerance && mode == 1) // a higher echo's flank lies further before its peak
        return fault("from the surface's flank, s", path, right);
    if (const double angle = Real(Param::Angle) * std::numbers::pi / 180;
        a && mode == 1 && angle > 0 && Choice(Param::UseDiameter) == 0) {
        double depth = right * std::cos(angle);
        if (const double wall = Real(Param::Thickness); Choice(Param::UseThickness) != 0) {
            depth = std::fmod(depth, 2 * wall); // down and up again
            depth = depth > wall ? 2 * wall - depth : depth;
        }
        const double reads = readout(ReadoutKind::DepthA, ReadoutKind::DepthB) * Unit();
        if (std::abs(reads - depth) > tolerance + (path > right + tolerance ? flank : 0))
            return fault("t", reads, depth);
        const double along = readout(ReadoutKind::SurfaceDistanceA, ReadoutKind::SurfaceDistanceB);
        if (std::abs(along * Unit() - right * std::sin(angle)) > tolerance + flank)
            return fault("a", along * Unit(), right * std::sin(angle));
    }

    const DacMode dac = channel.GetDacMode();
    const bool hasCurve = m_memory.Curve.Surface.has_value();
    const double onCurve = hasCurve ? LevelOfCurve(echo.Time) : 0;
    double high = echo.Height;
    if (dac == DacMode::Tcg) {
        if (!hasCurve)
            return {};
        high *= 80 / onCurve;
    }
    const double height = readout(ReadoutKind::HeightA, ReadoutKind::HeightB);
    if (high < 190 && !(std::abs(20 * std::log10(height / high)) < 0.5 + 5 / echo.Height))
        return fault("H", height, high);
    if (dac == DacMode::Curve && hasCurve) {
        const double level = readout(ReadoutKind::CurveLevelA, ReadoutKind::CurveLevelB);
        const double known = 20 * std::log10(echo.Height / onCurve) - (view.Gain - 30);
        if (std::abs(level - known) > 0.8)
            return fault("dVC", level, known);
    }
    return {};
}
