// The program as a process: its folders, its one instance, and how it is asked to end.

#include "platform/paths.h"
#include "platform/quit_signals.h"
#include "platform/single_instance.h"
#include "support/silent_drive.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>
#include <QTimer>

#include <csignal>
#include <gtest/gtest.h>
#include <optional>
#include <sys/wait.h>
#include <unistd.h>

TEST(Paths, AreThereAndPrivateWhereTheyMust) {
    for (const QString& path : {Paths::ResultsRoot(), Paths::ApplicationData(), Paths::Logs(),
                                Paths::Configuration(), Paths::Runtime()})
        EXPECT_TRUE(QFileInfo(path).isDir() && QFileInfo(path).isAbsolute()) << qPrintable(path);
    EXPECT_TRUE(Paths::ResultsRoot().endsWith("/Pelvista Results"));
    EXPECT_EQ(QFileInfo(Paths::Runtime()).permissions() & QFile::Permissions(0x0077), 0);
    EXPECT_EQ(Paths::DeliveredFile("test_platform"), QCoreApplication::applicationFilePath());
    EXPECT_EQ(Paths::DeliveredFile("no such file"), QString());
}

TEST(Paths, LeadPastDocumentsThatDontAnswer) {
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    const QString results = documents + "/Pelvista Results";
    EXPECT_EQ(Paths::ResultsRoot(), results);
    for (const QString& folder : {results, documents}) {
        const SilentDrive silent(folder);
        if (!silent.IsMounted)
            GTEST_SKIP() << "This system lets us mount nothing";
        EXPECT_EQ(Paths::ResultsRoot(), QDir::home().filePath("Pelvista Results"));
    }
}

TEST(SingleInstance, EndsWithItsProcessHoweverThatEnds) {
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t child = fork();
    if (child == 0) {
        const SingleInstance instance;
        const char isFirst = instance.IsFirst();
        while (write(ready[1], &isFirst, 1) == 1)
            pause();
    }
    char isFirst = false;
    ASSERT_EQ(read(ready[0], &isFirst, 1), 1);
    EXPECT_TRUE(isFirst);
    EXPECT_FALSE(SingleInstance().IsFirst());
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    EXPECT_TRUE(SingleInstance().IsFirst());
}

TEST(QuitSignals, EndTheEventLoopInOrder) {
    const QuitSignals quitSignals(QCoreApplication::quit);
    for (const int number : {SIGTERM, SIGINT}) {
        QTimer::singleShot(0, [number] { kill(getpid(), number); });
        EXPECT_EQ(QCoreApplication::exec(), 0);
    }
    kill(getpid(), SIGTERM); // before the event loop runs
    EXPECT_EQ(QCoreApplication::exec(), 0);
}
