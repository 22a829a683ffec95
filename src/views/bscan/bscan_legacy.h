#pragma once

#include "views/bscan/bscan_data.h"

/// Reads what follows the version header in files of versions 1 to 5: two archives, one for each
/// trace, with all columns in a row.
ResultCode ReadLegacyInspection(FileReader& file, int version, BScanData& data);

// What both layouts have in common.

/// The channel as recorded, which becomes the scan's settings.
ResultCode ReadRecordedChannel(FileReader& file, BScanData& data);
/// Cursors that point nowhere are left out.
void ReadCursors(FileReader& file, BScanData& data);
/// And the scale that follows from them. Another value than millimetres or inches, and a length
/// that no scan has, are damage.
void ReadUnitAndLength(FileReader& file, BScanData& data);
/// Scans without stored spacing divide the axis by the columns that they have.
void SetStoredColumnCount(BScanData& data, int count);
