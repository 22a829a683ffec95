#include "views/strips/fft/fft_marks.h"

#include "foundation/round.h"

#include <QPainter>

int RowAtPixel(int pixel, int thickness) {
    return RoundToInt(double(pixel) * (FftInspection::Rows - 1) / std::max(thickness - 1, 1));
}

int PixelOfRow(int row, int thickness) {
    return RoundToInt(double(row) * (thickness - 1) / (FftInspection::Rows - 1));
}

void DrawLevelLine(QPainter& painter, int row, const StripGeometry& geometry, int thickness) {
    painter.fillRect(0, PixelOfRow(row, thickness), geometry.ViewLength, 1, Qt::blue);
}

/// `which`: of the column's three frequencies.
static void DrawSampleMarkers(QPainter& painter, const FftInspection& inspection, size_t which,
                              const QColor& color, const StripGeometry& geometry, int thickness) {
    const float low = inspection.FrequencyAt(0);
    const float band = inspection.FrequencyAt(FftInspection::Rows - 1) - low;
    const ColumnRange columns = geometry.VisibleSlots();
    for (int column = columns.First; band > 0 && column < columns.End; ++column) {
        const float frequency = inspection.GetSampleFrequencies(column)[which].Frequency;
        const float share = (frequency - low) / band;
        if (frequency < 0 || std::abs(share - 0.5F) > 1)
            continue;
        const int a = geometry.ContentToView(geometry.ContentOf(column));
        const int b = geometry.ContentToView(geometry.ContentOf(column + 1) - 1);
        painter.fillRect(std::min(a, b), RoundToInt(share * float(thickness - 1)) - 1,
                         std::abs(b - a) + 1, 3, color);
    }
}

static void DrawFrequencyLines(QPainter& painter, const FftInspection& inspection,
                               const StripGeometry& geometry, int thickness) {
    constexpr int Arm = 4;
    const FrequencyRange& range = *inspection.Range;
    const int x = geometry.MiddleOf(inspection.Spectra().PositionOf(range.Column));
    if (x < -Arm || x > geometry.ViewLength + Arm)
        return;
    const int top = PixelOfRow(std::min(range.Row1, range.Row2), thickness);
    const int bottom = PixelOfRow(std::max(range.Row1, range.Row2), thickness);
    painter.fillRect(x, top, 1, bottom - top, Qt::blue);
    for (const int y : {top, bottom})
        painter.fillRect(x - Arm, y, 2 * Arm + 1, 1, Qt::blue);
}

void DrawFrequencyMarks(QPainter& painter, const FftInspection& inspection,
                        const StripGeometry& geometry, int thickness) {
    constexpr size_t Lower = 0, Upper = 1, Main = 2;
    if (!inspection.Frequencies.empty()) {
        painter.save();
        painter.setCompositionMode(QPainter::CompositionMode_Difference);
        DrawSampleMarkers(painter, inspection, Main, Qt::white, geometry, thickness);
        painter.restore();
        for (const size_t edge : {Lower, Upper})
            DrawSampleMarkers(painter, inspection, edge, Qt::blue, geometry, thickness);
    }
    if (inspection.Range)
        DrawFrequencyLines(painter, inspection, geometry, thickness);
}
