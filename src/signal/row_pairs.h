#pragma once

#include "signal/trace_scale.h"

#include <cstdint>
#include <span>

/// Of a run of samples the highest above the middle and the lowest below it, in their order; then
/// the middle itself in place of those that there are not.
template <class Ordinate>
struct RunExtremes {
    Ordinate First, Second;
};

/// Shows an RF trace in fewer rows than it has samples. Each pair of rows stands for so many of
/// them as `counts` says, and keeps their RunExtremes, which `extremesOf(ordinates, count)` finds.
/// `level` makes a row of an ordinate; a pair without extremes is `silent`.
template <class Ordinate, class Extremes, class Level>
void RenderRowPairs(const Ordinate* ordinates, std::span<const int> counts, uint8_t* row,
                    Extremes extremesOf, Level level, uint8_t silent) {
    constexpr auto Middle = Ordinate(MiddleOrdinate);
    if (counts.empty())
        return;
    RunExtremes<Ordinate> next = extremesOf(ordinates, counts.front());
    for (size_t pair = 0; pair < counts.size(); ++pair, row += 2) {
        const RunExtremes<Ordinate> run = next;
        ordinates += counts[pair];
        if (pair + 1 < counts.size())
            next = extremesOf(ordinates, counts[pair + 1]);
        if (run.First == Middle) {
            row[0] = row[1] = silent;
            continue;
        }
        // Where there is only one extreme, the second row leads over to the next run. Noise decides
        // that, so a branch would be slow.
        const Ordinate second[] = {run.Second, (run.First + next.First) / 2};
        row[0] = level(run.First);
        row[1] = level(second[run.Second == Middle]);
    }
}
