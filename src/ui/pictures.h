#pragma once

#include <QColor>
#include <QCursor>
#include <QIcon>
#include <QPixmap>

// The pictures of the user interface by number. They are SVG drawings in resources/icons, and
// pictures.tsv there names the drawing of each number. Icons, bitmaps and cursors are numbered
// apart: icon 159 and bitmap 159 are two pictures.

/// Drawn sharp at every size, grey where disabled. `ink` replaces the drawing's dark line colour,
/// for dark backgrounds. Null for a number without a drawing.
QIcon PictureIcon(int number, const QColor& ink = {});
/// The drawing of a bitmap number; without a size at its own.
QPixmap PictureBitmap(int number, const QSize& size = {});
/// The pointer of a cursor number; the arrow for a number without a drawing.
QCursor PictureCursor(int number);

/// The same by the name of the drawing, for pictures that have no number.
QIcon NamedIcon(const QString& name, const QColor& ink = {});
