#pragma once

#include "views/strips/live/strip_placement.h"

class CPulrec;

/// Brings the wide A-scans of newer hardware into the columns that all views have in common. What
/// lies before or behind the scan is left out, as in all strips (StripPlacement::PutAScans).
class CMAInspProcessor {
public:
    /// Its settings say which of two samples is the stronger one. It outlives the processor.
    explicit CMAInspProcessor(const CPulrec& wideChannel) : m_wideChannel(wideChannel) {}

    /// Each goes to the nearest column, and those of one column become their peak envelope.
    /// Columns are stored in the order of their first pulses. Gives what has changed.
    ColumnRange AddAScans(StripColumns& columns, const StripPlacement& scan,
                          std::span<const PlacedAScan> scans);

private:
    const CPulrec& m_wideChannel;
    std::vector<int> m_columnOf; ///< of each A-scan; -1 once it is stored
    std::vector<CAScan*> m_bin;
    CAScan m_envelope;
};
