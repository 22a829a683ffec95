// A motorised C-scan of 520 x 540 mm at 0.5 mm while it is recorded: 5,000 A-scans for 2,000 new
// cells, as a motor at 200 mm/s makes them. The last three fill a million records, 1.6 GB.

#include "aims.h"
#include "devtools/samples/sample_inspections.h"
#include "peak_memory.h"
#include "processor_time.h"
#include "simulator_work.h"
#include "support/cscan_desk.h"

namespace {

constexpr int TopRate = 5000;
constexpr size_t Million = 1'000'000;

const CScanSample Sample{
    .Setup = CMotorXYScanSettings{.ScanIdx = 0.5F, .RegionWidth = 520, .RegionLength = 540}};

/// Line by line, to and fro.
ProbePosition PlaceOfCell(const CScanGrid& grid, size_t number) {
    const int column = int(number / size_t(grid.Rows)) % grid.Columns;
    const int row = int(number % size_t(grid.Rows));
    const CScanPlace place = grid.MiddleOf({column % 2 ? grid.Rows - 1 - row : row, column});
    return {place.Width, place.Length};
}

/// Shows and places all A-scans, in the motor's stead.
struct PlacingScreen : SteppedCScan {
    intptr_t OnMessage(const Message& message) override {
        const auto* record = message.Data<const CLinkDataRecord*>();
        if (message.id != MessageId::AScanData || (*record)->channels.empty())
            return 0;
        const CChannelAScans& item = (*record)->channels[0];
        for (const CAScan* scan : Control<LiveAScan>(IdAScan).ProcessIncomingData(item))
            AddAScan(PlaceOfCell(Plan().Data()->Grid(), AScans++ * 2 / 5), *scan);
        return 0;
    }
    size_t AScans = 0;
};

struct Scanning : LiveCScanDesk {
    explicit Scanning(QSize size) : LiveCScanDesk(Sample) {
        GetActivePulrec().ChangeParamValue(Param::PRF, TopRate);
        Placing.SetUp({.Kind = Kind});
        Placing.resize(size);
        Placing.show();
        InstrumentLink().SetDataStreaming(true);
        if (!Soon([&] { return Placing.AScans > 0; }))
            std::abort();
    }
    PlacingScreen Placing;
};

void ProcessorTime(benchmark::State& state, QSize size) {
    Scanning scan(size);
    for (auto _ : state) {
        const size_t ascans = scan.Placing.AScans;
        state.SetIterationTime(WorkOfOneSecond(scan.Instrument.Simulator));
        state.counters["A-scans/s"] = double(scan.Placing.AScans - ascans);
    }
}
void SmallWindow(benchmark::State& state) {
    ProcessorTime(state, {800, 600});
}
void LargeWindow(benchmark::State& state) {
    ProcessorTime(state, {1920, 1080});
}

// --- Without a screen

struct Filling {
    Filling() {
        const RawTraces raw = CSpecimen().Measure(50, PulseOf(Scan.Channel()), 1);
        Traces = {PackSamples(raw.Maximum), PackSamples(raw.Minimum)};
    }
    /// The seconds that the GUI thread works for them.
    double Add(size_t first, size_t count) {
        const double before = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        for (size_t i = first; i < first + count; ++i)
            if (Placement.AddAScan(PlaceOfCell(Scan.Grid(), i), {Traces[0], Traces[1]}) !=
                CScanPlacement::Placed::Yes)
                std::abort();
        return CpuSeconds(CLOCK_THREAD_CPUTIME_ID) - before;
    }
    double AddNew(size_t count) { return Add(Scan.Records().Count(), count); }

    const double MegabytesBefore = (malloc_trim(0), StatusMegabytes("VmRSS:"));
    CScanData Scan{Sample.Setup, *MakeChannelFor(Sample)};
    CScanPlacement Placement{Scan};
    std::array<std::vector<int16_t>, 2> Traces;
    double LongestWait = 0;
};

Filling& FullScan() {
    static Filling full;
    while (full.Scan.Records().Count() < Million)
        full.LongestWait = std::max(full.LongestWait, full.AddNew(1));
    return full;
}

constexpr size_t Batch = 20'000;
void AddToEmpty(benchmark::State& state) {
    for (auto _ : state)
        state.SetIterationTime(Filling().AddNew(Batch));
}
void AddToMillion(benchmark::State& state) {
    for (auto _ : state)
        state.SetIterationTime(FullScan().AddNew(Batch));
}
void LongestWait(benchmark::State& state) {
    for (auto _ : state)
        state.SetIterationTime(FullScan().LongestWait);
}

// A megabyte counts as a millisecond.
void MemoryAfterSecondPass(benchmark::State& state) {
    Filling& full = FullScan();
    const CScanGrid& grid = full.Scan.Grid();
    for (auto _ : state) {
        full.Add(0, Million / 10);
        const double volume = double(grid.CellCount()) * grid.Slices / 1e6;
        state.SetIterationTime((StatusMegabytes("VmRSS:") - full.MegabytesBefore - volume) / 1e3);
    }
}
void StoredSamples(benchmark::State& state) {
    const CScanRecordMap& records = FullScan().Scan.Records();
    for (auto _ : state)
        state.SetIterationTime(double(records.Count() * records.Traces().RecordBytes()) / 1e9);
}

#define LIVE_BENCHMARK(name, repetitions)                                                          \
    BENCHMARK(name)                                                                                \
        ->UseManualTime()                                                                          \
        ->Unit(benchmark::kMillisecond)                                                            \
        ->Iterations(1)                                                                            \
        ->Repetitions(repetitions)
LIVE_BENCHMARK(SmallWindow, 3);
LIVE_BENCHMARK(LargeWindow, 3);
LIVE_BENCHMARK(AddToEmpty, 5);
LIVE_BENCHMARK(AddToMillion, 5);
LIVE_BENCHMARK(LongestWait, 2);
LIVE_BENCHMARK(MemoryAfterSecondPass, 2);
LIVE_BENCHMARK(StoredSamples, 2);

} // namespace

void Measure() {
    RunWithRatios(
        {{"5,000 A-scans a second at 800 x 600, against one core", "SmallWindow", "OneSecond",
          0.33},
         {"the same at 1920 x 1080", "LargeWindow", "OneSecond", 0.33},
         {"adding to a million records, against to none", "AddToMillion", "AddToEmpty", 1.2},
         {"the longest wait of a record, against a frame", "LongestWait", "Frame", 1},
         {"memory beside the volume after a second pass, against the samples",
          "MemoryAfterSecondPass", "StoredSamples", 1.1}});
}
