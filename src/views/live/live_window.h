#pragma once

#include "ui/buttons.h"
#include "ui/theme.h"

class CMyMenuBar;

// How the windows of all live screens look and behave.

/// A double click is one press: its second half would undo the first, or erase what that has
/// stopped.
class SinglePressButton : public CSmallButton {
protected:
    void mouseDoubleClickEvent(QMouseEvent*) override {}
};

void ColorReadout(QWidget& readout, ThemeIndex background = ThemeValue);

/// As large as the screen that it follows.
void FillDisplay(QWidget& window);
/// ZoomControls for an area with a menu, which is the same in every window.
void ZoomBelowMenu(QWidget& area, const QSize& design, CMyMenuBar& menu);

/// Where the file dialogs of this screen begin; it exists.
QString LiveFolderOf(const QWidget* screen);
