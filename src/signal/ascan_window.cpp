#include "signal/ascan_window.h"

#include "foundation/round.h"

#include <algorithm>
#include <cmath>

SampleWindow CutWindow(const DisplayWindow& wide, int wideSamples, const DisplayWindow& view) {
    if (wideSamples <= 0)
        return {};
    if (!(wide.Duration() > 0))
        return {0, wideSamples};
    const double perMicrosecond = wideSamples / wide.Duration();
    const auto nearest = [&](double time) {
        return std::round((time - wide.Delay) * perMicrosecond);
    };
    // A view shows and reads its last sample at its very end, so that one is the nearest, too.
    // Only at the end of the wide window there is none.
    const double first = nearest(view.Delay), last = nearest(view.End());
    const int count = RoundToInt(last - first + (last == wideSamples ? 0 : 1));
    return {std::clamp(RoundToInt(first), -wideSamples, wideSamples),
            std::clamp(count, 1, wideSamples)};
}

WindowLimits LimitWindow(const DisplayWindow& wide, const DisplayWindow& view) {
    // Limits have three decimals. A value that reached one must not push the other value about by
    // what was rounded there.
    constexpr double rounding = 0.0006;
    const auto limit = [](double value) { return float(RoundToDecimals(value, 3)); };

    const double longest = view.PathOfTime(wide.Duration());
    const float range = view.Range > longest + rounding ? float(longest) : view.Range;
    const double latest = wide.End() - view.TimeOfPath(range);
    const double timeRounding = rounding + view.TimeOfPath(rounding);
    const float delay =
        std::max(view.Delay > latest + timeRounding ? limit(latest) : view.Delay, wide.Delay);
    const bool atEnd = delay >= latest - timeRounding;
    return {.MinDelay = wide.Delay,
            .MaxDelay = atEnd ? delay : limit(latest),
            .MaxRange = atEnd ? range : limit(view.PathOfTime(wide.End() - delay))};
}

int WideSampleCount(const DisplayWindow& wide) {
    constexpr int most = 1600;
    return std::clamp(RoundToInt(wide.Duration() * SamplesPerMicrosecond), 0, most);
}
