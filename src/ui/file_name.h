#pragma once

#include <QString>

class QObject;
class QValidator;

/// A proposed file name in its parts: "BS0009_West.lbsi" is the stem "BS", the counter "0009", the
/// suffix "_West" and the extension ".lbsi". Each part may be empty.
struct NameParts {
    QString Stem;
    QString Counter;
    QString Suffix;
    QString Extension;

    explicit NameParts(const QString& name);
    QString Join() const { return Stem + Counter + Suffix + Extension; }
    /// False for an extension alone: files are hidden by such a name.
    bool HasName() const { return !(Stem + Counter + Suffix).trimmed().isEmpty(); }

    /// Counts up or down, never below 0, and keeps the number of digits.
    void StepCounter(int step);
    /// Gives the name this direction, or takes it away if the name has it.
    void ToggleSuffix(const QString& suffix);
};

/// Lets an edit take only what every file system does: results travel on memory sticks. The one
/// exception is the quotation mark, as pipes are named by their inches.
QValidator* MakeFileNameValidator(QObject* parent);

inline const QString WestSuffix = QStringLiteral("_West");
inline const QString EastSuffix = QStringLiteral("_East");
