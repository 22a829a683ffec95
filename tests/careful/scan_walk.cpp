#include "careful/scan_walk.h"

#include "careful/answers.h"
#include "careful/pulser_hands.h"
#include "model/preferences.h"
#include "setup/pulser/button_states.h"
#include "setup/pulser/pulrec_dlg.h"
#include "setup/pulser/readiness.h"
#include "support/wait_until.h"

#include <cmath>
#include <numbers>
#include <numeric>

namespace {

/// What he sets before a scan.
struct ScanParam {
    const char* Name;
    Param Id;
    bool IsLength = false;
};
constexpr ScanParam ScanParams[] = {
    {"Gain", Param::Gain},
    {"Range", Param::Range, true},
    {"aStart", Param::aStart, true},
    {"aWidth", Param::aWidth, true},
    {"aThreshold", Param::aThreshold},
    {"MeasMode", Param::MeasMode},
    {"IEActive", Param::IEActive},
    {"IEStart", Param::IEStart},
    {"IEEnd", Param::IEEnd},
    {"ProbeDelay", Param::ProbeDelay},
    {"AGain", Param::AGain},
    {"Angle", Param::Angle},
    {"Averaging", Param::Averaging},
};

/// One habit of a real instrument, and what it means for echoes.
struct RealHabit {
    const char* Order;
    double Cycles = 1, Noise = 0;
};
constexpr RealHabit RealHabits[] = {
    {"perfect"},
    {"habit cycles 1.5", 1.5},
    {"habit cycles 2.5", 2.5},
    {"habit noise 2", 1, 2},
    {"habit noise 4", 1, 4},
    {"habit jitter 0.05"},
    {"habit twice 5"},
    {"habit swapped 7"},
    {"habit clock 300"},
    {"habit settings 300"},
    {"answer 1000"},
    {"habit averages 1"},
    {"habit sides 1"},
    {"habit infront 1"},
    {"habit nobit 1"},
    {"habit deaf 4"},
    {"habit repeated 4"},
};

} // namespace

/// Of an echo whose crest lies at the edge of two samples; each has the whole stretch up to the
/// next one to choose from.
static double KeptOfCrest(const View& shown) {
    const double stretch = 1000 * (shown.To - shown.From) / 400; // nanoseconds
    const double least =
        std::max(0.0, std::cos(std::min(stretch / shown.PulseWidth, 0.5) * std::numbers::pi));
    const int logic = GetAppPreferences().AScanLogic;
    return logic == TraceLogic::Minimum   ? least
           : logic == TraceLogic::Average ? (1 + least) / 2
                                          : 1;
}

ScanSettings SettingsFrom(const std::function<float(Param)>& value, double unit) {
    ScanSettings settings{
        .FollowsSurface = value(Param::IEActive) == 1,
        .Search = {value(Param::IEStart), value(Param::IEEnd), value(Param::IEThreshold)},
        .ProbeDelay = value(Param::ProbeDelay),
        .Angle = value(Param::Angle),
        .GateStart = value(Param::aStart) * unit,
        .GateWidth = value(Param::aWidth) * unit,
        .Threshold = value(Param::aThreshold),
        .AtFlank = value(Param::MeasMode) == 0};
    View& shown = settings.Shown;
    shown.Velocity = value(Param::USVelocity) * unit;
    shown.Gain = value(Param::Gain);
    if (const double pulse = value(Param::PulseWidth); pulse > 1)
        shown.PulseWidth = 50 + 5 * (pulse - 2);
    shown.From = settings.FollowsSurface ? 0 : value(Param::DisplayDelay);
    shown.To = shown.From + shown.TimeOf(value(Param::Range) * unit);
    return settings;
}

std::vector<Habit> ScanWalk::OfRealInstrument() {
    std::vector<double> real(std::size(RealHabits));
    std::iota(real.begin(), real.end(), 0);
    return {{"habit", 8, real}, {"still", 2, {300, 1500}}, {"silence", 2, {300, 1500}}};
}

