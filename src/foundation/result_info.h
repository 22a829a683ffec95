#pragma once

#include "foundation/result_code.h"

#include <QString>

/// The words for a result, in the current language where the language file has them.
/// `withCode` appends the number, as in " (0x00000002)".
QString GetResultText(ResultCode code, bool withCode = false, int detail = 0);
