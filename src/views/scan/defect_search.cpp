#include "views/scan/defect_search.h"

#include <algorithm>
#include <cmath>

bool HoldsDefect(const DefectMap& defects, CDefectRecord defect) {
    return std::ranges::any_of(defects, [&](const auto& entry) {
        defect.Id = entry.first;
        return DefectEntriesEqual(entry.second, defect);
    });
}

namespace {

bool HavePlaceInCommon(CDefectRecord a, const CDefectRecord& b) {
    a.Id = b.Id;
    a.Status = b.Status;
    return DefectEntriesEqual(a, b);
}

bool HoldsPlace(const DefectMap& defects, const CDefectRecord& defect) {
    return std::ranges::any_of(
        defects, [&](const auto& entry) { return HavePlaceInCommon(entry.second, defect); });
}

/// Some scans run towards negative positions.
std::pair<float, float> PlaceOf(const CDefectRecord& defect) {
    return std::minmax(defect.Start, defect.End);
}

float LengthOf(const CDefectRecord& defect) {
    return std::abs(defect.End - defect.Start);
}

bool Overlap(const CDefectRecord& a, const CDefectRecord& b) {
    return (a.ChannelMask & b.ChannelMask) != 0 && PlaceOf(a).first < PlaceOf(b).second &&
           PlaceOf(b).first < PlaceOf(a).second;
}

} // namespace

DefectSearch::DefectSearch(const DefectMap& stored, DefectMap found, bool withThese)
    : m_found(std::move(found)), m_listed(stored) {
    for (const auto& [id, defect] : stored)
        if (!HoldsDefect(m_found, defect))
            m_judgements.push_back({defect,
                                    HoldsPlace(m_found, defect) ? Ends::Found
                                    : withThese                 ? Ends::ByHand
                                                                : Ends::Stored,
                                    id});
}

std::vector<DefectSearch::Judgement> DefectSearch::JudgementsIn(const DefectMap& defects) const {
    std::vector<Judgement> judgements;
    for (const auto& [id, defect] : defects) {
        const auto listed = m_listed.find(id);
        if (listed == m_listed.end() || !HavePlaceInCommon(defect, listed->second)) {
            judgements.push_back({defect, Ends::ByHand, id});
            continue;
        }
        std::vector<Judgement> before;
        std::ranges::copy_if(m_judgements, std::back_inserter(before),
                             [id = id](const Judgement& one) { return one.ListedAs == id; });
        if (defect.Status != listed->second.Status) {
            if (before.size() != 1)
                before = {{defect, Ends::Found, id}};
            before.front().Defect.Status = defect.Status;
        }
        judgements.insert(judgements.end(), before.begin(), before.end());
    }
    return judgements;
}

/// Gives those that were found their judgements. What has no place among them comes back.
std::vector<DefectSearch::Entry> DefectSearch::Judge(std::vector<Entry>& found,
                                                     const DefectMap& defects) const {
    std::vector<Entry> own;
    for (const Judgement& judgement : JudgementsIn(defects)) {
        const CDefectRecord& defect = judgement.Defect;
        std::vector<Entry*> same;
        if (judgement.Origin != Ends::ByHand)
            for (Entry& entry : found)
                if (Overlap(entry.Defect, defect))
                    same.push_back(&entry);
        if (judgement.Origin == Ends::Stored && !same.empty()) {
            Entry* const longest = *std::ranges::max_element(
                same, {}, [](const Entry* entry) { return LengthOf(entry->Defect); });
            same.clear(); // one that is longer than all that is found there may be by hand
            if (LengthOf(longest->Defect) > LengthOf(defect)) {
                longest->Defect.ChannelMask |= defect.ChannelMask;
                same = {longest};
            }
        }
        for (Entry* entry : same)
            entry->Judgements.push_back(judgement);
        const bool isUntouched =
            judgement.Origin == Ends::Found && defect.Status == DefectStatus::Note;
        if (same.empty() && !isUntouched)
            own.push_back({defect, {judgement}});
    }
    // A note that nobody has touched counts as one where it is joined to something else.
    for (const auto& [id, defect] : defects)
        if (HoldsDefect(m_found, defect))
            for (Entry& entry : found)
                if (!entry.Judgements.empty() && Overlap(entry.Defect, defect) &&
                    std::ranges::count(entry.Judgements, id, &Judgement::ListedAs) == 0)
                    entry.Judgements.push_back({defect, Ends::Found, id});
    return own;
}

DefectMap DefectSearch::Again(const DefectMap& defects, DefectMap found) {
    std::vector<Entry> entries;
    for (const auto& [id, defect] : found)
        entries.push_back({defect, {}});
    const std::vector<Entry> own = Judge(entries, defects);

    const auto isCovered = [&](const CDefectRecord& defect) {
        // He has given it other ends, or removed it.
        const bool wasChanged = HoldsPlace(m_found, defect) && !HoldsPlace(defects, defect);
        return std::ranges::any_of(own, [&, place = PlaceOf(defect)](const Entry& other) {
            const auto [start, end] = PlaceOf(other.Defect);
            const uint32_t common = defect.ChannelMask & other.Defect.ChannelMask;
            if (wasChanged)
                return start <= place.second && place.first <= end && common != 0;
            return start <= place.first && place.second <= end && common == defect.ChannelMask;
        });
    };
    std::vector<Entry> all = own;
    for (Entry& entry : entries) {
        if (entry.Judgements.empty() && isCovered(entry.Defect))
            continue;
        if (!entry.Judgements.empty())
            entry.Defect.Status = entry.Judgements.front().Defect.Status;
        for (const Judgement& judgement : entry.Judgements)
            entry.Defect.Status = SeverestOf(entry.Defect.Status, judgement.Defect.Status);
        all.push_back(std::move(entry));
    }
    std::ranges::stable_sort(all, {},
                             [](const Entry& entry) { return std::abs(entry.Defect.Start); });

    m_judgements.clear();
    m_listed.clear();
    for (Entry& entry : all) {
        const int32_t id = AddDefect(m_listed, entry.Defect).Id;
        for (Judgement& judgement : entry.Judgements) {
            judgement.ListedAs = id;
            m_judgements.push_back(judgement);
        }
    }
    m_found = std::move(found);
    return m_listed;
}
