#pragma once

#include "simulator/weld_specimen.h"
#include "views/tofd/tofd_data.h"

/// A TOFD inspection of a virtual weld, as an inspector would have recorded it: 1600 samples from
/// 15 to 35 microseconds.
struct TofdSample {
    QString FileName = QStringLiteral("weld.ltfd");
    bool Imperial = false;
    int Length = 300;     ///< in the scan's unit
    int16_t ScanTime = 0; ///< of a scan by hand
    double Finished = 1;  ///< the part of the length that was scanned
    CWeldSpecimen::Shape Weld = {};
    /// As the inspector has set it, if not the weld's own.
    std::optional<float> ProbeDelay = {};
    Habits With = {}; ///< of the probes
};
/// By encoder; by hand, wandering and unfinished; in inches; 5000 mm long.
const std::vector<TofdSample>& TofdSamples();

/// For the sample's weld. The channel has to be in the sample's unit.
void SetUpOnWeld(CPulrec& channel, const TofdSample& sample = {});
/// Moves the probes along the weld and lets the program place what they receive. `channel` is set
/// up for it and must live as long as the result.
std::unique_ptr<TofdData> Record(const TofdSample& sample, CPulrec& channel);
/// Records it in its unit and saves it. Gives its path; empty for a failure.
QString WriteTofdSample(const TofdSample& sample, const QString& folder);
