#pragma once

#include "views/scan/segment_tree.h"

class LineScanData;

// On what it depends which defects are found, and with which numbers: what stands above their
// tables.

/// "Gain = 40.0 dB, A Start = ...".
QString SearchSettingsText(const CPulrec& settings);
/// A line for each segment that has settings of its own.
QStringList SegmentSearchTexts(const CSegmentTree& segments, bool imperial);
/// As precise as the operator can set it.
QString DetectionLimitText(const LineScanData& scan);
/// All of it, with the file that the scan is in.
QStringList SearchTexts(const LineScanData& scan, const QString& file);
