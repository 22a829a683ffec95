#include "views/scan/scan_overlay.h"

#include "ascan/ascan_colors.h"
#include "foundation/language.h"
#include "foundation/round.h"
#include "model/preferences.h"
#include "ui/theme.h"
#include "views/scan/scan_data.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

int ScanGeometry::XOf(double column) const {
    return Area.left() + RoundToInt((column - First) * Area.width() / Count);
}

int ScanGeometry::MiddleOf(double column) const {
    return Area.left() + RoundToInt(std::floor((column + 0.5 - First) * Area.width() / Count));
}

static constexpr int LabelHeight = 16;
static constexpr int DashPeriod = 12; ///< of the edges of a band

/// Where the column of a position begins; on a flipped scan that is its right edge.
static int EdgeAt(const ScanData& data, const ScanGeometry& geometry, float position) {
    return geometry.XOf(data.PositionToIndex(position) + (data.IsFlipped() ? 1 : 0));
}

/// At the top, left of its edge unless the picture ends there.
static QRect LabelBox(const QPainter& painter, const QRect& area, int x, const QString& text,
                      int row) {
    constexpr int Space = 3;
    const int width = painter.fontMetrics().horizontalAdvance(text) + 2 * Space;
    return {x - width < area.left() ? x : x - width, area.top() + row * LabelHeight, width,
            LabelHeight};
}

static void DrawLabel(QPainter& painter, const QRect& box, const QString& text,
                      const ScanBand& band) {
    if (text.isEmpty())
        return;
    QColor fill = band.Color;
    fill.setAlpha(band.Selected ? 0xFF : 0x96);
    painter.setPen(Qt::white);
    painter.setBrush(fill);
    painter.drawRect(box.adjusted(0, 0, -1, -1));
    painter.setPen(qGray(band.Color.rgb()) > 160 ? Qt::black : Qt::white);
    painter.drawText(box, Qt::AlignCenter, text);
}

void DrawScanBand(QPainter& painter, const ScanData& data, const ScanGeometry& geometry,
                  const ScanBand& band) {
    const QRect& area = geometry.Area;
    const int start = EdgeAt(data, geometry, band.Start);
    const int end = band.StartOnly ? start : EdgeAt(data, geometry, band.End);
    if (std::max(start, end) < area.left() || std::min(start, end) > area.right() + 1)
        return;
    painter.save();
    painter.setClipRect(area, Qt::IntersectClip);
    QColor fill = band.Color;
    fill.setAlpha(band.Selected ? 0x30 : 0x20);
    painter.fillRect(QRect(std::min(start, end), area.top(), std::abs(end - start), area.height()),
                     fill);
    const int lineWidth = band.Selected ? 2 : 1;
    for (const int x : {start, end}) {
        const QRect line(std::min(x, area.right() + 1 - lineWidth), area.top(), lineWidth,
                         area.height());
        painter.fillRect(line, band.Color);
        // A dark line would be lost on the dark parts of the scan.
        constexpr int Dark = 64, Dash = 4;
        if (qGray(band.Color.rgb()) < Dark)
            for (int y = line.top(); y < line.bottom(); y += DashPeriod)
                painter.fillRect(line.left(), y, lineWidth, Dash, Qt::white);
    }
    if (!band.StartLabel.isEmpty()) {
        painter.setFont(UiFont(8, QFont::Normal));
        const QRect startBox = LabelBox(painter, area, start, band.StartLabel, band.LabelRow);
        DrawLabel(painter, startBox, band.StartLabel, band);
        if (!band.StartOnly) {
            QRect endBox = LabelBox(painter, area, end, band.EndLabel, band.LabelRow);
            if (endBox.intersects(startBox))
                endBox.translate(0, LabelHeight);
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

void DrawSegments(QPainter& painter, const ScanData& data, const ScanGeometry& geometry) {
    data.Segments().Visit([&](const Segment& segment) {
        if (segment.Level() == 0)
            return;
        DrawScanBand(painter, data, geometry,
                     {.Start = segment.Start,
                      .End = segment.End,
                      .Color = SegmentColor(segment.Level()),
                      .Selected = segment.Id == data.SelectedSegment,
                      .StartLabel = QString::number(segment.Id)});
    });
}

static ScanBand BandOf(const ScanData& data, const CDefectRecord& defect) {
    return {.Start = defect.Start,
            .End = defect.End,
            .Color = DefectColor,
            .Selected = defect.Id == data.SelectedDefect};
}

/// None covers another: a label goes down a row, and where the rows are full it is left out.
static void DrawDefectLabels(QPainter& painter, const ScanData& data, const ScanGeometry& geometry,
                             const std::vector<const CDefectRecord*>& defects) {
    constexpr int Rows = 3;
    const QRect& area = geometry.Area;
    painter.save();
    painter.setFont(UiFont(8, QFont::Normal));
    std::vector<QRect> taken;
    for (const CDefectRecord* defect : defects) {
        const QString text =
            QStringLiteral("%1 - %2").arg(defect->Id).arg(StatusText(defect->Status));
        const int x =
            std::clamp(EdgeAt(data, geometry, defect->Start), area.left(), area.right() + 1);
        QRect box = LabelBox(painter, area, x, text, 0);
        for (int row = 0; row < Rows; ++row, box.translate(0, LabelHeight)) {
            if (std::ranges::any_of(taken,
                                    [&](const QRect& other) { return other.intersects(box); }))
                continue;
            DrawLabel(painter, box, text, BandOf(data, *defect));
            taken.push_back(box);
            break;
        }
    }
    painter.restore();
}

void DrawDefects(QPainter& painter, const ScanData& data, const ScanGeometry& geometry,
                 bool withLabels) {
    // Hundreds of tall, narrow bands are slow to draw: a few rows of them are repeated instead.
    QImage rows(geometry.Area.width(), DashPeriod, QImage::Format_ARGB32_Premultiplied);
    if (data.Defects.empty() || rows.isNull())
        return;
    rows.fill(Qt::transparent);
    QPainter onRows(&rows);
    std::vector<const CDefectRecord*> seen; // the selected one first
    for (const auto& [id, defect] : data.Defects) {
        const auto [first, last] =
            std::minmax({data.PositionToIndex(defect.Start), data.PositionToIndex(defect.End)});
        if (last < geometry.First || first > geometry.First + geometry.Count)
            continue;
        DrawScanBand(onRows, data, {rows.rect(), geometry.First, geometry.Count},
                     BandOf(data, defect));
        seen.insert(id == data.SelectedDefect ? seen.begin() : seen.end(), &defect);
    }
    onRows.end();
    painter.drawTiledPixmap(geometry.Area, QPixmap::fromImage(rows));
    if (withLabels)
        DrawDefectLabels(painter, data, geometry, seen);
}
