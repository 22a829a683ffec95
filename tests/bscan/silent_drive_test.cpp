#include "support/silent_drive.h"
#include "ui/buttons.h"
#include "ui/modal.h"
#include "ui/progress.h"
#include "views/bscan/bscan_file.h"
#include "views/scan/scan_file.h"

#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QSemaphore>
#include <QTemporaryDir>
#include <QTest>
#include <QThread>

#include <cerrno>
#include <cstdarg>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <unistd.h>

/// As sticks and shares have it: a file that is being written has a name, and has to be deleted.
static bool allFilesHaveNames = false;
extern "C" int open64(const char* path, int flags, ...) {
    va_list more;
    va_start(more, flags);
    const mode_t mode = flags & (O_CREAT | O_TMPFILE) ? va_arg(more, mode_t) : 0;
    va_end(more);
    if (allFilesHaveNames && (flags & O_TMPFILE) == O_TMPFILE) {
        errno = EOPNOTSUPP;
        return -1;
    }
    return int(syscall(SYS_openat, AT_FDCWD, path, flags, mode));
}

namespace {

class SilentDriveTest : public testing::Test {
protected:
    void SetUp() override {
        if (!SilentDrive(Folder.path()).IsMounted)
            GTEST_SKIP() << "This system lets us mount nothing";
    }
    /// The drive falls silent when the file is written, but isn't in its place yet.
    void Save() {
        const auto save = [this](JobContext& context) {
            return SaveScanFile(Path, context, [this](FileWriter& file) {
                file.Write(4711);
                Drive.emplace(Folder.path());
                return QStringList();
            });
        };
        Work.Start(&Window, {.File = Path}, save,
                   [this](std::future<ScanSaved>& outcome) { Result = outcome.get().Code; });
    }
    static void PressCancel() {
        const auto cancel = [] {
            const QWidget* display = QApplication::activeModalWidget();
            return display ? display->findChild<CSmallButton*>() : nullptr;
        };
        ASSERT_TRUE(QTest::qWaitFor([&] { return cancel() && cancel()->isVisible(); }, 30'000));
        cancel()->click();
    }
    bool IsSoonCancelled() const {
        return QTest::qWaitFor([this] { return Result == ResultCode::Cancelled; }, 5000);
    }

    const QTemporaryDir Folder;
    const QString Path = Folder.filePath("weld.lbsi");
    std::optional<SilentDrive> Drive;
    QWidget Window;
    ProgressJob Work;
    ResultCode Result = ResultCode::Ok;
};

TEST_F(SilentDriveTest, TheOperatorGivesUpASaveToIt) {
    Window.show();
    Save();
    PressCancel();
    EXPECT_TRUE(IsSoonCancelled());
}

TEST_F(SilentDriveTest, TheOperatorGivesUpASaveThatStillComputes) {
    allFilesHaveNames = true;
    Window.show();
    const auto save = [this](JobContext& context) {
        return SaveScanFile(Path, context, [&](FileWriter& file) {
            file.Write(4711);
            Drive.emplace(Folder.path());
            while (!context.StopRequested())
                QThread::msleep(10);
            context.ThrowIfStopped();
            return QStringList();
        });
    };
    Work.Start(&Window, {.File = Path}, save,
               [this](std::future<ScanSaved>& outcome) { Result = outcome.get().Code; });
    PressCancel();
    EXPECT_TRUE(IsSoonCancelled());
}

TEST_F(SilentDriveTest, AnotherWindowFindsANameMeanwhile) {
    QSemaphore end;
    Work.Start(
        &Window, {.File = Path}, [&](JobContext&) { end.acquire(); }, [](std::future<void>&) {});
    Drive.emplace(Folder.path());
    EXPECT_FALSE(IsBeingSaved(QDir::temp().filePath("weld.lbsi")));
    end.release();
    Work.Abandon(); // before the semaphore goes
}

TEST_F(SilentDriveTest, TheOperatorGivesUpOpeningAFileOfIt) {
    Window.show();
    Drive.emplace(Folder.path());
    Work.Start(
        &Window, {.MayCancel = true},
        [this](JobContext& context) { return OpenInspection(Path, context).Code; },
        [this](std::future<ResultCode>& outcome) { Result = outcome.get(); });
    PressCancel();
    EXPECT_TRUE(IsSoonCancelled());
}

TEST_F(SilentDriveTest, NobodyButTheOperatorGivesUpAReport) {
    Window.show();
    Drive.emplace(Folder.path());
    QTimer::singleShot(4000, &Window, PressCancel); // it may only be busy
    EXPECT_EQ(SaverOf(&Window)({}, Path), ResultCode::Cancelled);
}

TEST_F(SilentDriveTest, NobodyWaitsForASaveToItWhenTheProgramEnds) {
    Unattended nobody;
    const Provide<Unattended> provide(nobody);
    QElapsedTimer time;
    time.start();
    Save();
    EXPECT_EQ(Result, ResultCode::SystemError);
    EXPECT_LT(time.elapsed(), 20'000);
}

TEST_F(SilentDriveTest, NobodyWaitsForASaveToItWhenItsWindowGoes) {
    QElapsedTimer time;
    time.start();
    Save();
    Work.Abandon();
    EXPECT_LT(time.elapsed(), 20'000);
}

TEST_F(SilentDriveTest, NobodyWaitsForAReportToItWhenTheProgramEnds) {
    Window.show();
    Drive.emplace(Folder.path());
    QTimer::singleShot(500, &Window, [] { AfterAllDialogs([] {}); });
    QElapsedTimer time;
    time.start();
    EXPECT_EQ(SaverOf(&Window)({}, Path), ResultCode::SystemError);
    EXPECT_LT(time.elapsed(), 20'000);
}

TEST_F(SilentDriveTest, SmallFilesHoldUpTheWindowsForSeconds) {
    Drive.emplace(Folder.path());
    QElapsedTimer time;
    time.start();
    EXPECT_EQ(FileWriter().SaveTo(Path), ResultCode::SystemError);
    EXPECT_LT(time.restart(), 5000);
    EXPECT_THROW(FileReader::LoadBytes(Path), ResultException);
    EXPECT_LT(time.elapsed(), 5000);
}

} // namespace
