#pragma once

#include "app/app_test_support.h"
#include "devtools/samples/sample_inspections.h"
#include "foundation/registry.h"
#include "support/connected_instrument.h"
#include "support/dialog_script.h"
#include "support/live_case.h"
#include "support/start_scan.h"
#include "views/strips/live/live_fdb.h"
#include "views/strips/strip_kinds.h"

#include <QLabel>
#include <QTemporaryDir>

/// Two probes on the simulated plate, the second 20 mm ahead, and an operator at the keys.
struct StripsDesk {
    using State = CLiveLineScreen::State;
    using Key = InstrumentKey;
    static constexpr int Patience = 30'000;

    explicit StripsDesk(const LiveCase& live, const CSpecimen::Shape& plate = {})
        : Case(live), Instrument({.Generation = Case.Generation,
                                  .ChannelCount = 2,
                                  .ProbeOffsets = {{2, 20}},
                                  .Plate = plate,
                                  .With = live.With}) {
        if (Case.Imperial)
            GetAppPreferences().MeasUnit = LengthUnit::Inches;
        GetAppPreferences().Increment = 2;
        GetAppPreferences().StripsOrientation = 0;
        House.channels.Allocate(2, ChannelKind::Live);
        for (const int n : {1, 2}) {
            CChannelSettingsEntry& entry = *House.channels.GetChannel(n);
            SetUpOnPlate(*entry.Settings, {.FileName = {},
                                           .Setup = {.Imperial = Case.Imperial},
                                           .Plate = {},
                                           .Range = 25,
                                           .GateEnd = 11.3F}); // only flaws are in the gate
            entry.Settings->ChangeParamValue(Param::PRF, 500);
            entry.StripType = int(n == 1 ? StripType::Map : StripType::Pe);
            entry.Offset = n == 1 ? 0 : float(20 / Unit());
            entry.Active = true;
        }
        for (const char* kind : {"MultiStrip", "FDBScan"})
            Choices(kind).WriteInt("IsTimeMode", 0);
        GetAppPreferences().SetDefaultFolder(ScanStage::MultiStrip, Folder.path());
    }

    static CRegistry Choices(const char* kind = "MultiStrip") {
        return CRegistry(QString("KAVORN\\PELVISTA\\") + kind);
    }
    double Unit() const { return Case.Imperial ? 25.4 : 1; }
    static void ByTime() {
        Choices().WriteInt("IsTimeMode", 1);
        Choices().WriteFloat("TimeOut", 0);
    }
    void FireSlowly() {
        for (const int n : {1, 2})
            House.channels.GetChannelSettings(n)->ChangeParamValue(Param::PRF, 100);
    }
    void SetUpForSpectra() const {
        CPulrec& channel = GetActivePulrec();
        channel.SetParamValue(Param::TofdMode, 1);
        channel.SetParamValue(Param::Range, float(20 / Unit()));
        channel.SetParamValue(Param::DisplayDelay, 0.5); // behind the pulse itself
        channel.SetChoice(DisplayMode::Spectrum);
        channel.UpdateFftLimits();
        channel.ChangeParamValue(Param::HighFFT, 10);
        channel.ChangeParamValue(Param::LowFFT, 1);
    }

