#include "link/instrument_search.h"

#include "foundation/current.h"
#include "foundation/external_settings.h"
#include "link/data_record.h"
#include "link/payload.h"
#include "model/channel/channel_list.h"
#include "model/instrument.h"

namespace {

constexpr int32_t RequestCode = 8192;
constexpr int32_t ReplyCode = 12288;
constexpr int64_t ShortReply = 10; ///< bytes behind the name when there are no extensions

} // namespace

QByteArray MakeDiscoveryRequest(bool addressed) {
    constexpr int16_t version = 2;
    const CZ8M1Settings* settings = Provide<CZ8M1Settings>::Current();
    const int32_t clientFilter = settings ? settings->clientFilter : 0;
    return MakePayload(int32_t(3500), int32_t(-3501), QStringLiteral("KZ8xx"), version,
                       clientFilter, uint8_t(addressed), version);
}

std::optional<DiscoveryReply> ParseDiscoveryReply(std::span<const std::byte> payload) {
    DiscoveryReply reply;
    FileReader reader(payload);
    try {
        reply.Name = ReadPayloadString(reader);
    } catch (const CCException&) {
        return {};
    }
    try {
        const int extensions = reader.BytesLeft() == ShortReply ? 0 : reader.Read<int16_t>();
        if (extensions >= 1)
            reader.Read(reply.HardwareGeneration);
        if (extensions >= 2)
            reply.Compatible = reader.Read<int32_t>() != 0;
        reader.Read(reply.Error);
        reader.Read(reply.Status);
        reader.Read(reply.ChannelCount);
        reader.Read(reply.HardwareType);
        if (extensions >= 3)
            reply.ModuleName = ReadPayloadString(reader);
        if (extensions >= 4)
            reader.Read(reply.Protocol);
    } catch (const CCException&) {
        // what is missing keeps its default
    }
    return reply;
}

void ApplyInstrumentInfo(const DiscoveryReply& reply) {
    InstrumentInfo& info = CurrentInstrument();
    info.Name = reply.ModuleName;
    info.Protocol = reply.Protocol;
    info.ChannelCount = reply.ChannelCount;
    info.HardwareType = reply.HardwareType;
    info.HardwareGeneration = reply.HardwareGeneration;
    info.IEAvailable = true; // unless it says otherwise
    ChannelsSettingsManager* channels = ChannelList();
    if (!channels)
        return;
    channels->Resize(
        std::clamp<int>(reply.ChannelCount, FewestChannelEntries, CDataPacketParser::MaxChannels),
        ChannelKind::Live);
    for (int n = 1; n <= channels->Count(); ++n) {
        CPulrec& channel = *channels->GetChannelSettings(n);
        channel.InstrumentName = info.Name;
        channel.DefineParams();
    }
}

CInstrumentSearch::CInstrumentSearch()
    : m_socket(LocalPort, [this](const QHostAddress& sender, uint16_t port, int32_t code,
                                 std::span<const std::byte> payload) {
          OnDiscoveryReply(sender, port, code, payload);
      }) {}

void CInstrumentSearch::SendDiscoveryRequest(const QHostAddress& address) {
    m_asked = address;
    const QByteArray request = MakeDiscoveryRequest(!address.isNull());
    const SearchRange* range = address.isNull() ? Provide<SearchRange>::Current() : nullptr;
    for (const QHostAddress& receiver : range ? range->Addresses : std::vector{address})
        m_socket.QueueMessage(RequestCode, AsBytes(request), receiver);
}

void CInstrumentSearch::OnDiscoveryReply(const QHostAddress& sender, uint16_t port, int32_t code,
                                         std::span<const std::byte> payload) {
    if (port != CUDPSocket::InstrumentPort || code != ReplyCode ||
        (!m_asked.isNull() && !m_asked.isEqual(sender)))
        return;
    const std::optional<DiscoveryReply> reply = ParseDiscoveryReply(payload);
    if (reply && reply->Error == 0 && reply->Status == 0)
        emit InstrumentFound(*reply, sender);
}
