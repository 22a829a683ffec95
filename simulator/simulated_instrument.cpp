#include "simulator/simulated_instrument.h"

#include "simulator/wire.h"

#include <QNetworkDatagram>
#include <QNetworkInterface>
#include <QNetworkProxy>

namespace {

constexpr size_t MostCommandsKept = 10'000;

std::vector<QHostAddress> OwnAddresses() {
    std::vector<QHostAddress> addresses;
    for (const QHostAddress& address : QNetworkInterface::allAddresses())
        if (address.protocol() == QAbstractSocket::IPv4Protocol)
            addresses.push_back(address);
    return addresses;
}

} // namespace

CSimulatedInstrument::CSimulatedInstrument(const Options& options)
    : m_options(options), m_bench(options.Plate, options.Seed) {
    connect(&m_search, &QUdpSocket::readyRead, this, &CSimulatedInstrument::OnSearch);
    connect(&m_orders, &QUdpSocket::readyRead, this, [this] {
        while (m_orders.hasPendingDatagrams()) {
            const QNetworkDatagram order = m_orders.receiveDatagram();
            m_orders.writeDatagram(order.makeReply(Order(order.data()).toUtf8()));
        }
    });
    connect(&m_pulseTimer, &QTimer::timeout, this, &CSimulatedInstrument::OnPulseTimer);
    connect(&m_slowTimer, &QTimer::timeout, this, &CSimulatedInstrument::WriteSlowly);
    m_hand.Reach = options.Plate.Length;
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
            info << int16_t(4) << m_options.Generation << int32_t(m_options.Compatible);
        info << int32_t(0) << int16_t(0) << m_options.ChannelCount << m_options.HardwareType;
        if (m_options.Generation > 0)
            info << m_options.Name + " module" << ProtocolFlags();
        Packer message;
        message << reply << int32_t(info.Bytes.size()) << info.Bytes;
        m_search.writeDatagram(message.Bytes, datagram.senderAddress(),
                               uint16_t(datagram.senderPort()));
    }
}

uint8_t CSimulatedInstrument::ProtocolFlags() const {
    constexpr int hasTurbo = 1, tellsWhich = 2, inTurbo = 4;
    return uint8_t(hasTurbo | tellsWhich | (m_turbo ? inTurbo : 0));
}

bool CSimulatedInstrument::IsConnected() const {
    return m_client && m_client->state() == QTcpSocket::ConnectedState;
}

ChannelSetup CSimulatedInstrument::Channel(int number) const {
    const auto found = m_session.Channels.find(number);
    return found == m_session.Channels.end() ? ChannelSetup() : found->second;
}

void CSimulatedInstrument::OnConnection(QTcpServer& server) {
    while (QTcpSocket* client = server.nextPendingConnection()) {
        if (m_client)
            m_client->abort();
        m_client = client;
        m_received.clear();
        m_waiting.clear();
        m_coming.clear();
        m_floodRounds = 0;
        if (m_options.With.Keeps == 0)
            m_session = {};
        OnTrackingMode(0);
        m_bench.Purpose = Workbench::Work::LineScan;
        client->setSocketOption(QTcpSocket::LowDelayOption, 1);
        connect(client, &QTcpSocket::readyRead, this, &CSimulatedInstrument::OnReceived);
        connect(client, &QTcpSocket::bytesWritten, this, &CSimulatedInstrument::ContinueFlood);
        connect(client, &QTcpSocket::disconnected, client, &QObject::deleteLater);
        m_due = 0;
        m_sinceTick.start();
        m_pulseTimer.start(10);
        SendMessage(4105, QByteArray(1, 1)); // has an interface gate
    }
}

void CSimulatedInstrument::OnReceived() {
    if (m_standingStill)
        return;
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
        Remember({code, payload});
        if (!m_silent || code == 4101) // a request for a record waits for its answer
            OnCommand(code, payload);
    }
}

