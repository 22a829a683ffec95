#include "views/scan/incoming_ascans.h"

#include "foundation/inch.h"

#include <cmath>

bool LeavesGap(float from, float to, bool imperial) {
    const double way = std::abs(double(to) - double(from)) * MillimetresPerUnit(imperial);
    return !(way <= WidestFilledGap); // also to or from a place that is no number
}

std::vector<PlacedAScan> ProbeWay::Follow(std::span<CAScan* const> scans,
                                          std::span<const float> positions, bool imperial) {
    std::vector<PlacedAScan> placed;
    placed.reserve(scans.size());
    for (size_t i = 0; i < scans.size(); ++i) {
        const float position = positions[i];
        const bool gap = !m_last || LeavesGap(*m_last, position, imperial);
        placed.push_back({scans[i], gap ? position : *m_last, position});
        m_last = scans[i]->SurfaceMissing ? std::nullopt : std::optional(position);
    }
    return placed;
}
