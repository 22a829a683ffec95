#pragma once

#include "views/scan/scan_overlay.h"
#include "views/strips/strip_inspection.h"

#include <QImage>

/// What a strip shows only while the pointer is on it or a pick runs.
struct PassingMarks {
    std::optional<float> Pointer = {}; ///< in place of the strip's cursor
    std::optional<ScanBand> Band = {};
    int32_t HighlightedDefect = -1;
};

/// Cursor, segments, defects and the measurement of a strip, over its columns. The view lies at
/// (0, 0).
void DrawStripMarks(QPainter& painter, const StripInspection& inspection, const Strip& strip,
                    const StripGeometry& geometry, int thickness, const PassingMarks& passing = {});

/// A stretch with its two positions as labels.
ScanBand LabelledBand(float start, float end, const QColor& color, bool imperial);
ScanBand MeasurementBand(const StripMeasurement& measurement, bool imperial);

/// Columns and marks of what the geometry has in sight; see StripGeometry::Piece.
QImage RenderToBitmap(const StripInspection& inspection, const Strip& strip,
                      const StripGeometry& geometry, int thickness);
