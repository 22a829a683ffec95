#pragma once

#include "careful/evaluation_walk.h"

class RecordedXyWalk : public EvaluationWalk {
public:
    explicit RecordedXyWalk(const LiveCase& live);

private:
    std::unique_ptr<EvaluationWindow> MakeWindow() override;
};

class RecordedMotorWalk : public EvaluationWalk {
public:
    explicit RecordedMotorWalk(const LiveCase& live);

private:
    std::unique_ptr<EvaluationWindow> MakeWindow() override;
};
