#pragma once

#include "views/scan/incoming_ascans.h"
#include "views/strips/strip_columns.h"

/// Which column of a live strip belongs to a position, and how A-scans get there.
struct StripPlacement {
    float Step = 1;  ///< the length of a column
    int Columns = 1; ///< of the whole scan
    bool Imperial = false;

    /// -1 before the scan, and for no number; Columns behind it.
    int ColumnOf(float position) const;
    /// Each A-scan is judged by its own place, and of those in one column the last one stays. Those
    /// outside the scan are dropped; only the first one behind it gives the scan the last column
    /// that it lacks. One without a surface belongs nowhere. Gives the columns that have changed.
    ColumnRange PutAScans(StripColumns& columns, std::span<const PlacedAScan> scans) const;
    /// Records one for a column that the probe has entered and left at these places.
    ColumnRange PutAScan(StripColumns& columns, const TraceRecord& traces, int column,
                         float entered, float left) const;
};
