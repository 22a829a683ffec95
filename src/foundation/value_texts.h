#pragma once

#include "foundation/language.h"

// Words that stand beside, or for, a value.

constexpr Text LengthUnitTextId(bool inInches) {
    return inInches ? Text::Inch : Text::Millimetre;
}
inline QString LengthUnitText(bool inInches) {
    return LangText(LengthUnitTextId(inInches));
}

inline QString OnOrOff(bool on) {
    return LangText(on ? Text::On : Text::Off);
}
