#pragma once

#include <QString>

/// Room on a disk that is kept for the moment when there is no other: a file that gives way.
class DiskReserve {
public:
    DiskReserve(QString path, qint64 size);
    void Release();

private:
    const QString m_path;
};