void CSimulatedInstrument::Remember(const Command& command) {
    constexpr int32_t keepAlive = 2456, nextRecord = 4101;
    if (command.Code == keepAlive || command.Code == nextRecord)
        return;
    if (m_commands.size() == MostCommandsKept)
        m_commands.pop_front();
    m_commands.push_back(command);
}

/// Kind 0 ends a calibration; any other makes the instrument ready for its file.
void CSimulatedInstrument::OnCalibration(const QByteArray& payload) {
    constexpr int untimedLineScan = 7, scanByTime = 67, timedLineScan = 71;
    constexpr int tofdFile = 17, motorFile = 23, mainFile = 99;
    Unpacker fields(payload);
    m_session.ChannelsSettled = false;
    const int kind = m_session.Kind = fields.Take<uint8_t>();
    if (kind == 0)
        return;
    if (m_refusing)
        return SendMessage(4097, payload.left(1));
    const int file = fields.Take<uint8_t>();
    // A line scan that goes by time from now on, or by encoder, stays the scan that it was.
    const bool lineScan = kind == untimedLineScan || kind == scanByTime || kind == timedLineScan;
    if (!lineScan || file != mainFile)
        m_session.CalibrationFile = file;
    m_bench.Purpose = file == tofdFile    ? Workbench::Work::Tofd
                      : file == motorFile ? Workbench::Work::Motor
                                          : Workbench::Work::LineScan;
    if (std::exchange(m_hand.Clamped, file == motorFile) && !m_hand.Clamped && m_hand.IsLeftAlone())
        m_distance = Workbench::MiddleOfPlate;
    Later(file == mainFile ? 0 : int(m_options.With.ReadyDelay),
          [=, this] { SendMessage(8194, payload.mid(1, 1)); });
}

/// Left alone, the hand waits at the edge of the area while a scan is set up, and goes over it when
/// the scan has had its warm-up.
void CSimulatedInstrument::OnTrackingMode(int mode) {
    using Work = Workbench::Work;
    constexpr int locating = 2, swivelling = 3;
    constexpr int64_t warmUp = 3'200'000;
    m_session.TrackingMode = mode;
    m_airborne.Sources = std::max(mode - 1, 0);
    if (mode != 0)
        m_bench.Purpose = mode == swivelling ? Work::SwivellingByHand : Work::ByHand;
    else if (m_bench.Purpose == Work::ByHand || m_bench.Purpose == Work::SwivellingByHand)
        m_bench.Purpose = Work::LineScan;
    if (mode < locating) {
        m_session.ScanComes = false;
        if (m_raster && m_raster->Endless)
            m_raster.reset();
    } else if (m_session.ScanComes && m_hand.IsLeftAlone() && !m_raster) {
        Raster path{{0, Workbench::EdgeOfArea}, m_airborne.Base, PatchWidth};
        if (m_bench.UnderProbe() == Workbench::Specimen::Floor)
            path.Index = 10, path.Width = 40, path.Swivel = mode == swivelling ? 8 : 0;
        m_raster = {path, 0, m_now + warmUp, true};
    }
}

