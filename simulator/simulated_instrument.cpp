#include "simulator/simulated_instrument.h"

#include "simulator/wire.h"

#include <QNetworkDatagram>
#include <QNetworkInterface>
#include <QNetworkProxy>
#include <QStringList>

namespace {

constexpr CSimulatedInstrument::OrderInfo Orders[] = {
    {"probe", "X [D]", "puts the probe at X mm on the plate, D mm from the microphones"},
    {"sweep", "SPEED", "moves the probe back and forth, mm/s; 0 stops it"},
    {"encoder", "on|off", "plugs the encoder in or out"},
    {"airborne", "on|off", "positioning signal received or lost"},
    {"alarm", "STATE", "raises an alarm; 0 ends it"},
    {"send", "CODE [HEX]", "sends any message, for example: send 4100 2C01"},
    {"silence", "on|off", "the instrument neither answers nor sends"},
    {"slow", "BYTES", "lets through so many bytes a second; 0 is a good network again"},
    {"lose", "", "cuts the connection"},
    {"damage", "frame|message|length|count",
     "half a frame and the end; a data message cut short; impossible lengths"},
    {"flood", "MESSAGES", "sends prepared data messages as fast as they are taken"},
};

QString Help() {
    QString text;
    for (const auto& order : Orders)
        text += QString::asprintf("%-9s %-27s %s\n", order.Name, order.Arguments, order.Effect);
    return text;
}

std::vector<QHostAddress> OwnAddresses() {
    std::vector<QHostAddress> addresses;
    for (const QHostAddress& address : QNetworkInterface::allAddresses())
        if (address.protocol() == QAbstractSocket::IPv4Protocol)
            addresses.push_back(address);
    return addresses;
}

} // namespace

CSimulatedInstrument::CSimulatedInstrument(const Options& options)
    : m_options(options), m_specimen(options.Plate, options.Seed) {
    connect(&m_search, &QUdpSocket::readyRead, this, &CSimulatedInstrument::OnSearch);
    connect(&m_orders, &QUdpSocket::readyRead, this, [this] {
        while (m_orders.hasPendingDatagrams()) {
            const QNetworkDatagram order = m_orders.receiveDatagram();
            m_orders.writeDatagram(order.makeReply(Order(order.data()).toUtf8()));
        }
    });
    connect(&m_pulseTimer, &QTimer::timeout, this, &CSimulatedInstrument::OnPulseTimer);
    connect(&m_slowTimer, &QTimer::timeout, this, &CSimulatedInstrument::WriteSlowly);
    m_clock.start();
}

bool CSimulatedInstrument::Start(QString* error) {
    const auto fail = [&](const QString& what, const QString& why) {
        if (error)
            *error = what + ": " + why;
        return false;
    };
    // One listener for each address instead of one for all: others may then use addresses of
    // their own beside it.
    const bool everywhere = m_options.Address.isNull();
    for (const QHostAddress& address :
         everywhere ? OwnAddresses() : std::vector<QHostAddress>{m_options.Address}) {
        QTcpServer& server = *m_servers.emplace_back(std::make_unique<QTcpServer>());
        connect(&server, &QTcpServer::newConnection, this, [&] { OnConnection(server); });
        server.setProxy(QNetworkProxy::NoProxy);
        if (!server.listen(address, TcpPort))
            return fail("TCP " + address.toString(), server.errorString());
    }
    m_search.setProxy(QNetworkProxy::NoProxy);
    m_orders.setProxy(QNetworkProxy::NoProxy);
    const auto shared = QUdpSocket::ShareAddress | QUdpSocket::ReuseAddressHint;
    if (!m_search.bind(everywhere ? QHostAddress(QHostAddress::AnyIPv4) : m_options.Address,
                       UdpPort, shared))
        return fail("UDP", m_search.errorString());
    if (!m_orders.bind(everywhere ? QHostAddress(QHostAddress::LocalHost) : m_options.Address,
                       OrderPort))
        return fail("UDP", m_orders.errorString());
    return true;
}

void CSimulatedInstrument::OnSearch() {
    constexpr int32_t request = 8192, reply = 12288;
    while (m_search.hasPendingDatagrams()) {
        QNetworkDatagram datagram = m_search.receiveDatagram();
        Unpacker fields(datagram.data());
        const auto code = fields.Take<int32_t>();
        const auto length = fields.Take<int32_t>();
        if (m_silent || code != request || length != 33 || fields.Take<int32_t>() != 3500 ||
            fields.Take<int32_t>() != -3501 || fields.TakeText() != "KZ8xx")
            continue;
        Packer info;
        info << m_options.Name;
        if (m_options.Generation > 0)
            info << int16_t(4) << m_options.Generation << int32_t(1);
        info << int32_t(0) << int16_t(0) << m_options.ChannelCount << m_options.HardwareType;
        if (m_options.Generation > 0)
            info << m_options.Name + " module" << uint8_t(0);
        Packer message;
        message << reply << int32_t(info.Bytes.size()) << info.Bytes;
        m_search.writeDatagram(message.Bytes, datagram.senderAddress(),
                               uint16_t(datagram.senderPort()));
    }
}

