#include "foundation/inflater.h"

#include "foundation/exceptions.h"
#include "foundation/isal_bytes.h"
#include "foundation/parallel.h"

#include <isa-l/igzip_lib.h>
#include <string_view>
#include <zlib.h>

/// The packed bytes up to a mark, and a decoder for them.
struct Inflater::Piece {
    /// Of packed bytes, and of content. One of our blocks needs less; what has more content is
    /// unpacked on when its turn has come.
    static constexpr size_t Room = 640 << 10;

    std::span<std::byte> Memory; ///< room for both
    size_t PackedSize = 0, ContentSize = 0;
    std::unique_ptr<inflate_state> Decoder;
    bool StandsAlone = false; ///< unpacked as if nothing came before it, and nothing was missed
    TaskGroup Task;           ///< ends before the rest

    std::span<const std::byte> Packed() const { return Memory.first(PackedSize); }
    std::span<const std::byte> Content() const { return Memory.subspan(Room, ContentSize); }
    /// Takes as many of the bytes as there is room for, and says how many.
    size_t Append(std::span<const std::byte> packed) {
        const size_t count = std::min(packed.size(), Room - PackedSize);
        std::ranges::copy(packed.first(count), Memory.subspan(PackedSize).begin());
        PackedSize += count;
        return count;
    }

    void Feed() {
        Decoder->next_in = IsalBytes(Packed());
        Decoder->avail_in = uint32_t(PackedSize);
    }
    /// Replaces the content by what comes next. False for a damaged stream.
    bool Unpack() {
        inflate_state& state = *Decoder;
        state.next_out = IsalBytes(Memory.subspan(Room));
        state.avail_out = Room;
        bool valid = true, goesOn = true;
        while (valid && goesOn && state.avail_out > 0 && state.block_state != ISAL_BLOCK_FINISH) {
            const uint32_t packed = state.avail_in, free = state.avail_out;
            valid = isal_inflate(&state) == ISAL_DECOMP_OK;
            goesOn = state.avail_in != packed || state.avail_out != free;
        }
        ContentSize = Room - state.avail_out;
        return valid;
    }
    void UnpackAlone() {
        if (!Decoder)
            Decoder = std::make_unique<inflate_state>();
        isal_inflate_init(Decoder.get());
        Decoder->crc_flag = ISAL_GZIP_NO_HDR; // a bare stream, but with the checksum of ZIP
        Feed();
        StandsAlone = Unpack();
    }
    /// There may be more content than there was room for.
    bool IsFull() const { return Decoder->avail_out == 0; }
    /// The next piece may refer as far back as this, whether it has to or not.
    bool KnowsEnoughForTheNext() const {
        return ContentSize >= IGZIP_HIST_SIZE || Decoder->block_state == ISAL_BLOCK_FINISH;
    }
    bool EndsBetweenBlocks() const {
        const inflate_state& state = *Decoder;
        const bool awaitsBlock = state.block_state == ISAL_BLOCK_NEW_HDR ||
                                 (state.block_state == ISAL_BLOCK_HDR && state.tmp_in_size == 0);
        return awaitsBlock && state.avail_in == 0 && state.read_in_length == 0;
    }
};

Inflater::Inflater(Source source)
    : m_source(std::move(source)),
      m_memory(InputSize + PiecesUnderWay() * 2 * Piece::Room, MemoryPages::Size::Large),
      m_input(m_memory.Bytes().first(InputSize)), m_pieces(PiecesUnderWay()) {
    for (size_t i = 0; i < m_pieces.size(); ++i)
        m_pieces[i].Memory =
            m_memory.Bytes().subspan(InputSize + i * 2 * Piece::Room, 2 * Piece::Room);
}

Inflater::~Inflater() = default;

uint32_t Inflater::Crc() const {
    return m_current ? uint32_t(crc32_combine(m_crcBefore, m_current->Decoder->crc,
                                              z_off_t(m_size - m_sizeBefore)))
                     : 0;
}

// ---- Pieces

/// How many bytes of `next` the first mark takes that ends in them. It may begin in `before`.
static size_t EndOfMark(std::span<const std::byte> before, std::span<const std::byte> next) {
    using namespace std::string_view_literals;
    constexpr std::string_view mark = "\0\0\xff\xff"sv;
    const auto text = [](std::span<const std::byte> bytes) {
        return std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    };
    const size_t reach = std::min(before.size(), mark.size() - 1);
    std::string seam(text(before.last(reach)));
    seam += text(next).substr(0, mark.size() - 1);
    if (const size_t found = seam.find(mark); found != std::string::npos)
        return found + mark.size() - reach;
    const size_t found = text(next).find(mark);
    return found == std::string_view::npos ? found : found + mark.size();
}

void Inflater::Fetch(Piece& piece) {
    piece.PackedSize = 0;
    while (piece.PackedSize < Piece::Room) {
        if (m_unread.empty())
            m_unread = m_input.first(m_source(m_input));
        if (m_unread.empty()) {
            m_sourceEnded = true;
            return;
        }
        const size_t end =
            WorksAhead() ? EndOfMark(piece.Packed(), m_unread) : std::string_view::npos;
        const size_t taken = piece.Append(m_unread.first(std::min(end, m_unread.size())));
        m_unread = m_unread.subspan(taken);
        if (taken == end)
            return;
    }
}

void Inflater::BeginPieces() {
    const size_t others = WorksAhead() ? m_pieces.size() - 1 : 1; // than the current one
    while (!m_sourceEnded && m_begun - m_taken < others) {
        Piece& piece = m_pieces[m_begun++ % m_pieces.size()];
        Fetch(piece);
        piece.StandsAlone = false;
        if (WorksAhead())
            piece.Task.run([&piece] { piece.UnpackAlone(); });
    }
}

/// The one that follows the current one, with its first content.
Inflater::Piece& Inflater::TakePiece() {
    BeginPieces();
    if (m_taken == m_begun)
        throw FormatSizeManagerException("The deflate stream breaks off");
    Piece& piece = m_pieces[m_taken++ % m_pieces.size()];
    piece.Task.wait();
    if (piece.StandsAlone &&
        (!m_current || (m_current->EndsBetweenBlocks() && piece.KnowsEnoughForTheNext()))) {
        m_crcBefore = Crc();
        m_sizeBefore = m_size;
        m_misfits = 0;
        return piece;
    }
    if (!m_current)
        throw FormatSizeManagerException("Damaged deflate stream");
    ++m_misfits;
    std::swap(piece.Decoder, m_current->Decoder);
    piece.Feed();
    if (!piece.Unpack())
        throw FormatSizeManagerException("Damaged deflate stream");
    return piece;
}

void Inflater::Continue() {
    if (!m_current || !m_current->IsFull())
        m_current = &TakePiece();
    else if (!m_current->Unpack())
        throw FormatSizeManagerException("Damaged deflate stream");
    m_ready = m_current->Content();
}

size_t Inflater::Read(std::span<std::byte> buffer) {
    while (m_ready.empty() && !(m_current && m_current->Decoder->block_state == ISAL_BLOCK_FINISH))
        Continue();
    const size_t count = std::min(buffer.size(), m_ready.size());
    std::ranges::copy(m_ready.first(count), buffer.begin());
    m_ready = m_ready.subspan(count);
    m_size += count;
    return count;
}