void CSimulatedInstrument::OnCommand(int32_t code, const QByteArray& payload) {
    Unpacker fields(payload);
    switch (code) {
    case 4097:
        OnCalibration(payload);
        break;
    case 4098: { // asks for a calibration file; the content only has to come back one day
        const auto number = fields.Take<uint8_t>();
        SendMessage(4098, QByteArray(1, char(number)) + QByteArray(256, char(number ^ 0x5A)));
        break;
    }
    case 4101:
        ++m_session.Requests;
        if (m_hurrying && !m_session.Streaming) {
            m_due = std::max(m_due, 1.0);
            OnPulseTimer();
        }
        break;
    case 4102:
        m_session.Streaming = fields.Take<int32_t>() != 0;
        m_session.Requests = 0;
        m_session.ScanComes = true;
        break;
    case 4103:
        ++m_zeroCalibrations;
        break;
    case 4104:
        TakeEffect([this] { SendMessage(4101, m_encoders.List()); });
        break;
    case 4123:
        TakeEffect([this, payload, several = m_session.SeveralEncoders] {
            const Habits& with = m_options.With;
            if (m_encoders.OnCommand(Unpacker(payload), several, WheelPlacesNow(), with) &&
                with.ZeroDelay >= 0)
                Later(int(with.ZeroDelay), [this] { Answer(8200); });
        });
        break;
    case 4124:
        OnTrackingMode(fields.Take<int32_t>());
        break;
    case 4127:
        m_session.Parallel = fields.Take<int32_t>() != 0;
        m_session.ChannelsSettled = false;
        break;
    case 4129: {
        const bool unlimited = fields.Take<int32_t>() != 0;
        OnRateLimit(unlimited ? 0 : fields.Take<int32_t>(), true);
        break;
    }
    case 4130: {
        const auto mode = fields.Take<uint8_t>();
        fields.Take<uint16_t>();
        const auto rate = fields.Take<uint16_t>();
        fields.Take<uint16_t>();
        OnRateLimit(mode == 0 ? rate : 0, fields.Take<uint8_t>() != 0);
        break;
    }
    case 4132: // is there a motor?
        m_session.MotorOn = true;
        SendMessage(8199, (Packer() << int32_t(m_motorPresent)).Bytes);
        break;
    case 4133:
        m_session.MotorOn = fields.Take<int32_t>() != 0;
        break;
    case 4136:
        m_session.SeveralEncoders = fields.Take<int32_t>() != 0;
        if (m_session.SeveralEncoders)
            SendMessage(8209); // its inputs have no encoders yet
        break;
    case 4138: // the motor's height is marked
        SendMessage(8208, (Packer() << m_height).Bytes);
        break;
    case 4140:
        m_turbo = fields.Take<int32_t>() != 0;
        break;
    case 4141: // names no channel
        TakeEffect([this, number = m_session.Target, samples = fields.Take<int32_t>()] {
            ChannelSetup& channel = m_session.Channels[number];
            channel.ToldGateSamples = samples;
            if (m_options.With.GateWithRange == 0)
                channel.GateSamples = samples;
        });
        SendMessage(8210);
        break;
    default:
        OnChannelCommand(code, payload);
    }
}

/// A scan begins with its rate, as does the measurement before it.
void CSimulatedInstrument::OnRateLimit(int rate, bool answered) {
    constexpr int setUpRate = 25;
    constexpr int spectraFile = 25; // of the scans along a line, only that one works on request
    if (std::exchange(m_session.RateLimit, rate) != rate && m_options.With.CountsAnew != 0)
        m_encoders.Zero(WheelPlacesNow());
    if (rate == setUpRate && (m_options.Generation < 2 || !answered))
        m_hand.OnSetUpBegins();
    else if (answered && (m_session.Streaming || m_session.CalibrationFile == spectraFile))
        BeginPass();
    if (answered)
        Answer(4112);
}

/// The hand lifts the probe to where a pass begins, and no wheel turns on that way.
void CSimulatedInstrument::BeginPass() {
    const SimulatedEncoders::Places before = WheelPlacesNow();
    m_hand.OnScanBegins(m_now);
    m_encoders.Lift(before, WheelPlacesNow());
}

