#pragma once

#include "ui/buttons.h"
#include "ui/theme.h"

#include <QDeadlineTimer>

class CMyMenuBar;

// How the windows of all live screens look and behave.

/// A double click is one press: its second half would undo the first, or erase what that has
/// stopped.
class SinglePressButton : public CSmallButton {
public:
    /// It has just become another button: a press that has begun, or is on its way, was not for it.
    void IgnoreLatePresses();

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent*) override {}

private:
    QDeadlineTimer m_deaf;
};

void ColorReadout(QWidget& readout, ThemeIndex background = ThemeValue);

/// ZoomControls for an area with a menu, which places itself.
void ZoomBelowMenu(QWidget& area, const QSize& design, CMyMenuBar& menu);
