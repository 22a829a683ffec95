#pragma once

#include <cstdint>

/// What the A-scan shows of the received signal; the items of the channel's Display parameter.
enum class DisplayMode : uint8_t { FullWave, Negative, Positive, RF, Spectrum, Logarithmic };

/// Whether echoes rise from the bottom of the screen on a linear scale.
constexpr bool IsRectified(DisplayMode mode) {
    return mode < DisplayMode::RF;
}

/// Whether every other half wave of an echo is left out.
constexpr bool ShowsOneSide(DisplayMode mode) {
    return mode == DisplayMode::Negative || mode == DisplayMode::Positive;
}

/// Whether the height is the signal's own over time, so that gates and curves apply.
constexpr bool IsLinearTrace(DisplayMode mode) {
    return mode <= DisplayMode::RF;
}
