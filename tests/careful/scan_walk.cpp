#include "careful/scan_walk.h"

#include "model/preferences.h"
#include "support/wait_until.h"

#include <cmath>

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
};

} // namespace

ScanSettings SettingsFrom(const std::function<float(Param)>& value, double unit) {
    ScanSettings settings{
        .FollowsSurface = value(Param::IEActive) == 1,
        .Search = {value(Param::IEStart), value(Param::IEEnd), value(Param::IEThreshold)},
        .ProbeDelay = value(Param::ProbeDelay),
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

std::span<const Habit> ScanWalk::Habits() {
    static const Habit habits[] = {
        {"water", 14, {0, 8, 10, 13}},
        {"scan", 8, {}},
        {"move", 30, {10, 20, 40, 60, -15}},
        {"end", 3, {}},
        {"save", 10, {}},
        {"open", 12, {}},
        {"flip", 3, {}},
        {"logic", 3, {0, 1, 2, 3}},
        {"accuracy", 2, {0, 1}},
        {"Gain", 1, {26, 30}},
        {"Range", 1, {25, 50}},
        {"aStart", 1, {2, 4}},
        {"aWidth", 1, {7, 11.3}},
        {"aThreshold", 1, {15, 20}},
        {"MeasMode", 1, {0, 1}},
        {"IEActive", 4, {0, 1, 1, 1}},
        {"IEStart", 1, {5, 8}},
        {"IEEnd", 3, {15, 20}},
    };
    return habits;
}

bool ScanWalk::Set(const QString& name, double value) {
    const auto param = std::ranges::find_if(
        ScanParams, [&](const ScanParam& known) { return name == QLatin1String(known.Name); });
    if (param == std::end(ScanParams))
        return false;
    for (CPulrec* channel : Channels()) {
        const CPulrecParam& set = channel->At(param->Id);
        const float typed = set.RoundTyped(float(param->IsLength ? value / m_unit : value));
        if (!set.IsEnabled() || typed < set.Min() || typed > set.Max())
            return false;
        channel->ChangeParamValue(param->Id, typed);
    }
    return true;
}

/// Without a surface in its gate no A-scan is placed.
bool ScanWalk::HasPlacedAny(const Recording& scan) const {
    return std::ranges::any_of(scan.Way, [&](const Leg& leg) {
        CSpecimen::Shape wet = m_plate;
        wet.WaterPath = leg.Water;
        const auto echoes = CSpecimen(wet, 1).Echoes(leg.To, leg.Across);
        const ScanSettings& settings = scan.Settings.front();
        return !settings.FollowsSurface ||
               FirstIn(settings.Search, settings.Shown, echoes).What == Finding::Echo;
    });
}

bool ScanWalk::Do(const Step& step) {
    const auto is = [&](const char* what) { return step.What == QLatin1String(what); };
    if (is("move") && !m_live)
        Do({"scan"});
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
            m_live->Way.push_back(here);
        }
        return true;
    }
    if (is("move")) {
        if (!scanning)
            return false;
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
    if (scanning)
        return false;
    if (is("logic"))
        return GetAppPreferences().SetAScanLogic(int(step.Value)), true;
    if (is("accuracy"))
        return GetAppPreferences().SetExtraTOFAccuracy(int(step.Value)), true;
    m_live.reset();
    m_opened = false;
    Leave();
    if (!is("scan"))
        return Set(step.What, step.Value);
    Begin();
    m_live = Recording{.Kind = m_kind,
                       .Plate = m_plate,
                       .ProbeOffsets = m_probeOffsets,
                       .AlwaysAtFlank = m_alwaysAtFlank};
    for (const CPulrec* channel : Channels()) {
        m_live->Settings.push_back(
            SettingsFrom([&](Param param) { return channel->GetParamFloat(param); }, m_unit));
        m_live->Settings.back().AtFlank |= m_alwaysAtFlank;
    }
    const View& shown = m_live->Settings.front().Shown;
    m_live->Sample = shown.PathOf(shown.To - shown.From) / 400;
    return true;
}

std::optional<Fault> ScanWalk::Take(const Step& step) {
    if (!Do(step))
        return {};
    ++m_taken;
    QCoreApplication::processEvents();
    if (m_opened)
        return Compare(LookAt(true), *m_saved, "opened: ");
    if (m_live && !m_live->Way.empty())
        return Compare(LookAt(false), *m_live, "live: ");
    return {};
}

std::optional<Fault> ScanWalk::Compare(const std::vector<SeenPlace>& seen, const Recording& truth,
                                       const char* where) {
    for (const SeenPlace& place : seen) {
        const Verdict verdict = Judge(place, truth, truth.Settings[place.Channel]);
        m_compared += verdict.IsCertain;
        if (verdict.Wrong)
            return Fault{QLatin1String(where) + verdict.Wrong->Name, verdict.Wrong->Details};
    }
    return {};
}
