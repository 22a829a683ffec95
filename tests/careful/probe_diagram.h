#pragma once

#include "model/channel/dgs_data.h"

/// The diagram that a probe's maker gives, as an operator reads it: how strong an echo is by its
/// sound path. Between two points of the diagram it falls by as many dB with each millimetre.
struct ProbeDiagram {
    const DgsTable* Table = nullptr;
    int Probe = 0, Diameter = 0; ///< of the reflector, by their places in the table
    double LossPerMetre = 40;    ///< dB, each way

    const DgsProbe& Data() const { return Table->Probes[size_t(Probe)]; }
    double Delay() const { return Data().DelayPath * 2000 / Data().DelayVelocity; }
    /// Of the reflector, as a part of its strongest one. Nothing beyond the diagram.
    std::optional<double> StrengthAt(double path) const;
    /// By which the reflector's strongest echo comes as high as that of a back wall; dB.
    double Gain() const;

private:
    struct Point {
        double Path, Strength;
    };
    std::vector<Point> Curve(const DgsTable::PerDistance<float>& gains) const;
};
