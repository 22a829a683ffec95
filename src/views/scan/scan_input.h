#pragma once

#include "tools/color_representation.h"
#include "views/scan/scan_data.h"

/// What one view hands over when its data are to be opened as a scan of another kind. It owns none
/// of the A-scans and channels, which are copied.
struct CScanPPInput {
    const CPulrec* Channel = nullptr;
    const CPulrec* BaseSettings = nullptr;
    bool Imperial = false;
    float Length = 0;
    float Spacing = 1;                      ///< between two A-scans
    std::vector<const CAScan*> AScans = {}; ///< in the order of recording
    int16_t ScanTime = 0, StartDelay = 0;
    QString InspectionName = {};
    std::vector<CDefectRecord> Defects = {};
    CameraImages Pictures = {};
    CColorRepresentation Coloring = {};
};
