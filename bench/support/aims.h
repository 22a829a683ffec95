#pragma once

// What all benchmark programs share: their main, and the way to the table of aims.

#include <benchmark/benchmark.h>
#include <string>
#include <vector>

/// The one thing that a benchmark program defines. It has an application without a display, and a
/// home folder of its own.
void Measure();

/// How long one benchmark takes compared with another of the same run, and the most that we aim at.
/// Two references are always there: a "Frame" of a screen at 60 Hz, and "OneSecond" of one core.
struct Ratio {
    std::string what;
    std::string measured;
    std::string reference;
    double aim;
};

/// Runs the program's benchmarks, each with Repetitions, and reports the ratios of their medians.
void RunWithRatios(const std::vector<Ratio>& ratios);

/// A line of the table, for a figure that is no time. Lower is better.
void ReportAim(const std::string& what, double reached, double aim);

/// In milliseconds by the clock, beside the processor time of all threads.
void Times(benchmark::internal::Benchmark* benchmark, int iterations, int repetitions = 3);

/// One memcpy, to compare with.
void CopyBytes(benchmark::State& state, size_t bytes);
