#include "platform/drives.h"

#include <QDir>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

/// Nobody answers for its file system until it is closed.
static int MountDeadDrive(const char* folder) {
    const int drive = open("/dev/fuse", O_RDWR);
    const QByteArray options =
        "rootmode=40000,user_id=0,group_id=0,fd=" + QByteArray::number(drive);
    if (drive < 0 || unshare(CLONE_NEWNS) != 0 ||
        mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
        mount("office:/results", folder, "fuse.sshfs", 0, options.constData()) != 0)
        return -1;
    return drive;
}

/// How often the drive wasn't there, and whether it took long.
static int AskDeadDrive(const char* folder) {
    if (MountDeadDrive(folder) < 0)
        return -1;
    QElapsedTimer time;
    time.start();
    int missing = 0;
    for (int i = 0; i < 10; ++i)
        missing += !Drives().contains(folder) &&
                   !IsFolderThere(QString(folder) + "/job" + QString::number(i));
    return time.elapsed() < 6000 ? missing : -2;
}

static int AskSlowDrive(const char* folder) {
    const int drive = MountDeadDrive(folder);
    if (drive < 0)
        return -1;
    std::thread([drive] {
        sleep(2);
        close(drive);
    }).detach();
    return Answers(folder);
}

/// In a process of its own, which may mount what only it sees.
static int Outcome(int (*ask)(const char*)) {
    const QTemporaryDir folder;
    const pid_t child = fork();
    if (child == 0) {
        alarm(20);
        _exit(ask(qPrintable(folder.path())));
    }
    int status = 0;
    return waitpid(child, &status, 0) == child && WIFEXITED(status) ? WEXITSTATUS(status) : -2;
}

TEST(Drives, ThatDontAnswerHoldNobodyUp) {
    const QTemporaryDir folder;
    EXPECT_TRUE(IsFolderThere(folder.path()));
    EXPECT_FALSE(IsFolderThere(folder.filePath("gone")));
    const int missing = Outcome(AskDeadDrive);
    if (missing == 255)
        GTEST_SKIP() << "This system lets us mount nothing";
    EXPECT_EQ(missing, 10);
    EXPECT_EQ(Outcome(AskSlowDrive), 1);
}
