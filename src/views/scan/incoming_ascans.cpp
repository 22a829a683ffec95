#include "views/scan/incoming_ascans.h"

#include "foundation/inch.h"

#include <cmath>

bool LeavesGap(float from, float to, bool imperial) {
    const double way = std::abs(double(to) - double(from)) * MillimetresPerUnit(imperial);
    return !(way <= WidestFilledGap); // also to or from a place that is no number
}

void IncomingAScans::SetSource(Source source) {
    m_source = source;
    m_runningCount = 0;
    m_wayBroken = false;
}

float IncomingAScans::PositionOf(size_t index, size_t count, std::span<const float> encoder,
                                 std::span<const int64_t> times) {
    constexpr float AScansPerUnit = 100;
    switch (m_source) {
    case Source::Count: {
        const float position = float(m_runningCount) / float(count) / AScansPerUnit;
        m_runningCount += int(count);
        return position;
    }
    case Source::Time:
        if (index < times.size())
            return float(times[index] - StartTime) / 1e6F * Speed;
        break;
    case Source::Encoder:
        if (index < encoder.size())
            return Imperial ? encoder[index] / MillimetresPerInchF : encoder[index];
        break;
    }
    return LastPosition; // nobody told another place
}

std::vector<PlacedAScan> IncomingAScans::Place(std::span<CAScan* const> scans,
                                               std::span<const float> encoder,
                                               std::span<const int64_t> times, float step) {
    std::vector<PlacedAScan> placed;
    placed.reserve(scans.size());
    for (size_t i = 0; i < scans.size(); ++i) {
        const float position = PositionOf(i, scans.size(), encoder, times);
        const float halfStep = position > LastPosition   ? step / 2
                               : position < LastPosition ? -step / 2
                                                         : 0;
        const bool gap = m_wayBroken || LeavesGap(LastPosition, position, Imperial);
        placed.push_back({scans[i], gap ? position : LastPosition + halfStep, position});
        LastPosition = position;
        m_wayBroken = scans[i]->SurfaceMissing;
    }
    return placed;
}
