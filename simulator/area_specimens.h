#pragma once

#include "simulator/specimen.h"

// What hand-held C-scanners are tried on. Positions run along the scanner's base, `across` away
// from it.

/// 100 x 60 mm of plate with a whole pocket and two inclusions of known area in it.
CSpecimen::Shape PlatePatch();
inline constexpr double PatchLength = 100, PatchWidth = 60;

/// The wall of a pipe, unrolled: positions are arcs on its outer surface.
struct PipeSpecimen {
    double Diameter = 200;
    CSpecimen::Shape Wall = {.Thickness = 10,
                             .PocketPosition = 32,
                             .PocketHalfWidth = 14,
                             .PocketDepth = 3.5,
                             .PocketAcross = 22,
                             .Inclusions = {{10, 6.0, 4, 0.45, 9, true}}};
};

/// A tank's floor as an angle probe sees it: pits that reflect the beam from afar.
struct FloorSpecimen {
    struct Reflector {
        double Position, Across;
        double Strength; ///< part of LevelAt
    };
    std::vector<Reflector> Reflectors = {{40, 35, 1}, {95, 70, 0.7}, {120, 48, 0.35}, {165, 85, 1}};
    double Velocity = 3240;
    double BeamHalfWidth = 4; ///< where a reflector gives a third of its echo
    double Noise = 0.004;
    double WaterPath = 0; ///< mm; its surface is rough, and answers a slanting beam, too

    /// Of a reflector of strength 1 at this distance: the truth of a DAC curve.
    static double LevelAt(double distance);
    double TimeOf(double distance) const {
        return TimeInWater(WaterPath) + distance * 2000 / Velocity;
    }

    /// The beam runs across, turned by `angle` degrees towards greater positions.
    struct Probe {
        double Position = 0, Across = 0, Angle = 0;
    };
    std::vector<CSpecimen::Echo> Echoes(const Probe& probe) const;
    RawTraces Measure(const Probe& probe, const PulseSettings& settings, uint64_t shot) const;
};
