#include "link/payload.h"
#include "link/tcp_socket.h"
#include "simulator/running_simulator.h"
#include "support/wait_until.h"

#include <QElapsedTimer>
#include <QTcpServer>
#include <QTcpSocket>

#include <future>
#include <gmock/gmock.h>
#include <linux/filter.h>
#include <sys/socket.h>
#include <thread>

using namespace std::chrono_literals;

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// Writes down what a connection tells, and may do something at each frame.
class Listener : public ISocketOwner {
public:
    void OnFrame(int32_t code, std::span<const std::byte> payload) override {
        Codes.push_back(code);
        Payload =
            QByteArray(reinterpret_cast<const char*>(payload.data()), qsizetype(payload.size()));
        if (AtFrame)
            AtFrame();
    }
    void OnSocketState(SocketStatus status, SocketError) override { States.push_back(status); }

    std::vector<int32_t> Codes;
    QByteArray Payload;
    std::vector<SocketStatus> States;
    std::function<void()> AtFrame;
};

/// The instrument's end, byte by byte.
class TcpSocketTest : public testing::Test {
protected:
    TcpSocketTest() {
        m_server.listen(QHostAddress::LocalHost);
        Connect();
    }
    void Connect(CTCPSocket::Options options = {}) {
        options.Host = "127.0.0.1";
        options.Port = m_server.serverPort();
        m_socket = std::make_unique<CTCPSocket>(m_listener, options);
        ASSERT_TRUE(WaitUntil([&] { return m_server.hasPendingConnections(); }));
        m_peer.reset(m_server.nextPendingConnection());
    }
    /// Anew, with frames of this code counted.
    void ConnectAndCount(int32_t code) {
        m_socket.reset();
        m_listener.States.clear();
        CTCPSocket::Options options;
        options.CountedCode = code;
        Connect(options);
        ASSERT_TRUE(WaitForState(SocketStatus::Connected));
    }
    static QByteArray Frame(int32_t code, const QByteArray& payload = {}) {
        return MakePayload(code, int32_t(payload.size()), payload);
    }
    bool WaitForState(SocketStatus status) {
        return WaitUntil(
            [&] { return !m_listener.States.empty() && m_listener.States.back() == status; });
    }

    QTcpServer m_server;
    Listener m_listener;
    std::unique_ptr<QTcpSocket> m_peer;
    std::unique_ptr<CTCPSocket> m_socket;
};

