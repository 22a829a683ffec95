#include "platform/file_lock.h"

#include <QFile>

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

FileLock::FileLock(const QString& path)
    : m_file(open(QFile::encodeName(path).constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {
    m_state = flock(m_file, LOCK_EX | LOCK_NB) == 0 ? State::Held
              : errno == EWOULDBLOCK                ? State::Taken
                                                    : State::Impossible;
}

FileLock::~FileLock() {
    if (m_file >= 0)
        close(m_file);
}
