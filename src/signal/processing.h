#pragma once

#include "signal/display_mode.h"
#include "signal/gain_zone.h"
#include "signal/trace_logic.h"

#include <cstdint>

/// Which settings of a CAScanProcParams the caller fixed; processing fills in the others.
enum ProcFix : uint32_t {
    PP_FIX_REJECT = 0x01,
    PP_FIX_DISPLAY = 0x02,
    PP_FIX_GAIN = 0x04,
    PP_FIX_TCG = 0x08,
    PP_FIX_ZONE_A = 0x10,
    PP_FIX_ZONE_B = 0x20,
    PP_FIX_LOGIC = 0x40,
    PP_NO_STANDARD_LEVEL = 0x80, ///< the gain is not normalised to the standard level
};

/// The settings with which an A-scan's display ordinates were computed.
struct CAScanProcParams {
    uint32_t Fixed = 0;
    int32_t Reject = 0; ///< percent
    ::DisplayMode DisplayMode = DisplayMode::FullWave;
    float Gain = 0;                  ///< dB
    const float* TcgTable = nullptr; ///< 400 factors of the channel; null in a stored block
    bool TcgOn = false;
    CGainZone ZoneA;
    CGainZone ZoneB;
    int16_t Logic = TraceLogic::Minimum;
};
