#include "views/cscan/volume/volume_faces.h"

#include "foundation/parallel.h"
#include "foundation/round.h"
#include "tools/scan_palette.h"

#include <atomic>
#include <cstring>

VolumeRange VolumeRange::Of(const CScanGrid& grid, const CScanSegmentPick& segment) {
    const auto cells = [](float from, float to, float size, int count) {
        const int first = std::clamp(RoundToInt(std::min(from, to) / size), 0, count - 1);
        return std::pair(first,
                         std::clamp(RoundToInt(std::max(from, to) / size), first + 1, count));
    };
    const auto rows = cells(segment.LengthFrom, segment.LengthTo, grid.RowSize, grid.Rows);
    const auto columns = cells(segment.WidthFrom, segment.WidthTo, grid.ColumnSize, grid.Columns);
    return {rows.first, rows.second, columns.first, columns.second};
}

size_t VolumeFaces::Count() const {
    size_t count = 0;
    for (const std::vector<VoxelFace>& faces : OfColumn)
        count += faces.size();
    return count;
}

/// The first slice from this one on that holds an echo. Most do not: they go by eight at a time.
static size_t NextEcho(std::span<const uint8_t> levels, size_t slice) {
    constexpr uint64_t EightEmpty = 0x0101010101010101U * LevelNoData;
    for (uint64_t eight = 0; slice + sizeof eight <= levels.size(); slice += sizeof eight) {
        std::memcpy(&eight, &levels[slice], sizeof eight);
        if (eight != EightEmpty)
            break;
    }
    while (slice < levels.size() && levels[slice] > LevelWeakest)
        ++slice;
    return slice;
}

static void AddFacesOfCell(const CScanVolume& volume, const VolumeRange& range, CScanCell cell,
                           std::span<const uint8_t> nothing, std::vector<VoxelFace>& faces) {
    const auto [row, column] = cell;
    const std::span<const uint8_t> levels = volume.Levels(cell);
    // In the order of VoxelFace::Sides.
    const std::span<const uint8_t> beside[] = {
        row > range.FirstRow ? volume.Levels({row - 1, column}) : nothing,
        row + 1 < range.EndRow ? volume.Levels({row + 1, column}) : nothing,
        column > range.FirstColumn ? volume.Levels({row, column - 1}) : nothing,
        column + 1 < range.EndColumn ? volume.Levels({row, column + 1}) : nothing};
    for (size_t k = NextEcho(levels, 0); k < levels.size(); k = NextEcho(levels, k + 1)) {
        const auto add = [&](VoxelFace::Sides side) {
            faces.push_back({uint16_t(row - range.FirstRow), uint16_t(column - range.FirstColumn),
                             uint16_t(k), side, levels[k]});
        };
        for (size_t side = 0; side < std::size(beside); ++side) {
            if (beside[side][k] > LevelWeakest)
                add(VoxelFace::Sides(side));
        }
        if (k == 0 || levels[k - 1] > LevelWeakest)
            add(VoxelFace::Top);
        if (k + 1 == levels.size() || levels[k + 1] > LevelWeakest)
            add(VoxelFace::Bottom);
    }
}

std::optional<VolumeFaces> BuildVolumeFaces(const CScanVolume& volume, const VolumeRange& range,
                                            size_t most) {
    VolumeFaces result{volume.Grid(), range, {}};
    result.OfColumn.resize(size_t(range.EndColumn - range.FirstColumn));
    const std::vector<uint8_t> nothing(size_t(volume.Grid().Slices), LevelNoData);
    std::atomic<size_t> count = 0;
    ParallelFor(result.OfColumn.size(), [&](size_t index) {
        std::vector<VoxelFace>& faces = result.OfColumn[index];
        for (int row = range.FirstRow; row < range.EndRow && count <= most; ++row) {
            const CScanCell cell{row, range.FirstColumn + int(index)};
            if (volume.Strongest(cell) <= LevelWeakest)
                AddFacesOfCell(volume, range, cell, nothing, faces);
        }
        count += faces.size();
    });
    if (count > most)
        return std::nullopt;
    return result;
}

int DepthColorIndex(int slice, int slices) {
    return slices > 1 ? RoundToInt(double(slice) * LevelWeakest / (slices - 1)) : 0;
}
