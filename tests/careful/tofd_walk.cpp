#include "careful/tofd_walk.h"

#include "careful/pulser_hands.h"
#include "support/box_reader.h"

#include <array>
#include <cmath>

namespace {

constexpr double Tip = 12, TipFrom = 110, TipTo = 150; // millimetres

CWeldSpecimen WeldBehind(double water) {
    return {{.WaterPath = water}, 1};
}

/// Where probes ring, noise may lift an earlier half wave of the lateral wave over the interface
/// gate's threshold. Such a column lies a cycle beside its neighbours until it is straightened.
bool MayBeginEarlier(const ScanSettings& settings, const CWeldSpecimen& weld) {
    const double crest = settings.Shown.HeightOf(weld.Echoes(TipFrom).front());
    const double threshold = settings.Search.Threshold;
    return std::ranges::any_of(std::array{1, 3}, [&](int halfWaves) { // those that go up
        const double height = crest * std::exp2(-std::pow(halfWaves / settings.Shown.Cycles, 2));
        return std::abs(height - threshold) < 0.1 * threshold;
    });
}

} // namespace

std::span<const Habit> TofdWalk::Habits() {
    static const Habit habits[] = {
        {"water", 12, {0, 1, 2, 4, 6}},
        {"scan", 6, {}},
        {"move", 30, {20, 60, 90, 140, -15}},
        {"end", 3, {}},
        {"save", 10, {}},
        {"open", 12, {}},
        {"flip", 3, {}},
        {"logic", 2, {0, 1, 2, 3}},
        {"Gain", 2, {26, 30, 34}},
        {"ProbeDelay", 2, {4, 3.5}},
        {"base", 2, {80, 78}},
        {"IEActive", 4, {0, 1, 1}},
        {"IEEnd", 2, {24, 27}},
        OpensSettings(),
        {"encoder", 1, {0, 1}},
        {"rename", 1, {}},
        {"backwards", 1, {0, 0, 1}},
    };
    return habits;
}

TofdWalk::TofdWalk(const LiveCase& live) : LineWalk("TOFD scan", live) {
    m_desk.Choices().WriteFloat("Averaging", 50); // noise would move the peak
    m_desk.Choices().WriteFloat("ScanLength", live.Imperial ? 12 : 300);
    m_base = live.Imperial ? 3.1 * 25.4 : 80;
    SetUpForKind();
}

void TofdWalk::SetUpForKind() {
    ViewGateA(false);
    SetUpOnWeld(GetActivePulrec(), {.Imperial = m_desk.Case.Imperial});
    GetActivePulrec().ChangeParamValue(Param::PRF, 500);
    // The lateral wave comes after 17.5 microseconds, and 1.35 more for each millimetre of water.
    GetActivePulrec().SetIEGateTimes(17, 24);
    GetActivePulrec().ChangeParamValue(Param::IEThreshold, 30);
}

bool TofdWalk::SetOwn(const Step& step) {
    if (step.What != "base")
        return LineWalk::SetOwn(step);
    m_desk.Open();
    auto& base = m_desk.Screen->Control<CParamControl>(CTOFDDlg::IdBase);
    EXPECT_TRUE(WaitUntil([&] { return base.GetParam()->IsEnabled(); }, TofdDesk::Patience));
    const float typed = base.GetParam()->RoundTyped(float(step.Value / m_desk.Unit()));
    base.ChangeValue(typed);
    m_base = typed * m_desk.Unit();
    return true;
}

QString TofdWalk::Save() {
    m_baseOfFile = m_base;
    return LineWalk::Save();
}

bool TofdWalk::Open(const QString& path) {
    BoxReader boxes;
    boxes.Button = 1;
    m_opened = std::make_unique<Operated<CTOFDPPDlg>>();
    m_opened->show();
    const bool opened = m_opened->Open(path) == ResultCode::Ok;
    // It is right with the delay of a settings file that was saved behind water.
    const ScanSettings& set = Saved()->Settings.front();
    const double wave = set.ProbeDelay + set.Shown.TimeOf(m_baseOfFile / 2);
    const double last = std::lerp(set.Shown.From, set.Shown.To, 0.85); // no depths behind it
    const bool isShown = set.FollowsSurface || (wave > set.Shown.From && wave < last);
    if (isShown && !boxes.Texts.isEmpty())
        m_found = Fault{"a question about a TOFD scan", boxes.Texts.join(u' ')};
    return opened;
}