void CSimulatedInstrument::OnConnection(QTcpServer& server) {
    while (QTcpSocket* client = server.nextPendingConnection()) {
        if (m_client)
            m_client->abort();
        m_client = client;
        m_received.clear();
        m_waiting.clear();
        m_floodRounds = 0;
        m_session = {};
        client->setSocketOption(QTcpSocket::LowDelayOption, 1);
        connect(client, &QTcpSocket::readyRead, this, &CSimulatedInstrument::OnReceived);
        connect(client, &QTcpSocket::bytesWritten, this, &CSimulatedInstrument::ContinueFlood);
        connect(client, &QTcpSocket::disconnected, client, &QObject::deleteLater);
        m_due = 0;
        m_lastTick = m_clock.nsecsElapsed() / 1000;
        m_pulseTimer.start(10);
        SendMessage(4105, QByteArray(1, 1)); // has an interface gate
    }
}

void CSimulatedInstrument::OnReceived() {
    m_received += m_client->readAll();
    while (m_received.size() >= 8) {
        Unpacker header(m_received);
        const auto code = header.Take<int32_t>();
        const auto length = header.Take<int32_t>();
        if (length < 0)
            return m_client->abort();
        if (m_received.size() - 8 < length)
            return;
        const QByteArray payload = m_received.mid(8, length);
        m_received.remove(0, 8 + length);
        if (!m_silent)
            OnCommand(code, payload);
    }
}

void CSimulatedInstrument::OnCommand(int32_t code, const QByteArray& payload) {
    Unpacker fields(payload);
    switch (code) {
    case 4097: // calibration: kind 0 ends one, any other makes the instrument ready for it
        if (fields.Take<uint8_t>() != 0)
            SendMessage(8194);
        break;
    case 4098: { // asks for a calibration file; the content only has to come back one day
        const auto number = fields.Take<uint8_t>();
        SendMessage(4098, QByteArray(1, char(number)) + QByteArray(256, char(number ^ 0x5A)));
        break;
    }
    case 4101:
        ++m_session.Requests;
        break;
    case 4102:
        m_session.Streaming = fields.Take<int32_t>() != 0;
        m_session.Requests = 0;
        break;
    case 4104:
        SendEncoderList();
        break;
    case 4123:
        OnEncoderCommand(payload);
        break;
    case 4124:
        m_session.TrackingMode = fields.Take<int32_t>();
        break;
    case 4129: {
        const bool unlimited = fields.Take<int32_t>() != 0;
        m_session.RateLimit = unlimited ? 0 : fields.Take<int32_t>();
        SendMessage(4112);
        break;
    }
    case 4130: {
        const auto mode = fields.Take<uint8_t>();
        fields.Take<uint16_t>();
        const auto rate = fields.Take<uint16_t>();
        fields.Take<uint16_t>();
        m_session.RateLimit = mode == 0 ? rate : 0;
        if (fields.Take<uint8_t>() != 0)
            SendMessage(4112);
        break;
    }
    case 4133:
        m_session.MotorOn = fields.Take<int32_t>() != 0;
        break;
    case 4136:
        m_session.SeveralEncoders = fields.Take<int32_t>() != 0;
        break;
    case 4138: // the motor's height is marked
        SendMessage(8208, (Packer() << 12.5).Bytes);
        break;
    case 4141:
        m_session.Channels[1].GateSamples = fields.Take<int32_t>();
        SendMessage(8210);
        break;
    default:
        OnChannelCommand(code, payload);
    }
}

/// The commands that begin with the channel that they mean.
void CSimulatedInstrument::OnChannelCommand(int32_t code, const QByteArray& payload) {
    Unpacker fields(payload);
    const auto target = fields.Take<int64_t>();
    const int number = target >= 1 && target <= m_options.ChannelCount ? int(target) : 1;
    ChannelSetup& channel = m_session.Channels[number];
    switch (code) {
    case 4096: {
        const auto index = fields.Take<uint32_t>();
        if (index < channel.Params.size())
            channel.Params[index] = fields.Take<float>();
        break;
    }
    case 4116:
        channel.MultiAScanSamples = fields.Take<uint8_t>() ? fields.Take<uint16_t>() : 0;
        break;
    case 4117: // a choice for the whole instrument, whatever channel it was sent with
        for (int i = 1; i <= m_options.ChannelCount; ++i)
            m_session.Channels[i].AScanLogic = Unpacker(fields).Take<int16_t>();
        break;
    case 4120:
        channel.SendTimes = fields.Take<int32_t>() != 0;
        break;
    case 4122:
        OnFullChannel(number, fields);
        break;
    }
}

