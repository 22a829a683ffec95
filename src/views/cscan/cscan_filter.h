#pragma once

#include "tools/scan_palette.h"

#include <array>
#include <limits>

/// Echoes outside are left out; millimetres.
struct CScanDepthWindow {
    float Start = 0, End = 0;
    bool operator==(const CScanDepthWindow&) const = default;
};

/// What the operator has left out of a C-scan, whatever scale of colours and gate it is looked at
/// with: what those make of it is worked out where it is needed, and never kept.
struct CScanFilter {
    static constexpr float Lowest = std::numeric_limits<float>::lowest(),
                           Highest = std::numeric_limits<float>::max();
    /// Weaker echoes are grey: as the scale counts, for each ColorMode.
    std::array<float, 2> Weakest{Lowest, Lowest};
    CScanDepthWindow Depths{Lowest, Highest};

    /// The last level that keeps its colour, or NoFilterCut.
    int CutOn(const CColorRepresentation& colors, ColorMode mode) const;
    /// Those that a gate shows; all of them if it reaches none that are set.
    CScanDepthWindow DepthsIn(const CScanDepthWindow& gate) const;
    // What stays as it is shown stays as it was set.
    void SetCut(int cut, const CColorRepresentation& colors, ColorMode mode);
    void SetDepths(const CScanDepthWindow& depths, const CScanDepthWindow& gate);
    /// What another one leaves out of the picture in this mode.
    void TakeOver(const CScanFilter& other, ColorMode mode);

    bool operator==(const CScanFilter&) const = default;
};
