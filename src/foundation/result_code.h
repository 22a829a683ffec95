#pragma once

/// How a file operation ended. GetResultText has the words for each.
enum class ResultCode : int {
    Ok = 0,
    NewerVersion = 1, ///< read as far as known, but written by a newer program
    Damaged = 2,
    FileIsMetric = 4,   ///< file in millimetres, program in inches
    FileIsImperial = 5, ///< file in inches, program in millimetres
    NotSupported = 11,
    NotSupportedArchive = 12,
    CompressionFailed = 13, ///< detail: ZipResult
    SystemError = 14,       ///< detail: errno of the failed call
    ArchiveResult = 16,     ///< detail: archive result
    FileMissing = 17,
    OutOfMemory = 18,
    Cancelled = 19, ///< the operator stopped it; nothing to report
};

/// Why packing failed. GetZipResultText has the words for each.
enum class ZipResult {
    UnexpectedEnd = 2,
    BadStructure = 3,
    OutOfMemory = 4,
    InternalError = 5,
    EntryTooLarge = 6,
    Cancelled = 9,
    TemporaryFileFailed = 10,
    ReadFailed = 11,
    WriteFailed = 14,
    BadParameters = 16,
    NotCompleted = 17,
    OpenFailed = 18,
};

/// Everything is there that this version of the program knows.
inline bool IsRead(ResultCode result) {
    return result == ResultCode::Ok || result == ResultCode::NewerVersion;
}
