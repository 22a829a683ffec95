#include "foundation/file_section.h"

#include "foundation/exceptions.h"
#include "foundation/jobs.h"

#include <QFile>

#include <algorithm>
#include <cerrno>
#include <mutex>

struct FileSection::File {
    QFile Device;
    std::mutex Lock; ///< of the device's position
    const JobContext* Context = nullptr;
};

FileSection FileSection::Open(const QString& path, const JobContext* context) {
    auto file = std::make_shared<File>();
    file->Device.setFileName(path);
    file->Context = context;
    errno = 0;
    if (!file->Device.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) {
        const int error = errno;
        throw ResultException(error == ENOENT ? ResultCode::FileMissing : ResultCode::SystemError,
                              error);
    }
    FileSection whole(std::span<const std::byte>{});
    whole.m_size = file->Device.size();
    whole.m_file = std::move(file);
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
    if (m_file->Context)
        m_file->Context->ThrowIfStopped();
    const std::lock_guard lock(m_file->Lock);
    QFile& device = m_file->Device;
    errno = 0;
    const qint64 count =
        device.seek(m_start + position)
            ? device.read(reinterpret_cast<char*>(buffer.data()), std::ssize(buffer))
            : -1;
    if (count == std::ssize(buffer))
        return;
    if (count < 0 || device.error() != QFileDevice::NoError)
        throw ResultException(ResultCode::SystemError, errno);
    throw ResultException(ResultCode::Damaged); // it has shrunk since it was opened
}
