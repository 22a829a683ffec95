#include "foundation/result_info.h"

#include "foundation/current.h"
#include "foundation/language.h"

#include <atomic>
#include <cerrno>
#include <map>

namespace {
struct KeptResult {
    ResultCode code = ResultCode::Ok;
    int detail = 0;
};
} // namespace
// Left by the worker that failed, read by the window that reports it.
static std::atomic<KeptResult> lastFailure;

void KeepResultDetail(ResultCode code, int detail) {
    lastFailure = {code, detail};
}

static int KeptDetail(ResultCode code) {
    const auto [failure, detail] = lastFailure.load();
    return failure == code ? detail : 0;
}

namespace {
struct ResultText {
    ResultCode code;
    Text languageText; ///< NoText: there is only the built-in text
    const char* builtIn;
};
} // namespace

static constexpr ResultText ResultTexts[] = {
    {ResultCode::Ok, Text::NoText, "Okay"},
    {ResultCode::NewerVersion, Text::FileIsNewer,
     "File version not supported, software update needed"},
    {ResultCode::Damaged, Text::FileIsDamaged, "Stored Data is Partially Damaged."},
    {ResultCode::FileIsMetric, Text::FileIsMetric,
     "This file was recorded in millimetres. "
     "To open it, choose Metric as the measurement unit in the settings."},
    {ResultCode::FileIsImperial, Text::FileIsImperial,
     "This file was recorded in inches. "
     "To open it, choose Imperial as the measurement unit in the settings."},
    {ResultCode::NotSupported, Text::FileNotSupported, "File not supported"},
    {ResultCode::NotSupportedArchive, Text::FileNotSupported, "File not supported"},
    {ResultCode::CompressionFailed, Text::CompressionFailed, "Compression error"},
    {ResultCode::SystemError, Text::SystemReportedError, "The system reported an error."},
    {ResultCode::FileMissing, Text::FileMissing, "File does not exist."},
    {ResultCode::OutOfMemory, Text::OutOfMemory, "Out of memory"},
    {ResultCode::Cancelled, Text::NoText, "User cancelled"},
};

static QString PlainText(ResultCode code) {
    static constexpr ResultText unknown = {{}, Text::UnknownError, "Unknown error."};
    const auto* row = std::find_if(std::begin(ResultTexts), std::end(ResultTexts),
                                   [&](const ResultText& r) { return r.code == code; });
    if (row == std::end(ResultTexts))
        row = &unknown;
    const QString text = LangText(row->languageText);
    return text.isEmpty() ? QString::fromUtf8(row->builtIn) : text;
}

static QString WithNumber(const QString& text, int number) {
    return text + QString::asprintf(" (0x%08x)", unsigned(number));
}

QString GetResultText(ResultCode code, bool withCode, std::optional<int> givenDetail) {
    const int detail = givenDetail.value_or(KeptDetail(code));
    QString text;
    if (code == ResultCode::ArchiveResult)
        text = GetResultText(MapArchiveResult(ArchiveResult(detail)), withCode);
    else
        text = PlainText(code);

    if (code == ResultCode::CompressionFailed)
        text += QStringLiteral(" - ") + GetZipResultText(detail);
    else if (code == ResultCode::SystemError && detail)
        text = FormatSystemError(detail);
    return withCode ? WithNumber(text, int(code)) : text;
}

ResultCode MapArchiveResult(ArchiveResult result) {
    switch (result) {
    case ArchiveResult::ReadError:
    case ArchiveResult::WriteError:
        return ResultCode::Damaged;
    case ArchiveResult::OtherClass:
        return ResultCode::NotSupportedArchive;
    case ArchiveResult::NewerVersion:
        return ResultCode::NewerVersion;
    default:
        return ResultCode(int(result));
    }
}

ResultCode RefuseNewer() {
    KeepResultDetail(ResultCode::ArchiveResult, int(ArchiveResult::NewerVersion));
    return ResultCode::ArchiveResult;
}

QString FormatSystemError(int error) {
    // The system speaks its own language; the common reasons are worth having in the operator's.
    static const std::map<int, Text> Reasons = {
        {ENOSPC, Text::DiskIsFull},        {EACCES, Text::PermissionDenied},
        {EROFS, Text::DiskIsReadOnly},     {ENOENT, Text::NoSuchFile},
        {ENAMETOOLONG, Text::NameTooLong}, {EEXIST, Text::NameIsTaken},
        {EIO, Text::InputOutputError},     {ETIMEDOUT, Text::DriveIsSilent}};
    const auto reason = Reasons.find(error);
    const QString text = reason != Reasons.end() ? LangText(reason->second) : QString();
    return WithNumber(text.isEmpty() ? qt_error_string(error) : text, error);
}

QString GetZipResultText(int result) {
    // Those that the operator can do something about.
    static const std::map<ZipResult, Text> reasons = {
        {ZipResult::EntryTooLarge, Text::TooLargeToPack},
        {ZipResult::TemporaryFileFailed, Text::InputOutputError},
        {ZipResult::ReadFailed, Text::InputOutputError},
        {ZipResult::WriteFailed, Text::InputOutputError}};
    if (const auto reason = reasons.find(ZipResult(result)); reason != reasons.end())
        if (const QString text = LangText(reason->second); !text.isEmpty())
            return text;
    static constexpr const char* texts[] = {
        "Success",
        "Can't reenter",
        "Unexpected end of zip file",
        "Zip file structure error",
        "Out of memory",
        "Internal logic error",
        "Entry too large to split",
        "Invalid comment format",
        "Zip test (-T) failed or out of memory",
        "User cancelled",
        "Error using a temp file",
        "Read or seek error",
        "Nothing to do",
        "Missing or empty zip file",
        "Error writing to a file",
        "Couldn't open to write",
        "Bad control parameters",
        "Could not complete operation",
        "Could not open a specified file to read",
        "Media error... disk not ready, HW r/w error, etc.",
        "Bad Multi-Volume control parameters",
        "Improper usage of a Multi-Volume Zip File",
    };
    return result >= 0 && result < int(std::size(texts)) ? QString::fromUtf8(texts[result])
                                                         : QString();
}
