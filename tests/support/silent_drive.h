#pragma once

#include <QFile>

#include <fcntl.h>
#include <sched.h>
#include <sys/mount.h>
#include <unistd.h>

/// A network drive over a folder, which only this process sees. It answers nobody until it ends.
class SilentDrive {
public:
    explicit SilentDrive(const QString& folder)
        : m_folder(QFile::encodeName(folder)), m_device(open("/dev/fuse", O_RDWR | O_CLOEXEC)) {
        const QByteArray options =
            "rootmode=40000,user_id=0,group_id=0,fd=" + QByteArray::number(m_device);
        IsMounted = m_device >= 0 && unshare(CLONE_NEWNS) == 0 &&
                    mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
                    mount("office:/results", m_folder, "fuse.sshfs", 0, options) == 0;
        alarm(60); // who waits for it would do so for ever, and the test with him
    }
    ~SilentDrive() {
        End();
        alarm(0);
    }
    SilentDrive(const SilentDrive&) = delete;

    void End() {
        close(m_device);
        if (std::exchange(IsMounted, false))
            umount2(m_folder, MNT_DETACH);
    }

    bool IsMounted = false; ///< not every system lets us

private:
    QByteArray m_folder;
    int m_device;
};
