#include "platform/disk_reserve.h"

#include <QDir>
#include <QFileInfo>

DiskReserve::DiskReserve(QString path, qint64 size) : m_path(std::move(path)) {
    if (QFileInfo(m_path).size() >= size)
        return;
    QDir().mkpath(QFileInfo(m_path).path());
    if (QFile file(m_path); file.open(QIODevice::WriteOnly))
        file.write(QByteArray(size, '.'));
}

void DiskReserve::Release() {
    QFile::remove(m_path);
}
