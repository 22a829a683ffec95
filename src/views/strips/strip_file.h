#pragma once

#include "foundation/jobs.h"
#include "views/scan/scan_file.h"
#include "views/strips/strip_inspection.h"

// The file of a strip inspection. All of it can run on a worker.

/// In what the files of the kinds of strip inspections differ.
struct StripFileFormat {
    const char16_t* Tag;
    int16_t Version = 5;         ///< that is written, and the newest that is known
    bool FieldsByVersion = true; ///< else even version 1 has all fields
    bool Evaluation = true;      ///< is written: cursors, defects, segments, first settings
    bool Wide = false;           ///< one row of wide A-scans in place of a block for each strip

    /// As a live screen writes it.
    constexpr StripFileFormat AsRecorded() const {
        return {Tag, FieldsByVersion ? Version : int16_t(1), FieldsByVersion, false, Wide};
    }
};
inline constexpr StripFileFormat MultiStripFormat = {.Tag = u"CDLG_MultiStrip"};
inline constexpr StripFileFormat FdbScanFormat = {.Tag = u"FDBScan", .FieldsByVersion = false};
inline constexpr StripFileFormat MultiAScanFormat = {
    .Tag = u"MultiAScan", .Version = 4, .Wide = true};

using StripsOpened = OpenedScan<StripInspection>;
/// The inspection has at least one strip that is not hidden.
StripsOpened OpenStripFile(const QString& path, const StripFileFormat& format, JobContext& context);

/// What the operator has made of it and its file would hold; see CRecordedScreen.
QByteArray EvaluationOf(const StripInspection& inspection);

/// Nobody may change the inspection meanwhile. Any failure leaves an earlier file as it was.
ScanSaved SaveStripFile(const QString& path, const StripFileFormat& format,
                        const StripInspection& inspection, JobContext& context);
