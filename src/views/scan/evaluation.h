#pragma once

#include "foundation/file_writer.h"

class CPulrec;
class CSegmentTree;
class LineScanData;

// The parts of an evaluation that all kinds of scans have, as bytes to compare; see
// CRecordedScreen::Evaluation.

/// Without the A-scan that the settings show, a standard level that is off, and how the parameters
/// are changed: in which steps, and whether at all.
void WriteSettings(FileWriter& file, const CPulrec& settings);
QByteArray SettingsToCompare(const CPulrec& settings);
void WriteSettings(FileWriter& file, const CSegmentTree& segments);
/// Those of the whole scan and of its segments.
void WriteSettings(FileWriter& file, const LineScanData& scan);
