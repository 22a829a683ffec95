#include "foundation/round.h"
#include "views/tofd/tofd_data.h"

#include <algorithm>
#include <cmath>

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

void TofdData::TakeMeasurementsOfFile(std::span<const std::pair<double, double>> exactEnds) {
    const int values = m_linearized ? ViewHeight : SampleCount();
    const auto take = [&](int column, double stored, double exact) {
        if (std::isfinite(exact) && EndForFile(column, exact) == int(stored))
            return exact;
        return m_linearized ? SampleAtRow(column, int(stored)) : stored + ShiftAt(column);
    };
    std::vector<MeasurementItem> taken;
    for (size_t i = 0; i < Measurements.size(); ++i) {
        MeasurementItem item = Measurements[i];
        const auto [top, bottom] = std::minmax(item.Sample1, item.Sample2);
        if (!IsValidIndex(item.Column1) || !IsValidIndex(item.Column2) || top < 0 ||
            bottom >= values)
            continue;
        const auto [first, second] =
            i < exactEnds.size() ? exactEnds[i] : std::pair<double, double>(NAN, NAN);
        item.Sample1 = take(item.Column1, item.Sample1, first);
        item.Sample2 = take(item.Column2, item.Sample2, second);
        taken.push_back(item);
    }
    Measurements = std::move(taken);
}
