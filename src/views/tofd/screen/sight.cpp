#include "views/tofd/screen/sight.h"

#include "foundation/number_text.h"
#include "foundation/round.h"
#include "report/white_sheet.h"
#include "ui/theme.h"
#include "views/tofd/screen/readouts.h"

#include <QPainter>

#include <cmath>

TofdSight::TofdSight(const TofdData& scan, QSize size, QPoint firstPlace, int rows, double zoom)
    : Zoom(zoom) {
    const QMargins around = Around * zoom;
    Area = {QPoint(around.left(), around.top()), size.shrunkBy(around).expandedTo({1, 2})};
    Area.setHeight(Area.height() / 2 * 2); // as the rows are: one pixel more would blur them all
    Seen = {firstPlace, QSize(std::clamp(scan.GetAScanCount(), 1, Area.width()), rows)};
}

int TofdSight::YOf(double row) const {
    return Area.top() + RoundToInt((row - Seen.top()) * (Area.height() - 1) / (Seen.height() - 1));
}

QFont TofdRulerFont(double zoom) {
    return UiFont(8 * zoom, QFont::Normal);
}

double TofdLabelStep(double columnsPerUnit, bool inches) {
    constexpr double LeastColumns = 45;
    const double least = LeastColumns / columnsPerUnit;
    if (inches)
        return std::exp2(std::ceil(std::log2(least)));
    const double decade = std::pow(10.0, std::floor(std::log10(least)));
    for (const int factor : {1, 2, 5})
        if (factor * decade >= least)
            return factor * decade;
    return 10 * decade;
}

static void DrawPositionRuler(QPainter& painter, const TofdData& scan, const TofdSight& sight) {
    const int last = scan.GetAScanCount() - 1;
    const double perUnit = last / double(scan.ScanLength);
    if (!std::isnormal(perUnit) || perUnit < 0)
        return;
    const double pixels = double(sight.Area.width()) / sight.Seen.width(); // of a column
    const double step = TofdLabelStep(perUnit * pixels / sight.Zoom, scan.Imperial);
    const int top = sight.Area.bottom() + 2, tick = RoundToInt(4 * sight.Zoom);
    const QSize text = QSize(61, 14) * sight.Zoom;
    for (int i = 0; RoundToInt(i * step * perUnit) <= last; ++i) {
        const int fromStart = RoundToInt(i * step * perUnit);
        const int x = sight.XOf(scan.IsFlipped() ? last - fromStart : fromStart);
        if (x < sight.Area.left() || x > sight.Area.right())
            continue;
        painter.drawLine(x, top, x, top + tick - 1);
        painter.drawText(QRect({x - text.width() / 2, top + tick}, text), Qt::AlignCenter,
                         TrimmedNumber(i * step, 3));
    }
}

void DrawSideTexts(QPainter& painter, const QRect& strip, const QString& top,
                   const QString& bottom) {
    painter.save();
    painter.translate(strip.left(), strip.bottom() + 1);
    painter.rotate(-90);
    const QRect turned(QPoint(), strip.size().transposed());
    painter.drawText(turned, Qt::AlignLeft | Qt::AlignVCenter, bottom);
    painter.drawText(turned, Qt::AlignRight | Qt::AlignVCenter, top);
    painter.restore();
}

void DrawTofdScan(QPainter& painter, const TofdData& scan, const QImage& picture,
                  const TofdSight& sight) {
    painter.save();
    painter.fillRect(sight.Area.adjusted(-1, -1, 1, 1), ThemeColor(ThemeImageFrame));
    painter.fillRect(sight.Area, Qt::white);
    // Rows that were only repeated, some more often than others, would show as stripes.
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(sight.Area, picture.copy(sight.Seen).convertToFormat(QImage::Format_RGB32));

    painter.setFont(TofdRulerFont(sight.Zoom));
    painter.setPen(ThemeColor(ThemeScale));
    DrawPositionRuler(painter, scan, sight);
    const auto value = [&scan](int row) {
        return scan.IsLinearized() ? DepthText(scan, scan.RowToDepth(row).value_or(0))
                                   : TimeText(scan.RowToTime(row));
    };
    DrawSideTexts(painter, {0, sight.Area.top(), sight.Area.left() - 1, sight.Area.height()},
                  value(sight.Seen.top()), value(sight.Seen.bottom()));
    painter.restore();
}

void DrawColumnLine(QPainter& painter, const TofdSight& sight, int column) {
    if (column >= sight.Seen.left() && column <= sight.Seen.right())
        painter.fillRect(sight.XOf(column), sight.Area.top(), 1, sight.Area.height(),
                         TofdMarkColor);
}

QImage BlankReportPicture(QSize size) {
    constexpr int Sharpness = 2;
    return WhiteSheet(size, Sharpness);
}
