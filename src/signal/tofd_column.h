#pragma once

#include "signal/tofd_geometry.h"

#include <cstdint>
#include <span>
#include <vector>

// How the display ordinates of an RF trace become one column of a TOFD picture.

/// What a pixel holds.
namespace TofdLevel {
inline constexpr uint8_t Highest = 0;  ///< above the upper threshold
inline constexpr uint8_t Lowest = 253; ///< at or below the lower one
inline constexpr uint8_t Mark = 254;
inline constexpr uint8_t Empty = 255; ///< nothing was recorded
} // namespace TofdLevel

enum class TofdContrast : int16_t { Natural = 0, Soft = 1, Sharp = 2 };

/// The ordinates between which the levels are spread.
struct LevelThresholds {
    int Upper = 0, Lower = 0;
};
LevelThresholds ThresholdsOf(TofdContrast contrast);
uint8_t LevelOf(int32_t ordinate, LevelThresholds thresholds);

/// With fewer rows than samples: how many samples each pair of rows stands for. Otherwise the
/// sample that each row shows.
std::vector<int> BuildRowTable(int rows, int samples);

/// The samples of which a row on a depth scale shows the strongest.
struct SampleRun {
    int First = 0, Count = 1;
    bool operator==(const SampleRun&) const = default;
};
/// One run for each row, given the row of each sample from `firstSample` on.
std::vector<SampleRun> PlanDepthRows(std::span<const int> rowOfSample, int firstSample, int rows);
std::vector<SampleRun> PlanDepthRows(const TofdGeometry& geometry, const DepthScale& scale,
                                     int rows);

/// Makes the levels of any number of columns of one size; threads may share one.
class ColumnRenderer {
public:
    /// On the time axis. Where there are more samples than rows, a pair of rows keeps the highest
    /// and the lowest of its samples in their order, so that no short peak is lost.
    ColumnRenderer(int samples, int rows, TofdContrast contrast);
    /// On a linear depth axis.
    ColumnRenderer(const TofdGeometry& geometry, const DepthScale& scale, int rows,
                   TofdContrast contrast);

    int Rows() const { return m_rows; }
    /// `ordinates`: one for each sample, from CGainTable::ScaleAScan. `levels`: one for each row.
    void Render(std::span<const int32_t> ordinates, std::span<uint8_t> levels) const;

private:
    explicit ColumnRenderer(TofdContrast contrast);
    uint8_t Level(int32_t ordinate) const;
    void RenderPairs(const int32_t* ordinates, uint8_t* levels) const;
    void RenderRuns(const int32_t* ordinates, uint8_t* levels) const;

    int m_samples = 0, m_rows = 0;
    std::vector<int> m_rowTable;
    std::vector<SampleRun> m_depthRows; ///< empty on the time axis
    std::vector<uint8_t> m_levels;      ///< by ordinate
};
