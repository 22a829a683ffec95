#pragma once

#include "model/ascan.h"
#include "model/channel/echo_point.h"
#include "model/echo_curve.h"

#include <functional>
#include <span>
#include <vector>

class CPulrec;
class TraceStore;

/// Forms and evaluates A-scans with the settings of a channel, which it collects once for any
/// number of them. Threads may share one. It lives for one operation: it neither sees later
/// changes of the channel nor outlives it.
class CAScanEvaluator {
public:
    explicit CAScanEvaluator(const CPulrec& channel);
    /// For A-scans of other hardware.
    CAScanEvaluator(const CPulrec& channel, double sampleScale);
    CAScanEvaluator(const CAScanEvaluator&) = delete;
    CAScanEvaluator& operator=(const CAScanEvaluator&) = delete;

    /// Fills in what the caller did not fix.
    void FillProcessingBlock(const TraceRecord& traces, CAScanProcParams& params) const;
    /// Makes the display ordinates, unless they are current.
    void Process(CAScan& scan, const CAScanProcParams& params) const;
    /// Finds the echoes in both gates, unless that was done. False for an A-scan without samples.
    bool Evaluate(CAScan& scan) const;
    /// Evaluate for many, on all processors.
    void EvaluateAll(std::span<CAScan* const> scans) const;

    // --- Records of a TraceStore. `params`: what the caller fixes.
    /// The ordinates and the gate results of raw traces, but not their samples: in the calling
    /// thread's scratch A-scan, which its next call overwrites. Null for an empty record.
    const CAScan* Evaluate(const TraceRecord& traces, const CAScanProcParams& params = {}) const;
    /// Evaluates every record that is not empty. `take` is called on all processors, in no order.
    void EvaluateAll(const TraceStore& store,
                     const std::function<void(size_t number, const CAScan& scan)>& take,
                     const CAScanProcParams& params = {}) const;
    /// Peak hold; an empty record becomes these traces. Gives the record's new ordinates, in the
    /// calling thread's scratch A-scan. Null, and nothing changes, when they do not match.
    const CAScan* MergePeak(TraceStore& store, size_t number, const TraceRecord& traces) const;

private:
    struct Gate {
        GateSettings Settings;
        EchoPoint Selected = EchoPoint::None;
    };
    void Form(const TraceRecord& traces, const CAScanProcParams& params, CAScan& scan) const;
    /// In an A-scan of any length, which does not get the samples.
    void FormIn(CAScan& scratch, const TraceRecord& traces,
                const CAScanProcParams& params = {}) const;
    void FormToCompare(CAScan& scratch, const TraceRecord& traces) const;
    void FormOrdinates(const TraceRecord& traces, const CAScanProcParams& params,
                       std::span<float> ordinates) const;
    float GainForStandardLevel(const TraceRecord& traces) const;
    void MeasureGates(const TraceRecord& traces, CAScan& scan) const;
    CAScanGateResult Measure(const TraceRecord& traces, const CAScan& formed,
                             const Gate& gate) const;
    void DrawThresholds(float lift, std::span<int32_t> thresholds) const;
    float SurfaceTime(const TraceRecord& traces) const;
    std::span<const int16_t> ShownTrace(const TraceRecord& traces) const;
    void CollectGates(const CPulrec& channel);

    CAScanProcParams m_params; ///< the channel's own, with its TCG table
    double m_sampleScale;
    float m_standardLevel = 0; ///< 0: the gain is not normalised
    bool m_standardDownwards = false;
    Gate m_gateA, m_gateB;
    std::optional<EchoCurve> m_curve; ///< when gate A's threshold is relative to it
    double m_overCurve = 1;           ///< then: by this factor
    /// Then, for each sample, unless the standard level raises the A-scan.
    std::vector<int32_t> m_thresholds;
    bool m_preciseTimes = false;
    bool m_followsEcho = false;
    float m_probeDelay = 0;
    float m_startInPiece = 0; ///< microseconds from the surface to the first sample
};
