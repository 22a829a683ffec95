#pragma once

#include "foundation/round.h"
#include "foundation/text.h"
#include "setup/cscan/setup_page.h"

// The parameters that more than one page has, with the id of their control there.

inline PageParam BaseWidthParam(int id) {
    return {id,
            Text::Base,
            {100, 480, 0, {1, 2, 5, 10, 20, 100}},
            {4, 19, 2, {0.05F, 0.1F, 0.2F, 0.5F, 1, 2}}};
}

inline PageParam RegionWidthParam(int id) {
    return {id,
            Text::RegionWidth,
            {60, 500, 0, {1, 2, 5, 10, 20, 100}},
            {2.5F, 20, 1, {0.1F, 0.2F, 0.5F, 1, 2, 10}}};
}

/// A length that is only shown.
inline PageParam LengthReadout(int id, Text label, int decimals = 1, int inchDecimals = 2) {
    return {id, label, {-7500, 7500, decimals}, {-300, 300, inchDecimals}};
}

/// The index or the pitch of a motorised scan.
inline PageParam MotorStepParam(int id, Text label, int decimals) {
    return {
        id, label, {0.1F, 20, decimals, {0.1F, 1, 5}}, {0.01F, 0.7F, 2, {0.01F, 0.1F, 0.2F}}, 1};
}

inline PageParam ScanSpeedParam(int id) {
    return {id,
            Text::ScanSpeed,
            {10, 200, 1, {1, 2, 5, 10, 50, 100}},
            {0.4F, 7.8F, 1, {0.1F, 0.2F, 0.5F, 1, 2, 5}},
            3,
            Text::MillimetresPerSecond,
            Text::InchesPerSecond};
}

/// What the record holds, as it was set: tenths of inches are finer than its whole millimetres.
inline double ShownScanSpeed(int32_t millimetresPerSecond, double factor) {
    return RoundToDecimals(millimetresPerSecond / factor, 1);
}

/// As the record holds it: cut to whole millimetres, but not for the error of a way through inches.
inline int32_t WholeScanSpeed(double millimetresPerSecond) {
    return std::min(int32_t(millimetresPerSecond + 0.005), 200);
}
