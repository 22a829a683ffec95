// The live B-scan while it scans: the share of a core that 5,000 A-scans a second take, the fastest
// that an instrument sends, without and with a recording camera; and its memory after as many of
// them as ten minutes bring. The live TOFD scan: its share of a core, and what a record costs on a
// short and on a long map.

#include "aims.h"
#include "app/app_test_support.h"
#include "devtools/samples/painted_camera.h"
#include "devtools/samples/sample_inspections.h"
#include "devtools/samples/tofd_samples.h"
#include "foundation/registry.h"
#include "processor_time.h"
#include "simulator_work.h"
#include "support/wait_until.h"
#include "views/bscan/live_bscan.h"
#include "views/tofd/screen/live_tofd.h"

#include <malloc.h>

namespace {

constexpr int Messages = 64 * 100, ScansPerMessage = 20; ///< of a flood
constexpr int TopRate = 5000;

struct OnPlate {
    using Screen = CBScanDialog;
    static constexpr char RateKey[] = "BScanInit";
    static constexpr int Rate = TopRate;
    static void SetUp(CPulrec& channel) { SetUpOnPlate(channel); }
};
/// A-scans of 1,600 samples, on a map with a column for each millimetre.
template <int Columns>
struct OnWeld {
    using Screen = CTOFDDlg;
    static constexpr char RateKey[] = "TOFDInit";
    static constexpr int Rate = 2500;
    static void SetUp(CPulrec& channel) {
        SetUpOnWeld(channel);
        CRegistry(GetAppPreferences().RegistryPath + "TOFD").WriteFloat("ScanLength", Columns);
    }
};

/// Counts the records on their way.
template <class Kind>
struct CountingScreen : Kind::Screen {
    void OnBeforeInitDialog() override {
        StoredRate{Kind::RateKey, this->RateSettings()}.Save(2 * TopRate);
    }
    intptr_t OnMessage(const Message& message) override {
        if (message.id != MessageId::AScanData)
            return Kind::Screen::OnMessage(message);
        const size_t count = (*message.Data<const CLinkDataRecord*>())->channels[0].scans.size();
        AScans += int(count);
        Flooded += count == ScansPerMessage;
        return Kind::Screen::OnMessage(message);
    }
    int AScans = 0, Flooded = 0;
};

void Require(const std::function<bool()>& condition) {
    if (!WaitUntil(condition))
        std::abort();
}

/// A scan by encoder that has begun.
template <class Kind = OnPlate>
struct Scanning {
    explicit Scanning(bool withCamera) {
        CurrentInstrument().HardwareGeneration = 2;
        House.connection.Connect(Simulator.Address());
        Require([&] { return House.connection.IsConnected(); });
        Kind::SetUp(GetActivePulrec());
        GetActivePulrec().ChangeParamValue(Param::PRF, Kind::Rate);
        Screen.emplace();
        Screen->show();
        if (withCamera)
            Screen->OnMessage({MessageId::F10Key, int(InstrumentKey::F1)});
        auto& start = Screen->template Control<QAbstractButton>(CLiveLineScreen::IdStartStop);
        Require([&] { return start.isEnabled() && Screen->Camera().IsOn() == withCamera; });
        start.click();
        Require([&] { return Screen->GetState() == CLiveLineScreen::State::Scanning; });
    }

