#include "app/menus.h"

#include "app/navigation_table.h"
#include "app/screens.h"
#include "app/settings_menu.h"
#include "app/theme_choice.h"
#include "foundation/language.h"
#include "link/encoder_list.h"
#include "link/instrument_link.h"
#include "model/channel/channel_list.h"
#include "platform/station.h"
#include "setup/encoders/encoder_settings.h"
#include "setup/encoders/splitter_test.h"
#include "setup/preference_dialogs.h"
#include "ui/message_box.h"

namespace Menus {

static MenuAction Run(ScreenId dialog) {
    return [dialog](CMenuScreen& menu) { RunMenuDialog(Screens(), dialog, &menu); };
}

/// Leaves the menu for a screen that has nothing to show without the instrument.
static MenuAction LeaveConnected(int result) {
    return [result](CMenuScreen& menu) {
        if (InstrumentLink().IsConnected())
            LeaveScreen(&menu, result);
        else
            TellNotConnected(&menu);
    };
}

/// A kind of line scan begins when the instrument is ready for it.
static MenuAction Scan(CalibrationFile file, int result) {
    return [=](CMenuScreen& menu) {
        menu.Calibrate(CalibrationForInstrument(CalibrationKind::LineScan), file,
                       [&menu, result] { LeaveScreen(&menu, result); });
    };
}

static void SetUpExternalTrigger(CMenuScreen& menu) {
    menu.Calibrate(
        CalibrationKind::Trigger, CalibrationFile::Trigger,
        [&menu] { Run(ScreenId::ExternalTrigger)(menu); }, true);
}

static void ChooseProtocol(CMenuScreen& menu) {
    if (CurrentStation().IsInstrument)
        LeaveScreen(&menu, OperationResult::Protocol);
    else
        ModalMessageBox(&menu, LangText(Text::TurboModeOnlyOnInstrument));
}

static void CalibrateZero(CMenuScreen& menu) {
    if (!InstrumentLink().IsConnected())
        return;
    const auto ready = [&menu] {
        const ActiveScreenScope firstChannel(&menu, {1});
        CPulrec& channel = GetActivePulrec();
        channel.At(Param::Gain).SetValue(0);
        channel.At(Param::PulserMode).SetValue(1);
        channel.At(Param::Display).SetValue(ValueOf(DisplayMode::RF));
        // It may have been changed since connecting; data of another logic is refused.
        InstrumentLink().SendAScanLogic(channel.ChannelNumber, channel.AScanLogic);
        RunMenuDialog(Screens(), ScreenId::ZeroCalibration, &menu);
    };
    menu.Calibrate(CalibrationKind::AScans, CalibrationFile::Main, ready, true);
}

MenuTable Operate() {
    const auto hasTwo = [] { return CurrentInstrument().ChannelCount >= 2; };
    return {Text::Operate,
            {{Text::PulserReceiver, LeaveConnected(OperateResult::Channel)},
             {Text::ScanTypes, LeaveWith(OperateResult::Scans)},
             {Text::CScans, LeaveWith(OperateResult::CScans)},
             {Text::MultiChannelSettings, LeaveConnected(OperateResult::TwoChannels), hasTwo},
             {Text::Back, LeaveWith(OperateResult::Back)}}};
}

MenuTable Scans() {
    return {
        .Caption = Text::ScanTypes,
        .Entries = {{Text::BScan, Scan(CalibrationFile::BScan, ScansResult::BScan)},
                    {Text::TofdScan, Scan(CalibrationFile::Tofd, ScansResult::Tofd)},
                    {Text::MultiAScan, Scan(CalibrationFile::MultiAScan, ScansResult::MultiAScan)},
                    {Text::FdbScan, Scan(CalibrationFile::FDBScan, ScansResult::FDBScan)},
                    {Text::Back, LeaveWith(ScansResult::Back)}},
        .OnOpen = [] { EncoderList().AssignToAxis(QStringLiteral("Default"), 1); }};
}

MenuTable CScans() {
    return {Text::CScans,
            {{Text::XyCScan, LeaveConnected(CScanMenuResult::XY)},
             {Text::FloorMapCScan, LeaveConnected(CScanMenuResult::FloorMap)},
             {Text::LinearEncoder, LeaveConnected(CScanMenuResult::LinearEncoder)},
             {Text::MotorizedXyCScan, LeaveConnected(CScanMenuResult::MotorXY)},
             {Text::Back, LeaveWith(CScanMenuResult::Back)}}};
}

MenuTable Settings() {
    const auto hasPrinter = [] { return CurrentStation().LocalPrinters > 0; };
    const auto onInstrument = [] { return CurrentStation().IsInstrument; };
    const auto hardware = [] {
        return CurrentInstrument().IsType9() ? QStringLiteral("Pelvista - LF") : QString();
    };
    return {.Caption = Text::Settings,
            .Entries = {{Text::DisplaySettings, LeaveWith(SettingsResult::Display)},
                        {Text::OperationSettings, LeaveWith(SettingsResult::Operation)},
                        {Text::Encoders, LeaveWith(SettingsResult::Encoders)},
                        {Text::SelectPrinter, Run(ScreenId::PrinterChoice), {}, hasPrinter},
                        {Text::ExternalTrigger, SetUpExternalTrigger, onInstrument},
                        {Text::Back, LeaveWith(SettingsResult::Back)}},
            .Heading = BuildVersionText,
            .Footing = hardware,
            .ServiceKeys = {InstrumentKey::F8, InstrumentKey::F12, InstrumentKey::F9},
            .Service = CalibrateZero};
}

template <class Dialog>
static void RunOver(CMenuScreen& menu) {
    Dialog(&menu).DoModal();
}

MenuTable Encoders() {
    const auto connected = [] { return InstrumentLink().IsConnected(); };
    return {Text::Encoders,
            {{Text::EncoderSettings, RunOver<CEncSettings>, {}, connected},
             {Text::Increment, RunOver<CIncrementDlg>},
             {Text::XyEncoder, LeaveWith(PageResult::Next)},
             {Text::Back, LeaveWith(PageResult::Back)},
             {Text::EncoderSplitter, RunOver<CDLG_EncoderSplitterTest>, {}, connected}}};
}

MenuTable Operation() {
    return {Text::OperationSettings,
            {{Text::AScanForming, LeaveWith(OperationResult::AScanLogic)},
             {Text::TimeOfFlightDecimals, LeaveWith(OperationResult::TimeOfFlight)},
             {Text::StandardLevel, LeaveWith(OperationResult::Peak)},
             {Text::FftLogRange, LeaveWith(OperationResult::FFTLog)},
             {Text::GainStep, LeaveWith(OperationResult::GainStep)},
             {Text::TurboMode, ChooseProtocol},
             {Text::Back, LeaveWith(OperationResult::Back)}}};
}

MenuTable Display() {
    return {Text::DisplaySettings,
            {{Text::AScanColors, LeaveWith(DisplayResult::AScanColors)},
             {Text::InterfaceColors, LeaveWith(DisplayResult::Colors)},
             {Text::StripsOrientationButton, Run(ScreenId::StripsOrientation)},
             {Text::SegmentColors, Run(ScreenId::SegmentColors)},
             {Text::InternationalSettings, LeaveWith(DisplayResult::Interface)},
             {Text::Brightness, LeaveWith(DisplayResult::Brightness)},
             {Text::Back, LeaveWith(DisplayResult::Back)}}};
}

MenuTable Colors() {
    return {Text::InterfaceColors,
            {{Text::ChooseThemeFile, [](CMenuScreen& menu) { ChooseThemeFile(&menu); }},
             {Text::BuiltInColors, [](CMenuScreen&) { UseBuiltInColors(); }},
             {Text::Back, LeaveWith(PageResult::Back)}}};
}

MenuTable Interface() {
    return {Text::InternationalSettings,
            {{Text::Language, RunOver<CLangDlg>},
             {Text::MeasurementUnit, RunOver<CMUDialog>},
             {Text::Back, LeaveWith(PageResult::Back)}}};
}

} // namespace Menus
