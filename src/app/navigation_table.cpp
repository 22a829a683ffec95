#include "app/navigation_table.h"

#include "link/calibration_kinds.h"
#include "model/channel/channel_mask.h"
#include "model/instrument.h"
#include "model/scan_stage.h"

#include <algorithm>

// The way through the program: every row is one press of a button that leaves a screen.

namespace {

using Action = NavigationAction;
using Id = ScreenId;
using Code = ScreenCode;
using File = CalibrationFile;
using namespace Needs;
constexpr int AnyResult = NavigationRow::AnyResult;

Action Open(ScreenId screen, const ScreenOpening& opening) {
    return {Action::Open, 0, 0, "", screen, opening};
}
Action Open(ScreenId screen, Code code) {
    return Open(screen, ScreenOpening{.Code = code});
}
/// The channel screen, with the conditions that the scan behind it makes.
Action Channel(Code code, unsigned mask = 0) {
    return Open(Id::Channel, {.Code = code, .Mask = mask});
}
/// The channel screen, on the settings file that the sender has open.
Action ChannelOnFile(Code code) {
    return Open(Id::Channel, {.Code = code, .File = FileOf::Sender});
}
/// From its live screen, to which it leads back.
Action Recorded(ScreenId screen, Code code) {
    return Open(screen, {.Code = code, .File = FileOf::Sender, .Mode = CScanResult::ToLiveScan});
}
Action CScan(ScreenId screen, Code code, CScanKind kind) {
    return Open(screen, {.Code = code, .Kind = kind});
}
/// Behind the live scan, which waits hidden.
Action RecordedCScan(ScreenId screen, Code code, CScanKind kind) {
    return Open(
        screen,
        {.Code = code, .File = FileOf::Sender, .Kind = kind, .Mode = CScanResult::ToLiveScan});
}

Action Return(ScreenId screen) {
    return {Action::Return, 0, 0, "", screen};
}
Action RunDialog(ScreenId screen) {
    return {Action::RunDialog, 0, 0, "", screen};
}
Action Enter(ScanStage stage) {
    return {Action::EnterStage, int(stage)};
}
Action Load(const char* kind) {
    return {Action::LoadSettings, 0, 0, kind};
}
Action Log(const char* text) {
    return {Action::Log, 0, 0, text};
}
Action Calibration(CalibrationKind kind, File file) {
    return {Action::Calibration, int(kind), int(file)};
}

const Action Close{Action::Close};
const Action Hide{Action::Hide};
const Action CloseWindows{Action::CloseWindows};
const Action Disconnect{Action::Disconnect};
const Action LoadBScan{Action::LoadSettings, 1, 0, "BScan"};
const Action TofdOn{Action::Tofd, 1};
const Action TofdOff{Action::Tofd, 0};
const Action BlockSending{Action::BlockSending, 1};
const Action UnblockSending{Action::BlockSending, 0};
const Action StopStreaming{Action::StopStreaming};
const Action TrackProbe{Action::TrackingMode, 2};
const Action SingleEncoder{Action::EncoderMode, 0};
const Action CalibrateAScans = Calibration(CalibrationKind::AScans, File::Main);
const Action CalibrateAirborne = Calibration(CalibrationKind::Airborne, File::Main);
const Action CheckCScan{Action::CheckCScan};
const Action Browser = Open(Id::Browser, Code::Browser);
const Action MainMenu = Open(Id::MainMenu, Code::MainMenu);
const Action ScansMenu = Open(Id::ScansMenu, Code::ScansMenu);
const Action Settings = Open(Id::Settings, Code::Settings);
const Action DisplaySettings = Open(Id::DisplaySettings, Code::DisplaySettings);
const Action Encoders = Open(Id::Encoders, Code::Encoders);
// Each kind of scan makes the same conditions whenever its channel is set up.
const Action BScanChannel =
    Channel(Code::BScanChannel, GateAInRange | FullWave | NoSpectrum | NoLogDisplay | StraightBeam |
                                    NoStandardLevel | NoGateView);
const Action TofdChannel = Channel(Code::TofdChannel, RFDisplay | NoGateView);
const Action MultiAScanChannel =
    Channel(Code::MultiAScanChannel,
            NoSpectrum | NoLogDisplay | StraightBeam | NoInterfaceGate | NoGateView);
const Action FDBScanChannel = Channel(Code::FDBScanChannel, Spectrum | SurfaceInAScans);
const Action XYChannel = Channel(Code::XYChannel, GateAInRange | NoSpectrum | NoLogDisplay |
                                                      GateAWidth | ProbeSignal | SurfaceInAScans);
const Action FloorMapChannel = Channel(Code::FloorMapChannel, FullWave | NoSpectrum | NoLogDisplay |
                                                                  ProbeSignal | SurfaceInAScans);
const Action MotorXYChannel =
    Channel(Code::MotorXYChannel,
            GateAInRange | NoSpectrum | NoLogDisplay | GateAWidth | Motor | SurfaceInAScans);
const Action OperateMenu = Open(Id::OperateMenu, Code::OperateMenu);
const Action ChannelChooser = Open(Id::ChannelChooser, Code::ChannelChooser);
const Action TwoChannels = Open(Id::TwoChannels, Code::TwoChannels);
const Action LiveStrips = Open(Id::MultiStrip, Code::MultiStrip);
const Action CScanMenu = Open(Id::CScanMenu, Code::CScanMenu);
const Action ColorMenu = Open(Id::ColorMenu, Code::ColorMenu);
const Action OperationMenu = Open(Id::OperationMenu, Code::OperationMenu);

const std::vector<NavigationRow> Rows = {
    // Main menu. "Operate" leads on when the instrument is ready.
    {Code::MainMenu, MainMenuResult::Operate, {Close, Enter(ScanStage::Channel), OperateMenu}},
    {Code::MainMenu, MainMenuResult::Settings, {Close, Settings}},
    {Code::MainMenu, MainMenuResult::Exit, {CloseWindows, Close, Disconnect, {Action::EndProgram}}},
    {Code::MainMenu,
     MainMenuResult::ShutDown,
     {CloseWindows, Close, Disconnect, {Action::PowerOff}}},
    {Code::MainMenu, MainMenuResult::PostProcessing, {Close, Disconnect, Browser}},

    // The channel, opened from the menu, and its stored files
    {Code::Channel, StageResult::Back, {Close, MainMenu}},
    {Code::Channel,
     StageResult::Next,
     {StopStreaming, Calibration(CalibrationKind::End, {}), Close, OperateMenu}},
    {Code::Channel,
     StageResult::OpenFile,
     {BlockSending, Log("Opening PP Pulrec"), Close, ChannelOnFile(Code::ChannelFile)}},
    {Code::ChannelFile,
     StageResult::Back,
     {UnblockSending, Log("Closing PP Pulrec"), Close, CalibrateAScans, Channel(Code::Channel)}},
    {Code::StripChannelFile,
     StageResult::Back,
     {UnblockSending, Close, CalibrateAScans, Channel(Code::StripChannel)}},
    {Code::StripChannel, AnyResult, {Close, MainMenu}},
    {Code::SettingsFile, AnyResult, {Close, Browser}},

    // Settings
    {Code::Settings, SettingsResult::Display, {Close, DisplaySettings}},
    {Code::Settings, SettingsResult::Operation, {Close, OperationMenu}},
    {Code::Settings, SettingsResult::Encoders, {Close, Encoders}},
    {Code::Settings, SettingsResult::Back, {{Action::SavePreferences}, Close, MainMenu}},
    {Code::DisplaySettings, DisplayResult::Back, {Close, Settings}},
    {Code::DisplaySettings, DisplayResult::AScanColors, {RunDialog(Id::AScanColors)}},
    {Code::DisplaySettings, DisplayResult::Colors, {Close, ColorMenu}},
    {Code::DisplaySettings,
     DisplayResult::Interface,
     {Close, Open(Id::InterfaceSettings, Code::InterfaceSettings)}},
    {Code::DisplaySettings, DisplayResult::Brightness, {RunDialog(Id::Brightness)}},
    {Code::Encoders, PageResult::Back, {Close, Settings}},
    {Code::Encoders,
     PageResult::Next,
     {{Action::FirstChannel}, Close, Open(Id::AirborneVelocity, Code::AirborneVelocity)}},
    {Code::AirborneVelocity, PageResult::Back, {Close, Encoders}},
    {Code::ColorMenu, PageResult::Back, {Close, DisplaySettings}},
    {Code::InterfaceSettings, PageResult::Back, {Close, DisplaySettings}},
    {Code::OperationMenu, OperationResult::Back, {Close, Settings}},
    {Code::OperationMenu, OperationResult::AScanLogic, {RunDialog(Id::AScanLogic)}},
    {Code::OperationMenu, OperationResult::TimeOfFlight, {RunDialog(Id::TimeOfFlight)}},
    {Code::OperationMenu, OperationResult::Peak, {RunDialog(Id::PeakSettings)}},
    {Code::OperationMenu, OperationResult::FFTLog, {RunDialog(Id::FFTLogSettings)}},
    {Code::OperationMenu, OperationResult::GainStep, {RunDialog(Id::GainStep)}},
    {Code::OperationMenu, OperationResult::Protocol, {RunDialog(Id::ProtocolChoice)}},

    // What to operate
    {Code::OperateMenu,
     OperateResult::Channel,
     {Load(""), CalibrateAScans, Close, Channel(Code::Channel)}},
    {Code::OperateMenu, OperateResult::Scans, {Close, ScansMenu}},
    {Code::OperateMenu, OperateResult::CScans, {Close, CScanMenu}},
    {Code::OperateMenu,
     OperateResult::TwoChannels,
     {CalibrateAScans, Close, Enter(ScanStage::Channel), ChannelChooser}},
    {Code::OperateMenu, OperateResult::Back, {Close, MainMenu}},

    // Line scans
    {Code::ScansMenu,
     ScansResult::BScan,
     {LoadBScan, Enter(ScanStage::BScanChannel), Close, BScanChannel}},
    {Code::ScansMenu,
     ScansResult::Tofd,
     {Load("TOFD"), TofdOn, Enter(ScanStage::TofdChannel), Close, TofdChannel}},
    {Code::ScansMenu, ScansResult::Back, {Close, Enter(ScanStage::Channel), OperateMenu}},
    {Code::ScansMenu,
     ScansResult::MultiAScan,
     {Load("MultiAScan"), TofdOn, Enter(ScanStage::Channel), Close, MultiAScanChannel}},
    {Code::ScansMenu,
     ScansResult::FDBScan,
     {Load("FDBScan"), TofdOn, Enter(ScanStage::FDBScanChannel), Close, FDBScanChannel}},

    // B-scan: channel, calibration, live, recorded
    {Code::BScanChannel, StageResult::Back, {Close, ScansMenu}},
    {Code::BScanChannel,
     StageResult::Next,
     {Close, Enter(ScanStage::BScan), Open(Id::BScan, Code::BScan)}},
    {Code::BScanChannel, StageResult::OpenFile, {Close, ChannelOnFile(Code::BScanChannelFile)}},
    {Code::BScanChannelFile,
     StageResult::Back,
     {Calibration(CalibrationKind::LineScan, File::BScan), Close, BScanChannel}},
    {Code::BScan,
     StageResult::Back,
     {LoadBScan, Close, Enter(ScanStage::BScanChannel), BScanChannel}},
    {Code::BScan,
     StageResult::Next,
     {Close, Enter(ScanStage::BScanPP), Recorded(Id::BScanPP, Code::BScanPP)}},
    {Code::BScanPP,
     StageResult::Back,
     {Close, Enter(ScanStage::BScan), Calibration(CalibrationKind::TimedLineScan, File::BScan),
      Open(Id::BScan, Code::BScan)}},
    {Code::BScanPP, StageResult::ToMainMenu, {Close, MainMenu}},
    {Code::BScanPP, StageResult::ToBrowser, {Close, Browser}},

    // TOFD
    {Code::TofdChannel, StageResult::Back, {TofdOff, Close, ScansMenu}},
    {Code::TofdChannel,
     StageResult::Next,
     {Close, Enter(ScanStage::Tofd), Open(Id::Tofd, Code::Tofd)}},
    {Code::TofdChannel, StageResult::OpenFile, {Close, ChannelOnFile(Code::TofdChannelFile)}},
    {Code::TofdChannelFile,
     StageResult::Back,
     {Calibration(CalibrationKind::LineScan, File::Tofd), Close, TofdChannel}},
    {Code::Tofd,
     StageResult::Back,
     {Load("TOFD"), Close, Enter(ScanStage::TofdChannel), TofdChannel}},
    {Code::Tofd,
     StageResult::Next,
     {Close, Enter(ScanStage::TofdPP), Recorded(Id::TofdPP, Code::TofdPP)}},
    {Code::TofdPP,
     StageResult::Back,
     {Close, Enter(ScanStage::Tofd), Calibration(CalibrationKind::TimedLineScan, File::Tofd),
      Open(Id::Tofd, Code::Tofd)}},
    {Code::TofdPP, StageResult::ToMainMenu, {Close, MainMenu}},
    {Code::TofdPP, StageResult::ToBrowser, {Close, Browser}},

    // Multi-A-scan: channel, views, inspection, recorded
    {Code::MultiAScanChannel, StageResult::Back, {TofdOff, Close, ScansMenu}},
    {Code::MultiAScanChannel,
     StageResult::Next,
     {Close, Enter(ScanStage::MultiAScan), Open(Id::MultiAScan, Code::MultiAScan)}},
    {Code::MultiAScanChannel,
     StageResult::OpenFile,
     {Close, ChannelOnFile(Code::MultiAScanChannelFile)}},
    {Code::MultiAScanChannelFile,
     StageResult::Back,
     {Calibration(CalibrationKind::LineScan, File::MultiAScan), Close, MultiAScanChannel}},
    {Code::MultiAScan,
     StageResult::Back,
     {Close, Load("MultiAScan"), Enter(ScanStage::Channel), MultiAScanChannel}},
    {Code::MultiAScan,
     StageResult::Next,
     {Close, Open(Id::MultiAScanInspection, Code::MultiAScanInspection)}},
    {Code::MultiAScan, StageResult::ToBrowser, {Close, Browser}},
    {Code::MultiAScanInspection,
     StageResult::Back,
     {Close, Open(Id::MultiAScan, Code::MultiAScan)}},
    {Code::MultiAScanInspection,
     StageResult::Next,
     {Close, Enter(ScanStage::MultiAScanPP), Recorded(Id::MultiAScanPP, Code::MultiAScanPP)}},
    {Code::MultiAScanPP,
     StageResult::Back,
     {Close, Load("MultiAScan"), Enter(ScanStage::MultiAScan),
      Calibration(CalibrationKind::LineScan, File::MultiAScan),
      Open(Id::MultiAScanInspection, Code::MultiAScanInspection)}},
    {Code::MultiAScanFile, StageResult::Back, {Close, Browser}},

    // FDB scan
    {Code::FDBScanChannel, StageResult::Back, {TofdOff, Close, ScansMenu}},
    {Code::FDBScanChannel,
     StageResult::Next,
     {Close, Enter(ScanStage::FDBScan), Open(Id::FDBScan, Code::FDBScan)}},
    {Code::FDBScanChannel, StageResult::OpenFile, {Close, ChannelOnFile(Code::FDBScanChannelFile)}},
    {Code::FDBScanChannelFile,
     StageResult::Back,
     {Calibration(CalibrationKind::LineScan, File::FDBScan), Close, FDBScanChannel}},
    {Code::FDBScan,
     StageResult::Back,
     {Close, Load("FDBScan"), Enter(ScanStage::FDBScanChannel), FDBScanChannel}},
    {Code::FDBScan,
     StageResult::Next,
     {Close, Enter(ScanStage::FDBScanPP), Recorded(Id::FDBScanPP, Code::FDBScanPP)}},
    {Code::FDBScanPP,
     StageResult::Back,
     {Close, Load("FDBScan"), Enter(ScanStage::FDBScan),
      Calibration(CalibrationKind::LineScan, File::FDBScan), Open(Id::FDBScan, Code::FDBScan)}},
    {Code::FDBScanPP, CScanResult::ToBrowser, {Close, Browser}},

    // Two channels: their settings files, both side by side, live strips, recorded
    {Code::ChannelChooser,
     StageResult::Back,
     {StopStreaming, Calibration(CalibrationKind::End, {}), Close, OperateMenu}},
    {Code::ChannelChooser,
     StageResult::Next,
     {Close, Enter(ScanStage::MultiChannelSettings), TwoChannels}},
    {Code::TwoChannels, StageResult::Back, {Close, Enter(ScanStage::Channel), ChannelChooser}},
    {Code::TwoChannels, StageResult::Next, {Close, Enter(ScanStage::MultiStrip), LiveStrips}},
    {Code::MultiStrip,
     StageResult::Back,
     {Close, Enter(ScanStage::MultiChannelSettings), TwoChannels}},
    {Code::MultiStrip,
     StageResult::Next,
     {Close, Recorded(Id::MultiStripPP, Code::MultiStripRecorded)}},
    {Code::MultiStripRecorded, StageResult::Back, {Close, LiveStrips}},
    {Code::MultiStripRecorded, CScanResult::ToBrowser, {Close, Browser}},

    // Strips
    {Code::FFTStripPP, StageResult::Back, {Close, Browser}},
    {Code::MultiStripPP, AnyResult, {Close, Browser}},

    // C-scans: what to scan
    {Code::CScanMenu, CScanMenuResult::Back, {Close, OperateMenu}},
    {Code::CScanMenu, CScanMenuResult::XY, {Load("XYSCAN"), Close, CalibrateAirborne, XYChannel}},
    {Code::CScanMenu,
     CScanMenuResult::FloorMap,
     {Load("XYFloormap"), Close, CalibrateAirborne, FloorMapChannel}},
    {Code::CScanMenu,
     CScanMenuResult::LinearEncoder,
     {TrackProbe, CalibrateAirborne, Close, Open(Id::LinearEncoder, Code::LinearEncoder)}},
    {Code::CScanMenu,
     CScanMenuResult::MotorXY,
     {Load("MotorXYScan"),
      Close,
      Calibration(CalibrationKind::Motor, File::Motor),
      MotorXYChannel,
      {Action::MotorReady}}},
    {Code::LinearEncoder, PageResult::Back, {Close, CScanMenu}},

    // XY C-scan: channel, area, probe position, live, recorded
    {Code::XYChannel, StageResult::Back, {Close, CScanMenu}},
    {Code::XYChannel,
     StageResult::Next,
     {CheckCScan, Close, Open(Id::XYSettings, Code::XYSettings)}},
    {Code::XYSettings, PageResult::Back, {Close, XYChannel}},
    {Code::XYSettings,
     PageResult::Next,
     {Close, CScan(Id::ProbeLocation, Code::XYProbeLocation, CScanKind::XY)}},
    {Code::XYProbeLocation, PageResult::Back, {Close, Open(Id::XYSettings, Code::XYSettings)}},
    {Code::XYProbeLocation, PageResult::Next, {Close, CScan(Id::CScanXY, Code::XY, CScanKind::XY)}},
    {Code::XY,
     PageResult::Back,
     {Close, CScan(Id::ProbeLocation, Code::XYProbeLocation, CScanKind::XY)}},
    {Code::XY, PageResult::Next, {Hide, RecordedCScan(Id::CScanXYPP, Code::XYPP, CScanKind::XY)}},
    {Code::XYPP, CScanResult::ToLiveScan, {Close, Return(Id::CScanXY)}},
    {Code::XYPP, CScanResult::ToBrowser, {Close, Browser}},

    // Floor map
    {Code::FloorMapChannel, StageResult::Back, {Close, CScanMenu}},
    {Code::FloorMapChannel,
     StageResult::Next,
     {{Action::CheckFloorMap}, Close, Open(Id::FloorMapSettings, Code::FloorMapSettings)}},
    {Code::FloorMapSettings, PageResult::Back, {Close, FloorMapChannel}},
    {Code::FloorMapSettings,
     PageResult::Next,
     {Close, CScan(Id::ProbeLocation, Code::FloorMapProbeLocation, CScanKind::FloorMap)}},
    {Code::FloorMapProbeLocation,
     PageResult::Back,
     {Close, Open(Id::FloorMapSettings, Code::FloorMapSettings)}},
    {Code::FloorMapProbeLocation,
     PageResult::Next,
     {Close, CScan(Id::CScanFloorMap, Code::FloorMap, CScanKind::FloorMap)}},
    {Code::FloorMap,
     PageResult::Back,
     {Close, CScan(Id::ProbeLocation, Code::FloorMapProbeLocation, CScanKind::FloorMap)}},
    {Code::FloorMap,
     PageResult::Next,
     {Hide, RecordedCScan(Id::CScanFloorMapPP, Code::FloorMapPP, CScanKind::FloorMap)}},
    {Code::FloorMapPP, CScanResult::ToLiveScan, {Close, Return(Id::CScanFloorMap)}},
    {Code::FloorMapPP, CScanResult::ToBrowser, {Close, Browser}},

    // Motorised XY C-scan
    {Code::MotorXYChannel, StageResult::Back, {Close, SingleEncoder, CScanMenu}},
    {Code::MotorXYChannel,
     StageResult::Next,
     {CheckCScan, Close, Open(Id::MotorXYSettings, Code::MotorXYSettings)}},
    {Code::MotorXYSettings, PageResult::Back, {Close, MotorXYChannel}},
    {Code::MotorXYSettings,
     PageResult::Next,
     {Close, Calibration(CalibrationKind::MotorScan, File::Motor),
      Open(Id::MotorStrategy, Code::MotorStrategy)}},
    {Code::MotorStrategy,
     PageResult::Back,
     {Close, Open(Id::MotorXYSettings, Code::MotorXYSettings)}},
    {Code::MotorStrategy,
     PageResult::Next,
     {Close, CScan(Id::CScanXY, Code::MotorXY, CScanKind::MotorXY)}},
    {Code::MotorXY, PageResult::Back, {Close, Open(Id::MotorStrategy, Code::MotorStrategy)}},
    {Code::MotorXY,
     PageResult::Next,
     {Hide, RecordedCScan(Id::CScanXYPP, Code::MotorXYPP, CScanKind::MotorXY)}},
    {Code::MotorXYPP, CScanResult::ToLiveScan, {Close, Return(Id::CScanXY)}},
    {Code::MotorXYPP, CScanResult::ToBrowser, {Close, Browser}},

    // Browser
    {Code::Browser, BrowserResult::Exit, {CloseWindows, Close, {Action::EndProgram}}},
    {Code::Browser, BrowserResult::OpenFile, {{Action::OpenFile}}},
    {Code::Browser, BrowserResult::Instrument, {Close, MainMenu}},
    {Code::BrowserNewWindow, AnyResult, {{Action::OpenWindow}}},
};

} // namespace

CalibrationKind CalibrationForInstrument(CalibrationKind kind) {
    const bool timed =
        kind == CalibrationKind::LineScan && CurrentInstrument().HardwareGeneration >= 2;
    return timed ? CalibrationKind::TimedLineScan : kind;
}

std::span<const NavigationRow> NavigationTable() {
    return Rows;
}

const NavigationRow* FindNavigationRow(ScreenCode code, int result) {
    const auto found = std::ranges::find_if(Rows, [=](const NavigationRow& row) {
        return row.Code == code && (row.Result == result || row.Result == NavigationRow::AnyResult);
    });
    return found == Rows.end() ? nullptr : &*found;
}
