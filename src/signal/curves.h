#pragma once

#include "signal/geometry.h"

#include <span>

// Curves over the display: how high the echo of one reflector stands at each depth, and the gain
// that would bring all of them to one height. Amplitudes are fractions of screen height.

/// Far beyond any screen, yet a number still when it is divided by its own inverse.
inline constexpr float HighestAmplitude = 1e12F;

struct CurvePoint {
    float Time = 0; ///< microseconds
    float Amplitude = 0;
};

enum class CurveForm {
    Straight, ///< between echoes that were recorded
    Falling,  ///< by as many dB with each millimetre, as sound does
};

/// Draws lines through the points, which are in order of time, and continues the first and the last
/// level to the edges. No value is 0, so that others may divide by them. False when all points lie
/// on one side of the display, where the curve is level; nothing is done without points.
bool DrawCurve(std::span<const CurvePoint> points, const DisplayWindow& window,
               std::span<float> curve, CurveForm form = CurveForm::Straight);

/// The factors of time-corrected gain, by which all echoes of the curve reach `height`.
void InvertCurve(std::span<const float> curve, float height, std::span<float> factors);

/// How high an echo stands after this sound path (there and back) in a material that takes away
/// `dbPerLength`; `offset` dB is its level without any path. Never beyond HighestAmplitude or
/// its inverse.
float AttenuatedAmplitude(double path, float dbPerLength, float offset);
