#include "platform/file_state.h"

#include <QCryptographicHash>
#include <QDirIterator>
#include <QFileInfo>

#include <sys/stat.h>

static uint64_t NodeOf(const QString& path) {
    struct stat status = {};
    return stat(QFile::encodeName(path).constData(), &status) == 0 ? status.st_ino : 0;
}

/// Of large files, parts from everywhere: packed samples differ in all of them.
static QByteArray DigestOf(const QString& path) {
    constexpr qint64 Part = 1 << 17, Parts = 16;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QCryptographicHash digest(QCryptographicHash::Sha1);
    const qint64 step = std::max(Part, (file.size() - Part) / (Parts - 1));
    for (qint64 place = 0; place < file.size() && file.seek(place); place += step)
        digest.addData(file.read(Part));
    return digest.result();
}

FileState::FileState(const QString& path) : m_path(path) {
    const QFileInfo file(path);
    m_place = file.canonicalFilePath();
    m_time = file.lastModified();
    m_size = file.size();
    m_node = NodeOf(path);
    m_content = DigestOf(path);
}

QString FileState::NewName() const {
    QDirIterator files(QFileInfo(m_place).path(), QDir::Files | QDir::Hidden);
    while (files.hasNext()) {
        const QFileInfo file(files.next());
        // A disk gives the number of a deleted file to the next one.
        if (file.size() == m_size && file.lastModified() == m_time &&
            NodeOf(file.filePath()) == m_node)
            return file.canonicalFilePath();
    }
    return {};
}

bool FileState::HasChanged() const {
    const QFileInfo now(m_place);
    if (m_place.isEmpty() || !now.exists())
        return false;
    return now.size() != m_size || (now.lastModified() != m_time && DigestOf(m_place) != m_content);
}

bool FileState::IsGone() const {
    return !m_place.isEmpty() && (!QFileInfo::exists(m_place) || HasChanged()) &&
           NewName().isEmpty();
}

bool FileState::IsDeleted() const {
    return IsGone() && !QFileInfo::exists(m_place);
}

bool FileState::Is(const QString& path) const {
    if (m_place.isEmpty())
        return false;
    const QString renamed = QFileInfo::exists(m_place) && !HasChanged() ? QString() : NewName();
    const QString place = QFileInfo(path).canonicalFilePath();
    return !place.isEmpty() && place == (renamed.isEmpty() ? m_place : renamed);
}
