#pragma once

/// Where a screen stands in the navigation. One screen can stand in several places: the channel is
/// set up before every kind of scan, and shows a stored settings file ("ChannelFile") from each of
/// them. "PP" is a recorded inspection.
enum class ScreenCode {
    OwnWindow = 0, ///< no step of the navigation: a file opened from the browser
    MainMenu = 1,
    Channel = 2,
    Settings = 7,
    DisplaySettings = 8,
    ScansMenu = 10,
    BScanChannel = 11,
    BScan = 12,
    BScanPP = 13,
    TofdChannel = 17,
    Tofd = 18,
    TofdPP = 19,
    Browser = 27,
    SettingsFile = 30,
    MultiAScan = 32,
    BScanChannelFile = 33,
    TofdChannelFile = 35,
    MultiAScanChannelFile = 38,
    Encoders = 39,
    BrowserNewWindow = 40,
    MultiAScanChannel = 58,
    MultiAScanInspection = 61,
    MultiAScanPP = 63,
    MultiAScanFile = 64,
    ChannelFile = 65,
    FDBScanChannel = 66,
    FDBScan = 67,
    FDBScanPP = 68,
    FDBScanChannelFile = 69,
    FFTStripPP = 70,
    AirborneVelocity = 79,
    OperateMenu = 80,
    CScanMenu = 81,
    XYChannel = 82,
    FloorMapChannel = 83,
    XYSettings = 84,
    FloorMapSettings = 85,
    XYProbeLocation = 86,
    FloorMapProbeLocation = 87,
    XY = 88,
    FloorMap = 89,
    XYPP = 90,
    FloorMapPP = 91,
    ColorMenu = 93,
    LinearEncoder = 94,
    InterfaceSettings = 96,
    OperationMenu = 98,
    MotorXYChannel = 200,
    MotorXYSettings = 201,
    MotorStrategy = 202,
    MotorXY = 203,
    MotorXYPP = 204,
    StripChannel = 301,
    MultiStripPP = 307,
    StripChannelFile = 308,
    ChannelChooser = 310,
    TwoChannels = 311,
    MultiStrip = 312,
    MultiStripRecorded = 313, ///< behind its live screen
};

// What a screen leaves with.

/// The channel, the live scan and the recorded one.
struct StageResult {
    enum { Back = 1, Next = 2, ToMainMenu = 2, OpenFile = 3, ToBrowser = 100 };
};

/// Pages of settings, live C-scans, and most menus.
struct PageResult {
    enum { Back = 0, Next = 1 };
};

/// Recorded C-scans. The first two also tell where one was opened.
struct CScanResult {
    enum { ToLiveScan = 1, ToBrowser = 2 };
};

struct BrowserResult {
    enum { Exit = 1, OpenFile = 2, Instrument = 3 };
};

struct MainMenuResult {
    enum { Operate = 2, Settings = 3, Exit = 4, ShutDown = 5, PostProcessing = 6 };
};

struct OperateResult {
    enum { Channel = 0, Scans = 1, CScans = 2, Back = 3, TwoChannels = 4 };
};

struct ScansResult {
    enum { BScan = 1, Tofd = 3, Back = 5, MultiAScan = 7, FDBScan = 8 };
};

struct CScanMenuResult {
    enum { Back = 0, XY = 1, FloorMap = 2, LinearEncoder = 3, MotorXY = 4 };
};

struct SettingsResult {
    enum { Display = 1, Operation = 2, Encoders = 3, Back = 5 };
};

struct DisplayResult {
    enum { Back = 0, AScanColors = 1, Colors = 2, Interface = 4, Brightness = 5 };
};

struct OperationResult {
    enum {
        Back = 0,
        AScanLogic = 1,
        TimeOfFlight = 2,
        Peak = 3,
        FFTLog = 4,
        GainStep = 5,
        Protocol = 6
    };
};
