#pragma once

#include "model/trace_store.h"
#include "tools/color_representation.h"
#include "views/scan/line_scan_data.h"

#include <algorithm>

/// What one view hands over when its data are to be opened as a scan of another kind. It owns none
/// of the A-scans and channels, which are copied.
struct CScanPPInput {
    const CPulrec* Channel = nullptr;
    const CPulrec* BaseSettings = nullptr;
    bool Imperial = false;
    float Length = 0;
    float Spacing = 1;                       ///< between two A-scans
    std::vector<TraceRecord> AScans = {};    ///< in the order of recording; some may be empty
    std::shared_ptr<TraceStore> Copies = {}; ///< those of them that lie nowhere else
    int16_t ScanTime = 0, StartDelay = 0;
    QString InspectionName = {}, ScanName = {};
    std::vector<CDefectRecord> Defects = {};
    const CSegmentTree* Segments = nullptr; ///< with settings of their own, or null
    float Start = 0;                        ///< of the first A-scan, among those positions
    /// A scan begins at 0, and places stay what they are: this way before the first A-scan is
    /// empty.
    float Lead() const { return std::max(Start, 0.0F); }
    /// Only what lies before 0 moves the scan. Where its 0 is among the positions:
    float Zero() const { return std::min(Start, 0.0F); }
    CameraImages Pictures = {};
    CColorRepresentation Coloring = {};

    // --- For a TOFD scan
    float Separation = 0; ///< of the probes
    int16_t TofdPalette = 0, TofdLogic = 0, TofdContrast = 0;
    QString InspectionPath = {};
};
