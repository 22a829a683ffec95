#pragma once

#include "platform/memory.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

/// Unpacks a deflate stream that anybody may have made. Where it has the marks of full flushes, as
/// ours do, all cores unpack it, a few pieces ahead of whoever takes the content. No mark is
/// believed: a piece counts only when the one before it ends exactly where it begins.
class Inflater {
public:
    /// Puts the next bytes of the stream into the buffer and says how many; none at its end. Called
    /// on the thread that calls Read.
    using Source = std::function<size_t(std::span<std::byte> buffer)>;
    explicit Inflater(Source source);
    ~Inflater();

    /// The next bytes of the content; none only at its end. Throws FormatSizeManagerException
    /// for a stream that is damaged or breaks off.
    size_t Read(std::span<std::byte> buffer);
    /// Of the content that was read.
    uint64_t Size() const { return m_size; }
    uint32_t Crc() const;

private:
    struct Piece;
    /// A stream of somebody else may have no such marks, or they leave its blocks connected: that
    /// is for one core.
    bool WorksAhead() const { return m_misfits < 3; }
    void BeginPieces();
    void Fetch(Piece& piece);
    Piece& TakePiece();
    void Continue();

    static constexpr size_t InputSize = 256 << 10;

    Source m_source;
    MemoryPages m_memory; ///< of the input and all pieces
    std::span<std::byte> m_input;
    std::span<const std::byte> m_unread; ///< of the input
    bool m_sourceEnded = false;

    std::vector<Piece> m_pieces; ///< used in turn
    size_t m_begun = 0, m_taken = 0;
    Piece* m_current = nullptr; ///< whose decoder has got furthest
    int m_misfits = 0;          ///< pieces in a row that didn't stand by themselves
    std::span<const std::byte> m_ready;

    uint64_t m_size = 0;
    uint64_t m_sizeBefore = 0; ///< of what other decoders than the current one have unpacked
    uint32_t m_crcBefore = 0;
};
