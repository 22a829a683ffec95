#pragma once

#include "simulator/specimen.h"
#include "views/bscan/bscan_data.h"

#include <QStringList>

/// An inspection of a virtual steel plate, as an inspector would have recorded it.
struct SampleInspection {
    QString FileName;
    BScanData::ScanSetup Setup;
    CSpecimen::Shape Plate;
    float Range = 25; ///< of the display, in millimetres
    float GateEnd = 13;
    bool WithCamera = false; ///< its file gets a PaintedRecording
};
const std::vector<SampleInspection>& SampleInspections();

/// How the simulated instrument takes the A-scans of this channel.
PulseSettings PulseOf(const CPulrec& channel);

/// Moves the probe over the plate and lets the program place what it receives. `channel` is set up
/// for the plate and must live as long as the result.
std::unique_ptr<BScanData> Record(const SampleInspection& sample, CPulrec& channel);

/// Sets the channel up as for an inspection, and gives it the A-scan of the sound plate.
void SetUpOnPlate(CPulrec& channel, const SampleInspection& sample = SampleInspections().front());

/// Searches a saved sample in millimetres, rejects where too little of the wall is left, and saves
/// the list beside it. Gives its path; empty for a failure.
QString WriteSampleDefectList(const QString& inspection);
