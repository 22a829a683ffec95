#include "views/live/live_window.h"

#include "ui/menu_bar.h"
#include "ui/zoom.h"

void SinglePressButton::IgnoreLatePresses() {
    setDown(false);
    m_deaf.setRemainingTime(std::chrono::seconds(1));
}

void SinglePressButton::mousePressEvent(QMouseEvent* event) {
    if (m_deaf.hasExpired())
        CSmallButton::mousePressEvent(event);
}

void SinglePressButton::keyPressEvent(QKeyEvent* event) {
    if (m_deaf.hasExpired())
        CSmallButton::keyPressEvent(event);
}

void ColorReadout(QWidget& readout, ThemeIndex background) {
    QPalette colors = readout.palette();
    colors.setColor(QPalette::Window, ThemeColor(background));
    colors.setColor(QPalette::WindowText, ThemeColor(ThemeValueText));
    readout.setPalette(colors);
    readout.setAutoFillBackground(true);
}

void ZoomBelowMenu(QWidget& area, const QSize& design, CMyMenuBar& menu) {
    ZoomControls(area, design);
    menu.PlaceOnTop();
}
