#include "simulator/specimen.h"

#include "simulator/burst.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace {

constexpr double TimeOrigin = 2.5; ///< microseconds by which sample times count earlier
constexpr int MaxMultiples = 40;

} // namespace

double TimeInWater(double millimetres) {
    constexpr double Velocity = 1480;
    return millimetres * 2000 / Velocity;
}

int PointCount(const PulseSettings& settings, int limit) {
    return std::clamp(int(settings.Duration() * ClockRate), 1, limit);
}

int16_t PackSample(int32_t value, double scale) {
    constexpr std::array<int64_t, 8> steps = {1, 6, 36, 216, 1296, 10368, 82944, 746496};
    const double magnitude = std::abs(double(value)) / scale;
    for (size_t e = 0; e < steps.size(); ++e) {
        const auto mantissa = int64_t(std::lround(magnitude / double(steps[e])));
        if (value <= 0 && mantissa <= 1023)
            return int16_t(e << 10 | uint64_t(mantissa));
        if (value > 0 && mantissa <= 1024) // sign bit; both parts count backwards
            return mantissa == 0 ? int16_t(0)
                                 : int16_t(0x8000 | (7 - e) << 10 | uint64_t(1024 - mantissa));
    }
    return value > 0 ? int16_t(0x8000) : int16_t(0x1FFF);
}

std::vector<int16_t> PackSamples(const std::vector<int32_t>& values, double scale) {
    std::vector<int16_t> packed(values.size());
    std::ranges::transform(values, packed.begin(), [&](int32_t v) { return PackSample(v, scale); });
    return packed;
}

double CSpecimen::Inclusion::Area() const {
    return std::numbers::pi * HalfWidth * HalfWidth;
}

/// From 0 at its middle to 1 at its rim.
static double FromMiddle(const CSpecimen::Inclusion& inclusion, double position, double across) {
    return std::hypot(position - inclusion.Position, across - inclusion.Across) /
           inclusion.HalfWidth;
}

double CSpecimen::Thickness(double position, double across) const {
    const double aside = across - m_shape.PocketAcross;
    const double x = std::hypot(position - m_shape.PocketPosition, aside) / m_shape.PocketHalfWidth;
    if (x >= 1)
        return m_shape.Thickness;
    // A bowl with a rough floor.
    const double bowl = (1 + std::cos(std::numbers::pi * x)) / 2;
    const double rough = 0.06 * std::sin(position * 1.7) * std::cos(aside * 1.3) +
                         0.04 * std::sin(position * 3.9) * std::cos(aside * 2.3);
    return m_shape.Thickness - m_shape.PocketDepth * bowl * (1 + rough);
}

std::optional<double> CSpecimen::InclusionDepth(double position, double across) const {
    for (const Inclusion& inclusion : m_shape.Inclusions)
        if (FromMiddle(inclusion, position, across) < 1)
            return inclusion.Depth;
    return {};
}

double CSpecimen::EchoFrequency(double position, const PulseSettings& settings) const {
    constexpr double LeftByCoarseGrain = 0.66;
    const double frequency = 500 / std::clamp(settings.PulseWidth, 20.0, 10000.0);
    const bool coarse = position >= m_shape.CoarseFrom && position < m_shape.CoarseTo;
    return coarse ? frequency * LeftByCoarseGrain : frequency;
}

double CSpecimen::TimeOf(double depth) const {
    return TimeInWater(m_shape.WaterPath) + depth * 2000 / m_shape.Velocity;
}

