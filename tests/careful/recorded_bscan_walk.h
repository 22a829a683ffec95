#pragma once

#include "careful/evaluation_walk.h"

class RecordedBScanWalk : public EvaluationWalk {
public:
    static std::span<const Habit> Habits();

    explicit RecordedBScanWalk(const LiveCase& live);

private:
    static std::vector<RecordedFile> Files(const LiveCase& live);
    std::unique_ptr<EvaluationWindow> MakeWindow() override;
};
