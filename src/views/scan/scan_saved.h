#pragma once

#include "foundation/result_code.h"

#include <QStringList>

class QWidget;

/// How writing a scan ended, alone or in a list of defects.
struct ScanSaved {
    ResultCode Code = ResultCode::Ok;
    QStringList UnreadablePictures; ///< missing in the file; the operator has to be told
    bool IsWhole() const { return Code == ResultCode::Ok && UnreadablePictures.isEmpty(); }
};
/// Silent when all of it is in the file.
void TellScanSaved(QWidget* window, const QString& path, const ScanSaved& saved);
