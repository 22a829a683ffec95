#pragma once

#include "platform/file_lock.h"

#include <QTemporaryDir>

#include <memory>

/// A private folder on the disk for the camera pictures of one inspection, as long as this object
/// lives. It is locked meanwhile, so that another program of the same user can tell it from what a
/// crash has left behind.
class PictureFolder {
public:
    /// Null when there is no room for one; errno says why.
    static std::shared_ptr<PictureFolder> Make();
    /// What crashed programs have left.
    static void DeleteAbandoned();

    PictureFolder();
    QString Path() const { return m_folder.path(); }
    QString FilePath(const QString& name) const { return m_folder.filePath(name); }

private:
    bool IsOurs() const;

    QTemporaryDir m_folder;
    FileLock m_lock; ///< ends first: some network drives keep a folder with an open file
};
