#pragma once

#include "foundation/result_code.h"

#include <QStringList>

#include <memory>

class QWidget;
class SafeFile;

/// How writing a scan ended, alone or in a list of defects.
struct ScanSaved {
    ResultCode Code = ResultCode::Ok;
    QStringList UnreadablePictures; ///< missing in the file; the operator has to be told
    /// The whole file. The one in its place may hold the pictures that are missing, so it is kept
    /// until the operator says otherwise.
    std::shared_ptr<SafeFile> Waiting = nullptr;
    bool IsWhole() const { return Code == ResultCode::Ok && UnreadablePictures.isEmpty(); }
};
/// Asks about a file that is waiting, and gives how it all ended. For others there is no question.
ScanSaved Settled(QWidget* window, ScanSaved saved);
/// Silent when all of it is in the file.
void TellScanSaved(QWidget* window, const QString& path, const ScanSaved& saved);
