#include "careful/evaluation_walk.h"

#include <cmath>
#include <numbers>

// What the readouts of a recorded A-scan have to say: where an angled beam meets the echo, and how
// high that is over the curve.

namespace {

/// Below and along the surface; millimetres.
struct BeamEnd {
    double Depth, Along;
};

/// Straight into a plate or an endless piece, and up again from its wall; of a tube only the way
/// down to that.
std::optional<BeamEnd> EndOfBeam(double path, const std::function<double(Param)>& set) {
    const double angle = set(Param::Angle) * std::numbers::pi / 180;
    const double wall = set(Param::Thickness);
    if (set(Param::UseDiameter) == 0) {
        double depth = path * std::cos(angle);
        if (set(Param::UseThickness) != 0) {
            depth = std::fmod(depth, 2 * wall);
            depth = std::min(depth, 2 * wall - depth);
        }
        return BeamEnd{depth, path * std::sin(angle)};
    }
    const double outer = set(Param::Diameter) / 2, inner = outer - wall;
    const double aside = outer * std::sin(angle); // so far the beam passes the middle
    if (aside > inner - 0.5)
        return {};
    const double down = outer * std::cos(angle) - std::sqrt(inner * inner - aside * aside);
    if (path > down - 0.5)
        return {};
    const double radius = std::hypot(aside, outer * std::cos(angle) - path);
    return BeamEnd{outer - radius, outer * std::asin(path * std::sin(angle) / radius)};
}

} // namespace

std::optional<Fault> EvaluationWalk::CompareReadouts(const Shown& at, const SeenPlace& place,
                                                     const ParamValues& set,
                                                     ScanSettings measured) {
    constexpr double Least = 0.1; // millimetres
    const auto decibels = [](double ratio) { return 20 * std::log10(ratio); };
    const std::optional<CAScan> scan = at.Window->AScanAt(place);
    if (!scan)
        return {};
    const CPulrec& settings = at.Window->SettingsAt(place);
    const double unit = m_case.Imperial ? 25.4 : 1;
    const auto read = [&](ReadoutKind kind) {
        const auto readout = settings.FormatReadout(*scan, kind);
        return readout ? double(readout->Value) : -1;
    };
    const auto wrong = [&](const char* what, double is, double right) {
        return Fault{QString("%1 in %2").arg(QLatin1String(what), at.Has.Known->Kind),
                     QString("at %1 mm of channel %2 it reads %3, and %4 is right")
                         .arg(place.Where.Along)
                         .arg(place.Channel + 1)
                         .arg(is)
                         .arg(right)};
    };
    const double path = read(ReadoutKind::SoundPathA) * unit;
    const bool ofFirstPeak = set.at(Param::MeasMode) > 1; // of which he doesn't know the height
    if (ofFirstPeak && path < 0)
        return {}; // the gate ends before it
    if (set.at(Param::Angle) > 0) {
        const auto end = EndOfBeam(path, [&](Param param) {
            const bool isLength = param == Param::Thickness || param == Param::Diameter;
            return double(set.at(param)) * (isLength ? unit : 1);
        });
        if (!end)
            return {};
        ++m_compared;
        const double depth = read(ReadoutKind::DepthA) * unit;
        if (std::abs(depth - end->Depth) > Least)
            return wrong("t(A)", depth, end->Depth);
        const double along = read(ReadoutKind::SurfaceDistanceA) * unit;
        if (std::abs(along - end->Along) > Least)
            return wrong("a(A)", along, end->Along);
    }
    // The trace logic may leave the weaker half wave of both.
    const bool isHigh = DisplayMode(int(set.at(Param::Display))) == DisplayMode::Positive;
    const bool rated = DacMode(int(set.at(Param::DACMode))) == DacMode::Curve;
    if (!isHigh || !rated || !at.Has.Known->HasCurve || measured.FollowsSurface || ofFirstPeak)
        return {};
    const auto find = [&, plate = CSpecimen(at.Has.Known->Plate, 1)](bool first, double aside = 0) {
        double surface = 0;
        measured.AtFlank = first;
        return measured.Measure(plate, place.Where.Along + aside, place.Where.Across, surface);
    };
    // Which of several is rated depends on the point that is measured.
    const Finding echo = find(false);
    if (echo.What != Finding::Echo || find(true).Time != echo.Time)
        return {};
    // The second probe may lie half a column aside, which counts at the edge of a flaw.
    const double reach = place.Where.Reach;
    if (std::abs(decibels(find(false, reach).Height / find(false, -reach).Height)) > 1)
        return {};
    ++m_compared;
    // The curve has 400 points.
    const double tolerance = 0.8 + 5 / echo.Height;
    const double height = read(ReadoutKind::HeightA);
    if (!settings.StandardLevelOn && std::abs(decibels(height / echo.Height)) > tolerance)
        return wrong("H(A)", height, echo.Height);
    const double curve = KnownCurveAt(measured.Shown.PathOf(echo.Time - measured.ProbeDelay)) *
                         std::pow(10, (measured.Shown.Gain - 30) / 20);
    const double level = read(ReadoutKind::CurveLevelA), right = decibels(echo.Height / curve);
    if (std::abs(level - right) > tolerance)
        return wrong("dVC(A)", level, right);
    return {};
}
