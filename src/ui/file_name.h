#pragma once

#include <QString>

/// A proposed file name in its parts: "BS0009_West.lbsi" is the stem "BS", the counter "0009", the
/// suffix "_West" and the extension ".lbsi". Each part may be empty.
struct NameParts {
    QString Stem;
    QString Counter;
    QString Suffix;
    QString Extension;

    explicit NameParts(const QString& name);
    QString Join() const { return Stem + Counter + Suffix + Extension; }

    /// Counts up or down, never below 0, and keeps the number of digits.
    void StepCounter(int step);
    /// Gives the name this direction, or takes it away if the name has it.
    void ToggleSuffix(const QString& suffix);
};

inline const QString WestSuffix = QStringLiteral("_West");
inline const QString EastSuffix = QStringLiteral("_East");
