#pragma once

#include <QFileInfo>

// What a path says. Both `/` and `\` separate folders, because settings and files hold paths that
// were written elsewhere.

/// The text behind the last dot of the file name; empty when there is none, or only in front.
QString GetFileExtension(const QString& path);
QString GetFileNameFromPath(const QString& path);

struct SplitPath {
    QString folder; ///< with its trailing separator; empty when the path has none
    QString name;   ///< empty when the path ends in a separator
    bool hasExtension = false;
};
SplitPath SplitFilePath(const QString& path);

// What lies on this machine's disk.

/// The first free path of the form "<prefix><number>.<extension>" in the folder, where prefix and
/// number fill eight characters: MAS00001.lmlt.
QString MakeUniqueNumberedFileName(const QString& folder, const QString& prefix,
                                   const QString& extension,
                                   bool (*isTaken)(const QString& path) = QFileInfo::exists);

enum class FolderItself { Keep, Remove };
/// Deletes everything below the folder. Links are removed, never followed. False when something
/// is left.
bool DeleteFolderTree(const QString& folder, FolderItself itself);
