#pragma once

#include "link/udp_socket.h"

#include <QObject>

#include <optional>

/// What an instrument answers to a discovery request. Older ones leave out the later fields.
struct DiscoveryReply {
    QString Name;
    int16_t HardwareGeneration = 0; ///< from 2 on the newer data format
    bool Compatible = true;         ///< this program may connect
    int32_t Error = 0;
    int16_t Status = 0;
    int16_t ChannelCount = 0;
    int16_t HardwareType = 0;
    QString ModuleName = QStringLiteral("N/A");
    uint8_t Protocol = 255;
};

/// The payload of a discovery request: to one address, or to everybody.
QByteArray MakeDiscoveryRequest(bool addressed);
/// None when not even the name can be read; fields that are cut off keep their defaults.
std::optional<DiscoveryReply> ParseDiscoveryReply(std::span<const std::byte> payload);

/// The two-channel set-up needs them, whatever the instrument has.
inline constexpr int FewestChannelEntries = 2;

/// Makes the instrument that answered the current one: the channel list gets an entry for each of
/// its channels, they take its parameter ranges, and its data is read in its format.
void ApplyInstrumentInfo(const DiscoveryReply& reply);

/// Where one is provided, a search asks these in place of the whole network: tests and the tour
/// meet only their own instruments.
struct SearchRange {
    std::vector<QHostAddress> Addresses;
};

/// Finds the instruments on the local network. One that is busy or in trouble is left out.
class CInstrumentSearch : public QObject {
    Q_OBJECT
public:
    static constexpr uint16_t LocalPort = 5001;

    CInstrumentSearch();

    /// Asks everybody, or just the one that the operator wants to connect to; then answers from
    /// others no longer count.
    void SendDiscoveryRequest(const QHostAddress& address = {});

signals:
    void InstrumentFound(const DiscoveryReply& reply, const QHostAddress& address);

private:
    void OnDiscoveryReply(const QHostAddress& sender, uint16_t port, int32_t code,
                          std::span<const std::byte> payload);

    CUDPSocket m_socket;
    QHostAddress m_asked; ///< null while everybody is asked
};
