#include "simulator/channel_setup.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr int MaxPoints = 4000;
} // namespace

ChannelSetup::ChannelSetup() {
    Params[PulseWidth] = 1;
    Params[PRF] = 500;
    Params[Gain] = 30;
    Params[USVelocity] = 3255;
    Params[Range] = 100;
    Params[IEStart] = 5;
    Params[IEEnd] = 10;
    Params[IEThreshold] = 20;
}

double ChannelSetup::PulseRate(const Habits& habits) const {
    const float averaged = habits.SlowAveraging != 0 ? At(Averaging) : 1;
    return std::max(At(PRF), 1.0F) / std::max(averaged, 1.0F);
}

PulseSettings ChannelSetup::Trace(bool gateInFront, const Habits& habits) const {
    PulseSettings trace;
    trace.With = habits;
    if (AScanLogic == 3) // a single trace has to show either side
        trace.With.Sides = 0;
    trace.Velocity = std::max(At(USVelocity), 1.0f);
    trace.Range = At(Range);
    trace.Delay = At(DisplayDelay);
    trace.Averaging = int(At(Averaging));
    // A list: off and "spike" first, then 50 ns, 55 ns and so on.
    const int width = int(At(PulseWidth));
    trace.PulseWidth = width < 2 ? 100 : 50 + 5 * (width - 2);

    const bool spectrum = At(Display) == 4 && At(IEActive) == 0;
    const int limit = MultiAScanSamples > 0 ? MultiAScanSamples
                      : spectrum            ? MaxPoints
                      : At(TofdMode) == 1   ? 1600
                                            : 400;
    trace.SampleCount = PointCount(trace, limit);
    if (const double samples = trace.Duration() * ClockRate; spectrum && int(samples) > MaxPoints) {
        // A spectrum needs a known rate: half the usual one, wherever the points end then.
        trace.Range *= (2 * MaxPoints + 0.5) / samples;
    } else if (spectrum) {
        trace.SampleCount &= ~1;
    }
    if (At(IEActive) == 0 || !gateInFront) {
        if (trace.SampleCount < limit)
            trace.SampleCount = std::max(trace.SampleCount + int(habits.MoreSamples), 1);
        return trace;
    }

    // Whole samples in single precision, as the protocol has it.
    const float gate =
        GateSamples >= 0 ? float(GateSamples) : std::round((At(IEEnd) - At(IEStart)) * ClockRate);
    const float shown =
        std::max(std::trunc(At(Range) * 1000 * 2 / float(trace.Velocity) * ClockRate), 1.0F);
    trace.SampleCount = std::min(int(shown), limit);
    int gatePoints = std::max(1, int(gate / shown * float(trace.SampleCount)));
    if (trace.SampleCount + gatePoints > MaxPoints) {
        gatePoints = int(gate / (gate + shown) * MaxPoints);
        trace.SampleCount = MaxPoints - gatePoints;
    }
    trace.Delay = At(IEStart);
    trace.Range += gate / ClockRate * float(trace.Velocity) / 2000;
    trace.SampleCount += gatePoints + (int(shown) < limit ? int(habits.MoreSamples) : 0);
    return trace;
}

/// A gate view makes the gate longer by as much as it begins behind the echo.
double ChannelSetup::ViewOffset() const {
    return GateSamples < 0 ? 0 : double(GateSamples) / ClockRate - (At(IEEnd) - At(IEStart));
}

double ChannelSetup::SurfaceLevel() const {
    return At(IEThreshold) / 100 * 255.5 * std::pow(10, 5.5 - At(Gain) / 20);
}

std::optional<double>
ChannelSetup::FindInterfaceEcho(const std::vector<CSpecimen::Echo>& echoes) const {
    if (At(IEActive) == 0)
        return {};
    for (const CSpecimen::Echo& echo : echoes)
        if (echo.Time >= At(IEStart) && echo.Time <= At(IEEnd) && echo.Level >= SurfaceLevel())
            return echo.Time + ViewOffset();
    return {};
}
