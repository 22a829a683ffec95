#pragma once

#include "foundation/file_writer.h"
#include "views/strips/strip_inspection.h"

#include <QImage>

/// How strips are drawn away from the screen.
struct StripImageLayout {
    StripGeometry Geometry; ///< of a view; it gives the scale and the ruler's steps
    int Thickness = 0;
    /// Draws over a strip, of which this piece lies at (0, 0).
    std::function<void(QPainter&, const StripGeometry& piece)> DrawExportOverlay = {};
};

/// The pixels from `from` up to `to` of these strips, a white line between them, and the ruler
/// before the first one. Any length; null when the memory does not suffice.
QImage RenderStripRange(const StripInspection& inspection, const std::vector<int>& strips,
                        const StripImageLayout& layout, int from, int to);

/// A failure leaves an earlier file as it was.
ResultCode SaveBitmap(const QImage& image, const QString& path, const FileSaver& save);
