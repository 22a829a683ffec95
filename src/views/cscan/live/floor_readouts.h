#pragma once

#include "views/cscan/cscan_placement.h"

#include <array>

struct FloorReadout {
    QString Text;
    bool Valid = true; ///< within its limits
    bool operator==(const FloorReadout&) const = default;
};

/// Where a floor map's probe is, in the operator's words and unit: its distance from the zero line,
/// its place along the microphones' bar, and its angle, which is empty unless it swivels.
std::array<FloorReadout, 3> FloorReadouts(const CFloorMapSettings& setup, LengthUnit unit,
                                          const std::optional<ProbePosition>& position);
