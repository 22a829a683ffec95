#include "link/data_record.h"

#include "foundation/file_reader.h"
#include "link/encoder_list.h"

namespace {

enum Flag : uint16_t {
    HasAScans = 0x01,
    HasEncoderStatus = 0x02,
    HasEncoderValues = 0x04,
    HasAirborneStatus = 0x08,
    HasTravelTimes = 0x10,
    HasMotor = 0x20,
    HasTimeStamps = 0x40,                              ///< newer hardware
    HasCounters = HasEncoderStatus | HasEncoderValues, ///< newer hardware: either
};

/// What both generations send alike behind everything else.
void ReadPositioning(CLinkDataRecord& record, FileReader& payload) {
    if (record.flags & HasAirborneStatus) {
        payload.Read(record.airborneStatus);
        payload.Read(record.airborneCode);
    }
    if (record.flags & HasTravelTimes) {
        const auto kind = payload.Read<int32_t>();
        const size_t count = kind == 3 ? 4 : kind == 2 ? 2 : 0;
        payload.Read(std::span(record.travelTimes).first(count));
    }
    if (record.flags & HasMotor) {
        payload.Read(record.motorStatus);
        payload.Read(record.motorX);
        payload.Read(record.motorY);
    }
}

/// Whether that many bytes can be the positioning part.
bool IsPositioningSize(uint16_t flags, int64_t size) {
    size -= (flags & HasAirborneStatus ? 6 : 0) + (flags & HasMotor ? 20 : 0);
    return flags & HasTravelTimes ? size == 4 || size == 12 || size == 20 : size == 0;
}

/// Whether a message was on its way when the encoder mode changed: it ends where it should only
/// when its encoders are read in the other mode. `sizeIn` gives the bytes before the positioning.
template <class SizeIn>
bool IsOfOtherEncoderMode(const CLinkDataRecord& record, int64_t bytesLeft, bool severalEncoders,
                          SizeIn sizeIn) {
    return !IsPositioningSize(record.flags, bytesLeft - sizeIn(severalEncoders)) &&
           IsPositioningSize(record.flags, bytesLeft - sizeIn(!severalEncoders));
}

} // namespace

/// How an acquisition record of newer hardware holds a channel.
struct CDataPacketParser::ChannelLayout {
    size_t Index = 0;
    uint16_t SampleCount = 0;
    bool HasSecond = false;
    bool HasTimes = false;

    int64_t Size() const { return int64_t(SampleCount) * (HasTimes ? 6 : 2) * (HasSecond ? 2 : 1); }
};

/// The acquisition records of one message; all are alike.
struct CDataPacketParser::BatchLayout {
    std::vector<ChannelLayout> Channels;
    int64_t RecordCount = 0;

    int64_t RecordSize(uint16_t flags, bool severalEncoders) const {
        int64_t size = flags & HasTimeStamps ? 8 : 0;
        if (flags & HasCounters)
            size += severalEncoders ? 16 : 4;
        for (const ChannelLayout& channel : Channels)
            size += channel.Size();
        return size;
    }
    /// With the encoder status behind the records.
    int64_t Size(uint16_t flags, bool severalEncoders) const {
        const int64_t status = flags & HasCounters ? (severalEncoders ? 2 : 1) : 0;
        return RecordCount * RecordSize(flags, severalEncoders) + status;
    }
};

template <class T>
void CDataPacketParser::Pair<T>::Read(FileReader& payload, size_t count, bool hasSecond) {
    Buffer.resize(hasSecond ? 2 * count : count);
    payload.Read(std::span(Buffer));
    First = std::span(Buffer).first(count);
    Second = std::span(Buffer).last(count);
}

ObjectPool::Handle CDataPacketParser::MakeAScan(size_t sampleCount, bool withTimes) {
    ObjectPool::Handle scan;
    if (m_spare.empty()) {
        scan = AScanPool().Take();
    } else {
        scan = std::move(m_spare.back());
        m_spare.pop_back();
    }
    if (scan->SampleCount() != int(sampleCount))
        scan->Resize(int(sampleCount));
    if (withTimes)
        scan->SetData(m_samples.First, m_samples.Second, m_times.First, m_times.Second);
    else
        scan->SetData(m_samples.First, m_samples.Second);
    return scan;
}

