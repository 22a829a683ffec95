#include "app/application.h"
#include "foundation/current.h"
#include "foundation/registry.h"
#include "platform/paths.h"
#include "support/display_server.h"
#include "support/session_manager.h"
#include "ui/unsaved_work.h"

#include <QDir>
#include <QTest>

#include <csignal>
#include <gmock/gmock.h>

static const QString Program = QStringLiteral(BINARY_DIR "/bin/pelvista");

static QString SettingsFile() {
    return Paths::Configuration() + QLatin1String("/settings");
}

static bool HasStored(const char* key) {
    return SettingsStore(SettingsFile())
        .HasKey(QStringLiteral("SOFTWARE\\KAVORN\\PELVISTA\\") + QLatin1String(key));
}

static bool HasStarted() {
    return HasStored("Theme Color");
}

TEST(Program, StartsOnceAndEndsInOrder) {
    QProcess first;
    first.start(Program);
    ASSERT_TRUE(QTest::qWaitFor(HasStarted, 30000)) << first.readAllStandardError().toStdString();
    QTest::qWait(500);

    QProcess second;
    second.start(Program);
    ASSERT_TRUE(second.waitForFinished());
    EXPECT_EQ(second.exitCode(), 0);
    EXPECT_EQ(first.state(), QProcess::Running);

    first.terminate();
    ASSERT_TRUE(first.waitForFinished());
    EXPECT_EQ(first.exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(first.exitCode(), 0);
    EXPECT_TRUE(HasStored("PPBrowser")) << "the browser's place was not saved";
}

TEST(Program, ItsScreensKeepTheirSettingsWhenTheDisplayServerEnds) {
    if (!DisplayServer::IsInstalled())
        GTEST_SKIP() << "needs Xvfb";
    bool kept = false;
    for (int untilItsFirstScreen = 500; !kept && untilItsFirstScreen < 20000;
         untilItsFirstScreen *= 5) {
        QFile::remove(SettingsFile());
        DisplayServer server;
        QProcess program;
        program.setProcessEnvironment(server.Environment());
        program.start(Program);
        ASSERT_TRUE(QTest::qWaitFor(HasStarted, 30000));
        QTest::qWait(untilItsFirstScreen);
        server.End();
        ASSERT_TRUE(program.waitForFinished());
        ASSERT_EQ(program.exitStatus(), QProcess::NormalExit);
        kept = HasStored("PPBrowser");
    }
    EXPECT_TRUE(kept);
}

/// The program of the test below, in a process of its own.
TEST(Program, DISABLED_WithUnsavedWork) {
    struct Work : QWidget, IUnsavedWork {
        Work() { show(); }
        QString SaveQuestion() const override { return IsSaved ? QString() : "Save?"; }
        void SaveWork(std::function<void()>) override {
            std::fputs("Saving\n", stderr);
            std::getchar();
            setWindowTitle("Saved"); // speaks to the server
            IsSaved = true;
            std::fputs("Saved\n", stderr);
        }
        bool IsSaved = false;
    };
    const Work first, second;
    QTimer::singleShot(0, [] { std::raise(SIGTERM); });
    CApplication().Run();
}

/// At a shutdown the system ends both.
TEST(Program, SavesAllWorkThoughTheDisplayServerEndsMeanwhile) {
    if (!DisplayServer::IsInstalled())
        GTEST_SKIP() << "needs Xvfb";
    DisplayServer server;
    QProcess program;
    program.setProcessEnvironment(server.Environment());
    program.setProcessChannelMode(QProcess::MergedChannels);
    program.start(QCoreApplication::applicationFilePath(),
                  {"--gtest_filter=*DISABLED_WithUnsavedWork", "--gtest_also_run_disabled_tests"});
    QByteArray told;
    while (!told.contains("Saving")) {
        ASSERT_TRUE(program.waitForReadyRead()) << told.toStdString();
        told += program.readAll();
    }
    server.End();
    program.write("\n\n");
    ASSERT_TRUE(program.waitForFinished());
    told += program.readAll();
    EXPECT_EQ(told.count("Saved"), 2) << told.toStdString();
}

namespace {

/// The program on a desktop with a session manager.
class ProgramInSession : public testing::Test {
protected:
    void SetUp() override {
        if (!DisplayServer::IsInstalled())
            GTEST_SKIP() << "needs Xvfb";
        QFile::remove(SettingsFile());
        QProcessEnvironment environment = server.emplace().Environment();
        environment.insert("SESSION_MANAGER", desktop.Address());
        program.setProcessEnvironment(environment);
        program.start(Program);
        ASSERT_NO_FATAL_FAILURE(desktop.Welcome());
        desktop.AskToSave();
        ASSERT_TRUE(desktop.Hears(SessionManager::SaveYourselfPhase2Request));
    }

    std::optional<DisplayServer> server;
    SessionManager desktop;
    QProcess program;
};

} // namespace

/// Some desktops ask all programs to save before the user has confirmed the logout.
TEST_F(ProgramInSession, EndsWhenALogoutIsCertainAndNotWhenItIsCancelled) {
    desktop.Send(SessionManager::ShutdownCancelled);
    EXPECT_FALSE(program.waitForFinished(1000));

    desktop.AskToSave();
    ASSERT_TRUE(desktop.Hears(SessionManager::SaveYourselfPhase2Request));
    desktop.Send(SessionManager::SaveYourselfPhase2);
    EXPECT_TRUE(program.waitForFinished());
    EXPECT_EQ(program.exitCode(), 0);
}

TEST_F(ProgramInSession, EndsInOrderWhenTheSessionManagerIsGone) {
    desktop.End();
    EXPECT_TRUE(program.waitForFinished());
    EXPECT_TRUE(HasStored("PPBrowser")) << "the browser's place was not saved";
}

TEST(Program, LeavesAReportOfACrashThatNamesTheBuild) {
    QFile::remove(SettingsFile()); // of a program before, which would seem to be this one's
    QProcess program;
    program.start(Program);
    ASSERT_TRUE(QTest::qWaitFor(HasStarted, 30000));
    kill(pid_t(program.processId()), SIGSEGV);
    ASSERT_TRUE(program.waitForFinished());
    EXPECT_EQ(program.exitCode(), 1);
    const QDir logs(Paths::Logs());
    const QStringList reports = logs.entryList({"*.dmp*"}, QDir::Files);
    ASSERT_EQ(reports.size(), 1);
    QFile report(logs.filePath(reports[0]));
    ASSERT_TRUE(report.open(QIODevice::ReadOnly));
    EXPECT_THAT(
        report.readLine().toStdString(),
        testing::MatchesRegex("Pelvista [0-9.]+ \\(([0-9a-f]{12}(-dirty)?|unknown commit)\\)\n"));
}

TEST(Program, EndsAtASignalThoughItsSettingsCannotBeSaved) {
    const QString settings = SettingsFile();
    QFile::remove(settings);
    QProcess program;
    program.start(Program);
    ASSERT_TRUE(QTest::qWaitFor(HasStarted, 30000));
    ASSERT_TRUE(QTest::qWaitFor([&] { return QFile::remove(settings), QDir().mkdir(settings); }));
    program.terminate();
    EXPECT_TRUE(program.waitForFinished());
    EXPECT_EQ(program.exitCode(), 0);
    QDir().rmdir(settings);
}
