#include "platform/safe_file.h"

#include <QFileInfo>

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

// QSaveFile finds the place and does the renaming. The bytes go past it: its commit() passes over
// a failure of its buffer and of the disk.

/// An invalid time when there is none.
static std::pair<QDateTime, qint64> StateOf(const QString& path) {
    const QFileInfo file(path);
    return {file.lastModified(), file.size()};
}

SafeFile::SafeFile(const QString& path, Readers readers) : m_file(path), m_before(StateOf(path)) {
    errno = 0;
    if (Check(m_file.open(QIODevice::WriteOnly)) && readers == Readers::OnlyOwner)
        m_file.setPermissions(QFileDevice::ReadOwner | QFileDevice::WriteOwner);
}

bool SafeFile::Check(bool succeeded) {
    if (!succeeded)
        m_error = errno != 0 ? errno : EIO;
    return succeeded;
}

bool SafeFile::Write(std::span<const std::byte> bytes) {
    return Patch(std::exchange(m_size, m_size + std::ssize(bytes)), bytes);
}

bool SafeFile::Patch(int64_t position, std::span<const std::byte> bytes) {
    while (m_error == 0 && !bytes.empty()) {
        errno = 0;
        const ssize_t written = pwrite(m_file.handle(), bytes.data(), bytes.size(), position);
        if (errno != EINTR && Check(written > 0)) {
            bytes = bytes.subspan(size_t(written));
            position += written;
        }
    }
    return m_error == 0;
}

/// Some file systems cannot be asked.
static bool IsOnDisk(int file) {
    return fsync(file) == 0 || errno == EINVAL;
}

/// The file's name is kept there, and gets onto the disk by itself only seconds later.
static bool IsFolderOnDisk(const QString& path) {
    const QByteArray folder = QFile::encodeName(QFileInfo(path).canonicalPath());
    const int file = open(folder.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (file < 0)
        return true; // one may write there, and not look
    const bool is = IsOnDisk(file);
    close(file);
    return is;
}

bool SafeFile::Sync() {
    return m_error == 0 && Check(IsOnDisk(m_file.handle()));
}

/// Fails when somebody has a file there. The drive itself has to say so: what the system knows of a
/// share may be many seconds old. Some drives can't do it.
static bool TakeFreeName(QSaveFile& file) {
    const QByteArray open = "/proc/self/fd/" + QByteArray::number(file.handle());
    const QByteArray name = QFile::encodeName(file.fileName());
    if (linkat(AT_FDCWD, open, AT_FDCWD, name, AT_SYMLINK_FOLLOW) != 0)
        return false;
    file.cancelWriting();
    file.commit(); // removes the name that it had until now
    return true;
}

bool SafeFile::Commit() {
    if (!Sync() || m_isGivenUp)
        return false;
    const QString path = m_file.fileName();
    if (TakeFreeName(m_file))
        return Check(IsFolderOnDisk(path));
    // Two computers may have found the same name free, or replace the same file. Whoever is later
    // has nobody's word for it.
    if (QFileInfo::exists(path) && StateOf(path) != m_before) {
        m_error = EEXIST;
        return false;
    }
    return !m_isGivenUp && Check(m_file.commit()) && Check(IsFolderOnDisk(path));
}
