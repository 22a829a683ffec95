#pragma once

#include <cstdint>

/// A stretch of the trace that is shown with a gain of its own.
struct CGainZone {
    bool On = false;
    float Start = 0; ///< fractions of the trace
    float End = 0;
    int16_t Threshold = 0; ///< the gate's, in percent; carried for the instrument
    float Gain = 0;        ///< dB
};
