#include "setup/encoders/encoder_step.h"

#include "foundation/language.h"
#include "link/instrument_connection.h"
#include "model/channel/channel_list.h"
#include "ui/message_box.h"
#include "ui/modal.h"

EncoderSession::EncoderSession(MessageTarget& dialog) : m_listening(&dialog, {1}) {
    if (!ChannelList())
        return;
    CPulrec& channel = GetActivePulrec();
    channel.SendAllParams();
    // It may have been changed since connecting; data of another logic is refused.
    InstrumentLink().SendAScanLogic(channel.ChannelNumber, channel.AScanLogic);
    InstrumentLink().SetDataStreaming(InstrumentLink().IsStreaming());
}

EncoderSession::~EncoderSession() {
    if (CInstrumentConnection* connection = InstrumentConnection())
        connection->CalibrationFiles().SendCalibrationToInstrument(CalibrationKind::End);
}

void EncoderSession::SendCalibration() {
    if (CInstrumentConnection* connection = InstrumentConnection())
        connection->CalibrationFiles().SendCalibrationToInstrument(CalibrationKind::Encoders,
                                                                   CalibrationFile::Main);
}

void CEncoderStep::OnInitDialog() {
    // The ticks of newer hardware come through the first axis, and only when that has an encoder.
    if (CEncoderInfo& axis = *EncoderList().GetAxis(0); axis.name.isEmpty())
        axis.name = QStringLiteral("New Encoder");
    CentreWindow();
    SetResizable(false);
    TakeKeys();
    m_listening.emplace(this);
    ZeroCounter();
    if (const CInstrumentConnection* connection = InstrumentConnection())
        connect(connection, &CInstrumentConnection::ConnectionLost, this, [this] {
            m_pulled = true;
            if (!HasModalDialog(this))
                EndDialog(IDCANCEL);
        });
}

void CEncoderStep::ZeroCounter() {
    InstrumentLink().SendEncoderAxisMask(1);
}

intptr_t CEncoderStep::OnMessage(const Message& message) {
    if (message.id != MessageId::AScanData)
        return CDialogNC::OnMessage(message);
    const CLinkDataRecord& record = **message.Data<const CLinkDataRecord*>();
    if (record.cut || m_pulled)
        return 0;
    if (record.encoderConnected)
        OnTicks(record.ticks);
    else
        OnNoEncoder();
    return 0;
}

void CEncoderStep::OnNoEncoder() {
    m_pulled = true;
    QTimer::singleShot(0, this, [this] {
        ModalMessageBox(this, LangText(Text::NoEncoder), MessageIcon::Error);
        EndDialog(IDCANCEL);
    });
}

void CEncoderStep::done(int result) {
    m_listening.reset();
    CDialogNC::done(m_pulled ? IDCANCEL : result);
}
