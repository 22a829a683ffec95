#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QThread>
#include <QTimer>

#include <atomic>
#include <chrono>
#include <cstddef>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <utility>

/// How a connection fares.
enum class SocketStatus {
    Connected = 0,
    ConnectFailed = 1,
    Closed = 2,  ///< lost, closed by the instrument, or given up because its bytes made no sense
    Stalled = 9, ///< the instrument has taken nothing for a second; reported every second
};

/// Why a connection ended, as numbers for a message to the operator.
struct SocketError {
    int Socket = 0;
    int System = 0;
};

/// Who a connection was made for. Both calls may delete the connection.
class ISocketOwner {
public:
    virtual ~ISocketOwner() = default;
    /// The payload is valid only during the call.
    virtual void OnFrame(int32_t code, std::span<const std::byte> payload) = 0;
    virtual void OnSocketState(SocketStatus status, SocketError error) = 0;
};

/// The client end of the instrument link: one connection that carries frames both ways (int32
/// code, int32 payload length, payload). A thread of its own owns the socket. Frames reach the
/// owner on the thread that made this object, one at a time and in order, the next one only when
/// the owner's call has returned; meanwhile the instrument is held back. The socket's thread never
/// waits for the owner, so the connection can be closed at any time, also from inside a call.
/// Never reconnects: whoever wants another connection makes another object.
class CTCPSocket : public QObject {
public:
    static constexpr int32_t MaxPayload = 64 << 20;
    static constexpr size_t MaxWaitingToSend = 1500;

    struct Options {
        QString Host;
        uint16_t Port = 0;
        bool NoDelay = true;
        /// An empty frame with this code goes out in this interval, whatever else is sent.
        int32_t KeepAliveCode = 0;
        std::chrono::milliseconds KeepAliveInterval{10000};
        /// The connection counts as lost when nothing at the other end has answered for so long.
        std::chrono::milliseconds Patience{8000};
        int32_t CountedCode = 0; ///< see CountedFramesWaiting
    };

    /// Starts to connect at once.
    CTCPSocket(ISocketOwner& owner, const Options& options);
    /// Sends what the instrument takes without waiting, and gives it a moment to read that; what
    /// was received and not handled is lost.
    ~CTCPSocket() override;

    /// From any thread. Frames wait for the connection. With too many waiting the frame is dropped.
    void QueueMessage(int32_t code, std::span<const std::byte> payload);
    /// From any thread; true from the owner's Connected call to its Closed call.
    bool IsConnected() const { return m_connected; }
    /// How many frames with the options' CountedCode were received and not yet given to the owner.
    int CountedFramesWaiting() const { return int(m_countedReceived - m_countedGiven); }
    /// For how long they had come when the latest that the owner has came; nothing in a pause.
    std::optional<std::chrono::milliseconds> CountedFlow() const;
    /// Those from now on are of another kind, and nobody has waited for them before.
    void RestartCountedFlow() { m_flowsSince = m_cameAt = m_givenAt = Clock::now(); }
    /// Whether what a pause held up, also a short one, or the owner itself, may still come.
    bool AreCountedHeldUp() const;
    /// Whether one that the owner has had since the last call came after a pause.
    bool TakePause() { return std::exchange(m_pauseEnded, false); }
    /// Gives those that wait to the owner at once, with all that came before them. Inside a call of
    /// the owner it gives nothing: what waits then came later.
    void DeliverCounted();

private:
    using Clock = std::chrono::steady_clock;
    class Worker;
    struct Exchange;

    bool IsPause(Clock::duration wait, Clock::duration shortest) const;
    bool IsInPause(Clock::duration shortest) const;
    void NoteCounted(Clock::time_point cameAt);
    void Deliver();
    void DeliverUntil(const std::function<bool()>& isEnough);
    bool DeliverNext();

    ISocketOwner& m_owner;
    const int32_t m_countedCode;
    std::atomic<int64_t> m_countedReceived = 0, m_countedGiven = 0;
    // Of those that the owner has had:
    Clock::time_point m_cameAt{}, m_givenAt{}; ///< the latest
    Clock::duration m_gap{};                   ///< between the last two, as they came
    Clock::time_point m_flowsSince{};
    Clock::time_point m_caughtUpAt{}; ///< with what the last pause held up
    bool m_pauseEnded = false;
    std::unique_ptr<Exchange> m_exchange; ///< what the two threads share
    QThread m_thread;
    Worker* m_worker; ///< lives on m_thread and ends with it
    /// Frames are delivered in turns, so that a fast instrument leaves time for windows and keys.
    QTimer m_turn;
    QElapsedTimer m_sinceTurn;
    bool m_delivering = false;
    std::atomic<bool> m_connected = false;
    QByteArray m_frames; ///< received together; handled up to m_position
    qsizetype m_position = 0;
    qsizetype m_end = 0;
};
