#pragma once

#include "views/cscan/cscan_data.h"
#include "views/scan/scan_file.h"

// The files of the three kinds of C-scan: .lxyc, .mxyc and .lfmc. As with bscan_file.h, all of it
// can run on a worker.

using CScanOpened = OpenedScan<CScanData>;
/// The file does not tell a hand-held scan from a motorised one; its extension does.
CScanOpened OpenCScan(CScanKind kind, const QString& path, JobContext& context);

enum class CScanSavedFrom {
    LiveScreen,
    PostProcessing ///< with mark, cursors, profile and filter
};
/// Takes what the file will hold, which is done in a moment; the result packs and writes it. It
/// reads the records where they lie: none may be added until it has ended.
std::function<ScanSaved(JobContext&)>
PrepareSave(const CScanData& data, const QString& path,
            CScanSavedFrom from = CScanSavedFrom::PostProcessing);

/// What the operator has made of the scan and its file would hold; see CRecordedScreen.
QByteArray EvaluationOf(const CScanData& data);

/// The depth of each cell's first echo as a table with commas, in the scan's unit. Can run on a
/// worker while the scan stays as it is.
ResultCode ExportText(const CScanData& data, const QString& path, JobContext& context);
