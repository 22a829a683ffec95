#pragma once

#include "foundation/file_writer.h"
#include "model/channel/pulrec_state.h"

#include <optional>

/// The position at which an inspection was recorded, or a note that there is none.
void WriteGPSBlock(FileWriter& file, const std::optional<GpsPosition>& position);
std::optional<GpsPosition> ReadGPSBlock(FileReader& file);
