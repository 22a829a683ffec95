#include "platform/paths.h"
#include "ui/file_dialog.h"
#include "ui/modal.h"
#include "ui/progress.h"

#include <QTimer>

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <mutex>
#include <sched.h>
#include <sys/mount.h>
#include <sys/statfs.h>
#include <sys/statvfs.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

/// A sound memory stick that takes a megabyte in a second, and answers nobody while it writes.
class SlowStick {
public:
    SlowStick() {
        IsMounted = unshare(CLONE_NEWNS) == 0 &&
                    mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
                    mount("/dev/stick", "/mnt", "tmpfs", 0, nullptr) == 0;
        s_isPluggedIn = IsMounted;
    }
    ~SlowStick() {
        s_isPluggedIn = false;
        if (IsMounted)
            umount2("/mnt", MNT_DETACH);
    }
    SlowStick(const SlowStick&) = delete;

    static int Write(int file) {
        const std::lock_guard writing(s_busy);
        struct statfs room;
        if (s_isPluggedIn && fstatfs(file, &room) == 0) {
            const auto bytes = int64_t(room.f_blocks - room.f_bfree) * room.f_bsize;
            std::this_thread::sleep_for(
                std::chrono::microseconds(bytes - std::exchange(s_written, bytes)));
        }
        return int(syscall(SYS_fsync, file));
    }
    static void Answer() { const std::lock_guard writing(s_busy); }

    bool IsMounted = false; ///< not every system lets us

private:
    static inline std::mutex s_busy;
    static inline std::atomic<bool> s_isPluggedIn = false;
    static inline int64_t s_written = 0;
};

} // namespace

extern "C" int fsync(int file) {
    return SlowStick::Write(file);
}

extern "C" int statvfs(const char* path, struct statvfs* room) noexcept {
    static const auto ask = reinterpret_cast<decltype(&statvfs)>(dlsym(RTLD_NEXT, "statvfs"));
    SlowStick::Answer();
    return ask(path, room);
}

TEST(SlowDrive, GetsNothingThatIsSavedWhenNobodyIsThere) {
    const SlowStick stick;
    if (!stick.IsMounted)
        GTEST_SKIP() << "This system lets us mount nothing";
    Unattended nobody;
    const Provide<Unattended> atLogout(nobody);
    const auto path = ShowSaveFileDialog(
        nullptr, {.Folder = "/mnt", .Kinds = {{"B-Scan", "lbsi"}}, .Prefix = "BS"});
    EXPECT_EQ(QFileInfo(*path).path(), Paths::ResultsRoot());
}

/// Neither while the operator waits, nor when the program has to end.
TEST(SlowDrive, IsNotTakenForASilentOne) {
    const SlowStick stick;
    if (!stick.IsMounted)
        GTEST_SKIP() << "This system lets us mount nothing";
    QWidget window;
    window.show();
    FileWriter file;
    file.WriteBytes(QByteArray(4'000'000, 'a'));
    EXPECT_EQ(SaverOf(&window)(file, QStringLiteral("/mnt/settings")), ResultCode::Ok);

    file.WriteBytes(QByteArray(9'000'000, 'b'));
    QTimer::singleShot(2000, &window, [] { AfterAllDialogs([] {}); });
    EXPECT_EQ(SaverOf(&window)(file, QStringLiteral("/mnt/picture")), ResultCode::Ok);
    EXPECT_TRUE(FileReader::LoadBytes(QStringLiteral("/mnt/picture")) == file.Bytes());
}
