#pragma once

#include <QByteArray>
#include <QDeadlineTimer>
#include <QSocketNotifier>
#include <QString>

#include <functional>
#include <memory>
#include <optional>

// Whole messages between two programs of this user. A mailslot is a datagram socket in
// Paths::Runtime() whose file has the mailslot's name. Only Await ever waits.

/// A mailslot of this program. Messages arrive from the event loop, one with each turn.
class CMailslotServer {
public:
    CMailslotServer(const QString& name, std::function<void(const QByteArray&)> onMessage);
    ~CMailslotServer();
    CMailslotServer(const CMailslotServer&) = delete;
    CMailslotServer& operator=(const CMailslotServer&) = delete;

    /// 0, or the system's number for why there is no mailslot; as when the name is taken.
    int Error() const { return m_error; }
    /// The next message, without the event loop and past the handler; nothing at the deadline.
    std::optional<QByteArray> Await(QDeadlineTimer deadline);
    int Socket() const { return m_socket; }

private:
    std::optional<QByteArray> Take();

    QString m_name;
    int m_socket = -1;
    int m_error = 0;
    std::unique_ptr<QSocketNotifier> m_notifier;
};

/// The way to a mailslot of another program.
class CMailslotClient {
public:
    explicit CMailslotClient(const QString& name);
    ~CMailslotClient();
    CMailslotClient(const CMailslotClient&) = delete;
    CMailslotClient& operator=(const CMailslotClient&) = delete;

    /// False when there is no such mailslot, or it is full.
    bool Write(const QByteArray& message);
    int Socket() const { return m_socket; }

private:
    int m_socket = -1;
};

/// Sends a message to a client's socket and waits up to two seconds until a server's gets the
/// answer. Neither allocates nor locks, so that a crash handler can call it.
void AskInCrash(int client, int16_t message, int server, int16_t answer);

/// Removes what an owner that has ended left of its mailslot.
void RemoveMailslot(const QString& name);
