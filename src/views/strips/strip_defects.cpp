#include "foundation/inch.h"
#include "views/strips/strip_inspection.h"

#include <algorithm>
#include <cmath>

/// A run that lasts to the end of the strip ends where its last column begins.
static void FindEchoRuns(const Strip& strip, std::vector<CDefectRecord>& runs) {
    const std::vector<ColumnResult> results = strip.EvaluateAllSamples();
    const auto find = [&](int from, bool echo) {
        return int(
            std::ranges::find(results.begin() + from, results.end(), echo, &ColumnResult::Echo) -
            results.begin());
    };
    for (int first = find(0, true); first < strip.Count();) {
        const int end = find(first, false);
        runs.push_back({.Start = strip.PositionOf(first),
                        .End = strip.PositionOf(std::min(end, strip.Count() - 1)),
                        .ChannelMask = strip.ChannelBit()});
        first = find(end, true);
    }
}

DefectMap StripInspection::DetectDefects() const {
    std::vector<CDefectRecord> runs;
    for (const Strip& strip : Strips)
        if (strip.IsSearched())
            FindEchoRuns(strip, runs);
    std::ranges::stable_sort(runs, {},
                             [](const auto& run) { return std::pair(run.Start, run.End); });

    // 2 mm, and what single precision loses of a position.
    const float tolerance = 2.005F / (Imperial ? MillimetresPerInchF : 1);
    DefectMap defects;
    for (auto first = runs.begin(); first != runs.end(); ++first) {
        if (first->ChannelMask == 0) // it has joined an earlier one
            continue;
        for (auto next = first + 1; next != runs.end() && next->Start - first->Start <= tolerance;
             ++next)
            if (std::abs(next->End - first->End) <= tolerance)
                first->ChannelMask |= std::exchange(next->ChannelMask, 0);
        AddDefect(defects, *first);
    }
    return defects;
}

bool StripInspection::HasDefectsByHand() const {
    return std::ranges::any_of(
        Defects, [this](const auto& entry) { return !HoldsDefect(Search.Found(), entry.second); });
}

void StripInspection::BeginSearch() {
    Search = Defects.empty() ? DefectSearch() : DefectSearch(Defects, DetectDefects(), false);
}

void StripInspection::AutoDetectDefects() {
    m_beforeSearch = DefectsToKeep();
    m_searched = Defects = Search.Again(Defects, DetectDefects());
}

static bool AreSame(const DefectMap& one, const DefectMap& other) {
    return std::ranges::equal(one, other, [](const auto& a, const auto& b) {
        return DefectEntriesEqual(a.second, b.second);
    });
}

const DefectMap& StripInspection::DefectsToKeep() const {
    return AreSame(Defects, m_searched) ? m_beforeSearch : Defects;
}

bool StripInspection::HasDefectsOfFile() const {
    return AreSame(Defects, m_inFile);
}

StripMark StripInspection::FindMarkAt(const Strip& strip, int column) const {
    StripMark found;
    std::optional<std::pair<int, int>> best; // its first column, and its end negated
    const auto consider = [&](StripMark mark, float from, float to) {
        const int first = strip.ColumnAt(from), end = std::max(strip.ColumnAt(to), first + 1);
        if (const std::pair rank(first, -end); column >= first && column < end && rank >= best) {
            best = rank;
            found = mark;
        }
    };
    for (const auto& [id, defect] : Defects)
        if (ShowDefects && (defect.ChannelMask & strip.ChannelBit()))
            consider({.Defect = id}, defect.Start, defect.End);
    // Last, for a defect with the same ends can still be reached through its table.
    const Segment* segment = strip.Segments.FindSegmentAt(strip.MiddleOf(column));
    if (strip.ShowSegments && segment && segment->Parent)
        consider({.Segment = segment->Id}, segment->Start, segment->End);
    return found;
}
