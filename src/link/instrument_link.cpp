#include "link/instrument_link.h"

#include "foundation/current.h"
#include "link/encoder_list.h"
#include "model/channel/pulrec.h"

#include <QDeadlineTimer>
#include <QThread>

void CInstrumentLink::OpenInstrumentSocket(ISocketOwner& owner, const QString& address,
                                           bool noDelay) {
    const std::lock_guard guard(m_lock);
    if (m_socket)
        return;
    CTCPSocket::Options options;
    options.Host = address;
    options.Port = Port;
    options.NoDelay = noDelay;
    options.KeepAliveCode = int32_t(Command::KeepAlive);
    options.CountedCode = DataMessage;
    m_socket = std::make_unique<CTCPSocket>(owner, options);
}

void CInstrumentLink::CloseInstrumentSocket() {
    std::unique_ptr<CTCPSocket> socket;
    const std::lock_guard guard(m_lock);
    socket = std::move(m_socket); // deleted when the lock is free again
}

bool CInstrumentLink::IsConnected() const {
    const std::lock_guard guard(m_lock);
    return m_socket && m_socket->IsConnected();
}

void CInstrumentLink::SendPayload(Command command, const QByteArray& payload) {
    if (command != Command::NextPacket)
        m_commanded = true;
    const std::lock_guard guard(m_lock);
    if (m_socket && !m_sendBlocked)
        m_socket->QueueMessage(int32_t(command), AsBytes(payload));
}

void CInstrumentLink::TakeParamValue(CPulrecParam& param, float value) {
    m_takenParam = int32_t(param.Id());
    param.ForceValue(value);
    m_takenParam = -1;
}

void CInstrumentLink::SetDataStreaming(bool on) {
    m_streaming = on;
    if (m_socket)
        m_socket->RestartCountedFlow();
    Send(Command::DataStreaming, int32_t(on));
    if (on || WaitingDataMessages() == 0) // else the last of those asks
        RequestNextPacket();
}

void CInstrumentLink::RequestNextPacket() {
    Send(Command::NextPacket);
}

int CInstrumentLink::WaitingDataMessages() const {
    const std::lock_guard guard(m_lock);
    return m_socket ? m_socket->CountedFramesWaiting() : 0;
}

std::optional<std::chrono::milliseconds> CInstrumentLink::HeardFor() const {
    const std::lock_guard guard(m_lock);
    return m_socket ? m_socket->CountedFlow() : std::nullopt;
}

bool CInstrumentLink::HandleWaitingData(std::chrono::milliseconds patience) {
    // Handlers may take the socket away.
    const auto isHeldUp = [this] { return !m_socket || m_socket->AreCountedHeldUp(); };
    const auto handle = [&] {
        if (m_socket)
            m_socket->DeliverCounted();
        return !isHeldUp();
    };
    if (!handle())
        return false;
    // The next one tells that the network brings them.
    const QDeadlineTimer end(patience);
    while (WaitingDataMessages() == 0 && !end.hasExpired() && !isHeldUp())
        QThread::msleep(1);
    return handle();
}

// A message does not say whether it was asked for: of those that wait, only the last one asks.
void CInstrumentLink::OnDataMessage() {
    if (!m_streaming && WaitingDataMessages() == 0)
        RequestNextPacket();
}

bool CInstrumentLink::TakeUnheard() {
    const bool commanded = m_commanded.exchange(false);
    return m_socket && m_socket->TakePause() && commanded;
}

void CInstrumentLink::SendDataRate(int32_t rate, bool confirm) {
    if (CurrentInstrument().HardwareGeneration > 1)
        SendDataRateEx(0, 0, uint16_t(std::clamp(rate, 0, 0xFFFF)), 0, confirm);
    else
        Send(Command::DataRate, int32_t(rate <= 0), std::max(rate, 0));
}

void CInstrumentLink::SendDataRateEx(uint8_t mode, uint16_t first, uint16_t rate, uint16_t second,
                                     uint8_t flag) {
    Send(Command::DataRateEx, mode, first, rate, second, flag);
}

void CInstrumentLink::SendMultiAScanMode(bool on, uint16_t sampleCount) {
    SendAbout(1, Command::MultiAScanMode, uint8_t(on), on ? sampleCount : uint16_t(0));
}

void CInstrumentLink::SendEncoderCommand(const QByteArray& payload) {
    if (!payload.isEmpty())
        Send(Command::Encoder, payload);
}

void CInstrumentLink::SendEncoderAxisMask(int32_t mask) {
    EncoderList().ExpectZero(mask);
    SendEncoderCommand(MakeEncoderMaskPayload(mask));
}

void CInstrumentLink::SendEncoderAdd(const QString& name, float scale) {
    SendEncoderCommand(MakeEncoderAddPayload(name, scale));
}

void CInstrumentLink::SendEncoderDelete(const QString& name) {
    SendEncoderCommand(MakeEncoderDeletePayload(name));
}

void CInstrumentLink::SendEncoderRename(const QString& oldName, const QString& newName) {
    SendEncoderCommand(MakeEncoderRenamePayload(oldName, newName));
}

void CInstrumentLink::SendEncoderCalibration(const QString& name, float scale) {
    SendEncoderCommand(MakeEncoderCalibrationPayload(name, scale));
}

void CInstrumentLink::SendEncoderSelect(const QString& name) {
    SendEncoderCommand(m_encoderMode == 0 ? MakeEncoderSelectPayload(name)
                                          : MakeEncoderSelectAxesPayload(1, {name}));
}

void CInstrumentLink::SendEncoderMode(int32_t mode) {
    m_encoderMode = mode;
    Send(Command::EncoderMode, mode);
}

void CInstrumentLink::SendParamValue(int channel, int32_t index, float value) {
    if (index != m_takenParam)
        SendAbout(channel, Command::ParamValue, index, value);
}

void CInstrumentLink::SendDacTable(int channel, std::span<const float> table) {
    SendAbout(channel, Command::DacTable, table);
}

void CInstrumentLink::SendPRFLock(int channel, bool locked) {
    SendAbout(channel, Command::PRFLock, int32_t(locked));
}

void CInstrumentLink::SendGainZoneA(int channel, std::span<const std::byte> zone) {
    SendAbout(channel, Command::GainZoneA, zone);
}

void CInstrumentLink::SendGainZoneB(int channel, std::span<const std::byte> zone) {
    SendAbout(channel, Command::GainZoneB, zone);
}

void CInstrumentLink::SendCommand4118(int32_t normalise) {
    Send(Command::Command4118, normalise);
}

void CInstrumentLink::SendIEGate(int32_t samples) {
    Send(Command::IEGate, samples);
}

void CInstrumentLink::SendExtraTofAccuracy(int channel, int32_t accuracy) {
    SendAbout(channel, Command::TofAccuracy, accuracy);
}

void CInstrumentLink::SendFullChannel(int channel, std::span<const std::byte> payload) {
    SendAbout(channel, Command::FullChannel, payload);
}

void SendWholeChannel(CPulrec& channel) {
    InstrumentLink().SendExtraTofAccuracy(channel.ChannelNumber, channel.GetTOFAccuracy());
    channel.SendAllParams();
    channel.SetInstrumentFlag4118(channel.Spectrum.FFTLogNormalize);
    // It may still have the longer interface gate of a view that ended unheard, and would begin
    // all A-scans too deep.
    if (CurrentInstrument().IEAvailable)
        channel.SendIEGate();
}

CInstrumentLink& InstrumentLink() {
    static CInstrumentLink none;
    CInstrumentLink* provided = Provide<CInstrumentLink>::Current();
    return provided ? *provided : none;
}
