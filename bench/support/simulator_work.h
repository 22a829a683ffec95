#pragma once

#include "processor_time.h"
#include "simulator/running_simulator.h"

/// The processor time that all threads but the simulator's take in the next second.
inline double WorkOfOneSecond(RunningSimulator& simulator) {
    const auto used = [&] {
        return CpuSeconds(CLOCK_PROCESS_CPUTIME_ID) -
               simulator.Ask([](auto&) { return CpuSeconds(CLOCK_THREAD_CPUTIME_ID); });
    };
    const double before = used();
    GoOnFor(1000);
    return used() - before;
}
