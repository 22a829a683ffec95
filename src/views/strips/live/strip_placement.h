#pragma once

#include "views/scan/incoming_ascans.h"
#include "views/strips/strip_columns.h"

#include <functional>

class Strip;

/// What becomes of a column that has an A-scan when the probe takes another one in it. The whole
/// way of the probe through a column counts, however wide it is. Gives the columns that have
/// changed.
using NextInColumn =
    std::function<ColumnRange(StripColumns& columns, int column, const TraceRecord& next)>;
/// The last one stays.
ColumnRange KeepLast(StripColumns& columns, int column, const TraceRecord& next);
/// The shallowest echo in gate A stays, or with an alarm for missing echoes a place without one. In
/// a TOFD strip, and without a gate, the last A-scan does. Holds until the settings change.
NextInColumn NextInColumnOf(const Strip& strip);

/// Which column of a live strip belongs to a position, and how A-scans get there.
struct StripPlacement {
    float Step = 1;  ///< the length of a column
    int Columns = 1; ///< of the whole scan
    bool Imperial = false;
    /// A column begins half its length before its place. The last one is as much longer.
    bool Nearest = false;

    /// Below 0 before the scan, and for no number; Columns or more behind it.
    int ColumnOf(float position) const;
    /// Each A-scan is judged by its own place. A column begins anew when the probe comes back from
    /// more than a column away; until then `next` decides. A-scans outside the scan are dropped;
    /// only the first one behind it gives the scan the last column that it lacks. One without a
    /// surface belongs nowhere. Gives the columns that have changed.
    ColumnRange PutAScans(StripColumns& columns, std::span<const PlacedAScan> scans,
                          const NextInColumn& next) const;
};
