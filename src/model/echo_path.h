#pragma once

#include "model/ascan.h"
#include "model/channel/echo_point.h"
#include "signal/echo_hill.h"
#include "signal/geometry.h"

#include <optional>
#include <span>

class CPulrec;

/// Follows the echo of the surface through the samples from its flank on. So many microseconds
/// later, where the gate begins, only others come.
SurfaceEcho FollowSurface(const TraceRecord& traces, double microsecondsPerSample,
                          double sampleScale, double toGate);

/// How far the sound goes from the surface of the test piece to what an A-scan shows, for any
/// number of A-scans that are evaluated with the settings of one channel. Behind water each A-scan
/// has a surface of its own, or none, and depths go from its crest to that of the echo: flank,
/// first peak and peak only tell which echo is meant, since a weak one reaches a threshold late in
/// its rise. Whoever needs a depth asks here.
class EchoPath {
public:
    static constexpr float None = -1;

    explicit EchoPath(const CPulrec& channel);
    /// To the echo in gate A, in the unit of the channel; None without an echo or a surface.
    float operator()(const CAScan& scan) const { return To(m_point, scan); }
    /// The path to another point of the echo than the channel measures at.
    float To(EchoPoint point, const CAScan& scan) const;
    /// To the flank that gate A has found in a record of a store.
    float ToFlank(const TraceRecord& traces, const CAScanGateResult& gate) const;
    /// Microseconds there and back, for either gate of the A-scan. Below 0 before the surface.
    /// Where nobody knows the surface's peak, it is the flank's, whatever the point.
    std::optional<double> Time(const CAScan& scan, const CAScanGateResult& gate,
                               EchoPoint point) const;
    /// Not in older recordings of a gate view, which begin behind the surface.
    bool KnowsSurface(const CAScan& scan) const;
    /// Microseconds from the surface's flank, where newer hardware begins its traces, to its crest.
    std::optional<double> CrestBehindFlank(const CAScan& scan) const;
    /// The echo of the surface, in samples from the beginning of a trace.
    struct Surface {
        double Crest = 0;
        bool IsKnown = true; ///< else only flanks tell a depth
        /// Finds those that look like it.
        std::optional<EchoHill> Echo = {};
        double ToEcho = 0; ///< when another echo stands in for it: how far behind it that lies
    };
    Surface SurfaceIn(const TraceRecord& traces) const;
    /// How far an echo lies behind the surface, in samples of the display, also between two of
    /// them. `sample`: where that point of it was found.
    double SampleInPiece(const TraceRecord& traces, const Surface& surface, int sample,
                         EchoPoint point) const;

private:
    std::optional<double> TimeOf(const EchoPointValues& echo, bool hasTimes) const;
    std::optional<double> TimeIn(const TraceRecord& traces, const Surface& surface,
                                 const CAScanGateResult& gate, EchoPoint point) const;
    float PathOf(std::optional<double> time) const;
    Surface SurfaceOf(const CAScan& scan) const;
    Crests CrestsOf(const TraceRecord& traces) const;
    double SampleStep(int sampleCount) const;

    EchoPoint m_point;
    bool m_preciseTimes;
    bool m_followsEcho;
    double m_sampleScale;
    DisplayWindow m_window; ///< from the surface on
};
