#include "platform/memory_file.h"

#include <sys/mman.h>

MemoryFile::MemoryFile(const QByteArray& content) {
    constexpr auto mode = QIODevice::ReadWrite | QIODevice::Unbuffered;
    const int file = memfd_create("pelvista", MFD_CLOEXEC);
    if (file >= 0 && m_file.open(file, mode, QFileDevice::AutoCloseHandle) &&
        m_file.write(content) != content.size())
        m_file.close();
}

QByteArray MemoryFile::Name() const {
    return "/proc/self/fd/" + QByteArray::number(m_file.handle());
}

QByteArray MemoryFile::Content() {
    return m_file.seek(0) ? m_file.readAll() : QByteArray();
}
