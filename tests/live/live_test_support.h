#pragma once

#include "app/navigation.h"
#include "devtools/samples/sample_inspections.h"
#include "foundation/registry.h"
#include "pulser/pulser_test_support.h"
#include "support/dialog_script.h"
#include "views/bscan/bscan_dialog.h"
#include "views/bscan/bscan_file.h"

#include <QLabel>
#include <QTemporaryDir>

struct LiveCase {
    int16_t Generation = 2;
    bool Imperial = false;
};
inline void PrintTo(const LiveCase& live, std::ostream* out) {
    *out << "generation " << live.Generation << (live.Imperial ? ", inches" : "");
}

/// The live B-scan on the simulated plate, with an operator who works it by keys.
class LiveBScanTest : public testing::TestWithParam<LiveCase> {
protected:
    using State = CBScanDialog::State;
    using Key = InstrumentKey;
    static constexpr int Patience = 30'000;

    void SetUp() override {
        if (GetParam().Imperial) {
            GetAppPreferences().MeasUnit = LengthUnit::Inches;
            House.channels.Allocate(1, ChannelKind::Live);
        }
        LoadScanTypeSettings("BScan");
        SampleInspection sample = SampleInspections().front();
        sample.Setup.Imperial = GetParam().Imperial;
        sample.Range = 50;
        SetUpOnPlate(GetActivePulrec(), sample);
        GetActivePulrec().ChangeParamValue(Param::PRF, 500);
        Choices().WriteFloat("ScanLength", float(280 / Unit()));
        GetAppPreferences().SetDefaultFolder(ScanKind::BScan, Folder.path());
    }
    static CRegistry Choices() { return CRegistry("KAVORN\\PELVISTA\\BScan"); }
    static double Unit() { return GetParam().Imperial ? 25.4 : 1; }

    /// With the rate of an earlier visit, unless it has to measure.
    void Open(bool measure = false) {
        struct Visited : CBScanDialog {
            void StoreRate() const { StoredRate{"BScanInit", RateSettings()}.Save(1600); }
        };
        m_screen.reset();
        m_screen = std::make_unique<Visited>();
        if (!measure)
            static_cast<Visited&>(*m_screen).StoreRate();
        Screen = m_screen.get();
        Screen->SetUp({.Scan = ScanKind::BScan});
        Screen->show();
    }
    [[nodiscard]] bool Reaches(State state) const {
        return WaitUntil([&] { return Screen->GetState() == state; }, Patience);
    }
    bool IsEnabled(int id) const { return Screen->FindControl(id)->isEnabled(); }
    QString Readout(int id) const { return Screen->Control<QLabel>(id).text(); }
    void Press(Key key) const {
        PressKeys(*Screen, {key});
        PulserOperator::Settle();
    }
    void PressWithF10(Key key) const {
        Send(KeyTargetOf(Screen), {MessageId::F10Key, int(key)});
        PulserOperator::Settle();
    }
    void Start() const {
        ASSERT_TRUE(WaitUntil([&] { return IsEnabled(CBScanDialog::IdStartStop); }, Patience));
        Press(Key::F8);
    }
    /// Starts at the plate's edge.
    void BeginScan() {
        Order("probe 0");
        Start();
        ASSERT_TRUE(Reaches(State::Scanning));
    }
    /// Until the screen says that the probe is there.
    void MoveTo(int millimetres, int speed = 150) {
        Order(QString("move %1 %2").arg(speed).arg(millimetres));
        const QString there = GetParam().Imperial
                                  ? QString::asprintf("L = %.2f in", millimetres / Unit())
                                  : QString("L = %1 mm").arg(millimetres);
        ASSERT_TRUE(WaitUntil([&] { return Readout(CBScanDialog::IdLength) == there; }, Patience));
    }
    /// Under the proposed name, after `script` has answered what comes first.
    QString Save(DialogScript& script) {
        const QString path = Folder.filePath(QString::asprintf("BS%06d.lbsi", ++m_saved));
        script.ChooseFile();
        Press(Key::F12);
        EXPECT_TRUE(WaitUntil(
            [&] { return QFile::exists(path) && !QApplication::activeModalWidget(); }, Patience));
        return path;
    }
    std::unique_ptr<BScanData> SaveAndRead() {
        DialogScript script;
        JobContext job;
        return OpenInspection(Save(script), job).Data;
    }
    void Order(const QString& order) { Instrument.Simulator.Order(order); }

    QTemporaryDir Folder;
    AppHouse House;
    KeyRouter Router{qApp};
    ConnectedInstrument Instrument{{.Generation = GetParam().Generation}};
    CBScanDialog* Screen = nullptr;

    void TearDown() override { m_screen.reset(); }

private:
    std::unique_ptr<CBScanDialog> m_screen;
    int m_saved = 0;
};
