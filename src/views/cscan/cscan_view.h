#pragma once

#include "views/cscan/cscan_volume.h"

#include <array>

// How the operator looks at a C-scan and what he has measured in it. Plain values in millimetres:
// the screen and the picks change them, the controls draw them, the file keeps them.

struct CScanMeasureItem {
    bool On = false;
    float Value = 0;
    bool operator==(const CScanMeasureItem&) const = default;
};
enum class CScanMeasure { Length, Width, Depth };

struct CScanSectionState {
    enum class Kind : int16_t {
        Line,  ///< the sections show one column and one row
        Slice, ///< the plan shows one depth
        Off
    };
    Kind Mode = Kind::Off;
    float Length = 0, Width = 0; ///< where the lines cross
    float Depth = 0;             ///< of the slice
    float Spare = 0;             ///< only passed on
    bool operator==(const CScanSectionState&) const = default;
};

/// From the bottom of a floor map upwards.
struct VirtualAScanLine {
    enum class Stages : int16_t { Off, Vertical, Angled };
    float Length = 0;
    int32_t Start = 0; ///< along the length
    float Angle = 0;   ///< degrees from the vertical towards greater lengths, as the picture shows
    Stages Stage = Stages::Off;
    bool Visible = false;
    bool operator==(const VirtualAScanLine&) const = default;
};

struct CScanSegmentPick {
    float LengthFrom = 0, LengthTo = 0, WidthFrom = 0, WidthTo = 0;
};

struct CScanView {
    bool Flipped = false;
    bool DistanceMap = false;   ///< the plan shows the depth of the first echo
    bool ThicknessMask = false; ///< the sections show the wall above the first echo
    bool CurvedSection = false; ///< counts only for a scan that IsCurved
    std::optional<CScanPlace> Mark = {};
    /// First and second cursor of the length, of the width, of the depth. A floor map's widths
    /// count from the top here too, and from the bottom for the operator.
    std::array<CScanMeasureItem, 6> Cursors{};
    CScanSectionState Section = {};
    VirtualAScanLine Line = {};

    CScanMeasureItem& Cursor(CScanMeasure measure, int which) {
        return Cursors[size_t(2 * int(measure) + which)];
    }
    const CScanMeasureItem& Cursor(CScanMeasure measure, int which) const {
        return Cursors[size_t(2 * int(measure) + which)];
    }
    bool operator==(const CScanView&) const = default;
};
