#pragma once

#include "model/channel/pulrec.h"
#include "views/scan/scan_data.h"

/// One change of a recorded scan's settings: those of its pending segment, or else of the whole
/// scan. The operator works on a copy, so that until Commit the scan knows nothing of it; it has no
/// pending segment meanwhile.
class ScanSettingsEdit {
public:
    /// The copy shows the A-scan of `column`, at the gain that it has in the picture.
    ScanSettingsEdit(ScanData& scan, int column);

    CPulrec& Settings() { return m_settings; }
    /// Makes the segment; or the whole scan gets the settings, and loses its segments. The columns
    /// have to be evaluated again.
    void Commit();

private:
    ScanData& m_scan;
    std::optional<ScanData::NewSegment> m_segment;
    CPulrec m_settings;
};
