#pragma once

#include "tools/color_representation.h"

#include <QList>
#include <QRgb>
#include <QStringList>

#include <cstdint>

/// Scan pictures hold levels, not colours: 0 to 252 are the colour scale, on which a lower level
/// is a stronger echo, and three more say that there is nothing to show.
constexpr uint8_t LevelWeakest = 252;
constexpr uint8_t LevelNoData = 253;
constexpr uint8_t LevelNotDrawn = 254;
constexpr uint8_t LevelReserved = 255;
/// The filter cut that hides nothing.
constexpr int NoFilterCut = 253;

/// The entries of a colouring list: as many palettes, by their numbers, and the editor.
QStringList ColoringNames(int palettes);

/// What an amplitude is measured against: the screen's height, the DAC curve, or, in strips, the
/// strongest amplitude on the scale.
enum class ColorMode { Linear, Dac, Strip };

/// How a palette's colours are spread over the levels.
struct PaletteGradient {
    int colors = 255;
    int origin = 1;   ///< the level at which the gradient starts
    int interval = 1; ///< levels for each colour

    bool operator==(const PaletteGradient&) const = default;
};
PaletteGradient GradientOf(const CColorRepresentation& colors, ColorMode mode);
void SetGradient(CColorRepresentation& colors, ColorMode mode, const PaletteGradient& gradient);

/// 256 colours, as `QImage::setColorTable` takes them.
using ColorTable = QList<QRgb>;

/// The gradient alone, over all 256 entries. An unknown palette is the rainbow.
ColorTable BuildPalette(int palette, const PaletteGradient& gradient);
/// The table of a scan picture: the gradient, and the colours of the three reserved levels.
ColorTable ScanColorTable(int palette, const PaletteGradient& gradient);
ColorTable ScanColorTable(const CColorRepresentation& colors, ColorMode mode);

/// Greys out the levels weaker than `cut`, but never a part of one colour. Returns the cut in
/// force: the last level that keeps its colour, or NoFilterCut.
int ApplyFilterCut(ColorTable& table, int cut);
/// A cut as an amplitude, which holds on any scale: a part of the screen's height, or decibels over
/// the curve.
float AmplitudeAtCut(const CColorRepresentation& colors, ColorMode mode, int cut);
/// The nearest one on this scale. NoFilterCut where nothing that it shows is weaker.
int CutAtAmplitude(const CColorRepresentation& colors, ColorMode mode, float amplitude);

/// The amplitude in dB at a fraction of the colour scale, from 0 at its strong end to 1. Plain
/// amplitudes count from 1 % of the screen's height; with `cap100` from all of it.
double DecibelsOnScale(const CColorRepresentation& colors, ColorMode mode, double fraction,
                       bool cap100 = false);
