#include "foundation/path_functions.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

TEST(PathFunctions, TakePathsApart) {
    const struct {
        QString path, folder, name, extension;
    } cases[] = {
        {"C:\\Data\\scan.v2.lbsi", "C:\\Data\\", "scan.v2.lbsi", "lbsi"},
        {"/home/me/v1.2/scan", "/home/me/v1.2/", "scan", ""},
        {"C:\\Data\\", "C:\\Data\\", "", ""},
        {"scan.lbsi", "", "scan.lbsi", "lbsi"},
        {".hidden", "", ".hidden", ""},
        {"", "", "", ""},
    };
    for (const auto& [path, folder, name, extension] : cases) {
        const SplitPath parts = SplitFilePath(path);
        EXPECT_EQ(parts.folder, folder);
        EXPECT_EQ(parts.name, name);
        EXPECT_EQ(parts.hasExtension, name.contains('.'));
        EXPECT_EQ(GetFileNameFromPath(path), name);
        EXPECT_EQ(GetFileExtension("  " + path + " "), extension);
    }
}

static void MakeFile(const QString& path) {
    QFile(path).open(QIODevice::WriteOnly);
}

TEST(PathFunctions, FindTheFirstFreeNumber) {
    const QTemporaryDir folder;
    MakeFile(folder.filePath("MAS00002.lmlt"));
    EXPECT_EQ(MakeUniqueNumberedFileName(folder.path(), "MAS", "lmlt"),
              folder.filePath("MAS00001.lmlt"));
    MakeFile(folder.filePath("MAS00001.lmlt"));
    EXPECT_EQ(MakeUniqueNumberedFileName(folder.path() + "/", "MAS", "lmlt"),
              folder.filePath("MAS00003.lmlt"));
    // What people type in front of the number is any text.
    for (const QString prefix : {"Weld 12 shell ", "5%1%2"}) {
        const QString digits = prefix.size() < 8 ? "001" : "1";
        EXPECT_EQ(MakeUniqueNumberedFileName(folder.path(), prefix, "lbsc"),
                  folder.filePath(prefix + digits + ".lbsc"));
    }
}

TEST(PathFunctions, DeleteAFolderButNotWhatItsLinksLeadTo) {
    const QTemporaryDir folder;
    const QDir outside(folder.filePath("outside")), work(folder.filePath("work"));
    outside.mkpath(".");
    work.mkpath("deep/deeper");
    MakeFile(outside.filePath("inspection"));
    MakeFile(work.filePath("deep/deeper/file"));
    QFile::link(outside.path(), work.filePath("deep/link"));
    QFile::link(outside.path(), folder.filePath("link"));

    EXPECT_TRUE(DeleteFolderTree(work.path(), FolderItself::Keep));
    EXPECT_TRUE(work.exists() && work.isEmpty());
    EXPECT_TRUE(DeleteFolderTree(work.path(), FolderItself::Remove));
    EXPECT_FALSE(work.exists());
    DeleteFolderTree(folder.filePath("link/"), FolderItself::Keep);
    DeleteFolderTree(folder.filePath("link/"), FolderItself::Remove);
    EXPECT_TRUE(outside.exists("inspection"));
}
