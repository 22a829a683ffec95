#pragma once

#include "app/screens.h"
#include "link/calibration_kinds.h"

#include <span>
#include <vector>

/// Which file the next screen works on.
enum class FileOf {
    Nobody, ///< none; the channel screen then works on the current channel
    Sender, ///< that of the screen that asked
};

/// How a screen opens as a step of the navigation.
struct ScreenOpening {
    ScreenCode Code = ScreenCode::OwnWindow;
    unsigned Mask = 0;
    FileOf File = FileOf::Nobody;
    CScanKind Kind = CScanKind::None;
    int Mode = 0;
};

/// One thing that a step does. `Number`, `Second` and `Text` mean what the comment says.
struct NavigationAction {
    enum Kind {
        // Screens
        Close, ///< the screen that asked
        Hide,  ///< the same, but it stays for Return
        Open,
        Return,       ///< shows Screen again if it is there
        RunDialog,    ///< Screen, over the screen that asked
        OpenFile,     ///< the sender's file, in place of the sender
        OpenWindow,   ///< the sender's file, in a window of its own
        CloseWindows, ///< of files; the step ends where one of them refuses
        EndProgram,
        PowerOff,
        // Conditions: a failure leaves the screen as it is
        CheckCScan,
        CheckFloorMap,
        // Settings
        EnterStage,   ///< Number: the ScanStage that is current now
        LoadSettings, ///< Text: the kind whose settings the channel takes; Number 1: no DGS
        Tofd,         ///< Number: on or off
        FirstChannel, ///< the channel list starts with channel 1
        SavePreferences,
        Log, ///< Text
        // Instrument
        Calibration, ///< Number: kind, Second: file
        StopStreaming,
        BlockSending, ///< Number: on or off
        EncoderMode,  ///< Number: mode
        TrackingMode, ///< Number: mode
        MotorReady,
        Disconnect,
    };
    Kind What;
    int Number = 0;
    int Second = 0;
    const char* Text = "";
    ScreenId Screen = ScreenId::None;
    ScreenOpening Opening = {};
};

/// What happens when the screen with this code leaves with this result.
struct NavigationRow {
    static constexpr int AnyResult = -1;
    ScreenCode Code;
    int Result;
    std::vector<NavigationAction> Actions;
};

/// What the connected instrument is sent for `kind`. On newer hardware a line scan always gets time
/// stamps: by whichever way its screen is reached, it may go by time.
CalibrationKind CalibrationForInstrument(CalibrationKind kind);

std::span<const NavigationRow> NavigationTable();
/// Null when nothing belongs to the request.
const NavigationRow* FindNavigationRow(ScreenCode code, int result);
