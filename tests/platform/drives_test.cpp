#include "platform/drives.h"

#include <QDir>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/wait.h>
#include <unistd.h>

/// How often the folder wasn't there, and whether it took long. Nobody answers for its file system.
static int AskDeadDrive(const char* folder) {
    const int drive = open("/dev/fuse", O_RDWR);
    const QByteArray options =
        "rootmode=40000,user_id=0,group_id=0,fd=" + QByteArray::number(drive);
    if (drive < 0 || unshare(CLONE_NEWNS) != 0 ||
        mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
        mount("office:/results", folder, "fuse.sshfs", 0, options.constData()) != 0)
        return -1;
    QElapsedTimer time;
    time.start();
    int missing = 0;
    for (int i = 0; i < 10; ++i)
        missing += !IsFolderThere(folder) && !Drives().contains(folder);
    return time.elapsed() < 3000 ? missing : -2;
}

TEST(Drives, ThatDontAnswerHoldNobodyUp) {
    const QTemporaryDir folder;
    EXPECT_TRUE(IsFolderThere(folder.path()));
    EXPECT_FALSE(IsFolderThere(folder.filePath("gone")));
    const pid_t child = fork();
    if (child == 0) {
        alarm(20);
        _exit(AskDeadDrive(qPrintable(folder.path())));
    }
    int status = 0;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    ASSERT_TRUE(WIFEXITED(status));
    if (WEXITSTATUS(status) == 255)
        GTEST_SKIP() << "This system lets us mount nothing";
    EXPECT_EQ(WEXITSTATUS(status), 10);
}