    AppHouse House;
    RunningSimulator Simulator{{.Generation = 2}};
    PaintedCamera Camera{[] { return 42.0; }};
    std::optional<CountingScreen<Kind>> Screen;
};

template <class Kind>
void MeasureProcessorTime(benchmark::State& state, Scanning<Kind>& scan) {
    for (auto _ : state) {
        scan.Screen->AScans = 0;
        state.SetIterationTime(WorkOfOneSecond(scan.Simulator));
    }
    state.counters["A-scans/s"] = scan.Screen->AScans;
}
void ProcessorTime(benchmark::State& state) {
    Scanning scan(false);
    MeasureProcessorTime(state, scan);
}
void FilmedProcessorTime(benchmark::State& state) {
    Scanning scan(true);
    MeasureProcessorTime(state, scan);
}
void TofdProcessorTime(benchmark::State& state) {
    Scanning<OnWeld<551>> scan(false);
    scan.Simulator.Order("specimen weld");
    scan.Simulator.Order("sweep 150");
    MeasureProcessorTime(state, scan);
}

/// Records of 25 A-scans, each five columns further, along the whole map and back; the picture is
/// painted after every other one.
template <int Columns>
void TofdRecord(benchmark::State& state) {
    constexpr int Scans = 25;
    Scanning<OnWeld<Columns>> scan(false);
    scan.Simulator.Order("silence on");
    GoOnFor(100);
    if (scan.Screen->Scan().GetAScanCount() != Columns)
        std::abort();
    const RawTraces raw = CWeldSpecimen().Measure(130, PulseOf(GetActivePulrec()), 1);
    CLinkDataRecord record;
    record.encoderConnected = 1;
    record.positions.resize(Scans);
    auto& scans = record.channels.emplace_back().scans;
    for (int i = 0; i < Scans; ++i) {
        CAScan& fresh = *scans.emplace_back(AScanPool().Take());
        fresh.Resize(1600);
        fresh.SetData(PackSamples(raw.Maximum), PackSamples(raw.Minimum));
    }
    auto& picture = scan.Screen->template Control<CTOFDPPCtrl>(CTOFDDlg::IdPicture);
    int shot = 0;
    const auto hear = [&] {
        for (size_t i = 0; i < Scans; ++i) {
            record.positions[i] = float(std::abs(std::remainder(++shot * 0.2, 2 * Columns)));
            scans[i]->Invalidate();
        }
        scan.Screen->OnMessage({MessageId::AScanData, 0, &std::as_const(record)});
        if (shot % (2 * Scans) == 0) {
            picture.ShowLiveColumns();
            picture.repaint();
        }
    };
    // A column gets its memory when it is first filled. The short map would soon have all of it.
    while (shot * 0.2 < Columns)
        hear();
    for (auto _ : state)
        hear();
    if (!scan.Screen->Scan().IsFilled(Columns - 1))
        std::abort();
}

/// Prepared records as fast as they are taken. The instrument's own batches are of another size.
template <class Kind>
void Flood(Scanning<Kind>& scan) {
    scan.Screen->Flooded = 0;
    scan.Simulator.Order("flood " + QString::number(Messages));
    while (scan.Screen->Flooded < Messages)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

/// What more is allocated after ten minutes' A-scans than after the first pass. Both times the
/// probe stands still under the camera in the end.
double MegabytesLeft() {
    Scanning scan(true);
    const auto allocated = [&scan](int floods) {
        for (int i = 0; i < floods; ++i)
            Flood(scan);
        scan.Simulator.Order("probe 20");
        GoOnFor(6000);
        const struct mallinfo2 heap = mallinfo2();
        return double(heap.uordblks + heap.hblkhd) / 1e6;
    };
    const double first = allocated(1);
    return allocated(600 * TopRate / (Messages * ScansPerMessage)) - first;
}

#define LIVE_BENCHMARK(name) BENCHMARK(name)->UseManualTime()->Unit(benchmark::kMillisecond)
LIVE_BENCHMARK(ProcessorTime)->Iterations(1)->Repetitions(3);
LIVE_BENCHMARK(FilmedProcessorTime)->Iterations(1)->Repetitions(3);
LIVE_BENCHMARK(TofdProcessorTime)->Iterations(1)->Repetitions(3);
BENCHMARK(TofdRecord<551>)->Name("TofdShortMap")->Iterations(2000)->Repetitions(5);
BENCHMARK(TofdRecord<5000>)->Name("TofdLongMap")->Iterations(2000)->Repetitions(5);

} // namespace

void Measure() {
    RunWithRatios(
        {{"5,000 A-scans a second, against one core", "ProcessorTime", "OneSecond", 0.25},
         {"the same with a recording camera", "FilmedProcessorTime", "OneSecond", 0.25},
         {"2,500 TOFD A-scans a second, against one core", "TofdProcessorTime", "OneSecond", 0.2},
         {"a TOFD record on 5,000 columns, against 551", "TofdLongMap", "TofdShortMap", 1.2}});
    ReportAim("what ten minutes' A-scans leave in memory, in MB", MegabytesLeft(), 2);
}
