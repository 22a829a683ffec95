#include "app/navigation.h"

#include "app/file_types.h"
#include "foundation/language.h"
#include "foundation/logger.h"
#include "link/instrument_connection.h"
#include "link/instrument_startup.h"
#include "model/channel/channel_list.h"
#include "model/preferences.h"
#include "platform/power_off.h"
#include "platform/station.h"
#include "ui/file_work.h"
#include "ui/modal.h"
#include "ui/modeless_notice.h"
#include "ui/picker.h"
#include "ui/theme.h"

#include <QApplication>
#include <QLabel>

using namespace std::chrono_literals;

static void ShowRates(const QString& text) {
    auto* active = dynamic_cast<QWidget*>(InstrumentConnection()->ActiveScreen().Get());
    if (QWidget* screen = active ? active : NavigationScreen())
        screen->window()->setWindowTitle(text);
}

CNavigation::CNavigation(const ScreenTable& screens) : m_screens(screens) {
    m_timer.setSingleShot(true);
    m_timer.setInterval(10ms);
    connect(&m_timer, &QTimer::timeout, this, &CNavigation::OnTimer);
    if (const CInstrumentConnection* connection = InstrumentConnection()) {
        connect(connection, &CInstrumentConnection::ConnectionLost, this,
                &CNavigation::TellInstrumentTrouble, Qt::QueuedConnection);
        connect(
            connection, &CInstrumentConnection::PulserReset, this,
            [this] { TellInstrumentTrouble(LangText(Text::PulserAlarmReset)); },
            Qt::QueuedConnection);
        connect(connection, &CInstrumentConnection::RatesMeasured, this, ShowRates);
    }
}

CNavigation::~CNavigation() {
    m_ended = true;
    for (const OpenedScreen& screen : m_opened)
        delete screen.Window;
}

void CNavigation::CloseAllScreens() {
    m_ended = true;
    m_timer.stop();
    for (CBaseDialog* window : FileWindows())
        CloseScreen(window);
    for (const OpenedScreen& screen : m_opened)
        CloseScreen(screen.Window);
}

void CNavigation::OpenBrowser() {
    m_scanStage = ScanStage::Browser;
    Open(ScreenId::Browser, {.Code = ScreenCode::Browser});
}

void CNavigation::OpenMainMenu() {
    Open(ScreenId::MainMenu, {.Code = ScreenCode::MainMenu});
}

void CNavigation::TellInstrumentTrouble(const QString& message) {
    if (m_result >= 0) // the next screen tells it
        return QTimer::singleShot(20ms, this, [=, this] { TellInstrumentTrouble(message); });
    CBaseDialog* screen = NavigationScreen();
    if (!screen)
        return;
    screen->setEnabled(true); // it may have been waiting for the instrument
    const CNoticeBox* notice =
        TellDeviceNews(screen, {.Text = message, .Icon = MessageIcon::Error});
    if (!notice)
        return;
    const auto tellAgain = connect(
        notice, &QObject::destroyed, this, [=, this] { TellInstrumentTrouble(message); },
        Qt::QueuedConnection); // its screen has taken it away unread
    connect(notice, &QDialog::finished, this, [tellAgain] { disconnect(tellAgain); });
}

void CNavigation::Navigate(QWidget* screen, ScreenCode code, int result) {
    if (result < 0 || m_result >= 0 || m_ended) {
        Logger().Warning("The request (%d, %d) was dropped", int(code), result);
        if (screen && screen != m_sender)
            screen->setEnabled(true);
        return;
    }
    m_code = code;
    m_result = result;
    m_sender = screen;
    const auto* sender = dynamic_cast<IScreen*>(screen);
    m_senderFile = sender ? sender->FilePath() : QString();
    if (screen)
        m_senderMonitor = screen->screen();
    m_timer.start();
}

void CNavigation::OnTimer() {
    if (HasModalDialog(m_sender)) // a lost connection doesn't wait for an answer
        return AfterDialogs(m_sender, [this] { OnTimer(); });
    const NavigationRow* row = FindNavigationRow(m_code, m_result);
    if (!row)
        Logger().Warning("Nothing follows (%d, %d)", int(m_code), m_result);
    const bool left = row && Carry(*row);
    if (!left && m_sender)
        m_sender->setEnabled(true);
    m_result = -1;
    if (const auto afterwards = std::exchange(m_afterwards, nullptr))
        afterwards();
    EnsureVisibleWindow();
}

/// False when the screen that asked stays in use.
bool CNavigation::Carry(const NavigationRow& row) {
    if (m_sender)
        m_sender->setEnabled(true); // it may own a message; screens disable themselves
    for (const NavigationAction& action : row.Actions)
        if (!Do(action))
            return false;
    return true;
}

