#include "views/cscan/cscan_grid.h"

#include "foundation/round.h"
#include "model/channel/pulrec.h"
#include "model/cscan_store.h"

#include <algorithm>
#include <cmath>

CScanKind KindOf(const CXYEncoderSettings& setup) {
    return std::holds_alternative<CXYScanSettings>(setup)     ? CScanKind::XY
           : std::holds_alternative<CFloorMapSettings>(setup) ? CScanKind::FloorMap
                                                              : CScanKind::MotorXY;
}

bool NormalizesToDac(const CXYEncoderSettings& setup) {
    return std::visit([](const auto& record) { return record.NormalizeToDAC; }, setup);
}

bool MapsAttenuation(const CXYEncoderSettings& setup) {
    return std::visit(
        [](const auto& record) {
            if constexpr (requires { record.ScanMethod; })
                return record.ScanMethod != InspectionTechnique::PulseEcho;
            else
                return false;
        },
        setup);
}

// --- Axes

/// The whole part, within 0..count - 1; also of what is no number.
static int IndexWithin(double value, int count) {
    return value > 0 ? int(std::min(value, count - 1.0)) : 0;
}

int CScanAxis::CellAt(double millimetres) const {
    // Sizes are floats: the tenth step of 0.1 mm has to begin at 1 mm.
    return IndexWithin(millimetres / CellSize * (1 + 2e-7), Cells);
}

int CScanAxis::PixelAt(double millimetres) const {
    return IndexWithin(ToPixels(millimetres), Pixels);
}

double CScanAxis::MiddleOfCell(int cell) const {
    return cell + 1 < Cells ? (cell + 0.5) * CellSize : (cell * CellSize + Extent) / 2;
}

CScanAxis::Range CScanAxis::CellsOf(int pixel) const {
    const auto firstFrom = [this](int from) {
        int cell = std::max(CellAt(ToMillimetres(from)) - 1, 0);
        while (cell < Cells && PixelAt(MiddleOfCell(cell)) < from)
            ++cell;
        return cell;
    };
    if (const Range own{firstFrom(pixel), firstFrom(pixel + 1)}; own.First < own.End)
        return own;
    const int cell = CellAt(ToMillimetres(pixel + 0.5));
    return {cell, cell + 1};
}

CScanAxis CScanGrid::LengthAxis(int pixels) const {
    return {LengthExtent, HasDepth() ? RowSize : 1, Rows, pixels};
}

CScanAxis CScanGrid::WidthAxis(int pixels) const {
    return {WidthExtent, HasDepth() ? ColumnSize : 1, Columns, pixels};
}

CScanAxis CScanGrid::DepthAxis(int pixels) const {
    return HasDepth() ? CScanAxis{DepthExtent, DepthStep, Slices, pixels}
                      : CScanAxis{.Pixels = pixels};
}

CScanCell CScanGrid::CellAt(CScanPlace place) const {
    return {LengthAxis().CellAt(place.Length), WidthAxis().CellAt(place.Width)};
}

CScanPlace CScanGrid::MiddleOf(CScanCell cell) const {
    return {LengthAxis().MiddleOfCell(cell.Row), WidthAxis().MiddleOfCell(cell.Column)};
}

// --- The grid of a set-up

CScanGate CScanGate::Of(const CPulrec& channel) {
    return {channel.GetParamFloat(Param::aStart), channel.GetParamFloat(Param::aWidth),
            channel.GetParamInt(Param::aThreshold)};
}

namespace {

constexpr double LongestScan = 1e6, FinestStep = 1e-4; // millimetres

/// Rounded up, but not for the error of a float. 0 for what no grid can have.
int StepsFor(double count) {
    return count > 0 && count <= INT16_MAX ? int(std::ceil(count * (1 - 2e-7))) : 0;
}

CScanGrid PlaneGrid(double length, double width, double step) {
    return {.Rows = StepsFor(length / step),
            .Columns = StepsFor(width / step),
            .RowSize = float(step),
            .ColumnSize = float(step),
            .LengthExtent = float(length),
            .WidthExtent = float(width)};
}

CScanGrid PlaneOf(const CXYScanSettings& setup, double unit, int /*samples*/) {
    const double base = setup.BaseWidth * unit, diameter = setup.CurvatureDiameter * unit;
    constexpr double MicrophoneHeight = 80; // above a shell
    // On that their base spans a shorter arc, and the cells shrink with it.
    const double length = !setup.IsCurvatureDiameterOn ? base
                          : diameter > 0
                              ? diameter * std::atan(base / 2 / (diameter / 2 + MicrophoneHeight))
                              : 0;
    CScanGrid grid =
        PlaneGrid(length, setup.RegionWidth * unit, setup.ScanIdx * unit * length / base);
    grid.WidthOffset = float(setup.ZeroLineOffset);
    return grid;
}

CScanGrid PlaneOf(const CMotorXYScanSettings& setup, double unit, int /*samples*/) {
    return PlaneGrid(setup.RegionLength * unit, setup.RegionWidth * unit, setup.ScanIdx * unit);
}

CScanGrid PlaneOf(const CFloorMapSettings& setup, double unit, int samples) {
    CScanGrid grid = PlaneGrid(setup.base * unit, setup.Range * unit, 1);
    grid.Rows = StepsFor(RoundToInt(grid.LengthExtent));
    grid.RowSize = grid.LengthExtent / float(std::max(grid.Rows, 1));
    grid.ColumnSize = grid.WidthExtent / float(samples);
    grid.WidthOffset = float(setup.GetZeroLineOffset());
    return grid;
}

} // namespace

std::optional<CScanGrid> MakeCScanGrid(const CXYEncoderSettings& setup, const CPulrec& channel,
                                       const CScanGate& gate, int samples) {
    if (samples < 2 || samples > AScanLayout::MaxPoints)
        return {};
    const double unit = UnitFactor(channel.MetricUnit);
    CScanGrid grid =
        std::visit([&](const auto& record) { return PlaneOf(record, unit, samples); }, setup);
    const auto isLength = [](double value) { return value >= FinestStep && value <= LongestScan; };
    const auto isOffset = [](double value) { return std::abs(value) <= LongestScan; };
    if (KindOf(setup) != CScanKind::FloorMap) {
        grid.DepthStart = float(gate.Start * unit);
        grid.DepthExtent = float(gate.Width * unit);
        grid.Slices = StepsFor(double(gate.Width) / channel.GetParamFloat(Param::Range) * samples);
        if (!grid.Slices || !isLength(grid.DepthExtent) || !isOffset(grid.DepthStart))
            return {};
        grid.DepthStep = grid.DepthExtent / float(grid.Slices);
    }
    if (!grid.Rows || !grid.Columns || !isLength(grid.RowSize) || !isLength(grid.ColumnSize) ||
        !isLength(grid.LengthExtent) || !isLength(grid.WidthExtent) || !isOffset(grid.WidthOffset))
        return {};
    return grid;
}
