// The live B-scan while it scans: a flood of records through the shown screen, with and without a
// recording camera, compared with a handler that only counts them; the share of a core that 5,000
// A-scans a second take; and its memory after as many of them as ten minutes bring.

#include "app/app_test_support.h"
#include "devtools/samples/painted_camera.h"
#include "devtools/samples/sample_inspections.h"
#include "ratio.h"
#include "simulator/running_simulator.h"
#include "support/private_home.h"
#include "support/wait_until.h"
#include "views/bscan/bscan_dialog.h"

#include <malloc.h>

namespace {

constexpr int Messages = 64 * 100, ScansPerMessage = 20; ///< A-scans of 400 samples
constexpr int TopRate = 5000;

/// Counts the records, and unless it is Bare takes them as the screen does.
struct CountingScreen : CBScanDialog {
    void OnBeforeInitDialog() override {
        StoredRate{"BScanInit", RateSettings()}.Save(2 * TopRate);
    }
    intptr_t OnMessage(const Message& message) override {
        if (message.id != MessageId::AScanData)
            return CBScanDialog::OnMessage(message);
        const size_t count = (*message.Data<const CLinkDataRecord*>())->channels[0].scans.size();
        AScans += int(count);
        Flooded += count == ScansPerMessage; // the instrument's own batches are larger
        return Bare ? 0 : CBScanDialog::OnMessage(message);
    }
    bool Bare = false;
    int AScans = 0, Flooded = 0;
};

void Require(const std::function<bool()>& condition) {
    if (!WaitUntil(condition))
        std::abort();
}

/// A scan by encoder that has begun.
struct Scanning {
    explicit Scanning(bool withCamera) {
        CurrentInstrument().HardwareGeneration = 2;
        House.connection.Connect(Simulator.Address());
        Require([&] { return House.connection.IsConnected(); });
        SetUpOnPlate(GetActivePulrec());
        GetActivePulrec().ChangeParamValue(Param::PRF, TopRate);
        Screen.emplace();
        Screen->show();
        if (withCamera)
            Screen->OnMessage({MessageId::F10Key, int(InstrumentKey::F1)});
        auto& start = Screen->Control<QAbstractButton>(CBScanDialog::IdStartStop);
        Require([&] { return start.isEnabled() && Screen->Camera().IsOn() == withCamera; });
        start.click();
        Require([&] { return Screen->GetState() == CBScanDialog::State::Scanning; });
    }
    double FloodSeconds() {
        Screen->Flooded = 0;
        Simulator.Order("flood " + QString::number(Messages));
        QElapsedTimer time;
        time.start();
        while (Screen->Flooded < Messages)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        return double(time.nsecsElapsed()) / 1e9;
    }
    static void GoOnFor(int milliseconds) {
        QEventLoop loop;
        QTimer::singleShot(milliseconds, Qt::PreciseTimer, &loop, &QEventLoop::quit);
        loop.exec();
    }

    AppHouse House;
    RunningSimulator Simulator{{.Generation = 2}};
    PaintedCamera Camera{[] { return 42.0; }};
    std::optional<CountingScreen> Screen;
};

void Flood(benchmark::State& state, bool bare, bool withCamera) {
    Scanning scan(withCamera);
    scan.Screen->Bare = bare;
    for (auto _ : state)
        state.SetIterationTime(scan.FloodSeconds());
    state.counters["A-scans/s"] = benchmark::Counter(
        double(state.iterations()) * Messages * ScansPerMessage, benchmark::Counter::kIsRate);
}
void FloodCounted(benchmark::State& state) {
    Flood(state, true, false);
}
void FloodScanned(benchmark::State& state) {
    Flood(state, false, false);
}
void FloodFilmed(benchmark::State& state) {
    Flood(state, false, true);
}

double CpuSeconds(clockid_t clock) {
    timespec time{};
    clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

/// Of all threads but the simulator's, in one second.
void ProcessorTime(benchmark::State& state) {
    Scanning scan(false);
    const auto used = [&] {
        return CpuSeconds(CLOCK_PROCESS_CPUTIME_ID) -
               scan.Simulator.Ask([](auto&) { return CpuSeconds(CLOCK_THREAD_CPUTIME_ID); });
    };
    for (auto _ : state) {
        scan.Screen->AScans = 0;
        const double before = used();
        Scanning::GoOnFor(1000);
        state.SetIterationTime(used() - before);
    }
    state.counters["A-scans/s"] = scan.Screen->AScans;
}
void OneSecond(benchmark::State& state) {
    for (auto _ : state)
        state.SetIterationTime(1);
}

/// A megabyte counts as a millisecond. In the end the probe stands still under the camera.
void Memory(benchmark::State& state, int floods) {
    Scanning scan(true);
    for (auto _ : state) {
        for (int i = 0; i < floods; ++i)
            scan.FloodSeconds();
        scan.Simulator.Order("probe 20");
        Scanning::GoOnFor(floods > 1 ? 6000 : 2000);
        const struct mallinfo2 heap = mallinfo2();
        state.SetIterationTime(double(heap.uordblks + heap.hblkhd) / 1e9);
    }
}
void MemoryAtFirst(benchmark::State& state) {
    Memory(state, 1);
}
void MemoryLater(benchmark::State& state) {
    Memory(state, 600 * TopRate / (Messages * ScansPerMessage) + 1);
}

#define LIVE_BENCHMARK(name) BENCHMARK(name)->UseManualTime()->Unit(benchmark::kMillisecond)
LIVE_BENCHMARK(FloodCounted)->Repetitions(5);
LIVE_BENCHMARK(FloodScanned)->Repetitions(5);
LIVE_BENCHMARK(FloodFilmed)->Repetitions(5);
LIVE_BENCHMARK(ProcessorTime)->Iterations(1)->Repetitions(3);
LIVE_BENCHMARK(OneSecond)->Iterations(1)->Repetitions(2);
LIVE_BENCHMARK(MemoryAtFirst)->Iterations(1)->Repetitions(2);
LIVE_BENCHMARK(MemoryLater)->Iterations(1)->Repetitions(2);

} // namespace

int main(int argc, char** argv) {
    const PrivateHome home;
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    return RunWithRatios(
        argc, argv,
        {{"records into a shown B-scan, against counting them", "FloodScanned", "FloodCounted", 2},
         {"the same with a recording camera, against without", "FloodFilmed", "FloodScanned", 1.05},
         {"5,000 A-scans a second, against one core", "ProcessorTime", "OneSecond", 0.25},
         {"memory after ten minutes' A-scans, against the first pass", "MemoryLater",
          "MemoryAtFirst", 1}});
}