bool CNavigation::Do(const NavigationAction& action) {
    CAppPreferences& preferences = GetAppPreferences();
    switch (action.What) {
    case NavigationAction::Close:
        CloseScreen(m_sender);
        break;
    case NavigationAction::Hide:
        m_sender->hide();
        break;
    case NavigationAction::Open: {
        if (action.Screen == ScreenId::Browser) {
            OpenBrowser();
            break;
        }
        const ScreenOpening& opening = action.Opening;
        Open(action.Screen, {.Code = opening.Code,
                             .Path = opening.File == FileOf::Sender ? m_senderFile : QString(),
                             .Mask = opening.Mask,
                             .Kind = opening.Kind,
                             .Mode = opening.Mode});
        break;
    }
    case NavigationAction::Return:
        Return(action.Screen);
        break;
    case NavigationAction::RunDialog:
        m_afterwards = [this, id = action.Screen] { RunMenuDialog(m_screens, id, m_sender); };
        return false;
    case NavigationAction::OpenFile:
        OpenSelectedFile(false);
        break;
    case NavigationAction::OpenWindow:
        OpenSelectedFile(true);
        return false;
    case NavigationAction::CloseWindows:
        return CloseFileWindows();
    case NavigationAction::PowerOff:
        PowerOff();
        break;
    case NavigationAction::EndProgram:
        m_ended = true;
        emit Ended();
        break;
    case NavigationAction::CheckCScan:
        return IsReadyForCScan();
    case NavigationAction::CheckFloorMap:
        return IsReadyForFloorMap();
    case NavigationAction::EnterStage:
        m_scanStage = ScanStage(action.Number);
        break;
    case NavigationAction::LoadSettings:
        LoadScanTypeSettings(QLatin1String(action.Text));
        GetActivePulrec().DgsAllowed = action.Number == 0;
        break;
    case NavigationAction::Tofd:
        GetActivePulrec().SetParamValue(Param::TofdMode, float(action.Number));
        GetActivePulrec().UpdateFftLimits(); // other samples of the spectrum are shown
        break;
    case NavigationAction::FirstChannel:
        if (CChannelSettingsEntry* first = ChannelList() ? ChannelList()->GetChannel(1) : nullptr)
            first->Channel = 1;
        break;
    case NavigationAction::SavePreferences:
        preferences.Save();
        break;
    case NavigationAction::Log:
        Logger().Info("%s", action.Text);
        break;
    default:
        DoInstrument(action);
    }
    return true;
}

void CNavigation::DoInstrument(const NavigationAction& action) {
    CInstrumentConnection* connection = InstrumentConnection();
    if (!connection)
        return;
    CInstrumentLink& link = connection->Link();
    switch (action.What) {
    case NavigationAction::Calibration:
        connection->CalibrationFiles().SendCalibrationToInstrument(
            CalibrationForInstrument(CalibrationKind(action.Number)),
            CalibrationFile(action.Second));
        break;
    case NavigationAction::StopStreaming:
        link.SetDataStreaming(false);
        break;
    case NavigationAction::BlockSending:
        link.SetSendBlocked(action.Number);
        break;
    case NavigationAction::EncoderMode:
        link.SendEncoderMode(action.Number);
        break;
    case NavigationAction::TrackingMode:
        link.SendTrackingMode(action.Number);
        break;
    case NavigationAction::MotorReady:
        link.SendCommand4132();
        break;
    case NavigationAction::Disconnect:
        if (CInstrumentStartup* startup = Provide<CInstrumentStartup>::Current())
            startup->Abort();
        break;
    default:
        break;
    }
}

void CNavigation::Tell(const QString& text) {
    m_afterwards = [=, this] { ModalMessageBox(m_sender, text); };
}

// --- Conditions

bool CNavigation::IsReadyForCScan() {
    const CPulrec& channel = GetActivePulrec();
    QString reason;
    if (channel.GetDisplayMode() == DisplayMode::Spectrum)
        reason = QLatin1String("XY ") + LangText(Text::NoScanInFft);
    else if (channel.GetParamInt(Param::Angle) != 0)
        reason = LangText(Text::AngleMustBeZero);
    else if (!channel.IsGateInRange(0) || channel.GetParamFloat(Param::aWidth) <= 0)
        reason = LangText(Text::GateAMustBeVisible);
    if (!reason.isEmpty())
        Tell(reason);
    return reason.isEmpty();
}

bool CNavigation::IsReadyForFloorMap() {
    if (GetActivePulrec().GetDisplayMode() == DisplayMode::FullWave)
        return true;
    Tell(LangText(Text::DisplayMustBeFullWave));
    return false;
}

// --- Screens

CBaseDialog* CNavigation::Open(ScreenId id, ScreenSetup setup) {
    // C-scans know their own folders; that of their channel is for its settings.
    setup.Scan = setup.Kind == CScanKind::None ? m_scanStage : ScanStage::None;
    setup.Monitor = m_senderMonitor;
    std::erase_if(m_opened, [](const OpenedScreen& screen) { return !screen.Window; });
    CBaseDialog* window = OpenScreen(m_screens, id, setup);
    if (!window)
        return nullptr;
    m_opened.push_back({id, window});
    // However it goes away: the operator is left with a window.
    connect(window, &QObject::destroyed, this,
            [this] { QTimer::singleShot(0ms, this, &CNavigation::EnsureVisibleWindow); });
    return window;
}

