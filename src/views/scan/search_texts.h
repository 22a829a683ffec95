#pragma once

#include "views/scan/defect_record.h"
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
/// All of it, for the whole scan.
QStringList SearchTexts(const LineScanData& scan);
/// What stands above a table of defects in this file. Without a search, they have no settings.
QStringList TableHeading(const FoundDefects& lastSearch, const QString& file);