/// Only the lateral wave is one.
Finding TofdWalk::SurfaceUnder(const ScanSettings& settings, const Leg& leg) const {
    const CWeldSpecimen weld = WeldBehind(leg.Water);
    std::vector<CSpecimen::Echo> echoes = weld.Echoes(leg.To);
    // Newer hardware sees only what goes up: of a wave whose crest goes down, those beside it.
    constexpr double BesideCrest = 0.5;
    for (CSpecimen::Echo& echo : echoes)
        if (const bool goesUp = echo.Level < 0; goesUp)
            echo.Level = -echo.Level;
        else if (m_desk.Case.Generation == 2)
            echo.Level *= BesideCrest;
    const Finding first = FirstIn(settings.Search, settings.Shown, echoes);
    const bool isOther = first.What == Finding::Echo && std::abs(first.Time - weld.TimeOf(0)) > 0.1;
    return isOther ? Finding() : first;
}

/// The last A-scan that was taken in a column holds.
TofdWalk::Column TofdWalk::ColumnAt(double place, const Recording& truth) const {
    constexpr double Reach = 3; // millimetres
    const ScanSettings& settings = truth.Settings.front();
    for (auto leg = truth.Way.rbegin(); leg != truth.Way.rend(); ++leg) {
        const auto [from, to] = std::minmax(leg->From, leg->To);
        if (place + Reach < from || place - Reach > to)
            continue;
        const Finding surface =
            settings.FollowsSurface ? SurfaceUnder(settings, *leg) : Finding{Finding::Echo};
        if (surface.What == Finding::Nothing)
            continue; // nothing was placed
        if (surface.What == Finding::Doubtful || place - Reach < from || place + Reach > to)
            return {};
        return {true, &*leg};
    }
    return {true};
}

std::optional<Fault> TofdWalk::Compare(const Recording& truth, bool opened) {
    const TofdData& scan = opened ? *m_opened->Scan().Data() : m_desk.Shown();
    const double base = opened ? m_baseOfFile : m_base, unit = m_desk.Unit();
    const ScanSettings& settings = truth.Settings.front();
    const double velocity = settings.Shown.Velocity;
    const auto fault = [&](const char* what, double place, double is, double right) {
        return Fault{QString("%1: %2 in a TOFD scan%3")
                         .arg(opened ? "opened" : "live", QLatin1String(what),
                              settings.FollowsSurface ? " behind water" : ""),
                     QString("at %1 mm it is %2, and %3 is right").arg(place).arg(is).arg(right)};
    };
    const TofdGeometry probes = scan.Geometry();
    if (std::abs(probes.Separation * unit - base) > 0.01)
        return fault("the base", 0, probes.Separation * unit, base);
    constexpr int AtEnd = 3; // columns that an A-scan beyond the end would have filled
    for (int column = 0; column < scan.GetAScanCount(); column += 5) {
        const float position = scan.IndexToPosition(float(column));
        if (scan.PositionToColumn(position) >= scan.GetAScanCount() - AtEnd)
            continue;
        const double place = double(position) * unit / truth.WayFactor;
        const Column right = ColumnAt(place, truth);
        if (!right.IsKnown)
            continue;
        ++m_compared;
        if (scan.IsFilled(column) != (right.Seen != nullptr))
            return fault("a column", place, scan.IsFilled(column), right.Seen != nullptr);
        if (!right.Seen)
            continue;
        if (std::abs(double(scan.GainAt(column)) - settings.Shown.Gain) > 0.01)
            return fault("the gain", place, double(scan.GainAt(column)), settings.Shown.Gain);
        if (place < TipFrom + 4 || place > TipTo - 4)
            continue;
        const CWeldSpecimen weld = WeldBehind(right.Seen->Water);
        if (settings.FollowsSurface && MayBeginEarlier(settings, weld))
            continue;
        const double delay =
            settings.FollowsSurface ? weld.TimeOf(0) - 1000 * base / velocity : settings.ProbeDelay;
        const double path = (weld.TimeOf(Tip) - delay) * velocity / 2000;
        const double depth = std::sqrt(path * path - base * base / 4);
        // The strongest sample between the lateral wave's end and the lower tip.
        constexpr double Reach = 0.8, SamplePath = 5.92 / 2 / 80; // of half the way
        const std::vector<int32_t> amplitudes = scan.Amplitudes(column);
        double shown = 0;
        int32_t highest = 0;
        for (int i = 0; i < std::ssize(amplitudes); ++i)
            if (const double at = probes.DepthOfSample(i).value_or(0) * unit;
                at > 0 && std::abs(std::hypot(at, base / 2) - path) < Reach &&
                std::abs(amplitudes[size_t(i)]) > highest) {
                highest = std::abs(amplitudes[size_t(i)]);
                shown = at;
            }
        if (std::abs(shown - depth) > 1.5 * SamplePath * path / depth + 0.02)
            return fault("the crack's depth", place, shown, depth);
    }
    return {};
}
