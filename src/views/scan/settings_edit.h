#pragma once

#include "model/channel/pulrec.h"
#include "views/scan/line_scan_data.h"

/// Makes a copy of a scan's settings ready to be edited: it gets the DGS data of the channel that
/// `recorded`, and shows this A-scan, which was formed, at the gain that it has in the picture.
void PrepareForEditing(CPulrec& settings, const CPulrec& recorded, CAScan shown);

/// The standard level becomes the height of the echo in gate A, as the operator's gain shows it.
/// Without an echo the level stays: brought to that of the noise, every flaw would vanish.
void TakeSeenEchoAsLevel(CPulrec& settings);

/// One change of a recorded scan's settings: those of its pending segment, or else of the whole
/// scan. The operator works on a copy, so that until Commit the scan knows nothing of it; it has no
/// pending segment meanwhile.
class ScanSettingsEdit {
public:
    /// The copy shows the A-scan of `column`, at the gain that it has in the picture.
    ScanSettingsEdit(LineScanData& scan, int column);

    CPulrec& Settings() { return m_settings; }
    /// Makes the segment; or the whole scan gets the settings, if they have changed, and loses its
    /// segments. The columns have to be evaluated again. True when the A-scan that they show is the
    /// one for the standard level.
    bool Commit();

private:
    LineScanData& m_scan;
    std::optional<LineScanData::NewSegment> m_segment;
    CPulrec m_settings;
    bool m_areTheScans; ///< not those of a segment, which would be new to the scan
    QByteArray m_before;
};
