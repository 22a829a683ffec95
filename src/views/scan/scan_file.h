#pragma once

#include "foundation/jobs.h"
#include "foundation/persistence.h"
#include "views/scan/scan_saved.h"

#include <algorithm>
#include <functional>
#include <memory>

// What opening and saving is for every kind of scan. All of it can run on a worker.

template <class Scan>
struct OpenedScan {
    ResultCode Code = ResultCode::Damaged;
    /// Evaluated and ready to be shown; null unless the code is Ok or NewerVersion.
    std::unique_ptr<Scan> Data = {};
};

/// Adds how one part of a file was read to the result of the whole; throws for a failure.
inline void KeepResult(ResultCode& whole, ResultCode part) {
    if (!IsRead(part))
        throw ResultException(part);
    whole = std::max(whole, part);
}

/// Gives what `read` makes of the file. What it throws becomes the Code of an empty result.
template <class Read>
auto OpenScanFile(const QString& path, JobContext& context, Read read) {
    std::invoke_result_t<Read, FileReader&> opened;
    opened.Code = GuardFileOperation([&] {
        FileReader file(FileSection::Open(path, &context));
        opened = read(file);
        return opened.Code;
    });
    return opened;
}

/// Gives the pictures that could not be read.
using ScanWriter = std::function<QStringList(FileWriter&)>;
/// Any failure leaves an earlier file as it was.
ScanSaved SaveScanFile(const QString& path, JobContext& context, const ScanWriter& write);
/// Saves a file that was begun in memory.
ScanSaved FinishScanFile(FileWriter& file, const QString& path, JobContext& context,
                         const ScanWriter& write);
