#include "views/strips/live/strip_placement.h"

#include <algorithm>

int StripPlacement::ColumnOf(float position) const {
    constexpr double Grain = 0.01; // of a column: what single precision loses at 20 m
    const double column = double(position) / Step + Grain;
    return column >= 0 ? int(std::min(column, double(Columns))) : -1;
}

ColumnRange StripPlacement::PutAScans(StripColumns& columns,
                                      std::span<const PlacedAScan> scans) const {
    ColumnRange changed;
    for (size_t i = 0; i < scans.size(); ++i) {
        const int column = ColumnOf(scans[i].Position);
        const bool replaced = i + 1 < scans.size() && ColumnOf(scans[i + 1].Position) == column;
        if (column == Columns ? columns.Count() < Columns : column >= 0 && !replaced)
            changed |= columns.PutAScan(scans[i].Scan->Traces(), std::min(column, Columns - 1));
    }
    return changed;
}
