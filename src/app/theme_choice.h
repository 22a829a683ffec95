#pragma once

class QWidget;

// The colours of the user interface: every open window shows the choice at once, and the next
// start remembers it.

/// A file that is no theme leaves the colours as they are.
void ChooseThemeFile(QWidget* owner);
void UseBuiltInColors();
