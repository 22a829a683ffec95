#include "views/scan/scan_overlay.h"

#include "ascan/ascan_colors.h"
#include "foundation/language.h"
#include "foundation/round.h"
#include "model/preferences.h"
#include "ui/theme.h"
#include "views/scan/line_scan_data.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

int LineScanGeometry::XOf(double column) const {
    return Area.left() + RoundToInt((column - First) * Area.width() / Count);
}

int LineScanGeometry::MiddleOf(double column) const {
    return Area.left() + RoundToInt(std::floor((column + 0.5 - First) * Area.width() / Count));
}

static constexpr int LabelHeight = 16;
static constexpr int DashPeriod = 12; ///< of the edges of a band

/// A rectangle from its place along the scan and across it.
static QRect AlongScan(const BandCanvas& canvas, int along, int across, int length, int width) {
    return canvas.Vertical ? QRect(across, along, width, length)
                           : QRect(along, across, length, width);
}

/// The area as if the scan ran from left to right.
static QRect LyingArea(const BandCanvas& canvas) {
    const QRect& area = canvas.Area;
    return AlongScan(canvas, area.left(), area.top(), area.width(), area.height());
}

/// Before its edge, unless the picture ends there: at the top, or at the right of a vertical scan.
static QRect LabelBox(const QPainter& painter, const BandCanvas& canvas, int edge,
                      const QString& text, int row) {
    const int space = RoundToInt(3 * canvas.Zoom), rowWidth = RoundToInt(64 * canvas.Zoom);
    const int height = RoundToInt(LabelHeight * canvas.Zoom);
    const QRect& area = canvas.Area;
    const int width = painter.fontMetrics().horizontalAdvance(text) + 2 * space;
    if (canvas.Vertical)
        return {std::max(area.right() + 1 - width - row * rowWidth, area.left()),
                edge - height < area.top() ? edge : edge - height, width, height};
    return {edge - width < area.left() ? edge : edge - width, area.top() + row * height, width,
            height};
}

static void DrawLabel(QPainter& painter, const QRect& box, const QString& text,
                      const ScanBand& band) {
    if (text.isEmpty())
        return;
    const bool ownColor = band.LabelColor.isValid();
    QColor fill = ownColor ? band.LabelColor : band.Color;
    fill.setAlpha(band.Selected || ownColor ? 0xFF : 0x96);
    painter.setPen(Qt::white);
    painter.setBrush(fill);
    painter.drawRect(box.adjusted(0, 0, -1, -1));
    const QColor legible = qGray(fill.rgb()) > 160 ? Qt::black : Qt::white;
    painter.setPen(band.TextColor.isValid() ? band.TextColor : legible);
    painter.drawText(box, Qt::AlignCenter, text);
}

void DrawScanBand(QPainter& painter, const BandCanvas& canvas, const ScanBand& band) {
    const QRect area = LyingArea(canvas);
    const int start = canvas.EdgeAt(band.Start);
    const int end = band.StartOnly ? start : canvas.EdgeAt(band.End);
    if (std::max(start, end) < area.left() || std::min(start, end) > area.right() + 1)
        return;
    painter.save();
    painter.setClipRect(canvas.Area, Qt::IntersectClip);
    QColor fill = band.Color;
    fill.setAlpha(band.Selected ? 0x30 : 0x20);
    const int from = std::max(std::min(start, end), area.left());
    const int to = std::min(std::max(start, end), area.right() + 1);
    painter.fillRect(AlongScan(canvas, from, area.top(), to - from, area.height()), fill);
    const auto isSeen = [=](int edge) { return edge >= from && edge <= to; };
    const int lineWidth = band.Selected ? 2 : 1;
    for (const int edge : {start, end}) {
        if (!isSeen(edge))
            continue;
        const int x = std::min(edge, area.right() + 1 - lineWidth);
        painter.fillRect(AlongScan(canvas, x, area.top(), lineWidth, area.height()), band.Color);
        // A dark line would be lost on the dark parts of the scan.
        constexpr int Dark = 64, Dash = 4;
        if (qGray(band.Color.rgb()) < Dark)
            for (int y = area.top(); y < area.bottom(); y += DashPeriod)
                painter.fillRect(AlongScan(canvas, x, y, lineWidth, Dash), Qt::white);
    }
    if (!band.StartLabel.isEmpty()) {
        painter.setFont(UiFont(8 * canvas.Zoom, QFont::Normal));
        const QRect startBox = LabelBox(painter, canvas, start, band.StartLabel, band.LabelRow);
        if (isSeen(start))
            DrawLabel(painter, startBox, band.StartLabel, band);
        if (!band.StartOnly && isSeen(end)) {
            QRect endBox = LabelBox(painter, canvas, end, band.EndLabel, band.LabelRow);
            if (endBox.intersects(startBox))
                endBox = LabelBox(painter, canvas, end, band.EndLabel, band.LabelRow + 1);
            DrawLabel(painter, endBox, band.EndLabel, band);
        }
    }
    painter.restore();
}

