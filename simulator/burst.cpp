#include "simulator/burst.h"

#include <algorithm>
#include <numbers>
#include <span>

namespace {

/// The top of a half wave.
struct Top {
    double Cycles; ///< from the surface's crest on
    double Height;
};
using Tops = std::vector<Top>;

/// Echoes as transducers send them, computed from the acoustics of crystal, backing, matching layer
/// and water. No formula for a hill describes them: that is what they are for.
struct ComputedProbe {
    Tops Surface, Within; ///< the latter if grain has changed it
};
// clang-format off
const ComputedProbe ComputedProbes[] = {
    // 1: short, and coarse grain
    {{{-1.01, .26}, {-.5, -.84}, {0, 1}, {.51, -.49}, {1.5, .06}, {1.99, -.03}},
     {{-1, .25}, {-.49, -.79}, {.03, 1}, {.57, -.52}, {1.49, .06}, {2.01, -.03}}},
    // 2: rings on from its backing
    {{{-1.5, -.06}, {-1.01, .3}, {-.51, -.73}, {0, 1}, {.52, -.85}, {1.09, .41}, {2.04, -.25},
      {2.63, .22}, {3.25, -.11}, {4.03, .07}, {4.74, -.05}, {5.39, .03}}, {}},
    // 3: ordinary
    {{{-1.08, .28}, {-.54, -.82}, {0, 1}, {.52, -.9}, {1.04, .72}, {1.55, -.46}, {2.05, .28},
      {2.57, -.14}, {3.07, .06}},
     {{-1.1, .28}, {-.53, -.81}, {.02, 1}, {.54, -.9}, {1.06, .73}, {1.57, -.47}, {2.08, .29},
      {2.59, -.15}, {3.11, .07}}},
    // 4: two crests of nearly one height, 1.4 cycles apart
    {{{-1.01, .19}, {-.51, -.66}, {0, 1}, {.52, -.87}, {1.37, .86}, {1.88, -.72}, {2.39, .48},
      {3.2, -.25}, {3.73, .2}, {4.26, -.13}, {5.03, .07}, {5.55, -.05}, {6.08, .03}}, {}},
    // 5: without a matching layer, long
    {{{-.55, -.4}, {0, 1}, {.54, -.98}, {1.05, .86}, {1.55, -.81}, {2.06, .62}, {2.56, -.53},
      {3.07, .4}, {3.57, -.32}, {4.07, .24}, {4.57, -.18}, {5.07, .14}, {5.57, -.1}, {6.07, .08},
      {6.57, -.05}, {7.07, .04}, {7.58, -.03}}, {}},
    // 6: grain lifts another of two equal half waves
    {{{-1.79, .13}, {-1.27, -.56}, {-.73, .97}, {0, -1}, {.52, .6}, {1.2, -.18}, {1.97, .08},
      {3.01, -.04}},
     {{-1.69, .14}, {-1.18, -.56}, {-.65, 1}, {-.11, -.96}, {.46, .5}, {1.23, -.17}, {1.91, .07},
      {2.93, -.03}}},
};
// clang-format on

/// From top to top, and half a cycle beyond the outer ones.
double HeightAt(const Tops& tops, double cycles) {
    const auto next =
        std::ranges::find_if(tops, [&](const Top& top) { return top.Cycles > cycles; });
    const Top from = next == tops.begin() ? Top{next->Cycles - 0.5, 0} : *(next - 1);
    const Top to = next == tops.end() ? Top{from.Cycles + 0.5, 0} : *next;
    const double part = std::clamp((cycles - from.Cycles) / (to.Cycles - from.Cycles), 0.0, 1.0);
    return std::lerp(from.Height, to.Height, (1 - std::cos(std::numbers::pi * part)) / 2);
}

} // namespace

/// From the crest outwards; half as high after so many cycles.
std::vector<float> Burst::Side(double frequency, double cycles, double shape, double ringing) {
    constexpr double Rung = 0.3;   // part of the crest, of which a tenth is left in the end
    constexpr double Nothing = 13; // halvings
    const double length = cycles / frequency, end = length * std::pow(Nothing, 1 / shape);
    std::vector<float> values(size_t(std::ceil(std::max(end, 2 * ringing) * PerMicrosecond)) + 2);
    for (size_t i = 0; i < values.size(); ++i) {
        const double t = double(i) / PerMicrosecond;
        double envelope = std::exp2(-std::pow(t / length, shape));
        if (ringing > 0)
            envelope = std::max(envelope, Rung * std::pow(10, -t / ringing));
        values[i] = float(std::cos(2 * std::numbers::pi * frequency * t) * envelope);
    }
    return values;
}

Burst::Burst(double frequency, const Habits& habits, bool fromSurface) {
    if (habits.Probe >= 1) {
        const size_t last = std::size(ComputedProbes);
        const ComputedProbe& probe = ComputedProbes[std::min(size_t(habits.Probe), last) - 1];
        const Tops& tops = fromSurface || probe.Within.empty() ? probe.Surface : probe.Within;
        const double perCycle = PerMicrosecond / frequency;
        m_rising.resize(size_t((0.5 - tops.front().Cycles) * perCycle) + 1);
        m_falling.resize(size_t((0.5 + tops.back().Cycles) * perCycle) + 1);
        for (size_t i = 0; i < m_rising.size(); ++i)
            m_rising[i] = float(HeightAt(tops, -double(i) / perCycle));
        for (size_t i = 0; i < m_falling.size(); ++i)
            m_falling[i] = float(HeightAt(tops, double(i) / perCycle));
        return;
    }
    const double ringing = fromSurface ? habits.Ringing : 0;
    const double rise = std::max(habits.Rise > 0 ? habits.Rise : habits.Cycles / 2, 0.1);
    const double fall = std::max(habits.Cycles - rise, 0.1);
    const double shape = std::clamp(habits.Shape, 1.0, 8.0);
    m_rising = Side(frequency, rise, shape, 0);
    m_falling = rise == fall && ringing == 0 ? m_rising : Side(frequency, fall, shape, ringing);
}
