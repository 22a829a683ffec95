#include "ui/places.h"

#include "foundation/language.h"

#include <QDir>
#include <QStorageInfo>

#include <map>

/// What an operator plugs in or reaches over the network, not what the system mounts for itself.
static bool IsDrive(const QStorageInfo& volume) {
    static const QStringList folders = {QStringLiteral("/media/"), QStringLiteral("/run/media/"),
                                        QStringLiteral("/mnt")};
    static const QList<QByteArray> networks = {"nfs", "nfs4", "cifs", "smb3", "fuse.sshfs"};
    const auto holds = [&](const QString& folder) { return volume.rootPath().startsWith(folder); };
    const bool pluggedIn =
        volume.device().startsWith("/dev/") && std::ranges::any_of(folders, holds);
    return volume.isReady() && (pluggedIn || networks.contains(volume.fileSystemType()));
}

static QString DriveName(const QStorageInfo& volume) {
    return volume.name().isEmpty() ? QFileInfo(volume.rootPath()).fileName() : volume.name();
}

QList<Place> Places() {
    QList<Place> places = {
        {QDir::homePath(), LangText(Text::Home), QStyle::SP_DirHomeIcon},
        {QDir::rootPath(), LangText(Text::Computer), QStyle::SP_ComputerIcon},
    };
    // The system lists them as they were mounted, one over the other if need be.
    std::map<QString, QString> drives;
    for (const QStorageInfo& volume : QStorageInfo::mountedVolumes())
        if (IsDrive(volume))
            drives[volume.rootPath()] = DriveName(volume);
    for (const auto& [path, name] : drives)
        places << Place{path, name, QStyle::SP_DriveHDIcon};
    return places;
}
