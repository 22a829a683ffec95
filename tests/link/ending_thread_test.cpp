#include "link/tcp_socket.h"
#include "support/wait_until.h"

#include <QDir>
#include <QTcpServer>

#include <dlfcn.h>

namespace {

class DeafOwner : public ISocketOwner {
    void OnFrame(int32_t, std::span<const std::byte>) override {}
    void OnSocketState(SocketStatus, SocketError) override {}
};

qsizetype ThreadCount() {
    return QDir(QStringLiteral("/proc/self/task")).entryList(QDir::Dirs).size();
}

bool isBusy = false; ///< the system has no time for the GUI thread when it wakes another
int woken = 0, endedTooEarly = 0;

} // namespace

/// Stands before GLib's own, by which Qt wakes the event loop of another thread.
extern "C" void g_main_context_wakeup(void* loop);
extern "C" void g_main_context_wakeup(void* loop) {
    if (isBusy && QThread::currentThread() == qApp->thread()) {
        const qsizetype before = ThreadCount();
        QThread::msleep(150);
        ++woken;
        endedTooEarly += ThreadCount() < before;
    }
    static const auto wakeUp = reinterpret_cast<void (*)(void*)>( //
        dlsym(RTLD_NEXT, "g_main_context_wakeup"));
    wakeUp(loop);
}

namespace {

TEST(TcpSocketThread, IsThereAsLongAsItIsWoken) {
    QTcpServer server;
    server.listen(QHostAddress::LocalHost);
    CTCPSocket::Options options;
    options.Host = "127.0.0.1";
    options.Port = server.serverPort();
    options.KeepAliveCode = 1;
    options.KeepAliveInterval = std::chrono::milliseconds(1); // it also wakes by itself
    DeafOwner owner;
    auto socket = std::make_unique<CTCPSocket>(owner, options);
    ASSERT_TRUE(WaitUntil([&] { return socket->IsConnected(); }));
    isBusy = true;
    socket.reset();
    isBusy = false;
    if (woken == 0)
        GTEST_SKIP() << "Qt works without GLib here";
    EXPECT_EQ(endedTooEarly, 0);
}

} // namespace
