#include "app/screens.h"

#include "app/browser.h"
#include "app/main_menu.h"
#include "app/menus.h"
#include "app/protocol_dialog.h"
#include "ascan/ascan_col_dlg.h"
#include "ascan/ascan_logic_dialog.h"
#include "foundation/language.h"
#include "foundation/logger.h"
#include "foundation/path_functions.h"
#include "foundation/result_info.h"
#include "report/print_dialogs.h"
#include "setup/cscan/airborne_velocity_page.h"
#include "setup/cscan/floor_map_page.h"
#include "setup/cscan/linear_encoder_page.h"
#include "setup/cscan/motor_settings_page.h"
#include "setup/cscan/motor_strategy_page.h"
#include "setup/cscan/probe_monitor_page.h"
#include "setup/cscan/xy_settings_page.h"
#include "setup/devices/trigger_dialog.h"
#include "setup/multi_ascan/multi_ascan_dialog.h"
#include "setup/preference_dialogs.h"
#include "setup/pulser/pulrec_dlg.h"
#include "setup/two_channels/file_chooser.h"
#include "setup/two_channels/multi_channel_dialog.h"
#include "setup/zero_calibration.h"
#include "ui/brightness.h"
#include "ui/message_box.h"
#include "ui/screen_tools.h"
#include "ui/theme.h"
#include "ui/zoom.h"
#include "views/bscan/live_bscan.h"
#include "views/bscan/recorded_bscan.h"
#include "views/cscan/live/live_cscan.h"
#include "views/cscan/screen/recorded_cscan.h"
#include "views/scan/recorded_screen.h"
#include "views/scan/segment_colors_dialog.h"
#include "views/strips/fft/recorded_fdb.h"
#include "views/strips/fft/recorded_fft.h"
#include "views/strips/live/live_fdb.h"
#include "views/strips/multi/live_multi_ascan.h"
#include "views/strips/multi/recorded_multi_ascan.h"
#include "views/tofd/screen/live_tofd.h"
#include "views/tofd/screen/recorded_tofd.h"

#include <QApplication>
#include <QPointer>
#include <QScreen>
#include <QTimer>
#include <QWindow>

template <class Screen>
static std::unique_ptr<CBaseDialog> Make() {
    return std::make_unique<Screen>();
}

template <MenuTable (&Table)()>
static std::unique_ptr<CBaseDialog> MakeMenu() {
    return std::make_unique<CMenuScreen>(Table());
}

