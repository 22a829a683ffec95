#include "views/cscan/live/cscan_positions.h"

#include "foundation/round.h"
#include "link/data_record.h"
#include "link/encoder_list.h"
#include "model/cscan_store.h"

#include <algorithm>
#include <cmath>

// --- By hand

AirbornePositioning AirbornePositioning::Of(const CXYEncoderSettings& setup, LengthUnit unit,
                                            const CPositionCalc& calc) {
    const double factor = UnitFactor(unit);
    if (const auto* floor = std::get_if<CFloorMapSettings>(&setup))
        return {.Calc = calc,
                .Base = floor->base * factor,
                .Swivelling = floor->ProbeSwiveling,
                .MicrophonesBehind = floor->MicrophonesBehind()};
    const auto& xy = std::get<CXYScanSettings>(setup);
    return {.Calc = calc,
            .Base = xy.BaseWidth * factor,
            .Diameter = xy.IsCurvatureDiameterOn ? xy.CurvatureDiameter * factor : 0};
}

std::optional<ProbePosition> GetPacketPosition(const AirbornePositioning& setup,
                                               const CLinkDataRecord& record) {
    const auto& times = record.travelTimes;
    if (record.cut || record.airborneCode < 0 || (times[0] == 0 && times[1] == 0))
        return {};
    const ProbePlace place = SurfacePosition(
        setup.Calc.Distance(times[1]), setup.Calc.Distance(times[0]), setup.Base, setup.Diameter);
    const std::optional<double> angle =
        setup.Swivelling ? setup.Calc.ComputeProbeAngle(times, setup.Base, setup.MicrophonesBehind)
                         : 0;
    if (place.Y < 0 || !angle)
        return {};
    return ProbePosition{place.Y, place.X, RoundToInt(*angle)};
}

// --- By the motor

bool LiesBeforeRegion(const MotorPositioning& setup, const ProbePosition& position) {
    // Counted backwards, the second line lies a cell before the first, but for a tick or two.
    return std::min(position.X, position.Y) < -0.75 * setup.Index;
}

MotorPositioning MotorPositioning::Of(const CMotorXYScanSettings& setup, LengthUnit unit,
                                      const CEncoderList& encoders) {
    MotorPositioning positioning{.Scan = setup.InMillimetres(unit),
                                 .Index = setup.ScanIdx * UnitFactor(unit),
                                 .SingleEncoder = setup.SingleEncoder,
                                 .XAxis = setup.XAxisEncoderIndex,
                                 .YAxis = setup.YAxisEncoderIndex};
    for (int axis = 0; axis < CEncoderList::AxisCount; ++axis)
        positioning.Scales[size_t(axis)] = encoders.GetAxis(axis)->scale;
    return positioning;
}

