// The pulser/receiver screen under load: a flood of records through the shown screen, compared with
// a handler that only counts them; and the time from a key to the new picture while 5,000 A-scans a
// second arrive, compared with one frame of a 60 Hz display.

#include "aims.h"
#include "app/app_test_support.h"
#include "flood.h"
#include "link/active_screen.h"
#include "link/instrument_connection.h"
#include "setup/pulser/pulrec_dlg.h"
#include "support/wait_until.h"

#include <QKeyEvent>

namespace {

constexpr int Messages = 64 * 100;

/// Counts what passes on its way to a screen, if there is one.
struct Counter : MessageTarget {
    intptr_t OnMessage(const Message& message) override {
        if (message.id == MessageId::AScanData) {
            const size_t count =
                (*message.Data<const CLinkDataRecord*>())->channels[0].scans.size();
            AScans += int(count);
            Flooded += count == ScansPerMessage;
        }
        return Send(Screen, message);
    }
    TargetRef Screen;
    int AScans = 0, Flooded = 0;
};

/// The screen on a streaming instrument, with a gate that measures and gives alarms.
struct Station {
    Station() {
        CurrentInstrument().HardwareGeneration = 2;
        Connection.Connect(Simulator.Address());
        if (!WaitUntil([&] { return Connection.IsConnected(); }))
            std::abort();
        for (const Param param : {Param::aSwitch, Param::AlarmSwitchA, Param::MeasValue})
            GetActivePulrec().ChangeParamValue(param, 1);
        Screen.show();
        Listening.emplace(&Records);
        Connection.Link().SetDataStreaming(true);
        if (!WaitUntil([&] { return Records.AScans > 0; }))
            std::abort();
    }
    AppHouse House;
    KeyRouter Keys{qApp};
    RunningSimulator Simulator{{.Generation = 2}};
    CInstrumentConnection Connection;
    CPulrecDlg Screen;
    Counter Records;
    std::optional<ActiveScreenScope> Listening;
};

void Flood(benchmark::State& state, bool shown) {
    Station station;
    if (shown)
        station.Records.Screen = &station.Screen;
    TimeFloods(state, station.Simulator, Messages, station.Records.Flooded);
}
void FloodShown(benchmark::State& state) {
    Flood(state, true);
}
void FloodCounted(benchmark::State& state) {
    Flood(state, false);
}

/// Notes when the A-scan is painted with another gain than before.
struct PictureWatch : QObject {
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Paint)
            PaintedGain = GetActivePulrec().GetParamFloat(Param::Gain);
        return false;
    }
    float PaintedGain = 0;
};

void KeyToPicture(benchmark::State& state) {
    Station station;
    station.Records.Screen = &station.Screen;
    GetActivePulrec().ChangeParamValue(Param::PRF, 5000);
    InstrumentLink().SendDataRate(0, false);
    PictureWatch watch;
    station.Screen.FindControl(1022)->installEventFilter(&watch);
    QElapsedTimer whole;
    whole.start();
    int turn = 0;
    for (auto _ : state) {
        WaitUntil([] { return false; }, 20 + turn % 10); // at any moment between two records
        const float before = GetActivePulrec().GetParamFloat(Param::Gain);
        const Qt::Key key = ++turn % 2 ? Qt::Key_Up : Qt::Key_Down;
        QElapsedTimer time;
        time.start();
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
            QCoreApplication::postEvent(&station.Screen, new QKeyEvent(type, key, {}));
        for (watch.PaintedGain = before; watch.PaintedGain == before;)
            QCoreApplication::processEvents();
        state.SetIterationTime(double(time.nsecsElapsed()) / 1e9);
    }
    state.counters["A-scans/s"] = station.Records.AScans * 1000.0 / double(whole.elapsed());
}

BENCHMARK(FloodShown)->UseManualTime()->Unit(benchmark::kMillisecond)->Repetitions(5);
BENCHMARK(FloodCounted)->UseManualTime()->Unit(benchmark::kMillisecond)->Repetitions(5);
BENCHMARK(KeyToPicture)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(40)
    ->Repetitions(5);

} // namespace

void Measure() {
    RunWithRatios(
        {{"records through the pulser/receiver screen, against counting them", "FloodShown",
          "FloodCounted", 2},
         {"from a key to the new picture, against a frame at 60 Hz", "KeyToPicture", "Frame", 1}});
}
