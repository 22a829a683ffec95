#include "foundation/logger.h"

#include <QDir>
#include <QRegularExpression>
#include <QTemporaryDir>

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

static QStringList Lines(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {"no file"};
    return QString::fromUtf8(file.readAll()).split('\n');
}

TEST(Logger, WritesWholeLinesInOrderFromManyThreads) {
    const QTemporaryDir folder;
    constexpr int threads = 8, linesOfEach = 500;
    {
        CLogger logger;
        logger.AddHandler(std::make_unique<FileLogHandler>("log-", folder.path()));
        std::vector<std::jthread> writers;
        for (int thread = 0; thread < threads; ++thread) {
            writers.emplace_back([&logger, thread] {
                for (int n = 0; n < linesOfEach; ++n)
                    logger.Warning("thread %d, line %d: %s", thread, n, "Prüfkopf");
            });
        }
    }
    QStringList lines = Lines(folder.filePath("log-1.log"));
    EXPECT_EQ(lines.takeLast(), QString()); // every line ends in a line feed
    ASSERT_EQ(lines.size(), threads * linesOfEach);
    const QRegularExpression form(
        QString::fromUtf8("^\\[Warning\\] (\\d{4}-\\d\\d-\\d\\d \\d\\d:\\d\\d:\\d\\d\\.\\d{3}) - "
                          "thread (\\d), line (\\d+): Prüfkopf$"));
    QString before;
    std::vector<int> next(threads);
    for (const QString& line : lines) {
        const auto match = form.match(line);
        ASSERT_TRUE(match.hasMatch()) << qPrintable(line);
        EXPECT_LE(before, match.captured(1));
        before = match.captured(1);
        EXPECT_EQ(match.captured(3).toInt(), next[match.captured(2).toUInt()]++);
    }
}

TEST(Logger, TakesTheFirstFreeFileAndLeavesNoEmptyOne) {
    const QTemporaryDir folder;
    for (int n = 1; n <= 9; ++n)
        QFile(folder.filePath(QString("log-%1.log").arg(n))).open(QIODevice::WriteOnly);
    { FileLogHandler("log-", folder.path()).Write("first"); }
    { FileLogHandler("log-", folder.path()); }
    EXPECT_THAT(Lines(folder.filePath("log-10.log")), testing::ElementsAre("first", ""));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files).size(), 10);

    FileLogHandler("log-", "").Write("nowhere");
    FileLogHandler("log-", folder.filePath("log-1.log")).Write("nowhere"); // not a folder
}
