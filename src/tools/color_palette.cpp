#include "tools/color_palette.h"

#include "ascan/ascan_colors.h"
#include "foundation/round.h"
#include "ui/theme.h"

#include <QMouseEvent>
#include <QPainter>

#include <cmath>

CCTL_ColorPalette::CCTL_ColorPalette(QWidget* parent) : QWidget(parent) {
    setMinimumSize(20, 20);
}

void CCTL_ColorPalette::SetColors(std::vector<QColor> colors) {
    m_colors = std::move(colors);
    update();
}

void CCTL_ColorPalette::SetSchemeColors(int first) {
    std::vector<QColor> colors(6);
    for (QColor& color : colors)
        color = AScanColor(CurrentAScanScheme(), first++);
    SetColors(std::move(colors));
}

void CCTL_ColorPalette::SetSelected(int index) {
    m_selected = index;
    update();
}

QRect CCTL_ColorPalette::SwatchRect(int index) const {
    constexpr int Gap = 7;
    const int count = int(m_colors.size());
    if (index < 0 || index >= count)
        return {};
    const int rows = int(std::ceil(std::sqrt(count)));
    const int columns = (count + rows - 1) / rows;
    const int w = RoundToInt(double(width() - Gap * (columns + 1)) / columns);
    const int h = RoundToInt(double(height() - Gap * (rows + 1)) / rows);
    return {Gap + index % columns * (w + Gap), Gap + index / columns * (h + Gap), w, h};
}

void CCTL_ColorPalette::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), ThemeColor(ThemeBackground));
    for (int i = 0; i < int(m_colors.size()); ++i) {
        // The chosen one has to stand out on a screen in daylight.
        const int outer = i == m_selected ? 3 : 0;
        const QRect swatch = SwatchRect(i);
        painter.fillRect(swatch.adjusted(-outer, -outer, outer, outer), Qt::black);
        painter.fillRect(swatch.adjusted(1, 1, -1, -1), m_colors[size_t(i)]);
    }
}

void CCTL_ColorPalette::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return;
    for (int i = 0; i < int(m_colors.size()); ++i) {
        if (SwatchRect(i).contains(event->position().toPoint()))
            SetSelected(i);
    }
    emit Picked(m_selected);
}
