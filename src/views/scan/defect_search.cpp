#include "views/scan/defect_search.h"

#include <algorithm>
#include <cmath>

bool HoldsDefect(const DefectMap& defects, CDefectRecord defect) {
    return std::ranges::any_of(defects, [&](const auto& entry) {
        defect.Id = entry.first;
        return DefectEntriesEqual(entry.second, defect);
    });
}

/// Some scans run towards negative positions.
static std::pair<float, float> PlaceOf(const CDefectRecord& defect) {
    return std::minmax(defect.Start, defect.End);
}

void TakeFoundEnds(DefectMap& defects, const DefectMap& stored, const DefectMap& found) {
    const auto isAsStored = [&](CDefectRecord defect) {
        const auto before = stored.find(defect.Id);
        if (before == stored.end())
            return false;
        defect.Status = before->second.Status;
        return DefectEntriesEqual(defect, before->second);
    };
    const auto lengthOf = [](const CDefectRecord& defect) {
        return std::abs(defect.End - defect.Start);
    };
    std::map<int32_t, CDefectRecord*> takenBy; // what was found
    for (auto next = defects.begin(); next != defects.end();) {
        const auto current = next++;
        CDefectRecord& defect = current->second;
        const CDefectRecord* longest = &defect;
        for (const auto& [id, other] : found)
            if (lengthOf(other) > lengthOf(*longest) && (other.ChannelMask & defect.ChannelMask) &&
                PlaceOf(other).first < PlaceOf(defect).second &&
                PlaceOf(defect).first < PlaceOf(other).second)
                longest = &other;
        if (longest == &defect || !isAsStored(defect))
            continue;
        const auto [taker, isFirst] = takenBy.try_emplace(longest->Id, &defect);
        CDefectRecord& one = *taker->second;
        one.Start = longest->Start;
        one.End = longest->End;
        one.ChannelMask |= defect.ChannelMask | longest->ChannelMask;
        one.Status = SeverestOf(one.Status, defect.Status);
        if (!isFirst)
            defects.erase(current);
    }
}

DefectMap SearchedAgain(const DefectMap& defects, const DefectMap& before, const DefectMap& found) {
    std::vector<CDefectRecord> byHand;
    for (const auto& [id, defect] : defects)
        if (!HoldsDefect(before, defect))
            byHand.push_back(defect);

    std::vector<CDefectRecord> all = byHand;
    for (const auto& [id, defect] : found) {
        const bool wasChanged = HoldsDefect(before, defect) && !HoldsDefect(defects, defect);
        const auto isJudgedBy = [&, place = PlaceOf(defect)](const CDefectRecord& own) {
            const auto [start, end] = PlaceOf(own);
            const uint32_t common = defect.ChannelMask & own.ChannelMask;
            if (wasChanged)
                return start <= place.second && place.first <= end && common != 0;
            return start <= place.first && place.second <= end && common == defect.ChannelMask;
        };
        if (std::ranges::none_of(byHand, isJudgedBy))
            all.push_back(defect);
    }
    std::ranges::stable_sort(all, {}, [](const auto& defect) { return std::abs(defect.Start); });

    DefectMap result;
    for (const CDefectRecord& defect : all)
        AddDefect(result, defect);
    return result;
}
