#pragma once

#include "careful/evaluation_walk.h"

/// On a weld with a crack. The depths follow from the probes as he has set them.
class RecordedTofdWalk : public EvaluationWalk {
public:
    static std::span<const Habit> Habits();
    explicit RecordedTofdWalk(const LiveCase& live);

private:
    std::unique_ptr<EvaluationWindow> MakeWindow() override;
};