void ScanWalk::WaitForSettings() const {
    WaitUntil([] { return false; }, 350 + int(m_stillFor.remainingTime()));
}

ScanSettings ScanWalk::SettingsOf(const CPulrec& channel) const {
    ScanSettings settings =
        SettingsFrom([&](Param param) { return channel.GetParamFloat(param); }, m_unit);
    settings.Shown.Cycles = m_cycles;
    settings.Shown.Noise = m_noise * std::pow(10, (settings.Shown.Gain - 30) / 20);
    return settings;
}

std::span<const Habit> ScanWalk::Habits() {
    static const Habit habits[] = {
        {"water", 14, {0, 8, 10, 13}},
        {"scan", 8, {0, 0, 300}},
        {"move", 30, {10, 20, 40, 60, -15}},
        {"end", 3, {}},
        {"save", 10, {}},
        {"open", 12, {}},
        {"flip", 3, {}},
        {"logic", 3, {0, 1, 2, 3}},
        {"accuracy", 2, {0, 1}},
        OpensSettings(),
        {"Gain", 1, {26, 30}},
        {"AGain", 1, {27, 33}},
        {"Averaging", 2, {0, 4, 16}},
        {"ownGainOff", 1, {}},
        {"Range", 1, {25, 50}},
        {"aStart", 1, {2, 4}},
        {"aWidth", 1, {7, 11.3}},
        {"aThreshold", 1, {15, 20}},
        {"MeasMode", 1, {0, 1}},
        {"IEActive", 4, {0, 1, 1, 1}},
        {"IEStart", 1, {5, 8}},
        {"IEEnd", 3, {15, 20}},
        {"viewA", 2, {0, 1}},
    };
    return habits;
}

bool ScanWalk::ViewGateA(bool on) {
    CPulrecDlg screen;
    screen.SetUp({});
    screen.show();
    const CPulrec& channel = screen.Channel();
    if (channel.InGateView() == on || (on && channel.GetParamInt(Param::aSwitch) == 0))
        return false;
    const PulserButton view = IsGateViewed(channel, 1) ? PulserButton::ViewB : PulserButton::ViewA;
    if (!PulserHands{screen}.Press(view)) // it lies outside the display
        return false;
    EXPECT_TRUE(WaitUntil([&] { return screen.Channel().InGateView() == on; }, 5000));
    return true;
}

Habit ScanWalk::OpensSettings() {
    return {"settings",
            4,
            {GateAViewedBehindWater, GateAViewedBehindWater, GateBViewedBehindWater, GateAViewed,
             GateBViewed, LogarithmicBehindWater, RfBehindWater, LogarithmicWithReject,
             CurveBehindWater, TcgOfCurve, ShortRangeBehindWater, SpectrumShown}};
}

/// On the pulser/receiver screen, where he ends the mode that they were saved in. A gate may stay
/// in view.
bool ScanWalk::OpenSettings(int file) {
    const SavedSetUp* saved = SavedInMode(file, m_case);
    if (!saved)
        return false;
    Answers answers;
    CPulrecDlg screen;
    screen.SetUp({});
    screen.show();
    const PulserHands hands{screen};
    answers.File = saved->Path;
    hands.Press(PulserButton::Open);
    for (int press = 0; press < 3 && screen.Channel().Freeze != FreezeMode::Live; ++press)
        hands.Press(PulserButton::Freeze);
    WaitForSettings(); // a range that cuts the interface gate leaves it around the last echo
    return hands.Type(Param::Display, 0) && hands.Type(Param::DACMode, 0);
}

