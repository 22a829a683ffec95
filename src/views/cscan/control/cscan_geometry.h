#pragma once

#include "foundation/round.h"
#include "views/cscan/control/curved_section.h"
#include "views/cscan/cscan_data.h"

#include <QRect>

/// Makes a motorised scan's cells square, by stretching it along this direction.
enum class CScanProportion { Off, Length, Width };

/// Where the parts of a C-scan control lie, and what is where on them. A value that is made anew
/// whenever it is needed. Positions are the control's, with scrolling and flipping in them.
struct CScanGeometry {
    /// With `zoom`, the scales around the pictures are so much larger.
    CScanGeometry(const CScanData& data, QSize size, CScanProportion proportion, QPoint scroll,
                  double zoom = 1);
    /// With the same part of the scan in sight, but no larger than leaves its numbers legible on a
    /// page, and in finer detail instead. A whole plan has the same shape from any window.
    CScanGeometry ForPaper(const CScanData& data) const;

    QSize Size;
    /// Pixels of the pictures for each of the control; not in depth, where echoes are hairlines.
    int Detail = 1;
    double Zoom = 1; ///< of the scales
    QRect Plan, Scale;
    QRect Section; ///< empty where the scan has none
    /// Over the whole plan, of which a motorised scan may show only a part.
    CScanAxis Length, Width;
    CScanAxis Depth; ///< over the flat section
    float DepthStart = 0;
    QPoint Scroll;
    bool Flipped = false;
    std::optional<CurvedSection> Curved; ///< while it is shown

    QPoint MaxScroll() const {
        return {Length.Pixels - Plan.width(), Width.Pixels - Plan.height()};
    }

    CScanAxis InDetail(CScanAxis axis) const {
        axis.Pixels *= Detail;
        return axis;
    }

    int Grown(int designed) const { return RoundToInt(designed * Zoom); }
    double XOf(double length) const;
    double YOf(double width) const { return Plan.top() + Width.ToPixels(width) - Scroll.y(); }
    QPointF PositionOf(CScanPlace place) const { return {XOf(place.Length), YOf(place.Width)}; }
    double SectionYOf(double depth) const {
        return Section.top() + Depth.ToPixels(depth - DepthStart);
    }
    /// The pixel of the whole plan that a pixel of the control shows; beside it the nearest.
    QPoint PlanPixelAt(QPoint position) const;
    /// Beside the section its nearest depth.
    double SectionDepthAt(QPoint position) const;
    struct SectionCells {
        CScanAxis::Range Rows, Slices;
    };
    /// Those of which a pixel of the section shows the strongest; beside it the nearest.
    SectionCells SectionCellsAt(QPoint position) const;
};
