#pragma once

#include <QString>

#include <deque>
#include <optional>

/// What a battery reads while it is being charged.
inline constexpr int BatteryCharging = 101;

/// The charge of this computer's batteries in percent; nothing without one.
std::optional<int> ReadBattery(const QString& folder = QStringLiteral("/sys/class/power_supply"));

/// Steadies the readings of the battery: the highest of the last ten counts.
class CBatteryMonitor {
public:
    void AddReading(int percent);
    /// Above 100 while charging; nothing before the first reading.
    std::optional<int> Level() const;

private:
    std::deque<int> m_readings;
};
