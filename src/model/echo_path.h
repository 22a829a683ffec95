#pragma once

#include "model/ascan.h"
#include "model/channel/echo_point.h"
#include "signal/geometry.h"

#include <optional>
#include <span>

class CPulrec;

/// Follows the echo of the surface through the samples from its flank on.
SurfaceEcho FollowSurface(std::span<const int16_t> trace, double microsecondsPerSample);

/// By how many samples an echo reaches a threshold later in its rise than the surface did: the
/// weaker it is, the nearer to its peak. The surface had that so many samples behind its flank.
int LatenessOfFlank(std::span<const int16_t> trace, int flank, int riseOfSurface);

/// How far the sound goes from the surface of the test piece to what an A-scan shows, for any
/// number of A-scans that are evaluated with the settings of one channel. Behind water each A-scan
/// has a surface of its own, or none. Whoever needs a depth asks here.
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
    /// Not from recordings of a gate view, which newer hardware begins behind the surface.
    bool KnowsSurface(const CAScan& scan) const;
    /// Then the surface has no peak, and only flanks tell a depth.
    bool IsSurfaceClipped(const CAScan& scan) const;
    /// Where a recorded trace, which begins at the flank of its surface, has the peak of that.
    struct SurfacePeak {
        int Offset = 0;      ///< samples
        bool IsKnown = true; ///< else only flanks tell a depth
    };
    SurfacePeak PeakOfSurface(const TraceRecord& traces) const;

private:
    std::optional<double> TimeOf(const EchoPointValues& echo, bool hasTimes) const;
    std::optional<double> TimeOfFlank(const CAScanGateResult& gate, const TraceRecord& traces,
                                      const SurfaceEcho& surface) const;
    float PathOf(std::optional<double> time) const;
    SurfaceEcho SurfaceOf(const CAScan& scan) const;
    SurfaceEcho SurfaceIn(std::span<const int16_t> trace) const;
    double SampleStep(int sampleCount) const;

    EchoPoint m_point;
    bool m_preciseTimes;
    bool m_followsEcho;
    /// Older hardware does, but of recordings only those with times tell that they are its own.
    bool m_beginsAtPeak;
    DisplayWindow m_window; ///< from the surface on
};
