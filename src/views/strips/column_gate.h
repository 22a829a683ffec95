#pragma once

#include "model/ascan_evaluator.h"
#include "model/echo_path.h"

/// What gate A found in one column.
struct ColumnResult {
    bool HasData = false;
    bool Echo = false;
    float Depth = 0;  ///< of the echo's flank, in the channel's unit
    float Height = 0; ///< as a fraction of the screen's
};

/// Gate A of these settings, which are collected once for any number of columns. Threads may share
/// it.
class ColumnGate {
public:
    explicit ColumnGate(const CPulrec& settings);

    ColumnResult Measure(const TraceRecord& traces) const {
        const CAScan* scan = m_evaluator.Evaluate(traces);
        if (!scan)
            return {};
        return {.HasData = true,
                .Echo = HasFlank(scan->GateA),
                .Depth = m_path.ToFlank(traces, scan->GateA),
                .Height = HasFlank(scan->GateA) ? HeightOfEcho(*scan) : 0};
    }

private:
    /// Of the first one, which may have crossed the threshold with a far lower half wave.
    float HeightOfEcho(const CAScan& scan) const;

    CAScanEvaluator m_evaluator;
    EchoPath m_path;
    float m_end;       ///< of the gate, as a fraction of the trace
    double m_halfWave; ///< the longest one, likewise
    bool m_isBipolar;
};
