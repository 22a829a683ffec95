#pragma once

#include "signal/trace_scale.h"

#include <cstdint>

/// A stretch of the trace that is shown with a gain of its own.
struct CGainZone {
    bool On = false;
    float Start = 0; ///< fractions of the trace
    float End = 0;
    int16_t Threshold = 0; ///< the gate's, in percent; carried for the instrument
    float Gain = 0;        ///< dB

    struct Samples {
        int First = 0, Last = -1;
        bool Has(int sample) const { return sample >= First && sample <= Last; }
    };
    /// Those of a trace of `count` that have the zone's gain. They may lie outside, as the zone
    /// may.
    Samples In(int count) const {
        return On ? Samples{SampleAtPlace(Start, count), SampleAtPlace(End, count)} : Samples();
    }
};
