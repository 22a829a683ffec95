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

/// One for each mode of the pulser screen that shows something else than what was set, by numbers
/// from FirstSavedMode on. They are saved when a test first asks for them, before it has a house.
const std::map<int, SavedSetUp>& SetUpsSavedInModes(const LiveCase& live);
constexpr int FirstSavedMode = 11, SavedModes = 14;
