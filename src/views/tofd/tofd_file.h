#pragma once

#include "foundation/jobs.h"
#include "views/scan/scan_file.h"
#include "views/tofd/tofd_data.h"

#include <functional>

// The .ltfd file of a TOFD scan. Opening, and what PrepareSave gives, can run on a worker.

using TofdOpened = OpenedScan<TofdData>;
/// The scan is processed as it was saved. `display`: logic and contrast for the oldest files, which
/// have none.
TofdOpened OpenTofd(const QString& path, JobContext& context, const TofdDisplay& display = {});

/// What the operator has made of the scan and its file would hold; see CRecordedScreen.
QByteArray EvaluationOf(const TofdData& data);

/// Takes what the file will hold, which is done in a moment; the result packs and writes it.
std::function<ScanSaved(JobContext&)> PrepareSave(const TofdData& data, const QString& path);
