#include "model/ascan_evaluator.h"
#include "model/echo_path.h"
#include "views/scan/line_scan_data.h"
#include "views/scan/search_texts.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

// --- Detection

DefectMap LineScanData::DetectDefects(std::optional<float> limit) const {
    // One that lies before gate A is that of another gate.
    if (limit && *limit <= m_base->GetParamFloat(Param::aStart))
        limit.reset();
    std::vector<uint8_t> isFound(size_t(GetAScanCount()), 0); // in the order of recording
    for (int column = 0; column < GetAScanCount(); ++column) {
        const float depth = DefectDepthAt(column, limit);
        isFound[size_t(Mirror(column))] = depth >= 0 && depth <= limit.value_or(depth);
    }
    DefectMap defects;
    const std::optional<float> threshold = GetDefectThreshold();
    for (auto run = std::ranges::find(isFound, 1); run != isFound.end();) {
        const auto end = std::find(run, isFound.end(), 0);
        const auto positionOf = [&](auto place) {
            return IndexToPosition(float(Mirror(int(place - isFound.begin()))));
        };
        AddDefect(defects, {.Start = positionOf(run), .End = positionOf(end)});
        if (threshold && m_current->GetParamFloat(Param::Range) != 0)
            SplitLastDefect(defects, *threshold);
        run = std::find(end, isFound.end(), 1);
    }
    for (auto& [id, defect] : defects) // a run ends where the next A-scan would begin
        defect.End = std::min(defect.End, ScanLength);
    return defects;
}

/// Where the reflector crosses the threshold for the first time, the newest defect becomes two.
void LineScanData::SplitLastDefect(DefectMap& defects, float threshold) const {
    CDefectRecord& whole = defects.rbegin()->second;
    const EchoPath path(*m_current);
    const CAScanEvaluator evaluator(*m_current);
    const float angle = m_current->GetParamFloat(Param::Angle) * std::numbers::pi_v<float> / 180;
    const auto isDeep = [&](int index) {
        CAScan scan(*GetAScan(Mirror(index)));
        evaluator.Evaluate(scan);
        return path(scan) * std::cos(angle) > threshold;
    };
    const int first = Mirror(PositionToIndex(whole.Start));
    const int last = Mirror(PositionToIndex(whole.End)) - 1;
    if (last <= first || isDeep(first) == isDeep(last))
        return;
    int split = first + 1;
    while (isDeep(split) != isDeep(last))
        ++split;
    const float end = std::exchange(whole.End, IndexToPosition(float(Mirror(split - 1))));
    AddDefect(defects, {.Start = IndexToPosition(float(Mirror(split))), .End = end});
}

void LineScanData::AutoDetectDefects(std::optional<float> limit) {
    ClearDefects();
    DefectLimit = limit;
    Defects = DetectDefects(limit);
    for (auto& [id, defect] : Defects)
        EvaluateDefect(defect);
    LastSearch = {Defects, SearchTexts(*this)};
}

// --- Merging

std::vector<int32_t> LineScanData::DefectsThatOverlap(int32_t id) const {
    std::vector<const CDefectRecord*> order;
    for (const auto& [each, defect] : Defects)
        order.push_back(&defect);
    const bool backwards = UsesDepthMerge();
    std::ranges::stable_sort(order, [backwards](const auto* a, const auto* b) {
        return backwards ? a->Start > b->Start : a->Start < b->Start;
    });
    std::vector<int32_t> chain;
    float end = 0;
    for (const CDefectRecord* next : order) {
        if (chain.empty() || std::abs(end) < std::abs(next->Start)) {
            if (std::ranges::count(chain, id) != 0)
                break;
            chain.clear();
            end = next->End;
        }
        end = backwards ? std::min(end, next->End) : std::max(end, next->End);
        chain.push_back(next->Id);
    }
    return chain;
}

void LineScanData::MergeDefects(int32_t id) {
    const std::vector<int32_t> chain = DefectsThatOverlap(id);
    if (chain.size() < 2)
        return;
    CDefectRecord& merged = Defects.at(chain.front());
    for (const int32_t each : std::span(chain).subspan(1)) {
        const CDefectRecord& next = Defects.at(each);
        merged.End =
            UsesDepthMerge() ? std::min(merged.End, next.End) : std::max(merged.End, next.End);
        merged.Status = SeverestOf(merged.Status, next.Status);
        merged.ChannelMask |= next.ChannelMask;
        if (SelectedDefect == each)
            SelectedDefect = merged.Id;
        Defects.erase(each);
    }
    EvaluateDefect(merged);
}

// --- By hand

void LineScanData::CreatePendingDefect() {
    PendingDefect = CDefectRecord{.Id = NextDefectId(Defects)};
}

int32_t LineScanData::CommitPendingDefect() {
    CDefectRecord defect = *PendingDefect;
    PendingDefect.reset();
    if (std::abs(defect.Start) > std::abs(defect.End)) // picked on a flipped scan
        std::swap(defect.Start, defect.End);
    EvaluateDefect(defect);
    return AddDefect(Defects, defect).Id;
}

void LineScanData::ClearDefects() {
    Defects.clear();
    LastSearch = {};
    PendingDefect.reset();
    SelectedDefect = -1;
}

int32_t LineScanData::FindDefectAtColumn(int column) const {
    for (const auto& [id, defect] : Defects) {
        const auto [first, last] =
            std::minmax({PositionToIndex(defect.Start), PositionToIndex(defect.End)});
        if (first <= column && column <= last)
            return id;
    }
    return -1;
}
