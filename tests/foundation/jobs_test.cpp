#include "foundation/crash.h"
#include "foundation/exceptions.h"
#include "foundation/jobs.h"

#include <QCoreApplication>
#include <QDeadlineTimer>

#include <gtest/gtest.h>

/// Runs the event loop until the condition holds; false when it doesn't in time.
template <class Condition>
static bool WaitFor(Condition condition) {
    const QDeadlineTimer limit(20000);
    while (!condition() && !limit.hasExpired())
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    return condition();
}

static void RunUntilStopped(JobContext& context) {
    while (true)
        context.ThrowIfStopped();
}

TEST(Jobs, BringResultAndFailureBackToTheStartingThread) {
    const auto gui = std::this_thread::get_id();
    std::atomic<bool> goOn = false;
    auto snapshot = std::make_unique<int>(6);
    int result = 0;
    Job job(
        [&, snapshot = std::move(snapshot)](JobContext& context) {
            EXPECT_NE(std::this_thread::get_id(), gui);
            context.SetProgress(0.5);
            while (!goOn)
                std::this_thread::yield();
            return *snapshot * 7;
        },
        [&](std::future<int>& outcome) {
            EXPECT_EQ(std::this_thread::get_id(), gui);
            EXPECT_FALSE(job.IsRunning());
            result = outcome.get();
        });
    EXPECT_TRUE(WaitFor([&] { return job.Progress() == 0.5; }));
    EXPECT_TRUE(job.IsRunning());
    goOn = true;
    EXPECT_TRUE(WaitFor([&] { return result == 42; }));

    std::string failure;
    job = Job([](JobContext&) { throw std::runtime_error("the file is damaged"); },
              [&](std::future<void>& outcome) {
                  try {
                      outcome.get();
                  } catch (const std::runtime_error& e) {
                      failure = e.what();
                  }
              });
    EXPECT_TRUE(WaitFor([&] { return failure == "the file is damaged"; }));
}

TEST(Jobs, EndEarlyWhenAsked) {
    ResultCode result = ResultCode::Ok;
    Job job(RunUntilStopped, [&](std::future<void>& outcome) {
        result = GuardFileOperation([&] {
            outcome.get();
            return ResultCode::Ok;
        });
    });
    job.RequestStop();
    EXPECT_TRUE(WaitFor([&] { return result == ResultCode::Cancelled; }));
}

TEST(Jobs, WaitForADriveThatIsOnlySlow) {
    JobContext job;
    job.Hurry(std::chrono::milliseconds(100));
    const auto write = [] {
        std::this_thread::sleep_for(std::chrono::milliseconds(500));
        return true;
    };
    EXPECT_TRUE(job.Await(QStringLiteral("/tmp"), write));
}

TEST(Jobs, LeaveNothingBehindWheneverTheOwnerGoes) {
    enum { WhileItRuns, BeforeTheCallBack, AfterTheCallBack };
    for (int round = 0; round < 600; ++round) {
        const int ownerGoes = round % 3;
        auto ownersData = std::make_unique<int>(0);
        std::atomic<bool> isRunning = true;
        {
            const Job job(
                [&](JobContext& context) {
                    while (ownerGoes == WhileItRuns && !context.StopRequested())
                        std::this_thread::yield();
                    isRunning = false;
                },
                [&ownersData](std::future<void>&) { ++*ownersData; });
            if (ownerGoes == WhileItRuns)
                std::this_thread::sleep_for(std::chrono::microseconds(round / 3));
            else if (ownerGoes == BeforeTheCallBack)
                while (isRunning)
                    std::this_thread::yield();
            else
                ASSERT_TRUE(WaitFor([&] { return !job.IsRunning(); }));
        }
        EXPECT_FALSE(isRunning);
        EXPECT_EQ(*ownersData, ownerGoes == AfterTheCallBack);
        ownersData.reset();
        QCoreApplication::processEvents(); // a late call back would meet the missing data
    }
}

TEST(Jobs, MayBeReplacedOrDestroyedByTheirOwnCallBack) {
    struct Screen {
        explicit Screen(std::unique_ptr<Screen>& owner, int& calls) {
            job = Job([](JobContext&) {},
                      [this, &owner, &calls](std::future<void>&) {
                          ++calls;
                          job = Job([](JobContext&) {},
                                    [&owner, &calls](std::future<void>&) {
                                        owner.reset();
                                        ++calls;
                                    });
                      });
        }
        Job job;
    };
    int calls = 0;
    std::unique_ptr<Screen> screen;
    screen = std::make_unique<Screen>(screen, calls);
    EXPECT_TRUE(WaitFor([&] { return calls == 2; }));
    EXPECT_FALSE(screen);
}

TEST(JobsDeathTest, AFailureThatNobodyLooksAtEndsTheProgram) {
    const auto ignoreFailure = []() noexcept {
        InstallCrashHandlers({});
        const Job job([](JobContext&) { throw std::runtime_error("nothing was saved"); },
                      [](std::future<void>&) {});
        WaitFor([] { return false; });
    };
    EXPECT_EXIT(ignoreFailure(), testing::ExitedWithCode(1), "nothing was saved");
}
