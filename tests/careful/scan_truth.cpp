#include "careful/scan_truth.h"

#include <algorithm>
#include <cmath>

Finding ScanSettings::FindSurface(const std::vector<CSpecimen::Echo>& echoes, View& view,
                                  Gate& gate) const {
    Finding surface{Finding::Echo, ProbeDelay};
    if (FollowsSurface) {
        surface = FirstIn(Search, view, echoes);
        // In contact it is an echo of the wall, and where that is weak, noise decides by which half
        // wave it is found.
        if (surface.What == Finding::Echo &&
            surface.Height * OneHalfWave < 1.15 * Search.Threshold + view.Noise)
            surface.What = Finding::Doubtful;
        view.To += surface.Time - view.From;
        view.From = surface.Time;
    }
    view.Gain = GateGain.value_or(view.Gain);
    gate = {surface.Time + view.TimeOf(GateStart),
            surface.Time + view.TimeOf(GateStart + GateWidth), Threshold};
    if (OnlyGate) {
        view.From = gate.From;
        view.To = gate.To;
    }
    return surface;
}

std::optional<double> ScanSettings::HighestIn(const CSpecimen& plate, double along, double across,
                                              bool overCurve) const {
    constexpr double CurveGain = 30;
    std::vector<CSpecimen::Echo> echoes = plate.Echoes(along, across);
    View view = Shown;
    Gate gate;
    const Finding surface = FindSurface(echoes, view, gate);
    if (surface.What != Finding::Echo)
        return {};
    for (CSpecimen::Echo& echo : echoes) {
        const double height = view.HeightOf(echo);
        if (echo.Time < gate.From - view.EchoReach() || echo.Time > gate.To + view.EchoReach())
            continue;
        if (std::abs(height - Threshold) < 0.15 * Threshold + view.Noise || height > 120)
            return {}; // it may be left out, or cut off
        if (height < Threshold)
            echo.Level = 0;
        else if (overCurve)
            echo.Level *= 100 / KnownCurveAt(view.PathOf(echo.Time - surface.Time));
    }
    if (overCurve)
        view.Gain = CurveGain;
    const Finding highest = ::HighestIn(gate, view, echoes);
    return highest.What == Finding::Echo ? std::optional(highest.Height) : std::nullopt;
}

Finding ScanSettings::Measure(const CSpecimen& plate, double along, double across,
                              double& surface) const {
    const std::vector<CSpecimen::Echo> echoes = plate.Echoes(along, across);
    View view = Shown;
    Gate gate;
    const Finding start = FindSurface(echoes, view, gate);
    if (start.What != Finding::Echo)
        return start;
    surface = start.Time;
    if (!AtFlank) {
        const Finding highest = ::HighestIn(gate, view, echoes);
        const bool isSeen = highest.Height > Threshold;
        return isSeen && highest.Height * Kept < Threshold ? Finding() : highest;
    }
    const auto first = [&](double threshold) {
        return FirstIn({std::max(gate.From, view.From), std::min(gate.To, view.To), threshold},
                       view, echoes);
    };
    const Finding found = first(Threshold);
    const bool mayBeMissed = Kept < 1 && (Kept <= 0 || first(Threshold / Kept).Time != found.Time);
    return mayBeMissed ? Finding() : found;
}

namespace {

/// Where A-scans of this leg may have been taken for the cell; nothing when only a part of the cell
/// was passed.
std::optional<std::vector<double>> PlacesIn(const Cell& cell, const Leg& leg) {
    const auto [from, to] = std::minmax(leg.From, leg.To);
    const double begin = cell.Along - cell.Reach, end = cell.Along + cell.Reach;
    if (cell.WasPut)
        return leg.To >= begin && leg.To <= end && std::abs(leg.Across - cell.Across) < cell.Reach
                   ? std::vector{leg.To}
                   : std::vector<double>();
    const bool beside = std::abs(leg.Across - cell.Across) > cell.Reach;
    if (end < from || begin > to || beside)
        return std::vector<double>();
    if (begin < from || end > to)
        return {};
    return std::vector{begin, (begin + cell.Along) / 2, cell.Along, (end + cell.Along) / 2, end};
}

} // namespace

