#pragma once

#include "views/scan/scan_overlay.h"

#include <QMargins>

class QImage;
class TofdData;

/// Which part of a TOFD picture lies where, on the screen or on paper. A column is one pixel wide,
/// or more where all columns fit; the rows are spread over the height. Places are columns (x) and
/// rows (y) of the whole picture.
struct TofdSight {
    /// What lies around the frame: rulers and scroll buttons.
    static constexpr QMargins Around = {15, 21, 15, 33};

    /// `size` includes what is around, which grows with `zoom`.
    TofdSight(const TofdData& scan, QSize size, QPoint firstPlace, int rows, double zoom = 1);

    QRect Area;  ///< of the picture, inside its frame
    QRect Seen;  ///< places
    double Zoom; ///< of the letters

    int XOf(int column) const { return Columns().MiddleOf(column); }
    /// The first and the last row lie on the edges.
    int YOf(double row) const;
    QPoint At(QPoint place) const { return {XOf(place.x()), YOf(place.y())}; }
    LineScanGeometry Columns() const {
        return {Area, double(Seen.left()), double(Seen.width()), Zoom};
    }
};

/// Cursors, picks and measurements.
inline constexpr QColor TofdMarkColor = QColor(0, 0, 255);
QFont TofdRulerFont(double zoom = 1);

/// The part of `picture` that is in sight, in its frame, with positions below it and times or
/// depths beside it.
void DrawTofdScan(QPainter& painter, const TofdData& scan, const QImage& picture,
                  const TofdSight& sight);
/// Two texts that are read upwards, at the ends of a strip left of a picture.
void DrawSideTexts(QPainter& painter, const QRect& strip, const QString& top,
                   const QString& bottom);
/// Over the whole height; nothing out of sight.
void DrawColumnLine(QPainter& painter, const TofdSight& sight, int column);

/// The round length between two labels of the position ruler.
double TofdLabelStep(double columnsPerUnit, bool inches);

/// White, and with more pixels than `size`: paper has more than the screen.
QImage BlankReportPicture(QSize size);
