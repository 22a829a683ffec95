// The live strips while they scan, from prepared messages with A-scans of 1,600 points: two
// channels, four views of one and the FDB scan at the top rate, shown at 1920 x 1080 and 60
// pictures a second; also at the end of the longest scan, and its memory.

#include "aims.h"
#include "app/app_test_support.h"
#include "devtools/samples/sample_inspections.h"
#include "foundation/external_settings.h"
#include "link/encoder_list.h"
#include "model/multi_ascan.h"
#include "peak_memory.h"
#include "processor_time.h"
#include "simulator/running_simulator.h"
#include "simulator/wire.h"
#include "support/recording_instrument.h"
#include "support/wait_until.h"
#include "views/strips/live/live_fdb.h"
#include "views/strips/multi/live_multi_ascan.h"

namespace {

constexpr int TopRate = 5000, PulsesPerMessage = 50, Points = 1600, Longest = 40'000;
constexpr float Step = 0.5F;

template <class Screen>
struct Prepared : Screen {
    void LoadSettings(const CRegistry& key) override {
        Screen::LoadSettings(key);
        StoredRate{this->m_stripKind.Screen.RateKey, this->RateSettings()}.Save(2 * TopRate);
        this->m_parameters.SetTimeBased(false);
        this->m_parameters.ScanLength.SetValue(Longest * Step);
    }
};

enum class Kind { TwoChannels, Fdb, FourViews };

/// Each kind of strip, and each view with half of the wide window.
void SetUpFourViews(const CPulrec& wide) {
    constexpr StripType Types[] = {StripType::Map, StripType::Pe, StripType::Pe, StripType::Tofd};
    ChannelsSettingsManager views;
    SaveNumOfViews(views.Allocate(std::size(Types), ChannelKind::Offline));
    for (int n = 1; const StripType type : Types) {
        CChannelSettingsEntry& view = *views.GetChannel(n);
        StartView(view, wide);
        view.StripType = int(type);
        view.Settings->ChangeParamValue(Param::Range, wide.GetParamFloat(Param::Range) / 2);
        view.Settings->ChangeParamValue(Param::DisplayDelay, 0.5F * float(n++));
        if (type == StripType::Tofd)
            view.Settings->ChangeParamValue(Param::Display, ValueOf(DisplayMode::RF));
        SaveView(view, wide);
    }
}

void Require(const std::function<bool()>& condition) {
    if (!WaitUntil(condition))
        std::abort();
}

/// The longest scan by encoder, begun. Each message is parsed as the link does it.
struct StripScan {
    explicit StripScan(Kind kind) : Expected(kind == Kind::TwoChannels ? 2 : 1, {.Active = true}) {
        Simulator.Order("silence on"); // all records are prepared
        House.connection.Connect(Simulator.Address());
        Require([&] { return House.connection.IsConnected(); });
        CurrentInstrument().HardwareGeneration = 2;
        House.preferences.Increment = 1;
        House.preferences.StripsOrientation = 0;
        Settings.redrawRefreshRate = 60;
        Encoders.Add("Default", 0.1F);
        for (int n = 1; n <= std::ssize(Expected); ++n) {
            CChannelSettingsEntry& entry = *House.channels.GetChannel(n);
            entry.Active = true;
            entry.StripType = int(n == 1 ? StripType::Map : StripType::Pe);
            entry.Settings->SetParamValue(Param::TofdMode, 1);
            SetUpOnPlate(*entry.Settings,
                         {.FileName = {}, .Setup = {}, .Plate = {}, .Range = 59.2F});
            if (kind == Kind::Fdb)
                entry.Settings->ChangeParamValue(Param::Display, ValueOf(DisplayMode::Spectrum));
        }
        if (kind == Kind::FourViews)
            SetUpFourViews(GetActivePulrec());
        PrepareMessage();
        if (kind == Kind::Fdb)
            Screen = std::make_unique<Prepared<CDLG_FDBScan>>();
        else if (kind == Kind::FourViews)
            Screen = std::make_unique<Prepared<CDLG_MAInsp>>();
        else
            Screen = std::make_unique<Prepared<CDLG_MultiStrip>>();
        Screen->resize(1920, 1080);
        Screen->show();
        Screen->OnMessage({MessageId::EncoderList});
        auto& start = Screen->Control<QAbstractButton>(CLiveLineScreen::IdStartStop);
        Require([&] {
            Hear(0);
            return start.isEnabled();
        });
        start.click();
        Require([&] {
            Hear(0);
            return Screen->GetState() == CLiveLineScreen::State::Scanning;
        });
    }
    void PrepareMessage() {
        constexpr uint16_t WithEncoderAndTimes = 0x47;
        PulseSettings pulse = PulseOf(GetActivePulrec());
        pulse.SampleCount = Points;
        Packer message;
        message << WithEncoderAndTimes << uint16_t(PulsesPerMessage) << uint16_t(Expected.size())
                << uint8_t((1 << Expected.size()) - 1);
        for (const ExpectedChannel& channel : Expected)
            message << channel.AScanLogic << uint16_t(Points) << uint8_t(0);
        for (int i = 0; i < PulsesPerMessage; ++i) {
            const RawTraces raw = CSpecimen().Measure(30 + i, pulse, uint64_t(i));
            for (size_t channel = 0; channel < Expected.size(); ++channel)
                message << PackSamples(raw.Maximum) << PackSamples(raw.Minimum);
            message << int32_t(0) << int64_t(i);
        }
        Message = (message << uint8_t(1)).Bytes;
    }
    /// The probe goes so many columns from one pulse to the next.
    void Hear(double columnsPerPulse) {
        if (Parser.ParseDataPacketV2(Record, AsBytes(Message), Expected) != PacketResult::Complete)
            std::abort();
        for (float& position : Record.positions)
            position = float(std::exchange(Column, Column + columnsPerPulse) * Step);
        Screen->OnMessage({MessageId::AScanData, 0, static_cast<const CLinkDataRecord*>(&Record)});
    }
    /// The probe does 500 mm a second. Gives what the longest turn of the event loop takes of the
    /// GUI thread, in seconds.
    double RunAtTopRate(int seconds) {
        const int messages = seconds * TopRate / PulsesPerMessage;
        int heard = 0;
        QElapsedTimer clock;
        QTimer link;
        link.callOnTimeout([&] {
            const auto due = int(clock.elapsed() * TopRate / PulsesPerMessage / 1000);
            MostWaiting = std::max(MostWaiting, due - heard);
            for (; heard < std::min(due, messages); ++heard)
                Hear(0.2);
        });
        link.setTimerType(Qt::PreciseTimer);
        clock.start();
        link.start(1000 * PulsesPerMessage / TopRate);
        double longest = 0;
        while (heard < messages) {
            const double before = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
            longest = std::max(longest, CpuSeconds(CLOCK_THREAD_CPUTIME_ID) - before);
        }
        return longest;
    }

