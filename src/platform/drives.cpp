#include "platform/drives.h"

#include <QDirIterator>

#include <chrono>
#include <filesystem>
#include <map>
#include <mntent.h>
#include <sys/statvfs.h>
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

/// Also what a program mounts.
static bool MayFallSilent(const mntent& mount) {
    return IsDrive(mount) || std::string_view(mount.mnt_type).starts_with("fuse");
}

/// The desktop mounts all shares that are opened there as one, with a folder for each.
static bool HoldsShares(const mntent& mount) {
    return std::string_view(mount.mnt_type) == "fuse.gvfsd-fuse";
}

static std::set<QString> Mounted(bool (*isMeant)(const mntent&)) {
    std::set<QString> drives; // they may be mounted one over the other
    if (FILE* mounts = setmntent("/proc/self/mounts", "r")) {
        mntent mount;
        char text[4096];
        while (getmntent_r(mounts, &mount, text, sizeof text))
            if (isMeant(mount))
                drives.insert(QFile::decodeName(mount.mnt_dir));
        endmntent(mounts);
    }
    return drives;
}

std::set<QString> MountedDrives() {
    std::set<QString> drives = Mounted(MayFallSilent);
    for (const QString& desktop : Mounted(HoldsShares)) {
        drives.erase(desktop);
        // With these filters Qt asks none of the shares.
        QDirIterator shares(desktop, QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot);
        while (shares.hasNext())
            drives.insert(shares.next());
    }
    return drives;
}

/// Empty when it is no link. Qt would ask what lies there.
static QString TargetOf(const QString& link) {
    const std::filesystem::path path = QFile::encodeName(link).toStdString();
    std::error_code isNone;
    const std::filesystem::path target = std::filesystem::read_symlink(path, isNone);
    if (isNone)
        return {};
    return QFile::decodeName((path.parent_path() / target).lexically_normal().c_str());
}

static QString PlaceOf(const QString& path, const std::set<QString>& drives) {
    constexpr int MostLinks = 40; // they may lead in a circle
    QStringList ahead = path.split(u'/', Qt::SkipEmptyParts);
    QString way;
    for (int links = 0; !ahead.isEmpty() && links < MostLinks;) {
        way += u'/' + ahead.takeFirst();
        if (drives.contains(way))
            break;
        if (const QString target = TargetOf(way); !target.isEmpty()) {
            ahead = target.split(u'/', Qt::SkipEmptyParts) + ahead;
            way.clear();
            ++links;
        }
    }
    return (QStringList(way) + ahead).join(u'/');
}

/// Found without asking it; empty when the path lies on none.
static QString DriveOf(const QString& path, const std::set<QString>& drives) {
    const QString place = PlaceOf(path, drives) + u'/';
    const auto holds = [&](const QString& drive) { return place.startsWith(drive + u'/'); };
    const auto drive = std::ranges::find_if(drives, holds);
    return drive == drives.end() ? QString() : *drive;
}

namespace {

/// Whether a drive is there. The thread that asks may wait for ever.
struct Question {
    std::future<void> Answer;
    std::chrono::steady_clock::time_point Latest;

    bool IsAnswered() const { return Answer.wait_until(Latest) == std::future_status::ready; }
};

} // namespace

std::future<void> AskDrive(const QString& path) {
    std::packaged_task<void()> ask([name = QFile::encodeName(path)] {
        struct statvfs room; // the system remembers what else it could be asked
        (void)statvfs(name.constData(), &room);
    });
    std::future<void> answer = ask.get_future();
    std::thread(std::move(ask)).detach();
    return answer;
}

/// All are asked at once: when a network fails, all that lies behind it falls silent.
static const std::map<QString, Question>& AskAll(const std::set<QString>& drives) {
    constexpr auto Patience =
        3s; // a sound one may have to wake up, or lie behind a weak radio link
    static std::map<QString, Question> questions;
    std::erase_if(questions, [](const auto& each) {
        return each.second.Answer.wait_for(0s) == std::future_status::ready;
    });
    for (const QString& drive : drives)
        if (!questions.contains(drive))
            questions.emplace(
                drive, Question{AskDrive(drive), std::chrono::steady_clock::now() + Patience});
    return questions;
}

QString PlaceOf(const QString& path) {
    return PlaceOf(path, MountedDrives());
}

bool IsOnDrive(const QString& path) {
    return !DriveOf(path, MountedDrives()).isEmpty();
}

bool Answers(const QString& path) {
    const std::set<QString> drives = MountedDrives();
    const QString drive = DriveOf(path, drives);
    return drive.isEmpty() || AskAll(drives).at(drive).IsAnswered();
}

bool IsFolderThere(const QString& folder) {
    return Answers(folder) && QFileInfo(folder).isDir();
}

std::set<QString> SilentDrives() {
    std::set<QString> drives = MountedDrives();
    const auto& questions = AskAll(drives);
    std::erase_if(drives, [&](const QString& drive) { return questions.at(drive).IsAnswered(); });
    return drives;
}

QStringList Drives() {
    std::set<QString> drives = Mounted(IsDrive);
    const std::set<QString> silent = SilentDrives();
    std::erase_if(drives, [&](const QString& drive) { return silent.contains(drive); });
    return {drives.begin(), drives.end()};
}
