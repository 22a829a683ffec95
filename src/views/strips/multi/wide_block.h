#pragma once

#include "foundation/jobs.h"
#include "views/strips/strip_inspection.h"

// What the file of a multi-A-scan holds in place of its strips: the wide channel and its columns.
// All of it can run on a worker, and throws what GuardFileOperation knows.

void SaveWideBlock(FileWriter& file, const StripInspection& inspection, JobContext& context);

/// Makes the strips of an inspection that has its views' channels. `timesPossible`: the file is new
/// enough for exact times. Ok or NewerVersion.
ResultCode LoadWideBlock(FileReader& file, StripInspection& inspection, bool timesPossible,
                         JobContext& context);
