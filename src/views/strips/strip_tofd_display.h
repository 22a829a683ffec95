#pragma once

#include "views/strips/strip.h"
#include "views/tofd/tofd_display.h"

// The look of a TOFD strip in the words of the TOFD view and its dialog.

inline TofdDisplay DisplayOf(const TofdStripLook& look) {
    return {.Palette = look.Thermal ? TofdPalette::Thermal : TofdPalette::Grayscale,
            .Logic = look.Inverted ? TofdLogic::Negative : TofdLogic::Positive,
            .Contrast = look.DisplayChoice == TofdStripLook::Soft    ? TofdContrast::Soft
                        : look.DisplayChoice == TofdStripLook::Sharp ? TofdContrast::Sharp
                                                                     : TofdContrast::Natural,
            .Rectified = look.Rectified};
}

inline TofdStripLook StripLookOf(const TofdDisplay& display) {
    TofdStripLook look = {.Inverted = display.Logic == TofdLogic::Negative,
                          .Thermal = display.Palette == TofdPalette::Thermal,
                          .Rectified = display.Rectified};
    look.SetContrast(display.Contrast == TofdContrast::Soft    ? TofdStripLook::Soft
                     : display.Contrast == TofdContrast::Sharp ? TofdStripLook::Sharp
                                                               : TofdStripLook::Natural);
    return look;
}
