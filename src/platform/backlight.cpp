#include "platform/backlight.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <algorithm>
#include <cmath>

static constexpr int MostLevels = 10;

static int ReadNumber(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll().trimmed().toInt() : 0;
}

Backlight::Backlight(const QString& folder) {
    for (const QString& name : QDir(folder).entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const QString device = folder + u'/' + name;
        const int brightest = ReadNumber(device + QStringLiteral("/max_brightness"));
        if (brightest <= 0 || !QFileInfo(device + QStringLiteral("/brightness")).isWritable())
            continue;
        m_device = device;
        m_brightest = brightest;
        m_levelCount = std::min(brightest, MostLevels);
        return;
    }
}

int Backlight::Level() const {
    if (m_levelCount == 0)
        return 0;
    const int now = ReadNumber(m_device + QStringLiteral("/brightness"));
    const int level = int(std::lround(double(now) * m_levelCount / m_brightest)) - 1;
    return std::clamp(level, 0, m_levelCount - 1);
}

bool Backlight::SetLevel(int level) {
    if (level < 0 || level >= m_levelCount)
        return false;
    const auto value = std::lround(double(m_brightest) * (level + 1) / m_levelCount);
    QFile file(m_device + QStringLiteral("/brightness"));
    return file.open(QIODevice::WriteOnly | QIODevice::Unbuffered) &&
           file.write(QByteArray::number(qlonglong(value))) > 0;
}
