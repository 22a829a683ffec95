#pragma once

#include "foundation/current.h"
#include "link/calibration_exchange.h"
#include "link/instrument_search.h"

/// The steps from an instrument that has answered the search to one that is ready: connect, the
/// external trigger where there is one, the main calibration, the A-scan logic. The application
/// owns it, because the menu that begins them may be gone before they end.
class CInstrumentStartup : public QObject {
    Q_OBJECT
public:
    enum class Purpose {
        Operate,
        Settings, ///< nobody waits for the instrument, and Ended is not told
    };

    explicit CInstrumentStartup(class CInstrumentConnection& connection);

    /// Tries for as long as it is not aborted.
    void Begin(const DiscoveryReply& instrument, const QString& address, Purpose purpose);
    /// Ends the steps, the connection and the attempts at one.
    void Abort();

signals:
    /// Unless the instrument is ready, the connection is closed by now.
    void Ended(CalibrationAnswer answer);

private:
    void OnConnected();
    void OnTriggerAnswer(CalibrationAnswer answer);
    void SendMainCalibration();
    void End(CalibrationAnswer answer);

    CInstrumentConnection& m_connection;
    CalibrationExchange m_exchange;
    std::optional<Purpose> m_awaited; ///< while the connection is being made
    Provide<CInstrumentStartup> m_provideThis{*this};
};
