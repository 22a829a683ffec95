#include "platform/drives.h"
#include "support/silent_drive.h"

#include <QDir>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <thread>

/// How often neither of two drives was there, by whichever way, and whether it took long.
static int AskSilentDrives(const QDir& home) {
    const QString office = home.filePath("office"), archive = home.filePath("archive");
    const QString link = home.filePath("link");
    home.mkdir("office");
    home.mkdir("archive");
    QFile::link("archive", link);
    const SilentDrive drives[] = {SilentDrive(office), SilentDrive(archive)};
    if (!drives[0].IsMounted)
        return -1;
    QElapsedTimer time;
    time.start();
    int missing = 0;
    for (const QString& folder : {office, archive, link})
        for (int i = 0; i < 10; ++i)
            missing +=
                !Drives().contains(folder) && !IsFolderThere(folder + "/job" + QString::number(i));
    return time.elapsed() < 4500 ? missing : -2;
}

static int AskSlowDrive(const QDir& home) {
    SilentDrive drive(home.path());
    if (!drive.IsMounted)
        return -1;
    std::jthread answer([&] {
        sleep(2);
        drive.End();
    });
    return Answers(home.path());
}

/// In a process of its own, which may mount what only it sees.
static int Outcome(int (*ask)(const QDir&)) {
    const QTemporaryDir folder;
    const pid_t child = fork();
    if (child == 0)
        _exit(ask(folder.path()));
    int status = 0;
    return waitpid(child, &status, 0) == child && WIFEXITED(status) ? WEXITSTATUS(status) : -2;
}

TEST(Drives, ThatDontAnswerHoldNobodyUp) {
    const QTemporaryDir folder;
    EXPECT_TRUE(IsFolderThere(folder.path()));
    EXPECT_FALSE(IsFolderThere(folder.filePath("gone")));
    const int missing = Outcome(AskSilentDrives);
    if (missing == 255)
        GTEST_SKIP() << "This system lets us mount nothing";
    EXPECT_EQ(missing, 30);
    EXPECT_EQ(Outcome(AskSlowDrive), 1);
}
