#pragma once

#include <QString>

/// The backlight of the built-in display, in a few even levels from dim to full. A display that
/// cannot be set by this user has none. The program uses the one that is provided, or the
/// system's.
class Backlight {
public:
    explicit Backlight(const QString& folder = QStringLiteral("/sys/class/backlight"));

    int LevelCount() const { return m_levelCount; }
    /// The level nearest to the current brightness, from 0.
    int Level() const;
    bool SetLevel(int level);

private:
    QString m_device; ///< its folder
    int m_brightest = 0;
    int m_levelCount = 0;
};
