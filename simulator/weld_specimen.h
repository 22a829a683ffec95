#pragma once

#include "simulator/specimen.h"

/// A virtual butt weld under a pair of probes that face each other across it and move along it.
/// They receive the lateral wave, what the tips of cracks diffract, and the back wall. Positions
/// are millimetres along the weld; beside it the probes have no contact.
class CWeldSpecimen {
public:
    struct Crack {
        double Start, End;
        double Top, Bottom; ///< depths of its tips
    };
    struct Shape {
        double Length = 300;
        double Thickness = 30;
        double Velocity = 5920;
        double Separation = 80; ///< of the probes
        double ProbeDelay = 4;  ///< microseconds in both wedges
        double WaterPath = 0;   ///< mm under each probe
        /// The second one is hidden in the lateral wave.
        std::vector<Crack> Cracks = {{110, 150, 12, 18}, {215, 240, 2, 4.5}};
        /// Microseconds by which the coupling makes all times earlier or later, at most.
        double Wander = 0.002;
        double Noise = 0.03; ///< part of CSpecimen::BackWallLevel
    };

    explicit CWeldSpecimen(uint64_t seed = 1) : CWeldSpecimen(Shape(), seed) {}
    CWeldSpecimen(const Shape& shape, uint64_t seed) : m_shape(shape), m_seed(seed) {}

    void PutWater(double millimetres) { m_shape.WaterPath = millimetres; }

    /// When the sound has come by way of a point at this depth, `aside` from the line between the
    /// probes; without the coupling's wander.
    double TimeOf(double depth, double aside = 0) const;
    double WanderAt(double position) const;
    std::vector<CSpecimen::Echo> Echoes(double position) const;

    /// The same shot at the same place gives the same noise.
    RawTraces Measure(double position, const PulseSettings& settings, uint64_t shot) const;

private:
    double TimeOutside() const { return m_shape.ProbeDelay + TimeInWater(m_shape.WaterPath); }
    double ConvertedBackWallTime() const;

    Shape m_shape;
    uint64_t m_seed;
};