/// At once and for good: its destructor writes the settings that the next screen reads. It is
/// hidden while it is still whole, since that ends picks and moves the focus.
void CNavigation::CloseScreen(QWidget* screen) {
    if (!screen)
        return;
    screen->hide();
    delete screen;
}

void CNavigation::Return(ScreenId id) {
    for (const OpenedScreen& screen : m_opened) {
        if (screen.Id != id || !screen.Window)
            continue;
        screen.Window->setEnabled(true);
        screen.Window->show();
        screen.Window->activateWindow();
        return;
    }
}

void CNavigation::OpenSelectedFile(bool ownWindow) {
    const QString path = m_senderFile;
    const FileType* type = FindFileType(path);
    if (!type)
        return;
    if (type->Screen == ScreenId::None) {
        m_afterwards = [=, this] {
            TellFailure(m_sender, LangText(Text::FileNotOpened), path,
                        LangText(Text::FileTypeNotRead).arg(LangText(type->TextId)));
        };
        return;
    }
    ScreenSetup setup{.Path = path,
                      .DefectList = type->DefectList,
                      .Kind = type->Kind,
                      .Scan = type->Scan,
                      .Monitor = m_senderMonitor};
    if (ownWindow) {
        m_afterwards = [=, this] {
            if (!ShowWindowOfFile(path))
                OpenScreen(m_screens, type->Screen, setup);
        };
        return;
    }
    CloseScreen(m_sender);
    if (type->Scan != ScanStage::None)
        m_scanStage = type->Scan;
    setup.Code = type->Code;
    setup.Mode = CScanResult::ToBrowser;
    Open(type->Screen, setup);
}

/// True when some of these windows will not close.
static bool TellRefusing(QWidget* owner, const QWidgetList& windows) {
    if (windows.isEmpty())
        return false;
    QStringList lines = {LangText(Text::WindowsRefuseToClose), {}};
    for (const QWidget* window : windows)
        lines << window->windowTitle();
    const QPointer toLookAt = windows.last();
    ModalMessageBox(owner, lines.join(u'\n'));
    if (toLookAt)
        BringToFront(toLookAt);
    return true;
}

static QWidgetList FileWindowsThat(bool areBusy) {
    QWidgetList windows;
    for (QWidget* window : FileWindows())
        if (IsBusy(window) == areBusy)
            windows << window;
    return windows;
}

/// Those that hold discarded work, or wait for the end of a dialog, go last, and only when no other
/// has stopped the way out.
static QWidgetList CloseSettledWindows() {
    QWidgetList refusing = FileWindowsThat(true), last;
    for (QWidget* window : FileWindowsThat(false))
        if (HasUnsavedWork(window) || HasModalDialog(window))
            last << window;
        else if (!window->close())
            refusing << window;
    if (refusing.isEmpty())
        for (QWidget* window : last)
            LeaveScreen(window, StageResult::Back);
    return refusing;
}

bool CNavigation::CloseFileWindows() {
    if (FileWindows().empty())
        return true;
    m_afterwards = [this, code = m_code, result = m_result, sender = m_sender] {
        if (TellRefusing(sender, FileWindowsThat(true)))
            return;
        const auto free = [] { return FileWindowsThat(false); };
        BeforeLoss(free, [=, this] {
            if (!sender || TellRefusing(sender, CloseSettledWindows()))
                return;
            AfterAllDialogs([=, this] { // those that go with their windows
                if (sender)
                    Navigate(sender, code, result);
            });
        });
    };
    return false;
}

/// Only an instrument is ours to switch off. Its system then ends the program like all others.
void CNavigation::PowerOff() {
    if (!CurrentStation().IsInstrument) {
        m_ended = true;
        emit Ended();
        return;
    }
    if (!SwitchOff()) { // whoever took it for off would pull the battery from a running system
        OpenMainMenu();
        m_afterwards = [] {
            TellFailure(NavigationScreen(), LangText(Text::NotSwitchedOff), {},
                        LangText(Text::SystemRefused));
        };
        return;
    }
    m_ended = true;
    auto* notice = new QLabel(LangText(Text::ShuttingDown));
    notice->setAttribute(Qt::WA_DeleteOnClose);
    notice->setAlignment(Qt::AlignCenter);
    notice->setFont(UiFont(16));
    notice->showFullScreen();
}

void CNavigation::EnsureVisibleWindow() {
    if (m_ended || m_result >= 0)
        return;
    const auto widgets = QApplication::topLevelWidgets();
    const bool any = std::ranges::any_of(widgets, [](const QWidget* widget) {
        return widget->isVisible() && dynamic_cast<const IScreen*>(widget);
    });
    if (!any)
        OpenBrowser();
}
