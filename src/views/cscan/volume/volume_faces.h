#pragma once

#include "views/cscan/cscan_view.h"

#include <optional>

/// The cells of a grid that the 3D view shows; the ends are behind the last.
struct VolumeRange {
    int FirstRow = 0, EndRow = 1;
    int FirstColumn = 0, EndColumn = 1;

    static VolumeRange Whole(const CScanGrid& grid) { return {0, grid.Rows, 0, grid.Columns}; }
    /// From the nearest edges of cells; never empty.
    static VolumeRange Of(const CScanGrid& grid, const CScanSegmentPick& segment);
    bool operator==(const VolumeRange&) const = default;
};

/// One side of a cell and slice that holds an echo.
struct VoxelFace {
    /// In pairs along row, column and slice: the side where it begins, the one where it ends.
    enum Sides : uint8_t { RowStart, RowEnd, ColumnStart, ColumnEnd, Top, Bottom };
    uint16_t Row, Column, Slice; ///< from the range's first
    Sides Side;
    uint8_t Level;
};

/// The surface of the echoes in a part of a volume: all faces that no other echo in it covers. It
/// stands on its own; the scan may go meanwhile.
struct VolumeFaces {
    CScanGrid Grid;
    VolumeRange Range;
    std::vector<std::vector<VoxelFace>> OfColumn;

    size_t Count() const;
};

/// Drawn, each face takes 48 bytes.
inline constexpr size_t MostVolumeFaces = 24'000'000;

/// On all cores. Nothing when there are more than `most`, as in a large scan full of noise.
std::optional<VolumeFaces> BuildVolumeFaces(const CScanVolume& volume, const VolumeRange& range,
                                            size_t most = MostVolumeFaces);

/// The palette's entry for a slice, where colours stand for depths.
int DepthColorIndex(int slice, int slices);
