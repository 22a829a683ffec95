#include "foundation/deflate.h"

#include "foundation/exceptions.h"
#include "foundation/isal_bytes.h"
#include "foundation/parallel.h"

#include <isa-l/crc.h>
#include <isa-l/igzip_lib.h>
#include <zlib.h>

/// A part of the stream that refers to nothing before it and ends on a whole byte, so that the
/// next one simply follows.
struct ParallelDeflate::Block {
    static constexpr int64_t Size = 512 << 10;

    void Pack(bool last);

    FileWriter Content;
    std::vector<std::byte> Packed;
    size_t PackedSize = 0;
    uint32_t Crc = 0;
    TaskGroup Task; ///< ends before the rest
};

void ParallelDeflate::Block::Pack(bool last) {
    const auto content = std::as_bytes(std::span(Content.Bytes()));
    if (content.size() > INT32_MAX)
        throw ResultException(ZipResult::EntryTooLarge);
    // What cannot be packed is stored, with a few bytes in front of every 64 KB.
    Packed.resize(std::max(Packed.size(), content.size() + content.size() / 1024 + 1024));

    thread_local std::vector<uint8_t> tables(ISAL_DEF_LVL1_DEFAULT);
    thread_local const auto stream = std::make_unique<isal_zstream>();
    isal_deflate_stateless_init(stream.get());
    stream->level = 1;
    stream->level_buf = tables.data();
    stream->level_buf_size = uint32_t(tables.size());
    stream->flush = last ? NO_FLUSH : FULL_FLUSH;
    stream->end_of_stream = last;
    stream->next_in = IsalBytes(content);
    stream->avail_in = uint32_t(content.size());
    stream->next_out = IsalBytes(Packed);
    stream->avail_out = uint32_t(Packed.size());
    if (isal_deflate_stateless(stream.get()) != COMP_OK)
        throw ResultException(ZipResult::InternalError);
    PackedSize = stream->total_out;
    Crc = crc32_gzip_refl(0, IsalBytes(content), content.size());
}

ParallelDeflate::ParallelDeflate(Producer produce)
    : m_produce(std::move(produce)), m_blocks(PiecesUnderWay()) {}

ParallelDeflate::~ParallelDeflate() = default;

void ParallelDeflate::BeginBlocks() {
    while (m_more && m_begun - m_finished < m_blocks.size()) {
        Block& block = m_blocks[m_begun++ % m_blocks.size()];
        block.Content.Clear();
        while (m_more && block.Content.GetPosition() < Block::Size)
            m_more = m_produce(block.Content);
        block.Task.run([&block, last = !m_more] { block.Pack(last); });
    }
}

size_t ParallelDeflate::Read(std::span<std::byte> buffer) {
    if (m_ready.empty()) {
        BeginBlocks();
        if (m_finished == m_begun)
            return 0;
        Block& block = m_blocks[m_finished++ % m_blocks.size()];
        block.Task.wait();
        m_ready = std::span(block.Packed).first(block.PackedSize);
        m_crc = uint32_t(crc32_combine(m_crc, block.Crc, block.Content.GetPosition()));
        m_size += uint64_t(block.Content.GetPosition());
    }
    const size_t count = std::min(buffer.size(), m_ready.size());
    std::ranges::copy(m_ready.first(count), buffer.begin());
    m_ready = m_ready.subspan(count);
    return count;
}
