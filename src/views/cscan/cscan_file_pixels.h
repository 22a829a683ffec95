#pragma once

#include "views/cscan/cscan_grid.h"

#include <QPoint>

class CScanData;

/// Files count the mark, and the angle of a virtual A-scan, in the pixels of the plan as it was
/// designed, however large the window is.
struct CScanFilePixels {
    explicit CScanFilePixels(const CScanData& data);

    /// A pixel that shows the cell of this place.
    QPoint PixelOf(CScanPlace place) const;
    /// A place in the cell that this pixel shows.
    CScanPlace PlaceOf(QPoint pixel) const;
    /// The nearest place that a file can hold.
    CScanPlace Snap(CScanPlace place) const { return PlaceOf(PixelOf(place)); }

    CScanAxis Length, Width;

private:
    const CScanData& m_data;
};
