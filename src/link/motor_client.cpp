#include "link/motor_client.h"

#include "foundation/crash.h"
#include "foundation/language.h"
#include "foundation/logger.h"
#include "foundation/result_info.h"
#include "link/instrument_connection.h"
#include "link/payload.h"
#include "platform/companion_process.h"
#include "platform/mailslot.h"
#include "platform/paths.h"

#include <QDir>
#include <QRandomGenerator>

#include <atomic>

namespace {

enum class ToMotorClient : int16_t { PointList = 0, Flag = 16, GoToZ = 17, Applied = 18 };
enum class FromMotorClient : int16_t { Ready = 5, Announced = 6, Front = 14, Key = 15, Asks = 20 };

/// The client names keys by their virtual-key codes. 0 for one that the instrument doesn't have.
int InstrumentKeyOfCode(int code) {
    constexpr int F1 = 0x70, F12 = 0x7B, Left = 0x25, Down = 0x28, Escape = 0x1B, Enter = 0x0D;
    if (code >= F1 && code <= F12)
        return 1 + code - F1;
    if (code >= Left && code <= Down)
        return 13 + code - Left;
    return code == Escape ? 17 : code == Enter ? 18 : 0;
}

MotorRefusal UnlessSent(bool sent) {
    return sent ? MotorRefusal() : Text::MotorCommandNotSent;
}

/// The sockets of the client that is there, as a crash may look into no object.
std::atomic<int> crashWritesTo = -1, crashReadsFrom = -1;

/// Without this program nobody watches the scanner. The client ends together with the program, so
/// the crash waits for its answer.
void StopMotorInCrash() {
    AskInCrash(crashWritesTo, int16_t(MotorCode::Stop), crashReadsFrom,
               int16_t(MotorReport::Stopped));
}

} // namespace

MotorRefusal CheckMotorPath(std::span<const MOTOR_POINT> points) {
    if (points.empty())
        return Text::NoMotorPath;
    return WithinTravel(points) ? MotorRefusal() : Text::OutsideMotorTravel;
}

CMotorClient::CMotorClient(Options options) : m_options(std::move(options)) {
    m_patience.setSingleShot(true);
    m_patience.setTimerType(Qt::PreciseTimer);
    connect(&m_patience, &QTimer::timeout, this, [this] {
        emit StateChanged();
        emit Silent();
    });
}

CMotorClient::~CMotorClient() {
    Stop();
}

// --- Its life

void CMotorClient::Start() {
    const CInstrumentConnection* connection = InstrumentConnection();
    const QString address = connection ? connection->Address() : QString();
    if ((IsConnected() || IsWaiting()) && address == m_address)
        return;
    Stop(); // one that never answered, or has no connection to this instrument
    if (connection)
        connect(connection, &CInstrumentConnection::ConnectionLost, this,
                &CMotorClient::OnInstrumentLost, Qt::UniqueConnection);
    m_address = address;
    const QString program = QDir(Paths::Program()).absoluteFilePath(m_options.Program);
    if (const auto why = Launch(program)) {
        Stop();
        QTimer::singleShot(0, this, [=, this] { emit NotStarted(program, *why); });
    } else {
        m_patience.start(m_options.Patience);
    }
    emit StateChanged();
}

std::optional<QString> CMotorClient::Launch(const QString& program) {
    if (!QFileInfo(program).isFile())
        return LangText(Text::MotorProgramMissing);
    QString number, serverName;
    for (int tries = 0; tries < 20 && (!m_server || m_server->Error() != 0); ++tries) {
        number = QString::number(QRandomGenerator::global()->bounded(1, 1001));
        serverName = QStringLiteral("MotionAgentLink\\Server\\") + number;
        m_server = std::make_unique<CMailslotServer>(
            serverName, [this](const QByteArray& message) { OnIpcMessage(message); });
    }
    if (m_server->Error() != 0)
        return FormatSystemError(m_server->Error());
    m_clientName = QStringLiteral("MotionAgentLink\\Client\\") + number;
    RemoveMailslot(m_clientName);

    m_process = std::make_unique<CompanionProcess>();
    m_process->setWorkingDirectory(Paths::Runtime()); // where the mailslots' names are files
    m_process->start(program,
                     {"-ip", m_address, "-ipcc", serverName, "-ipcs", m_clientName, "-hide", "0"});
    if (!m_process->waitForStarted())
        return m_process->errorString();
    connect(m_process.get(), &QProcess::finished, this,
            [this](int code, QProcess::ExitStatus status) {
                OnFinished(code, status == QProcess::CrashExit);
            });
    return {};
}

/// The client may have lost it, too, and not look for it again.
void CMotorClient::OnInstrumentLost() {
    m_address.clear();
    if (!IsWaiting())
        return;
    Stop();
    emit StateChanged();
}