void CSimulatedInstrument::OnFullChannel(int number, Unpacker& fields) {
    ChannelSetup& channel = m_session.Channels[number];
    fields.Take<int32_t>(); // layout
    for (auto count = fields.Take<int32_t>(); count > 0; --count) {
        const auto index = fields.Take<uint32_t>();
        const auto value = fields.Take<float>();
        if (index < channel.Params.size())
            channel.Params[index] = value;
    }
    for (auto count = fields.Take<int32_t>(); count > 0; --count)
        fields.Take<float>(); // the gain over time is the program's business
    fields.Take<int32_t>();   // whether the pulse rate is locked
    channel.AScanLogic = fields.Take<int16_t>();
    channel.SendTimes = fields.Take<int32_t>() != 0;
    // The program sends the channels that it uses whole, one right after the other.
    QElapsedTimer& last = m_session.LastFullChannel;
    if (!last.isValid() || last.elapsed() > 1000)
        m_session.Active.clear();
    m_session.Active.insert(number);
    last.start();
}

void CSimulatedInstrument::OnEncoderCommand(const QByteArray& payload) {
    Unpacker fields(payload);
    const auto command = fields.Take<int32_t>();
    if (command == 0) { // counts from here
        m_encoderZero = m_position;
        return SendMessage(8200);
    }
    if (command == 7 && m_session.SeveralEncoders)
        fields.Take<int32_t>(); // axis mask; the first name is the first axis
    const QString name = fields.TakeText();
    if (command == 1) {
        m_encoders.push_back({name, fields.Take<float>()});
        return;
    }
    const auto encoder = std::ranges::find(m_encoders, name, &Encoder::Name);
    if (encoder == m_encoders.end())
        return;
    switch (command) {
    case 2:
        m_encoders.erase(encoder);
        break;
    case 3:
        encoder->Name = fields.TakeText();
        break;
    case 4:
        encoder->Scale = fields.Take<float>();
        break;
    case 7:
        m_encoderScale = encoder->Scale;
        break;
    }
}

void CSimulatedInstrument::SendEncoderList() {
    Packer list;
    list << int32_t(m_encoders.size());
    for (const Encoder& encoder : m_encoders) {
        Packer record;
        record << int32_t(1) << int32_t(encoder.Name.size());
        for (const QChar character : encoder.Name)
            record << character.unicode();
        record << encoder.Scale;
        list << int32_t(record.Bytes.size()) << record.Bytes;
    }
    constexpr int32_t fullList = 6;
    SendMessage(4101, (Packer() << fullList << int32_t(list.Bytes.size()) << list.Bytes).Bytes);
}

void CSimulatedInstrument::SendMessage(int32_t code, const QByteArray& payload) {
    Write((Packer() << code << int32_t(payload.size()) << payload).Bytes);
}

void CSimulatedInstrument::Write(const QByteArray& bytes) {
    if (!m_client || m_silent)
        return;
    if (m_bytesPerSecond > 0)
        m_waiting += bytes;
    else
        m_client->write(bytes);
}

void CSimulatedInstrument::WriteSlowly() {
    const int count = m_bytesPerSecond > 0 ? std::max(m_bytesPerSecond / 100, 1) : 1 << 30;
    if (m_client)
        m_client->write(m_waiting.left(count));
    m_waiting.remove(0, std::min<qsizetype>(count, m_waiting.size()));
    if (m_bytesPerSecond == 0)
        m_slowTimer.stop();
}

QString CSimulatedInstrument::Order(const QString& line) {
    const QStringList words = line.simplified().split(' ');
    const QString name = words[0], first = words.value(1);
    const bool on = first == "on";
    if (name == "probe" && words.size() > 1) {
        m_position = first.toDouble();
        m_speed = 0;
        if (words.size() > 2)
            m_distance = words[2].toDouble();
    } else if (name == "sweep") {
        m_speed = first.toDouble();
    } else if (name == "encoder") {
        m_encoderConnected = on;
    } else if (name == "airborne") {
        m_airborneLost = !on;
    } else if (name == "alarm") {
        SendMessage(8196, (Packer() << int32_t(first.toInt())).Bytes);
    } else if (name == "send") {
        SendMessage(first.toInt(), QByteArray::fromHex(words.value(2).toLatin1()));
    } else if (name == "silence") {
        m_silent = on;
    } else if (name == "slow") {
        m_bytesPerSecond = first.toInt();
        m_slowTimer.start(10);
    } else if (name == "lose") {
        if (m_client)
            m_client->abort();
    } else if (name == "damage") {
        SendDamaged(first);
    } else if (name == "flood") {
        StartFlood(first.toInt());
    } else {
        return Help();
    }
    return QStringLiteral("ok\n");
}
