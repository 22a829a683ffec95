#pragma once

#include "careful/evaluation_walk.h"

class RecordedCScanWalk : public EvaluationWalk {
public:
    static std::span<const Habit> Habits();

protected:
    using EvaluationWalk::EvaluationWalk;
};

class RecordedXyWalk : public RecordedCScanWalk {
public:
    explicit RecordedXyWalk(const LiveCase& live);

private:
    static std::vector<RecordedFile> Files(const LiveCase& live);
    std::unique_ptr<EvaluationWindow> MakeWindow() override;
};

class RecordedMotorWalk : public RecordedCScanWalk {
public:
    explicit RecordedMotorWalk(const LiveCase& live);

private:
    std::unique_ptr<EvaluationWindow> MakeWindow() override;
};

/// Of a tank's floor with a pit, which has to stay in its place.
class RecordedFloorWalk : public RecordedCScanWalk {
public:
    explicit RecordedFloorWalk(const LiveCase& live);

private:
    std::unique_ptr<EvaluationWindow> MakeWindow() override;
};
