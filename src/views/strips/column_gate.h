#pragma once

#include "model/ascan_evaluator.h"
#include "model/echo_path.h"

/// What gate A found in one column.
struct ColumnResult {
    bool HasData = false;
    bool Echo = false;
    float Depth = 0;     ///< of the echo's flank, in the channel's unit
    float Amplitude = 0; ///< of its first peak, as a fraction of screen height
};

/// Gate A of these settings, which are collected once for any number of columns. Threads may share
/// it.
class ColumnGate {
public:
    explicit ColumnGate(const CPulrec& settings) : m_evaluator(settings), m_path(settings) {}

    ColumnResult Measure(const TraceRecord& traces) const {
        const CAScan* scan = m_evaluator.Evaluate(traces);
        if (!scan)
            return {};
        return {.HasData = true,
                .Echo = HasFlank(scan->GateA),
                .Depth = m_path.ToFlank(traces, scan->GateA),
                .Amplitude = scan->GateA.FirstPeakAmp};
    }

private:
    CAScanEvaluator m_evaluator;
    EchoPath m_path;
};
