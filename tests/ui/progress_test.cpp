#include "foundation/exceptions.h"
#include "ui/buttons.h"
#include "ui/modal.h"
#include "ui/progress.h"

#include <QApplication>
#include <QProgressBar>
#include <QSemaphore>
#include <QTest>
#include <QThread>

#include <gtest/gtest.h>

TEST(Progress, ShowsThePartThatIsDone) {
    QWidget window;
    const auto display = BeginProgress(&window, QStringLiteral("Working"));
    const QProgressBar* bar = display->findChild<QProgressBar*>();
    const std::pair<double, int> table[] = {{0, 0},   {0.001, 0}, {0.002, 1}, {0.5, 150},
                                            {1, 300}, {1.3, 300}, {-0.5, 0}};
    for (const auto& [part, step] : table) {
        display->SetPart(part);
        EXPECT_EQ(bar->value(), step) << part;
    }
}

TEST(Progress, OnlyTheEndOfTheWorkClosesIt) {
    QWidget window;
    window.show();
    auto display = BeginProgress(&window, QStringLiteral("Working"));
    QTest::keyClick(display.get(), Qt::Key_Escape);
    display->AllowCancel([] { ADD_FAILURE() << "nobody has pressed Cancel"; });
    display->close(); // as Qt does by itself on Wayland
    EXPECT_TRUE(display->isVisible());
    display.reset(); // right after it was opened
    display = BeginProgress(&window, QStringLiteral("Again"));
}

TEST(Progress, JobBlocksItsWindowUntilItIsDone) {
    QWidget window;
    window.show();
    ProgressJob job;
    std::atomic<bool> goOn = false;
    int result = 0;
    const auto work = [&](JobContext& context) {
        context.SetProgress(0.5);
        while (!goOn)
            std::this_thread::yield();
        return 42;
    };
    job.Start(&window, {}, work, [&](std::future<int>& outcome) { result = outcome.get(); });
    QWidget* display = QApplication::activeModalWidget();
    ASSERT_TRUE(display) << "the window must not take input from the start";
    EXPECT_TRUE(QTest::qWaitFor([&] { return display->findChild<QProgressBar*>()->value() == 150; },
                                30000));
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return !display->testAttribute(Qt::WA_DontShowOnScreen); }, 30000));
    EXPECT_EQ(QApplication::activeModalWidget(), display);
    EXPECT_TRUE(display->isVisible());
    goOn = true;
    EXPECT_TRUE(QTest::qWaitFor([&] { return result == 42; }, 30000));
    EXPECT_FALSE(QApplication::activeModalWidget());
}

TEST(Progress, AReportIsFinishedWhenItsWindowHasToGo) {
    QWidget window;
    window.show();
    bool isFree = false;
    QTimer::singleShot(0, &window, [&] { AfterDialogs(&window, [&] { isFree = true; }); });
    const auto save = [](const JobContext& context) {
        QThread::sleep(2);
        return context.StopRequested() ? ResultCode::Cancelled : ResultCode::Ok;
    };
    EXPECT_EQ(SaveInJob(&window, QStringLiteral("/tmp/report.pdf"), save), ResultCode::Ok);
    EXPECT_TRUE(QTest::qWaitFor([&] { return isFree; }, 30000));
}

/// It ends beneath another window's dialog, and waits for that.
TEST(Progress, ASaveThatHasEndedBeneathAnotherDialogTakesNobodysKeys) {
    QWidget scan, browser, third;
    for (QWidget* window : {&scan, &browser, &third})
        window->show();
    QDialog settings(&browser);
    bool keepsKeys = false;
    QTimer::singleShot(0, &browser, [&] {
        QTimer::singleShot(1500, &settings, [&] {
            third.activateWindow();
            EXPECT_TRUE(QTest::qWaitForWindowActive(&third));
            QTest::qWait(500);
            keepsKeys = third.isActiveWindow();
            settings.accept();
        });
        RunModal(settings);
    });
    const auto save = [](const JobContext&) {
        QThread::sleep(2);
        return ResultCode::Ok;
    };
    EXPECT_EQ(SaveInJob(&scan, QStringLiteral("/tmp/report.pdf"), save), ResultCode::Ok);
    EXPECT_TRUE(keepsKeys);
}

/// A window that opens a file finds its place and size while it reads.
TEST(Progress, StandsInTheMiddleOfItsWindowWhenItAppears) {
    QWidget window;
    ProgressJob job;
    std::atomic<bool> goOn = false;
    job.Start(
        &window, {},
        [&](JobContext&) {
            while (!goOn)
                std::this_thread::yield();
        },
        [](std::future<void>&) {});
    const QWidget* display = QApplication::activeModalWidget();
    ASSERT_TRUE(display);
    window.setGeometry(150, 250, 600, 500);
    window.show();
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return !display->testAttribute(Qt::WA_DontShowOnScreen); }, 30000));
    const QPoint aside = display->geometry().center() - window.geometry().center();
    EXPECT_LE(aside.manhattanLength(), 2);
    goOn = true;
}

TEST(Progress, JobCanBeCancelled) {
    QWidget window;
    window.show();
    ProgressJob job;
    bool cancelled = false;
    const auto work = [](JobContext& context) {
        for (;;)
            context.ThrowIfStopped();
    };
    job.Start(&window, {.MayCancel = true}, work, [&](std::future<void>& outcome) {
        try {
            outcome.get();
        } catch (const ResultException& stopped) {
            cancelled = stopped.Code() == ResultCode::Cancelled;
        }
    });
    QTest::qWait(250);
    QTest::mouseClick(QApplication::activeModalWidget()->findChild<CSmallButton*>(),
                      Qt::LeftButton);
    EXPECT_TRUE(QTest::qWaitFor([&] { return cancelled; }, 30000));
}

TEST(Progress, ASaveIsFinishedWhenItsWindowHasToGo) {
    QWidget window;
    bool saved = false;
    const auto save = [&](JobContext& context) {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        saved = !context.StopRequested();
    };
    ProgressJob().Start(&window, {}, save, [](std::future<void>&) {});
    EXPECT_TRUE(saved);
}

TEST(Progress, WindowIsActiveAfterTheWork) {
    QWidget window;
    window.show(); // the work begins before the desktop has given it the focus
    ProgressJob job;
    bool done = false;
    QSemaphore end;
    job.Start(
        &window, {}, [&](JobContext&) { end.acquire(); }, [&](std::future<void>&) { done = true; });
    EXPECT_TRUE(QTest::qWaitFor(
        [] { return qobject_cast<CProgressDlg*>(QApplication::activeWindow()); }, 30000));
    end.release();
    EXPECT_TRUE(QTest::qWaitFor([&] { return done; }));
    EXPECT_TRUE(QTest::qWaitFor([&] { return window.isActiveWindow(); }));
}
