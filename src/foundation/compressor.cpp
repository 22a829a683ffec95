#include "foundation/compressor.h"

#include "foundation/parallel.h"
#include "foundation/persistence.h"
#include "foundation/zip.h"
#include "platform/memory.h"

namespace {

/// Unpacked bytes, and the whole chunks among them, which a task consumes.
struct UnpackedPiece {
    static constexpr size_t Size = 256 << 10;

    std::span<std::byte> Bytes;
    std::vector<std::byte> MoreBytes; ///< in their place, for long chunks
    std::vector<std::span<const std::byte>> Chunks;
    TaskGroup Task; ///< ends before the rest
};

} // namespace

std::optional<std::span<const std::byte>>
DataStructureCompressor::CutChunk(std::span<const std::byte>& bytes) const {
    const size_t start = m_format.Length ? 0 : sizeof(uint32_t);
    if (bytes.size() < start)
        return {};
    const size_t length = m_format.Length ? m_format.Length : FileReader(bytes).Read<uint32_t>();
    if (!m_format.Length && length > m_format.Longest)
        throw FormatSizeManagerException("A chunk that is longer than any record");
    if (bytes.size() - start < length)
        return {};
    const auto chunk = bytes.subspan(start, length);
    bytes = bytes.subspan(start + length);
    return chunk;
}

void DataStructureCompressor::ReportProgress(size_t done) const {
    m_context.ThrowIfStopped();
    if (m_format.Count)
        m_context.SetProgress(double(done) / double(m_format.Count));
}

void DataStructureCompressor::Compress(FileWriter& file, const NextChunk& next) const {
    const ObjectSizeFrame frame(file);
    if (m_format.Count)
        Pack(file, next);
}

size_t DataStructureCompressor::Decompress(FileReader& file, const ConsumeChunk& consume) const {
    const FileSection archive = TakeFramed(file);
    return archive.Size() ? Unpack(archive, consume) : 0;
}

void DataStructureCompressor::Pack(FileWriter& file, const NextChunk& next) const {
    size_t count = 0;
    WriteZipStream(file, [&](FileWriter& content) {
        if (count == m_format.Count)
            return false;
        if (!m_format.Length)
            content.Write(uint32_t(0));
        const int64_t start = content.GetPosition();
        next(count++, content);
        const auto length = size_t(content.GetPosition() - start);
        // Nothing is written that would be refused when it is read.
        if (m_format.Length ? length != m_format.Length : length > m_format.Longest)
            throw ResultException(ZipResult::EntryTooLarge);
        if (!m_format.Length)
            content.Patch(start - int64_t(sizeof(uint32_t)), uint32_t(length));
        ReportProgress(count);
        return true;
    });
}

size_t DataStructureCompressor::Unpack(const FileSection& archive,
                                       const ConsumeChunk& consume) const {
    const ZipArchive zip(archive);
    ZipMember member = zip.OpenFirst();
    const MemoryPages memory(PiecesUnderWay() * UnpackedPiece::Size, MemoryPages::Size::Large);
    std::vector<UnpackedPiece> pieces(PiecesUnderWay());
    for (size_t i = 0; i < pieces.size(); ++i)
        pieces[i].Bytes = memory.Bytes().subspan(i * UnpackedPiece::Size, UnpackedPiece::Size);
    std::span<const std::byte> rest; // the beginning of a chunk, in the piece before
    size_t count = 0;
    for (size_t turn = 0;; ++turn) {
        ReportProgress(count);
        UnpackedPiece& piece = pieces[turn % pieces.size()];
        piece.Task.wait();
        if (2 * rest.size() > piece.Bytes.size()) {
            // It grows with the data that came, never by what a length says.
            piece.MoreBytes.resize(2 * rest.size());
            piece.Bytes = piece.MoreBytes;
        }
        std::ranges::copy(rest, piece.Bytes.begin());
        const size_t read = member.Read(piece.Bytes.subspan(rest.size()));
        if (read == 0)
            break;
        rest = piece.Bytes.first(rest.size() + read);

        const size_t first = count;
        piece.Chunks.clear();
        for (; count < m_format.Count; ++count) {
            const auto chunk = CutChunk(rest);
            if (!chunk)
                break;
            piece.Chunks.push_back(*chunk);
        }
        if (count == m_format.Count && rest.size() > m_format.SpareBytes)
            throw FormatSizeManagerException("More chunks than there should be");
        piece.Task.run([&piece, &consume, first] {
            for (size_t i = 0; i < piece.Chunks.size(); ++i) {
                FileReader chunk(piece.Chunks[i]);
                consume(first + i, chunk);
            }
        });
    }
    for (UnpackedPiece& piece : pieces)
        piece.Task.wait();
    if (count < m_format.Count && !rest.empty())
        throw FormatSizeManagerException("The stream ends inside a chunk");
    return count;
}
