#pragma once

#include <QDir>
#include <QTemporaryDir>

/// A home folder for one test program, so that no test meets the settings of the person who runs
/// it or of another test, speaks that person's language or tells his desktop anything.
class PrivateHome {
public:
    PrivateHome() {
        qputenv("HOME", m_folder.path().toUtf8());
        qputenv("LANGUAGE", "en");
        const std::pair<const char*, const char*> folders[] = {{"XDG_CONFIG_HOME", "config"},
                                                               {"XDG_DATA_HOME", "data"},
                                                               {"XDG_CACHE_HOME", "cache"},
                                                               {"XDG_RUNTIME_DIR", "runtime"}};
        for (const auto& [variable, name] : folders) {
            const QString path = m_folder.filePath(name);
            QDir().mkpath(path);
            QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
            qputenv(variable, path.toUtf8());
        }
        qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=" + m_folder.filePath("bus").toUtf8());
    }

private:
    QTemporaryDir m_folder;
};
