#include "foundation/file_reader.h"

FileReader::FileReader(std::span<const std::byte> bytes)
    : m_section(bytes), m_piece(bytes), m_limit(m_section.Size()) {}

FileReader::FileReader(QByteArray bytes)
    : m_kept(std::move(bytes)), m_section(std::as_bytes(std::span(std::as_const(m_kept)))),
      m_piece(m_section.Memory()), m_limit(m_section.Size()) {}

FileReader::FileReader(FileSection section)
    : m_section(std::move(section)), m_piece(m_section.Memory()), m_limit(m_section.Size()) {}

void FileReader::LoadPiece(int64_t start, int64_t count) {
    constexpr int64_t pieceSize = 64 << 10;
    m_piece = {};
    m_kept.resize(std::min(std::max(count, pieceSize), m_section.Size() - start));
    const auto piece = std::as_writable_bytes(std::span(m_kept));
    m_section.ReadAt(start, piece);
    m_piece = piece;
    m_pieceStart = start;
}

QByteArray FileReader::LoadBytes(const QString& path) {
    const FileSection file = FileSection::Open(path);
    QByteArray bytes(file.Size(), Qt::Uninitialized);
    file.ReadAt(0, std::as_writable_bytes(std::span(bytes)));
    return bytes;
}

void FileReader::Seek(int64_t position) {
    if (position < 0 || position > m_limit)
        ThrowShortRead();
    m_position = position;
}

void FileReader::ThrowShortRead() {
    throw FormatSizeManagerException("Data read exceeded max size");
}
