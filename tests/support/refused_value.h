#pragma once

#include "ui/num_pad.h"

/// The operator has typed what the keypad will not take, and has turned to the screen behind it.
struct RefusedValue {
    explicit RefusedValue(QWidget& screen) : Pad(&screen) {
        Pad.SetLimits(0, 10);
        Pad.Create();
        Pad.Type(QByteArray("99"));
    }
    CDLG_NumPad Pad;
};
