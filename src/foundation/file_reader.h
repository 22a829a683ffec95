#pragma once

#include "foundation/exceptions.h"
#include "foundation/file_section.h"

#include <QByteArray>
#include <QString>

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>
#include <utility>
#include <vector>

static_assert(std::endian::native == std::endian::little, "files are little-endian");

template <class T>
concept PlainValue = std::is_arithmetic_v<T> || std::is_enum_v<T>;

/// Reads the fields of a file front to back, out of memory or piece by piece from the disk. A read
/// never goes beyond the innermost ObjectSizeFrame, and a short read throws
/// FormatSizeManagerException; so whoever reads a value has it.
class FileReader {
public:
    /// Borrows the bytes.
    explicit FileReader(std::span<const std::byte> bytes);
    /// Keeps the bytes.
    explicit FileReader(QByteArray bytes);
    /// For files of any size: FileReader file(FileSection::Open(path)).
    explicit FileReader(FileSection section);
    FileReader(const FileReader&) = delete;
    FileReader& operator=(const FileReader&) = delete;

    /// Reads a small file into memory. Throws ResultException (FileMissing, SystemError).
    static QByteArray LoadBytes(const QString& path);

    template <PlainValue T>
    T Read() {
        if constexpr (std::is_same_v<T, bool>)
            return Read<uint8_t>() != 0; // any other byte in a bool is undefined behaviour
        T value;
        std::memcpy(&value, Take(sizeof(T)).data(), sizeof(T));
        return value;
    }
    template <PlainValue T>
    void Read(T& value) {
        value = Read<T>();
    }
    template <PlainValue T, size_t N>
    void Read(std::span<T, N> values) {
        const auto bytes = Take(int64_t(values.size_bytes()));
        std::ranges::copy(bytes, std::as_writable_bytes(values).begin());
    }
    /// An array whose count came from the file: compared with the bytes left before it sizes
    /// anything.
    template <PlainValue T>
    std::vector<T> ReadVector(int64_t count) {
        CheckCount(count, sizeof(T));
        std::vector<T> values(static_cast<size_t>(count));
        Read(std::span<T>(values));
        return values;
    }
    /// The next bytes where they lie, without a copy. Those from the disk last only until the
    /// next read.
    std::span<const std::byte> Take(int64_t count) {
        const int64_t start = Advance(count);
        if (start < m_pieceStart || m_position > m_pieceStart + std::ssize(m_piece))
            LoadPiece(start, count);
        return m_piece.subspan(size_t(start - m_pieceStart), size_t(count));
    }
    /// The next bytes, to be read later or by another thread.
    FileSection TakeSection(int64_t count) { return m_section.Part(Advance(count), count); }
    void Skip(int64_t count) { Advance(count); }

    /// Throws when `count` items of at least `itemSize` bytes cannot follow.
    void CheckCount(int64_t count, int64_t itemSize) const {
        if (count < 0 || count > BytesLeft() / itemSize)
            ThrowShortRead();
    }

    int64_t GetPosition() const { return m_position; }
    /// The position in the whole file, also where only a section is read.
    int64_t PositionInFile() const { return m_section.Start() + m_position; }
    /// Moves to a place before the end of the innermost frame; any other position throws.
    void Seek(int64_t position);
    /// Up to the end of the innermost frame, or of the file.
    int64_t BytesLeft() const { return m_limit - m_position; }

private:
    friend class ObjectSizeFrame;
    [[noreturn]] static void ThrowShortRead();
    /// Gives the position before.
    int64_t Advance(int64_t count) {
        if (count < 0 || count > BytesLeft())
            ThrowShortRead();
        return std::exchange(m_position, m_position + count);
    }
    void LoadPiece(int64_t start, int64_t count);

    QByteArray m_kept;
    FileSection m_section;
    std::span<const std::byte> m_piece; ///< what of the section is in memory
    int64_t m_pieceStart = 0;
    int64_t m_position = 0;
    int64_t m_limit = 0;
};

/// So many UTF-16 characters. Throws when they are not there.
inline QString ReadCharacters(FileReader& file, int64_t count) {
    file.CheckCount(count, sizeof(char16_t));
    QString text(count, Qt::Uninitialized);
    std::memcpy(text.data(), file.Take(count * 2).data(), size_t(count) * 2);
    return text;
}
