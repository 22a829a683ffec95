#include "aims.h"

#include "support/private_home.h"

#include <QApplication>

#include <cmath>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <map>

namespace {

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
            m_seconds[run.run_name.function_name] =
                run.GetAdjustedRealTime() / benchmark::GetTimeUnitMultiplier(run.time_unit);
        }
        if (!medians.empty())
            ConsoleReporter::ReportRuns(medians);
    }

    /// No number for one that has not run.
    double Seconds(const std::string& name) const {
        const auto found = m_seconds.find(name);
        return found == m_seconds.end() ? NAN : found->second;
    }

private:
    std::map<std::string, double> m_seconds = {{"Frame", 1.0 / 60}, {"OneSecond", 1}};
};

} // namespace

void ReportAim(const std::string& what, double reached, double aim) {
    const QByteArray program = QApplication::applicationName().remove("bench_").toUtf8();
    const char* const verdict = std::isnan(reached) ? "NOT RUN" : reached > aim ? "MISSED" : "";
    const QString line = QString::asprintf("%-12s %-66s %8.3g %6.3g  %s", program.constData(),
                                           what.c_str(), reached, aim, verdict)
                             .trimmed();
    std::puts(qPrintable(line));
    std::fflush(stdout);
    if (const char* table = std::getenv("BENCH_TABLE")) // bench/run collects them there
        std::ofstream(table, std::ios::app) << line.toStdString() << '\n';
}

void RunWithRatios(const std::vector<Ratio>& ratios) {
    MedianReporter reporter;
    benchmark::RunSpecifiedBenchmarks(&reporter);
    std::puts("");
    for (const Ratio& ratio : ratios)
        ReportAim(ratio.what, reporter.Seconds(ratio.measured) / reporter.Seconds(ratio.reference),
                  ratio.aim);
}

void Times(benchmark::internal::Benchmark* benchmark, int iterations, int repetitions) {
    benchmark->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();
    benchmark->Iterations(iterations)->Repetitions(repetitions);
}

void CopyBytes(benchmark::State& state, size_t bytes) {
    const std::vector<char> from(bytes, 1);
    std::vector<char> to(from.size(), 2);
    for (auto _ : state) {
        std::memcpy(to.data(), from.data(), from.size());
        benchmark::DoNotOptimize(to.data());
        benchmark::ClobberMemory();
    }
}

int main(int argc, char** argv) {
    const PrivateHome home;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    Measure();
}
