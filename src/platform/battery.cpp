#include "platform/battery.h"

#include <QDir>
#include <QFile>

#include <algorithm>

std::optional<int> ReadBattery(const QString& folder) {
    int sum = 0, count = 0;
    for (const QString& name : QDir(folder).entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const auto read = [&](const char* property) {
            QFile file(folder + u'/' + name + u'/' + QLatin1String(property));
            return file.open(QIODevice::ReadOnly) ? file.readAll().trimmed() : QByteArray();
        };
        if (read("type") != "Battery" || read("scope") == "Device") // that of a mouse, say
            continue;
        if (read("status") == "Charging")
            return BatteryCharging;
        bool known = false;
        const int capacity = read("capacity").toInt(&known);
        sum += std::clamp(capacity, 0, 100);
        count += known;
    }
    return count > 0 ? std::optional(sum / count) : std::nullopt;
}

void CBatteryMonitor::AddReading(int percent) {
    constexpr size_t kept = 10;
    if (m_readings.size() == kept)
        m_readings.pop_front();
    m_readings.push_back(percent);
}

std::optional<int> CBatteryMonitor::Level() const {
    return m_readings.empty() ? std::nullopt : std::optional(std::ranges::max(m_readings));
}
