#include "app/main_menu.h"

#include "foundation/current.h"
#include "foundation/language.h"
#include "model/channel/channel_list.h"
#include "platform/station.h"
#include "ui/buttons.h"
#include "ui/pictures.h"
#include "ui/theme.h"

#include <QApplication>
#include <QLabel>

QString BatteryText(const CBatteryMonitor& battery) {
    const std::optional<int> level = battery.Level();
    if (!level)
        return {};
    return LangText(Text::Battery) + QLatin1String(": ") +
           (*level <= 100 ? QString::number(*level) + u'%'
                          : LangText(Text::Charging) + QLatin1String("..."));
}

MenuTable CMainMenu::Table(CMainMenu* self) {
    const auto connectFor = [self](Purpose purpose) {
        return [=](CMenuScreen&) { self->Connect(purpose); };
    };
    // The key that was Back in the menu before may come twice.
    const auto endWith = [self](int result) {
        return [=](CMenuScreen& menu) {
            if (self->m_sinceOpening.hasExpired(QApplication::doubleClickInterval()))
                LeaveScreen(&menu, result);
        };
    };
    const auto found = [self] { return self->m_list.Selected() != nullptr; };
    // Elsewhere it would only end the program, as Exit does.
    const auto here = [=] {
        return CurrentStation().IsInstrument && found() && self->m_list.Selected()->IsThisComputer;
    };
    return {.Caption = Text::MainMenu,
            .Entries = {{Text::Operate, connectFor(Purpose::Operate), {}, found},
                        {Text::PostProcessingButton, LeaveWith(MainMenuResult::PostProcessing)},
                        {Text::Settings, connectFor(Purpose::Settings), {}, found},
                        {Text::Exit, endWith(MainMenuResult::Exit)},
                        {Text::ShutDown, endWith(MainMenuResult::ShutDown), {}, here}},
            .Heading = [] { return LangText(Text::ConnectTo); },
            .Footing = [self] { return BatteryText(self->m_battery); }};
}

CMainMenu::CMainMenu()
    : CMenuScreen(Table(this)), m_list(*new CInstrumentList(Client())),
      m_startup(*Provide<CInstrumentStartup>::Current()) {
    AddControl(&m_list, ListId);
    m_list.setFont(UiFont(11, QFont::Normal));
    auto* search = new CSmallButton(Client());
    search->SetIcon(PictureIcon(PictureId::Search), 20, 20);
    search->setToolTip(LangText(Text::SearchAgain));
    AddControl(search, SearchId);
    Control<QLabel>(HeadingId).setAlignment(Qt::AlignLeft | Qt::AlignVCenter);

    m_searchTimer.setInterval(500);
    m_searchTimer.callOnTimeout([this] { m_search.SendDiscoveryRequest(); });
    m_connectTimer.setInterval(5000);
    m_connectTimer.callOnTimeout([this] { GiveUp(Text::InstrumentSilent); });
    m_batteryTimer.setInterval(1000);
    m_batteryTimer.callOnTimeout(this, &CMainMenu::OnBatteryTimer);
    connect(&m_list, &QComboBox::currentIndexChanged, this, &CMainMenu::Refresh);
    // Queued: a message must not open while the socket is being read.
    connect(&m_search, &CInstrumentSearch::InstrumentFound, this, &CMainMenu::OnDiscoveryReply,
            Qt::QueuedConnection);
    connect(&m_startup, &CInstrumentStartup::Ended, this, &CMainMenu::OnStartupEnded);
}

CMainMenu::~CMainMenu() {
    m_list.disconnect(this);
    if (IsInitialised())
        m_list.SaveChoice();
}

void CMainMenu::OnInitDialog() {
    CMenuScreen::OnInitDialog();
    TakeKeys({.ArrowCapture = true});
    if (ChannelsSettingsManager* channels = ChannelList())
        channels->DeactivateAll();
    OnSearch();
    OnBatteryTimer();
    m_batteryTimer.start();
    m_sinceOpening.start();
}

void CMainMenu::PlaceHead(const QRect& head) {
    constexpr int height = 34, buttonWidth = 44, gap = 6;
    const int top = head.top() + 22;
    PlaceControl(HeadingId, {head.left(), head.top(), head.width(), 20});
    PlaceControl(ListId, {head.left(), top, head.width() - buttonWidth - gap, height});
    PlaceControl(SearchId, {head.right() + 1 - buttonWidth, top, buttonWidth, height});
}

void CMainMenu::OnCommand(int id) {
    if (id == SearchId)
        OnSearch();
    else
        CMenuScreen::OnCommand(id);
}

/// Esc is not the last button here: that one switches the instrument off.
void CMainMenu::OnKey(InstrumentKey key) {
    const bool arrow = key == InstrumentKey::Up || key == InstrumentKey::Down;
    if (arrow && m_list.isEnabled())
        m_list.Step(key == InstrumentKey::Up ? -1 : 1);
    else if (key != InstrumentKey::Escape)
        CMenuScreen::OnKey(key);
}

void CMainMenu::OnSearch() {
    m_startup.Abort();
    m_connectTimer.stop();
    m_request.reset();
    Client()->setEnabled(true);
    setCursor(Qt::ArrowCursor);
    m_list.Clear();
    m_search.SendDiscoveryRequest();
    m_searchTimer.start();
}

/// The instrument is asked once more: what it says now decides how the link is read.
void CMainMenu::Connect(Purpose purpose) {
    m_request = {purpose, m_list.Selected()->Name, m_list.Selected()->ConnectAddress};
    if (purpose == Purpose::Operate)
        m_connectTimer.start();
    else
        m_connectTimer.stop();
    m_search.SendDiscoveryRequest(m_request->Address);
}

void CMainMenu::OnDiscoveryReply(const DiscoveryReply& reply, const QHostAddress& sender) {
    if (!m_request) {
        m_searchTimer.stop();
        return m_list.AddInstrument(reply.Name, sender);
    }
    if (!m_request->Address.isEqual(sender))
        return;
    if (reply.Name != m_request->Name) // it has the address now
        return GiveUp(Text::InstrumentSilent);
    if (!reply.Compatible)
        return GiveUp(Text::HardwareNotCompatible);
    const Request request = *std::exchange(m_request, std::nullopt);
    Client()->setEnabled(false);
    setCursor(Qt::BusyCursor);
    m_startup.Begin(reply, request.Address.toString(), request.For);
    if (request.For == Purpose::Settings)
        LeaveScreen(this, MainMenuResult::Settings);
}

void CMainMenu::OnStartupEnded(CalibrationAnswer answer) {
    m_connectTimer.stop();
    if (answer == CalibrationAnswer::Ready)
        LeaveScreen(this, MainMenuResult::Operate);
    else if (answer == CalibrationAnswer::Refused)
        GiveUp(Text::CalibrationRefused);
    else
        OnSearch(); // the lost connection has a message of its own
}

void CMainMenu::GiveUp(Text why) {
    OnSearch();
    ModalMessageBox(this, LangText(why));
}

void CMainMenu::OnBatteryTimer() {
    if (const std::optional<int> reading = ReadBattery())
        m_battery.AddReading(*reading);
    SetText(FootingId, BatteryText(m_battery));
}
