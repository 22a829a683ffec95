#pragma once

#include <QFont>
#include <QStringList>

class QFontMetrics;
class QPainter;
class QRect;

// Translations differ in length, the controls don't: texts become a little smaller where that
// makes them fit.

/// The font, or a smaller one in which each of the texts has this width at most. It doesn't
/// become unreadable for that.
QFont FittingFont(QFont font, const QStringList& texts, int width);

/// How a text that is still too long is cut.
enum class TextCut { AtTheEdge, WithEllipsis };

/// One line of text centred in the box, in the painter's font or a smaller one.
void DrawFittingText(QPainter& painter, const QRect& box, const QString& text,
                     TextCut cut = TextCut::WithEllipsis);

/// A text that ends in a path, with as much of the middle of its folders left out as this width
/// needs. The file's name is shortened only where it is too long by itself.
QString FittingPath(const QFontMetrics& metrics, const QString& text, int width);
