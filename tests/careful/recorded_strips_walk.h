#pragma once

#include "careful/evaluation_walk.h"

/// Of two channels.
class RecordedStripsWalk : public EvaluationWalk {
public:
    static std::span<const Habit> Habits();

    explicit RecordedStripsWalk(const LiveCase& live);

private:
    std::unique_ptr<EvaluationWindow> MakeWindow() override;
};

/// The echoes of one probe, and their spectra.
class RecordedFdbWalk : public EvaluationWalk {
public:
    explicit RecordedFdbWalk(const LiveCase& live);

private:
    std::unique_ptr<EvaluationWindow> MakeWindow() override;
};

/// The views of a multi-A-scan.
class RecordedViewsWalk : public EvaluationWalk {
public:
    static std::span<const Habit> Habits();

    explicit RecordedViewsWalk(const LiveCase& live);

private:
    std::unique_ptr<EvaluationWindow> MakeWindow() override;
};
