#pragma once

#include "views/scan/scan_file.h"
#include "views/strips/fft/fft_inspection.h"

// The file of one strip of spectra. All of it can run on a worker.

using FftOpened = OpenedScan<FftInspection>;
/// The main frequency is measured again.
FftOpened OpenFftStripFile(const QString& path, JobContext& context);

/// What the operator has made of it and its file would hold; see CRecordedScreen.
QByteArray EvaluationOf(const FftInspection& inspection);

/// Nobody may change the inspection meanwhile. Any failure leaves an earlier file as it was.
ScanSaved SaveFftStripFile(const QString& path, const FftInspection& inspection,
                           JobContext& context);
