#include "views/strips/live/strip_placement.h"

#include "model/channel/pulrec.h"
#include "views/strips/strip.h"

#include <algorithm>
#include <cmath>

ColumnRange KeepLast(StripColumns& columns, int column, const TraceRecord& next) {
    return columns.PutAScan(next, column);
}

NextInColumn NextInColumnOf(const Strip& strip) {
    const CPulrec& settings = strip.Settings();
    if (strip.Type() == StripType::Tofd || !settings.GateA.On)
        return KeepLast;
    const bool missing = settings.GetParamInt(Param::AlarmLogicA) != 0;
    return [gate = std::make_shared<const ColumnGate>(settings),
            missing](StripColumns& columns, int column, const TraceRecord& next) {
        const ColumnResult before = gate->Measure(columns.Traces(column));
        const ColumnResult now = gate->Measure(next);
        const bool better =
            before.Echo == now.Echo ? IsShallower(now.Depth, before.Depth) : now.Echo != missing;
        return better ? columns.PutAScan(next, column) : ColumnRange();
    };
}

int StripPlacement::ColumnOf(float position) const {
    constexpr double Grain = 0.01; // of a column: what single precision loses at 20 m
    constexpr double Far = 1e8;    // beyond every scan, and no trouble to add to
    double column = std::floor(double(position) / Step + Grain);
    if (Nearest && column < Columns)
        column = std::min(std::round(double(position) / Step), Columns - 1.0);
    return column >= -Far ? int(std::min(column, Far)) : int(-Far);
}

ColumnRange StripPlacement::PutAScans(StripColumns& columns, std::span<const PlacedAScan> scans,
                                      const NextInColumn& next) const {
    ColumnRange changed;
    for (const PlacedAScan& placed : scans) {
        const int place = ColumnOf(placed.Position);
        ColumnRange& near = columns.Near;
        near = {std::max(near.First, place - 1), std::min(near.End, place + 2)};
        if (placed.Scan->SurfaceMissing) {
            columns.LastPosition.reset();
            continue;
        }
        const bool gap =
            !columns.LastPosition || LeavesGap(*columns.LastPosition, placed.Position, Imperial);
        const bool behind = place >= Columns;
        if (place < 0 || (behind && (gap || columns.Count() >= Columns)))
            continue;
        const int column = std::min(place, Columns - 1);
        const TraceRecord traces = placed.Scan->Traces();
        if (near.Contains(column)) {
            changed |= next(columns, column, traces);
        } else {
            const ColumnRange taken = columns.PutAScan(traces, column, gap);
            if (taken.Count() <= 0)
                continue;
            changed |= taken;
            near |= {column, column + 1};
        }
        columns.LastPosition = placed.Position;
    }
    return changed;
}
