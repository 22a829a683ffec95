#pragma once

#include "setup/pulser/screen_state.h"

// What the pulser/receiver screen offers at any moment, as pure functions of its channel and its
// state. No other place enables, latches or hides a button.

/// The buttons by their control ids.
enum class PulserButton {
    // The bottom row
    Close = 1021,
    Freeze = 1025,
    NextPage = 1032,
    Dgs = 1037,
    Save = 1023,
    Open = 1034,
    Print = 1035,
    Next = 73,
    // The tool row
    InterfaceGate = 1060,
    FiringLevel = 1036,
    PrfLock = 1051,
    Reference = 1061,
    GainA = 1065,
    GainB = 1057,
    MeasurementTools = 1050,
    Dbmm = 1048,
    ViewA = 1062,
    ViewB = 1056,
    Averaging = 1063,
    StandardLevel = 1196,
    Api = 4001,
    Gps = 4002,
    // In its place in the spectrum display
    SpectrumMode = 1181,
    SpectrumAveraging = 1184,
    SpectrumGps = 1185,
    // The DAC page
    Curve1 = 1053,
    Curve2 = 1054,
    Curve3 = 1055,
    DacLock = 1535,
    // The offset of a dB/mm curve, or of a template's curves
    OffsetUp = 1190,
    OffsetDown = 1191,
    Template1 = 1192,
    Template2 = 1193,
    Template3 = 1194,
    OffsetZero = 1195,
    // API evaluation
    Define = 1059,
    Evaluate = 1058,
    // The motorised scanner
    MarkZ = 1552,
    GoToZ = 1553,
    GoToXY = 1555,
    // The DGS panel
    DgsBlockGain = 1000,
    DgsBackWallGain = 1001,
    DgsModify = 1045,
    DgsApply = 1046,
    DgsClose = 1047,
};

struct ButtonState {
    bool Visible = false;
    bool Enabled = false;
    bool Latched = false;
    bool CanPress() const { return Visible && Enabled; }
};
ButtonState StateOf(PulserButton button, const CPulrec& channel, const ScreenState& screen);

/// What the second A-scan, below the first, shows.
enum class ReferenceView { Hidden, Logarithmic, StandardLevel, RF };
ReferenceView ReferenceViewOf(const CPulrec& channel, const ScreenState& screen);

/// What stands below the readout.
enum class SideTools { None, DacOffset, Template, Api, Motor };
SideTools SideToolsOf(const CPulrec& channel, const ScreenState& screen);

/// Also while the instrument has not yet confirmed the view. 0 is gate A, 1 gate B.
bool IsGateViewed(const CPulrec& channel, int gate);
