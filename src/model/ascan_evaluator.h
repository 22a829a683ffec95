#pragma once

#include "model/ascan.h"
#include "model/channel/echo_point.h"

#include <span>
#include <vector>

class CPulrec;

/// Gate A's threshold relative to the DAC curve, as an ordinate for each sample; the last one holds
/// for all behind it. Empty while that threshold is off.
std::vector<int32_t> CurveThresholds(const CPulrec& channel);

/// Forms and evaluates A-scans with the settings of a channel, which it collects once for any
/// number of them. Threads may share one. It lives for one operation: it neither sees later
/// changes of the channel nor outlives it.
class CAScanEvaluator {
public:
    explicit CAScanEvaluator(const CPulrec& channel);
    CAScanEvaluator(const CAScanEvaluator&) = delete;
    CAScanEvaluator& operator=(const CAScanEvaluator&) = delete;

    /// Fills in what the caller did not fix.
    void FillProcessingBlock(const CAScan& scan, CAScanProcParams& params) const;
    /// Makes the display ordinates, unless they are current.
    void Process(CAScan& scan, const CAScanProcParams& params) const;
    /// Finds the echoes in both gates, unless that was done. False for an A-scan without samples.
    bool Evaluate(CAScan& scan) const;
    /// The same for many, on all processors.
    void EvaluateAll(std::span<CAScan* const> scans) const;
    /// What gate A finds in an A-scan that is left as it is. One that was formed is taken so.
    CAScanGateResult MeasureGateA(const CAScan& scan) const;

private:
    struct Gate {
        GateSettings Settings;
        EchoPoint Selected = EchoPoint::None;
        bool AlarmOn = false;
        bool AlarmWithoutEcho = false;
    };
    void FormOrdinates(const CAScan& scan, const CAScanProcParams& params,
                       std::span<float> ordinates) const;
    float GainForStandardLevel(const CAScan& scan) const;
    CAScanGateResult Measure(const CAScan& scan, const Gate& gate) const;
    void CollectGates(const CPulrec& channel);

    CAScanProcParams m_params; ///< the channel's own, with its TCG table
    double m_sampleScale;
    float m_standardLevel = 0; ///< 0: the gain is not normalised
    bool m_standardDownwards = false;
    Gate m_gateA, m_gateB;
    std::vector<int32_t> m_curve; ///< threshold of gate A for each sample
    bool m_preciseTimes = false;
    float m_probeDelay = 0;
};
