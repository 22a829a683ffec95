#include "views/strips/strip_marks.h"

#include "ui/display_services.h"
#include "views/strips/strip_kinds.h"

#include <QPainter>

ScanBand LabelledBand(float start, float end, const QColor& color, bool imperial) {
    return {.Start = start,
            .End = end,
            .Color = color,
            .StartLabel = FormatLengthWithUnit(start, imperial),
            .EndLabel = FormatLengthWithUnit(end, imperial),
            .LabelRow = 1,
            .LabelColor = color};
}

ScanBand MeasurementBand(const StripMeasurement& measurement, bool imperial) {
    ScanBand band = LabelledBand(measurement.Start, measurement.End, Qt::red, imperial);
    band.LabelColor = QColor(0, 200, 0);
    band.TextColor = QColor(0, 50, 50);
    return band;
}

static void DrawCursorLine(QPainter& painter, const Strip& strip, const QRect& line) {
    if (strip.Type() == StripType::Tofd) // the inverse of its grey is grey
        return painter.fillRect(line, Qt::blue);
    painter.save();
    painter.setCompositionMode(QPainter::CompositionMode_Difference);
    painter.fillRect(line, Qt::white);
    painter.restore();
}

void DrawStripMarks(QPainter& painter, const StripInspection& inspection, const Strip& strip,
                    const StripGeometry& geometry, int thickness, const PassingMarks& passing) {
    const BandCanvas canvas = {.Area = {QPoint(), geometry.ViewSize(thickness)},
                               .EdgeAt = [&](float position) { return geometry.EdgeOf(position); },
                               .Vertical = geometry.Vertical,
                               .Zoom = geometry.Zoom};
    if (const auto cursor = passing.Pointer ? passing.Pointer : strip.Cursor)
        DrawCursorLine(painter, strip,
                       geometry.LineAt(geometry.MiddleOf(*cursor), thickness) & canvas.Area);
    if (constexpr int BehindOtherLabels = 3; strip.ShowSegments)
        DrawSegments(painter, canvas, strip.Segments, strip.SelectedSegment, BehindOtherLabels);
    if (inspection.ShowDefects) {
        std::vector<const CDefectRecord*> defects;
        for (const auto& [id, defect] : inspection.Defects)
            if (defect.ChannelMask & strip.ChannelBit())
                defects.push_back(&defect);
        DrawDefects(painter, canvas, defects,
                    {inspection.SelectedDefect, passing.HighlightedDefect});
    }
    if (strip.Measurement)
        DrawScanBand(painter, canvas, MeasurementBand(*strip.Measurement, inspection.Imperial));
    if (passing.Band)
        DrawScanBand(painter, canvas, *passing.Band);
}

QImage RenderToBitmap(const StripInspection& inspection, const Strip& strip,
                      const StripGeometry& geometry, int thickness) {
    QImage picture = DrawStripColumns(strip, inspection.Coloring, geometry, thickness);
    if (!picture.isNull()) {
        QPainter painter(&picture);
        DrawStripMarks(painter, inspection, strip, geometry, thickness);
    }
    return picture;
}
