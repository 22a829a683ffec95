#include "foundation/file_section.h"

#include "foundation/exceptions.h"
#include "foundation/jobs.h"

#include <QFile>

#include <algorithm>
#include <cerrno>
#include <sys/uio.h>
#include <unistd.h>

struct FileSection::File {
    explicit File(const QString& path) : Device(path) {
        errno = 0;
        Error = Device.open(QIODevice::ReadOnly | QIODevice::Unbuffered) ? 0 : errno;
        Size = Device.size();
    }
    /// Gives how many bytes; 0 at its end.
    size_t Read(int64_t place, std::span<std::byte> buffer) const {
        ssize_t count;
        do
            count = pread(Device.handle(), buffer.data(), buffer.size(), place);
        while (count < 0 && errno == EINTR);
        if (count < 0)
            throw ResultException(ResultCode::SystemError, errno);
        return size_t(count);
    }
    /// Only what the system has in memory.
    size_t ReadWithoutDrive(int64_t place, std::span<std::byte> buffer) const {
        const iovec piece = {buffer.data(), buffer.size()};
        return size_t(std::max<ssize_t>(preadv2(Device.handle(), &piece, 1, place, RWF_NOWAIT), 0));
    }

    QFile Device;
    int Error;
    int64_t Size;
    const JobContext* Job = nullptr;
};

FileSection FileSection::Open(const QString& path, const JobContext* context) {
    const JobContext& job = context ? *context : WithoutJob();
    const auto file = job.Await(path, [path] { return std::make_shared<File>(path); });
    if (!file->Device.isOpen())
        throw ResultException(
            file->Error == ENOENT ? ResultCode::FileMissing : ResultCode::SystemError, file->Error);
    file->Job = &job;
    FileSection whole(std::span<const std::byte>{});
    whole.m_size = file->Size;
    whole.m_file = file;
    return whole;
}

void FileSection::CheckPlace(int64_t start, int64_t size) const {
    if (start < 0 || size < 0 || size > m_size - start)
        throw FormatSizeManagerException("Data read exceeded max size");
}

FileSection FileSection::Part(int64_t start, int64_t size) const {
    CheckPlace(start, size);
    FileSection part = *this;
    if (!m_file)
        part.m_memory = m_memory.subspan(size_t(start), size_t(size));
    part.m_start += start;
    part.m_size = size;
    return part;
}

void FileSection::ReadAt(int64_t position, std::span<std::byte> buffer) const {
    CheckPlace(position, std::ssize(buffer));
    if (!m_file) {
        std::ranges::copy(m_memory.subspan(size_t(position), buffer.size()), buffer.begin());
        return;
    }
    m_file->Job->ThrowIfStopped();
    for (int64_t place = m_start + position; !buffer.empty();) {
        const size_t count = ReadSome(place, buffer);
        if (count == 0)
            throw ResultException(ResultCode::Damaged); // it has shrunk since it was opened
        buffer = buffer.subspan(count);
        place += int64_t(count);
    }
}

size_t FileSection::ReadSome(int64_t place, std::span<std::byte> buffer) const {
    constexpr size_t Piece = 1 << 17; // a slow drive answers between two of them
    buffer = buffer.first(std::min(buffer.size(), Piece));
    if (const size_t count = m_file->ReadWithoutDrive(place, buffer))
        return count;
    const auto read = [file = m_file, place,
                       bytes = std::vector<std::byte>(buffer.size())]() mutable {
        bytes.resize(file->Read(place, bytes));
        return std::move(bytes);
    };
    const std::vector<std::byte> bytes = m_file->Job->Await(m_file->Device.fileName(), read);
    std::ranges::copy(bytes, buffer.begin());
    return bytes.size();
}