void CChannelAScans::TellSurface() const {
    for (const ObjectPool::Handle& scan : scans) {
        if (scan->IETime >= 0) // found in its own samples
            continue;
        scan->SurfaceMissing = !HasInterfaceEcho();
        if (HasInterfaceEcho())
            scan->IETime = interfaceEcho;
    }
}

void CDataPacketParser::Reset(CLinkDataRecord& record) {
    for (CChannelAScans& channel : record.channels)
        std::ranges::move(channel.scans, std::back_inserter(m_spare));
    record = {};
}

PacketResult CDataPacketParser::ParseDataPacket(CLinkDataRecord& record,
                                                std::span<const std::byte> bytes) {
    Reset(record);
    if (bytes.empty())
        return PacketResult::Empty;
    PacketResult result = PacketResult::Cut;
    try {
        FileReader payload(bytes);
        result = ReadFirstGeneration(record, payload);
    } catch (const CCException&) {
        // the record has what came before
    }
    record.cut = result == PacketResult::Cut;
    if (!IsUsable(result))
        Reset(record);
    return result;
}

PacketResult CDataPacketParser::ReadFirstGeneration(CLinkDataRecord& record, FileReader& payload) {
    payload.Read(record.flags);
    if (record.flags & HasAScans) {
        const auto count = payload.Read<uint16_t>();
        if (count > MaxChannels)
            throw FormatSizeManagerException("More channels than an instrument has");
        record.channels.resize(count);
        for (CChannelAScans& channel : record.channels)
            channel = ReadChannel(payload);
    }
    const auto encoderSize = [&](bool severalEncoders) {
        return (record.flags & HasEncoderStatus ? 4 : 0) +
               (record.flags & HasEncoderValues ? (severalEncoders ? 32 : 8) : 0);
    };
    if (IsOfOtherEncoderMode(record, payload.BytesLeft(), MultiEncoder, encoderSize))
        return PacketResult::Mismatch;
    ReadEncoders(record, payload);
    ReadPositioning(record, payload);
    return PacketResult::Complete;
}

CChannelAScans CDataPacketParser::ReadChannel(FileReader& payload) {
    CChannelAScans channel;
    if (payload.Read<int32_t>() == 0)
        return channel;
    payload.Read(channel.interfaceEcho);
    payload.Read<int16_t>(); // nobody needs it
    const auto sampleCount = payload.Read<uint16_t>();
    m_samples.Read(payload, sampleCount);
    const bool hasTimes = payload.Read<int32_t>() != 0;
    if (hasTimes)
        m_times.Read(payload, sampleCount);
    payload.Read(channel.statusBits);
    SaysEchoFound |= channel.HasInterfaceEcho();
    if (!SaysEchoFound && channel.interfaceEcho > 0)
        channel.statusBits |= 1;
    if (sampleCount == 0)
        return channel;
    channel.scans.push_back(MakeAScan(sampleCount, hasTimes));
    return channel;
}

void CDataPacketParser::ReadEncoders(CLinkDataRecord& record, FileReader& payload) {
    if (record.flags & HasEncoderStatus)
        payload.Read(MultiEncoder ? record.encoderInputMask : record.encoderConnected);
    if (!(record.flags & HasEncoderValues))
        return;
    if (MultiEncoder) {
        EncoderSample sample;
        for (size_t i = 0; i < sample.ticks.size(); ++i) {
            payload.Read(sample.positions[i]);
            payload.Read(sample.ticks[i]);
        }
        record.encoderSamples = {sample};
    } else {
        payload.Read(record.positions[0]);
        payload.Read(record.ticks[0]);
        // The instrument counts from its own zero, and a scan from where it began.
        CEncoderInfo& axis = *m_encoders.GetAxis(0);
        if (axis.UpdateCounter(uint32_t(record.ticks[0])))
            record.positions[0] = axis.Position();
    }
}

PacketResult CDataPacketParser::ParseDataPacketV2(CLinkDataRecord& record,
                                                  std::span<const std::byte> bytes,
                                                  std::span<const ExpectedChannel> expected) {
    Reset(record);
    if (bytes.empty())
        return PacketResult::Empty;
    PacketResult result = PacketResult::Damaged;
    try {
        FileReader payload(bytes);
        BatchLayout layout;
        result = ReadLayout(record, payload, expected, layout);
        if (result == PacketResult::Complete)
            result = ReadBatch(record, payload, layout);
        if (result == PacketResult::Complete) {
            if (record.flags & HasCounters) {
                record.encoderConnected = payload.Read<uint8_t>() != 0;
                if (MultiEncoder)
                    record.encoderInputMask = payload.Read<uint8_t>() & 0x0F;
            }
            ReadPositioning(record, payload);
        }
    } catch (const CCException&) {
        if (result == PacketResult::Complete) // the acquisition records are whole
            result = PacketResult::Cut;
    }
    record.cut = result == PacketResult::Cut;
    if (!IsUsable(result))
        Reset(record);
    return result;
}

