#include "careful/walk.h"

#include <numeric>

QString TextOf(const Walk& walk) {
    QStringList steps;
    for (const Step& step : walk)
        steps << step.Text();
    return steps.join(QStringLiteral("; "));
}

Walk WalkFrom(const QString& text) {
    Walk walk;
    for (const QString& step : text.split(u';', Qt::SkipEmptyParts)) {
        const QStringList words = step.simplified().split(u' ');
        walk.push_back({words.value(0), words.value(1).toDouble()});
    }
    return walk;
}

Walk RandomWalk(std::span<const Habit> habits, uint32_t seed, int steps) {
    std::mt19937 random(seed);
    const auto below = [&random](size_t limit) { return random() % uint32_t(limit); };
    const int weights = std::transform_reduce(habits.begin(), habits.end(), 0, std::plus(),
                                              [](const Habit& habit) { return habit.Weight; });
    Walk walk;
    while (std::ssize(walk) < steps) {
        int draw = int(below(size_t(weights)));
        const Habit* habit = habits.data();
        while ((draw -= habit->Weight) >= 0)
            ++habit;
        const double value = habit->Values.empty() ? 0 : habit->Values[below(habit->Values.size())];
        walk.push_back({QLatin1String(habit->What), value});
    }
    return walk;
}

Walk ShortestWay(Walk walk, const std::function<bool(const Walk&)>& leadsThere) {
    // Mostly the last steps are enough, and the others take long.
    for (size_t last = 10; last < walk.size(); last *= 3)
        if (const Walk end(walk.end() - ptrdiff_t(last), walk.end()); leadsThere(end)) {
            walk = end;
            break;
        }
    for (size_t part = (walk.size() + 1) / 2, before = 0; part > 0;) {
        before = walk.size();
        for (size_t end = walk.size(); end > 0; end -= std::min(end, part)) {
            Walk shorter = walk;
            const size_t begin = end - std::min(end, part);
            shorter.erase(shorter.begin() + ptrdiff_t(begin), shorter.begin() + ptrdiff_t(end));
            if (leadsThere(shorter))
                walk = std::move(shorter);
        }
        if (part > 1 || walk.size() == before) // single steps until none can be left out
            part /= 2;
    }
    return walk;
}
