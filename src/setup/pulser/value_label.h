#pragma once

#include "ui/fitting_text.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QLabel>
#include <QPainter>

/// One line of result in the look of the readouts.
class ValueLabel : public QLabel {
protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.fillRect(rect(), ThemeColor(ThemeValue));
        painter.setPen(ThemeColor(ThemeValueText));
        painter.setFont(UiFont(11 * ZoomOf(*this)));
        DrawFittingText(painter, rect().adjusted(3, 0, -3, 0), text());
    }
};
