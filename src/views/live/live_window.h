#pragma once

#include "ui/buttons.h"
#include "ui/theme.h"

#include <QDeadlineTimer>
#include <QLabel>

class CMyMenuBar;

// How the windows of all live screens look and behave.

/// Whoever reaches for Stop presses more than once, and later than it counts: no such press may do
/// what the next one would.
class LatePresses {
public:
    void BeginToIgnore();
    /// Each one that is ignored keeps the next from counting at once.
    bool Ignores();

private:
    QDeadlineTimer m_end;
};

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
    LatePresses m_late;
};

/// What the operator has to know of his scan, in the line beside the menu: there it hides none of
/// it.
class ScanNotice : public QLabel {
public:
    ScanNotice();
    /// Nothing is shown for an empty text.
    void Say(const QString& text);

protected:
    void paintEvent(QPaintEvent* event) override;
};

void ColorReadout(QWidget& readout, ThemeIndex background = ThemeValue);

/// ZoomControls for an area with a menu, which places itself.
void ZoomBelowMenu(QWidget& area, const QSize& design, CMyMenuBar& menu);
