// What a live A-scan costs on the screen: a new trace of 400 samples with gates and curves, formed,
// evaluated and painted. An instrument sends up to 100 a second; they may take a fifth of a core.

#include "aims.h"
#include "ascan/ctl_ascan_z8m1.h"
#include "support/synthetic_ascan.h"

#include <QApplication>

/// An iteration is what one second brings.
static void LiveAScan(benchmark::State& state, DisplayMode mode) {
    CPulrec channel;
    channel.SetParamValue(Param::Display, float(mode));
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
    constexpr size_t Rate = 100;
    for (auto _ : state)
        for (size_t i = 0; i < Rate; ++i) {
            channel.SetCurrentAScanFromArrays(traces[i % 2], traces[i % 2]);
            view.RefreshFromPulrec();
        }
}

void Measure() {
    Times(benchmark::RegisterBenchmark("FullWave", LiveAScan, DisplayMode::FullWave), 3);
    Times(benchmark::RegisterBenchmark("RF", LiveAScan, DisplayMode::RF), 3);
    RunWithRatios(
        {{"100 A-scans a second on the screen, against one core", "FullWave", "OneSecond", 0.2},
         {"the same in RF", "RF", "OneSecond", 0.2}});
}