namespace {

/// Places that lie on the edge of a cell are moved into it by one or two of these.
constexpr double Nudge = 0.01;

/// Cut off, but not for the error of a double.
double Hundredths(double millimetres) {
    return std::trunc(millimetres * 100 + std::copysign(1e-4, millimetres)) / 100;
}

ProbePosition ByMotor(const MotorPositioning& setup, const CLinkDataRecord& record, double nudge) {
    return {Hundredths(record.motorX + nudge) - Hundredths(setup.Scan.Origin.X),
            Hundredths(record.motorY + nudge) - Hundredths(setup.Scan.Origin.Y)};
}

bool IsInput(int axis) {
    return axis >= 0 && axis < CEncoderList::AxisCount;
}

std::optional<ProbePosition> ByTwoEncoders(const MotorPositioning& setup,
                                           const CLinkDataRecord& record, size_t index) {
    if (index >= record.encoderSamples.size() || !IsInput(setup.XAxis) || !IsInput(setup.YAxis))
        return {};
    const auto& positions = record.encoderSamples[index].positions;
    return ProbePosition{positions[size_t(setup.XAxis)], positions[size_t(setup.YAxis)]};
}

bool HasCounters(const MotorPositioning& setup, const CLinkDataRecord& record) {
    const bool single = record.encoderConnected && !setup.CountIsLost;
    return setup.Scan.UsingEncoder && (single || record.encoderInputMask);
}

bool RunsInLines(const MotorPositioning& setup) {
    return setup.Scan.Pattern == ScanPattern::Width || setup.Scan.Pattern == ScanPattern::Length;
}

/// The coordinate that steps from line to line, and the one that runs along them.
double& Across(const MotorPositioning& setup, ProbePosition& position) {
    return setup.Scan.Pattern == ScanPattern::Width ? position.Y : position.X;
}
double& Along(const MotorPositioning& setup, ProbePosition& position) {
    return setup.Scan.Pattern == ScanPattern::Width ? position.X : position.Y;
}

/// The line of this step, if the index axis is within half an index of it, in whole ticks.
std::optional<double> NominalLine(const MotorPositioning& setup, int step, double across) {
    const int axis = setup.Scan.Pattern == ScanPattern::Width ? setup.YAxis : setup.XAxis;
    const double tick = std::abs(setup.Scales[size_t(axis)]), half = setup.Index / 2;
    const double tolerance = tick > 0 ? std::ceil(half / tick) * tick : half;
    const int line = step / 2;
    const double nominal = line * setup.Scan.Pitch;
    return std::abs(nominal - across) < tolerance ? std::optional(nominal) : std::nullopt;
}

/// What is just short of the next multiple of the index has reached it.
void SnapUp(double& value, double index) {
    constexpr double Reach = 0.06;
    if (const double missing = index - std::fmod(value, index); missing <= Reach)
        value += missing;
}

/// Both: at a corner the line that ends and the one that begins have to meet in one cell.
void SnapOnSpiral(const MotorPositioning& setup, ProbePosition& position) {
    SnapUp(position.X, setup.Index);
    SnapUp(position.Y, setup.Index);
}

/// The region's edges belong to it, also when they were nudged, and so does what is only a part of
/// a cell before it.
std::optional<ProbePosition> IntoRegion(const MotorPositioning& setup, ProbePosition position) {
    if (LiesBeforeRegion(setup, position))
        return position;
    const auto pull = [](double value, double extent) {
        const bool onEdge = value >= extent && Hundredths(value - extent) < 2.5 * Nudge;
        return onEdge ? Hundredths(extent - Nudge) : std::max(value, 0.0);
    };
    if (!std::isfinite(position.X + position.Y))
        return {};
    return ProbePosition{pull(position.X, setup.Scan.Width), pull(position.Y, setup.Scan.Length)};
}

} // namespace

std::optional<ProbePosition> GetPacketPosition(const MotorPositioning& setup,
                                               const CLinkDataRecord& record, int step) {
    if (record.cut || !record.motorStatus)
        return {};
    ProbePosition position = ByMotor(setup, record, 2 * Nudge);
    if (!HasCounters(setup, record))
        return IntoRegion(setup, position);
    if (setup.SingleEncoder && RunsInLines(setup)) {
        Along(setup, position) = setup.Scan.Pattern == ScanPattern::Length
                                     ? record.positions.back()
                                     : record.positions.front();
        return IntoRegion(setup, position);
    }
    auto counted = ByTwoEncoders(setup, record, 0);
    if (!counted || LiesBeforeRegion(setup, *counted))
        return counted;
    if (!RunsInLines(setup))
        SnapOnSpiral(setup, *counted);
    else if (const auto line = NominalLine(setup, step, Across(setup, *counted)))
        Across(setup, *counted) = *line + 2 * Nudge;
    return IntoRegion(setup, *counted);
}

std::optional<ProbePosition> GetAScanPosition(const MotorPositioning& setup,
                                              const CLinkDataRecord& record, size_t index, int step,
                                              double& heldLine) {
    if (step == 0)
        heldLine = 0;
    if (record.cut || !record.motorStatus)
        return {};
    ProbePosition position = ByMotor(setup, record, Nudge);
    if (!HasCounters(setup, record))
        return IntoRegion(setup, position);
    if (setup.SingleEncoder && RunsInLines(setup)) {
        if (index >= record.positions.size())
            return {};
        Along(setup, position) = record.positions[index];
        // All along the line: else its two ends could fall into different cells.
        SnapUp(Across(setup, position) += Nudge, setup.Index);
        return IntoRegion(setup, position);
    }
    auto counted = ByTwoEncoders(setup, record, index);
    if (!counted || LiesBeforeRegion(setup, *counted))
        return counted;
    if (!RunsInLines(setup)) {
        SnapOnSpiral(setup, *counted);
    } else {
        if (const auto line = NominalLine(setup, step, Across(setup, *counted)))
            heldLine = *line + Nudge;
        Across(setup, *counted) = heldLine;
    }
    return IntoRegion(setup, *counted);
}
