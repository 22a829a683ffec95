#include "link/tcp_socket.h"

#include "foundation/logger.h"
#include "link/payload.h"
#include "platform/end_conversation.h"
#include "platform/line_watch.h"

#include <QNetworkProxy>
#include <QPointer>
#include <QTcpSocket>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <deque>
#include <mutex>
#include <new>

namespace {

constexpr qsizetype HeaderSize = 8;
constexpr qsizetype ReadSize = 256 << 10;
/// What may wait for the handler before the instrument is held back. More would only make the
/// live display lag behind.
constexpr qsizetype MaxWaitingBytes = 1 << 20;
constexpr qint64 ShortestTurn = 10, LongestTurn = 500; ///< milliseconds
/// Without counted frames. After a short one, some more may come that it has held up.
constexpr std::chrono::milliseconds ShortPause{100}, Pause{500};

struct Header {
    int32_t Code = 0;
    int32_t Length = 0;
};

Header HeaderAt(const QByteArray& bytes, qsizetype position) {
    FileReader reader(AsBytes(bytes).subspan(size_t(position), HeaderSize));
    return {reader.Read<int32_t>(), reader.Read<int32_t>()};
}

QByteArray MakeFrame(int32_t code, std::span<const std::byte> payload) {
    const int32_t length = int32_t(payload.size());
    QByteArray frame(HeaderSize + length, Qt::Uninitialized);
    std::memcpy(frame.data(), &code, 4);
    std::memcpy(frame.data() + 4, &length, 4);
    if (length > 0)
        std::memcpy(frame.data() + HeaderSize, payload.data(), payload.size());
    return frame;
}

/// Whole frames that were received together, or news of the connection.
struct Arrival {
    QByteArray Frames = {};
    qsizetype End = 0;
    SocketStatus Status{};
    SocketError Error = {};
    bool HasCounted = false;
    std::chrono::steady_clock::time_point CameAt = std::chrono::steady_clock::now();
};

} // namespace

struct CTCPSocket::Exchange {
    std::mutex Lock;
    std::deque<QByteArray> ToSend;
    bool SendAnnounced = false;
    std::deque<Arrival> Arrivals;
    qsizetype WaitingBytes = 0;
    bool ArrivalAnnounced = false;
    bool HeldBack = false;
    std::vector<QByteArray> Spare; ///< buffers to use again
};

/// The side of the connection that owns the socket; all of it runs on the socket's thread.
class CTCPSocket::Worker : public QObject {
public:
    Worker(const Options& options, CTCPSocket* connection)
        : m_options(options), m_connection(connection), m_exchange(connection->m_exchange.get()) {}

    void Start() {
        m_socket = std::make_unique<QTcpSocket>();
        m_socket->setProxy(QNetworkProxy::NoProxy); // the office's is no way to an instrument
        connect(m_socket.get(), &QTcpSocket::connected, this, &Worker::OnConnected);
        connect(m_socket.get(), &QTcpSocket::readyRead, this, &Worker::Read);
        connect(m_socket.get(), &QTcpSocket::bytesWritten, this, &Worker::OnBytesWritten);
        connect(m_socket.get(), &QTcpSocket::errorOccurred, this, &Worker::OnError);
        m_stalled.setInterval(1000);
        connect(&m_stalled, &QTimer::timeout, this, [this] { Report(SocketStatus::Stalled); });
        m_lineCheck.setInterval(500);
        connect(&m_lineCheck, &QTimer::timeout, this, &Worker::CheckLine);
        m_keepAlive.setTimerType(Qt::PreciseTimer);
        m_keepAlive.setInterval(m_options.KeepAliveInterval);
        connect(&m_keepAlive, &QTimer::timeout, this, [this] { SendKeepAlive(); });
        if (m_options.KeepAliveCode != 0)
            m_keepAlive.start();
        // Unbuffered: data goes straight into the buffers that are handed on, and stays with the
        // system, which holds the instrument back, until it is read.
        m_socket->connectToHost(m_options.Host, m_options.Port,
                                QIODevice::ReadWrite | QIODevice::Unbuffered);
    }

