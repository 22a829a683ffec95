#pragma once

#include <cstdint>

/// What the reader of the language file and the tool that builds it must agree on.
namespace LanguageFile {
/// The file's first word is its length combined with this by exclusive or.
inline constexpr uint32_t LengthKey = 0x50454C56;
inline constexpr int HeaderSize = 28;
} // namespace LanguageFile
