#pragma once

#include "ui/screen_codes.h"

#include <QWidget>

#include <span>

// The roads to the live screens and back, told one press at a time from wherever the program is.
// Nothing is remembered, so whoever follows them may stray, and may ask as often as he likes.

struct LiveScreen {
    const char* Name;
    ScreenCode Code;
};
std::span<const LiveScreen> LiveScreens();

/// The navigation shows this screen, and no dialog is open.
bool IsAt(ScreenCode place);

/// A button to press, or a window to cancel; null while there is nothing to do but wait. What would
/// take many clicks is done on the way: the channel is set as the scan needs it, and settings
/// files are selected among the samples.
QWidget* NextOnRoadTo(ScreenCode goal);

/// The button that starts the scan on this live screen, while it can be pressed.
QWidget* StartButtonOf(QWidget* screen);

/// Presses or cancels it, without mouse or keys.
void Use(QWidget* buttonOrWindow);
