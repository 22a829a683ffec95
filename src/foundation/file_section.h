#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

class JobContext;
class QString;

/// A stretch of bytes, in memory or in an open file, that any number of threads can read. A file
/// is read and never mapped: one that shrinks or vanishes gives an error, not a signal.
class FileSection {
public:
    /// Borrows the bytes.
    FileSection(std::span<const std::byte> bytes) : m_memory(bytes), m_size(std::ssize(bytes)) {}
    /// A whole file, open as long as any part of it lives. Throws ResultException (FileMissing,
    /// SystemError). With a `context`, reading ends between two pieces when that says stop.
    static FileSection Open(const QString& path, const JobContext* context = nullptr);

    int64_t Size() const { return m_size; }
    /// Where it begins in the whole file.
    int64_t Start() const { return m_start; }
    /// Empty for a file.
    std::span<const std::byte> Memory() const { return m_memory; }
    /// These two throw for a place outside the section; a file that fails, ResultException.
    FileSection Part(int64_t start, int64_t size) const;
    void ReadAt(int64_t position, std::span<std::byte> buffer) const;

private:
    struct File;
    void CheckPlace(int64_t start, int64_t size) const;
    size_t ReadSome(int64_t place, std::span<std::byte> buffer) const;

    std::span<const std::byte> m_memory;
    std::shared_ptr<File> m_file;
    int64_t m_start = 0;
    int64_t m_size = 0;
};
