#pragma once

#include "foundation/jobs.h"
#include "views/strips/strip.h"

// One strip in a file: how it is shown, and its columns, packed. The file holds the strip's channel
// before it, for that says whether the columns have exact times. All of it can run on a worker.

/// How a file holds columns: a chunk for each, packed, in a size frame.
struct ColumnChunks {
    bool Times = false;
    bool Flagged = false; ///< each begins with whether it has an A-scan, and ends there if not
};
void PackColumns(FileWriter& file, const StripColumns& columns, const ColumnChunks& chunks,
                 JobContext& context);
/// `count` may come from the file. Throws what GuardFileOperation knows.
std::shared_ptr<StripColumns> UnpackColumns(FileReader& file, int count, const ColumnChunks& chunks,
                                            JobContext& context);

/// How the strip is shown.
void WriteBlockHead(FileWriter& file, const Strip& strip, bool active);
/// `active`: it is the selected strip of its chart. Throws ResultException.
void SaveBlock(FileWriter& file, const Strip& strip, bool active, JobContext& context);

struct LoadedBlock {
    bool Active = false;
    bool NewerVersion = false;
};
/// Gives the strip new columns. `block` is TakeFramed(file); those of different strips can be read
/// side by side. Throws what GuardFileOperation knows.
LoadedBlock LoadBlock(const FileSection& block, Strip& strip, JobContext& context);