CellTruth TruthOf(const Cell& cell, const std::vector<Leg>& way, const ScanSettings& settings,
                  const CSpecimen::Shape& plate) {
    constexpr double Near = 3; // millimetres
    const bool wasNear = std::ranges::any_of(way, [&](const Leg& leg) {
        const auto [from, to] = std::minmax(leg.From, leg.To);
        return cell.Along > from - Near && cell.Along < to + Near;
    });
    CellTruth truth{.IsCertain = !cell.WasPut && !wasNear}; // nothing is known of such a place
    std::optional<double> water;
    for (const Leg& leg : way) {
        const auto places = PlacesIn(cell, leg);
        if (!places)
            return {};
        if (places->empty())
            continue;
        if (cell.WasPut && (leg.Stands || water.value_or(leg.Water) != leg.Water))
            return {}; // the stronger samples of both make one A-scan
        water = leg.Water;
        truth.IsCertain = true;
        truth.Taken = cell.WasPut ? &leg : nullptr;
        CSpecimen::Shape wet = plate;
        wet.WaterPath = leg.Water;
        const CSpecimen specimen(wet, 1);
        std::optional<double> least, most;
        double height = 0;
        size_t echoes = 0;
        for (const double place : *places) {
            double surface = 0;
            const Finding echo = settings.Measure(specimen, place, leg.Across, surface);
            if (echo.What == Finding::Doubtful)
                return {};
            if (echo.What == Finding::Nothing || echo.Height < settings.Threshold)
                continue;
            const double depth = settings.Shown.PathOf(echo.Time - surface);
            least = std::min(least.value_or(depth), depth);
            most = std::max(most.value_or(depth), depth);
            height = echo.Height;
            ++echoes;
        }
        if (echoes != 0 && echoes != places->size())
            return {};
        if (least && (!truth.Least || *least < *truth.Least)) {
            truth.Least = least;
            truth.Height = height;
            truth.Most = truth.Most ? std::min(*truth.Most, *most) : most;
        }
    }
    return truth;
}

Verdict Judge(const SeenPlace& place, const Recording& recording, const ScanSettings& settings) {
    std::vector<Leg> way = recording.Way;
    for (Leg& leg : way) {
        leg.From += recording.ProbeOffsets[place.Channel];
        leg.To += recording.ProbeOffsets[place.Channel];
    }
    const CellTruth right = TruthOf(place.Where, way, settings, recording.Plate);
    if (!right.IsCertain)
        return {};
    const auto wrong = [&](const char* what, const QString& expected) {
        return Verdict{true, Fault{QString("%1 in %2%3")
                                       .arg(QLatin1String(what), recording.Kind,
                                            settings.FollowsSurface ? " behind water" : ""),
                                   QString("at %1, %2 mm of channel %3 it has %4, and %5 is right")
                                       .arg(place.Where.Along)
                                       .arg(place.Where.Across)
                                       .arg(place.Channel + 1)
                                       .arg(place.Depth.value_or(-1))
                                       .arg(expected)}};
    };
    if (!right.Least)
        return place.Depth ? wrong("a depth without an echo", "none") : Verdict{true};
    if (!place.Depth)
        return wrong("no depth", QString::number(*right.Least));
    const bool behindWater = settings.FollowsSurface && !settings.OnlyGate;
    const double flank = behindWater ? 0 : settings.Shown.PathOf(settings.Shown.EchoReach());
    const double tolerance = (behindWater ? 1.0 : 1.5) * recording.Sample + 0.05 +
                             recording.HalfWave + settings.Shown.Blur(behindWater);
    const double least =
        *right.Least - tolerance - (settings.AtFlank ? flank : 0) - settings.Shown.Lifted();
    const double most = *right.Most + tolerance;
    const QString range = QString("%1 to %2").arg(*right.Least).arg(*right.Most);
    if (settings.FollowsSurface && *place.Depth > most && *place.Depth < most + flank) {
        if (settings.AtFlank) // that of a higher echo lies further before its peak
            return {true};
        return wrong("a depth from the surface's flank", range);
    }
    if (*place.Depth < least || *place.Depth > most)
        return wrong("a false depth", range);
    if (place.Height && right.Taken) {
        CSpecimen::Shape wet = recording.Plate;
        wet.WaterPath = right.Taken->Water;
        const auto height = settings.HighestIn(CSpecimen(wet, 1), right.Taken->To,
                                               right.Taken->Across, place.IsOverCurve);
        const double nearest =
            height ? std::clamp(*place.Height, *height * settings.Kept, *height) : *place.Height;
        const double noise = 10 * (1 + settings.Shown.Noise);
        if (std::abs(20 * std::log10(*place.Height / nearest)) > 0.5 + noise / nearest)
            return wrong("a false height", QString("%1 %, not %2").arg(*height).arg(*place.Height));
    }
    if (constexpr double Saturated = 190;
        place.FirstHeight && right.Taken && right.Height < Saturated) {
        const double noise = 2 + settings.Shown.Noise;
        if (*place.FirstHeight < 0.9 * settings.Kept * right.Height - noise ||
            *place.FirstHeight > 1.06 * right.Height + noise)
            return wrong("a false height of the first echo",
                         QString("%1 %, not %2").arg(right.Height).arg(*place.FirstHeight));
    }
    return {true};
}
