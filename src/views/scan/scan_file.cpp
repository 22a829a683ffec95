#include "views/scan/scan_file.h"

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
        file.Commit();
        return ResultCode::Ok;
    });
    return saved;
}
