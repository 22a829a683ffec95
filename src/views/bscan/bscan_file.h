#pragma once

#include "foundation/jobs.h"
#include "views/bscan/bscan_data.h"
#include "views/scan/scan_file.h"

#include <functional>

// The .lbsi file of a B-scan. All of it can run on a worker:
//
//     m_job = Job([path](JobContext& context) { return OpenInspection(path, context); },
//                 [this](std::future<BScanOpened>& outcome) { ... });
//     m_job = Job(PrepareSave(data, path), [this](std::future<ScanSaved>& outcome) { ...
//     });

using BScanOpened = OpenedScan<BScanData>;
BScanOpened OpenInspection(const QString& path, JobContext& context);
/// From inside another file. Throws what GuardFileOperation knows.
BScanOpened ReadInspection(FileReader& file, JobContext& context);

/// Takes what the file will hold, which is done in a moment; the result packs and writes it.
std::function<ScanSaved(JobContext&)> PrepareSave(const BScanData& data, const QString& path);
/// What the operator has made of the scan and its file would hold; see CRecordedScreen.
QByteArray EvaluationOf(const BScanData& data);
/// Into another file. Gives the pictures that could not be read.
QStringList WriteInspection(FileWriter& file, const BScanData& data, JobContext& context);
