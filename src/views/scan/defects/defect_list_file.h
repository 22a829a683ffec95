#pragma once

#include "foundation/jobs.h"
#include "platform/file_state.h"
#include "views/scan/defects/defect_columns.h"
#include "views/scan/line_scan_data.h"
#include "views/scan/scan_saved.h"

// A defect list: a whole scan, the limit with which it was searched, and its defects. All of it
// can run on a worker.

/// A list as it was read.
struct DefectList {
    ResultCode Code = ResultCode::Damaged;
    /// Evaluated, with its limit and defects; null unless the code is Ok or NewerVersion.
    std::unique_ptr<LineScanData> Scan = {};
};

/// What the lists of one kind of scan have of their own.
struct DefectListKind {
    QString Extension;
    Text Description = {};
    DefectTableKind Table = DefectTableKind::Plain;
    /// Gives the camera pictures that could not be read.
    std::function<QStringList(FileWriter&, const LineScanData&, JobContext&)> WriteScan;
    /// Gives code and scan. May throw what GuardFileOperation knows.
    std::function<DefectList(FileReader&, JobContext&)> ReadScan;
};

DefectList LoadDefectList(const QString& path, const DefectListKind& kind, JobContext& context);
/// And the file's content, for a state that was made without.
DefectList LoadDefectList(FileState& file, const DefectListKind& kind, JobContext& context);

/// Nobody may change the scan meanwhile.
ScanSaved SaveDefectList(const QString& path, const DefectListKind& kind, const LineScanData& scan,
                         JobContext& context);
