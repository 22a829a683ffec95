#pragma once

#include "signal/saft.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <vector>

/// SAFT as it is defined, pixel by pixel: what the fast one is held against. Both pictures go row
/// by row, the result without gaps.
inline std::vector<uint8_t> PlainSaft(const uint8_t* image, int columns, int stride,
                                      const SaftFocus::Grid& grid) {
    const int rows = grid.Rows;
    std::vector<float> averages(size_t(columns) * size_t(rows), -1);
    for (int row = 0; row < rows; ++row) {
        const double depth = grid.FirstDepth + row * grid.RowDistance;
        // The arc of a point in this row: where each column shows it.
        std::vector<int> arc;
        for (double aside = 0;
             int(arc.size()) < columns && std::atan2(aside, depth) <= 5 * std::numbers::pi / 180;
             aside = double(arc.size()) * grid.ColumnDistance)
            arc.push_back(int(std::lround(
                (std::sqrt(aside * aside + depth * depth) - grid.FirstDepth) / grid.RowDistance)));
        for (int at = 0; at < columns; ++at) {
            int sum = 0, count = 0;
            const int reach = int(arc.size()) - 1;
            for (int c = std::max(at - reach, 0); c <= std::min(at + reach, columns - 1); ++c) {
                const int seen = arc[size_t(std::abs(c - at))];
                if (seen >= rows || image[seen * stride + c] >= 254)
                    continue;
                sum += image[seen * stride + c];
                ++count;
            }
            if (count > 0)
                averages[size_t(row * columns + at)] = float(sum) / float(count);
        }
    }
    float smallest = 254, largest = 0;
    for (const float average : averages) {
        if (average < 0)
            continue;
        smallest = std::min(smallest, average);
        largest = std::max(largest, average);
    }
    std::vector<uint8_t> result(averages.size(), 255);
    for (size_t i = 0; i < averages.size(); ++i)
        if (averages[i] >= 0)
            result[i] =
                largest > smallest
                    ? uint8_t(std::lround((averages[i] - smallest) * 253 / (largest - smallest)))
                    : 0;
    return result;
}
