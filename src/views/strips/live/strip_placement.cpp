#include "views/strips/live/strip_placement.h"

#include <algorithm>

int StripPlacement::ColumnOf(float position) const {
    constexpr double Grain = 0.01; // of a column: what single precision loses at 20 m
    const double column = double(position) / Step + Grain;
    return column >= 0 ? int(std::min(column, double(Columns))) : -1;
}

ColumnRange StripPlacement::PutAScan(StripColumns& columns, const TraceRecord& traces, int column,
                                     float entered, float left) const {
    const bool gap = !columns.LastPosition || LeavesGap(*columns.LastPosition, entered, Imperial);
    if (gap && column == Columns)
        return {};
    const ColumnRange changed = columns.PutAScan(traces, std::min(column, Columns - 1), gap);
    if (changed.Count() > 0)
        columns.LastPosition = left;
    return changed;
}

ColumnRange StripPlacement::PutAScans(StripColumns& columns,
                                      std::span<const PlacedAScan> scans) const {
    ColumnRange changed;
    for (size_t first = 0, end = 1; first < scans.size(); first = end++) {
        if (scans[first].Scan->SurfaceMissing) {
            columns.LastPosition.reset();
            continue;
        }
        const int column = ColumnOf(scans[first].Position);
        while (end < scans.size() && ColumnOf(scans[end].Position) == column &&
               !scans[end].Scan->SurfaceMissing)
            ++end;
        const bool behind = column == Columns;
        if (behind ? columns.Count() < Columns : column >= 0) {
            const PlacedAScan& kept = scans[behind ? first : end - 1];
            changed |= PutAScan(columns, kept.Scan->Traces(), column, scans[first].Position,
                                kept.Position);
        }
    }
    return changed;
}
