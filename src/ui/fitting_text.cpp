#include "ui/fitting_text.h"

#include <QFontMetrics>
#include <QPainter>

QFont FittingFont(QFont font, const QStringList& texts, int width) {
    const int smallest = std::max(font.pixelSize() * 3 / 5, 9);
    for (const QString& text : texts)
        while (QFontMetrics(font).horizontalAdvance(text) > width && font.pixelSize() > smallest)
            font.setPixelSize(font.pixelSize() - 1);
    return font;
}

void DrawFittingText(QPainter& painter, const QRect& box, const QString& text, TextCut cut) {
    if (text.isEmpty())
        return;
    const QFont font = FittingFont(painter.font(), {text}, box.width());
    const QFontMetrics metrics(font);
    const bool fits = metrics.horizontalAdvance(text) <= box.width();
    const bool ellipsis = !fits && cut == TextCut::WithEllipsis;
    painter.save();
    painter.setFont(font);
    // In larger letters, as on a zoomed control, the same text is not exactly as much wider.
    const int beyond = fits ? metrics.averageCharWidth() : 0;
    painter.setClipRect(box.adjusted(-beyond, -2, beyond, 2), Qt::IntersectClip);
    painter.drawText(box,
                     Qt::TextSingleLine | Qt::TextDontClip | Qt::AlignVCenter |
                         (fits ? Qt::AlignHCenter : Qt::AlignLeft),
                     ellipsis ? metrics.elidedText(text, Qt::ElideRight, box.width()) : text);
    painter.restore();
}

QString FittingPath(const QFontMetrics& metrics, const QString& text, int width) {
    const qsizetype slash = text.lastIndexOf(u'/');
    if (slash < 0 || metrics.horizontalAdvance(text) <= width)
        return metrics.elidedText(text, Qt::ElideRight, width);
    const QString name = text.mid(slash);
    const QString folders = metrics.elidedText(text.left(slash), Qt::ElideMiddle,
                                               width - metrics.horizontalAdvance(name));
    return folders.isEmpty() ? metrics.elidedText(name.mid(1), Qt::ElideMiddle, width)
                             : folders + name;
}
