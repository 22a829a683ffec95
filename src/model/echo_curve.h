#pragma once

#include "model/channel/echo_point.h"
#include "model/channel/pulrec_state.h"

#include <optional>
#include <span>
#include <vector>

class CAScan;
class CPulrec;

/// For settings that were copied for a scan before the interface gate of `live` had seen an echo:
/// only with the first one it is known how deep a curve lies that was recorded without the gate.
/// Called before the first A-scan with a surface is recorded. False when nothing has changed.
bool TakeSurface(CPulrec& settings, const CPulrec& live);

/// How far an echo is from the curve of its channel: a DAC, TCG or DGS curve, or one in dB/mm. The
/// curve holds at the receiver's gain, and rises with every sample that is shown with another one:
/// that of a gate, or the one that the standard level chose for the A-scan. Whoever compares an
/// echo with a curve asks here.
///
/// It lives for one operation, and sees no later changes of the channel.
class EchoCurve {
public:
    explicit EchoCurve(const CPulrec& channel);

    /// dB that an echo lies above the curve. Nothing for one without height.
    std::optional<double> LevelOf(const EchoPointValues& echo, const CAScan& scan) const;
    /// dB that its sample is shown higher than the receiver's gain alone would.
    float RaiseOf(const EchoPointValues& echo, const CAScan& scan) const;

    /// dB by which the standard level, or who shows the A-scan, has raised it. A gate with a gain
    /// of its own keeps that.
    float LiftOf(const CAScan& scan) const;
    /// The curve over each sample of an A-scan with such a lift, as fractions of screen height.
    std::vector<float> Heights(int samples, float lift = 0) const;
    /// Lifts a curve that was drawn without.
    void Lift(std::span<float> heights, float decibels) const;

private:
    float RaiseAt(int sample, int samples, float lift) const;
    float PointAt(int sample, int samples) const;

    std::array<float, CurveWidth> m_points;
    float m_gain;
    std::array<CGainZone, 2> m_zones; ///< A's wins where both gates lie
};
