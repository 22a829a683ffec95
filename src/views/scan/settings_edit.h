#pragma once

#include "model/channel/pulrec.h"
#include "views/scan/line_scan_data.h"

#include <functional>

/// The gain that was set, and the one that is shown: the standard level gives each A-scan its own.
struct GainUnderLevel {
    bool HasLevel = false;
    float Set = 0, Shown = 0;

    /// For settings that were edited, once they have their level: the one that was set comes back,
    /// unless the level has ended with another gain. False when a new gain is lost by that, as no
    /// echo in gate A has made a level of it.
    bool BringBack(CPulrec& settings) const;
};
void TellWhyGainStays(QWidget& screen);

/// Makes a copy of a scan's settings ready to be edited: it gets the DGS data of the channel that
/// `recorded`, and shows this A-scan, which was formed, at the gain that it has in the picture.
GainUnderLevel PrepareForEditing(CPulrec& settings, const CPulrec& recorded, CAScan shown);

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
    /// segments. The columns have to be evaluated again. `takeLevel` is called when the A-scan that
    /// the scan's settings show is the one for the standard level. False when a new gain is lost.
    bool Commit(const std::function<void()>& takeLevel = [] {});

private:
    LineScanData& m_scan;
    std::optional<LineScanData::NewSegment> m_segment;
    CPulrec m_settings;
    GainUnderLevel m_gain;
    bool m_areTheScans; ///< not those of a segment, which would be new to the scan
    QByteArray m_before;
};
