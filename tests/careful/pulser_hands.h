#pragma once

#include "pulser/pulser_test_support.h"

/// Gives a parameter this value as an operator does: with the keypad, or item by item. False when
/// it can't have it, and the keypad says so.
bool TypeInto(CParamControl& control, float value);
/// The one that shows the parameter, and can be used.
CParamControl* ControlOf(const QWidget& screen, Param param);

/// Works the pulser/receiver screen by its pages, popups and keypads.
struct PulserHands {
    CPulrecDlg& Screen;

    /// Opens the page that it needs. False while it can't be pressed.
    bool Press(PulserButton button) const;
    /// The control that shows the parameter; its page or popup is opened for that.
    CParamControl* Find(Param param) const;
    bool Type(Param param, float value) const;
    /// Ends a popup that is open, with what it has.
    void ClosePopup() const;
    /// By a tenth of the range, until he does it again or something else.
    void LookFarther() const;
};
