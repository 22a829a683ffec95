#include "views/tofd/screen/items.h"

#include "views/tofd/screen/readouts.h"

#include <QPainter>

#include <algorithm>

static constexpr int HalfTick = 4;

static QLine LineOf(const TofdData& scan, const TofdSight& sight, const MeasurementItem& item) {
    return {sight.At({item.Column1, scan.RowOfSample(item.Column1, item.Sample1)}),
            sight.At({item.Column2, scan.RowOfSample(item.Column2, item.Sample2)})};
}

/// Nothing when no part of the line lies inside.
static std::optional<QLine> ClipLineToRect(const QLine& line, const QRect& area) {
    double from = 0, to = 1; // shares of its length
    const auto keep = [&](int start, int change, int low, int high) {
        if (change == 0)
            return start >= low && start <= high;
        const auto [enters, leaves] =
            std::minmax({double(low - start) / change, double(high - start) / change});
        from = std::max(from, enters);
        to = std::min(to, leaves);
        return from <= to;
    };
    if (!keep(line.x1(), line.dx(), area.left(), area.right()) ||
        !keep(line.y1(), line.dy(), area.top(), area.bottom()))
        return {};
    return QLine(QLineF(line).pointAt(from).toPoint(), QLineF(line).pointAt(to).toPoint());
}

static QRect PlaceLabel(const QLine& line, QSize size, const QRect& area,
                        const std::vector<QRect>& taken) {
    const std::optional<QLine> seen = ClipLineToRect(line, area);
    if (!seen)
        return {};
    const int w = size.width(), h = size.height();
    for (const QPoint end : {line.p1(), line.p2()}) {
        for (const QPoint corner : {QPoint(-w, -h), QPoint(-w, 0), QPoint(0, -h), QPoint(0, 0)}) {
            const QRect box(end + corner, size);
            if (area.contains(end) && area.contains(box) &&
                std::ranges::none_of(taken, [&](QRect other) { return other.intersects(box); }))
                return box;
        }
    }
    return {seen->center() - QPoint(w / 2, h / 2), size};
}

std::vector<QRect> PlaceMeasurementLabels(const TofdData& scan, const TofdSight& sight) {
    const QFontMetrics font(TofdRulerFont(sight.Zoom));
    std::vector<QRect> labels;
    for (const MeasurementItem& item : scan.Measurements) {
        const QSize size = font.size(Qt::TextSingleLine, QString::number(labels.size() + 1));
        labels.push_back(
            PlaceLabel(LineOf(scan, sight, item), size + QSize(4, 4), sight.Area, labels));
    }
    return labels;
}

void DrawLengthTick(QPainter& painter, QPoint point) {
    painter.fillRect(point.x(), point.y() - HalfTick, 1, 2 * HalfTick + 1, TofdMarkColor);
}

static void DrawMark(QPainter& painter, const QLine& line, bool height) {
    painter.setPen(TofdMarkColor);
    painter.drawLine(line);
    for (const QPoint end : {line.p1(), line.p2()}) {
        if (height)
            painter.fillRect(end.x() - HalfTick, end.y(), 2 * HalfTick + 1, 1, TofdMarkColor);
        else
            DrawLengthTick(painter, end);
    }
}

void DrawMeasurements(QPainter& painter, const TofdData& scan, const TofdSight& sight,
                      std::optional<size_t> only) {
    const std::vector<QRect> labels = PlaceMeasurementLabels(scan, sight);
    painter.save();
    painter.setClipRect(sight.Area, Qt::IntersectClip);
    painter.setFont(TofdRulerFont(sight.Zoom));
    std::vector<size_t> shown;
    for (size_t i = 0; i < labels.size(); ++i)
        if (!labels[i].isEmpty() && only.value_or(i) == i)
            shown.push_back(i);
    for (const size_t i : shown) {
        const MeasurementItem& item = scan.Measurements[i];
        DrawMark(painter, LineOf(scan, sight, item), item.IsHeight());
    }
    for (const size_t i : shown) { // above all marks
        painter.fillRect(labels[i], Qt::black);
        painter.fillRect(labels[i].adjusted(1, 1, -1, -1), QColor(255, 255, 192));
        painter.setPen(Qt::black);
        painter.drawText(labels[i], Qt::AlignCenter, QString::number(i + 1));
    }
    painter.restore();
}
