#pragma once

#include "ui/picture_id.h"

#include <QColor>
#include <QCursor>
#include <QIcon>
#include <QPixmap>

// The pictures of the user interface. They are the SVG drawings in resources/icons: arrow-up.svg is
// PictureId::ArrowUp.

/// Drawn sharp at every size, grey where disabled. `ink` replaces the drawing's dark line colour,
/// for dark backgrounds. Null for None.
QIcon PictureIcon(PictureId id, const QColor& ink = {});
/// Without a size at the drawing's own.
QPixmap PicturePixmap(PictureId id, const QSize& size = {});
QCursor PictureCursor(PictureId id);
