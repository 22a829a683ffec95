#include "link/calibration_exchange.h"

#include "link/instrument_connection.h"

CalibrationExchange::CalibrationExchange() {
    m_timer.setSingleShot(true);
    m_timer.callOnTimeout([this] { Tell(); });
}

void CalibrationExchange::Start(CalibrationKind kind, CalibrationFile file, Done done,
                                const Options& options) {
    Cancel();
    m_file = file;
    m_options = options;
    m_done = std::move(done);
    CInstrumentConnection* connection = InstrumentConnection();
    if (!connection || !connection->IsConnected())
        return Settle(CalibrationAnswer::NoLink);

    m_loss = QObject::connect(connection, &CInstrumentConnection::ConnectionLost, &m_timer,
                              [this] { Settle(CalibrationAnswer::LinkLost); });
    m_listening.emplace(TargetRef(this), std::vector{1});
    connection->CalibrationFiles().SendCalibrationToInstrument(kind, file);
}

void CalibrationExchange::Cancel() {
    if (m_listening && InstrumentConnection())
        InstrumentConnection()->CalibrationFiles().ForgetPending();
    QObject::disconnect(m_loss);
    m_timer.stop();
    m_listening.reset();
    m_answer.reset();
    m_done = nullptr;
}

intptr_t CalibrationExchange::OnMessage(const Message& message) {
    using enum CalibrationAnswer;
    const bool isMine = m_options.ReadyForAny || message.code == int(m_file);
    if (message.id == MessageId::InstrumentReady && isMine)
        Settle(Ready);
    else if (message.id == MessageId::CalibrationRefused)
        Settle(Refused);
    else if (message.id == MessageId::InstrumentWarning && !m_options.IgnoreWarnings)
        Settle(Warning);
    return 0;
}

void CalibrationExchange::Settle(CalibrationAnswer answer) {
    if (m_answer)
        return;
    m_answer = answer;
    m_timer.start(0);
}

void CalibrationExchange::Tell() {
    const CalibrationAnswer answer = *m_answer;
    const Done done = std::move(m_done);
    Cancel();
    done(answer);
}
