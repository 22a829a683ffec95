#pragma once

#include "signal/tofd_column.h"

#include <QList>
#include <QRgb>

enum class TofdPalette : int16_t { Grayscale = 0, Thermal = 1 };
enum class TofdLogic : int16_t { Negative = 0, Positive = 1 };

/// How the amplitudes of a TOFD picture become colours.
struct TofdDisplay {
    TofdPalette Palette = TofdPalette::Grayscale;
    TofdLogic Logic = TofdLogic::Negative;
    TofdContrast Contrast = TofdContrast::Natural;
    bool Rectified = false; ///< both polarities look alike
    bool operator==(const TofdDisplay&) const = default;

    /// For each TofdLevel.
    QList<QRgb> Colors() const;
};

/// Numbers of files and of the settings store; what is none of the choices is the first one.
TofdPalette ToTofdPalette(int number);
TofdLogic ToTofdLogic(int number);
TofdContrast ToTofdContrast(int number);

/// Logic and contrast, as the operator chose them last.
TofdDisplay LoadDisplaySettings();
void SaveDisplaySettings(const TofdDisplay& display);
