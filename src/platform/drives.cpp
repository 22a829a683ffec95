#include "platform/drives.h"

#include <QFileInfo>

#include <future>
#include <map>
#include <mntent.h>
#include <set>
#include <thread>

using namespace std::chrono_literals;

static bool IsDrive(const mntent& mount) {
    static constexpr std::string_view Folders[] = {"/media/", "/run/media/", "/mnt"};
    static constexpr std::string_view Networks[] = {"nfs", "nfs4", "cifs", "smb3", "fuse.sshfs"};
    const auto holds = [&](std::string_view folder) {
        return std::string_view(mount.mnt_dir).starts_with(folder);
    };
    const bool isDevice = std::string_view(mount.mnt_fsname).starts_with("/dev/");
    return (isDevice && std::ranges::any_of(Folders, holds)) ||
           std::ranges::find(Networks, mount.mnt_type) != std::end(Networks);
}

static std::set<QString> MountedDrives() {
    std::set<QString> drives; // they may be mounted one over the other
    if (FILE* mounts = setmntent("/proc/self/mounts", "r")) {
        while (const mntent* mount = getmntent(mounts))
            if (IsDrive(*mount))
                drives.insert(QFile::decodeName(mount->mnt_dir));
        endmntent(mounts);
    }
    return drives;
}

/// The path itself where it lies on none.
static QString DriveOf(const QString& path) {
    for (const QString& drive : MountedDrives())
        if (path.startsWith(drive + u'/'))
            return drive;
    return path;
}

bool Answers(const QString& path) {
    static std::map<QString, std::future<void>> answers;
    std::future<void>& answer = answers[DriveOf(path)];
    const auto comesWithin = [&](auto time) {
        return answer.wait_for(time) == std::future_status::ready;
    };
    if (answer.valid() && !comesWithin(0s)) // it was asked before
        return false;
    std::packaged_task<void()> ask([path] { (void)QFileInfo::exists(path); });
    answer = ask.get_future();
    std::thread(std::move(ask)).detach();
    return comesWithin(3s); // a sound one may have to wake up, or lie behind a weak radio link
}

bool IsFolderThere(const QString& folder) {
    return Answers(folder) && QFileInfo(folder).isDir();
}

QStringList Drives() {
    std::set<QString> drives = MountedDrives();
    std::erase_if(drives, [](const QString& drive) { return !IsFolderThere(drive); });
    return {drives.begin(), drives.end()};
}
