#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

/// The synthetic aperture focusing of a linearised TOFD picture: each pixel becomes the average
/// along the arc that a point there would have left, as far as that lies within HalfAperture.
/// It takes two passes, Average and Spread, whose rows can be shared out among threads.
class SaftFocus {
public:
    /// Where the pixels lie in the material; all in one unit of length.
    struct Grid {
        int Rows = 0;
        double ColumnDistance = 0, RowDistance = 0;
        double FirstDepth = 0; ///< of the first row
    };
    static constexpr double HalfAperture = 5; ///< degrees to either side of straight up
    explicit SaftFocus(const Grid& grid);

    /// Column offsets of one row whose arc passes through the same row of the picture.
    struct Run {
        int Row = 0;
        int FirstOffset = 0, LastOffset = 0;
    };
    std::span<const Run> RunsOf(int row) const { return m_runs[size_t(row)]; }

    /// TofdLevels, row by row.
    struct Picture {
        const uint8_t* Pixels = nullptr;
        size_t Columns = 0, Stride = 0;
    };
    struct Extremes {
        float Smallest = 254, Largest = 0;
        void Include(const Extremes& other);
    };
    static constexpr float NoAverage = -1; ///< where no recorded column is in reach

    /// As many rows from `firstRow` on as `averages` holds.
    Extremes Average(const Picture& picture, int firstRow, std::span<float> averages) const;
    /// Spreads averages over all levels, between the extremes of the whole picture.
    static void Spread(std::span<const float> averages, Extremes extremes, uint8_t* levels);

private:
    int m_halfWidth = 0; ///< columns
    std::vector<std::vector<Run>> m_runs;
};
