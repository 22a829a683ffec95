#include "setup/pulser/module_label.h"

#include "ui/theme.h"
#include "ui/zoom.h"

#include <QPainter>
#include <QPainterPath>

void ModuleLabel::paintEvent(QPaintEvent*) {
    QFont font = UiPixelFont(int(56 * ZoomOf(*this)));
    font.setItalic(true);
    QPainterPath name;
    name.addText(0, 0, font, QStringLiteral("VEX7-4"));
    name.translate(QRectF(rect()).center() - name.boundingRect().center());

    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QPainterPath shadow = name.translated(3, 2);
    for (int width = 1; width <= 7; ++width)
        painter.strokePath(
            shadow, QPen(QColor(0, 0, 0, 12), width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.fillPath(shadow, ThemeColor(ThemePulserText));
    painter.fillPath(name, ThemeColor(ThemeImageBackground));
    painter.strokePath(name, ThemeColor(ThemePulserText));
}
