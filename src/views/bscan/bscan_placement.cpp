#include "foundation/round.h"
#include "model/ascan_evaluator.h"
#include "model/echo_path.h"
#include "views/bscan/bscan_data.h"

#include <algorithm>
#include <map>

// How the A-scans of a running scan find their columns.

bool BScanData::HasScanData() const {
    return std::ranges::any_of(m_depths, [](float depth) { return depth != NeverFilled; });
}

/// An A-scan without an echo fills only empty columns.
bool BScanData::IsBetter(float depth, float than) {
    return than == NeverFilled || IsShallower(depth, than);
}

bool BScanData::TakeDepth(int column, ColumnState as, float depth) {
    ColumnState& state = m_states[size_t(column)];
    float& kept = m_depths[size_t(column)];
    if (!MayBecome(state, as) || (state == as && !IsBetter(depth, kept)))
        return false;
    state = as;
    kept = depth;
    return true;
}

void BScanData::AddAScans(std::span<const PlacedAScan> placed) {
    std::vector<CAScan*> scans(placed.size());
    std::ranges::transform(placed, scans.begin(), &PlacedAScan::Scan);
    CAScanEvaluator(CurrentSettings()).EvaluateAll(scans);

    // Which A-scan a column takes is decided in the order of recording.
    const EchoPath path(CurrentSettings());
    std::map<int, const CAScan*> chosen;
    for (const PlacedAScan& item : placed) {
        const int own = PositionToColumn(item.Position);
        int first = PositionToColumn(item.From), last = own;
        if (!item.Scan->HasSamples() || item.Scan->SurfaceMissing || !ClampIndexRange(first, last))
            continue;
        const float depth = path(*item.Scan);
        for (int c = std::min(first, last); c <= std::max(first, last); ++c)
            if (TakeDepth(c, c == own ? ColumnState::Recorded : ColumnState::GapCopy, depth))
                chosen[c] = item.Scan;
    }
    // A record reaches a few columns: they are copied before a second processor has woken.
    for (const auto& [column, scan] : chosen)
        m_columns[size_t(column)]->CopyFrom(*scan);
}
