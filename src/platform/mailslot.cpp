#include "platform/mailslot.h"

#include "platform/paths.h"

#include <QFile>

#include <cerrno>
#include <cstdio>
#include <ctime>
#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

/// Makes a socket and binds or connects it; the error's number, or 0. The folder goes by its
/// descriptor, since its path may be longer than a socket's address holds.
static int OpenMailslot(int& descriptor, const QString& name,
                        int (*attach)(int, const sockaddr*, socklen_t)) {
    descriptor = socket(AF_UNIX, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    const int folder = open(QFile::encodeName(Paths::Runtime()), O_PATH | O_CLOEXEC);
    if (descriptor < 0 || folder < 0) {
        const int error = errno;
        close(folder);
        return error;
    }
    sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
    std::snprintf(address.sun_path, sizeof address.sun_path, "/proc/self/fd/%d/%.80s", folder,
                  QFile::encodeName(name).constData());
    const int error =
        attach(descriptor, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0 ? 0 : errno;
    close(folder);
    return error;
}

CMailslotServer::CMailslotServer(const QString& name,
                                 std::function<void(const QByteArray&)> onMessage)
    : m_name(name) {
    m_error = OpenMailslot(m_socket, name, bind);
    if (m_error != 0)
        return;
    m_notifier = std::make_unique<QSocketNotifier>(m_socket, QSocketNotifier::Read);
    QObject::connect(m_notifier.get(), &QSocketNotifier::activated, [this, onMessage] {
        if (const std::optional<QByteArray> message = Take())
            onMessage(*message);
    });
}

std::optional<QByteArray> CMailslotServer::Take() {
    const ssize_t size = recv(m_socket, nullptr, 0, MSG_PEEK | MSG_TRUNC);
    QByteArray message(std::max<ssize_t>(size, 0), Qt::Uninitialized);
    if (size < 0 || recv(m_socket, message.data(), size_t(size), 0) != size)
        return {};
    return message;
}

std::optional<QByteArray> CMailslotServer::Await(QDeadlineTimer deadline) {
    while (!deadline.hasExpired()) {
        if (std::optional<QByteArray> message = Take())
            return message;
        pollfd readable{.fd = m_socket, .events = POLLIN, .revents = 0};
        poll(&readable, 1, int(deadline.remainingTime()));
    }
    return {};
}

CMailslotServer::~CMailslotServer() {
    m_notifier.reset();
    close(m_socket);
    if (m_error == 0)
        RemoveMailslot(m_name);
}

CMailslotClient::CMailslotClient(const QString& name) {
    OpenMailslot(m_socket, name, connect);
    // A message has to fit as a whole, and the longest is more than the usual size.
    const int size = 1 << 20;
    setsockopt(m_socket, SOL_SOCKET, SO_SNDBUF, &size, sizeof size);
}

CMailslotClient::~CMailslotClient() {
    close(m_socket);
}

bool CMailslotClient::Write(const QByteArray& message) {
    return send(m_socket, message.constData(), size_t(message.size()), MSG_NOSIGNAL) ==
           message.size();
}

void AskInCrash(int client, int16_t message, int server, int16_t answer) {
    constexpr time_t Patience = 2;
    timespec now{};
    clock_gettime(CLOCK_MONOTONIC, &now);
    bool sent = false;
    for (const time_t end = now.tv_sec + Patience; now.tv_sec < end;
         clock_gettime(CLOCK_MONOTONIC, &now)) {
        sent = sent || send(client, &message, sizeof message, MSG_NOSIGNAL) == sizeof message;
        if (!sent && errno != EAGAIN) // it is gone, rather than busy
            return;
        pollfd readable{.fd = server, .events = POLLIN, .revents = 0};
        int16_t heard;
        if (poll(&readable, 1, 100) > 0 && recv(server, &heard, sizeof heard, 0) == sizeof heard &&
            heard == answer)
            return;
    }
}

void RemoveMailslot(const QString& name) {
    QFile::remove(Paths::Runtime() + u'/' + name);
}