TEST_F(TcpSocketTest, APulledCableIsToldWhetherCommandsAreSentOrNot) {
    for (const bool sends : {false, true}) {
        m_socket.reset();
        m_listener.States.clear();
        CTCPSocket::Options options;
        options.Patience = std::chrono::seconds(1);
        Connect(options);
        ASSERT_TRUE(WaitForState(SocketStatus::Connected));
        // From now on the system drops every packet for the peer, and answers none.
        sock_filter drop = BPF_STMT(BPF_RET | BPF_K, 0);
        const sock_fprog filter{1, &drop};
        ASSERT_EQ(setsockopt(int(m_peer->socketDescriptor()), SOL_SOCKET, SO_ATTACH_FILTER, &filter,
                             sizeof(filter)),
                  0);
        if (sends)
            m_socket->QueueMessage(1, {});
        EXPECT_TRUE(
            WaitUntil([&] { return m_listener.States.back() == SocketStatus::Closed; }, 20'000))
            << sends;
    }
}

TEST_F(TcpSocketTest, AnInstrumentThatIsTooBusyToReadIsNotGivenUp) {
    m_socket.reset();
    CTCPSocket::Options options;
    options.Patience = std::chrono::milliseconds(500);
    Connect(options);
    m_peer->setReadBufferSize(1);
    m_socket->QueueMessage(1, std::vector<std::byte>(32 << 20));
    ASSERT_TRUE(WaitUntil(
        [&] { return std::ranges::count(m_listener.States, SocketStatus::Stalled) >= 3; }, 20'000));
    EXPECT_TRUE(m_socket->IsConnected());
}

TEST_F(TcpSocketTest, FramesArriveWholeHoweverTheyAreCut) {
    const QByteArray bytes = Frame(1, "abc") + Frame(2) + Frame(3, QByteArray(300'000, 'x'));
    for (const qsizetype piece : {1, 7, 8, 11}) {
        m_listener.Codes.clear();
        for (qsizetype i = 0; i < 40; i += piece) {
            m_peer->write(bytes.mid(i, piece));
            m_peer->flush();
        }
        const qsizetype sent = (40 + piece - 1) / piece * piece;
        m_peer->write(bytes.mid(sent));
        ASSERT_TRUE(WaitUntil([&] { return m_listener.Codes.size() == 3; })) << piece;
        EXPECT_THAT(m_listener.Codes, ElementsAre(1, 2, 3));
        EXPECT_EQ(m_listener.Payload, QByteArray(300'000, 'x'));
    }
}

TEST_F(TcpSocketTest, AConnectionLostAtAnyByteGivesTheWholeFramesAndOneNotice) {
    const QByteArray whole = Frame(1, "first"), cut = Frame(2, "second");
    for (qsizetype length = 0; length < cut.size(); ++length) {
        m_peer->write(whole + cut.left(length));
        m_peer->disconnectFromHost();
        ASSERT_TRUE(WaitForState(SocketStatus::Closed)) << length;
        EXPECT_THAT(m_listener.Codes, ElementsAre(1)) << length;
        EXPECT_THAT(m_listener.States, ElementsAre(SocketStatus::Connected, SocketStatus::Closed));
        EXPECT_FALSE(m_socket->IsConnected());
        m_listener.Codes.clear();
        m_listener.States.clear();
        Connect();
    }
}

TEST_F(TcpSocketTest, ALengthThatCannotBeRightEndsTheConnection) {
    for (const int32_t length : {-1, INT32_MIN, CTCPSocket::MaxPayload + 1, INT32_MAX}) {
        m_peer->write(Frame(1) + MakePayload(int32_t(2), length) + Frame(3));
        ASSERT_TRUE(WaitForState(SocketStatus::Closed)) << length;
        EXPECT_THAT(m_listener.Codes, ElementsAre(1)) << length;
        m_listener.Codes.clear();
        m_listener.States.clear();
        Connect();
    }
}

TEST_F(TcpSocketTest, CanBeClosedWhileAFrameIsHandled) {
    m_listener.AtFrame = [&] { m_socket.reset(); };
    m_peer->write(Frame(1, "payload") + Frame(2));
    ASSERT_TRUE(WaitUntil([&] { return !m_socket; }));
    WaitUntil([] { return false; }, 50);
    EXPECT_THAT(m_listener.Codes, ElementsAre(1));
    EXPECT_EQ(m_listener.Payload, "payload");
}

TEST_F(TcpSocketTest, ClosesAtOnceWhileTheInstrumentIsHeldBack) {
    QThread::msleep(20);
    const QByteArray frame = Frame(1, QByteArray(1000, 'x'));
    for (int i = 0; i < 50'000; ++i)
        m_peer->write(frame); // far more than may wait
    m_peer->flush();
    QThread::msleep(50);
    QElapsedTimer closing;
    closing.start();
    m_socket.reset();
    EXPECT_LT(closing.elapsed(), 1000);
}

TEST_F(TcpSocketTest, ASlowPictureTakesNoMoreTimeThanTheFramesThatWait) {
    constexpr size_t count = 500;
    qint64 handling = 0, drawing = 0;
    const auto spend = [](qint64& sum, unsigned long milliseconds) {
        QElapsedTimer timer;
        timer.start();
        QThread::msleep(milliseconds);
        sum += timer.elapsed();
    };
    m_listener.AtFrame = [&] { spend(handling, 1); };
    QTimer picture;
    picture.callOnTimeout([&] { spend(drawing, 100); });
    picture.start(0);
    for (size_t i = 0; i < count; ++i)
        m_peer->write(Frame(1));
    ASSERT_TRUE(WaitUntil([&] { return m_listener.Codes.size() == count; }));
    EXPECT_LT(drawing, 2 * handling + 200);
}

TEST_F(TcpSocketTest, AHandlerWithAnEventLoopGetsNoSecondFrame) {
    int depth = 0, deepest = 0;
    m_listener.AtFrame = [&] {
        deepest = std::max(deepest, ++depth);
        WaitUntil([] { return false; }, 20);
        --depth;
    };
    m_peer->write(Frame(1) + Frame(2) + Frame(3));
    ASSERT_TRUE(WaitUntil([&] { return m_listener.Codes.size() == 3 && depth == 0; }));
    EXPECT_EQ(deepest, 1);
}

TEST_F(TcpSocketTest, GivesCountedFramesAtOnceWithAllBeforeThem) {
    ConnectAndCount(7);
    m_peer->write(Frame(7) + Frame(1) + Frame(7) + Frame(2));
    m_peer->flush();
    for (int i = 0; i < 10'000 && m_socket->CountedFramesWaiting() < 2; ++i)
        QThread::msleep(1); // without an event loop nothing is given
    EXPECT_THAT(m_listener.Codes, IsEmpty());
    m_listener.AtFrame = [&] { m_socket->DeliverCounted(); };
    while (m_socket->CountedFramesWaiting() > 0) // they may just be on their way between threads
        m_socket->DeliverCounted();
    EXPECT_THAT(m_listener.Codes, ElementsAre(7, 1, 7));
    EXPECT_TRUE(WaitUntil([&] { return m_listener.Codes.size() == 4; }));
}

TEST_F(TcpSocketTest, ForgetsInAPauseHowLongCountedFramesHaveCome) {
    ConnectAndCount(7);
    EXPECT_FALSE(m_socket->CountedFlow());
    const auto flowsFor = [&](std::chrono::milliseconds milliseconds) {
        return WaitUntil([&] {
            m_peer->write(Frame(7));
            return m_socket->CountedFlow() >= milliseconds;
        });
    };
    ASSERT_TRUE(flowsFor(100ms));
    m_socket->RestartCountedFlow();
    EXPECT_LT(m_socket->CountedFlow(), 100ms);
    ASSERT_TRUE(flowsFor(100ms));
    EXPECT_TRUE(WaitUntil([&] { return !m_socket->CountedFlow(); }));
    m_socket->RestartCountedFlow();
    EXPECT_TRUE(m_socket->CountedFlow()) << "nobody has waited for them before";
    EXPECT_TRUE(WaitUntil([&] { return !m_socket->CountedFlow(); }));
    QElapsedTimer again;
    again.start();
    ASSERT_TRUE(flowsFor(1ms));
    EXPECT_LE(m_socket->CountedFlow(), std::chrono::milliseconds(again.elapsed()));
}

TEST_F(TcpSocketTest, KnowsThePauseBehindTheVeryFirstCountedFrame) {
    ConnectAndCount(7);
    m_socket->RestartCountedFlow();
    m_peer->write(Frame(7));
    ASSERT_TRUE(WaitUntil([&] { return m_listener.Codes.size() == 1; }));
    EXPECT_TRUE(WaitUntil([&] { return !m_socket->CountedFlow(); }, 3000));
}

TEST_F(TcpSocketTest, ACountedFrameBehindAPauseIsKnownHoweverLateTheOwnerGetsIt) {
    ConnectAndCount(7);
    const QDeadlineTimer busy(700);
    while (!busy.hasExpired()) {
        m_peer->write(Frame(7));
        m_peer->flush();
        QThread::msleep(10);
    }
    std::optional<std::chrono::milliseconds> atFirst;
    m_listener.AtFrame = [&] { atFirst = atFirst.value_or(m_socket->CountedFlow().value()); };
    EXPECT_TRUE(WaitUntil([&] { return atFirst.has_value(); }));
    EXPECT_LT(atFirst, 100ms);
}

TEST_F(TcpSocketTest, TakesTheWayOfSlowFramesForNoPause) {
    ConnectAndCount(7);
    for (int i = 0; i < 4; ++i) {
        m_peer->write(Frame(7));
        m_peer->flush();
        WaitUntil([] { return false; }, 600);
    }
    EXPECT_GE(m_socket->CountedFlow(), 1200ms);
    EXPECT_TRUE(WaitUntil([&] { return !m_socket->CountedFlow(); }));
}

TEST_F(TcpSocketTest, SendsInOrderAndDropsWhatIsTooMuch) {
    m_socket.reset();
    m_peer.reset();
    CTCPSocket::Options options;
    options.Host = "127.0.0.1";
    options.Port = m_server.serverPort();
    m_server.pauseAccepting();
    m_socket = std::make_unique<CTCPSocket>(m_listener, options);
    // Nobody reads: the system takes some frames, the rest waits, and what is too much is dropped.
    const QByteArray payload(40'000, 'x');
    for (int32_t i = 0; i < 2000; ++i)
        m_socket->QueueMessage(i, AsBytes(payload));
    ASSERT_TRUE(WaitForState(SocketStatus::Stalled));

    m_server.resumeAccepting();
    ASSERT_TRUE(WaitUntil([&] { return m_server.hasPendingConnections(); }));
    m_peer.reset(m_server.nextPendingConnection());
    constexpr int32_t lastCode = 99'999; // goes out once there is room again
    bool lastIsSent = false;
    std::vector<int32_t> codes;
    QByteArray received;
    ASSERT_TRUE(WaitUntil(
        [&] {
            received += m_peer->readAll();
            qsizetype position = 0;
            while (received.size() - position >= 8) {
                FileReader frame(AsBytes(received).subspan(size_t(position)));
                const auto code = frame.Read<int32_t>();
                const auto length = frame.Read<int32_t>();
                if (frame.BytesLeft() < length)
                    break;
                codes.push_back(code);
                position += 8 + length;
            }
            received.remove(0, position);
            if (codes.size() > 1000 && !std::exchange(lastIsSent, true))
                m_socket->QueueMessage(lastCode, {});
            return !codes.empty() && codes.back() == lastCode;
        },
        30'000))
        << codes.size();
    codes.pop_back();
    ASSERT_GE(codes.size(), CTCPSocket::MaxWaitingToSend);
    EXPECT_LT(codes.size(), 2000u);
    EXPECT_TRUE(std::ranges::is_sorted(codes));
    constexpr size_t lastKept = CTCPSocket::MaxWaitingToSend - 1;
    EXPECT_EQ(codes[lastKept], int32_t(lastKept));
}

TEST(TcpSocketClosing, TheLastCommandsReachAnInstrumentThatKeepsSending) {
    constexpr int commands = 50;
    const QByteArray command(2000, 'c');
    std::promise<uint16_t> port;
    qsizetype received = 0;
    std::jthread instrument([&] {
        QTcpServer server;
        server.listen(QHostAddress::LocalHost);
        port.set_value(server.serverPort());
        server.waitForNewConnection(5000);
        QTcpSocket* peer = server.nextPendingConnection();
        const QByteArray data = MakePayload(int32_t(1), int32_t(10'000), QByteArray(10'000, 'x'));
        while (peer->state() == QTcpSocket::ConnectedState) {
            if (peer->bytesToWrite() < 1 << 20)
                peer->write(data);
            peer->waitForReadyRead(1);
            received += peer->readAll().size();
        }
    });
    Listener listener;
    CTCPSocket::Options options;
    options.Host = "127.0.0.1";
    options.Port = port.get_future().get();
    auto socket = std::make_unique<CTCPSocket>(listener, options);
    ASSERT_TRUE(WaitUntil([&] { return listener.Codes.size() > 10; }));
    for (int i = 0; i < commands; ++i)
        socket->QueueMessage(7, AsBytes(command));
    socket.reset();
    instrument.join();
    EXPECT_EQ(received, commands * (8 + command.size()));
}

TEST(TcpSocketAttempt, TellsThatNobodyListens) {
    QTcpServer server;
    server.listen(QHostAddress::LocalHost);
    CTCPSocket::Options options;
    options.Host = "127.0.0.1";
    options.Port = server.serverPort();
    server.close();
    Listener listener;
    const CTCPSocket socket(listener, options);
    ASSERT_TRUE(WaitUntil([&] { return !listener.States.empty(); }));
    EXPECT_THAT(listener.States, ElementsAre(SocketStatus::ConnectFailed));
    EXPECT_THAT(listener.Codes, IsEmpty());
}

} // namespace
