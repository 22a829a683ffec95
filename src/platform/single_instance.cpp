#include "platform/single_instance.h"

#include "platform/paths.h"

#include <QFile>

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

SingleInstance::SingleInstance() {
    const QByteArray path = QFile::encodeName(Paths::Runtime() + QLatin1String("/instance.lock"));
    m_lockFile = open(path.constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    // Only a lock that somebody holds keeps the program from starting, not a missing folder.
    m_isFirst = flock(m_lockFile, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

SingleInstance::~SingleInstance() {
    if (m_lockFile >= 0)
        close(m_lockFile);
}