    AppHouse House;
    RunningSimulator Simulator{{.Generation = 2, .ChannelCount = 2}};
    RecordingInstrument Heard; ///< while the simulator is silent
    CZ8M1Settings Settings;
    Provide<CZ8M1Settings> ProvidedSettings{Settings};
    CEncoderList Encoders;
    Provide<CEncoderList> ProvidedEncoders{Encoders};
    std::vector<ExpectedChannel> Expected;
    CDataPacketParser Parser{Encoders};
    QByteArray Message;
    CLinkDataRecord Record;
    std::unique_ptr<CDLG_MultiStrip> Screen;
    double Column = 0;
    int MostWaiting = 0; ///< messages
};

int columnsMissed = 0;
double longestFrame = 0; ///< seconds; of the last run

/// Of all threads, in one second, while the strips scroll.
void AtTopRate(benchmark::State& state, Kind kind, int firstColumn = 0) {
    StripScan scan(kind);
    while (scan.Column < firstColumn)
        scan.Hear(1);
    scan.RunAtTopRate(1);
    for (auto _ : state) {
        const double before = CpuSeconds(CLOCK_PROCESS_CPUTIME_ID);
        longestFrame = scan.RunAtTopRate(2);
        state.SetIterationTime((CpuSeconds(CLOCK_PROCESS_CPUTIME_ID) - before) / 2);
    }
    const StripColumns& columns = *scan.Screen->Inspection().Strips.back().Columns;
    for (int column = 0; column < int(scan.Column); ++column)
        columnsMissed += columns.State(column) != ColumnState::Recorded;
    state.counters["most messages waiting"] = scan.MostWaiting;
}
void TwoChannels(benchmark::State& state) {
    AtTopRate(state, Kind::TwoChannels);
}
void LongestScan(benchmark::State& state) {
    AtTopRate(state, Kind::TwoChannels, Longest - 4000);
}
void FourViews(benchmark::State& state) {
    AtTopRate(state, Kind::FourViews);
}
void Fdb(benchmark::State& state) {
    AtTopRate(state, Kind::Fdb);
}

void RecordLongest() {
    StripScan scan(Kind::TwoChannels);
    while (scan.Column < Longest)
        scan.Hear(1);
    WaitUntil([] { return false; }, 100);
}

#define STRIP_BENCHMARK(name)                                                                      \
    BENCHMARK(name)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(1)->Repetitions(3)
STRIP_BENCHMARK(TwoChannels);
STRIP_BENCHMARK(LongestScan);
STRIP_BENCHMARK(FourViews);
STRIP_BENCHMARK(Fdb);

} // namespace

void Measure() {
    RunWithRatios(
        {{"two channels at the top rate, against one core", "TwoChannels", "OneSecond", 0.33},
         {"the same at the end of the longest scan", "LongestScan", "OneSecond", 0.33},
         {"four views of one at the top rate, against one core", "FourViews", "OneSecond", 0.33},
         {"the FDB scan at the top rate, against one core", "Fdb", "OneSecond", 0.33}});
    ReportAim("its longest frame, against one of 60 Hz", longestFrame * 60, 1);
    ReportAim("columns missed at the top rate", columnsMissed, 0);
    ReportPeak("of the longest scan", PeakMegabytes(RecordLongest),
               size_t(2 * Longest) * Points * 4);
}
