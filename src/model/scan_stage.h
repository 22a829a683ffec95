#pragma once

#include <cstdint>

/// The kind of inspection that a screen belongs to, and its stage: setting up the channel, live, or
/// recorded (PP). Each remembers its own folder, under this number.
enum class ScanStage : int32_t {
    None = -1,
    SettingsFile = 0,
    BScanChannel = 1,
    AbiChannel = 2,
    TofdChannel = 3,
    FieldSweepChannel = 4,
    HRBScanChannel = 5,
    BScan = 6,
    Abi = 7,
    Tofd = 8,
    FieldSweep = 9,
    HRBScan = 10,
    BScanPP = 11,
    AbiPP = 12,
    TofdPP = 13,
    FieldSweepPP = 14,
    HRBScanPP = 15,
    MultiStripSpare = 16, ///< no screen has it; a folder is stored for it all the same
    MultiChannelSettings = 17,
    MultiStrip = 18, ///< live and recorded
    Results = 19,    ///< the folder above all others
    Browser = 20,
    Channel = 21, ///< from connecting until a kind of scan is chosen
    MultiAScan = 22,
    MultiAScanPP = 23,
    FDBScanChannel = 24,
    FDBScan = 25,
    FDBScanPP = 26,
    FFTStripPP = 27,
};
