#include "model/gps_block.h"

#include "model/end_offset.h"

void WriteGPSBlock(FileWriter& file, const std::optional<GpsPosition>& position) {
    file.Write(int32_t(position.has_value()));
    if (!position)
        return;
    const EndOffset end(file);
    file.Write(int16_t(1)); // layout
    file.Write(int16_t(1)); // kind: a position
    file.Write(position->Time);
    file.Write(position->Latitude);
    file.Write(position->Longitude);
    file.Write(position->Altitude);
    file.Write(position->FixQuality);
    file.Write(position->Satellites);
    file.Write(position->Hdop);
}

std::optional<GpsPosition> ReadGPSBlock(FileReader& file) {
    if (!file.Read<int32_t>())
        return {};
    const EndOffset end(file);
    if (file.Read<int16_t>() != 1 || file.Read<int16_t>() != 1)
        return {};
    GpsPosition position;
    file.Read(position.Time);
    file.Read(position.Latitude);
    file.Read(position.Longitude);
    file.Read(position.Altitude);
    file.Read(position.FixQuality);
    file.Read(position.Satellites);
    file.Read(position.Hdop);
    return position;
}
