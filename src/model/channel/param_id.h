#pragma once

#include <cstdint>

// Qt's window headers know a global type named Display.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wshadow"

/// The 64 parameters of a channel. The number is also the one that the instrument, the files and
/// the notifications use. Those from 200 on belong to a screen, and no channel knows them.
enum class Param : int16_t {
    None = -1,
    Tuning = 0,
    Damping = 1,
    PulseWidth = 2,
    PRF = 3,
    Gain = 4,
    PulserMode = 5,
    Filter = 6,
    HighCut = 7,
    LowCut = 8,
    Frequency = 9,
    USVelocity = 10,
    Range = 11,
    DisplayDelay = 12,
    Reject = 13,
    Display = 14,
    HighFFT = 15,
    LowFFT = 16,
    ProbeDelay = 17,
    aStart = 18,
    aSwitch = 19,
    aWidth = 20,
    aThreshold = 21,
    bThreshold = 22,
    bStart = 23,
    bSwitch = 24,
    bWidth = 25,
    TransLoss = 26,
    MatAtten = 27,
    RefAtten = 28,
    SetupGate = 29,
    AlarmSwitchA = 30,
    AlarmLogicA = 31,
    MeasValue = 32,
    MeasMode = 33,
    Angle = 34,
    DACPoints = 35,
    DACMode = 36,
    DacCurve = 37,
    FiringLevel = 38,
    AlarmSwitchB = 39,
    AlarmLogicB = 40,
    Thickness = 41,
    Diameter = 42,
    UseThickness = 43,
    UseDiameter = 44,
    DGSGain = 45,
    DBMM = 46,
    MTDSA = 47,
    MTDSB = 48,
    SecondUS = 49,
    Averaging = 50,
    TofdMode = 51,
    Curve1 = 52,
    Curve2 = 53,
    Curve3 = 54,
    BGain = 55,
    IEStart = 56,
    IEEnd = 57,
    IEActive = 58,
    IEThreshold = 59,
    PulseShape = 60,
    AGain = 61,
    APIDR = 62,
    APIK = 63,
    FreezeState = 100, ///< no parameter of its own, but addressed like one

    ScanLength = 200,
    ScanTime = 201,
    StartDelay = 202,
    ProbeSeparation = 205,
    ChannelOffset = 208,
    DefectStart = 209,
    DefectEnd = 210,
    ThicknessLimit = 211,
    GateOffset = 212,
    StandardLevel = 213,
    TriggerLogic = 214,
    TriggerDuration = 215,
};
#pragma GCC diagnostic pop

inline constexpr int ParamCount = 64;

constexpr bool IsParam(Param param) {
    return int(param) >= 0 && int(param) < ParamCount;
}
