#pragma once

#include "careful/known_channel.h"
#include "model/length_unit.h"
#include "support/live_case.h"

/// A settings file, and what its operator knows of it.
struct SavedSetUp {
    Notes Inside;
    Sight Traced; ///< what its A-scan shows
    LengthUnit Unit = LengthUnit::Millimetres;
    QString Path;
};

/// The numbers of those that were saved on the pulser screen in a mode which shows something else
/// than what was set. Every way into another mode has one.
enum SavedMode {
    GateAViewedBehindWater = 11,
    GateBViewedBehindWater,
    GateAViewed,
    GateBViewed,
    LogarithmicBehindWater,
    RfBehindWater,
    LogarithmicWithReject,
    CurveBehindWater,
    TcgOfCurve,
    SlopeInDecibels,
    DiagramOfProbe,
    ShortRangeBehindWater,
    PulseOfOtherHardware,
    SpectrumShown,
    EndOfSavedModes
};
/// All of them, and these.
std::vector<double> WithSavedModes(std::vector<double> files);

/// Saves those that the walk asks for, while there is no other house.
void SaveModesFor(const Walk& walk, const LiveCase& live);
/// Null for other files.
const SavedSetUp* SavedInMode(int file, const LiveCase& live);
