#include "views/cscan/cscan_volume.h"

#include "foundation/parallel.h"
#include "platform/memory.h"

#include <algorithm>
#include <cstring>

CScanVolume::CScanVolume(const CScanGrid& grid)
    : m_grid(grid),
      m_levels(std::make_unique_for_overwrite<uint8_t[]>(grid.CellCount() * Slices())),
      m_strongest(std::make_unique_for_overwrite<uint8_t[]>(grid.CellCount())),
      m_firstEchoes(std::make_unique_for_overwrite<uint16_t[]>(grid.CellCount())) {
    AskForLargePages(m_levels.get(), grid.CellCount() * Slices());
}

void CScanVolume::Clear() {
    const auto rows = size_t(m_grid.Rows), columns = size_t(m_grid.Columns);
    ParallelFor(columns, [&](size_t column) {
        std::fill_n(&m_levels[column * rows * Slices()], rows * Slices(), LevelNoData);
        std::fill_n(&m_strongest[column * rows], rows, LevelNotDrawn);
        std::fill_n(&m_firstEchoes[column * rows], rows, NoRecord);
    });
    for (const auto& [projections, count] :
         {std::pair(&m_side, rows), std::pair(&m_end, columns)}) {
        projections->Levels.assign(count * Slices(), LevelNoData);
        projections->FirstEchoes.assign(count, NoRecord);
    }
}

CScanCell CScanVolume::StrongestOf(CScanAxis::Range rows, CScanAxis::Range columns) const {
    CScanCell best{rows.First, columns.First};
    for (int column = columns.First; column < columns.End; ++column)
        for (int row = rows.First; row < rows.End; ++row)
            if (Strongest({row, column}) < Strongest(best))
                best = {row, column};
    return best;
}

bool CScanVolume::PutLevel(CScanCell cell, int slice, uint8_t level) {
    const size_t index = m_grid.IndexOf(cell);
    const bool changes = KeepBetter(m_levels[index * Slices() + size_t(slice)], level);
    KeepBetter(m_strongest[index], level);
    if (m_grid.HasDepth()) {
        KeepBetter(m_side.Levels[size_t(cell.Row) * Slices() + size_t(slice)], level);
        KeepBetter(m_end.Levels[size_t(cell.Column) * Slices() + size_t(slice)], level);
    }
    return changes;
}

void CScanVolume::PutFirstEcho(CScanCell cell, uint16_t sample) {
    const size_t index = m_grid.IndexOf(cell);
    KeepBetter(m_strongest[index], LevelNoData);
    KeepBetter(m_firstEchoes[index], sample);
    KeepBetter(m_side.FirstEchoes[size_t(cell.Row)], sample);
    KeepBetter(m_end.FirstEchoes[size_t(cell.Column)], sample);
}

/// One of `count` values that was `gone` has risen: their lowest may be another one now.
template <class T>
static void FindLowestAgain(T& lowest, T gone, const T* values, size_t count, size_t stride) {
    if (lowest != gone)
        return;
    lowest = values[0];
    for (size_t i = 1; i < count && lowest != gone; ++i)
        lowest = std::min(lowest, values[i * stride]);
}

/// Searching a whole row for its lowest level is dear, and mostly the echoes come back: only a
/// level that has become weaker is looked for.
bool CScanVolume::Replace(CScanCell cell, const std::function<void()>& put) {
    const size_t index = m_grid.IndexOf(cell), slices = Slices();
    const auto rows = size_t(m_grid.Rows), columns = size_t(m_grid.Columns);
    const auto row = size_t(cell.Row), column = size_t(cell.Column);
    uint8_t* const levels = &m_levels[index * slices];
    const std::vector<uint8_t> before(levels, levels + slices);
    const uint16_t firstBefore = std::exchange(m_firstEchoes[index], NoRecord);
    std::fill_n(levels, slices, LevelNoData);
    m_strongest[index] = LevelNotDrawn;
    put();

    constexpr size_t AtOnce = 16;
    for (size_t slice = 0; slice < slices; ++slice) {
        while (slice + AtOnce < slices && std::memcmp(&before[slice], levels + slice, AtOnce) == 0)
            slice += AtOnce;
        const uint8_t gone = before[slice];
        if (levels[slice] <= gone)
            continue;
        FindLowestAgain(m_side.Levels[row * slices + slice], gone, &m_levels[row * slices + slice],
                        columns, rows * slices);
        FindLowestAgain(m_end.Levels[column * slices + slice], gone,
                        &m_levels[column * rows * slices + slice], rows, slices);
    }
    if (m_firstEchoes[index] > firstBefore) {
        FindLowestAgain(m_side.FirstEchoes[row], firstBefore, &m_firstEchoes[row], columns, rows);
        FindLowestAgain(m_end.FirstEchoes[column], firstBefore, &m_firstEchoes[column * rows], rows,
                        1);
    }
    return m_firstEchoes[index] != firstBefore || !std::equal(before.begin(), before.end(), levels);
}
