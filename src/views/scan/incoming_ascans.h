#pragma once

#include "model/ascan.h"

#include <cstdint>
#include <span>
#include <vector>

/// An A-scan also stands for the way since the one before it, as long as that is no wider than a
/// probe: so a quick hand leaves no stripes. Nobody has measured a wider gap, and it stays empty.
inline constexpr double WidestFilledGap = 10.001; ///< millimetres
bool LeavesGap(float from, float to, bool imperial);

/// What a column holds, from the least to the most certain. Strips have the number in their files.
enum class ColumnState : int32_t { Empty = 0, GapCopy = 1, Recorded = 2 };
/// Gaps are filled where nothing was measured. A column that was measured changes only by an A-scan
/// that was taken there, however quickly the probe comes back over it.
constexpr bool MayBecome(ColumnState before, ColumnState after) {
    return after >= before;
}

/// Whether a column keeps an echo at this depth rather than the one that it has: the shallowest one
/// tells the most, and any is more than none, which lies below 0. Of two equal ones the first
/// stays.
constexpr bool IsShallower(float depth, float than) {
    constexpr float Same = 0.0001F;
    return depth >= 0 && (than < 0 || than - depth > Same);
}

/// An A-scan that was just received, with its place along the scan.
struct PlacedAScan {
    CAScan* Scan = nullptr;
    float Boundary = 0; ///< half a column behind the place before it, or its own behind a gap
    float Position = 0;
};

/// Finds the places of the A-scans of a running scan, in the unit of the scan.
class IncomingAScans {
public:
    /// What tells the place.
    enum class Source {
        Encoder, ///< millimetres
        Time,    ///< microseconds, with Speed and StartTime
        Count,   ///< of A-scans: each is a hundredth behind the one before it
    };
    /// Counting begins anew.
    void SetSource(Source source);

    /// One place for each A-scan: from `encoder` or from `times`. `step`: the width of a column.
    /// None stands for the way over a place where no surface was seen.
    std::vector<PlacedAScan> Place(std::span<CAScan* const> scans, std::span<const float> encoder,
                                   std::span<const int64_t> times, float step);

    /// The next A-scan stands only for its own place.
    void BreakWay() { m_wayBroken = true; }

    bool Imperial = false;
    float Speed = 0; ///< lengths per second
    int64_t StartTime = 0;
    float LastPosition = 0;

private:
    float PositionOf(size_t index, size_t count, std::span<const float> encoder,
                     std::span<const int64_t> times);

    Source m_source = Source::Encoder;
    int m_runningCount = 0;
    bool m_wayBroken = false;
};
