#include "link/instrument_connection.h"

#include "foundation/file_reader.h"
#include "foundation/language.h"
#include "foundation/logger.h"
#include "link/multi_ascan_mode.h"
#include "model/channel/channel_list.h"

#include <utility>

namespace {

/// The codes of the instrument's messages. Some of them are other commands on the way there.
enum class Incoming : int32_t {
    CalibrationRefused = 4097,
    CalibrationFile = 4098,
    PulseRate = 4100,
    EncoderList = 4101,
    Warning = 4102,
    PulseRateReleased = 4104,
    IeAvailable = 4105,
    RateAcknowledged = 4112,
    Ready = 8194,
    PulserAlarm = 8196,
    MotorStep = 8197,
    MotorScanDone = 8198,
    MotorController = 8199,
    EncodersZeroed = 8200,
    ConnectedResults = 8201,
    MotorZPosition = 8208,
    DefaultEncoders = 8209,
    IeFlags = 8210,
};

/// Messages of the instrument that only pass on to the active screen, with the number that they
/// may carry.
struct Notice {
    Incoming Code;
    MessageId Id;
    int NumberSize; ///< bytes at the start of the payload that become the message's code
};
constexpr Notice Notices[] = {
    {Incoming::CalibrationRefused, MessageId::CalibrationRefused, 1},
    {Incoming::Warning, MessageId::InstrumentWarning, 1},
    {Incoming::RateAcknowledged, MessageId::RateAcknowledged, 0},
    {Incoming::MotorStep, MessageId::MotorStep, 4},
    {Incoming::MotorScanDone, MessageId::MotorScanDone, 0},
    {Incoming::MotorController, MessageId::MotorController, 4},
    {Incoming::EncodersZeroed, MessageId::EncodersZeroed, 0},
    {Incoming::ConnectedResults, MessageId::ConnectedResults, 1},
    {Incoming::DefaultEncoders, MessageId::DefaultEncoders, 0},
};

int ReadNumber(FileReader& payload, int size) {
    return size == 0 ? 0 : size == 1 ? payload.Read<uint8_t>() : payload.Read<int32_t>();
}

/// Whom a message of the instrument means that names no channel: the active ones, or the first.
std::vector<CPulrec*> PulsingChannels() {
    if (!ChannelList())
        return {};
    std::vector<CPulrec*> channels;
    for (const CChannelSettingsEntry* entry : ChannelList()->CollectActiveChannels())
        channels.push_back(entry->Settings.get());
    return channels.empty() ? std::vector{&GetActivePulrec()} : channels;
}

} // namespace

CInstrumentConnection::CInstrumentConnection(const Options& options) : m_options(options) {
    m_retry.setSingleShot(true);
    m_retry.setInterval(1000);
    connect(&m_retry, &QTimer::timeout, this, &CInstrumentConnection::Open);
}

void CInstrumentConnection::Connect(const QString& address) {
    m_address = address;
    Open();
}

void CInstrumentConnection::Disconnect() {
    m_retry.stop();
    m_awake.reset();
    m_link.CloseInstrumentSocket();
}

void CInstrumentConnection::Open() {
    Disconnect();
    m_pulserAlarm = 0;
    m_parser.SaysEchoFound = false;
    m_link.OpenInstrumentSocket(*this, m_address, m_options.NoDelay);
}

void CInstrumentConnection::OnSocketState(SocketStatus status, SocketError error) {
    switch (status) {
    case SocketStatus::Connected:
        Logger().Info("Connected to the instrument at %s", qUtf8Printable(m_address));
        m_awake.emplace();
        m_link.SetSendBlocked(false);
        m_calibrationFiles.ForgetPending();
        m_link.SetDataStreaming(false);
        m_link.SendCommand4115();
        m_link.SendEncoderMode(0);
        MultiAScanMode::SendAgain();
        emit Connected();
        break;
    case SocketStatus::ConnectFailed:
        m_link.CloseInstrumentSocket();
        m_retry.start();
        break;
    case SocketStatus::Closed:
        Logger().Error("Lost the instrument at %s (%d, %d)", qUtf8Printable(m_address),
                       error.Socket, error.System);
        Disconnect();
        emit ConnectionLost(LangText(Text::ConnectionLost) +
                            QString::asprintf("\n(Socket Last Error: %d | Last Error: 0x%x)",
                                              error.Socket, unsigned(error.System)));
        break;
    case SocketStatus::Stalled:
        WarnOncePerSecond("The instrument does not take commands");
        break;
    }
}

