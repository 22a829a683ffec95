#pragma once

#include <QElapsedTimer>
#include <QHostAddress>
#include <QObject>
#include <QUdpSocket>

#include <functional>
#include <span>
#include <vector>

/// Framed messages over UDP, for the search for instruments: cut into datagrams on the way out,
/// put together again for each sender on the way in. Lives on the thread that made it.
class CUDPSocket : public QObject {
public:
    static constexpr uint16_t InstrumentPort = 3500;
    static constexpr int32_t MaxPayload = 1 << 20;
    static constexpr int MaxDatagram = 4096;

    /// The payload is valid only during the call.
    using MessageHandler = std::function<void(const QHostAddress& sender, uint16_t port,
                                              int32_t code, std::span<const std::byte> payload)>;

    /// Takes any port when another program has the wanted one.
    CUDPSocket(uint16_t localPort, MessageHandler onMessage);

    /// To port 3500 of the address; without one, to everybody on each network of this computer.
    void QueueMessage(int32_t code, std::span<const std::byte> payload,
                      const QHostAddress& address = {});

private:
    struct Incomplete {
        QHostAddress Sender;
        uint16_t Port = 0;
        int32_t Code = 0;
        int32_t Length = 0;
        QByteArray Payload;
        QElapsedTimer Age;
    };

    void Receive();
    void OnDatagram(const QHostAddress& sender, uint16_t port, const QByteArray& datagram);
    bool Continue(const QHostAddress& sender, uint16_t port, const QByteArray& datagram);

    QUdpSocket m_socket;
    MessageHandler m_onMessage;
    std::vector<Incomplete> m_incomplete;
};
