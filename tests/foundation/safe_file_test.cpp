#include "foundation/file_writer.h"
#include "platform/safe_file.h"
#include "support/full_disk.h"

#include <QDir>
#include <QTemporaryDir>

#include <barrier>
#include <future>
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <unistd.h>

/// What the program has the disk write at once, in place of the system's function.
static std::function<void(const QString& path)> onSync;
extern "C" int fsync(int file) {
    if (onSync)
        onSync(QFile::symLinkTarget(QStringLiteral("/proc/self/fd/%1").arg(file)));
    return int(syscall(SYS_fsync, file));
}

class SafeFiles : public testing::Test {
protected:
    SafeFiles() {
        SafeFile file(path);
        file.Write("old");
        EXPECT_TRUE(file.Commit());
    }
    QByteArray Content() const { return FileReader::LoadBytes(path); }

    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("wall.csv"));
};

TEST_F(SafeFiles, AppearWholeOrNotAtAll) {
    SafeFile(path).Write("given up");
    SafeFile file(path);
    file.Write("one, ");
    file.Write("two, ");
    file.Patch(0, std::as_bytes(std::span("ONE", 3)));
    file.Write("three");
    EXPECT_EQ(Content(), "old");
    EXPECT_TRUE(file.Commit());
    EXPECT_EQ(Content(), "ONE, two, three");
}

TEST_F(SafeFiles, OutliveAFullDisk) {
    for (const int size : {100, 1'000'000}) {
        FileWriter writer;
        writer.WriteBytes(QByteArray(size, 'x'));
        const ResultCode result = [&] {
            const FullDisk full(size - 1);
            return writer.SaveTo(path);
        }();
        EXPECT_EQ(result, ResultCode::SystemError) << size;
        EXPECT_EQ(Content(), "old") << size;
        EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden).size(), 1);
    }
}

TEST_F(SafeFiles, RememberALostPiece) {
    SafeFile file(path);
    {
        const FullDisk full(2);
        file.Write("first");
    }
    file.Write("second");
    EXPECT_FALSE(file.Commit());
    EXPECT_EQ(file.Error(), EFBIG);
    EXPECT_EQ(Content(), "old");
}

TEST_F(SafeFiles, AreThereWhenTheStickIsPulledOutRightAfterwards) {
    QList<std::pair<QString, QByteArray>> synced; // and what stood in the file's place then
    onSync = [&](const QString& what) { synced.emplaceBack(what, Content()); };
    SafeFile file(path);
    file.Write("new");
    EXPECT_TRUE(file.Commit());
    onSync = {};
    ASSERT_FALSE(synced.empty());
    EXPECT_EQ(synced.front().second, "old") << "the bytes come first";
    EXPECT_EQ(synced.back(), std::pair(folder.path(), QByteArray("new"))) << "then their name";
}

TEST_F(SafeFiles, LeaveWhatAnotherComputerHasSavedMeanwhile) {
    for (const QString& name : {folder.filePath("free.lbsi"), path}) {
        SafeFile mine(name), others(name);
        mine.Write("mine");
        others.Write("another's");
        EXPECT_TRUE(others.Commit());
        EXPECT_FALSE(mine.Commit());
        EXPECT_EQ(mine.Error(), EEXIST);
        EXPECT_EQ(FileReader::LoadBytes(name), "another's");
    }
}

TEST_F(SafeFiles, AreSavedByOneOfTwoComputersThatTakeAFreeNameAtOnce) {
    for (int round = 0; round < 20; ++round) {
        const QString name = folder.filePath(QString::number(round));
        std::barrier together(2);
        const auto save = [&](const QByteArray& scan) {
            SafeFile file(name);
            file.Write(scan);
            EXPECT_TRUE(file.Sync());
            together.arrive_and_wait();
            return file.Commit();
        };
        std::future<bool> others = std::async(std::launch::async, save, "another's");
        const bool isMine = save("mine");
        EXPECT_NE(others.get(), isMine);
        EXPECT_EQ(FileReader::LoadBytes(name), isMine ? "mine" : "another's");
    }
}
