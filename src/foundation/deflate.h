#pragma once

#include "foundation/file_writer.h"

#include <functional>
#include <vector>

/// Packs a long run of bytes with all cores into one ordinary deflate stream, a few megabytes ahead
/// of whoever takes it. The bytes are the same whatever the number of cores.
class ParallelDeflate {
public:
    /// Appends the next piece to `content` and says whether more follow. Called on the thread
    /// that calls Read.
    using Producer = std::function<bool(FileWriter& content)>;
    explicit ParallelDeflate(Producer produce);
    ~ParallelDeflate();

    /// The next bytes of the stream; none only at its end.
    size_t Read(std::span<std::byte> buffer);
    /// Of the content that is packed so far.
    uint64_t Size() const { return m_size; }
    uint32_t Crc() const { return m_crc; }

private:
    struct Block;
    void BeginBlocks();

    Producer m_produce;
    bool m_more = true;
    std::vector<Block> m_blocks; ///< used in turn
    size_t m_begun = 0, m_finished = 0;
    std::span<const std::byte> m_ready; ///< what is left of the last finished block
    uint64_t m_size = 0;
    uint32_t m_crc = 0;
};
