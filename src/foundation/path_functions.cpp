#include "foundation/path_functions.h"

#include <QDir>

#include <algorithm>
#include <filesystem>

/// Where the file name begins.
static qsizetype NameStart(const QString& path) {
    return std::max(path.lastIndexOf(u'/'), path.lastIndexOf(u'\\')) + 1;
}

QString GetFileExtension(const QString& path) {
    const QString name = GetFileNameFromPath(path.trimmed());
    const auto dot = name.lastIndexOf(u'.');
    return dot > 0 ? name.mid(dot + 1) : QString();
}

QString GetFileNameFromPath(const QString& path) {
    return path.mid(NameStart(path));
}

SplitPath SplitFilePath(const QString& path) {
    const auto start = NameStart(path);
    const QString name = path.mid(start);
    return {path.left(start), name, name.contains(u'.')};
}

QString MakeUniqueNumberedFileName(const QString& folder, const QString& prefix,
                                   const QString& extension, bool (*isTaken)(const QString& path)) {
    const auto digits = 8 - prefix.size(); // a longer prefix leaves the number as it is
    for (int number = 1;; ++number) {
        const QString name =
            prefix + QString::number(number).rightJustified(digits, u'0') + u'.' + extension;
        const QString path = QDir(folder).filePath(name);
        if (!isTaken(path))
            return path;
    }
}

bool DeleteFolderTree(const QString& folder, FolderItself itself) {
    namespace fs = std::filesystem;
    // Clean, because a separator behind a link would lead through it.
    const fs::path path = QDir::cleanPath(folder).toStdString();
    std::error_code error;
    if (itself == FolderItself::Remove) {
        fs::remove_all(path, error);
        return !error;
    }
    if (fs::is_symlink(path, error))
        return false;
    fs::directory_iterator entry(path, error);
    while (!error && entry != fs::directory_iterator()) {
        fs::remove_all(entry->path(), error);
        if (!error)
            entry.increment(error);
    }
    return !error || error == std::errc::no_such_file_or_directory;
}
