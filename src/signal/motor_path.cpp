#include "signal/motor_path.h"

#include <algorithm>
#include <cmath>

/// Sizes pass through single precision, and through inches with four decimals, on their way here.
static constexpr double MotorTolerance = 0.002;
/// Some times what the finest pitch gives on the whole travel.
static constexpr double MostScanLines = 20000;

/// Lines along x, to and fro, each followed by a step along y. None runs along the far edge.
static std::vector<MOTOR_POINT> BuildWidthPattern(MotorPlace origin, double width, double length,
                                                  double pitch) {
    std::vector<MOTOR_POINT> path{{origin.X, origin.Y, 1}};
    const double end = origin.Y + length;
    double y = origin.Y;
    for (bool out = true; y < end; out = !out) {
        const double x = out ? origin.X + width : origin.X;
        path.push_back({x, y});
        y = std::min(y + pitch, end);
        path.push_back({x, y});
    }
    return path;
}

static std::vector<MOTOR_POINT> BuildLengthPattern(const MotorScan& scan) {
    auto path =
        BuildWidthPattern({scan.Origin.Y, scan.Origin.X}, scan.Length, scan.Width, scan.Pitch);
    for (MOTOR_POINT& point : path)
        std::swap(point.x, point.y);
    return path;
}

/// In turn along x and along y. The innermost ring is open on its left, and may be two pitches
/// wide: so a last line runs down there, and then through the middle.
static std::vector<MOTOR_POINT> BuildSpiralPattern(const MotorScan& scan) {
    const auto [left, low] = scan.Origin;
    const double right = left + scan.Width, high = low + scan.Length;
    std::vector<MOTOR_POINT> path{{left, low, 1}, {right, low}, {right, high}, {left, high}};
    const double middle = std::min(scan.Width, scan.Length) / 2;
    int ring = 1;
    do {
        const double inset = ring * scan.Pitch;
        path.push_back({left + (ring - 1) * scan.Pitch, low + inset});
        path.push_back({right - inset, low + inset});
        path.push_back({right - inset, high - inset});
        path.push_back({left + inset, high - inset});
    } while (++ring * scan.Pitch < middle);
    if (const double last = (ring - 1) * scan.Pitch; last + MotorTolerance < middle) {
        const bool upright = scan.Length > scan.Width;
        path.push_back({left + last, low + middle});
        path.push_back({right - (upright ? middle : last), low + middle});
        if (upright)
            path.push_back({right - middle, high - last});
    }
    return path;
}

std::vector<MOTOR_POINT> BuildPath(const MotorScan& scan) {
    // Written so that what is not a number gives no path either.
    const double extent = std::max(std::abs(scan.Width), std::abs(scan.Length));
    const double reach = std::abs(scan.Origin.X) + std::abs(scan.Origin.Y);
    if (!(scan.Pitch > 0 && extent / scan.Pitch < MostScanLines &&
          reach + extent + scan.Pitch / 2 > reach + extent))
        return {};
    switch (scan.Pattern) {
    case ScanPattern::Width:
        return BuildWidthPattern(scan.Origin, scan.Width, scan.Length, scan.Pitch);
    case ScanPattern::Length:
        return BuildLengthPattern(scan);
    case ScanPattern::Spiral:
        return BuildSpiralPattern(scan);
    }
    return {};
}

bool LeavesCellsOut(const MotorScan& scan, double index) {
    constexpr double Grain = 1e-3; // of a cell; sizes pass through inches
    if (!(index > 0) || scan.Pitch <= index * (1 + Grain))
        return false;
    // Lines run along one axis, on a spiral along both and from either edge.
    const bool spiral = scan.Pattern == ScanPattern::Spiral;
    const auto leavesOut = [&](double extent) {
        std::vector<bool> met(size_t(std::max(std::ceil(extent / index - Grain), 0.0)));
        const auto meet = [&](double place) {
            if (const auto cell = size_t(place / index + Grain); cell < met.size())
                met[cell] = true;
        };
        for (double way = 0; way < (spiral ? extent / 2 : extent); way += scan.Pitch) {
            meet(way);
            if (spiral)
                meet(extent - way - 2 * Grain * index);
        }
        return std::ranges::find(met, false) != met.end();
    };
    return (scan.Pattern != ScanPattern::Length && leavesOut(scan.Length)) ||
           (scan.Pattern != ScanPattern::Width && leavesOut(scan.Width));
}

/// With an encoder, some moves have speeds of their own. The differences count with their signs.
static double SecondsOfMove(const MotorScan& scan, double dx, double dy) {
    constexpr double SlowAlongY = 10, SlowAlongX = 3.448, NoWay = 0.001;
    const double way = std::hypot(dx, dy);
    if (!scan.UsingEncoder ||
        (scan.Pattern != ScanPattern::Width && scan.Pattern != ScanPattern::Length))
        return way / scan.Speed;
    const bool linesAlongX = scan.Pattern == ScanPattern::Width;
    if (dx <= NoWay)
        return way / (linesAlongX ? SlowAlongY : scan.Speed);
    return dy <= NoWay ? way / (linesAlongX ? scan.Speed : SlowAlongX) : 0;
}

double EstimateScanTime(const MotorScan& scan, std::span<const MOTOR_POINT> path,
                        double enteredPitch) {
    if (scan.Speed <= 0)
        return 0;
    double seconds = 0;
    for (size_t i = 1; i < path.size(); ++i)
        seconds += SecondsOfMove(scan, path[i].x - path[i - 1].x, path[i].y - path[i - 1].y);
    const double slope = 0.485 - 0.1 * enteredPitch;
    return slope > 0.2 ? seconds * (1.03 + slope / 150 * (scan.Speed - 10)) : seconds;
}

std::vector<MOTOR_POINT> OutlineOf(MotorPlace origin, double width, double length) {
    const auto [x, y] = origin;
    return {{x, y}, {x + width, y}, {x + width, y + length}, {x, y + length}, {x, y}};
}

bool WithinTravel(std::span<const MOTOR_POINT> points) {
    return std::ranges::all_of(points, [](const MOTOR_POINT& point) {
        return point.x >= -MotorTolerance && point.x <= MotorTravel.X + MotorTolerance &&
               point.y >= -MotorTolerance && point.y <= MotorTravel.Y + MotorTolerance;
    });
}

double SnapToIndex(double size, double index, double most) {
    const double slack = size * 1e-6; // of single precision
    if (!(index > 0) || std::abs(std::remainder(size, index)) <= slack)
        return size;
    const double above = std::ceil(size / index) * index;
    return above <= most + slack ? std::min(above, most) : above - index;
}
