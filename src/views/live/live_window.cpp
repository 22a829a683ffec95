#include "views/live/live_window.h"

#include "ui/fitting_text.h"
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

ScanNotice::ScanNotice() {
    setGeometry(200, 2, 583, 22); // in the design of all these windows
    hide();
}

void ScanNotice::Say(const QString& text) {
    setText(text);
    setVisible(!text.isEmpty());
}

void ScanNotice::paintEvent(QPaintEvent*) {
    ZoomedPainter painter(*this);
    const QRect box({}, painter.Size);
    painter.fillRect(box, Qt::black);
    painter.fillRect(box.adjusted(1, 1, -1, -1), QColor(0xFF, 0xE0, 0));
    painter.setPen(Qt::black); // in every colour scheme
    painter.setFont(UiFont(10));
    DrawFittingText(painter, box.adjusted(5, 0, -5, 0), text());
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
