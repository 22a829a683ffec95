#pragma once

#include "foundation/file_writer.h"

#include <QString>

/// The colours of a scan picture, by their numbers in files and in the settings store: a new one
/// comes behind the others. The names in lists and the colours themselves stand in
/// scan_palette.cpp.
enum ScanPalette : int32_t {
    PaletteRainbow = 0,
    PaletteRainbowReverse = 1,
    PaletteLinearGrey = 2,
    PaletteRedYellow = 3,
    PaletteInverseGrey = 4,
    PaletteYellowRed = 5,
    PaletteBands = 6, ///< thirteen fixed bands: it has no gradient to edit
    ScanPaletteCount,
    StripPaletteCount = PaletteBands ///< strips offer those before it
};

/// How a scan picture turns amplitudes into the colours of its palette: once for plain amplitudes,
/// once for amplitudes relative to the DAC curve. Owned by a scan's screen; its views only look.
struct CColorRepresentation {
    /// How far the two windows go.
    static constexpr float LeastHeight = 0.01F, GreatestHeight = 1.3F;
    static constexpr float LeastOverDac = -40, GreatestOverDac = 42;

    int32_t NumOfColors = 255; ///< steps of the gradient
    int32_t OriginColor = 1;   ///< palette index at which it starts
    int32_t Interval = 1;      ///< palette entries for each step
    /// The window of amplitudes: fractions of the screen's height, whatever the names say, which
    /// the settings store has, too.
    float MinDB = LeastHeight;
    float MaxDB = GreatestHeight;
    int32_t NumOfColorsDAC = 255;
    int32_t OriginColorDAC = 1;
    int32_t IntervalDAC = 1;
    float MinDBDAC = LeastOverDac; ///< the window relative to the curve, really in dB
    float MaxDBDAC = GreatestOverDac;
    int32_t ColorPaletteNum = PaletteRainbow; ///< a ScanPalette

    /// Takes the other's values, those out of range at their limits; an unknown palette not at all.
    void CopyFrom(const CColorRepresentation& other);
    void Write(FileWriter& file) const;
    /// False, and nothing changed, when the block belongs to another class.
    bool Read(FileReader& file);
    /// `viewKey` is that of the view, such as "CScanXY".
    void SaveToRegistry(const QString& viewKey) const;
    /// False, and all defaults, when the view has none.
    bool LoadFromRegistry(const QString& viewKey);

    bool operator==(const CColorRepresentation&) const = default;
};
