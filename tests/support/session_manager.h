#pragma once

#include <QLocalServer>
#include <QLocalSocket>
#include <QSysInfo>
#include <QTemporaryDir>
#include <QtEndian>

#include <gtest/gtest.h>

/// Speaks with one program as a desktop does at a logout, by the X Session Management Protocol.
class SessionManager {
public:
    enum Message : char {
        RegisterClient = 1,
        RegisterClientReply = 2,
        SaveYourself = 3,
        ShutdownCancelled = 10,
        SaveYourselfPhase2Request = 16,
        SaveYourselfPhase2 = 17,
    };

    SessionManager() { EXPECT_TRUE(m_server.listen(m_folder.filePath("session"))); }
    /// The program's SESSION_MANAGER.
    QString Address() const {
        return "unix/" + QSysInfo::machineHostName() + ':' + m_server.fullServerName();
    }
    /// Until it has a program.
    void Welcome() {
        enum : char { ByteOrder = 1, Connect = 2, Connected = 6, Protocol = 7, Agreed = 8 };
        ASSERT_TRUE(m_server.waitForNewConnection(30000));
        m_program = m_server.nextPendingConnection();
        Send(ByteOrder, {}, Connection);
        ASSERT_TRUE(Hears(Connect, Connection));
        Send(Connected, QByteArray(8, 0), Connection);
        ASSERT_TRUE(Hears(Protocol, Connection));
        Send(Agreed, QByteArray(8, 0), Connection);
        ASSERT_TRUE(Hears(RegisterClient));
        Send(RegisterClientReply, QByteArray("\4\0\0\0name", 8));
    }
    /// Before a logout; the program may put questions to the user.
    void AskToSave() {
        constexpr char What[8] = {/*data*/ 0, /*shutdown*/ 1, /*any question*/ 2};
        Send(SaveYourself, QByteArray(What, 8));
    }
    void Send(Message message) { Send(message, {}); }
    void End() { m_program->abort(); }
    /// Whether the program says this before it ends.
    bool Hears(char message, char protocol = Session) {
        for (;;) {
            const QByteArray header = Read(8);
            if (header.size() < 8)
                return false;
            Read(8 * qFromLittleEndian<quint32>(header.data() + 4));
            if (header[0] == protocol && header[1] == message)
                return true;
        }
    }

private:
    static constexpr char Connection = 0, Session = 1;

    /// The content has a multiple of eight bytes.
    void Send(char message, const QByteArray& content, char protocol = Session) {
        QByteArray header(8, 0);
        header[0] = protocol;
        header[1] = message;
        header[3] = Session; // as which an answer numbers it; others have nothing there
        header[4] = char(content.size() / 8);
        m_program->write(header + content);
        m_program->flush();
    }
    QByteArray Read(qint64 size) {
        while (m_program->bytesAvailable() < size && m_program->waitForReadyRead()) {
        }
        return m_program->read(size);
    }

    const QTemporaryDir m_folder;
    QLocalServer m_server;
    QLocalSocket* m_program = nullptr;
};
