#include "views/scan/scan_file.h"

#include <QFileInfo>

ScanSaved SaveScanFile(const QString& path, JobContext& context, const ScanWriter& write) {
    FileWriter file;
    return FinishScanFile(file, path, context, write);
}

ScanSaved FinishScanFile(FileWriter& file, const QString& path, JobContext& context,
                         const ScanWriter& write) {
    ScanSaved saved;
    saved.Code = GuardFileOperation([&] {
        file.StreamTo(path, context);
        saved.UnreadablePictures = write(file);
        if (saved.UnreadablePictures.isEmpty() || !QFileInfo::exists(path)) {
            file.Commit();
            return ResultCode::Ok;
        }
        saved.Waiting = file.Complete();
        return ResultCode::Cancelled;
    });
    return saved;
}
