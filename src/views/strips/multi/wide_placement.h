#pragma once

#include "views/strips/live/strip_placement.h"

class CPulrec;

/// Brings wide A-scans into the columns that all views have in common. Those that the probe takes
/// in one column become their peak envelope, as each view has a gate of its own.
class CMAInspProcessor {
public:
    /// Its settings say which of two samples is the stronger one. It outlives the processor.
    explicit CMAInspProcessor(const CPulrec& wideChannel) : m_wideChannel(wideChannel) {}

    /// Gives what has changed.
    ColumnRange AddAScans(StripColumns& columns, const StripPlacement& scan,
                          std::span<const PlacedAScan> scans) const;

private:
    const CPulrec& m_wideChannel;
};
