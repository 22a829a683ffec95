#include "platform/file_state.h"

#include <QFileInfo>

FileState::FileState(const QString& path) : m_path(path) {
    const QFileInfo file(path);
    m_place = file.canonicalFilePath();
    m_time = file.lastModified();
    m_size = file.size();
}

bool FileState::Is(const QString& path) const {
    return !m_place.isEmpty() && QFileInfo(path).canonicalFilePath() == m_place;
}

bool FileState::IsGone() const {
    return !m_place.isEmpty() && !QFileInfo::exists(m_place);
}

bool FileState::HasChanged() const {
    const QFileInfo now(m_place);
    return !m_place.isEmpty() && now.exists() &&
           (now.lastModified() != m_time || now.size() != m_size);
}
