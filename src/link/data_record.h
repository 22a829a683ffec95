#pragma once

#include "model/ascan_pool.h"
#include "signal/trace_logic.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

class CEncoderList;
class FileReader;

/// What one channel sent in a data message.
struct CChannelAScans {
    int32_t statusBits = 0;                ///< bit 0: interface echo found
    float interfaceEcho = 0;               ///< microseconds
    std::vector<ObjectPool::Handle> scans; ///< one for each acquisition record

    bool HasInterfaceEcho() const { return statusBits & 1; }
    /// Gives the surface to those A-scans that the instrument has aligned to it by itself.
    void TellSurface() const;
};

/// The four encoder inputs at one acquisition record.
struct EncoderSample {
    std::array<int32_t, 4> ticks{};
    std::array<float, 4> positions{};
};

/// One data message of the instrument: A-scans of the channels, encoders, positioning. The link
/// has one; a screen reads it while it handles the message that brings it, and copies the A-scans
/// that it wants to keep.
struct CLinkDataRecord {
    uint16_t flags = 0;
    bool cut = false; ///< the message was too short: what it says of encoders and motor is not true
    /// The instrument was silent and may have missed what was changed; it has just been told again.
    bool toldAgain = false;
    std::vector<CChannelAScans> channels; ///< by channel number, from 1 at index 0
    int32_t encoderInputMask = 0;         ///< multi-encoder mode: bits 0..3 are the active inputs
    std::vector<EncoderSample> encoderSamples; ///< multi-encoder mode only
    int32_t encoderConnected = 0;
    std::vector<float> positions = {0}; ///< of axis 1, never empty
    std::vector<int32_t> ticks = {0};
    std::vector<int64_t> timeStamps;      ///< microseconds; newer hardware
    int32_t airborneStatus = 0;           ///< 1 while the airborne signal is received
    int16_t airborneCode = 0;             ///< -1: signal lost
    std::array<int32_t, 4> travelTimes{}; ///< 0 where a microphone has heard nothing
    int32_t motorStatus = 0;
    double motorX = -1;
    double motorY = -1;

    /// By both microphones: else there is no place.
    bool HasHeard(size_t sources) const {
        return std::ranges::all_of(std::span(travelTimes).first(2 * sources),
                                   [](int32_t time) { return time > 0; });
    }
};

/// What the program expects of a channel in the data of newer hardware.
struct ExpectedChannel {
    bool Active = false;
    int16_t AScanLogic = TraceLogic::Minimum;
};

enum class PacketResult {
    Complete,
    Cut,      ///< shorter than it says: the record holds what was whole
    Empty,    ///< no data
    Mismatch, ///< other channels than the program has set up; a change may be under way
    Damaged,
};
inline bool IsUsable(PacketResult result) {
    return result == PacketResult::Complete || result == PacketResult::Cut;
}

/// Reads data messages into a record, and advances the encoder slots by the counters in them. It
/// keeps the record's A-scans and its own buffers from one message to the next.
class CDataPacketParser {
public:
    static constexpr int MaxChannels = 8;

    explicit CDataPacketParser(CEncoderList& encoders) : m_encoders(encoders) {}

    /// Hardware of the first generation: one acquisition record in a message.
    PacketResult ParseDataPacket(CLinkDataRecord& record, std::span<const std::byte> payload);
    /// Newer hardware: a batch of acquisition records.
    PacketResult ParseDataPacketV2(CLinkDataRecord& record, std::span<const std::byte> payload,
                                   std::span<const ExpectedChannel> expected);

    bool MultiEncoder = false; ///< the encoder mode that the instrument was told last
    /// The instrument has said once that it found the interface echo. Some older ones never do, and
    /// only tell the echo's time.
    bool SaysEchoFound = false;

private:
    struct ChannelLayout;
    struct BatchLayout;

    void Reset(CLinkDataRecord& record);
    PacketResult ReadFirstGeneration(CLinkDataRecord& record, FileReader& payload);
    CChannelAScans ReadChannel(FileReader& payload);
    void ReadEncoders(CLinkDataRecord& record, FileReader& payload);
    PacketResult ReadLayout(CLinkDataRecord& record, FileReader& payload,
                            std::span<const ExpectedChannel> expected, BatchLayout& layout) const;
    PacketResult ReadBatch(CLinkDataRecord& record, FileReader& payload, const BatchLayout& layout);
    void ReadCounters(CLinkDataRecord& record, size_t index, FileReader& payload);
    /// Of the samples and, if wanted, the times that were read last.
    ObjectPool::Handle MakeAScan(size_t sampleCount, bool withTimes);

    /// Both arrays of a kind; newer hardware leaves out a second one that equals the first.
    template <class T>
    struct Pair {
        std::span<const T> First, Second;
        std::vector<T> Buffer;
        void Read(FileReader& payload, size_t count, bool hasSecond = true);
    };

    CEncoderList& m_encoders;
    std::vector<ObjectPool::Handle> m_spare;
    Pair<int16_t> m_samples;
    Pair<int32_t> m_times;
};
