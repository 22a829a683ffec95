#include "support/display_server.h"
#include "ui/display_loss.h"

#include <QApplication>
#include <QFile>
#include <QTemporaryDir>
#include <QTimer>
#include <QWidget>

#include <csignal>
#include <future>

static constexpr char SavedFile[] = "SAVED_AT_DISPLAY_LOSS", WithOpenGl[] = "WITH_OPENGL";

/// The program of the test below, in a process of its own.
TEST(DisplayLoss, DISABLED_Program) {
    QWidget window;
    window.show();
    const DisplayLoss loss([&] {
        window.hide(); // speaks to the server that is gone
        window.setWindowTitle("by way of Xlib");
        QFile file(qEnvironmentVariable(SavedFile));
        if (file.open(QIODevice::WriteOnly))
            file.write("all");
    });
    std::raise(SIGPIPE); // whoever writes to a terminal that has gone with the desktop
    QTimer::singleShot(0, [] {
        std::puts("Ready");
        std::fflush(stdout);
    });
    QTimer busy; // so that at times not Qt but Xlib finds the server gone
    busy.callOnTimeout([&] { window.setWindowTitle(window.windowTitle() + '.'); });
    busy.start(0);
    if (qEnvironmentVariableIsSet(WithOpenGl))
        QTimer::singleShot(0, [&] {
            const OpenGlStart start;
            for (int n = 0;; ++n) // as if it needed an answer
                window.setWindowTitle(QString::number(n));
        });
    QApplication::exec();
}

class DisplayLosses : public testing::TestWithParam<bool> {};

TEST_P(DisplayLosses, LeaveTimeToSave) {
    if (!DisplayServer::IsInstalled())
        GTEST_SKIP() << "needs Xvfb";
    DisplayServer server;
    const QTemporaryDir folder;
    const QString path = folder.filePath("saved");
    QProcessEnvironment environment = server.Environment();
    environment.insert(SavedFile, path);
    if (GetParam())
        environment.insert(WithOpenGl, "1");
    QProcess program;
    program.setProcessEnvironment(environment);
    program.start(QApplication::applicationFilePath(),
                  {"--gtest_filter=*DISABLED_Program", "--gtest_also_run_disabled_tests"});
    while (!program.readAllStandardOutput().contains("Ready"))
        ASSERT_TRUE(program.waitForReadyRead());

    server.End();
    ASSERT_TRUE(program.waitForFinished());
    QFile saved(path);
    ASSERT_TRUE(saved.open(QIODevice::ReadOnly));
    EXPECT_EQ(saved.readAll(), "all");
}
INSTANTIATE_TEST_SUITE_P(, DisplayLosses, testing::Bool());

TEST(DisplayLoss, LeavesTimeToSaveWhenAThreadOfQtSeesItFirst) {
    const auto lose = [] {
        const DisplayLoss loss([] { std::fputs("saved", stderr); });
        const auto thread = std::async(std::launch::async, [] {
            qWarning("The Wayland connection broke. Did the Wayland compositor die?");
        });
        QTimer::singleShot(5000, qApp, &QApplication::quit);
        QApplication::exec();
    };
    EXPECT_EXIT(lose(), testing::ExitedWithCode(1), "saved");
}
