#pragma once

#include "signal/trace_logic.h"
#include "signal/trace_scale.h"

#include <cstdint>
#include <span>

/// What one gate found in one A-scan. Positions are fractions of the trace, times are
/// microseconds, amplitudes fractions of full screen height; -1 where nothing was found.
struct CAScanGateResult {
    float FlankPos = -1, FlankAmp = 0;
    float FirstPeakPos = -1, FirstPeakAmp = 0;
    float PeakPos = -1, PeakAmp = 0;
    float FlankTime = -1, FirstPeakTime = -1, PeakTime = -1;
    float SelectedPos = -1, SelectedAmp = -1;
    bool Active = false;
};

/// A gate as it lies over a trace.
struct GateSettings {
    bool On = false;
    float Start = 0; ///< fractions of the trace
    float Width = 0;
    int Threshold = 0; ///< percent of screen height; negative below the zero line
    /// The zero line is in the middle, as in the RF display.
    bool Bipolar = false;
    /// Signed threshold ordinates for each sample in place of Threshold, as those of a DAC curve;
    /// the last one also holds for all samples behind it.
    std::span<const int32_t> Curve;
    /// The ordinate that counts as 0 for the highest sample of a bipolar trace.
    float PeakZero = MiddleOrdinate;
};

/// The precise times of flight that came with the samples; both arrays, or none.
struct SampleTimes {
    std::span<const int32_t> First, Second;
    int Logic = TraceLogic::Minimum; ///< which of them, as for the traces
    float Surface = 0;               ///< microseconds; times of flight count from there

    /// From the pulse to a sample, which has a tick of the 80 MHz clock.
    static constexpr float Microseconds(double ticks) { return float(ticks * 0.0125 - 2.5); }
};

/// Finds where the trace reaches the threshold (flank), the first maximum after that (first peak)
/// and the highest sample (peak). Leaves the selected point to the caller.
CAScanGateResult EvaluateGate(std::span<const float> ordinates, const GateSettings& gate,
                              const SampleTimes& times = {});
