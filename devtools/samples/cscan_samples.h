#pragma once

#include "simulator/area_specimens.h"
#include "views/cscan/cscan_data.h"

/// A C-scan of a virtual specimen, as an inspector would have recorded it.
struct CScanSample {
    QString FileName = {};
    /// In the sample's unit; all else is in millimetres.
    CXYEncoderSettings Setup;
    bool Imperial = false;
    /// A water path in it is the probe's delay.
    CSpecimen::Shape Plate = PlatePatch();
    CScanPlace Origin = {}; ///< where on the plate the scan begins
    float Range = 25;
    float GateStart = 2, GateEnd = 13;
    FloorSpecimen Floor = {}; ///< in place of the plate for a floor map

    CScanKind Kind() const { return KindOf(Setup); }
};

enum class CScanSampleId { Flat, Pipe, Attenuation, Inches, Motorised, FloorMap };
/// In that order.
const std::vector<CScanSample>& CScanSamples();
inline const CScanSample& CScanSampleOf(CScanSampleId id) {
    return CScanSamples()[size_t(id)];
}

/// In the sample's unit, whatever that of the program is.
std::unique_ptr<CPulrec> MakeChannelFor(const CScanSample& sample);
/// Moves the probe over the whole area and lets the program place what it receives.
std::unique_ptr<CScanData> Record(const CScanSample& sample);
/// Records it and saves it as a live screen does. Gives its path; empty for a failure.
QString WriteCScanSample(const CScanSample& sample, const QString& folder);
