#pragma once

#include "foundation/index_scaler.h"

#include <cstdint>
#include <span>
#include <vector>

// How one A-scan becomes one column of a strip: palette indexes from 0 for the strongest to 252.

inline constexpr uint8_t StripWeakest = 252;

/// The samples that each pixel of a column stands for; at least one.
std::vector<CIndexScaler::Range> SamplesOfPixels(int samples, int pixels);

/// The strongest echo of each pixel's stretch, on a scale between two limits. Threads may share
/// one.
class MapColumn {
public:
    /// Linear in the amplitude; the limits are fractions of screen height.
    MapColumn(int samples, int pixels, float minimum, float maximum);
    /// Linear in dB relative to a DAC curve, whose heights are fractions of screen height.
    MapColumn(int samples, int pixels, std::span<const float> curve, float lowDb, float highDb);

    /// `ordinates`: full wave.
    void Render(std::span<const float> ordinates, std::span<uint8_t> column) const;

private:
    std::vector<CIndexScaler::Range> m_pixels;
    std::vector<float> m_overCurve; ///< a factor for each sample; empty without a curve
    float m_low, m_high;            ///< ordinates, or dB
};

/// The colours of a PE column.
enum PeIndex : uint8_t { PeDot = 0, PeBar = 1 };
/// From the far end of the column: a bar over this share of it, if that is between 0 and 1, and a
/// dot at an amplitude. The rest stays as it is.
void DrawPeColumn(std::span<uint8_t> column, float share, float amplitude);
/// The run from the dot of the column before to this one's.
void JoinPeDots(std::span<uint8_t> column, float amplitudeBefore, float amplitude);

/// An RF trace between two levels. Where there are more samples than pixels, a pair of pixels keeps
/// the highest and the lowest of its samples in their order. Threads may share one.
class TofdStripColumn {
public:
    TofdStripColumn(int samples, int pixels, int lower, int upper);
    void Render(std::span<const float> ordinates, std::span<uint8_t> column) const;

private:
    uint8_t IndexOf(float ordinate) const;

    std::vector<CIndexScaler::Range> m_pixels;
    std::vector<int> m_pairs; ///< how many samples each pair of pixels has
    float m_lower, m_upper;
};
