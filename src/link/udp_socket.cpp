#include "link/udp_socket.h"

#include "foundation/logger.h"
#include "link/payload.h"

#include <QNetworkDatagram>
#include <QNetworkInterface>
#include <QNetworkProxy>

namespace {

constexpr qsizetype DatagramHeaderSize = 8;
constexpr int ExpiryMilliseconds = 1000; ///< the parts of a message follow at once
constexpr size_t MaxIncomplete = 64;

/// On each network twice: only the limited broadcast reaches instruments that have another mask,
/// and only the network's own tells them the right one of several addresses to answer to. A
/// computer without a network can still search for an instrument that runs on it.
std::vector<QNetworkDatagram> ToEverybody() {
    constexpr uint16_t port = CUDPSocket::InstrumentPort;
    std::vector<QNetworkDatagram> datagrams;
    for (const QNetworkInterface& network : QNetworkInterface::allInterfaces()) {
        const auto flags = network.flags();
        if (!flags.testFlag(QNetworkInterface::IsRunning) ||
            !flags.testFlag(QNetworkInterface::CanBroadcast))
            continue;
        datagrams.emplace_back(QByteArray(), QHostAddress::Broadcast, port)
            .setInterfaceIndex(uint(network.index()));
        for (const QNetworkAddressEntry& entry : network.addressEntries())
            if (!entry.broadcast().isNull())
                datagrams.emplace_back(QByteArray(), entry.broadcast(), port);
    }
    if (datagrams.empty())
        datagrams.emplace_back(QByteArray(), QHostAddress::LocalHost, port);
    return datagrams;
}

} // namespace

CUDPSocket::CUDPSocket(uint16_t localPort, MessageHandler onMessage)
    : m_onMessage(std::move(onMessage)) {
    m_socket.setProxy(QNetworkProxy::NoProxy);
    if (!m_socket.bind(QHostAddress::AnyIPv4, localPort) &&
        !m_socket.bind(QHostAddress::AnyIPv4, 0))
        Logger().Error("No port to search for instruments: %s",
                       qUtf8Printable(m_socket.errorString()));
    connect(&m_socket, &QUdpSocket::readyRead, this, &CUDPSocket::Receive);
}

void CUDPSocket::QueueMessage(int32_t code, std::span<const std::byte> payload,
                              const QHostAddress& address) {
    const QByteArray message = MakePayload(code, int32_t(payload.size()), payload);
    std::vector<QNetworkDatagram> datagrams =
        address.isNull() ? ToEverybody()
                         : std::vector{QNetworkDatagram({}, address, InstrumentPort)};
    for (QNetworkDatagram& datagram : datagrams)
        for (qsizetype sent = 0; sent < message.size(); sent += MaxDatagram) {
            datagram.setData(message.mid(sent, MaxDatagram));
            if (m_socket.writeDatagram(datagram) < 0)
                break; // lost like any datagram may be; a search is repeated
        }
}

void CUDPSocket::Receive() {
    while (m_socket.hasPendingDatagrams()) {
        const QNetworkDatagram datagram = m_socket.receiveDatagram();
        if (datagram.isValid())
            OnDatagram(datagram.senderAddress(), uint16_t(datagram.senderPort()), datagram.data());
    }
}

void CUDPSocket::OnDatagram(const QHostAddress& sender, uint16_t port, const QByteArray& datagram) {
    std::erase_if(m_incomplete, [](const Incomplete& message) {
        return message.Age.hasExpired(ExpiryMilliseconds);
    });
    if (Continue(sender, port, datagram) || datagram.size() < DatagramHeaderSize)
        return;
    FileReader reader(AsBytes(datagram));
    const auto code = reader.Read<int32_t>();
    const auto length = reader.Read<int32_t>();
    const int64_t received = reader.BytesLeft();
    if (length < 0 || length > MaxPayload || received > length)
        return;
    if (received == length)
        return m_onMessage(sender, port, code, reader.Take(length));
    if (m_incomplete.size() >= MaxIncomplete)
        m_incomplete.erase(m_incomplete.begin());
    m_incomplete.push_back({sender, port, code, length, datagram.mid(DatagramHeaderSize), {}});
    m_incomplete.back().Age.start();
}

/// True when the datagram belongs to a message that began earlier.
bool CUDPSocket::Continue(const QHostAddress& sender, uint16_t port, const QByteArray& datagram) {
    const auto message = std::ranges::find_if(m_incomplete, [&](const Incomplete& m) {
        return m.Sender == sender && m.Port == port &&
               m.Length - m.Payload.size() >= datagram.size();
    });
    if (message == m_incomplete.end())
        return false;
    message->Payload += datagram;
    if (message->Payload.size() == message->Length) {
        const Incomplete complete = std::move(*message);
        m_incomplete.erase(message);
        m_onMessage(sender, port, complete.Code, AsBytes(complete.Payload));
    }
    return true;
}
