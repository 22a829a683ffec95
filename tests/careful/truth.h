#pragma once

#include "simulator/specimen.h"

#include <optional>

// What the operator works out by himself: where the echoes of his plate come on the screen, and how
// high. Times are microseconds from the pulse, lengths millimetres; nothing here asks the program.

/// How he looks at the plate.
struct View {
    double From = 0, To = 0; ///< what the screen shows
    double Velocity = 5920;  ///< m/s, as he has set it
    double PulseWidth = 100; ///< ns
    double Gain = 30;        ///< dB
    double Cycles = 1;       ///< that an echo rings, between its half heights
    double Noise = 0;        ///< the strongest, in percent of the screen

    double TimeOf(double path) const { return path * 2000 / Velocity; }
    double PathOf(double time) const { return time * Velocity / 2000; }
    /// So far around its peak an echo is seen.
    double EchoReach() const { return 0.0036 * PulseWidth * Cycles; }
    /// By so many millimetres an echo that rings may lie beside its place, or any behind water,
    /// where the surface has a place, too.
    double Blur(bool behindWater) const {
        return behindWater || Cycles > 1 || Noise > 0 ? WaveLength() / 10 : 0;
    }
    /// Noise may lift the half wave before the highest one above it.
    double Lifted() const { return Noise > 0 ? WaveLength() / 4 : 0; }
    /// In percent of the screen.
    double HeightOf(const CSpecimen::Echo& echo) const;

private:
    /// Of which an echo's path has half, as it goes there and back.
    double WaveLength() const { return Velocity * PulseWidth * 2e-6; }
};

struct Gate {
    double From = 0, To = 0;
    double Threshold = 20; ///< percent
};

/// The one echo that a gate measures, or why nobody can say.
struct Finding {
    enum Kind { Echo, Nothing, Doubtful } What = Doubtful;
    double Time = 0;   ///< of its peak
    double Height = 0; ///< percent
};
/// The highest of those in the gate.
Finding HighestIn(const Gate& gate, const View& view, const std::vector<CSpecimen::Echo>& echoes);
/// The first one that reaches the threshold: the surface, when the gate is set for it.
Finding FirstIn(const Gate& gate, const View& view, const std::vector<CSpecimen::Echo>& echoes);
