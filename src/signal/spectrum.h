#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// A spectrum has `length` values, a power of two. They lie at the frequencies from 0 to a top
// frequency, which is a quarter of the sampling rate: the transform is four times as long.

/// The spectrum length at which the band from `low` to `high` MHz gets enough points.
int SpectrumLength(float low, float high);

/// The magnitudes of a trace's frequencies: `length` values, and the one at half the sampling rate
/// behind them.
std::vector<float> ComputeMagnitudes(std::span<const int32_t> samples, int length);

/// How magnitudes become a curve of some height.
struct SpectrumScale {
    float Low = 0, High = 0; ///< MHz; the band that the curve is fitted to
    float Top = 20;          ///< MHz
    float Height = 0;
    bool Logarithmic = false;
    int FloorDb = -40; ///< the bottom of the logarithmic curve, below the band's maximum
};
/// The curve runs from 5 % above the band's least magnitude to its greatest. A band without
/// contrast gives a flat curve at 0.
std::vector<int16_t> ScaleSpectrum(std::span<const float> magnitudes, const SpectrumScale& scale);

/// Places `low` and `high` among the values of a spectrum; nothing when they are no band.
struct SpectrumBand {
    int First = 0, Last = 0;
};
std::optional<SpectrumBand> FindSpectrumBand(float low, float high, float top, int length);

struct SpectrumPeak {
    float Frequency = -1; ///< MHz
    int Amplitude = -1;
};
/// The highest value above 19 between two frequencies, in any order; -1 and -1 for none.
SpectrumPeak FindSpectrumPeak(std::span<const int16_t> values, float f1, float f2, float top);
