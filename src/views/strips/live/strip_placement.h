#pragma once

#include "views/scan/incoming_ascans.h"
#include "views/strips/strip_columns.h"

#include <functional>

class Strip;

/// What becomes of a column that has an A-scan when the probe takes another one there. False when
/// it stays as it is.
using NextInColumn =
    std::function<bool(StripColumns& columns, int column, const TraceRecord& next)>;
/// The last one stays.
bool KeepLast(StripColumns& columns, int column, const TraceRecord& next);
/// The shallowest echo in gate A stays, or with an alarm for missing echoes a place without one. In
/// a TOFD strip, and without a gate, the last A-scan does. Holds until the settings change.
NextInColumn NextInColumnOf(const Strip& strip);

/// Which column of a live strip belongs to a position, and how A-scans get there.
struct StripPlacement {
    float Step = 1;  ///< the length of a column
    int Columns = 1; ///< of the whole scan
    /// So far is the probe ahead of where its columns stand: up to half a column. Nothing that it
    /// meets between the ends of the scan is left out.
    float Ahead = 0;

    /// Below 0 before the scan, and for no number; Columns or more behind it.
    int ColumnOf(float position) const;
    /// Each A-scan is recorded at its own place, and copied to those that the probe has passed
    /// since the one before, unless they were recorded themselves. One without a surface belongs
    /// nowhere. Gives the columns that have changed.
    ColumnRange PutAScans(StripColumns& columns, std::span<const PlacedAScan> scans,
                          const NextInColumn& next) const;
};
