#include "foundation/compressor.h"

#include <algorithm>
#include <array>
#include <zlib.h>

namespace {

/// What stands in front of a member's packed bytes.
constexpr int64_t LocalHeaderSize = 30;

int64_t StartOfStream(const FileSection& archive) {
    if (archive.Size() < LocalHeaderSize)
        return archive.Size();
    std::array<std::byte, LocalHeaderSize> bytes;
    archive.ReadAt(0, bytes);
    FileReader header(bytes);
    header.Skip(26);
    const auto name = header.Read<uint16_t>(), extra = header.Read<uint16_t>();
    return std::min(LocalHeaderSize + name + extra, archive.Size());
}

/// The checksum stands in front of the stream or behind it, and again in the archive's directory:
/// not all of that will be damaged.
bool HoldsChecksum(const FileSection& archive, uint32_t checksum) {
    constexpr int64_t reach = 200;
    const auto wanted = std::as_bytes(std::span(&checksum, 1));
    for (const int64_t start : {int64_t(0), std::max<int64_t>(archive.Size() - reach, 0)}) {
        std::vector<std::byte> bytes(size_t(std::min(archive.Size(), reach)));
        archive.ReadAt(start, bytes);
        if (!std::ranges::search(bytes, wanted).empty())
            return true;
    }
    return false;
}

/// Unpacks a stream that may break off, and knows where its blocks begin.
class BrokenStream {
public:
    BrokenStream(const FileSection& archive, int64_t start)
        : m_archive(archive), m_position(start), m_packed(64 << 10) {
        if (inflateInit2(&m_stream, -MAX_WBITS) != Z_OK)
            throw std::bad_alloc();
    }
    ~BrokenStream() { inflateEnd(&m_stream); }
    BrokenStream(const BrokenStream&) = delete;
    BrokenStream& operator=(const BrokenStream&) = delete;

    enum class State { InBlock, BetweenBlocks, AtEnd, BreaksOff, Damaged };
    /// Appends the next bytes of the content, at most up to the end of a block.
    State Read(std::vector<std::byte>& content) {
        if (m_stream.avail_in == 0) {
            const auto count = std::min(std::ssize(m_packed), m_archive.Size() - m_position);
            if (count == 0)
                return State::BreaksOff;
            m_archive.ReadAt(m_position, std::span(m_packed).first(size_t(count)));
            m_position += count;
            m_stream.next_in = reinterpret_cast<Bytef*>(m_packed.data());
            m_stream.avail_in = uInt(count);
        }
        constexpr size_t room = 64 << 10;
        const size_t before = content.size();
        content.resize(before + room);
        m_stream.next_out = reinterpret_cast<Bytef*>(content.data() + before);
        m_stream.avail_out = room;
        const int result = inflate(&m_stream, Z_BLOCK);
        content.resize(content.size() - m_stream.avail_out);
        m_checksum = uint32_t(crc32(m_checksum, reinterpret_cast<Bytef*>(content.data() + before),
                                    uInt(content.size() - before)));
        if (result == Z_STREAM_END)
            return State::AtEnd;
        if (result != Z_OK && result != Z_BUF_ERROR) // it only wants more bytes or room
            return State::Damaged;
        constexpr int blockBegins = 128;
        return m_stream.data_type & blockBegins ? State::BetweenBlocks : State::InBlock;
    }
    uint32_t Checksum() const { return m_checksum; }

private:
    const FileSection& m_archive;
    int64_t m_position;
    std::vector<std::byte> m_packed;
    z_stream m_stream{};
    uint32_t m_checksum = 0;
};

} // namespace

// A wrong byte garbles samples anywhere in its block, and mostly shifts what comes behind them, so
// that impossible chunks follow. What stands before the block is true, but for its last chunks: a
// wrong byte among them may only come out in the next block, which copies from there. Where nothing
// is shifted, only the checksum tells of the damage, and not where it is: then no sample is
// certain.
size_t DataStructureCompressor::Salvage(const FileSection& archive,
                                        const ConsumeChunk& consume) const {
    using enum BrokenStream::State;
    constexpr int64_t reachOfCopies = 32 << 10;
    BrokenStream stream(archive, StartOfStream(archive));
    std::vector<std::byte> content; // that has not been consumed
    int64_t consumed = 0;
    std::vector<int64_t> ends; // of the chunks
    size_t beforeBlock = 0;
    for (;;) {
        ReportProgress(ends.size());
        const BrokenStream::State state = stream.Read(content);
        if (state == Damaged)
            return beforeBlock;
        std::span<const std::byte> left = content;
        try {
            while (ends.size() < m_format.Count) {
                const auto chunk = CutChunk(left);
                if (!chunk)
                    break;
                FileReader reader(*chunk);
                consume(ends.size(), reader);
                ends.push_back(consumed + std::ssize(content) - std::ssize(left));
            }
        } catch (const FormatSizeManagerException&) {
            return beforeBlock;
        }
        if (state == AtEnd)
            return HoldsChecksum(archive, stream.Checksum()) ? ends.size() : 0;
        if (state == BreaksOff)
            return std::max<size_t>(ends.size(), 1) - 1; // the next chunk confirms the last
        if (state == BetweenBlocks && !ends.empty())
            beforeBlock =
                size_t(std::ranges::upper_bound(ends, ends.back() - reachOfCopies) - ends.begin());
        if (ends.size() == m_format.Count)
            left = {}; // only the checksum is still of interest
        consumed += std::ssize(content) - std::ssize(left);
        content.erase(content.begin(), content.end() - std::ssize(left));
    }
}
