#include "views/strips/live/strip_placement.h"

#include "model/channel/pulrec.h"
#include "views/strips/strip.h"

#include <algorithm>
#include <cmath>

bool KeepLast(StripColumns& columns, int column, const TraceRecord& next) {
    return columns.PutAScan(next, column, columns.State(column));
}

NextInColumn NextInColumnOf(const Strip& strip) {
    const CPulrec& settings = strip.Settings();
    if (strip.Type() == StripType::Tofd || !settings.GateA().On)
        return KeepLast;
    const bool missing = settings.GetParamInt(Param::AlarmLogicA) != 0;
    return [gate = std::make_shared<const ColumnGate>(settings),
            missing](StripColumns& columns, int column, const TraceRecord& next) {
        const ColumnResult before = gate->Measure(columns.Traces(column));
        const ColumnResult now = gate->Measure(next);
        const bool better =
            before.Echo == now.Echo ? IsShallower(now.Depth, before.Depth) : now.Echo != missing;
        return better && KeepLast(columns, column, next);
    };
}

int StripPlacement::ColumnOf(float position) const {
    constexpr double Grain = 0.01; // of a column: what single precision loses at 20 m
    constexpr double Far = 1e8;    // beyond every scan, and no trouble to add to
    double column = std::floor(double(position) / Step + Grain);
    if (column < Columns)
        column = std::clamp(std::floor((double(position) + Ahead) / Step + Grain),
                            std::min(column, 0.0), Columns - 1.0);
    return column >= -Far ? int(std::min(column, Far)) : int(-Far);
}

ColumnRange StripPlacement::PutAScans(StripColumns& columns, std::span<const PlacedAScan> scans,
                                      const NextInColumn& next) const {
    ColumnRange changed;
    for (const PlacedAScan& placed : scans) {
        if (placed.Scan->SurfaceMissing)
            continue;
        const int place = ColumnOf(placed.Position), from = ColumnOf(placed.From);
        const TraceRecord traces = placed.Scan->Traces();
        const int last = std::min(std::max(from, place), Columns - 1);
        for (int c = std::max(std::min(from, place), 0); c <= last; ++c) {
            const ColumnState state = columns.State(c);
            const ColumnState as = c == place ? ColumnState::Recorded : ColumnState::GapCopy;
            if (MayBecome(state, as) &&
                (state == as ? next(columns, c, traces) : columns.PutAScan(traces, c, as)))
                changed |= {c, c + 1};
        }
    }
    return changed;
}
