#pragma once

#include "foundation/file_reader.h"
#include "foundation/result_code.h"

#include <functional>

class SafeFile;

/// Puts a whole file into place. Ok, SystemError or Cancelled; the operator is told by the caller.
ResultCode CommitFile(const std::shared_ptr<SafeFile>& file, const JobContext& context);

/// Builds the bytes of a file. A small one is built in memory and ends with SaveTo; a large one
/// goes to the disk piece by piece, from StreamTo to Commit. Either is put into place in one step,
/// so that a failure leaves an earlier file as it was.
class FileWriter {
public:
    FileWriter();
    FileWriter(FileWriter&&) noexcept;
    FileWriter& operator=(FileWriter&&) noexcept;
    ~FileWriter();

    template <PlainValue T>
    void Write(T value) {
        Append(&value, sizeof(T));
    }
    template <class T, size_t N>
    requires PlainValue<std::remove_const_t<T>>
    void Write(std::span<T, N> values) { Append(values.data(), values.size_bytes()); }
    void WriteBytes(std::span<const std::byte> bytes) { Append(bytes.data(), bytes.size()); }
    void WriteBytes(const QByteArray& bytes) { Append(bytes.constData(), size_t(bytes.size())); }
    /// Reserves a field for a position in the file, to be patched, and gives the field's own.
    int64_t ReservePosition();
    /// Appends what was written apart, in memory. The positions in it move along.
    void WritePart(const FileWriter& part);

    int64_t GetPosition() const { return m_streamed + m_bytes.size(); }
    /// What is in memory.
    const QByteArray& Bytes() const { return m_bytes; }
    /// Starts a file in memory again, keeping the memory.
    void Clear() {
        m_bytes.resize(0);
        m_positions.clear();
    }
    /// Overwrites a value that was written before, such as a size that is known only now.
    template <PlainValue T>
    void Patch(int64_t position, T value) noexcept {
        PatchBytes(position, std::as_bytes(std::span(&value, 1)));
    }
    void PatchBytes(int64_t position, std::span<const std::byte> bytes) noexcept;

    /// Ok or SystemError; the operator is told by the caller. A drive that is busy for seconds
    /// counts as silent: what an operator saves goes through a FileSaver.
    ResultCode SaveTo(const QString& path) const;
    /// However long that takes. Cancelled when the context says stop.
    ResultCode SaveInJob(const QString& path, const JobContext& context) const;

    /// What is written so far stays valid, and frames may be open. From here on any write may
    /// throw ResultException: SystemError, or Cancelled when the context says stop.
    void StreamTo(const QString& path, const JobContext& context);
    /// After the last frame has ended. Throws the same.
    void Commit();
    /// Commit without the last step: the whole file, which CommitFile puts into place.
    std::shared_ptr<SafeFile> Complete();

private:
    static constexpr qsizetype PieceSize = 4 << 20;

    void Append(const void* data, size_t size) {
        m_bytes.append(static_cast<const char*>(data), qsizetype(size));
        if (m_stream && m_bytes.size() >= PieceSize)
            WritePiece();
    }
    void WritePiece();

    struct Stream;
    QByteArray m_bytes;
    std::unique_ptr<Stream> m_stream;
    int64_t m_streamed = 0;           ///< the bytes before m_bytes
    std::vector<int64_t> m_positions; ///< the fields that hold one
};

/// FileWriter::SaveTo, or SaverOf (`ui/progress.h`) where an operator waits for it.
using FileSaver = std::function<ResultCode(const FileWriter& file, const QString& path)>;
