#pragma once

#include <cstdint>
#include <span>
#include <vector>

// The way of the motorised scanner over an area. Millimetres, in the scanner's own coordinates.

struct MotorPlace {
    double X = 0, Y = 0;
    bool operator==(const MotorPlace&) const = default;
};

/// How far the scanner reaches from (0, 0).
inline constexpr MotorPlace MotorTravel{520, 540};

/// One target of the motor.
struct MOTOR_POINT {
    double x = 0, y = 0;
    int32_t flag = 0; ///< 1 on the first point of a scan
    bool operator==(const MOTOR_POINT&) const = default;
};

/// Files hold the number, and may hold one that has no name.
enum class ScanPattern : int16_t {
    Width = 0,  ///< lines along X
    Length = 1, ///< lines along Y
    Spiral = 2, ///< from the edge inwards
};

struct MotorScan {
    ScanPattern Pattern = ScanPattern::Length;
    MotorPlace Origin;
    double Width = 0, Length = 0; ///< along X, along Y
    double Pitch = 0;
    int Speed = 0; ///< per second
    bool UsingEncoder = false;
};

/// Empty for an unknown pattern, and for a pitch that is not positive or too fine for the area.
std::vector<MOTOR_POINT> BuildPath(const MotorScan& scan);

/// Whether cells of this size stay without a line, as the lines are farther apart than they are.
bool LeavesCellsOut(const MotorScan& scan, double index);

/// In seconds. The correction for starting and braking was fitted to the pitch as the operator
/// enters it, in millimetres or in inches.
double EstimateScanTime(const MotorScan& scan, std::span<const MOTOR_POINT> path,
                        double enteredPitch);

/// Once round the area and back to its origin.
std::vector<MOTOR_POINT> OutlineOf(MotorPlace origin, double width, double length);

/// What rounding has put just beyond an edge counts as on it.
bool WithinTravel(std::span<const MOTOR_POINT> points);

/// The size itself if it is a whole multiple of the index; else the next multiple above it, or,
/// where that is more than `most`, the one below.
double SnapToIndex(double size, double index, double most);
