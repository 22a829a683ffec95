#include "views/live/live_window.h"

#include "ui/menu_bar.h"
#include "ui/zoom.h"
#include "views/live/rate_measurement.h"

#include <QApplication>

#include <algorithm>

void LatePresses::BeginToIgnore() {
    m_end.setRemainingTime(LatePress);
}

bool LatePresses::Ignores() {
    if (m_end.hasExpired())
        return false;
    m_end = std::max(m_end, QDeadlineTimer(QApplication::doubleClickInterval()));
    return true;
}

void SinglePressButton::IgnoreLatePresses() {
    setDown(false);
    m_late.BeginToIgnore();
}

void SinglePressButton::mousePressEvent(QMouseEvent* event) {
    if (!m_late.Ignores())
        CSmallButton::mousePressEvent(event);
}

void SinglePressButton::keyPressEvent(QKeyEvent* event) {
    if (!m_late.Ignores())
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
