#include "link/silence_watch.h"

#include "link/instrument_connection.h"

SilenceWatch::SilenceWatch() {
    m_patience.setInterval(std::chrono::seconds(3));
    const auto tell = [this] { emit Silent(!std::exchange(m_silent, true)); };
    m_patience.callOnTimeout(this, [tell] {
        if (InstrumentLink().WaitingDataMessages() == 0) // else the program itself stood still
            tell();
    });
    if (const CInstrumentConnection* connection = InstrumentConnection())
        connect(connection, &CInstrumentConnection::ConnectionLost, this, tell);
}
