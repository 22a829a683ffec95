#include "model/picture_folder.h"

#include "foundation/path_functions.h"
#include "platform/paths.h"

#include <QDir>

static const QString LockName = QStringLiteral("lock");

PictureFolder::PictureFolder()
    : m_folder(Paths::Temporary() + QStringLiteral("/pictures-XXXXXX")),
      m_lock(FilePath(LockName)) {}

/// A program that starts just now may have taken the folder for an abandoned one before it was
/// locked.
bool PictureFolder::IsOurs() const {
    return !m_lock.IsTaken() && QFileInfo::exists(FilePath(LockName));
}

std::shared_ptr<PictureFolder> PictureFolder::Make() {
    for (int tries = 0; tries < 3; ++tries)
        if (auto folder = std::make_shared<PictureFolder>();
            folder->m_folder.isValid() && folder->IsOurs())
            return folder;
    return nullptr;
}

void PictureFolder::DeleteAbandoned() {
    const QDir all(Paths::Temporary());
    for (const QString& name : all.entryList({"pictures-*", "camera-*"}, QDir::Dirs)) {
        const QString folder = all.filePath(name);
        if (const FileLock lock(folder + u'/' + LockName); lock.IsHeld())
            DeleteFolderTree(folder, FolderItself::Remove);
        all.rmdir(name); // a network drive may have kept the open lock until now
    }
}
