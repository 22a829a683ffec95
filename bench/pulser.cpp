// The pulser/receiver screen while 5,000 A-scans a second arrive, the most that an instrument
// sends: their share of a core, and the time from a key to the new picture.

#include "aims.h"
#include "app/app_test_support.h"
#include "link/active_screen.h"
#include "link/instrument_connection.h"
#include "setup/pulser/pulrec_dlg.h"
#include "simulator_work.h"
#include "support/wait_until.h"

#include <QKeyEvent>

namespace {

/// Counts what passes on its way to the screen.
struct Counter : MessageTarget {
    intptr_t OnMessage(const Message& message) override {
        if (message.id == MessageId::AScanData)
            AScans += int((*message.Data<const CLinkDataRecord*>())->channels[0].scans.size());
        return Send(Screen, message);
    }
    TargetRef Screen;
    int AScans = 0;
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
        GetActivePulrec().ChangeParamValue(Param::PRF, 5000);
        Screen.show();
        Records.Screen = &Screen;
        Listening.emplace(&Records);
        Connection.Link().SetDataStreaming(true);
        Connection.Link().SendDataRate(0, false);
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

void ProcessorTime(benchmark::State& state) {
    Station station;
    for (auto _ : state) {
        station.Records.AScans = 0;
        state.SetIterationTime(WorkOfOneSecond(station.Simulator));
    }
    state.counters["A-scans/s"] = station.Records.AScans;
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

BENCHMARK(ProcessorTime)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(3);
BENCHMARK(KeyToPicture)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(40)
    ->Repetitions(5);

} // namespace

void Measure() {
    RunWithRatios(
        {{"5,000 A-scans a second, against one core", "ProcessorTime", "OneSecond", 0.25},
         {"from a key to the new picture, against a frame at 60 Hz", "KeyToPicture", "Frame", 1}});
}
