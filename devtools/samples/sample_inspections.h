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
};
const std::vector<SampleInspection>& SampleInspections();

/// Moves the probe over the plate and lets the program place what it receives. `channel` is set up
/// for the plate and must live as long as the result.
std::unique_ptr<BScanData> Record(const SampleInspection& sample, CPulrec& channel);

/// Sets the channel up as for the first inspection, and gives it the A-scan of the sound plate.
void SetUpOnPlate(CPulrec& channel);

/// Searches a saved sample in millimetres, rejects what is long, and saves the list beside it.
/// Gives its path; empty for a failure.
QString WriteSampleDefectList(const QString& inspection);