/// The commands that begin with the channel that they mean.
void CSimulatedInstrument::OnChannelCommand(int32_t code, const QByteArray& payload) {
    static const std::set<int32_t> codes = {4096, 4099, 4113, 4114, 4115,
                                            4116, 4117, 4120, 4121, 4122};
    if (!codes.contains(code))
        return;
    Unpacker fields(payload);
    const auto target = fields.Take<int64_t>();
    const int number = target >= 1 && target <= m_options.ChannelCount ? int(target) : 1;
    m_session.Target = number;
    ChannelSetup& channel = m_session.Channels[number];
    switch (code) {
    case 4096: {
        const auto index = fields.Take<uint32_t>();
        if (index < channel.Params.size() && !(index == ChannelSetup::PRF && channel.PRFLocked))
            Set(number, index, fields.Take<float>());
        if (m_confirming && ChannelSetup::ShapesTrace(index))
            SendMessage(8210); // from here on the traces have their new length
        break;
    }
    case 4113:
        channel.PRFLocked = fields.Take<int32_t>() != 0;
        break;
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
        if (m_confirming && channel.At(ChannelSetup::IEActive) != 0)
            SendMessage(8210);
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
            Set(number, index, value);
    }
    for (auto count = fields.Take<int32_t>(); count > 0; --count)
        fields.Take<float>(); // the gain over time is the program's business
    channel.PRFLocked = fields.Take<int32_t>() == 0;
    channel.AScanLogic = fields.Take<int16_t>();
    channel.SendTimes = fields.Take<int32_t>() != 0;
    // The channels that the program sends whole are those that it uses, until it calibrates
    // or chooses how they fire.
    if (!std::exchange(m_session.ChannelsSettled, true))
        m_session.Active.clear();
    m_session.Active.insert(number);
}

/// Unless another program has connected by then.
void CSimulatedInstrument::Later(int milliseconds, const std::function<void()>& act) {
    if (milliseconds <= 0 || !m_client)
        act();
    else
        QTimer::singleShot(milliseconds, m_client, act);
}

void CSimulatedInstrument::Set(int channel, uint32_t param, float value) {
    const Habits& with = m_options.With;
    const double rest = // of the A-scan that is under way
        with.SlowAveraging != 0 ? 1000 / m_session.Channels[channel].PulseRate(with) : 0;
    TakeEffect(
        [=, this] {
            ChannelSetup& setup = m_session.Channels[channel];
            setup.Params[param] = value;
            if (param == ChannelSetup::Range)
                setup.GateSamples = setup.ToldGateSamples;
        },
        rest);
}

/// Each setting in its turn, however much sooner the next one could be in force.
void CSimulatedInstrument::TakeEffect(std::function<void()> act, double rest) {
    m_coming.push_back(std::move(act));
    Later(int(m_options.With.SettingsDelay + rest), [this] {
        if (m_coming.empty())
            return;
        m_coming.front()();
        m_coming.pop_front();
    });
}

void CSimulatedInstrument::Answer(int32_t code) {
    AnswerHabit& habit = m_answers[code];
    if (habit.Delay < 0)
        ++habit.Held;
    else
        Later(habit.Delay, [this, code] { SendMessage(code); });
}

void CSimulatedInstrument::TellOfMotor(int32_t code, const QByteArray& payload) {
    Later(int(m_options.With.StepDelay), [=, this] { SendMessage(code, payload); });
}

void CSimulatedInstrument::SendMessage(int32_t code, const QByteArray& payload) {
    Write((Packer() << code << int32_t(payload.size()) << payload).Bytes);
}

void CSimulatedInstrument::Write(const QByteArray& bytes) {
    if (!m_client || m_silent)
        return;
    if (m_standingStill || m_bytesPerSecond > 0 || !m_waiting.isEmpty())
        m_waiting += bytes;
    else
        m_client->write(bytes);
}

/// Nothing is lost: all arrives afterwards.
void CSimulatedInstrument::StandStill(int milliseconds) {
    m_standingStill = true;
    QTimer::singleShot(milliseconds, this, [this] {
        m_standingStill = false;
        WriteSlowly();
        if (m_client)
            OnReceived();
    });
}

void CSimulatedInstrument::WriteSlowly() {
    if (m_standingStill)
        return;
    const int count = m_bytesPerSecond > 0 ? std::max(m_bytesPerSecond / 100, 1) : 1 << 30;
    if (m_client)
        m_client->write(m_waiting.left(count));
    m_waiting.remove(0, std::min<qsizetype>(count, m_waiting.size()));
    if (m_bytesPerSecond == 0)
        m_slowTimer.stop();
}
