#pragma once

// A simulated instrument that sends prepared records as fast as they are taken.

#include "processor_time.h"
#include "simulator/running_simulator.h"

#include <QCoreApplication>
#include <QElapsedTimer>

#include <benchmark/benchmark.h>

/// A-scans of 400 samples. The instrument's own batches are of another size.
inline constexpr int ScansPerMessage = 20;

/// Until all have arrived: whoever hears them counts them in `heard`.
inline double FloodSeconds(RunningSimulator& simulator, int messages, int& heard) {
    heard = 0;
    simulator.Order("flood " + QString::number(messages));
    QElapsedTimer time;
    time.start();
    while (heard < messages)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    return double(time.nsecsElapsed()) / 1e9;
}

/// A flood for each iteration; needs UseManualTime.
inline void TimeFloods(benchmark::State& state, RunningSimulator& simulator, int messages,
                       int& heard) {
    for (auto _ : state)
        state.SetIterationTime(FloodSeconds(simulator, messages, heard));
    state.counters["A-scans/s"] = benchmark::Counter(
        double(state.iterations()) * messages * ScansPerMessage, benchmark::Counter::kIsRate);
}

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
