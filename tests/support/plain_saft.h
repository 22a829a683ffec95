#pragma once

#include "signal/polygon_region.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <vector>

/// SAFT with an aperture of 10 degrees as it is defined, pixel by pixel: what the fast one is held
/// against. Both pictures go row by row, the result without gaps.
inline std::vector<uint8_t> PlainSaft(const uint8_t* image, int columns, int rows, int stride) {
    const auto nearest = [](double value) { return int(std::lround(value)); };
    const double degree = std::numbers::pi / 180;
    std::vector<CPolygonRegion::Point> vertices(32);
    for (int k = 0; k <= 10; ++k)
        vertices[size_t(k + 1)] = {float(nearest(std::sin((k - 5) * degree) * rows)),
                                   float(nearest(std::cos((k - 5) * degree) * rows))};
    CPolygonRegion sector;
    sector.SetVertices(vertices);
    const int half = nearest(std::sin(5 * degree) * rows);
    std::vector<int16_t> paths;
    for (int j = 0; j < rows; ++j)
        for (int k = -half; k <= half; ++k)
            paths.push_back(int16_t(sector.Contains({float(k), float(j)})
                                        ? std::min(nearest(std::sqrt(k * k + j * j)), rows - 1)
                                        : -1));

    std::vector<float> sums(size_t(columns) * size_t(rows));
    std::vector<int32_t> hits(sums.size());
    for (int c = 0; c < columns; ++c) {
        const int16_t* path = paths.data();
        for (int j = 0; j < rows; ++j) {
            for (int t = c - half; t <= c + half; ++t) {
                const int r = *path++;
                if (r < 0 || t < 0 || t >= columns || image[r * stride + c] >= 254)
                    continue;
                sums[size_t(j * columns + t)] += image[r * stride + c];
                ++hits[size_t(j * columns + t)];
            }
        }
    }
    float smallest = 254, largest = 0;
    for (size_t i = 0; i < sums.size(); ++i) {
        if (hits[i] == 0)
            continue;
        sums[i] /= float(hits[i]);
        smallest = std::min(smallest, sums[i]);
        largest = std::max(largest, sums[i]);
    }
    std::vector<uint8_t> result(sums.size(), 255);
    for (size_t i = 0; i < sums.size(); ++i)
        if (hits[i] > 0)
            result[i] = largest > smallest
                            ? uint8_t(nearest((sums[i] - smallest) * 253 / (largest - smallest)))
                            : 0;
    return result;
}