bool ScanWalk::Set(const QString& name, double value) {
    const auto param = std::ranges::find_if(
        ScanParams, [&](const ScanParam& known) { return name == QLatin1String(known.Name); });
    if (param == std::end(ScanParams))
        return false;
    for (CPulrec* channel : Channels()) {
        if (channel->InGateView())
            return false; // he ends that first
        const CPulrecParam& set = channel->At(param->Id);
        const float typed = set.RoundTyped(float(param->IsLength ? value / m_unit : value));
        if (!set.IsEnabled() || typed < set.Min() || typed > set.Max())
            return false;
        channel->ChangeParamValue(param->Id, typed);
    }
    return true;
}

Finding ScanWalk::SurfaceUnder(const ScanSettings& settings, const Leg& leg) const {
    if (leg.Water == 0) // at best a later echo of the plate is taken for one
        return {};
    CSpecimen::Shape wet = m_plate;
    wet.WaterPath = leg.Water;
    return FirstIn(settings.Search, settings.Shown, CSpecimen(wet, 1).Echoes(leg.To, leg.Across));
}

bool ScanWalk::LacksSurface() {
    const ScanSettings settings = SettingsOf(*Channels().front());
    return settings.FollowsSurface &&
           SurfaceUnder(settings, {.To = 50, .Water = m_water}).What != Finding::Echo;
}

/// Without a surface in its gate no A-scan is placed, nor before the scan's start.
bool ScanWalk::HasPlacedAny(const Recording& scan) const {
    if (scan.WayFactor < 0)
        return false;
    const ScanSettings& settings = scan.Settings.front();
    return !settings.FollowsSurface || std::ranges::any_of(scan.Way, [&](const Leg& leg) {
        return !leg.Stands && SurfaceUnder(settings, leg).What == Finding::Echo;
    });
}

