#pragma once

#include <QByteArray>

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

/// Packs a long run of bytes with all cores into one deflate stream. The bytes are the same
/// whatever the number of cores.
class ParallelDeflate {
public:
    /// As many bytes as are worth an Add.
    static constexpr int64_t BatchSize = 8 << 20;

    void Add(std::span<const std::byte> bytes);
    /// Ends the stream.
    void Finish();

    const std::vector<QByteArray>& Blocks() const { return m_blocks; }
    uint64_t PackedSize() const;
    uint64_t Size() const { return m_size; }
    uint32_t Crc() const { return m_crc; }

private:
    std::vector<QByteArray> m_blocks; ///< the stream in pieces
    std::vector<std::byte> m_window;  ///< what the next block may refer back to
    uint64_t m_size = 0;
    uint32_t m_crc = 0;
};
