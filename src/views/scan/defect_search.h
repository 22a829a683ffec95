#pragma once

#include "views/scan/defect_record.h"

/// Whether there is one like it, whatever its number is.
bool HoldsDefect(const DefectMap& defects, CDefectRecord defect);

/// The searches for the defects of one scan. Each may use other settings and find other ends; what
/// the operator has made or judged outlives them all.
class DefectSearch {
public:
    DefectSearch() = default;
    /// For a list from a file, which doesn't say who has made what. `found` is what a search finds
    /// with the settings of the file. Unless the list was searched `withThese`, the rest of it may
    /// be found ones, too.
    DefectSearch(const DefectMap& stored, DefectMap found, bool withThese);

    /// What the last search has found: all else in the list is the operator's own.
    const DefectMap& Found() const { return m_found; }

    /// The list after a search, numbered by places. Defects whose ends the operator has set stay,
    /// and what they cover is not listed again. The others take the ends that were `found` now and
    /// keep their status. Several that are one now become one, and are rated as before as soon as a
    /// search parts them again.
    DefectMap Again(const DefectMap& defects, DefectMap found);

private:
    enum class Ends {
        Found,
        Stored, ///< of a file: by hand, or found with other settings
        ByHand,
    };
    /// A defect as the operator judged it, or as it was before it was joined to one.
    struct Judgement {
        CDefectRecord Defect;
        Ends Origin;
        int32_t ListedAs;
    };
    struct Entry {
        CDefectRecord Defect;
        std::vector<Judgement> Judgements;
    };
    std::vector<Judgement> JudgementsIn(const DefectMap& defects) const;
    std::vector<Entry> Judge(std::vector<Entry>& found, const DefectMap& defects) const;

    DefectMap m_found;
    DefectMap m_listed; ///< the list as the last search or the file left it
    std::vector<Judgement> m_judgements;
};
