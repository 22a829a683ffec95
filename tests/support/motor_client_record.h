#pragma once

#include <QStringList>
#include <QTemporaryDir>

/// What the stand-in for the motor-control client is told, if it is started while this lives.
class MotorClientRecord {
public:
    MotorClientRecord() { qputenv("MOTOR_CLIENT_RECORD", QFile::encodeName(m_path)); }

    /// One for each message.
    QStringList Lines() const {
        QFile file(m_path);
        return file.open(QIODevice::ReadOnly)
                   ? QString(file.readAll()).split(u'\n', Qt::SkipEmptyParts)
                   : QStringList();
    }

private:
    QTemporaryDir m_folder;
    const QString m_path = m_folder.filePath("heard");
};