bool ScanWalk::Do(const Step& step) {
    const auto is = [&](const char* what) { return step.What == QLatin1String(what); };
    if (is("move") && !m_live)
        Do({"scan"});
    if (is("settings") && m_live && IsScanning())
        End();
    const bool scanning = m_live && IsScanning();
    if (is("water")) {
        m_water = step.Value;
        Order(QString("water %1").arg(m_water));
        if (scanning) {
            WaitUntil([] { return false; }, 30); // records of before are under way
            if (m_live->Way.empty())
                return true;
            Leg here = m_live->Way.back();
            here.From = here.To;
            here.Water = m_water;
            here.Stands = true;
            m_live->Way.push_back(here);
        }
        return true;
    }
    if (is("move")) {
        if (!scanning)
            return false;
        if (m_live->Way.empty()) // until now it has stood at the beginning
            m_live->Way.push_back({.Water = m_waterAtStart, .Stands = true});
        for (Leg& leg : Move(step.Value)) {
            leg.Water = m_water;
            m_live->Way.push_back(leg);
        }
        return true;
    }
    if (is("end") || is("save")) {
        if (!m_live || m_live->Way.empty() || (is("end") && !scanning))
            return false;
        if (scanning)
            End();
        if (is("save")) {
            if (!HasPlacedAny(*m_live))
                return true; // there is nothing to save, and the program says so
            m_path = Save();
            m_saved = m_live;
            m_opened = false;
        }
        return true;
    }
    if (is("open"))
        return !scanning && m_saved && (m_opened = Open(m_path));
    if (is("flip"))
        return m_opened && (Flip(), true);
    if (is("still")) {
        m_stillFor.setRemainingTime(int(step.Value));
        return Order(QString("still %1").arg(step.Value)), true;
    }
    if (is("silence")) { // he waits until it is over
        Order(QStringLiteral("silence on"));
        WaitUntil([] { return false; }, int(step.Value));
        Order(QStringLiteral("silence off"));
        return true;
    }
    if (scanning)
        return false;
    m_live.reset(); // no menu keeps it
    if (is("logic"))
        return GetAppPreferences().SetAScanLogic(int(step.Value)), true;
    if (is("accuracy"))
        return GetAppPreferences().SetExtraTOFAccuracy(int(step.Value)), true;
    m_opened = false;
    Leave();
    if (is("habit")) {
        const RealHabit& habit = RealHabits[size_t(step.Value)];
        const QLatin1String order(habit.Order);
        if (m_hasWorked && order == QLatin1String("habit nobit 1"))
            return false; // one that has told a surface always does
        Order(order);
        if (const bool perfect = step.Value == 0; perfect || habit.Cycles != 1)
            m_cycles = habit.Cycles;
        if (const bool perfect = step.Value == 0; perfect || habit.Noise != 0)
            m_noise = habit.Noise;
        return true;
    }
    m_hasWorked = true;
    if (is("ownGainOff")) {
        for (CPulrec* channel : Channels())
            channel->SetAGainFromGain();
        return true;
    }
    if (is("viewA"))
        return m_mayViewGate && ViewGateA(step.Value != 0);
    if (is("settings")) {
        const bool opened = OpenSettings(int(step.Value));
        SetUpForKind();
        return opened;
    }
    if (!is("scan"))
        return Set(step.What, step.Value) || SetOwn(step);
    if (const CPulrec& channel = *Channels().front(); !m_mayViewGate || IsGateViewed(channel, 1))
        ViewGateA(false);
    for (const CPulrec* channel : Channels())
        if (!UnmetConditions(Needs::SurfaceInAScans, *channel, {}).empty())
            return false; // he is told so before he comes to the scan
    m_silentAtStart = int(step.Value);
    Begin();
    WaitUntil([] { return false; }, m_silentAtStart + 200); // it has seen what he begins with
    m_waterAtStart = m_water;
    m_live = Recording{.Kind = m_kind,
                       .Plate = m_plate,
                       .ProbeOffsets = m_probeOffsets,
                       .WayFactor = m_wayFactor,
                       .AlwaysAtFlank = m_alwaysAtFlank,
                       .HalfWave = m_halfWave};
    for (const CPulrec* channel : Channels()) {
        m_live->Settings.push_back(SettingsOf(*channel));
        m_live->Settings.back().AtFlank |= m_alwaysAtFlank;
        m_live->Settings.back().OnlyGate = channel->InGateView();
        if (channel->AGainOn)
            m_live->Settings.back().GateGain = channel->GetParamFloat(Param::AGain);
        m_live->Settings.back().Kept =
            m_halfWave > 0 ? OneHalfWave : KeptOfCrest(m_live->Settings.back().Shown);
    }
    if (qEnvironmentVariableIsSet("CAREFUL_TALK"))
        for (const ScanSettings& each : m_live->Settings)
            std::printf("   surface from %g to %g, display %g to %g, gate %g + %g\n",
                        each.Search.From, each.Search.To, each.Shown.From, each.Shown.To,
                        each.GateStart, each.GateWidth);
    m_live->HasCurve = Channels().front()->GetDacMode() == DacMode::Curve;
    const ScanSettings& settings = m_live->Settings.front();
    const View& shown = settings.Shown;
    m_live->Sample =
        (settings.OnlyGate ? settings.GateWidth : shown.PathOf(shown.To - shown.From)) / 400;
    return true;
}

std::optional<Fault> ScanWalk::Take(const Step& step) {
    if (!Do(step))
        return {};
    ++m_taken;
    QCoreApplication::processEvents();
    if (m_found)
        return std::exchange(m_found, {});
    if (m_opened)
        return Compare(*m_saved, true);
    if (m_live && !m_live->Way.empty())
        return Compare(*m_live, false);
    return {};
}

std::optional<Fault> ScanWalk::Compare(const Recording& truth, bool opened) {
    for (SeenPlace place : LookAt(opened)) {
        place.Where.Along /= truth.WayFactor;
        const Verdict verdict = Judge(place, truth, truth.Settings[place.Channel]);
        m_compared += verdict.IsCertain;
        if (verdict.Wrong)
            return Fault{QLatin1String(opened ? "opened: " : "live: ") + verdict.Wrong->Name,
                         verdict.Wrong->Details};
    }
    return {};
}
