// What it costs to open the longest multi-A-scan (256 MB) with four views, and to cut it anew.

#include "long_strips.h"
#include "peak_memory.h"
#include "views/strips/multi/recorded_multi_ascan.h"
#include "zlib_loop.h"

namespace {

QString file;

std::unique_ptr<CDLG_MultiAScanPP> OpenScreen() {
    return ShowLongScan<CDLG_MultiAScanPP>(file, MultiAScanFormat);
}

void Open(benchmark::State& state) {
    for (auto _ : state) {
        auto screen = OpenScreen();
        state.PauseTiming();
        screen.reset();
        state.ResumeTiming();
    }
}

void Expand(benchmark::State& state) {
    const qsizetype archive = FileReader::LoadBytes(file).indexOf("PK\x03\x04");
    for (auto _ : state) {
        FileReader stream(FileSection::Open(file));
        stream.Skip(archive);
        ExpandWithZlib(stream);
    }
}

CDLG_MultiAScanPP& Shown() {
    static const auto screen = OpenScreen().release(); // never after the application
    return *screen;
}

/// Each change is followed by the picture of the whole screen.
void Look(benchmark::State& state, void (*change)(int turn)) {
    Shown().Chart().SetVertical(true);
    QApplication::processEvents();
    for (int turn = 0; auto _ : state) {
        change(++turn);
        QApplication::processEvents();
    }
}

void MoveWindow(int turn) {
    StripInspection& scan = *Shown().Inspection();
    CPulrec moved;
    moved.CopyFrom(scan.Strips[0].Settings());
    moved.SetParamValue(Param::DisplayDelay, float(1 + turn % 2 * 4));
    SetStripSettings(scan.Strips[0], moved);
    Shown().Chart().StripAt(0).RedrawStrip();
}

void Turn(int turn) {
    Shown().Chart().SetVertical(turn % 2 == 0);
}

/// A view of the whole wide window.
void Evaluate(benchmark::State& state) {
    StripInspection& scan = *Shown().Inspection();
    SetStripSettings(scan.Strips[1], *scan.Wide);
    for (auto _ : state)
        benchmark::DoNotOptimize(scan.Strips[1].EvaluateAllSamples());
}

} // namespace

void Measure() {
    file = WriteLongScan(MultiAScanSample());
    const double peak = PeakMegabytes([] { OpenScreen(); });

    using benchmark::RegisterBenchmark;
    Times(RegisterBenchmark("Open", Open), 1);
    Times(RegisterBenchmark("Expand", Expand), 1);
    Times(RegisterBenchmark("MoveWindow", Look, MoveWindow), 20);
    Times(RegisterBenchmark("Turn", Look, Turn), 20);
    Times(RegisterBenchmark("Evaluate", Evaluate), 5);
    Times(RegisterBenchmark("Copy", CopyBytes, BytesOfOneProbe), 5);
    RunWithRatios({{"opening, against expanding the stream", "Open", "Expand", 0.3},
                   {"another window at 1920 x 1080, against a frame", "MoveWindow", "Frame", 1},
                   {"the other orientation, against a frame", "Turn", "Frame", 1},
                   {"evaluating one view, against one memcpy", "Evaluate", "Copy", 1}});
    ReportPeak("while opening", peak, BytesOfOneProbe);
}
