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
    if (record.cut || record.airborneCode < 0 || !record.HasHeard(setup.Swivelling ? 2 : 1))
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

/// Places that lie on the edge of a cell are moved into it.
constexpr double Nudge = 0.02;

/// Cut off, but not for the error of a double.
double Hundredths(double millimetres) {
    return std::trunc(millimetres * 100 + std::copysign(1e-4, millimetres)) / 100;
}

ProbePosition ByMotor(const MotorPositioning& setup, MotorPlace motor) {
    return {Hundredths(motor.X + Nudge) - Hundredths(setup.Scan.Origin.X),
            Hundredths(motor.Y + Nudge) - Hundredths(setup.Scan.Origin.Y)};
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

/// The nearest line, if the index axis is within half an index of it, in whole ticks. The motor's
/// client tells its steps late, or not at all, so they say nothing of where it is.
std::optional<double> LineNear(const MotorPositioning& setup, double across) {
    const int axis = setup.Scan.Pattern == ScanPattern::Width ? setup.YAxis : setup.XAxis;
    const double tick = std::abs(setup.Scales[size_t(axis)]), half = setup.Index / 2;
    const double tolerance = tick > 0 ? std::ceil(half / tick) * tick : half;
    const double line = std::max(std::round(across / setup.Scan.Pitch), 0.0) * setup.Scan.Pitch;
    return std::abs(line - across) < tolerance ? std::optional(line) : std::nullopt;
}

/// What is just short of the next multiple of the index has reached it.
void SnapUp(double& value, double index) {
    constexpr double Reach = 0.06;
    if (const double missing = index - std::fmod(value, index); missing <= Reach)
        value += missing;
}

/// Both: at a corner the line that ends and the one that begins have to meet in one cell. Lines
/// also run along the far edges, where an encoder may count a tick too many.
void SnapOnSpiral(const MotorPositioning& setup, ProbePosition& position) {
    const auto snap = [&](double& value, double extent, int axis) {
        const double tick = std::abs(double(setup.Scales[size_t(axis)]));
        const bool beyond = value - extent > 1.01 * tick;
        SnapUp(value, setup.Index);
        if (!beyond)
            value = std::min(value, extent);
    };
    snap(position.X, setup.Scan.Width, setup.XAxis);
    snap(position.Y, setup.Scan.Length, setup.YAxis);
}

/// The region's edges belong to it, also when they were nudged, and so does what is only a part of
/// a cell before it.
std::optional<ProbePosition> IntoRegion(const MotorPositioning& setup, ProbePosition position) {
    if (LiesBeforeRegion(setup, position))
        return position;
    const auto pull = [](double value, double extent) {
        const bool onEdge = value >= extent && Hundredths(value - extent) < 1.25 * Nudge;
        return onEdge ? Hundredths(extent - Nudge / 2) : std::max(value, 0.0);
    };
    if (!std::isfinite(position.X + position.Y))
        return {};
    return ProbePosition{pull(position.X, setup.Scan.Width), pull(position.Y, setup.Scan.Length)};
}

} // namespace

std::optional<ProbePosition> GetAScanPosition(const MotorPositioning& setup,
                                              const CLinkDataRecord& record, size_t index,
                                              double single, MotorPlace left) {
    if (record.cut || !record.motorStatus)
        return {};
    ProbePosition position = ByMotor(setup, {record.motorX - left.X, record.motorY - left.Y});
    if (!HasCounters(setup, record))
        return IntoRegion(setup, position);
    if (setup.SingleEncoder && RunsInLines(setup)) {
        Along(setup, position) = single;
        // All along the line: else its two ends could fall into different cells.
        SnapUp(Across(setup, position), setup.Index);
        return IntoRegion(setup, position);
    }
    auto counted = ByTwoEncoders(setup, record, index);
    if (!counted || LiesBeforeRegion(setup, *counted))
        return counted;
    if (!RunsInLines(setup))
        SnapOnSpiral(setup, *counted);
    else if (const auto line = LineNear(setup, Across(setup, *counted)))
        Across(setup, *counted) = *line + Nudge;
    return IntoRegion(setup, *counted);
}

void CountFrom(MotorPlace motor, const MotorPositioning& setup, CEncoderList& encoders) {
    ProbePosition place{motor.X - setup.Scan.Origin.X, motor.Y - setup.Scan.Origin.Y};
    const auto set = [&](int slot, double millimetres) {
        if (CEncoderInfo* axis = encoders.GetAxis(slot); axis && axis->scale != 0)
            axis->zeroTicks = axis->ticks - RoundToInt(millimetres / double(axis->scale));
    };
    if (setup.SingleEncoder)
        return set(0, Along(setup, place));
    set(setup.XAxis, place.X);
    set(setup.YAxis, place.Y);
}
