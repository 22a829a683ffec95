#include "platform/paths.h"

#include "platform/drives.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

/// A folder of ours in one of the places that the desktop has for it.
static QString Folder(QStandardPaths::StandardLocation place, const QString& name) {
    const QString path = QStandardPaths::writableLocation(place) + u'/' + name;
    QDir().mkpath(path);
    return path;
}

/// One that only this user can look into.
static QString PrivateFolder(QStandardPaths::StandardLocation place, const QString& name) {
    const QString path = Folder(place, name);
    QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    return path;
}

QString Paths::ResultsRoot() {
    const QString name = QStringLiteral("Pelvista Results");
    const bool answers =
        Answers(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation) + u'/' + name);
    return Folder(answers ? QStandardPaths::DocumentsLocation : QStandardPaths::HomeLocation, name);
}

QString Paths::ApplicationData() {
    return Folder(QStandardPaths::GenericDataLocation, QStringLiteral("pelvista"));
}

QString Paths::Logs() {
    return Folder(QStandardPaths::GenericDataLocation, QStringLiteral("pelvista/Logs"));
}

QString Paths::Configuration() {
    return Folder(QStandardPaths::GenericConfigLocation, QStringLiteral("pelvista"));
}

QString Paths::Runtime() {
    // A system without a usable runtime folder gets one among the program's own data.
    const bool usable =
        !QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation).isEmpty();
    return usable
               ? PrivateFolder(QStandardPaths::RuntimeLocation, QStringLiteral("pelvista"))
               : PrivateFolder(QStandardPaths::GenericDataLocation, QStringLiteral("pelvista/run"));
}

QString Paths::Temporary() {
    return PrivateFolder(QStandardPaths::GenericCacheLocation, QStringLiteral("pelvista"));
}

QString Paths::DeliveredFile(const QString& name) {
    const QString program = Program();
    for (const QString& folder : {program, program + QLatin1String("/../share/pelvista")}) {
        const QString path = QDir::cleanPath(folder + u'/' + name);
        if (QFileInfo::exists(path))
            return path;
    }
    return {};
}

QString Paths::MachineFile(const QString& name) {
    return QLatin1String("/etc/pelvista/") + name;
}

QString Paths::Program() {
    // Not QCoreApplication's: this is asked before there is an application, too.
    return QFileInfo(QFile::symLinkTarget(QStringLiteral("/proc/self/exe"))).path();
}
