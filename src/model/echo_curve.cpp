#include "model/echo_curve.h"

#include "foundation/round.h"
#include "model/channel/pulrec.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <cmath>

static float FactorOf(float decibels) {
    return decibels == 0 ? 1 : std::pow(10.0F, decibels / 20);
}

bool TakeSurface(CPulrec& settings, const CPulrec& live) {
    const float surface = live.GetParamFloat(Param::ProbeDelay);
    const bool isKnown = settings.GetParamFloat(Param::ProbeDelay) == surface &&
                         settings.Curves.Anchor.Surface == live.Curves.Anchor.Surface &&
                         settings.CurrentAScan().SampleCount() == live.CurrentAScan().SampleCount();
    if (!live.FollowsInterfaceEcho() || isKnown)
        return false;
    settings.CurrentAScan().CopyFrom(live.CurrentAScan());
    settings.Curves = live.Curves;
    settings.TrackInterfaceEcho(live.GetParamFloat(Param::DisplayDelay));
    settings.RebuildDacTable();
    settings.UpdateFftLimits();
    return true;
}

EchoCurve::EchoCurve(const CPulrec& channel)
    : m_points(channel.Curves.DacTable[0]),
      m_gain(channel.GetParamFloat(Param::Gain)), m_zones{channel.GetGainZoneA(),
                                                          channel.GetGainZoneB()} {
    if (channel.GetDacMode() == DacMode::Tcg) // which has raised the echoes already
        std::ranges::transform(m_points, channel.Curves.TcgTable, m_points.begin(),
                               std::multiplies());
}

float EchoCurve::LiftOf(const CAScan& scan) const {
    const CAScanProcParams params = scan.GetProcParams();
    const bool isScaled = scan.Processed && params.DisplayMode != DisplayMode::Logarithmic;
    return isScaled ? params.Gain - m_gain : 0;
}

float EchoCurve::RaiseOf(const EchoPointValues& echo, const CAScan& scan) const {
    const int samples = scan.SampleCount();
    return RaiseAt(SampleAtPlace(echo.Pos, samples), samples, LiftOf(scan));
}

float EchoCurve::RaiseAt(int sample, int samples, float lift) const {
    for (const CGainZone& zone : m_zones)
        if (zone.In(samples).Has(sample))
            return zone.Gain - m_gain;
    return lift;
}

float EchoCurve::PointAt(int sample, int samples) const {
    const double place = double(sample) / std::max(samples - 1, 1);
    return m_points[size_t(std::clamp(RoundToInt(place * (CurveWidth - 1)), 0, CurveWidth - 1))];
}

std::vector<float> EchoCurve::Heights(int samples, float lift) const {
    std::vector<float> heights(size_t(std::max(samples, 0)));
    for (int i = 0; i < samples; ++i)
        heights[size_t(i)] = PointAt(i, samples) * FactorOf(RaiseAt(i, samples, 0));
    Lift(heights, lift);
    return heights;
}

void EchoCurve::Lift(std::span<float> heights, float decibels) const {
    const int samples = int(heights.size());
    std::array keep{m_zones[0].In(samples), m_zones[1].In(samples)};
    if (keep[1].First < keep[0].First)
        std::swap(keep[0], keep[1]);
    const float factor = FactorOf(decibels);
    const auto lift = [&](int from, int end) {
        if (from < end)
            for (float& height : heights.subspan(size_t(from), size_t(end - from)))
                height *= factor;
    };
    int from = 0;
    for (const CGainZone::Samples& gate : keep) {
        lift(from, std::min(gate.First, samples));
        from = std::max(from, gate.Last + 1);
    }
    lift(from, samples);
}

std::optional<double> EchoCurve::LevelOf(const EchoPointValues& echo, const CAScan& scan) const {
    const int samples = scan.SampleCount();
    const double ratio =
        double(std::abs(echo.Amp)) / PointAt(SampleAtPlace(echo.Pos, samples), samples);
    if (!(ratio > 0) || std::isinf(ratio))
        return std::nullopt;
    return 20 * std::log10(ratio) - RaiseOf(echo, scan);
}
