#include "views/cscan/cscan_placement.h"

#include <cmath>

double BeyondZeroLine(const CFloorMapSettings& setup, const ProbePosition& position) {
    return setup.GetZeroLineOffset() + (setup.MicrophonesBehind() ? position.X : -position.X);
}

static std::optional<CScanRecord> FloorRecordAt(const CScanGrid& grid,
                                                const CFloorMapSettings& setup,
                                                const ProbePosition& position) {
    constexpr double HalfLane = 50; // the probe stays so near to the zero line
    const double across = BeyondZeroLine(setup, position);
    const int angle = setup.ProbeSwiveling ? position.Angle : 0;
    if (!(std::abs(across) <= HalfLane))
        return {};
    if (const double swivel = std::abs(double(angle));
        setup.ProbeSwiveling && (swivel > setup.maxAngle || swivel < setup.minAngle))
        return {};
    return CScanRecord{int32_t(std::floor(across / grid.ColumnSize)),
                       std::min(int32_t(position.Y / grid.RowSize), grid.Rows - 1), angle};
}

std::optional<CScanRecord> CScanPlacement::RecordAt(const ProbePosition& position) const {
    const CScanGrid& grid = m_data.Grid();
    // Millimetres: on the zero line, a probe in the hand is heard now before it, now behind it.
    const double noise = m_data.Kind() == CScanKind::XY ? 1 : 0;
    // The extents are floats; the far edge is inside.
    const auto within = [noise](double value, float extent) {
        return value >= -noise && float(value - noise) <= extent;
    };
    if (!within(position.Y, grid.LengthExtent))
        return {};
    if (const auto* setup = std::get_if<CFloorMapSettings>(&m_data.Setup()))
        return FloorRecordAt(grid, *setup, position);
    const double width = position.X + grid.WidthOffset;
    if (!within(width, grid.WidthExtent))
        return {};
    const CScanCell cell = grid.CellAt({position.Y, width});
    return CScanRecord{cell.Column, cell.Row};
}

/// A motor that has jumped over one cell gives its A-scan to that one.
CScanRecord CScanPlacement::FillGap(const CScanRecord& place) {
    if (m_data.Records().Find(place))
        return place;
    const CScanRecord last = std::exchange(m_last, place).value_or(place);
    const int rows = place.Row - last.Row, columns = place.Column - last.Column;
    const bool jumped = (rows == 0 || columns == 0) && std::abs(rows + columns) == 2;
    return jumped ? CScanRecord{last.Column + columns / 2, last.Row + rows / 2} : place;
}

CScanPlacement::Placed CScanPlacement::AddAScan(const ProbePosition& position,
                                                const TraceRecord& traces) {
    const auto place = RecordAt(position);
    if (!place)
        return Placed::Outside;
    switch (
        m_data.AddRecord(m_data.Kind() == CScanKind::MotorXY ? FillGap(*place) : *place, traces)) {
    case CScanData::Added::Yes:
        return Placed::Yes;
    case CScanData::Added::Unseen:
        return Placed::Unseen;
    case CScanData::Added::NoMemory:
        return Placed::NoMemory;
    default:
        return Placed::Unfit;
    }
}
