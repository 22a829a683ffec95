#pragma once

#include "foundation/jobs.h"
#include "views/bscan/bscan_data.h"

#include <functional>

// The .lbsi file of a B-scan. All of it can run on a worker:
//
//     m_job = Job([path](JobContext& context) { return OpenInspection(path, context); },
//                 [this](std::future<BScanOpened>& outcome) { ... });
//     m_job = Job(PrepareSave(data, path), [this](std::future<BScanSaved>& outcome) { ...
//     });

struct BScanOpened {
    ResultCode Code = ResultCode::Damaged;
    /// Evaluated and ready to be shown; null unless the code is Ok or NewerVersion.
    std::unique_ptr<BScanData> Data;
};
BScanOpened OpenInspection(const QString& path, JobContext& context);
/// From inside another file. Throws what GuardFileOperation knows.
BScanOpened ReadInspection(FileReader& file, JobContext& context);

struct BScanSaved {
    ResultCode Code = ResultCode::Ok;
    QStringList UnreadablePictures; ///< missing in the file; the operator has to be told
};
/// Takes what the file will hold, which is done in a moment; the result packs and writes it.
std::function<BScanSaved(JobContext&)> PrepareSave(const BScanData& data, const QString& path);
/// Into another file. Gives the pictures that could not be read.
QStringList WriteInspection(FileWriter& file, const BScanData& data, JobContext& context);