void CInstrumentConnection::OnFrame(int32_t code, std::span<const std::byte> payload) {
    if (code == CInstrumentLink::DataMessage)
        return OnDataMessage(payload);
    try {
        FileReader reader(payload);
        DispatchInstrumentMessage(code, reader);
    } catch (const CCException&) {
        WarnOncePerSecond(QString::asprintf("Message %d of the instrument is too short", code));
    }
}

void CInstrumentConnection::DispatchInstrumentMessage(int32_t code, FileReader& payload) {
    const auto message = Incoming(code);
    switch (message) {
    case Incoming::CalibrationFile:
        return OnCalibrationFile(payload);
    case Incoming::PulseRate:
        for (const auto value = payload.Read<int16_t>(); CPulrec * channel : PulsingChannels())
            m_link.TakeParamValue(channel->At(Param::PRF), value);
        return;
    case Incoming::EncoderList: {
        const auto change = payload.Take(payload.BytesLeft());
        if (m_encoders.OnInstrumentData(change) == EncoderListMessage::FullList)
            Forward(MessageId::EncoderList);
        return;
    }
    case Incoming::PulseRateReleased:
        for (CPulrec* channel : PulsingChannels())
            channel->SetPRFEnabled(true);
        return Forward(MessageId::PRFReleased);
    case Incoming::IeAvailable:
        CurrentInstrument().IEAvailable = payload.Read<uint8_t>() != 0;
        return Forward(MessageId::IeAvailable);
    case Incoming::Ready: // a calibration that nobody waits for any more is ended
        if (!m_activeScreen)
            return m_link.SendCalibrationKind(CalibrationKind::End);
        return Forward(MessageId::InstrumentReady,
                       payload.BytesLeft() > 0 ? payload.Read<uint8_t>() : 0);
    case Incoming::PulserAlarm: {
        const int before = m_pulserAlarm;
        payload.Read(m_pulserAlarm);
        if (SettlePulserAlarm() && before == 0)
            emit PulserReset();
        return;
    }
    case Incoming::MotorZPosition:
        payload.Read(CurrentInstrument().MotorZ);
        ::Send(m_activeScreen, {MessageId::MotorZPosition, 0, CurrentInstrument().MotorZ});
        return;
    case Incoming::IeFlags:
        for (CPulrec* channel : PulsingChannels())
            channel->OnInstrumentIEFlags();
        return;
    default:
        break;
    }
    const auto notice = std::ranges::find(Notices, message, &Notice::Code);
    if (notice != std::end(Notices))
        Forward(notice->Id, ReadNumber(payload, notice->NumberSize));
}

void CInstrumentConnection::Forward(MessageId id, int code) {
    ::Send(m_activeScreen, {id, code});
}

void CInstrumentConnection::SetActiveScreen(const TargetRef& screen) {
    m_activeScreen = screen;
    const bool knows = screen == m_alarmSettledBy;
    if (screen && knows != (m_pulserAlarm != 0))
        QTimer::singleShot(0, this, &CInstrumentConnection::SettlePulserAlarm);
}

