#pragma once

#include "model/cscan_settings.h"
#include "ui/screen.h" // CScanKind

#include <optional>

class CPulrec;

CScanKind KindOf(const CXYEncoderSettings& setup);
bool NormalizesToDac(const CXYEncoderSettings& setup);
/// One peak for each A-scan, whatever its depth.
bool MapsAttenuation(const CXYEncoderSettings& setup);

/// A cell of the plan view. Rows count along the length, which the picture shows from left to
/// right; columns along the width, from top to bottom.
struct CScanCell {
    int Row = 0, Column = 0;
    bool operator==(const CScanCell&) const = default;
};

/// Millimetres from the beginning of the length and of the width, as the axes show them.
struct CScanPlace {
    double Length = 0, Width = 0;
    bool operator==(const CScanPlace&) const = default;
};

/// One direction of the grid, spread over a row of pixels. It is the one mapping between pixel,
/// cell and millimetre: a cell belongs to the pixel on which its middle lies.
struct CScanAxis {
    double Extent = 1; ///< millimetres; the last cell may be cut short by it, or reach up to it
    double CellSize = 1;
    int Cells = 1;
    int Pixels = 1;

    /// [First, End), never empty.
    struct Range {
        int First = 0, End = 1;
        bool operator==(const Range&) const = default;
    };
    /// What lies beside the axis counts at its nearest end.
    int CellAt(double millimetres) const;
    int PixelAt(double millimetres) const;
    double MiddleOfCell(int cell) const;
    /// Between the pixels: whole numbers are their beginnings.
    double ToPixels(double millimetres) const { return millimetres * Pixels / Extent; }
    double ToMillimetres(double pixels) const { return pixels * Extent / Pixels; }
    /// Those that belong to a pixel; where there is none, the one that it lies in.
    Range CellsOf(int pixel) const;
    /// With as many pixels as it takes to reach each cell.
    CScanAxis Fine() const { return {Extent, CellSize, Cells, std::max(Pixels, Cells)}; }
};

/// How a scan divides its area and the depth of gate A. All lengths are millimetres.
struct CScanGrid {
    int Rows = 1, Columns = 1, Slices = 1;
    /// The steps in which records are placed. Those of a floor map's columns are its samples,
    /// while its cells measure one millimetre.
    float RowSize = 1, ColumnSize = 1;
    float DepthStep = 0;
    float LengthExtent = 1, WidthExtent = 1;
    float DepthExtent = 0; ///< a floor map has no depth
    float WidthOffset = 0; ///< of the zero line; added to a probe's position
    float DepthStart = 0;

    bool HasDepth() const { return DepthExtent > 0; }
    float DepthEnd() const { return DepthStart + DepthExtent; }
    size_t CellCount() const { return size_t(Rows) * size_t(Columns); }
    bool Contains(CScanCell cell) const {
        return cell.Row >= 0 && cell.Row < Rows && cell.Column >= 0 && cell.Column < Columns;
    }
    size_t IndexOf(CScanCell cell) const {
        return size_t(cell.Column) * size_t(Rows) + size_t(cell.Row);
    }

    CScanAxis LengthAxis(int pixels = 1) const;
    CScanAxis WidthAxis(int pixels = 1) const;
    /// Counts from DepthStart.
    CScanAxis DepthAxis(int pixels = 1) const;
    CScanCell CellAt(CScanPlace place) const;
    CScanPlace MiddleOf(CScanCell cell) const;
    int SliceAt(double depth) const { return DepthAxis().CellAt(depth - DepthStart); }
    bool operator==(const CScanGrid&) const = default;
};

/// Gate A in the channel's unit: the region of interest.
struct CScanGate {
    float Start = 0, Width = 0;
    int Threshold = 0;

    static CScanGate Of(const CPulrec& channel);
    bool operator==(const CScanGate&) const = default;
};

/// Of A-scans with so many samples. Nothing for numbers that make no grid, or one of more than
/// 32,767 cells in any direction.
std::optional<CScanGrid> MakeCScanGrid(const CXYEncoderSettings& setup, const CPulrec& channel,
                                       const CScanGate& gate, int samples);
