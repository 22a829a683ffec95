#pragma once

#include "careful/evaluation_walk.h"

class RecordedBScanWalk : public EvaluationWalk {
public:
    explicit RecordedBScanWalk(const LiveCase& live);

private:
    std::unique_ptr<EvaluationWindow> MakeWindow() override;
};
