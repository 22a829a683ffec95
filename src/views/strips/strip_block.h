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
struct UnpackedColumns {
    std::shared_ptr<StripColumns> Columns;
    /// Of a damaged file: the first one that is not whole. It and all behind it are empty.
    std::optional<int> BrokenAt;
};
/// `count` may come from the file. Throws what GuardFileOperation knows.
UnpackedColumns UnpackColumns(FileReader& file, int count, const ColumnChunks& chunks,
                              JobContext& context);

/// `active`: it is the selected strip of its chart. Throws ResultException.
void SaveBlock(FileWriter& file, const Strip& strip, bool active, JobContext& context);

struct LoadedBlock {
    bool Active = false;
    bool NewerVersion = false;
    std::optional<int> BrokenAt; ///< see UnpackedColumns
};
/// Gives the strip new columns. `block` is what a frame holds; those of different strips can be
/// read side by side. Throws what GuardFileOperation knows; `loaded` then has what came before.
void LoadBlock(const FileSection& block, Strip& strip, LoadedBlock& loaded, JobContext& context);

/// Damage hides only what it has hit. Whatever else is thrown ends the reading.
template <class Read>
bool IsWhole(Read read) {
    try {
        read();
        return true;
    } catch (const FormatSizeManagerException&) {
        return false;
    } catch (const ResultException& failure) {
        using enum ResultCode;
        if (failure.Code() != Damaged && failure.Code() != NotSupportedArchive &&
            failure.Code() != ArchiveResult)
            throw;
        return false;
    }
}
