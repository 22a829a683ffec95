#include "model/two_traces.h"

#include <algorithm>

bool HasTwoTraces(const TraceRecord& traces) {
    return !std::ranges::equal(traces.First, traces.Second) ||
           !std::ranges::equal(traces.FirstTimes, traces.SecondTimes);
}
