#pragma once

#include "foundation/archive.h"
#include "foundation/result_code.h"

#include <QString>

#include <optional>

/// The words for a result, in the current language where the language file has them.
/// `withCode` appends the number, as in " (0x00000002)". Some results need a detail, such as the
/// system's error number; without one given, that of the last failure of this kind is used.
QString GetResultText(ResultCode code, bool withCode = false, std::optional<int> detail = {});

/// What the operator is told of an archive that could not be read.
ResultCode MapArchiveResult(ArchiveResult result);

/// For a file of a newer program of which nothing could be taken. Has the text of NewerVersion.
ResultCode RefuseNewer();

/// The system's words for an error number, with the number.
QString FormatSystemError(int error);

/// The words for a result of packing or unpacking.
QString GetZipResultText(int result);