/// The screen that works with the pulser makes it safe, or else we do, and this is true: an alarm
/// may begin or end in a menu, on a set-up page or behind a recorded scan.
bool CInstrumentConnection::SettlePulserAlarm() {
    if (m_pulserAlarm == 0) {
        if (m_activeScreen == m_alarmSettledBy)
            m_alarmSettledBy = {};
        Forward(MessageId::Alarm);
        return false;
    }
    if (::Send(m_activeScreen, {MessageId::Alarm, m_pulserAlarm})) {
        m_alarmSettledBy = m_activeScreen;
        return false;
    }
    for (CPulrec* channel : PulsingChannels())
        channel->ResetPulseSettings();
    return true;
}

void CInstrumentConnection::OnDataMessage(std::span<const std::byte> payload) {
    // Asked for before the record is read, so that the instrument works meanwhile.
    m_link.OnDataMessage();
    if (!m_activeScreen)
        return;
    const bool toldAgain = TellAgainAfterSilence();
    const PacketResult result = Parse(payload);
    m_record.toldAgain = toldAgain;
    if (result == PacketResult::Mismatch)
        WarnOncePerSecond("Data ignored");
    else if (result == PacketResult::Cut || result == PacketResult::Damaged)
        WarnOncePerSecond("Incomplete A-scans from the instrument were dropped");
    if (IsUsable(result))
        ::Send(m_activeScreen,
               {MessageId::AScanData, 0, static_cast<const CLinkDataRecord*>(&m_record)});
    if (m_options.ShowRates)
        CountRates(IsUsable(result));
}

/// An instrument that sends nothing may not listen either.
bool CInstrumentConnection::TellAgainAfterSilence() {
    if (!m_link.TakeUnheard())
        return false;
    for (CPulrec* channel : PulsingChannels())
        SendWholeChannel(*channel);
    MultiAScanMode::SendAgain();
    if (m_link.IsStreaming())
        m_link.SetDataStreaming(true);
    return true;
}

PacketResult CInstrumentConnection::Parse(std::span<const std::byte> payload) {
    m_parser.MultiEncoder = m_link.EncoderMode() != 0;
    if (CurrentInstrument().HardwareGeneration < 2)
        return m_parser.ParseDataPacket(m_record, payload);
    std::array<ExpectedChannel, CDataPacketParser::MaxChannels> expected;
    if (ChannelsSettingsManager* channels = ChannelList())
        for (size_t i = 0; i < expected.size(); ++i)
            if (const CChannelSettingsEntry* entry = channels->GetChannel(int(i) + 1))
                expected[i] = {entry->Active, entry->Settings->AScanLogic};
    return m_parser.ParseDataPacketV2(m_record, payload, expected);
}

/// Over windows of two seconds. A-scans are counted on the first channel that has a number.
void CInstrumentConnection::CountRates(bool parsed) {
    CRateMeter& packets = m_packets ? *m_packets : m_packets.emplace();
    if (ChannelsSettingsManager* channels = ChannelList(); parsed && channels)
        for (size_t i = 0; i < m_record.channels.size(); ++i) {
            const CChannelSettingsEntry* entry = channels->GetChannel(int(i) + 1);
            if (entry && entry->Channel != 0) {
                m_ascanCount += int(m_record.channels[i].scans.size());
                break;
            }
        }
    if (!packets.Tick())
        return;
    const double seconds = double(packets.ElapsedMs) / 1000;
    emit RatesMeasured(QString::asprintf("%.2f Packets/Sec | %.2f AScans/Sec", double(packets.Rate),
                                         std::exchange(m_ascanCount, 0) / seconds));
}

void CInstrumentConnection::OnCalibrationFile(FileReader& payload) {
    const auto number = CalibrationFile(payload.Read<uint8_t>());
    m_calibrationFiles.SaveCalibrationFile(number, payload.Take(payload.BytesLeft()));
}

void CInstrumentConnection::WarnOncePerSecond(const QString& text) {
    if (m_lastWarning.isValid() && m_lastWarning.elapsed() < 1000)
        return;
    m_lastWarning.start();
    Logger().Warning("%s", qUtf8Printable(text));
}

CInstrumentConnection* InstrumentConnection() {
    return Provide<CInstrumentConnection>::Current();
}
