#include "platform/file_state.h"

#include <QDirIterator>
#include <QFileInfo>

#include <sys/stat.h>

static uint64_t NodeOf(const QString& path) {
    struct stat status = {};
    return stat(QFile::encodeName(path).constData(), &status) == 0 ? status.st_ino : 0;
}

FileState::FileState(const QString& path) : m_path(path) {
    const QFileInfo file(path);
    m_place = file.canonicalFilePath();
    m_time = file.lastModified();
    m_size = file.size();
    m_node = NodeOf(path);
}

QString FileState::Place() const {
    if (m_place.isEmpty() || QFileInfo::exists(m_place))
        return m_place;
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

bool FileState::Is(const QString& path) const {
    const QString place = Place();
    return !place.isEmpty() && QFileInfo(path).canonicalFilePath() == place;
}

bool FileState::IsGone() const {
    return !m_place.isEmpty() && Place().isEmpty();
}

bool FileState::HasChanged() const {
    const QFileInfo now(m_place);
    return !m_place.isEmpty() && now.exists() &&
           (now.lastModified() != m_time || now.size() != m_size);
}
