#pragma once

#include "signal/airborne.h"
#include "views/cscan/cscan_placement.h"

#include <array>

class CEncoderList;
struct CLinkDataRecord;

// Where the probe was when the instrument made a record: from the record and a set-up that is in
// millimetres, to millimetres or to no position at all.

// --- By hand

struct AirbornePositioning {
    CPositionCalc Calc;
    double Base = 100;
    double Diameter = 0; ///< of the shell; 0 on a plate
    bool Swivelling = false, MicrophonesBehind = false;

    /// Of an XY scan or a floor map.
    static AirbornePositioning Of(const CXYEncoderSettings& setup, LengthUnit unit,
                                  const CPositionCalc& calc);
};

/// X is the distance from the microphones' bar, Y the place along it.
std::optional<ProbePosition> GetPacketPosition(const AirbornePositioning& setup,
                                               const CLinkDataRecord& record);

// --- By the motor

struct MotorPositioning {
    MotorScan Scan;
    double Index = 1;
    bool SingleEncoder = true;
    /// The single encoder was unplugged since it was zeroed: what it missed would move the rest.
    bool CountIsLost = false;
    int XAxis = 0, YAxis = 0;      ///< the instrument's inputs
    std::array<float, 4> Scales{}; ///< of the inputs, millimetres for a tick; 0 without an encoder

    static MotorPositioning Of(const CMotorXYScanSettings& setup, LengthUnit unit,
                               const CEncoderList& encoders);
};

/// By about a cell or more: such a position is as it was counted, and belongs to no cell.
bool LiesBeforeRegion(const MotorPositioning& setup, const ProbePosition& position);

/// Of the record's A-scan with this index. A single encoder counts `single` there, and the motor
/// had `left` to go to the place that the record tells.
std::optional<ProbePosition> GetAScanPosition(const MotorPositioning& setup,
                                              const CLinkDataRecord& record, size_t index,
                                              double single, MotorPlace left = {});

/// From here on the encoders count from the place that the motor reports.
void CountFrom(MotorPlace motor, const MotorPositioning& setup, CEncoderList& encoders);