    /// With the rate of an earlier visit, unless it has to measure.
    template <class Kind = CDLG_MultiStrip>
    void Open(bool visited = true) {
        struct Visited : Kind {
            void LoadSettings(const CRegistry& key) override {
                Kind::LoadSettings(key);
                StoredRate{this->m_stripKind.Screen.RateKey, this->RateSettings()}.Save(1600);
            }
        };
        Screen.reset();
        const bool areActive[] = {House.channels.GetChannel(1)->Active,
                                  House.channels.GetChannel(2)->Active};
        // Only channels that are sent from now on are in use.
        Instrument.CalibrateForLineScan(std::derived_from<Kind, CDLG_FDBScan>
                                            ? CalibrationFile::FDBScan
                                            : CalibrationFile::MultiAScan);
        for (const int n : {1, 2}) // as the set-up of two channels does behind the menus
            House.channels.GetChannel(n)->Active = areActive[n - 1];
        Screen = visited ? std::make_unique<Visited>() : std::make_unique<Kind>();
        Screen->SetUp({.Scan = ScanStage::MultiStrip});
        Screen->show();
    }
    [[nodiscard]] bool Reaches(State state) const {
        return WaitUntil([&] { return Screen->GetState() == state; }, Patience);
    }
    bool IsEnabled(int id) const { return Screen->FindControl(id)->isEnabled(); }
    Strip& StripAt(int strip) const { return Screen->Inspection().Strips[size_t(strip)]; }
    void Press(Key key) const {
        PressKeys(*Screen, {key});
        QCoreApplication::processEvents();
    }
    void Order(const QString& order) { Instrument.Simulator.Order(order); }
    void BeginScan(int silence = 0) {
        ASSERT_TRUE(WaitUntil([&] { return IsEnabled(CLiveLineScreen::IdStartStop); }, Patience));
        Order("probe 0");
        Order("roll 60");                     // on the way there
        ASSERT_TRUE(Instrument.IsHeardOut()); // else "No data" may stand there, and take the key
        Instrument.FallSilent(silence);
        ASSERT_TRUE(StartScan(*Screen));
        ASSERT_TRUE(Reaches(State::Scanning));
    }
    /// A record with an A-scan in the middle of each column on the way, however busy the machine.
    void Sweep(int from, int to, int stride = 1, double placeInColumn = 0.5) {
        QString order = "record";
        const double step = Screen->Inspection().Step * Unit();
        for (int column = from; column != to + stride; column += stride)
            order += QString(" %1").arg((column + placeInColumn) * step);
        Order(order);
        const QString there = QString::number(to * step / Unit(), 'f', Case.Imperial ? 2 : 1);
        ASSERT_TRUE(WaitUntil([&] { return Position().contains(' ' + there); }, Patience))
            << Position().toStdString();
    }
    QString Position() const { return Screen->Control<QLabel>(CLiveLineScreen::IdLength).text(); }
    /// Under the proposed name, which has to be this one.
    QString Save(const char* name) const {
        DialogScript script;
        script.ChooseFile();
        Press(Key::F12);
        const QString path = Folder.filePath(name);
        EXPECT_TRUE(WaitUntil(
            [&] { return QFile::exists(path) && !QApplication::activeModalWidget(); }, Patience));
        return path;
    }
    std::unique_ptr<StripInspection> SaveAndRead(const char* name = "MSS00001.lmss",
                                                 const StripFileFormat& format = MultiStripFormat) {
        JobContext job;
        return OpenStripFile(Save(name), format, job).Data;
    }
    /// What was drawn piece by piece while it was recorded.
    void ExpectSamePicture(const StripInspection& saved) const {
        for (int i = 0; i < std::ssize(saved.Strips); ++i) {
            CCTL_AScanStrip& shown = Screen->Chart().StripAt(i);
            EXPECT_TRUE(shown.Picture() == DrawStripColumns(saved.Strips[size_t(i)], saved.Coloring,
                                                            shown.Geometry(),
                                                            shown.GetStripThickness()))
                << "strip " << i;
        }
    }
    /// Runs `cause`, and answers the one message box that follows.
    void ExpectMessage(
        Text text, const std::function<void()>& cause,
        const std::function<void()>& meanwhile = [] {}) {
        bool told = false;
        DialogScript script;
        script.In<CNoticeBox>([&](CNoticeBox& box) {
            const auto held = script.Hold();
            EXPECT_EQ(box.Content().Text, LangText(text));
            meanwhile();
            told = true;
            PressButton(box, 0);
        });
        cause();
        EXPECT_TRUE(WaitUntil([&] { return told; }, Patience));
    }
    static QString TextOf(const QWidget& box) {
        QString text;
        for (const QLabel* label : box.findChildren<QLabel*>())
            text += label->text();
        return text;
    }

    const LiveCase Case;
    QTemporaryDir Folder;
    AppHouse House;
    KeyRouter Router{qApp};
    ConnectedInstrument Instrument;
    std::unique_ptr<CDLG_MultiStrip> Screen;
};
