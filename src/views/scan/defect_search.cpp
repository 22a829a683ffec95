#include "views/scan/defect_search.h"

#include <algorithm>
#include <cmath>

/// Whatever its number is.
static bool HoldsDefect(const DefectMap& defects, CDefectRecord defect) {
    return std::ranges::any_of(defects, [&](const auto& entry) {
        defect.Id = entry.first;
        return DefectEntriesEqual(entry.second, defect);
    });
}

/// Some scans run towards negative positions.
static std::pair<float, float> PlaceOf(const CDefectRecord& defect) {
    return std::minmax(defect.Start, defect.End);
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