const ScreenTable& Screens() {
    static const ScreenTable table{
        {ScreenId::Browser, Make<CPPBrowser>},
        {ScreenId::MainMenu, Make<CMainMenu>},
        {ScreenId::OperateMenu, MakeMenu<Menus::Operate>},
        {ScreenId::ScansMenu, MakeMenu<Menus::Scans>},
        {ScreenId::CScanMenu, MakeMenu<Menus::CScans>},
        {ScreenId::Settings, MakeMenu<Menus::Settings>},
        {ScreenId::Encoders, MakeMenu<Menus::Encoders>},
        {ScreenId::ExternalTrigger, Make<CDLG_ExternalTrigger>},
        {ScreenId::OperationMenu, MakeMenu<Menus::Operation>},
        {ScreenId::DisplaySettings, MakeMenu<Menus::Display>},
        {ScreenId::ColorMenu, MakeMenu<Menus::Colors>},
        {ScreenId::InterfaceSettings, MakeMenu<Menus::Interface>},
        {ScreenId::ProtocolChoice, Make<CDLG_ProtocolSelect>},
        {ScreenId::AScanColors, Make<CAscanColDlg>},
        {ScreenId::Brightness, Make<CDLG_BrightnessAdjuster>},
        {ScreenId::SegmentColors, Make<CDLG_SegmentColorsManager>},
        {ScreenId::Channel, Make<CPulrecDlg>},
        {ScreenId::BScan, Make<CBScanDialog>},
        {ScreenId::ChannelChooser, Make<CDLG_MultiChFileSel>},
        {ScreenId::TwoChannels, Make<CDLG_MultiChannel>},
        {ScreenId::MultiAScan, Make<CDLG_MultiAscan>},
        {ScreenId::AirborneVelocity, Make<CDLG_AirborneVelocity>},
        {ScreenId::XYSettings, Make<CDLG_XYSettings>},
        {ScreenId::FloorMapSettings, Make<CDLG_FloorMapSettings>},
        {ScreenId::ProbeLocation, Make<CDLG_ProbeLocationMonitor>},
        {ScreenId::LinearEncoder, Make<CDLG_CXYEncoderLinearSettings>},
        {ScreenId::MotorXYSettings, Make<CDLG_MotorXYSettings>},
        {ScreenId::MotorStrategy, Make<CDLG_MotorXyScanningStrategy>},
        {ScreenId::BScanPP, Make<CBScanPPDlg>},
        {ScreenId::CScanXY, Make<CDLGT_CScan>},
        {ScreenId::CScanFloorMap, Make<CDLGT_CScan>},
        {ScreenId::CScanXYPP, Make<CDLGT_CScanPP>},
        {ScreenId::CScanFloorMapPP, Make<CDLGT_CScanPP>},
        {ScreenId::Tofd, Make<CTOFDDlg>},
        {ScreenId::TofdPP, Make<CTOFDPPDlg>},
        {ScreenId::MultiStrip, Make<CDLG_MultiStrip>},
        {ScreenId::FDBScan, Make<CDLG_FDBScan>},
        {ScreenId::MultiStripPP, Make<CDLG_MultiStripPP>},
        {ScreenId::MultiAScanInspection, Make<CDLG_MAInsp>},
        {ScreenId::MultiAScanPP, Make<CDLG_MultiAScanPP>},
        {ScreenId::FDBScanPP, Make<CDLG_FDBScanPP>},
        {ScreenId::FFTStripPP, Make<CDLG_FFTStripPP>},
        {ScreenId::AScanLogic, Make<CDLG_AScanLogic>},
        {ScreenId::PrinterChoice, Make<CPrintSelDlg>},
        {ScreenId::TimeOfFlight, Make<CDLG_TOFSettings>},
        {ScreenId::PeakSettings, Make<CDLG_PeakSettings>},
        {ScreenId::GainStep, Make<CDLG_GainStep>},
        {ScreenId::FFTLogSettings, Make<CDLG_FFTLog_Settings>},
        {ScreenId::StripsOrientation, Make<CDLG_StripsOrentationSettings>},
        {ScreenId::ZeroCalibration, Make<CZeroCalib>},
    };
    return table;
}

/// The top-level windows that are screens.
static std::vector<CBaseDialog*> OpenScreens() {
    std::vector<CBaseDialog*> screens;
    for (QWidget* widget : QApplication::topLevelWidgets())
        if (auto* window = qobject_cast<CBaseDialog*>(widget); dynamic_cast<IScreen*>(window))
            screens.push_back(window);
    return screens;
}

/// Several files lie like cards, so that each can be seen, and have nearly the letters of a screen
/// that fills the display. One that takes the place of its live screen is as large as that.
static void PlaceWindow(CBaseDialog* window) {
    if (window->testAttribute(Qt::WA_Moved))
        return;
    constexpr int step = 24, steps = 8;
    constexpr double cardShare = 0.85;
    window->setScreen(dynamic_cast<IScreen*>(window)->Setup().Monitor);
    const QRect screen = window->screen()->availableGeometry();
    if (window->IsResizable())
        window->resize((window->size() * std::max(ZoomFor(screen.size() * cardShare), 1.0))
                           .boundedTo(RoomFor(*window)));
    window->CentreWindow();
    const int offset = step * (int(FileWindows().size()) % steps);
    const QSize room = (screen.size() - window->size()).expandedTo({0, 0});
    window->move(std::clamp(window->x() + offset, screen.x(), screen.x() + room.width()),
                 std::clamp(window->y() + offset, screen.y(), screen.y() + room.height()));
    if (const auto* recorded = qobject_cast<CRecordedScreen*>(window);
        recorded && recorded->Setup().Mode == CScanResult::ToLiveScan)
        FillDisplay(*window);
}

