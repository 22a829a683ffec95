#pragma once

#include "devtools/samples/cscan_samples.h"
#include "views/cscan/cscan_placement.h"

/// An A-scan of 400 samples that is silent but for these ordinates, at the samples' gain.
struct MadeTrace {
    MadeTrace(std::initializer_list<std::pair<int, double>> ordinates) {
        for (const auto& [sample, ordinate] : ordinates)
            Samples[size_t(sample)] = PackSample(int32_t(ordinate * 5000));
    }
    operator TraceRecord() const { return {Samples, Samples}; }
    std::vector<int16_t> Samples = std::vector<int16_t>(400);
};

/// Without records. Its range is 39.9 mm, so that sample 50 lies at 5 mm; the gate 2 to 13 mm.
inline std::unique_ptr<CScanData> EmptyScan(const CXYEncoderSettings& setup, float range = 39.9F) {
    return std::make_unique<CScanData>(setup, *MakeChannelFor({.Setup = setup, .Range = range}));
}

inline void Rebuild(CScanData& scan) {
    JobContext context;
    scan.RebuildFromRecords(context);
}

/// The patch of plate with cells of 2 mm, which is recorded in a moment.
inline CScanSample CoarsePatch() {
    return {.FileName = "patch.lxyc", .Setup = CXYScanSettings{.ScanIdx = 2}};
}
