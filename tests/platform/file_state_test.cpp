#include "platform/file_state.h"
#include "support/silent_drive.h"

#include <QDir>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/wait.h>
#include <unistd.h>

static bool Write(const QString& path, const QByteArray& content) {
    QFile file(path);
    return file.open(QIODevice::WriteOnly) && file.write(content) == content.size();
}

/// Lets this process mount what only it sees.
static bool MayMount() {
    const QByteArray user = QByteArray::number(getuid()), group = QByteArray::number(getgid());
    return unshare(CLONE_NEWUSER | CLONE_NEWNS) == 0 && Write("/proc/self/setgroups", "deny") &&
           Write("/proc/self/uid_map", "0 " + user + " 1") &&
           Write("/proc/self/gid_map", "0 " + group + " 1");
}

static bool PutStickIn(const QString& folder) {
    return mount("stick", qPrintable(folder), "tmpfs", 0, nullptr) == 0;
}

/// Saves a scan on a stick. The folder in which that is mounted is the current one.
static int IsGoneAfter(const QByteArray& events) {
    const QString path = QDir::current().filePath("stick/tank/plate.lbsi");
    if (!MayMount() || !QDir().mkpath("stick") || !PutStickIn("stick"))
        return -1;
    if (!QDir().mkpath("stick/tank") || !Write(path, "flaws"))
        return -2;
    const FileState file(path);
    const QString folders[] = {QFileInfo(path).path() + u'/', QDir().absoluteFilePath("stick")};
    if (IsMediumOut(folders[1])) // where nothing was saved yet
        return -2;
    usleep(50'000); // a disk's clock ticks slowly
    for (const QByteArray& event : events.split(' '))
        if (!(event == "unmount"     ? umount("stick") == 0
              : event == "forget"    ? QDir().rmdir("stick")
              : event == "other"     ? PutStickIn("stick")
              : event == "rename"    ? QFile::rename(path, "stick/tank/12.lbsi")
              : event == "overwrite" ? Write(path, "water")
              : event == "delete"    ? QFile::remove(path)
                                     : QDir("stick/tank").removeRecursively()))
            return -2;
    const bool isOut = events.startsWith("unmount") && !events.endsWith("other");
    for (const QString& folder : folders)
        if (IsMediumOut(folder) != isOut)
            return -2;
    return file.IsGone();
}

TEST(FileState, IsGoneWhenItWasLostAndNotWhenItWentWithItsMedium) {
    enum { Kept, Gone, NoMounts = 255 };
    const std::pair<const char*, int> cases[] = {
        {"unmount", Kept}, {"unmount forget", Kept}, {"rename", Kept},        {"overwrite", Gone},
        {"delete", Gone},  {"clear", Gone},          {"unmount other", Gone}, // for all one can see
    };
    for (const auto& [events, expected] : cases) {
        const QTemporaryDir folder;
        const pid_t child = fork();
        if (child == 0)
            _exit(QDir::setCurrent(folder.path()) ? IsGoneAfter(events) : -2);
        int status = 0;
        ASSERT_EQ(waitpid(child, &status, 0), child);
        ASSERT_TRUE(WIFEXITED(status));
        if (WEXITSTATUS(status) == NoMounts)
            GTEST_SKIP() << "This system lets no user mount anything";
        EXPECT_EQ(WEXITSTATUS(status), expected) << events;
    }
}

TEST(FileState, AsksNoLinkBesideAFileThatIsGone) {
    const QTemporaryDir folder, server;
    const QString path = folder.filePath("plate.lbsi");
    ASSERT_TRUE(Write(path, "flaws"));
    ASSERT_TRUE(QFile::link(server.path(), folder.filePath("server")));
    const FileState file(path);
    ASSERT_TRUE(QFile::remove(path));
    const SilentDrive silent(server.path());
    if (!silent.IsMounted)
        GTEST_SKIP() << "This system lets us mount nothing";
    EXPECT_TRUE(file.IsGone());
}

TEST(FileState, HasChangedWithOneNumberOfALargeFile) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("seam.ltfd");
    QByteArray content(5'000'000, 's');
    ASSERT_TRUE(Write(path, content));
    FileState early(path, FileState::Content::ReadLater);
    const FileState file(path);
    usleep(200'000); // it is read aside
    const auto writeAnew = [&] {
        usleep(50'000); // a disk's clock ticks slowly
        ASSERT_TRUE(Write(path, content));
    };
    writeAnew();
    EXPECT_FALSE(file.HasChanged());
    early.ReadContent();
    EXPECT_TRUE(early.HasChanged()) << "nobody knows what it was";
    for (const int place : {0, 200'000, 1'111'111, 3'000'000, 4'999'999}) {
        content[place] = 'S';
        writeAnew();
        EXPECT_TRUE(file.HasChanged()) << place;
        content[place] = 's';
    }
}

TEST(FileState, LetsNobodyWaitForItsContent) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("seam.ltfd");
    ASSERT_TRUE(Write(path, "flaws"));
    FileState file(path, FileState::Content::ReadLater);
    const SilentDrive silent(folder.path());
    if (!silent.IsMounted)
        GTEST_SKIP() << "This system lets us mount nothing";
    QElapsedTimer time;
    time.start();
    file.ReadContent();
    EXPECT_LT(time.elapsed(), 1000);
}
