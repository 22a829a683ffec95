#pragma once

#include "careful/evaluation_walk.h"

class RecordedStripsWalk : public EvaluationWalk {
public:
    explicit RecordedStripsWalk(const LiveCase& live);

private:
    std::unique_ptr<EvaluationWindow> MakeWindow() override;
};