void CMotorClient::OnFinished(int exitCode, bool crashed) {
    if (!m_client && !m_connected && exitCode == 0 && !crashed)
        return; // it may only have started the real one
    Logger().Warning("The motor-control client has ended (%d)", exitCode);
    m_process.release()->deleteLater(); // it is just calling
    Stop();
    emit StateChanged();
    emit Ended();
}

/// A client that is ended before it has read the word to stop would leave the motor running.
void CMotorClient::AwaitLastStop() {
    if (!std::exchange(m_stopUnanswered, false) || !m_process ||
        m_process->state() == QProcess::NotRunning)
        return;
    const QDeadlineTimer deadline(m_options.PatienceToStop);
    while (const std::optional<QByteArray> message = m_server->Await(deadline))
        if (message->startsWith(MakePayload(MotorReport::Stopped)))
            return;
    Logger().Warning("The motor-control client has not answered the last stop");
}

void CMotorClient::Stop() {
    AwaitLastStop();
    m_patience.stop();
    m_connected = m_moving = false;
    m_process.reset();
    if (m_client)
        SetLastAct(nullptr);
    m_client.reset();
    if (!m_clientName.isEmpty())
        RemoveMailslot(std::exchange(m_clientName, {}));
    m_server.reset();
}

// --- What it says

void CMotorClient::OnIpcMessage(const QByteArray& message) {
    if (message.size() < 2)
        return;
    FileReader fields(message);
    const auto type = fields.Read<int16_t>();
    switch (FromMotorClient(type)) {
    case FromMotorClient::Announced:
        if (m_client)
            return;
        m_client = std::make_unique<CMailslotClient>(m_clientName);
        crashWritesTo = m_client->Socket();
        crashReadsFrom = m_server->Socket();
        return SetLastAct(StopMotorInCrash);
    case FromMotorClient::Ready:
        m_patience.stop();
        if (std::exchange(m_connected, true))
            return;
        emit StateChanged();
        return emit Ready();
    case FromMotorClient::Front:
        return emit FrontWanted();
    case FromMotorClient::Asks:
        return emit Asked();
    case FromMotorClient::Key: {
        const int64_t size = fields.BytesLeft();
        const int code = size == 0   ? 0
                         : size == 1 ? fields.Read<uint8_t>()
                                     : fields.Read<int16_t>();
        if (const int key = InstrumentKeyOfCode(code))
            emit KeyPressed(key);
        return;
    }
    }
    if (MotorReport(type) == MotorReport::Stopped)
        m_stopUnanswered = false;
    if (type == 8 || type == 9 || type == 11 || type == 12)
        emit Reported(type);
}

// --- What it is told

bool CMotorClient::Write(const QByteArray& message) {
    return m_client && m_client->Write(message);
}

MotorRefusal CMotorClient::SendMotorPointList(std::span<const MOTOR_POINT> points, int32_t speedX,
                                              int32_t speedY) {
    if (const MotorRefusal refusal = CheckMotorPath(points))
        return refusal;
    QByteArray message = MakePayload(ToMotorClient::PointList, speedX, speedY);
    for (const MOTOR_POINT& point : points) // the check allows for rounding; a motor may not
        message += MakePayload(std::clamp(point.x, 0.0, MotorTravel.X),
                               std::clamp(point.y, 0.0, MotorTravel.Y), point.flag);
    return UnlessSent(Write(message));
}

MotorRefusal CMotorClient::Move(std::span<const MOTOR_POINT> points) {
    constexpr int32_t PositioningSpeed = 50;
    if (const MotorRefusal refusal = SendMotorPointList(points, PositioningSpeed, PositioningSpeed))
        return refusal;
    m_moving = SendMotorCode(MotorCode::Go);
    return UnlessSent(m_moving);
}

void CMotorClient::EndMove() {
    if (m_moving)
        SendMotorCode(MotorCode::Stop);
}

MotorRefusal CMotorClient::SendMotorZPosition(double z) {
    if (!std::isfinite(z)) // a file can hold anything
        return Text::MotorCommandNotSent;
    return UnlessSent(Write(MakePayload(ToMotorClient::GoToZ, z)));
}

bool CMotorClient::SendMotorCode(MotorCode code) {
    const bool sent = Write(MakePayload(code));
    m_stopUnanswered |= sent && code == MotorCode::Stop;
    m_moving &= code != MotorCode::Stop;
    return sent;
}

void CMotorClient::SendMotorIpcFlag(bool on) {
    Write(MakePayload(ToMotorClient::Flag, int32_t(on)));
}

void CMotorClient::NotifyMotionAgentOnApply() {
    Write(MakePayload(ToMotorClient::Applied, int32_t(1)));
}

CMotorClient& MotorClient() {
    if (CMotorClient* provided = Provide<CMotorClient>::Current())
        return *provided;
    static CMotorClient none({});
    return none;
}
