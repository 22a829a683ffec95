#include "link/silence_watch.h"

#include "link/instrument_connection.h"

SilenceWatch::SilenceWatch() {
    m_patience.setInterval(std::chrono::seconds(3));
    connect(&m_patience, &QTimer::timeout, this, &SilenceWatch::Silent);
    if (const CInstrumentConnection* connection = InstrumentConnection())
        connect(connection, &CInstrumentConnection::ConnectionLost, this, [this] {
            Restart();
            emit Silent();
        });
}
