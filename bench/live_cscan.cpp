// A motorised C-scan of 520 x 540 mm at 0.5 mm while it is recorded: 5,000 A-scans a second for
// 2,000 new cells, as a motor at 200 mm/s makes them; at the beginning, and behind a million
// records, which hold 1.6 GB.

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

CAScan PlateAScan(const CPulrec& channel) {
    const RawTraces raw = CSpecimen().Measure(50, PulseOf(channel), 1);
    CAScan scan;
    scan.Resize(int(raw.Maximum.size()));
    scan.SetData(PackSamples(raw.Maximum), PackSamples(raw.Minimum));
    return scan;
}

/// Shows and places all A-scans, in the motor's stead.
struct PlacingScreen : SteppedCScan {
    intptr_t OnMessage(const Message& message) override {
        const auto* record = message.Data<const CLinkDataRecord*>();
        if (message.id != MessageId::AScanData || (*record)->channels.empty())
            return 0;
        const double before = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        const CChannelAScans& item = (*record)->channels[0];
        for (const CAScan* scan : Control<LiveAScan>(IdAScan).ProcessIncomingData(item))
            AddAScan(PlaceOfCell(Grid(), AScans++ * 2 / 5), *scan);
        LongestRecord = std::max(LongestRecord, CpuSeconds(CLOCK_THREAD_CPUTIME_ID) - before);
        return 0;
    }
    /// What the motor has passed before.
    void Fill(size_t cells) {
        const CAScan scan = PlateAScan(GetActivePulrec());
        for (size_t cell = 0; cell < cells; ++cell)
            AddAScan(PlaceOfCell(Grid(), cell), scan);
        AScans = cells * 5 / 2;
        if (Plan().Data()->Records().Count() != cells)
            std::abort();
    }
    const CScanGrid& Grid() const { return Plan().Data()->Grid(); }

    size_t AScans = 0;
    double LongestRecord = 0; ///< seconds of the GUI thread
};

struct Scanning : LiveCScanDesk {
    Scanning(QSize size, size_t cells) : LiveCScanDesk(Sample) {
        GetActivePulrec().ChangeParamValue(Param::PRF, TopRate);
        Placing.SetUp({.Kind = Kind});
        Placing.resize(size);
        Placing.show();
        Placing.Fill(cells);
        InstrumentLink().SetDataStreaming(true);
        if (!Soon([&] { return Placing.AScans > cells * 5 / 2; }))
            std::abort();
        GoOnFor(1000); // what has waited is taken
    }
    PlacingScreen Placing;
};

double longestRecord = 0;

void ProcessorTime(benchmark::State& state, QSize size, size_t cells) {
    Scanning scan(size, cells);
    for (auto _ : state) {
        const size_t ascans = scan.Placing.AScans;
        state.SetIterationTime(WorkOfOneSecond(scan.Instrument.Simulator));
        state.counters["A-scans/s"] = double(scan.Placing.AScans - ascans);
    }
    longestRecord = scan.Placing.LongestRecord;
}
void SmallWindow(benchmark::State& state) {
    ProcessorTime(state, {800, 600}, 0);
}
void LargeWindow(benchmark::State& state) {
    ProcessorTime(state, {1920, 1080}, 0);
}
void BehindAMillion(benchmark::State& state) {
    ProcessorTime(state, {1920, 1080}, Million);
}

/// What a million records take beside the volume, after a tenth of them came again.
double MegabytesOfAMillion() {
    malloc_trim(0);
    const double before = StatusMegabytes("VmRSS:");
    CScanData scan(Sample.Setup, *MakeChannelFor(Sample));
    CScanPlacement placement(scan);
    const CAScan ascan = PlateAScan(scan.Channel());
    for (const size_t count : {Million, Million / 10})
        for (size_t i = 0; i < count; ++i)
            if (placement.AddAScan(PlaceOfCell(scan.Grid(), i), ascan.Traces()) !=
                (count == Million ? CScanPlacement::Placed::Yes : CScanPlacement::Placed::Unseen))
                std::abort();
    return StatusMegabytes("VmRSS:") - before -
           double(scan.Grid().CellCount()) * scan.Grid().Slices / 1e6;
}

#define LIVE_BENCHMARK(name)                                                                       \
    BENCHMARK(name)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(1)->Repetitions(3)
LIVE_BENCHMARK(SmallWindow);
LIVE_BENCHMARK(LargeWindow);
LIVE_BENCHMARK(BehindAMillion);

} // namespace

void Measure() {
    RunWithRatios({{"5,000 A-scans a second at 800 x 600, against one core", "SmallWindow",
                    "OneSecond", 0.33},
                   {"the same at 1920 x 1080", "LargeWindow", "OneSecond", 0.33},
                   {"the same behind a million records", "BehindAMillion", "OneSecond", 0.33}});
    ReportAim("the longest record there, against a frame", longestRecord * 60, 1);
    ReportAim("memory of a million records, against their samples",
              MegabytesOfAMillion() / (double(Million) * 1600 / 1e6), 1.1);
}
