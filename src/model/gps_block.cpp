#include "model/gps_block.h"

#include "model/end_offset.h"

void WriteGPSBlock(FileWriter& file, const std::optional<GpsPosition>& position) {
    file.Write(int32_t(position.has_value()));
    if (!position)
        return;
    const EndOffset end(file);
    file.Write(int16_t(1)); // layout
    file.Write(int16_t(1)); // kind: a position
    file.Write(std::span(position->Values));
    file.Write(position->Flag);
    file.Write(position->Kind);
    file.Write(position->Last);
}

std::optional<GpsPosition> ReadGPSBlock(FileReader& file) {
    if (!file.Read<int32_t>())
        return {};
    const EndOffset end(file);
    if (file.Read<int16_t>() != 1 || file.Read<int16_t>() != 1)
        return {};
    GpsPosition position;
    file.Read(std::span(position.Values));
    file.Read(position.Flag);
    file.Read(position.Kind);
    file.Read(position.Last);
    return position;
}
