#pragma once

#include "devtools/fuzz/file_parts.h"

#include <functional>

/// Changes one thing in the file: mostly a number, to one that is extreme or a little off; now and
/// then a whole part. `scramble` is the fuzzer's own way with bytes.
void Damage(FilePart& file, Dice& dice, const std::function<void(QByteArray&)>& scramble);
