#pragma once

#include <QColor>
#include <QRect>
#include <QString>

#include <functional>
#include <span>

class CSegmentTree;
class LineScanData;
class QPainter;
struct CDefectRecord;
struct Segment;

/// Where the columns of a scan lie in a picture of it, on the screen or in a report.
struct LineScanGeometry {
    QRect Area;       ///< of the picture, in pixels
    double First = 0; ///< the column at its left edge
    double Count = 1; ///< columns over its width
    double Zoom = 1;  ///< of the letters and rulers

    /// The left edge of a column.
    int XOf(double column) const;
    /// The pixel in which the middle of a column lies.
    int MiddleOf(double column) const;
    bool Shows(double column) const { return column >= First && column < First + Count; }
};

/// A stretch of the scan, drawn as a translucent band with a label at each edge that has a text.
struct ScanBand {
    float Start = 0, End = 0; ///< positions
    QColor Color;
    bool Selected = false;
    bool StartOnly = false; ///< the operator hasn't chosen the end yet
    QString StartLabel = {}, EndLabel = {};
    int LabelRow = 0; ///< the operator's choice has its labels below those that are there already
    QColor LabelColor = {}, TextColor = {}; ///< where they don't follow from Color
};

/// A picture of any scan, as far as its bands need to know it.
struct BandCanvas {
    QRect Area;
    /// The line between two pixels at which a position begins; it may be out of sight.
    std::function<int(float position)> EdgeAt;
    bool Vertical = false; ///< the scan runs down the picture
    double Zoom = 1;       ///< of the labels
};
void DrawScanBand(QPainter& painter, const BandCanvas& canvas, const ScanBand& band);
void DrawSegments(QPainter& painter, const BandCanvas& canvas, const CSegmentTree& segments,
                  int32_t selected, int labelRow = 0);
/// `selected`: the numbers of those that stand out.
void DrawDefects(QPainter& painter, const BandCanvas& canvas,
                 std::span<const CDefectRecord* const> defects,
                 std::initializer_list<int32_t> selected, bool withLabels = true);

// Bands, segments and defects of a LineScanData.

void DrawScanBand(QPainter& painter, const LineScanData& data, const LineScanGeometry& geometry,
                  const ScanBand& band);

/// All segments but the base segment, and all defects. Whether they are to be seen is for the
/// caller to say.
void DrawSegments(QPainter& painter, const LineScanData& data, const LineScanGeometry& geometry);
void DrawDefects(QPainter& painter, const LineScanData& data, const LineScanGeometry& geometry,
                 bool withLabels = true);

/// The operator's colour for segments of this level, from 1; the third holds for all deeper ones.
QColor SegmentColor(int level);
inline constexpr QColor DefectColor = QColor(0, 0, 255);