    void Send() {
        std::unique_lock guard(m_exchange->Lock);
        m_exchange->SendAnnounced = false;
        while (IsConnected() && m_socket->bytesToWrite() == 0 && !m_exchange->ToSend.empty()) {
            const QByteArray frame = std::move(m_exchange->ToSend.front());
            m_exchange->ToSend.pop_front();
            guard.unlock();
            errno = 0;
            if (m_socket->write(frame) < 0)
                return End(SocketStatus::Closed, errno);
            guard.lock();
        }
        if (IsConnected() && m_socket->bytesToWrite() > 0 && !m_stalled.isActive())
            m_stalled.start();
    }

    void Read() {
        while (IsConnected() && HasRoom()) {
            if (!MakeRoom())
                return End(SocketStatus::Closed, ENOMEM);
            errno = 0;
            const qint64 count =
                m_socket->read(m_received.data() + m_filled, m_received.size() - m_filled);
            if (count < 0)
                return End(SocketStatus::Closed, errno);
            if (count == 0)
                return;
            m_filled += count;
            if (!HandOnWholeFrames()) {
                Logger().Error("Instrument link: a frame of impossible length; connection closed");
                return End(SocketStatus::Closed, EPROTO);
            }
        }
    }

    void Stop() {
        Send();
        if (IsConnected())
            EndConversation(int(m_socket->socketDescriptor()));
        m_ended = true;
        m_stalled.stop();
        m_keepAlive.stop();
        m_lineCheck.stop();
        m_socket.reset();
    }

private:
    bool IsConnected() const {
        return !m_ended && m_socket && m_socket->state() == QTcpSocket::ConnectedState;
    }

    void OnConnected() {
        WatchLine(int(m_socket->socketDescriptor()));
        m_lineCheck.start();
        m_socket->setSocketOption(QTcpSocket::LowDelayOption, m_options.NoDelay ? 1 : 0);
        Report(SocketStatus::Connected);
        Send();
    }

    void CheckLine() {
        if (IsConnected() && IsLineDead(int(m_socket->socketDescriptor()), m_options.Patience))
            End(SocketStatus::Closed, ETIMEDOUT);
    }

    void OnBytesWritten() {
        m_stalled.stop();
        Send();
    }

    void OnError() {
        if (!m_ended)
            End(m_wasConnected ? SocketStatus::Closed : SocketStatus::ConnectFailed, 0);
    }

    /// Ends the connection once; its thread stays until the owner lets go.
    void End(SocketStatus status, int systemError) {
        if (m_ended)
            return;
        m_ended = true;
        m_stalled.stop();
        m_keepAlive.stop();
        m_lineCheck.stop();
        Report(status, {int(m_socket->error()), systemError});
        m_socket->abort();
    }

    void SendKeepAlive() {
        {
            const std::lock_guard guard(m_exchange->Lock);
            if (m_exchange->ToSend.size() >= MaxWaitingToSend)
                return;
            m_exchange->ToSend.push_back(MakeFrame(m_options.KeepAliveCode, {}));
        }
        Send();
    }

    bool HasRoom() {
        const std::lock_guard guard(m_exchange->Lock);
        m_exchange->HeldBack = m_exchange->WaitingBytes >= MaxWaitingBytes;
        return !m_exchange->HeldBack;
    }

    /// Space for the next read. It grows with what has arrived, not with what a header promises.
    bool MakeRoom() {
        try {
            if (m_received.isEmpty())
                m_received = TakeBuffer();
            else if (m_filled == m_received.size())
                m_received.resize(m_received.size() * 2);
            return true;
        } catch (const std::bad_alloc&) {
            return false;
        }
    }

    QByteArray TakeBuffer() {
        const std::lock_guard guard(m_exchange->Lock);
        if (m_exchange->Spare.empty())
            return QByteArray(ReadSize, Qt::Uninitialized);
        QByteArray buffer = std::move(m_exchange->Spare.back());
        m_exchange->Spare.pop_back();
        return buffer;
    }

