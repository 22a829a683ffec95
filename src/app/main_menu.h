#pragma once

#include "app/instrument_list.h"
#include "app/menu_screen.h"
#include "link/instrument_startup.h"
#include "platform/battery.h"
#include "ui/message_box.h"

#include <QElapsedTimer>

/// Finds the instruments and connects to the one that the operator chooses. While it is open there
/// is no connection but the one that it is making.
class CMainMenu : public CMenuScreen {
    Q_OBJECT
public:
    static constexpr int ListId = 1149, SearchId = 1151;

    CMainMenu();
    ~CMainMenu() override;

protected:
    void OnInitDialog() override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnCancel() override { LeaveScreen(this, MainMenuResult::PostProcessing); }
    int HeadHeight() const override { return 70; }
    void PlaceHead(const QRect& head) override;

private:
    using Purpose = CInstrumentStartup::Purpose;
    static MenuTable Table(CMainMenu* self);

    void OnSearch();
    void Connect(Purpose purpose);
    void OnDiscoveryReply(const DiscoveryReply& reply, const QHostAddress& sender);
    void OnStartupEnded(CalibrationAnswer answer);
    /// Back to the search, with a message.
    void GiveUp(Text why);
    void OnBatteryTimer();

    CInstrumentList& m_list;
    CInstrumentStartup& m_startup;
    CInstrumentSearch m_search;
    struct Request {
        Purpose For;
        QString Name;
        QHostAddress Address;
    };
    std::optional<Request> m_request; ///< until the chosen instrument has answered
    CBatteryMonitor m_battery;
    QTimer m_searchTimer, m_connectTimer, m_batteryTimer;
    QElapsedTimer m_sinceOpening;
};

/// The line about the battery; empty without one.
QString BatteryText(const CBatteryMonitor& battery);
