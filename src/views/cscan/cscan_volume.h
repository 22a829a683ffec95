#pragma once

#include "tools/scan_palette.h"
#include "views/cscan/cscan_grid.h"

#include <atomic>
#include <functional>
#include <memory>
#include <span>
#include <vector>

/// What the records of a C-scan come to: a level for each cell and slice, and the few bytes for
/// each cell, row and column of which pictures are made. Whatever is put in, the lower level and
/// the earlier echo stay; so any number of threads may put at once, in any order.
class CScanVolume {
public:
    /// For a first echo: the sample at which it begins, or one of these.
    static constexpr uint16_t NoEcho = 0xFFFE, NoRecord = 0xFFFF;

    /// Takes no memory, and must not be read, before it is cleared.
    explicit CScanVolume(const CScanGrid& grid);
    void Clear();

    const CScanGrid& Grid() const { return m_grid; }
    /// From the shallowest slice on; LevelNoData where there is no echo.
    std::span<const uint8_t> Levels(CScanCell cell) const {
        return {&m_levels[m_grid.IndexOf(cell) * Slices()], Slices()};
    }
    /// LevelNoData for a record without an echo, LevelNotDrawn without a record.
    uint8_t Strongest(CScanCell cell) const { return m_strongest[m_grid.IndexOf(cell)]; }
    uint16_t FirstEcho(CScanCell cell) const { return m_firstEchoes[m_grid.IndexOf(cell)]; }

    /// A row or a column of cells seen through, as if it were one.
    struct Projection {
        std::span<const uint8_t> Levels;
        uint16_t FirstEcho = NoRecord;
    };
    Projection OfCell(CScanCell cell) const { return {Levels(cell), FirstEcho(cell)}; }
    Projection OfRow(int row) const { return m_side.At(row, Slices()); }
    Projection OfColumn(int column) const { return m_end.At(column, Slices()); }

    /// The one of these cells whose echo a pixel shows that they share.
    CScanCell StrongestOf(CScanAxis::Range rows, CScanAxis::Range columns) const;

    /// True when it changes the cell.
    bool PutLevel(CScanCell cell, int slice, uint8_t level);
    /// NoEcho tells that the cell has a record.
    void PutFirstEcho(CScanCell cell, uint16_t sample);
    /// Takes a cell out, also of the projections, and lets `put` fill it anew. Needs the volume
    /// alone. True when the cell has changed by it.
    bool Replace(CScanCell cell, const std::function<void()>& put);

private:
    struct Projections {
        std::vector<uint8_t> Levels;
        std::vector<uint16_t> FirstEchoes;
        Projection At(int index, size_t slices) const {
            return {std::span(Levels).subspan(size_t(index) * slices, slices),
                    FirstEchoes[size_t(index)]};
        }
    };
    size_t Slices() const { return size_t(m_grid.Slices); }

    CScanGrid m_grid;
    std::unique_ptr<uint8_t[]> m_levels, m_strongest;
    std::unique_ptr<uint16_t[]> m_firstEchoes;
    Projections m_side, m_end;
};

/// What a floor map holds besides its volume.
struct FloorMapLayers {
    /// Where the volume is relative to the DAC curve: the levels of the plain amplitudes.
    std::vector<uint8_t> Amplitudes;
    /// The highest ordinate that fell into each cell, for the virtual A-scan.
    std::vector<int16_t> Highest;
};

/// Makes the place this value, if that is the better one, whatever other threads do to it. True
/// when it was.
template <class T, class Better = std::less<T>>
bool KeepBetter(T& place, T value, Better better = {}) {
    const std::atomic_ref<T> shared(place);
    T known = shared.load(std::memory_order_relaxed);
    while (better(value, known))
        if (shared.compare_exchange_weak(known, value, std::memory_order_relaxed))
            return true;
    return false;
}
