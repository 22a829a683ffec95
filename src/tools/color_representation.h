#pragma once

#include "foundation/file_writer.h"

#include <QString>

/// How a scan picture turns amplitudes into the colours of its palette: once for plain amplitudes,
/// once for amplitudes relative to the DAC curve. Owned by a scan's screen; its views only look.
struct CColorRepresentation {
    int32_t NumOfColors = 255; ///< steps of the gradient
    int32_t OriginColor = 1;   ///< palette index at which it starts
    int32_t Interval = 1;      ///< palette entries for each step
    float MinDB = 0.01F;       ///< the window of amplitudes, in fractions of screen height
    float MaxDB = 1.3F;
    int32_t NumOfColorsDAC = 255;
    int32_t OriginColorDAC = 1;
    int32_t IntervalDAC = 1;
    float MinDBDAC = -40; ///< the window relative to the curve, in dB
    float MaxDBDAC = 42;
    int32_t ColorPaletteNum = 0; ///< 0 to 6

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
