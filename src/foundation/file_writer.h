#pragma once

#include "foundation/file_reader.h"
#include "foundation/result_code.h"

class SafeFile;

/// Ends a file that was written in pieces. Ok or SystemError; the operator is told by the caller.
ResultCode CommitFile(SafeFile& file);

/// Builds the bytes of a file in memory. SaveTo puts them into place in one step, so that a
/// failure leaves an earlier file as it was.
class FileWriter {
public:
    template <PlainValue T>
    void Write(T value) {
        Append(&value, sizeof(T));
    }
    template <class T, size_t N>
    requires PlainValue<std::remove_const_t<T>>
    void Write(std::span<T, N> values) { Append(values.data(), values.size_bytes()); }
    void WriteBytes(std::span<const std::byte> bytes) { Append(bytes.data(), bytes.size()); }
    void WriteBytes(const QByteArray& bytes) { m_bytes.append(bytes); }

    int64_t GetPosition() const { return m_bytes.size(); }
    const QByteArray& Bytes() const { return m_bytes; }
    /// Starts again, keeping the memory.
    void Clear() { m_bytes.resize(0); }
    /// Overwrites a value that was written before, such as a size that is known only now.
    template <PlainValue T>
    void Patch(int64_t position, T value) {
        std::memcpy(m_bytes.data() + position, &value, sizeof(T));
    }

    /// Ok or SystemError; the operator is told by the caller.
    ResultCode SaveTo(const QString& path) const;

private:
    void Append(const void* data, size_t size) {
        m_bytes.append(static_cast<const char*>(data), qsizetype(size));
    }
    QByteArray m_bytes;
};
