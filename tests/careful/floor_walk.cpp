#include "careful/floor_walk.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double Length = 200, Away = 100; // millimetres
constexpr double Across = -5;              // of the probe, whose beam runs away from the bar

CScanSample FloorIn(bool inches) {
    CScanSample sample = FloorSample(false, false);
    auto& setup = std::get<CFloorMapSettings>(sample.Setup);
    setup.base = inches ? 8 : float(Length);
    if (inches) {
        setup.Range = 4;
        sample.Range = 101.6F;
        sample.Imperial = true;
    }
    return sample;
}

FloorSpecimen FloorBehind(double water) {
    FloorSpecimen floor;
    floor.WaterPath = water;
    return floor;
}

/// The middle of the cells that answer most in this part of the map; millimetres from its bottom.
struct Spot {
    double Along = 0, Across = 0;
    uint8_t Level = LevelNoData;
};
Spot StrongestIn(const CScanData& scan, double along, double across, double reach) {
    const CScanGrid& grid = scan.Grid();
    Spot spot{.Along = 0, .Across = 0};
    int count = 0;
    for (int row = 0; row < grid.Rows; ++row)
        for (int column = 0; column < grid.Columns; ++column) {
            const CScanPlace place = grid.MiddleOf({row, column});
            const double fromBottom = double(grid.WidthExtent) - place.Width;
            const uint8_t level = scan.Volume().Strongest({row, column});
            if (std::abs(place.Length - along) > reach || std::abs(fromBottom - across) > reach ||
                level > spot.Level || level >= LevelNoData)
                continue;
            if (level < spot.Level) {
                spot = {.Along = 0, .Across = 0, .Level = level};
                count = 0;
            }
            spot.Along += place.Length;
            spot.Across += fromBottom;
            ++count;
        }
    return count ? Spot{spot.Along / count, spot.Across / count, spot.Level} : spot;
}

} // namespace

std::span<const Habit> FloorWalk::Habits() {
    static const Habit habits[] = {
        {"water", 10, {0, 9, 10, 13.5}},
        {"scan", 6, {}},
        {"move", 30, {30, 60, 90}},
        {"end", 3, {}},
        {"save", 10, {}},
        {"open", 12, {}},
        {"logic", 2, {TraceLogic::Maximum, TraceLogic::Off}}, // others miss the peaks
        {"Gain", 2, {26, 30}},
        {"ProbeDelay", 3, {0, 0, 4}},
        {"Angle", 4, {0, 45, 70}},
        {"aThreshold", 1, {10, 20}},
        {"IEActive", 4, {0, 1, 1}},
    };
    return habits;
}

FloorWalk::FloorWalk(const LiveCase& live)
    : ScanWalk("floor map", CSpecimen::Shape(), live),
      m_desk(FloorIn(live.Imperial), live.Generation) {
    for (const char* order :
         {"specimen floor", "lay 0 100", "angle 0", live.Imperial ? "base 203.2" : "base 200"})
        Order(order);
    GetActivePulrec().SetIEGateTimes(8, 14.4F);
}

void FloorWalk::Begin() {
    m_desk.Open();
    WaitForSettings(); // the three seconds before a scan pass in no time here
    m_desk.WarmUp();
    m_place = 0;
    m_scanning = true;
}

std::vector<Leg> FloorWalk::Move(double way) {
    const double from = m_place;
    way = std::min(way, Length - 2 - from);
    if (way < 2)
        return {};
    m_place += way;
    m_desk.Raster(QString("%1 %2 %3 1 0.25 1").arg(from).arg(Away - Across).arg(way));
    return {{.From = from, .To = m_place, .Across = Across}};
}

void FloorWalk::End() {
    m_desk.PutProbe(50, 300);
    m_scanning = false;
}

bool FloorWalk::Open(const QString& path) {
    JobContext job;
    m_opened = OpenCScan(CScanKind::FloorMap, path, job).Data;
    return m_opened != nullptr;
}

