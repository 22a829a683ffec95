#pragma once

#include "simulator/specimen.h"
#include "views/strips/fft/fft_inspection.h"
#include "views/strips/strip_file.h"

/// One probe of a holder that is moved along the virtual plate, or along the weld in it.
struct SampleProbe {
    StripType Type = StripType::Map;
    float Offset = 0; ///< millimetres ahead of the holder
    /// Of gate A, in millimetres. Before the back wall only flaws are in it.
    float GateEnd = 11.3F;
    /// Of a view of a multi-A-scan, in millimetres: its window, and where its gate A begins.
    float From = 0, To = 0, GateStart = 2;
    float Gain = 30;
};

/// A strip inspection as an inspector would have recorded it, with a column for each half
/// millimetre.
struct StripSample {
    QString FileName;
    std::vector<SampleProbe> Probes;
    bool Imperial = false;
    float Length = 280; ///< of the holder's way, in the scan's unit
    CSpecimen::Shape Plate = {};
    float Range = 25;        ///< of the probes on the plate, in millimetres
    bool AllSamples = false; ///< up to 1600 in place of 400; a spectrum needs them

    /// There is one probe, and the others are views of its A-scans.
    bool IsMultiAScan() const { return Probes.back().To > 0; }
    StripFileFormat Format() const;
    /// It has spectra, and all its strips show one probe.
    bool IsFdbScan() const { return Probes.back().Type == StripType::Fft; }
};
/// A map and a PE strip, 20 mm apart.
StripSample PlateStrips();
/// In inches: a TOFD strip of the weld, and the thickness of the plate beside it.
StripSample WeldStrips();
/// The plate has a coarse grain from 110 to 140 mm.
StripSample FdbScanSample();
/// Four views of 50 mm: the wall, the thickness from the first and the second echo, and their
/// phase.
StripSample MultiAScanSample();
/// In inches: the wall and its thickness.
StripSample MultiAScanInInches();

/// In the program's unit, which has to be the sample's.
std::unique_ptr<StripInspection> Record(const StripSample& sample);
/// The spectra of an FDB scan, with the main frequency and its narrow band.
std::unique_ptr<FftInspection> EvaluateSpectra(const StripInspection& scan);

/// Records it in its unit and saves it. Gives its path; empty for a failure.
QString WriteStripSample(const StripSample& sample, const QString& folder);
/// Saves the evaluated spectra of an FDB scan. Gives their path; empty for a failure.
QString WriteFftSample(const StripSample& sample, const QString& folder);
