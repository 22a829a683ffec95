#include "foundation/deflate.h"

#include "foundation/exceptions.h"
#include "foundation/parallel.h"

#include <numeric>
#include <zlib.h>

static constexpr size_t BlockSize = 256 << 10;
static constexpr size_t WindowSize = 32 << 10;
static constexpr int Level = 5;
static constexpr int MemoryLevel = 8;

using Bytes = std::span<const std::byte>;

static Bytef* ZlibBytes(Bytes bytes) {
    return reinterpret_cast<Bytef*>(const_cast<std::byte*>(bytes.data()));
}

/// Packs a block that may refer back to the bytes before it. It ends on a whole byte, so that
/// the next block's output simply follows.
static QByteArray DeflateBlock(Bytes before, Bytes block) {
    z_stream stream{};
    if (deflateInit2(&stream, Level, Z_DEFLATED, -MAX_WBITS, MemoryLevel, Z_DEFAULT_STRATEGY))
        throw std::bad_alloc();
    if (!before.empty())
        deflateSetDictionary(&stream, ZlibBytes(before), uInt(before.size()));
    // The bound is that of a finished stream; the flush in place of the end takes a little more.
    QByteArray packed(qsizetype(deflateBound(&stream, uLong(block.size()))) + 16,
                      Qt::Uninitialized);
    stream.next_in = ZlibBytes(block);
    stream.avail_in = uInt(block.size());
    stream.next_out = reinterpret_cast<Bytef*>(packed.data());
    stream.avail_out = uInt(packed.size());
    const int result = deflate(&stream, Z_SYNC_FLUSH);
    const bool complete = result == Z_OK && stream.avail_in == 0 && stream.avail_out > 0;
    packed.truncate(packed.size() - stream.avail_out);
    packed.squeeze();
    deflateEnd(&stream);
    if (!complete)
        throw ResultException(ResultCode::CompressionFailed, 5); // an error of its own
    return packed;
}

void ParallelDeflate::Add(Bytes bytes) {
    const size_t count = (bytes.size() + BlockSize - 1) / BlockSize;
    const size_t first = m_blocks.size();
    m_blocks.resize(first + count);
    std::vector<uint32_t> checks(count);
    const auto blockAt = [&](size_t i) {
        return bytes.subspan(i * BlockSize, std::min(BlockSize, bytes.size() - i * BlockSize));
    };
    ParallelFor(count, [&](size_t i) {
        const Bytes block = blockAt(i);
        const Bytes before = i ? bytes.subspan(i * BlockSize - WindowSize, WindowSize) : m_window;
        m_blocks[first + i] = DeflateBlock(before, block);
        checks[i] = uint32_t(crc32_z(0, ZlibBytes(block), block.size()));
    });
    for (size_t i = 0; i < count; i++)
        m_crc = uint32_t(crc32_combine(m_crc, checks[i], z_off_t(blockAt(i).size())));
    m_size += bytes.size();
    const Bytes window = bytes.last(std::min(WindowSize, bytes.size()));
    m_window.assign(window.begin(), window.end());
}

void ParallelDeflate::Finish() {
    m_blocks.push_back(QByteArray("\x03\x00", 2)); // an empty last block
}

uint64_t ParallelDeflate::PackedSize() const {
    return std::accumulate(m_blocks.begin(), m_blocks.end(), uint64_t(0),
                           [](uint64_t sum, const QByteArray& b) { return sum + b.size(); });
}