    /// False when a frame's length cannot be right; the frames before it are handed on all the
    /// same.
    bool HandOnWholeFrames() {
        qsizetype end = 0;
        int counted = 0;
        bool valid = true;
        while (m_filled - end >= HeaderSize) {
            const auto [code, length] = HeaderAt(m_received, end);
            valid = length >= 0 && length <= MaxPayload;
            if (!valid || m_filled - end < HeaderSize + length)
                break;
            end += HeaderSize + length;
            counted += code == m_options.CountedCode;
        }
        if (end == 0)
            return valid;
        QByteArray next;
        const qsizetype rest = m_filled - end;
        if (rest > 0) {
            next = TakeBuffer();
            if (next.size() < rest)
                next.resize(m_received.size());
            std::memcpy(next.data(), m_received.constData() + end, size_t(rest));
        }
        m_connection->m_countedReceived += counted;
        HandOn({.Frames = std::move(m_received), .End = end, .HasCounted = counted > 0});
        m_received = std::move(next);
        m_filled = rest;
        return valid;
    }

    void Report(SocketStatus status, SocketError error = {}) {
        m_wasConnected |= status == SocketStatus::Connected;
        HandOn({.Status = status, .Error = error});
    }

    void HandOn(Arrival arrival) {
        bool announce = false;
        {
            const std::lock_guard guard(m_exchange->Lock);
            m_exchange->WaitingBytes += arrival.End;
            m_exchange->Arrivals.push_back(std::move(arrival));
            announce = !std::exchange(m_exchange->ArrivalAnnounced, true);
        }
        // The connection waits for this thread before it goes, so it is there.
        if (announce)
            QMetaObject::invokeMethod(&m_connection->m_turn, qOverload<>(&QTimer::start),
                                      Qt::QueuedConnection);
    }

    const Options m_options;
    CTCPSocket* const m_connection;
    Exchange* const m_exchange;
    std::unique_ptr<QTcpSocket> m_socket;
    QTimer m_stalled{this};
    QTimer m_keepAlive{this};
    QTimer m_lineCheck{this};
    QByteArray m_received; ///< begins with a header; filled up to m_filled
    qsizetype m_filled = 0;
    bool m_wasConnected = false;
    bool m_ended = false;
};

CTCPSocket::CTCPSocket(ISocketOwner& owner, const Options& options)
    : m_owner(owner), m_countedCode(options.CountedCode), m_exchange(std::make_unique<Exchange>()),
      m_worker(new Worker(options, this)) {
    m_turn.setInterval(0);
    m_sinceTurn.start();
    connect(&m_turn, &QTimer::timeout, this, &CTCPSocket::Deliver);
    m_thread.setObjectName("instrument link");
    m_worker->moveToThread(&m_thread);
    connect(&m_thread, &QThread::started, m_worker, &Worker::Start);
    connect(&m_thread, &QThread::finished, m_worker, &Worker::Stop);
    connect(&m_thread, &QThread::finished, m_worker, &QObject::deleteLater);
    m_thread.start();
}

CTCPSocket::~CTCPSocket() {
    // Nothing is posted to the worker here: the thread could take that and end before posting has
    // woken it, and what was woken would be gone.
    m_thread.quit();
    m_thread.wait();
}

void CTCPSocket::QueueMessage(int32_t code, std::span<const std::byte> payload) {
    {
        const std::lock_guard guard(m_exchange->Lock);
        if (m_exchange->ToSend.size() >= MaxWaitingToSend || payload.size() > size_t(MaxPayload))
            return;
        m_exchange->ToSend.push_back(MakeFrame(code, payload));
        if (std::exchange(m_exchange->SendAnnounced, true))
            return;
    }
    QMetaObject::invokeMethod(m_worker, &Worker::Send, Qt::QueuedConnection);
}

/// Slow ones are far apart anyway.
bool CTCPSocket::IsPause(Clock::duration wait, Clock::duration shortest) const {
    return wait >= std::max(shortest, 2 * m_gap);
}

bool CTCPSocket::IsInPause(Clock::duration shortest) const {
    return CountedFramesWaiting() == 0 && IsPause(Clock::now() - m_givenAt, shortest);
}

