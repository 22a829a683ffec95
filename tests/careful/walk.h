#pragma once

#include <QString>
#include <QStringList>

#include <functional>
#include <optional>
#include <random>
#include <vector>

/// One thing that the operator does, such as "aStart 12" or "water 8". Where it isn't possible he
/// leaves it out, so that every part of a walk is a walk.
struct Step {
    QString What;
    double Value = 0;

    QString Text() const { return What + u' ' + QString::number(Value); }
};
using Walk = std::vector<Step>;

/// Steps with a ';' between them.
QString TextOf(const Walk& walk);
Walk WalkFrom(const QString& text);

/// What can't be true.
struct Fault {
    /// What is wrong, and after which kind of step; the same for every way to the same fault.
    QString Name;
    QString Details; ///< what was read, and what would have been right
};

/// What an operator may choose to do, and how often he does it.
struct Habit {
    const char* What;
    int Weight;
    std::vector<double> Values;
};
Walk RandomWalk(std::span<const Habit> habits, uint32_t seed, int steps);

/// Leaves out whatever isn't needed.
Walk ShortestWay(Walk walk, const std::function<bool(const Walk&)>& leadsThere);