std::vector<CSpecimen::Echo> CSpecimen::Echoes(double position, double across) const {
    std::vector<Echo> echoes = {{0, 2 * BackWallLevel}}; // the pulse itself
    if (position < 0 || position > m_shape.Length || std::abs(across) > m_shape.Width / 2)
        return echoes;
    if (m_shape.WaterPath > 0)
        echoes.push_back({TimeOf(0), 1.5 * BackWallLevel, true});
    double passing = 1;
    for (const Inclusion& inclusion : m_shape.Inclusions) {
        const double x = FromMiddle(inclusion, position, across);
        if (x >= 1)
            continue;
        const double reflected =
            inclusion.Strength * (inclusion.Flat ? 1 : std::cos(x * std::numbers::pi / 2));
        passing -= reflected;
        echoes.push_back({TimeOf(inclusion.Depth), reflected * BackWallLevel});
    }
    // The sides of the pocket reflect part of the sound away.
    const double slope =
        std::hypot(Thickness(position + 0.5, across) - Thickness(position - 0.5, across),
                   Thickness(position, across + 0.5) - Thickness(position, across - 0.5));
    const double wall = Thickness(position, across);
    double level = BackWallLevel * passing * passing / (1 + 2 * slope);
    for (int n = 1; n <= MaxMultiples; ++n, level *= 0.62)
        echoes.push_back({TimeOf(n * wall), level});
    return echoes;
}

RawTraces CSpecimen::Measure(double position, const PulseSettings& settings, uint64_t shot,
                             double across) const {
    return Receive(Echoes(position, across),
                   {EchoFrequency(position, settings), m_shape.Noise, m_seed, shot}, settings);
}

RawTraces Receive(const std::vector<CSpecimen::Echo>& echoes, const Reception& reception,
                  const PulseSettings& settings) {
    const int rawCount = std::max(int(settings.Duration() * ClockRate), settings.SampleCount);
    std::vector<float> raw(size_t(std::max(rawCount, 1)));

    constexpr double Percent = CSpecimen::BackWallLevel / 80;
    const Habits& habits = settings.With;
    const float noiseLevel =
        float((reception.Noise * 2 * CSpecimen::BackWallLevel + habits.Noise * Percent) /
              std::sqrt(double(std::max(settings.Averaging, 1))));
    Noise noise{reception.Seed * 0x9E3779B97F4A7C15u + reception.Shot * 0xD1B54A32D192ED03u};
    for (float& sample : raw)
        sample = noiseLevel * noise() + float(habits.ZeroLine * Percent);

    const bool ownSurface = habits.Ringing > 0 || habits.Probe >= 1;
    const Burst ordinary(reception.Frequency, habits, false);
    std::optional<Burst> surface;
    const double step = settings.Duration() / double(raw.size()); // microseconds
    for (const CSpecimen::Echo& echo : echoes) {
        if (echo.IsSurface && ownSurface)
            surface.emplace(reception.Frequency, habits, true);
        const Burst& burst = echo.IsSurface && surface ? *surface : ordinary;
        const bool isInverted = habits.Inverted != 0 && !echo.IsSurface;
        const double height = echo.IsSurface && habits.Surface > 0
                                  ? habits.Surface * CSpecimen::BackWallLevel
                                  : echo.Level;
        const float level = float(isInverted ? -height : height);
        const double middle = (echo.Time - settings.Delay) / step;
        const int first = int(std::max(0.0, std::ceil(middle - burst.Before() / step)));
        const int last = int(std::min(double(raw.size()) - 1, middle + burst.Behind() / step));
        for (int i = first; i <= last; ++i)
            raw[size_t(i)] += level * burst.At((i - middle) * step);
    }

    if (const float limit = float(habits.Clipping * Percent); limit > 0)
        for (float& sample : raw)
            sample = std::clamp(sample, -limit, limit);

    RawTraces traces;
    const auto count = size_t(std::max(settings.SampleCount, 1));
    const auto startTime = int32_t(std::lround((settings.Delay + TimeOrigin) * ClockRate));
    const auto isLower = [&](float a, float b) {
        return habits.Sides != 0 ? a < b : std::abs(a) < std::abs(b);
    };
    for (size_t i = 0; i < count; ++i) {
        const auto begin = raw.begin() + ptrdiff_t(i * raw.size() / count);
        const auto end = raw.begin() + ptrdiff_t((i + 1) * raw.size() / count);
        const auto [lowest, highest] = std::minmax_element(begin, end, isLower);
        traces.Maximum.push_back(int32_t(*highest));
        traces.Minimum.push_back(int32_t(*lowest));
        traces.MaximumTimes.push_back(startTime + int32_t(highest - raw.begin()));
        traces.MinimumTimes.push_back(startTime + int32_t(lowest - raw.begin()));
    }
    return traces;
}