Finding FloorWalk::SurfaceUnder(const ScanSettings& settings, const Leg& leg) const {
    if (leg.From == leg.To)
        return {Finding::Nothing}; // it waits beside the floor
    return FirstIn(settings.Search, settings.Shown,
                   FloorBehind(leg.Water).Echoes({leg.To, Across, 0}));
}

FloorWalk::Passed FloorWalk::StretchAt(double from, double to, const Recording& truth) const {
    const ScanSettings& settings = truth.Settings.front();
    Passed passed{true};
    for (const Leg& leg : truth.Way) {
        if (leg.To < from || leg.From > to || leg.From == leg.To)
            continue;
        const Finding surface =
            settings.FollowsSurface ? SurfaceUnder(settings, leg) : Finding{Finding::Echo};
        if (surface.What == Finding::Nothing)
            continue; // nothing was placed
        const bool whole = leg.From <= from && leg.To >= to;
        const bool asBefore = !passed.Seen || passed.Seen->Water == leg.Water;
        if (surface.What == Finding::Doubtful || !whole || !asBefore)
            return {};
        passed.Seen = &leg;
    }
    return passed;
}

std::optional<Fault> FloorWalk::Compare(const Recording& truth, bool opened) {
    const CScanData& scan = opened ? *m_opened : m_desk.Scan();
    const ScanSettings& settings = truth.Settings.front();
    const auto fault = [&](const char* what, const QString& details) {
        return Fault{QString("%1: %2 in a floor map%3")
                         .arg(opened ? "opened" : "live", QLatin1String(what),
                              settings.FollowsSurface ? " behind water" : ""),
                     details};
    };
    // What nobody has scanned, or without a surface, is empty.
    for (double place = 5; place < Length - 5; place += 10) {
        const Passed passed = StretchAt(place - 2, place + 2, truth);
        const bool isEmpty =
            scan.Volume().Strongest(scan.Grid().CellAt({place, scan.Grid().WidthExtent / 2.0})) ==
            LevelNotDrawn;
        if (passed.IsKnown && isEmpty != (passed.Seen == nullptr))
            return fault(
                "a line",
                QString("at %1 mm it is %2").arg(place).arg(isEmpty ? "empty" : "not empty"));
        m_compared += passed.IsKnown;
    }
    for (const FloorSpecimen::Reflector& pit : FloorSpecimen().Reflectors) {
        constexpr double Reach = 10, Cell = 1;
        const Passed passed = StretchAt(pit.Position - Reach, pit.Position + Reach, truth);
        if (!passed.IsKnown || !passed.Seen)
            continue;
        const FloorSpecimen floor = FloorBehind(passed.Seen->Water);
        const double distance = pit.Across - Across;
        const double surface = settings.FollowsSurface ? floor.TimeOf(0) : settings.ProbeDelay;
        const double height = settings.Shown.HeightOf(
            {.Time = 0, .Level = pit.Strength * FloorSpecimen::LevelAt(distance)});
        const double path = settings.Shown.PathOf(floor.TimeOf(distance) - surface);
        const double away =
            settings.Angle > 0 ? path * std::sin(settings.Angle * std::numbers::pi / 180) : path;
        const double across = Across + away;
        if (height < 8 || height > 95 || across < 8 || across > 90 ||
            settings.Shown.PathOf(settings.Shown.To) < path + 8)
            continue;
        const Spot seen = StrongestIn(scan, pit.Position, across, 7);
        ++m_compared;
        if (std::abs(seen.Along - pit.Position) > 1.5 * Cell ||
            std::abs(seen.Across - across) > 1.5 * Cell)
            return fault("a pit", QString("it is at %1, %2, and %3, %4 is right")
                                      .arg(seen.Along)
                                      .arg(seen.Across)
                                      .arg(pit.Position)
                                      .arg(across));
    }
    return {};
}
