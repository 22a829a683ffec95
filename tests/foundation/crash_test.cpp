#include "foundation/crash.h"

#include <QDateTime>
#include <QDir>
#include <QTemporaryDir>

#include <atomic>
#include <csignal>
#include <cstdlib>
#include <ctime>
#include <gtest/gtest.h>
#include <stdexcept>
#include <thread>

using testing::ExitedWithCode;

// Volatile, so that the compiler doesn't see what is coming.
static volatile uintptr_t nowhere = 64;
static volatile bool hasEnd = false;

static void WriteToNowhere() {
    *reinterpret_cast<volatile int*>(nowhere) = 1;
}

static int FillTheStack(int depth) {
    volatile char room[4096];
    room[0] = char(depth);
    return hasEnd ? 0 : FillTheStack(depth + 1) + room[0];
}

static void ThrowOnAThread() {
    std::thread([] { throw std::runtime_error("the probe is gone"); }).join();
}

static void FaultOnManyThreads() {
    std::atomic<bool> go = false;
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i) {
        threads.emplace_back([&] {
            while (!go) {
            }
            WriteToNowhere();
        });
    }
    go = true;
    for (auto& thread : threads)
        thread.join();
}

TEST(CrashDeathTest, EveryFaultLeavesAReportAndExitCode1) {
    const struct {
        void (*fault)();
        const char* reason;
    } cases[] = {
        {WriteToNowhere, "Segmentation fault at address 0x40"},
        {[] { FillTheStack(0); }, "Segmentation fault"},
        {[] { std::abort(); }, "Aborted"},
        {[] { std::raise(SIGFPE); }, "exception"},
        {ThrowOnAThread, "Uncaught exception .*runtime_error: the probe is gone"},
        {FaultOnManyThreads, "Segmentation fault"},
    };
    for (const auto& [fault, reason] : cases) {
        SCOPED_TRACE(reason);
        const QTemporaryDir folder;
        EXPECT_EXIT((InstallCrashHandlers(folder.path()), fault()), ExitedWithCode(1), reason);
        const QStringList reports = QDir(folder.path()).entryList(QDir::Files);
        ASSERT_EQ(reports.size(), 1);
        QFile report(folder.filePath(reports[0]));
        ASSERT_TRUE(report.open(QIODevice::ReadOnly));
        const QByteArray text = report.readAll();
        EXPECT_TRUE(text.startsWith("Pelvista"));
        EXPECT_GT(text.count("[0x"), 3) << text.toStdString(); // the backtrace

        // Without a folder the exit code is the same.
        EXPECT_EXIT((InstallCrashHandlers({}), fault()), ExitedWithCode(1), reason);
    }
}

TEST(CrashDeathTest, TheNextStartSettlesReportsNamedWithTheLocalTimeIn24Hours) {
    const QByteArray zone = qgetenv("TZ");
    // A zone in which it is afternoon, where a name with 12 hours would be wrong.
    const int hours = 18 - QDateTime::currentDateTimeUtc().time().hour();
    qputenv("TZ", QByteArray("TST") + QByteArray::number(-hours));
    tzset();
    const QTemporaryDir folder;
    for (const bool keep : {false, true}) {
        const QDateTime before = QDateTime::currentDateTime().addSecs(-1);
        EXPECT_FALSE(HasPendingCrashReports(folder.path()));
        EXPECT_EXIT((InstallCrashHandlers(folder.path()), std::abort()), ExitedWithCode(1), "");
        EXPECT_TRUE(HasPendingCrashReports(folder.path()));
        SettleCrashReports(folder.path(), keep);
        EXPECT_FALSE(HasPendingCrashReports(folder.path()));
        const QStringList reports = QDir(folder.path()).entryList(QDir::Files);
        ASSERT_EQ(reports.size(), keep ? 1 : 0);
        if (keep) {
            const auto time = QDateTime::fromString(reports[0], "yyyyMMddHHmmss'.dmp'");
            EXPECT_TRUE(time >= before && time <= QDateTime::currentDateTime())
                << qPrintable(reports[0]);
        }
    }
    zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone);
    tzset();
}
