#include "foundation/round.h"
#include "views/tofd/tofd_data.h"

#include <algorithm>

// Where measurements lie in the picture.

int TofdData::RowOfSample(int column, double sample) const {
    const double shown = sample - ShiftAt(column);
    double row = shown * (RowsAtZoom(m_zoomLevel) - 1) / std::max(SampleCount() - 1, 1);
    if (m_linearized) {
        const SaftFocus::Grid grid = DepthGrid();
        const double depth = Geometry().DepthOfSample(shown).value_or(grid.FirstDepth);
        row = grid.RowDistance > 0 ? (depth - grid.FirstDepth) / grid.RowDistance : 0;
    }
    return std::clamp(RoundToInt(row), 0, ImageRows() - 1);
}

double TofdData::SampleAtRow(int column, int row) const {
    return ShiftAt(column) +
           (m_linearized ? Geometry().SampleOfDepth(*RowToDepth(row)) : RowToSample(row));
}

bool TofdData::HasDepths(const MeasurementItem& item, const TofdGeometry& probes) const {
    return probes.DepthOfSample(item.Sample1 - ShiftAt(item.Column1)) &&
           probes.DepthOfSample(item.Sample2 - ShiftAt(item.Column2));
}

int TofdData::CountWithoutDepth(const TofdGeometry& probes) const {
    return int(std::ranges::count_if(
        Measurements, [&](const MeasurementItem& item) { return !HasDepths(item, probes); }));
}

void TofdData::DropWithoutDepth() {
    if (m_linearized)
        std::erase_if(Measurements, [probes = Geometry(), this](const MeasurementItem& item) {
            return !HasDepths(item, probes);
        });
}

int TofdData::EndForFile(int column, double sample) const {
    if (m_linearized)
        return RowOfSample(column, sample);
    return std::clamp(RoundToInt(sample - ShiftAt(column)), 0, SampleCount() - 1);
}

void TofdData::TakeMeasurementsOfFile() {
    const int values = m_linearized ? ViewHeight : SampleCount();
    std::erase_if(Measurements, [&](const MeasurementItem& item) {
        const auto [top, bottom] = std::minmax(item.Sample1, item.Sample2);
        return !IsValidIndex(item.Column1) || !IsValidIndex(item.Column2) || top < 0 ||
               bottom >= values;
    });
    for (MeasurementItem& item : Measurements)
        for (const auto& [column, end] :
             {std::pair(item.Column1, &item.Sample1), {item.Column2, &item.Sample2}})
            *end = m_linearized ? SampleAtRow(column, int(*end)) : *end + ShiftAt(column);
}
