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
        const auto isTaken = [path] { return QFileInfo::exists(path); };
        if (saved.UnreadablePictures.isEmpty() || !context.Await(path, isTaken)) {
            file.Commit();
            return ResultCode::Ok;
        }
        saved.Waiting = file.Complete();
        return ResultCode::Cancelled;
    });
    return saved;
}
