#include "foundation/inch.h"
#include "views/scan/search_texts.h"
#include "views/strips/strip_inspection.h"

#include <algorithm>
#include <cmath>
#include <ranges>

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
                        .End = strip.PositionOf(end),
                        .ChannelMask = strip.ChannelBit()});
        first = find(end, true);
    }
}

/// The nearest one that only other strips have yet, or null.
static CDefectRecord* FindAtSamePlace(DefectMap& defects, const CDefectRecord& run,
                                      float tolerance) {
    for (auto& [id, defect] : defects | std::views::reverse) {
        if (run.Start - defect.Start > tolerance)
            break;
        if (!(defect.ChannelMask & run.ChannelMask) && std::abs(run.End - defect.End) <= tolerance)
            return &defect;
    }
    return nullptr;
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
    for (const CDefectRecord& run : runs) {
        if (CDefectRecord* defect = FindAtSamePlace(defects, run, tolerance))
            defect->ChannelMask |= run.ChannelMask;
        else
            AddDefect(defects, run);
    }
    return defects;
}

QStringList StripInspection::SearchSettings() const {
    QStringList lines;
    for (const Strip& strip : Strips)
        if (strip.IsSearched())
            lines << StripName(strip) + QStringLiteral(": ") + SearchSettingsText(strip.Settings())
                  << SegmentSearchTexts(strip.Segments, Imperial);
    return lines;
}

void StripInspection::AutoDetectDefects() {
    Defects = DetectDefects();
    LastSearch = {Defects, SearchSettings()};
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
