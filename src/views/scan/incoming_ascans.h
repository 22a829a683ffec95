#pragma once

#include "model/ascan.h"

#include <cstdint>
#include <optional>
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
    float From = 0; ///< the place before it, or its own behind a gap: it stands for that way, too
    float Position = 0;
};

/// The way of one probe along a running scan. It begins at 0.
class ProbeWay {
public:
    /// With a position for each A-scan, in the unit of the scan.
    std::vector<PlacedAScan> Follow(std::span<CAScan* const> scans,
                                    std::span<const float> positions, bool imperial);
    /// The next A-scan stands only for its own place, as behind one where no surface was seen.
    void Break() { m_last.reset(); }

private:
    std::optional<float> m_last = 0.0F;
};
