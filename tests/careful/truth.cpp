#include "careful/truth.h"

#include <algorithm>
#include <cmath>

double View::HeightOf(const CSpecimen::Echo& echo) const {
    return 80 * echo.Level / CSpecimen::BackWallLevel * std::pow(10, (Gain - 30) / 20);
}

namespace {

/// Inside, outside, or so near to an edge that a part of it is seen.
enum class Place { Inside, Outside, AtEdge };

Place PlaceOf(double time, double from, double to, double reach) {
    if (time >= from + reach && time <= to - reach)
        return Place::Inside;
    return time <= from - reach || time >= to + reach ? Place::Outside : Place::AtEdge;
}

} // namespace

Finding HighestIn(const Gate& gate, const View& view, const std::vector<CSpecimen::Echo>& echoes) {
    constexpr double Saturated = 190; // percent
    const double noise = 3 + view.Noise;
    const double from = std::max(gate.From, view.From), to = std::min(gate.To, view.To);
    if (to - from < 3 * view.EchoReach())
        return {};
    Finding highest{Finding::Nothing};
    double edges = 0, second = 0;
    for (const CSpecimen::Echo& echo : echoes) {
        const double height = view.HeightOf(echo);
        const Place place = PlaceOf(echo.Time, from, to, view.EchoReach());
        if (place == Place::AtEdge)
            edges = std::max(edges, height);
        if (place != Place::Inside || height < noise)
            continue;
        if (height > highest.Height) {
            second = highest.Height;
            highest = {Finding::Echo, echo.Time, height};
        } else {
            second = std::max(second, height);
        }
    }
    // Two that are as high, or overlap, leave open which one it is and how high.
    const bool blurred = std::ranges::any_of(echoes, [&](const CSpecimen::Echo& echo) {
        const double apart = std::abs(echo.Time - highest.Time);
        return apart > 0.001 && apart < 2 * view.EchoReach() &&
               view.HeightOf(echo) > highest.Height / 50;
    });
    const bool clear =
        highest.Height > std::max(second, edges) * 1.15 + 2 * view.Noise && !blurred &&
        highest.Height < Saturated &&
        std::abs(highest.Height - gate.Threshold) > 0.15 * gate.Threshold + view.Noise;
    if (highest.What == Finding::Nothing)
        return edges < noise ? highest : Finding();
    return clear ? highest : Finding();
}

Finding FirstIn(const Gate& gate, const View& view, const std::vector<CSpecimen::Echo>& echoes) {
    // With so much gain even the noise of the plate reaches the threshold.
    if (const double noise =
            view.HeightOf({.Level = 2 * CSpecimen::Shape().Noise * CSpecimen::BackWallLevel});
        noise + view.Noise > gate.Threshold * 0.7)
        return {};
    std::vector<CSpecimen::Echo> ordered = echoes;
    std::ranges::sort(ordered, {}, &CSpecimen::Echo::Time);
    for (const CSpecimen::Echo& echo : ordered) {
        const double height = view.HeightOf(echo);
        const Place place = PlaceOf(echo.Time, gate.From, gate.To, view.EchoReach());
        if (place == Place::Outside || height < gate.Threshold * 0.7 - view.Noise)
            continue;
        if (place == Place::AtEdge || height < gate.Threshold * 1.3 + view.Noise)
            return {};
        return {Finding::Echo, echo.Time, height};
    }
    return {Finding::Nothing};
}
