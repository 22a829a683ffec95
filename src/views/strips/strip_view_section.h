#pragma once

#include "views/strips/strip_inspection.h"

/// Files hold places in pixels: those of a horizontal strip in a window of 800 x 600, whatever the
/// window is.
inline constexpr int FileStripLength = 560;

/// What the operator did with a recorded inspection: cursors and measurements, hidden strips,
/// defects, the settings as recorded, segments.
void WriteViewSection(FileWriter& file, const StripInspection& inspection);
/// The measurements, segments and defects among it.
void WriteEvaluation(FileWriter& file, const StripInspection& inspection);
/// The strips have their columns already. Ok or NewerVersion; throws what GuardFileOperation knows.
ResultCode ReadViewSection(FileReader& file, StripInspection& inspection);
