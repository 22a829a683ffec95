#pragma once

#include "signal/spectrum.h"

// What a strip of spectra makes of one spectrum: a column of its picture, and the band around its
// main frequency.

/// The colour of the strongest value of a column is 0; that of silence is this one.
inline constexpr uint8_t WeakestSpectrumColor = 252;

/// Spreads the band's values over the column, the lowest frequency first. Where several fall on
/// one pixel the greatest counts.
void DrawSpectrumColumn(std::span<const int16_t> values, SpectrumBand band,
                        std::span<uint8_t> column);

/// How far below its peak a band ends.
enum class BandDepth { Narrow = 3, Wide = 20 }; // dB

/// The nearest values on either side of a peak that lie at or below the band's level.
struct SpectrumEdges {
    SpectrumPeak Lower, Upper;
};
/// `scale`: by which the values were made. Without a peak there are no edges.
SpectrumEdges FindSpectrumEdges(std::span<const int16_t> values, SpectrumPeak peak, BandDepth depth,
                                const SpectrumScale& scale);