/// Refuses what the program has not set up.
PacketResult CDataPacketParser::ReadLayout(CLinkDataRecord& record, FileReader& payload,
                                           std::span<const ExpectedChannel> expected,
                                           BatchLayout& layout) const {
    payload.Read(record.flags);
    layout.RecordCount = payload.Read<uint16_t>();
    const size_t channelCount = payload.Read<uint16_t>();
    const auto mask = payload.Read<uint8_t>();
    if (record.flags == 0 || channelCount > MaxChannels)
        return PacketResult::Damaged;

    record.channels.resize(channelCount);
    for (size_t i = 0; i < channelCount; ++i) {
        const ExpectedChannel wanted = i < expected.size() ? expected[i] : ExpectedChannel();
        const bool isSent = mask >> i & 1;
        if (record.flags & HasAScans && isSent != wanted.Active)
            return PacketResult::Mismatch;
        if (!isSent)
            continue;
        const auto logic = payload.Read<int16_t>();
        const auto sampleCount = payload.Read<uint16_t>();
        const bool hasTimes = payload.Read<uint8_t>() != 0;
        if (!(record.flags & HasAScans))
            continue;
        if (logic != wanted.AScanLogic)
            return PacketResult::Mismatch;
        if (sampleCount == 0) // as if it had not been sent
            continue;
        layout.Channels.push_back({i, sampleCount, logic != TraceLogic::Off, hasTimes});
    }
    const auto size = [&](bool several) { return layout.Size(record.flags, several); };
    return IsOfOtherEncoderMode(record, payload.BytesLeft(), MultiEncoder, size)
               ? PacketResult::Mismatch
               : PacketResult::Complete;
}

/// A count that the bytes do not bear out gives the records that are whole; it never sizes
/// anything by itself.
PacketResult CDataPacketParser::ReadBatch(CLinkDataRecord& record, FileReader& payload,
                                          const BatchLayout& layout) {
    const bool hasCounters = record.flags & HasCounters;
    const bool hasTimeStamps = record.flags & HasTimeStamps;
    const int64_t size = layout.RecordSize(record.flags, MultiEncoder);
    if (size == 0 || layout.RecordCount == 0)
        return PacketResult::Complete;
    const int64_t count = std::min(layout.RecordCount, payload.BytesLeft() / size);
    if (count == 0)
        return PacketResult::Damaged;

    if (hasCounters && !MultiEncoder) {
        record.positions.resize(size_t(count));
        record.ticks.resize(size_t(count));
    }
    for (size_t i = 0; i < size_t(count); ++i) {
        for (const ChannelLayout& channel : layout.Channels) {
            m_samples.Read(payload, channel.SampleCount, channel.HasSecond);
            if (channel.HasTimes)
                m_times.Read(payload, channel.SampleCount, channel.HasSecond);
            record.channels[channel.Index].scans.push_back(
                MakeAScan(channel.SampleCount, channel.HasTimes));
        }
        if (hasCounters)
            ReadCounters(record, i, payload);
        if (hasTimeStamps)
            record.timeStamps.push_back(payload.Read<int64_t>());
    }
    return count < layout.RecordCount ? PacketResult::Cut : PacketResult::Complete;
}

void CDataPacketParser::ReadCounters(CLinkDataRecord& record, size_t index, FileReader& payload) {
    if (!MultiEncoder) {
        CEncoderInfo& axis = *m_encoders.GetAxis(0);
        axis.UpdateCounter(payload.Read<uint32_t>());
        record.ticks[index] = axis.ticks;
        record.positions[index] = axis.Position();
        return;
    }
    EncoderSample sample;
    for (int i = 0; i < CEncoderList::AxisCount; ++i) {
        CEncoderInfo& axis = *m_encoders.GetAxis(i);
        axis.UpdateCounter(payload.Read<uint32_t>());
        sample.ticks[size_t(i)] = axis.TicksFromZero();
        sample.positions[size_t(i)] = axis.Position();
    }
    record.encoderSamples.push_back(sample);
}
