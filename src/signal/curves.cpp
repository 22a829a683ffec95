#include "signal/curves.h"

#include "foundation/round.h"

#include <algorithm>
#include <cmath>

namespace {

float Divisible(float amplitude) {
    return amplitude == 0 ? 1 : amplitude;
}

float Between(float from, float to, float part, CurveForm form) {
    return form == CurveForm::Falling && from > 0 && to > 0 ? from * std::pow(to / from, part)
                                                            : std::lerp(from, to, part);
}

} // namespace

bool DrawCurve(std::span<const CurvePoint> points, const DisplayWindow& window,
               std::span<float> curve, CurveForm form) {
    if (points.empty() || curve.empty())
        return false;
    const CurvePoint& first = points.front();
    const CurvePoint& last = points.back();
    if (window.Delay > last.Time || first.Time > window.End()) {
        const CurvePoint& nearest = window.Delay > last.Time ? last : first;
        std::ranges::fill(curve, Divisible(nearest.Amplitude));
        return false;
    }

    const auto indexOf = [&](const CurvePoint& point) -> int64_t {
        return RoundToInt(window.FractionAt(point.Time) * double(curve.size() - 1));
    };
    const auto end = int64_t(curve.size());
    const auto level = [&](int64_t from, int64_t to, float amplitude) {
        for (int64_t k = std::max<int64_t>(from, 0); k < std::min(to, end); ++k)
            curve[size_t(k)] = Divisible(amplitude);
    };

    level(0, indexOf(first) + 1, first.Amplitude);
    for (size_t j = 1; j < points.size(); ++j) {
        const int64_t from = indexOf(points[j - 1]);
        const int64_t to = indexOf(points[j]);
        if (from >= to)
            continue;
        // Exact at both points: a rounding error in place of a 0 would be a gain of millions.
        for (int64_t k = std::max<int64_t>(from, 0); k <= std::min(to, end - 1); ++k)
            curve[size_t(k)] = Divisible(Between(points[j - 1].Amplitude, points[j].Amplitude,
                                                 float(k - from) / float(to - from), form));
    }
    level(indexOf(last), end, last.Amplitude);
    return true;
}

void InvertCurve(std::span<const float> curve, float height, std::span<float> factors) {
    std::ranges::transform(curve, factors.begin(),
                           [height](float amplitude) { return height / Divisible(amplitude); });
}

float AttenuatedAmplitude(double path, float dbPerLength, float offset) {
    const double amplitude = std::pow(10.0, -(path * dbPerLength - offset) / 20);
    return float(std::clamp(amplitude, 1.0 / HighestAmplitude, double(HighestAmplitude)));
}
