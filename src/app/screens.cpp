#include "app/screens.h"

#include "app/browser.h"
#include "foundation/language.h"
#include "foundation/logger.h"
#include "foundation/path_functions.h"
#include "foundation/result_info.h"
#include "ui/message_box.h"
#include "ui/theme.h"
#include "views/bscan/bscan_post_dialog.h"

#include <QApplication>

template <class Screen>
static std::unique_ptr<CBaseDialog> Make() {
    return std::make_unique<Screen>();
}

const ScreenTable& Screens() {
    static const ScreenTable table{
        {ScreenId::Browser, Make<CPPBrowser>},
        {ScreenId::BScanPP, Make<CBScanPPDlg>},
    };
    return table;
}

const std::set<ScreenId>& ScreensToCome() {
    using enum ScreenId;
    static const std::set<ScreenId> screens{
        MainMenu,
        ScansMenu,
        ModeMenu,
        Settings,
        InterfaceSettings,
        DisplaySettings,
        AScanColors,
        Brightness,
        Encoders,
        AirborneVelocity,
        ScanSettings,
        Channel,
        BScan,
        Abi,
        Tofd,
        FieldSweep,
        HRBScan,
        MultiAScan,
        FDBScan,
        MultiAScanInspection,
        CScanXY,
        CScanFloorMap,
        XYSettings,
        ProbeLocation,
        FloorMapSettings,
        LinearEncoder,
        MotorStrategy,
        MotorXYSettings,
        AbiPP,
        TofdPP,
        FieldSweepPP,
        HRBScanPP,
        MultiAScanPP,
        MultiStripPP,
        FDBScanPP,
        FFTStripPP,
        CScanXYPP,
        AScanLogic,
        CScanFloorMapPP,
        TimeOfFlight,
        PeakSettings,
        FFTLogSettings,
        GainStep,
        ProtocolChoice,
        PrinterChoice,
        StripsOrientation,
    };
    return screens;
}

void TellNotAvailable(QWidget* owner) {
    ModalMessageBox(owner, LangText(2100), MessageIcon::Information);
}

/// The outcome of OpenFile, which may come before or after the window is shown.
static void OnFileOpened(CBaseDialog* window, ResultCode result) {
    if (result == ResultCode::Ok)
        return;
    const QString path = dynamic_cast<IScreen*>(window)->Setup().Path;
    Logger().Log(CLogger::LevelWarning, path + QLatin1String(": ") + GetResultText(result, true));
    const QPointer<CBaseDialog> guard(window);
    if (result != ResultCode::Cancelled)
        ModalMessageBox(window->isVisible() ? window : QApplication::activeWindow(),
                        GetFileNameFromPath(path) + QLatin1String("\n") + GetResultText(result));
    if (guard)
        guard->deleteLater();
}

CBaseDialog* OpenScreen(const ScreenTable& screens, ScreenId id, const ScreenSetup& setup) {
    const auto found = screens.find(id);
    if (found == screens.end()) {
        TellNotAvailable(QApplication::activeWindow());
        return nullptr;
    }
    std::unique_ptr<CBaseDialog> window = found->second();
    auto& screen = dynamic_cast<IScreen&>(*window);
    screen.SetUp(setup);
    window->setAttribute(Qt::WA_DeleteOnClose);

    // The reader of a file may end before OpenFile returns, or much later.
    struct Outcome {
        bool Returned = false;
        ResultCode Result = ResultCode::Ok;
    };
    const auto outcome = std::make_shared<Outcome>();
    const QPointer<CBaseDialog> guard(window.get());
    screen.OpenFile([outcome, guard](ResultCode result) {
        if (!outcome->Returned)
            outcome->Result = result;
        else if (guard)
            OnFileOpened(guard, result);
    });
    outcome->Returned = true;
    CBaseDialog* opened = window.release(); // deletes itself when it is closed
    if (outcome->Result != ResultCode::Ok) {
        OnFileOpened(opened, outcome->Result);
        return nullptr;
    }
    opened->show();
    return opened;
}

void RunMenuDialog(const ScreenTable& screens, ScreenId id, QWidget* owner) {
    const auto found = screens.find(id);
    if (found == screens.end())
        return TellNotAvailable(owner);
    const std::unique_ptr<CBaseDialog> dialog = found->second();
    dialog->setParent(owner, dialog->windowFlags());
    dialog->DoModal();
}

/// The top-level windows that are screens and in use.
static std::vector<CBaseDialog*> OpenScreens() {
    std::vector<CBaseDialog*> screens;
    for (QWidget* widget : QApplication::topLevelWidgets())
        if (auto* window = qobject_cast<CBaseDialog*>(widget); dynamic_cast<IScreen*>(window))
            screens.push_back(window);
    return screens;
}

std::vector<CBaseDialog*> FileWindows() {
    std::vector<CBaseDialog*> windows = OpenScreens();
    std::erase_if(windows, [](CBaseDialog* window) {
        return !window->isVisible() || dynamic_cast<IScreen*>(window)->Setup().Code != 0;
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
