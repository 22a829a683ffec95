#pragma once

#include <cstdint>

/// What the instrument is to deliver once it has a calibration.
enum class CalibrationKind : uint8_t {
    End = 0, ///< nothing any more
    AScans = 1,
    Encoders = 6,
    LineScan = 7, ///< A-scans with encoder positions
    Airborne = 25,
    Motor = 33,
    MotorScan = 39,
    ScanByTime = 67,    ///< A-scans with time stamps, and whether there is an encoder
    TimedLineScan = 71, ///< with time stamps, which only newer hardware has
    Trigger = 128,
    None = 255, ///< no calibration is wanted: the instrument hears nothing
};

/// The instrument keeps a calibration for each use, under these numbers.
enum class CalibrationFile : uint8_t {
    BScan = 15,
    Abi = 16,
    Tofd = 17,
    FieldSweep = 18,
    HRBScan = 19,
    MultiAScan = 20,
    Motor = 23,
    Trigger = 24,
    FDBScan = 25,
    Main = 99,
};