QColor SegmentColor(int level) {
    const CAppPreferences& preferences = GetAppPreferences();
    const int chosen[] = {preferences.ScanSettingsColorIndex1, preferences.ScanSettingsColorIndex2,
                          preferences.ScanSettingsColorIndex3};
    const int index = std::clamp(chosen[std::clamp(level, 1, 3) - 1], 0, 5);
    return AScanColor(CurrentAScanScheme(), AScanSegment + index);
}

void DrawSegments(QPainter& painter, const BandCanvas& canvas, const CSegmentTree& segments,
                  int32_t selected, int labelRow) {
    segments.Visit([&](const Segment& segment) {
        if (segment.Level() == 0)
            return;
        DrawScanBand(painter, canvas,
                     {.Start = segment.Start,
                      .End = segment.End,
                      .Color = SegmentColor(segment.Level()),
                      .Selected = segment.Id == selected,
                      .StartLabel = QString::number(segment.Id),
                      .LabelRow = labelRow});
    });
}

/// None covers another: a label goes to the next row, and where the rows are full it is left out.
static void DrawDefectLabels(QPainter& painter, const BandCanvas& canvas,
                             const std::vector<ScanBand>& bands) {
    constexpr int Rows = 3;
    const QRect area = LyingArea(canvas);
    painter.save();
    painter.setFont(UiFont(8 * canvas.Zoom, QFont::Normal));
    std::vector<QRect> taken;
    for (const ScanBand& band : bands) {
        const int edge = std::clamp(canvas.EdgeAt(band.Start), area.left(), area.right() + 1);
        for (int row = 0; row < Rows; ++row) {
            const QRect box = LabelBox(painter, canvas, edge, band.StartLabel, row);
            if (std::ranges::any_of(taken,
                                    [&](const QRect& other) { return other.intersects(box); }))
                continue;
            DrawLabel(painter, box, band.StartLabel, band);
            taken.push_back(box);
            break;
        }
    }
    painter.restore();
}

void DrawDefects(QPainter& painter, const BandCanvas& canvas,
                 std::span<const CDefectRecord* const> defects,
                 std::initializer_list<int32_t> selected, bool withLabels) {
    // Hundreds of tall, narrow bands are slow to draw: a few rows of them are repeated instead.
    const QRect area = LyingArea(canvas);
    BandCanvas few = canvas;
    few.Area = AlongScan(canvas, area.left(), area.top(), area.width(), DashPeriod);
    if (defects.empty() || few.Area.isEmpty())
        return;
    QImage rows(few.Area.size(), QImage::Format_ARGB32_Premultiplied);
    rows.fill(Qt::transparent);
    QPainter onRows(&rows);
    onRows.translate(-few.Area.topLeft());
    std::vector<ScanBand> seen; // the selected ones first
    for (const CDefectRecord* defect : defects) {
        const auto [from, to] =
            std::minmax({canvas.EdgeAt(defect->Start), canvas.EdgeAt(defect->End)});
        if (to < area.left() || from > area.right() + 1)
            continue;
        ScanBand band = {.Start = defect->Start,
                         .End = defect->End,
                         .Color = DefectColor,
                         .Selected = std::ranges::count(selected, defect->Id) > 0};
        DrawScanBand(onRows, few, band);
        band.StartLabel = QStringLiteral("%1 - %2").arg(defect->Id).arg(StatusText(defect->Status));
        seen.insert(band.Selected ? seen.begin() : seen.end(), band);
    }
    onRows.end();
    painter.drawTiledPixmap(canvas.Area, QPixmap::fromImage(rows));
    if (withLabels)
        DrawDefectLabels(painter, canvas, seen);
}

// --- On a LineScanData

/// On a flipped scan a column begins at its right edge.
static BandCanvas CanvasOf(const LineScanData& data, const LineScanGeometry& geometry) {
    return {.Area = geometry.Area,
            .EdgeAt =
                [&](float position) {
                    return geometry.XOf(data.PositionToIndex(position) +
                                        (data.IsFlipped() ? 1 : 0));
                },
            .Zoom = geometry.Zoom};
}

void DrawScanBand(QPainter& painter, const LineScanData& data, const LineScanGeometry& geometry,
                  const ScanBand& band) {
    DrawScanBand(painter, CanvasOf(data, geometry), band);
}

void DrawSegments(QPainter& painter, const LineScanData& data, const LineScanGeometry& geometry) {
    DrawSegments(painter, CanvasOf(data, geometry), data.Segments(), data.SelectedSegment);
}

void DrawDefects(QPainter& painter, const LineScanData& data, const LineScanGeometry& geometry,
                 bool withLabels) {
    std::vector<const CDefectRecord*> defects;
    for (const auto& [id, defect] : data.Defects)
        defects.push_back(&defect);
    DrawDefects(painter, CanvasOf(data, geometry), defects, {data.SelectedDefect}, withLabels);
}
