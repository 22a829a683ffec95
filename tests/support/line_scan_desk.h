#pragma once

#include "devtools/samples/sample_inspections.h"
#include "foundation/language.h"
#include "foundation/registry.h"
#include "pulser/pulser_test_support.h"
#include "support/dialog_script.h"
#include "support/full_disk.h"
#include "support/live_case.h"
#include "support/start_scan.h"
#include "views/bscan/bscan_file.h"
#include "views/bscan/live_bscan.h"

#include <QLabel>
#include <QTemporaryDir>

/// A screen that records one channel along a line, on the simulated instrument, with an operator
/// who works it by keys.
template <class LiveScreen>
class LineScanDesk {
public:
    using State = CLiveLineScreen::State;
    using Key = InstrumentKey;
    static constexpr int Patience = 30'000;

    /// The names of its settings, and of its files with their number.
    LineScanDesk(const LiveCase& live, ScanStage kind, const char* name, const char* file)
        : Case(live), m_kind(kind), m_name(name), m_file(file) {
        if (Case.Imperial) {
            GetAppPreferences().MeasUnit = LengthUnit::Inches;
            House.channels.Allocate(1, ChannelKind::Live);
        }
        LoadScanTypeSettings(name);
        GetAppPreferences().SetDefaultFolder(kind, Folder.path());
        Instrument.CalibrateForLineScan(kind == ScanStage::Tofd ? CalibrationFile::Tofd
                                                                : CalibrationFile::BScan);
    }
    CRegistry Choices() const { return CRegistry("KAVORN\\PELVISTA\\" + m_name); }
    double Unit() const { return Case.Imperial ? 25.4 : 1; }

    /// With the rate of an earlier visit, unless it has to measure.
    void Open(bool measure = false) {
        m_screen.reset();
        m_screen = std::make_unique<Visited>();
        if (!measure)
            m_screen->StoreRate(m_name + "Init");
        Screen = m_screen.get();
        Screen->SetUp({.Scan = m_kind});
        Screen->show();
    }
    void Close() {
        m_screen.reset();
        Screen = nullptr;
    }
    [[nodiscard]] bool Reaches(State state) const {
        return WaitUntil([&] { return Screen->GetState() == state; }, Patience);
    }
    bool IsEnabled(int id) const { return Screen->FindControl(id)->isEnabled(); }
    QString Readout(int id) const { return Screen->template Control<QLabel>(id).text(); }
    void Press(Key key) const {
        PressKeys(*Screen, {key});
        PulserOperator::Settle();
    }
    void PressWithF10(Key key) const {
        Send(KeyTargetOf(Screen), {MessageId::F10Key, int(key)});
        PulserOperator::Settle();
    }
    void Start() const { ASSERT_TRUE(StartScan(*Screen)); }
    /// Starts at the specimen's edge, and so many milliseconds before the instrument hears again.
    void BeginScan(int silence = 0) {
        ASSERT_TRUE(WaitUntil([&] { return IsEnabled(LiveScreen::IdStartStop); }, Patience));
        Order("probe 0");
        Order("roll 60"); // on the way there
        m_probe = 0;
        ASSERT_TRUE(Instrument.IsHeardOut()); // else "No data" may stand there, and take the key
        Instrument.FallSilent(silence);
        Start();
        ASSERT_TRUE(Reaches(State::Scanning));
    }
    /// In steps, each until the screen has seen the probe there. So no gap is left where a busy
    /// machine is late; but it may fill a whole step with one A-scan.
    void MoveTo(int millimetres, int speed = 150, int step = 8) {
        while (m_probe != millimetres) {
            m_probe += std::clamp(millimetres - m_probe, -step, step);
            Order(QString("move %1 %2").arg(speed).arg(m_probe));
            ASSERT_TRUE(HasSeenProbeAt(m_probe)) << m_probe;
        }
    }
    /// Waits for it.
    [[nodiscard]] bool HasSeenProbeAt(int millimetres) const {
        const double counted = millimetres * WayFactor + 0.0; // never "-0"
        const QString there = Case.Imperial ? QString::asprintf("L = %.2f in", counted / Unit())
                                            : QString("L = %1 mm").arg(counted);
        return WaitUntil([&] { return Readout(LiveScreen::IdLength) == there; }, Patience);
    }
    /// Where on the specimen a scan by time begins that newer hardware records of a probe with an
    /// even speed.
    double ZeroOfPass() {
        constexpr int64_t later = 5'000'000; // the hand may have begun after the scan
        const LineAcquisition& scan = m_screen->Acquisition();
        return Instrument.Simulator.Ask([&](const auto& instrument) {
            return instrument.ProbePositionAt(scan.StartStamp() + later) -
                   scan.Setup.Speed() * later / 1e6;
        });
    }
    /// Under the proposed name, after `script` has answered what comes first.
    QString Save(DialogScript& script) {
        const QString path = Folder.filePath(QString::asprintf(m_file, ++m_saved));
        script.ChooseFile();
        Press(Key::F12);
        EXPECT_TRUE(WaitUntil(
            [&] { return QFile::exists(path) && !QApplication::activeModalWidget(); }, Patience));
        return path;
    }
    /// When the operator tries to save on one.
    [[nodiscard]] bool TellsAFullDisk() const {
        const FullDisk full(20'000);
        QString told;
        DialogScript script;
        script.ChooseFile().In<CNoticeBox>([&](CNoticeBox& box) {
            told = box.Content().Text;
            PressButton(box, 0);
        });
        Press(Key::F12);
        return WaitUntil([&] { return told == LangText(Text::FileNotSaved); }, Patience);
    }
    bool IsMenuItemEnabled(Text text) const {
        for (const QAction* action : Screen->template findChildren<QAction*>())
            if (action->text().startsWith(LangText(text)))
                return action->isEnabled();
        return false;
    }
    void Order(const QString& order) { Instrument.Simulator.Order(order); }

    const LiveCase Case;
    double WayFactor = 1; ///< what the encoder makes of a millimetre
    QTemporaryDir Folder;
    AppHouse House;
    KeyRouter Router{qApp};
    ConnectedInstrument Instrument{{.Generation = Case.Generation, .With = Case.With}};
    LiveScreen* Screen = nullptr;

private:
    struct Visited : LiveScreen {
        using LiveScreen::Acquisition;
        void StoreRate(const QString& key) const {
            StoredRate{key, this->RateSettings()}.Save(1600);
        }
    };

    const ScanStage m_kind;
    const QString m_name;
    const char* const m_file;
    std::unique_ptr<Visited> m_screen;
    int m_saved = 0;
    int m_probe = 0; ///< where it is, in millimetres
};

struct BScanDesk : LineScanDesk<CBScanDialog> {
    explicit BScanDesk(const LiveCase& live)
        : LineScanDesk(live, ScanStage::BScan, "BScan", "BS%06d.lbsi") {
        SampleInspection sample = SampleInspections().front();
        sample.Setup.Imperial = Case.Imperial;
        sample.Range = 50;
        SetUpOnPlate(GetActivePulrec(), sample);
        GetActivePulrec().ChangeParamValue(Param::PRF, 500);
        Choices().WriteFloat("ScanLength", float(280 / Unit()));
    }
    std::unique_ptr<BScanData> SaveAndRead() {
        DialogScript script;
        JobContext job;
        return OpenInspection(Save(script), job).Data;
    }
};
