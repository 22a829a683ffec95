#pragma once

#include "signal/processing.h"

#include <array>
#include <cstdint>
#include <span>

/// The receiver's gain law in steps of 0.5 dB. Samples are divided by a factor, so a higher gain
/// is a smaller factor. Built once, never changed, shared by every view: see GainTable().
///
/// Scaling turns decoded samples into display ordinates by the Reject, DisplayMode, Gain, TCG and
/// zone settings. Zone A wins where both zones cover a sample. The zero line is 512; the
/// rectifying display modes make 0..511 of it, which is 0..100 % of screen height.
class CGainTable {
public:
    CGainTable();
    double Lookup(float gainDb) const;

    /// Whole ordinates for drawing; `clamp` keeps them within 0..1024 before rectification.
    void ScaleAScan(std::span<const int32_t> decoded, std::span<int32_t> ordinates,
                    const CAScanProcParams& settings, bool clamp = false) const;
    /// The ordinates that gates are evaluated on.
    void ScaleAScanF(std::span<const int32_t> decoded, std::span<float> ordinates,
                     const CAScanProcParams& settings) const;
    /// The ordinate of one sample of a trace of `count`, without time-corrected gain.
    float ScaleSample(int32_t value, int index, int count, const CAScanProcParams& settings) const;
    /// The ordinate of one sample with time-corrected gain.
    double ScaleSampleTCG(int32_t value, int index, int count,
                          const CAScanProcParams& settings) const;

    /// The decoded sample that shows at this fraction of screen height; the gain law inverted.
    static int32_t SampleLevel(float amplitude, float gainDb);
    /// By how much the gain is too high for an echo to stand at a level, in steps of 0.5 dB; both
    /// are fractions of screen height. 0 where there is no echo.
    static float ExcessGain(float amplitude, float level);
    /// The gain that brings an echo to a level. One within 0.05 of it is left alone. `downwards`:
    /// the echo is looked for below the zero line.
    static float GainForLevel(float gainDb, float amplitude, float level, bool downwards);

private:
    static constexpr int Entries = 281; ///< -30 to 110 dB
    std::array<double, Entries> m_factors;
};

const CGainTable& GainTable();

/// Logarithmic ordinates for drawing, in place. Only the time-corrected gain of the settings
/// counts: this display shows the decoded samples directly.
void ApplyLogScale(std::span<int32_t> values, const CAScanProcParams& settings);
/// The ordinates that gates are evaluated on; 255.5 times the decade, not yet stretched.
void ApplyLogScaleF(std::span<const int32_t> decoded, std::span<float> ordinates,
                    const CAScanProcParams& settings);
