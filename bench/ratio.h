#pragma once

#include <benchmark/benchmark.h>
#include <cstdio>
#include <map>
#include <string>
#include <vector>

/// How long one benchmark takes compared with another of the same run, and what we aim for.
struct Ratio {
    std::string what;
    std::string measured;
    std::string reference;
    double aim;
};

/// One of a screen at 60 Hz, to compare with; needs UseManualTime.
inline void Frame(benchmark::State& state) {
    for (auto _ : state)
        state.SetIterationTime(1.0 / 60);
}

/// Shows the medians of repeated runs and keeps them for the ratios.
class MedianReporter : public benchmark::ConsoleReporter {
public:
    MedianReporter() : ConsoleReporter(OO_Tabular) {}

    void ReportRuns(const std::vector<Run>& runs) override {
        std::vector<Run> medians;
        for (const Run& run : runs) {
            if (run.aggregate_name != "median")
                continue;
            medians.push_back(run);
            m_times[run.run_name.function_name] = run.GetAdjustedRealTime();
        }
        if (!medians.empty())
            ConsoleReporter::ReportRuns(medians);
    }

    void Print(const Ratio& ratio) const {
        const auto time = m_times.find(ratio.measured), base = m_times.find(ratio.reference);
        if (time != m_times.end() && base != m_times.end())
            std::printf("%s: %.2f times (aim: within %.2g)\n", ratio.what.c_str(),
                        time->second / base->second, ratio.aim);
    }

private:
    std::map<std::string, double> m_times;
};

/// Runs the program's benchmarks, each with Repetitions, and prints the ratios.
inline int RunWithRatios(int argc, char** argv, const std::vector<Ratio>& ratios) {
    benchmark::Initialize(&argc, argv);
    MedianReporter reporter;
    benchmark::RunSpecifiedBenchmarks(&reporter);
    std::printf("\n");
    for (const Ratio& ratio : ratios)
        reporter.Print(ratio);
    return 0;
}
