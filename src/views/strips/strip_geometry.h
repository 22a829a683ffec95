#pragma once

#include "views/strips/strip_columns.h"

#include <QPoint>
#include <QRect>

/// Converts between the three ways to name a place along a strip chart, and knows what of it is in
/// sight. All strips of a chart share one.
///
/// - A position is a length along the scan.
/// - A slot is a column of the chart, from 0 at Origin; a strip begins at the slot of its offset.
/// - A pixel counts along the whole chart from the start of the scan ("content"), or along the view
///   from its left or top edge ("view").
struct StripGeometry {
    float Origin = 0; ///< the position of slot 0
    float Step = 1;   ///< the length of a slot
    int Slots = 1;
    int Extent = 1;     ///< pixels of the whole chart, at least one for each slot
    int ViewLength = 1; ///< pixels in sight
    int Scroll = 0;     ///< the first pixel of the content that is in sight
    bool Vertical = false;
    bool Flipped = false; ///< the scan runs from the right
    double Zoom = 1;      ///< of the letters on it

    bool operator==(const StripGeometry&) const = default;

    /// For a view of this length: a short scan is stretched over it, a long one scrolls.
    void Fit(int viewLength);
    int MaxScroll() const { return Extent - ViewLength; }
    /// A view of these pixels of the content, at the same scale: a piece of a long picture.
    StripGeometry Piece(int from, int to) const;

    float PositionOf(int slot) const;
    /// The slot that begins nearest to it.
    int SlotOf(float position) const;
    /// The first pixel of a slot in the content.
    int ContentOf(int slot) const;
    int SlotAtContent(int pixel) const;
    double LengthPerPixel() const { return double(Step) * Slots / Extent; }
    /// Those of which a pixel is in sight.
    ColumnRange VisibleSlots() const;

    int ContentToView(int pixel) const;
    int ViewToContent(int pixel) const;
    /// Beside the view, the nearest one in sight.
    int SlotAtView(int pixel) const;
    /// The line between two pixels of the view at which the slot of a position begins.
    int EdgeOf(float position) const;
    /// The pixel of the view in the middle of a position's slot.
    int MiddleOf(float position) const;

    int Along(QPoint point) const { return Vertical ? point.y() : point.x(); }
    int Across(QPoint point) const { return Vertical ? point.x() : point.y(); }
    /// Of a view that is this thick.
    QSize ViewSize(int thickness) const;
    /// A line across such a view.
    QRect LineAt(int pixel, int thickness) const;
};