std::optional<std::chrono::milliseconds> CTCPSocket::CountedFlow() const {
    if (IsInPause(Pause))
        return {};
    return std::chrono::duration_cast<std::chrono::milliseconds>(m_cameAt - m_flowsSince);
}

bool CTCPSocket::AreCountedHeldUp() const {
    return IsInPause(ShortPause) || Clock::now() < m_caughtUpAt;
}

void CTCPSocket::NoteCounted(Clock::time_point cameAt) {
    constexpr std::chrono::seconds LongCatchUp{1};
    const auto wait = cameAt - m_givenAt;
    // The network brings them twice as fast as they are made, or better.
    if (IsPause(wait, ShortPause))
        m_caughtUpAt = cameAt + ShortPause + std::min<Clock::duration>(wait, LongCatchUp);
    if (IsPause(wait, Pause)) {
        m_flowsSince = cameAt;
        m_pauseEnded = true;
    }
    m_gap = cameAt - std::exchange(m_cameAt, cameAt);
}

void CTCPSocket::Deliver() {
    m_turn.stop();
    // As long as all else took since the last one: on a slow computer, few frames for each picture
    // would hold the instrument back.
    const qint64 length = std::clamp(m_sinceTurn.elapsed(), ShortestTurn, LongestTurn);
    QElapsedTimer turn;
    turn.start();
    DeliverUntil([&] { return turn.elapsed() >= length; });
}

void CTCPSocket::DeliverCounted() {
    const int64_t last = m_countedReceived; // more may come meanwhile
    if (m_countedGiven < last)
        DeliverUntil([this, last] { return m_countedGiven >= last; });
}

void CTCPSocket::DeliverUntil(const std::function<bool()>& isEnough) {
    if (m_delivering) // the owner runs an event loop; the next frame waits until it returns
        return;
    m_delivering = true;
    const QPointer<CTCPSocket> self(this);
    while (DeliverNext()) {
        if (!self)
            return;
        if (isEnough()) {
            m_turn.start();
            break;
        }
    }
    m_sinceTurn.start();
    m_delivering = false;
}

/// Calls the owner, who may delete this object. False when nothing has arrived.
bool CTCPSocket::DeliverNext() {
    if (m_position < m_end) {
        const QByteArray frames = m_frames; // keeps the payload, whatever the owner does
        const Header header = HeaderAt(frames, m_position);
        const qsizetype payload = m_position + HeaderSize;
        m_position = payload + header.Length;
        if (header.Code == m_countedCode) {
            ++m_countedGiven;
            m_givenAt = Clock::now();
        }
        m_owner.OnFrame(header.Code, std::as_bytes(std::span(frames.constData() + payload,
                                                             size_t(header.Length))));
        return true;
    }
    std::unique_lock guard(m_exchange->Lock);
    if (m_end > 0) {
        m_exchange->WaitingBytes -= m_end;
        if (m_frames.size() == ReadSize && m_exchange->Spare.size() < 8)
            m_exchange->Spare.push_back(std::move(m_frames));
        m_frames = {};
        m_position = m_end = 0;
        if (m_exchange->HeldBack && m_exchange->WaitingBytes < MaxWaitingBytes) {
            m_exchange->HeldBack = false;
            m_caughtUpAt = Clock::now() + ShortPause;
            QMetaObject::invokeMethod(m_worker, &Worker::Read, Qt::QueuedConnection);
        }
    }
    if (m_exchange->Arrivals.empty()) {
        m_exchange->ArrivalAnnounced = false;
        return false;
    }
    Arrival arrival = std::move(m_exchange->Arrivals.front());
    m_exchange->Arrivals.pop_front();
    guard.unlock();
    m_frames = std::move(arrival.Frames);
    m_end = arrival.End;
    if (arrival.HasCounted)
        NoteCounted(arrival.CameAt);
    if (m_end == 0) {
        if (arrival.Status != SocketStatus::Stalled)
            m_connected = arrival.Status == SocketStatus::Connected;
        m_owner.OnSocketState(arrival.Status, arrival.Error);
    }
    return true;
}
