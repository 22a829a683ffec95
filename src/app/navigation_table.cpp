#include "app/navigation_table.h"

#include <algorithm>

// The way through the program: every row is one press of a button that leaves a screen.

namespace {

using Action = NavigationAction;
using Id = ScreenId;

Action Open(ScreenId screen, const ScreenOpening& opening = {}) {
    return {Action::Open, 0, 0, "", screen, opening};
}
/// The channel screen, with the conditions that the scan behind it makes.
Action Channel(int code, unsigned mask = 0) {
    return Open(Id::Channel, {.Code = code, .Mask = mask});
}
/// The same on the settings file that it has open.
Action ChannelOnFile(int code) {
    return Open(Id::Channel, {.Code = code, .File = FileOf::Sender});
}
Action Recorded(ScreenId screen, int code) {
    return Open(screen, {.Code = code, .File = FileOf::Sender});
}
Action Menu(int code, int mode) {
    return Open(Id::ModeMenu, {.Code = code, .Mode = mode});
}
Action CScan(ScreenId screen, int code, int kind) {
    return Open(screen, {.Code = code, .Kind = kind});
}
/// Behind the live scan, which waits hidden.
Action RecordedCScan(ScreenId screen, int code, int kind) {
    return Open(screen, {.Code = code, .File = FileOf::Sender, .Kind = kind, .Mode = 1});
}
Action SameCScan(ScreenId screen, int code, int kind) {
    return Open(screen, {.Code = code, .File = FileOf::Sender, .Kind = kind, .SameMode = true});
}

Action Return(ScreenId screen) {
    return {Action::Return, 0, 0, "", screen};
}
Action RunDialog(ScreenId screen) {
    return {Action::RunDialog, 0, 0, "", screen};
}
Action ScanKind(int kind) {
    return {Action::ScanKind, kind};
}
Action Load(const char* kind) {
    return {Action::LoadSettings, 0, 0, kind};
}
Action Log(const char* text) {
    return {Action::Log, 0, 0, text};
}
Action Calibration(int kind, int file) {
    return {Action::Calibration, kind, file};
}

const Action Close{Action::Close};
const Action Hide{Action::Hide};
const Action CloseWindows{Action::CloseWindows};
const Action TofdOn{Action::Tofd, 1};
const Action TofdOff{Action::Tofd, 0};
const Action StopStreaming{Action::StopStreaming};
const Action Browser = Open(Id::Browser, {.Code = 27});
const Action MainMenu = Open(Id::MainMenu, {.Code = 1});
const Action ScansMenu = Open(Id::ScansMenu, {.Code = 10});
const Action Settings = Open(Id::Settings, {.Code = 7});
const Action DisplaySettings = Open(Id::DisplaySettings, {.Code = 8});
const Action Encoders = Open(Id::Encoders, {.Code = 39});
// Each kind of scan makes the same conditions whenever its channel is set up.
const Action BScanChannel = Channel(11, 0x241f);
const Action AbiChannel = Channel(14, 0x220c);
const Action TofdChannel = Channel(17, 0x2040);
const Action FieldSweepChannel = Channel(20, 0x240c);
const Action HRBScanChannel = Channel(23, 0x200c);
const Action MultiAScanChannel = Channel(58, 0x301c);
const Action FDBScanChannel = Channel(66, 0x4000);
const Action XYChannel = Channel(82, 0xad);
const Action FloorMapChannel = Channel(83, 0x8e);
const Action MotorXYChannel = Channel(200, 0x82d);
// The one menu with six buttons, by what it offers.
const Action OperateMenu = Menu(80, 1);
const Action CScanMenu = Menu(81, 2);
const Action ColorMenu = Menu(93, 3);
const Action OperationMenu = Menu(98, 6);
const Action ProtocolMenu = Menu(9, 7);

const std::vector<NavigationRow> Rows = {
    // Main menu. "Operate" leads on when the instrument is ready.
    {1, 2, {Close, OperateMenu}},
    {1, 3, {Close, Settings}},
    {1, 4, {CloseWindows, Close, {Action::EndProgram}}},
    {1, 5, {CloseWindows, Close, {Action::PowerOff}}},
    {1, 6, {Close, {Action::Disconnect}, Browser}},

    // The channel, opened from the menu; 65 and 308 are its calibration on a stored file.
    {2, 1, {Close, MainMenu}},
    {2, 2, {StopStreaming, Close, OperateMenu}},
    {2, 3, {{Action::BlockSending, 1}, Log("Opening PP Pulrec"), Close, ChannelOnFile(65)}},
    {65,
     1,
     {{Action::BlockSending, 0}, Log("Closing PP Pulrec"), Close, Calibration(1, 99), Channel(2)}},
    {308, 1, {{Action::BlockSending, 0}, Close, Calibration(1, 99), Channel(301)}},
    {301, NavigationRow::AnyResult, {Close, MainMenu}},
    {30, NavigationRow::AnyResult, {Close, Browser}},

    // Settings
    {7, 1, {Close, DisplaySettings}},
    {7, 2, {Close, OperationMenu}},
    {7, 3, {Close, Encoders}},
    {7, 5, {{Action::SavePreferences}, Close, MainMenu}},
    {8, 0, {Close, Settings}},
    {8, 1, {Close, Open(Id::AScanColors, {.Code = 97})}},
    {8, 2, {Close, ColorMenu}},
    {8, 4, {Close, Open(Id::InterfaceSettings, {.Code = 96})}},
    {8, 5, {Close, Open(Id::Brightness, {.Code = 95})}},
    {9, 0, {Close, Settings}},
    {9, 1, {Close, ProtocolMenu}},
    {9, 3, {RunDialog(Id::ProtocolChoice)}},
    {39, 0, {Close, Settings}},
    {39, 1, {{Action::FirstChannel}, Close, Open(Id::AirborneVelocity, {.Code = 79})}},
    {79, 0, {Close, Encoders}},
    {93, 0, {Close, DisplaySettings}},
    {95, 0, {Close, DisplaySettings}},
    {96, 0, {Close, DisplaySettings}},
    {97, 0, {Close, DisplaySettings}},
    {98, 0, {Close, OperationMenu}},
    {98, 1, {RunDialog(Id::AScanLogic)}},
    {98, 2, {RunDialog(Id::TimeOfFlight)}},
    {98, 3, {RunDialog(Id::PeakSettings)}},
    {98, 4, {RunDialog(Id::FFTLogSettings)}},
    {98, 5, {RunDialog(Id::GainStep)}},
    {99, 0, {Close, OperationMenu}},

    // What to operate
    {80, 0, {Load(""), Calibration(1, 99), Close, Channel(2)}},
    {80, 1, {Close, ScansMenu}},
    {80, 2, {Close, CScanMenu}},

    // Line scans
    {10, 1, {Load("BScan"), ScanKind(1), Close, BScanChannel}},
    {10, 2, {Load("ABIScan"), ScanKind(2), Close, AbiChannel}},
    {10, 3, {Load("TOFD"), TofdOn, ScanKind(3), Close, TofdChannel}},
    {10, 4, {Load("FMAP"), ScanKind(4), Close, FieldSweepChannel}},
    {10, 5, {Close, OperateMenu}},
    {10, 6, {Load("HrbView"), TofdOn, ScanKind(5), Close, HRBScanChannel}},
    {10, 7, {Load("MultiAScan"), TofdOn, Close, MultiAScanChannel}},
    {10, 8, {Load("FDBScan"), TofdOn, ScanKind(24), Close, FDBScanChannel}},

    // B-scan: channel, calibration, live, recorded
    {11, 1, {Close, ScansMenu}},
    {11, 2, {Close, ScanKind(6), Open(Id::BScan, {.Code = 12})}},
    {11, 3, {Close, ChannelOnFile(33)}},
    {33, 1, {Calibration(7, 15), Close, BScanChannel}},
    {12, 1, {Load("BScan"), Close, ScanKind(1), BScanChannel}},
    {12, 2, {Close, ScanKind(11), Recorded(Id::BScanPP, 13)}},
    {13, 1, {Close, ScanKind(6), Calibration(71, 15), Open(Id::BScan, {.Code = 12})}},
    {13, 2, {Close, MainMenu}},
    {13, 100, {Close, Browser}},

    // ABI
    {14, 1, {Close, ScansMenu}},
    {14, 2, {Close, ScanKind(7), Open(Id::Abi, {.Code = 15})}},
    {14, 3, {Close, ChannelOnFile(34)}},
    {34, 1, {Calibration(7, 16), Close, AbiChannel}},
    {15, 1, {Load("ABIScan"), Close, ScanKind(2), AbiChannel}},
    {15, 2, {Close, ScanKind(12), Recorded(Id::AbiPP, 16)}},
    {16, 1, {Close, ScanKind(7), Calibration(71, 16), Open(Id::Abi, {.Code = 15})}},
    {16, 2, {Close, MainMenu}},
    {16, 100, {Close, Browser}},

    // TOFD
    {17, 1, {TofdOff, Close, ScansMenu}},
    {17, 2, {Close, ScanKind(8), Open(Id::Tofd, {.Code = 18})}},
    {17, 3, {Close, ChannelOnFile(35)}},
    {35, 1, {Calibration(7, 17), Close, TofdChannel}},
    {18, 1, {Load("TOFD"), Close, ScanKind(3), TofdChannel}},
    {18, 2, {Close, ScanKind(13), Recorded(Id::TofdPP, 19)}},
    {19, 1, {Close, ScanKind(8), Calibration(71, 17), Open(Id::Tofd, {.Code = 18})}},
    {19, 2, {Close, MainMenu}},
    {19, 100, {Close, Browser}},

    // FieldSweep
    {20, 1, {Close, ScansMenu}},
    {20, 2, {Close, ScanKind(9), Open(Id::FieldSweep, {.Code = 21})}},
    {20, 3, {Close, ChannelOnFile(36)}},
    {36, 1, {Calibration(7, 18), Close, FieldSweepChannel}},
    {21, 1, {Load("FMAP"), Close, ScanKind(4), FieldSweepChannel}},
    {21, 2, {Close, ScanKind(14), Recorded(Id::FieldSweepPP, 22)}},
    {22, 1, {Close, ScanKind(9), Calibration(71, 18), Open(Id::FieldSweep, {.Code = 21})}},
    {22, 2, {Close, MainMenu}},
    {22, 100, {Close, Browser}},

    // HR B-scan
    {23, 1, {TofdOff, Close, ScansMenu}},
    {23, 2, {Close, ScanKind(10), Open(Id::HRBScan, {.Code = 24})}},
    {23, 3, {Close, ChannelOnFile(37)}},
    {37, 1, {Calibration(7, 19), Close, HRBScanChannel}},
    {24, 1, {Load("HrbView"), Close, ScanKind(5), Channel(23, 0x2008)}},
    {24, 2, {Close, ScanKind(15), Recorded(Id::HRBScanPP, 25)}},
    {25, 1, {Close, ScanKind(10), Calibration(71, 19), Open(Id::HRBScan, {.Code = 24})}},
    {25, 100, {Close, Browser}},
    {26, 1, {Close, Return(Id::HRBScan)}},

    // Multi-A-scan: channel, views, inspection, recorded; 64 was opened from the browser
    {58, 1, {TofdOff, Close, ScansMenu}},
    {58, 2, {Close, Open(Id::MultiAScan, {.Code = 32})}},
    {58, 3, {Close, ChannelOnFile(38)}},
    {38, 1, {Calibration(7, 20), Close, MultiAScanChannel}},
    {32, 1, {Close, Load("MultiAScan"), MultiAScanChannel}},
    {32, 2, {Close, Open(Id::MultiAScanInspection, {.Code = 61})}},
    {32, 100, {Close, Browser}},
    {61, 1, {Close, Open(Id::MultiAScan, {.Code = 32, .Mode = 1})}},
    {61, 2, {Close, ScanKind(23), Recorded(Id::MultiAScanPP, 63)}},
    {63,
     1,
     {Close, Load("MultiAScan"), Calibration(7, 20), Open(Id::MultiAScanInspection, {.Code = 61})}},
    {64, 1, {Close, Browser}},

    // FDB scan
    {66, 1, {TofdOff, Close, ScansMenu}},
    {66, 2, {Close, ScanKind(25), Open(Id::FDBScan, {.Code = 67})}},
    {66, 3, {Close, ChannelOnFile(69)}},
    {69, 1, {Calibration(7, 25), Close, FDBScanChannel}},
    {67, 1, {Close, Load("FDBScan"), ScanKind(24), FDBScanChannel}},
    {67, 2, {Close, ScanKind(26), Recorded(Id::FDBScanPP, 68)}},
    {68, 1, {Close, Load("FDBScan"), Calibration(7, 25), Open(Id::FDBScan, {.Code = 67})}},
    {68, 2, {Close, Browser}},

    // Strips
    {70, 1, {Close, Browser}},
    {307, NavigationRow::AnyResult, {Close, Browser}},

    // C-scans: what to scan
    {81, 0, {Close, OperateMenu}},
    {81, 1, {Load("XYSCAN"), Close, XYChannel}},
    {81, 2, {Load("XYFloormap"), Close, FloorMapChannel}},
    {81,
     3,
     {{Action::TrackingMode, 2},
      Calibration(25, 99),
      Close,
      Open(Id::LinearEncoder, {.Code = 94})}},
    {81, 4, {Load("MotorXYScan"), Close, MotorXYChannel, {Action::MotorReady}}},
    {94, 0, {Close, CScanMenu}},

    // XY C-scan: channel, area, probe position, live, recorded
    {82, 1, {Close, CScanMenu}},
    {82, 2, {{Action::CheckCScan, 1}, Close, Open(Id::XYSettings, {.Code = 84})}},
    {84, 0, {Close, XYChannel}},
    {84, 1, {Close, CScan(Id::ProbeLocation, 86, 1)}},
    {86, 0, {Close, Open(Id::XYSettings, {.Code = 84})}},
    {86, 1, {Close, CScan(Id::CScanXY, 88, 1)}},
    {88, 0, {Close, CScan(Id::ProbeLocation, 86, 1)}},
    {88, 1, {Hide, RecordedCScan(Id::CScanXYPP, 90, 1)}},
    {90, 1, {Close, Return(Id::CScanXY)}},
    {90, 2, {Close, Browser}},
    {90, 3, {Close, SameCScan(Id::CScanXYPP, 90, 1)}},

    // Floor map
    {83, 1, {Close, CScanMenu}},
    {83, 2, {{Action::CheckFloorMap}, Close, Open(Id::FloorMapSettings, {.Code = 85})}},
    {85, 0, {Close, FloorMapChannel}},
    {85, 1, {Close, CScan(Id::ProbeLocation, 87, 2)}},
    {87, 0, {Close, Open(Id::FloorMapSettings, {.Code = 85})}},
    {87, 1, {Close, CScan(Id::CScanFloorMap, 89, 2)}},
    {89, 0, {Close, CScan(Id::ProbeLocation, 87, 2)}},
    {89, 1, {Hide, RecordedCScan(Id::CScanFloorMapPP, 91, 2)}},
    {91, 1, {Close, Return(Id::CScanFloorMap)}},
    {91, 2, {Close, Browser}},
    {91, 3, {Close, SameCScan(Id::CScanFloorMapPP, 91, 2)}},

    // Motorised XY C-scan
    {200, 1, {Close, {Action::EncoderMode, 0}, CScanMenu}},
    {200, 2, {{Action::CheckCScan}, Close, Open(Id::MotorXYSettings, {.Code = 201})}},
    {201, 0, {Close, MotorXYChannel}},
    {201, 1, {Close, Calibration(39, 23), Open(Id::MotorStrategy, {.Code = 202})}},
    {202, 0, {Close, Open(Id::MotorXYSettings, {.Code = 201})}},
    {202, 1, {Close, CScan(Id::CScanXY, 203, 3)}},
    {203, 0, {Close, Open(Id::MotorStrategy, {.Code = 202})}},
    {203, 1, {Hide, RecordedCScan(Id::CScanXYPP, 204, 3)}},
    {204, 1, {Close, Return(Id::CScanXY)}},
    {204, 2, {Close, Browser}},
    {204, 3, {Close, SameCScan(Id::CScanXYPP, 204, 3)}},

    // Browser
    {27, 1, {CloseWindows, Close, {Action::EndProgram}}},
    {27, 2, {{Action::OpenFile}}},
    {27, 3, {Close, MainMenu}},
    {40, NavigationRow::AnyResult, {{Action::OpenWindow}}},
};

} // namespace

std::span<const NavigationRow> NavigationTable() {
    return Rows;
}

const NavigationRow* FindNavigationRow(int code, int result) {
    const auto found = std::ranges::find_if(Rows, [=](const NavigationRow& row) {
        return row.Code == code && (row.Result == result || row.Result == NavigationRow::AnyResult);
    });
    return found == Rows.end() ? nullptr : &*found;
}
