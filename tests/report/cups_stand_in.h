#pragma once

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

/// Has these scripts in place of CUPS's commands, for as long as this lives.
class CupsStandIn {
public:
    explicit CupsStandIn(std::initializer_list<std::pair<const char*, QByteArray>> commands) {
        for (const auto& [name, script] : commands) {
            QFile file(Folder.filePath(QString::fromLatin1(name)));
            EXPECT_TRUE(file.open(QIODevice::WriteOnly));
            file.write("#!/bin/sh\ncd \"${0%/*}\"\n" + script);
            file.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
        }
        qputenv("PATH", Folder.path().toLocal8Bit() + ":/usr/bin:/bin");
    }
    ~CupsStandIn() { qputenv("PATH", m_path); }
    CupsStandIn(const CupsStandIn&) = delete;

    const QTemporaryDir Folder; ///< in which the scripts work

private:
    const QByteArray m_path = qgetenv("PATH");
};