/// A window whose file is still being read is open, but not to be seen: most files are there in a
/// moment, and one that fails leaves no trace.
static void ShowOnScreen(CBaseDialog* window) {
    if (!window->isVisible() || !window->testAttribute(Qt::WA_DontShowOnScreen))
        return;
    window->hide();
    window->setAttribute(Qt::WA_DontShowOnScreen, false);
    PlaceWindow(window);
    // A new surface: with the one that was open unseen, Qt may take the window to be in the corner
    // of the screen, and opens its menus there.
    window->windowHandle()->destroy();
    window->show();
    window->activateWindow();
}

static void OnFileOpened(CBaseDialog* window, ResultCode result) {
    if (result == ResultCode::Ok)
        return ShowOnScreen(window);
    const ScreenSetup& setup = dynamic_cast<IScreen*>(window)->Setup();
    const QString path = setup.Path;
    // Only a step of the navigation brings the live screen back that has opened it.
    if (setup.Mode == CScanResult::ToLiveScan && window->isVisible()) {
        ShowOnScreen(window);
        TellFailure(window, LangText(Text::FileNotOpened), path, result);
        return LeaveScreen(window, StageResult::Back);
    }
    window->hide();
    window->deleteLater(); // its reader is just calling
    TellFailure(NavigationScreen(), LangText(Text::FileNotOpened), path, result);
}

CBaseDialog* OpenScreen(const ScreenTable& screens, ScreenId id, const ScreenSetup& setup) {
    CBaseDialog* window = screens.at(id)().release();
    window->setAttribute(Qt::WA_DeleteOnClose); // from here on it owns itself
    // Desktops keep a dialog without an owner above the program's other windows.
    window->setWindowFlag(Qt::Dialog, false);
    // Else Plasma takes the browser for the window of a file when it opens it again after a login.
    window->setWindowRole(QString::number(int(id)));
    auto& screen = dynamic_cast<IScreen&>(*window);
    screen.SetUp(setup);

    // The reader may end before OpenFile returns, or much later.
    const auto result = std::make_shared<std::optional<ResultCode>>();
    const auto returned = std::make_shared<bool>(false);
    screen.OpenFile([=, guard = QPointer(window)](ResultCode code) {
        *result = code;
        if (*returned && guard)
            OnFileOpened(guard, code);
    });
    *returned = true;
    if (result->value_or(ResultCode::Ok) != ResultCode::Ok) {
        OnFileOpened(window, **result);
        return nullptr;
    }
    if (!*result) {
        window->setAttribute(Qt::WA_DontShowOnScreen);
        QTimer::singleShot(150, window, [window] { ShowOnScreen(window); });
    } else {
        PlaceWindow(window);
    }
    window->show();
    window->activateWindow(); // a second click may have given the keys to the bare desktop
    return window;
}

void RunMenuDialog(const ScreenTable& screens, ScreenId id, QWidget* owner) {
    const std::unique_ptr<CBaseDialog> dialog = screens.at(id)();
    dialog->setParent(owner, dialog->windowFlags());
    dialog->DoModal();
}

CBaseDialog* NavigationScreen() {
    for (CBaseDialog* screen : OpenScreens())
        if (screen->isVisible() &&
            dynamic_cast<IScreen*>(screen)->Setup().Code != ScreenCode::OwnWindow)
            return screen;
    return nullptr;
}

std::vector<CBaseDialog*> FileWindows() {
    std::vector<CBaseDialog*> windows = OpenScreens();
    std::erase_if(windows, [](CBaseDialog* window) {
        return !window->isVisible() ||
               dynamic_cast<IScreen*>(window)->Setup().Code != ScreenCode::OwnWindow;
    });
    return windows;
}

void ShowLanguageEverywhere() {
    ApplyThemeToApplication(); // a language has its own fonts
    for (QWidget* widget : QApplication::topLevelWidgets()) {
        QEvent change(QEvent::LanguageChange);
        QApplication::sendEvent(widget, &change);
    }
    for (CBaseDialog* window : OpenScreens())
        dynamic_cast<IScreen*>(window)->OnLanguageChanged();
}

void ShowUnitEverywhere() {
    for (CBaseDialog* window : OpenScreens()) {
        dynamic_cast<IScreen*>(window)->OnUnitChanged();
        window->update();
    }
}
