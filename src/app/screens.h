#pragma once

#include "ui/base_dialog.h"
#include "ui/screen.h"

#include <map>
#include <memory>

/// Every screen that the navigation, the browser or a menu can open.
enum class ScreenId {
    None,
    Browser,
    MainMenu,
    ScansMenu,
    OperateMenu,
    CScanMenu,
    // Settings
    Settings,
    InterfaceSettings,
    DisplaySettings,
    OperationMenu,
    ColorMenu,
    AScanColors,
    Brightness,
    Encoders,
    AirborneVelocity,
    // The channel
    Channel,
    // Live inspections
    BScan,
    Tofd,
    MultiAScan,
    MultiAScanInspection,
    FDBScan,
    MultiStrip,
    CScanXY,
    CScanFloorMap,
    // Their set-up
    XYSettings,
    FloorMapSettings,
    ProbeLocation,
    LinearEncoder,
    MotorXYSettings,
    MotorStrategy,
    ChannelChooser,
    TwoChannels,
    // Recorded inspections
    BScanPP,
    TofdPP,
    MultiAScanPP,
    MultiStripPP,
    FDBScanPP,
    FFTStripPP,
    CScanXYPP,
    CScanFloorMapPP,
    // Dialogs that a menu runs
    AScanLogic,
    TimeOfFlight,
    PeakSettings,
    FFTLogSettings,
    GainStep,
    ProtocolChoice,
    PrinterChoice,
    StripsOrientation,
    ExternalTrigger,
    SegmentColors,
    ZeroCalibration,
};

using ScreenFactory = std::unique_ptr<CBaseDialog> (*)();
/// Which screens there are. The tests bring tables of their own.
using ScreenTable = std::map<ScreenId, ScreenFactory>;

const ScreenTable& Screens();

/// Opens the screen and shows it. When it has nothing to show, the operator reads why, and nothing
/// stays behind. Null when it failed at once.
CBaseDialog* OpenScreen(const ScreenTable& screens, ScreenId id, const ScreenSetup& setup);
/// Runs a dialog of a menu over its window.
void RunMenuDialog(const ScreenTable& screens, ScreenId id, QWidget* owner);

/// The screen of the navigation that the operator sees, or null.
CBaseDialog* NavigationScreen();
/// The open windows of files, without the screens of the navigation.
std::vector<CBaseDialog*> FileWindows();

/// To be called after a change of the language or the unit: every open window shows it.
void ShowLanguageEverywhere();
void ShowUnitEverywhere();
