// What a live A-scan costs on the screen: a new trace of 400 samples with gates and curves, formed,
// evaluated and painted. An instrument sends up to 100 a second; they may take a fifth of a core.

#include "ascan/ctl_ascan_z8m1.h"
#include "support/synthetic_ascan.h"

#include <QApplication>

#include <benchmark/benchmark.h>

static void LiveAScan(benchmark::State& state) {
    CPulrec channel;
    channel.SetParamValue(Param::Display, float(state.range(0)));
    for (const Param gate : {Param::aSwitch, Param::bSwitch})
        channel.SetParamValue(gate, 1);
    channel.SetParamValue(Param::DACPoints, 3);
    channel.SetChoice(DacMode::Curve);
    channel.Curves.DacTable[0].fill(0.6F);
    channel.UpdateGates(CPulrec::AllGates);

    CCTL_AScanZ8M1 view;
    view.resize(800, 600);
    view.Presenter.PeakMarks = true;
    view.AttachPulrec(&channel);
    view.show();
    QApplication::processEvents();

    const std::vector<int16_t> traces[] = {SyntheticTrace(400, {{0.3, 0.8}, {0.7, 0.4}}, 40),
                                           SyntheticTrace(400, {{0.3, 0.7}, {0.7, 0.5}}, 40)};
    size_t i = 0;
    for (auto _ : state) {
        const std::vector<int16_t>& trace = traces[i++ % 2];
        channel.SetCurrentAScanFromArrays(trace, trace);
        view.RefreshFromPulrec();
    }
    constexpr double Rate = 100;
    state.counters["CPU per second"] = benchmark::Counter(
        1 / Rate, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(LiveAScan)
    ->Arg(int(DisplayMode::FullWave))
    ->Arg(int(DisplayMode::RF))
    ->Unit(benchmark::kMicrosecond);

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
