#include "model/template_data.h"
#include "pulser/pulser_test_support.h"
#include "setup/pulser/dgs_panel.h"
#include "setup/pulser/readiness.h"

#include <QTemporaryDir>

namespace {

using Arrangement = void (*)(CPulrec& channel, ScreenState& screen);

/// "hidden", "off" or "on", and "latched" behind it.
std::string WordsFor(const ButtonState& state) {
    if (!state.Visible)
        return "hidden";
    return std::string(state.Enabled ? "on" : "off") + (state.Latched ? " latched" : "");
}

void OpenTemplateOfTwoCurves(CPulrec& channel) {
    channel.TemplateData = std::make_unique<CTemplateData>(channel);
    channel.TemplateData->Entries.assign(2, CSingleTemplateData());
    channel.TemplateMode = true;
}

void ViewGateBehindWater(CPulrec& channel, int generation) {
    CurrentInstrument().HardwareGeneration = generation;
    channel.SetParamValue(Param::IEActive, 1);
    channel.SetGateAView(true);
}

} // namespace

TEST(PulserButtons, FollowChannelModePageAndPopup) {
    using enum PulserButton;
    const struct {
        const char* Situation;
        Arrangement Arrange;
        std::vector<std::pair<PulserButton, const char*>> Expected;
    } cases[] = {
        {"live, first page",
         [](CPulrec&, ScreenState&) {},
         {{InterfaceGate, "on"},
          {FiringLevel, "off"},
          {GainA, "on"},
          {GainB, "off"},
          {ViewA, "on"},
          {ViewB, "off"},
          {Dgs, "on"},
          {Next, "on"},
          {Curve1, "hidden"},
          {SpectrumMode, "hidden"},
          {Define, "hidden"},
          {DgsClose, "hidden"},
          {Gps, "off"}}},
        {"before the first record",
         [](CPulrec&, ScreenState& s) { s.HasData = false; },
         {{Next, "off"}, {StandardLevel, "off"}, {Save, "on"}}},
        {"the pulser's page, its popup open",
         [](CPulrec& c, ScreenState& s) {
             c.SelectPage(CPulrec::PulserPage);
             s.Popup = CParamPopup::Kind::FiringLevel;
             c.SetPRFEnabled(false);
         },
         {{InterfaceGate, "off"}, {FiringLevel, "off"}, {PrfLock, "on latched"}}},
        {"a dual probe",
         [](CPulrec& c, ScreenState&) { c.SetParamValue(Param::PulserMode, 1); },
         {{Dgs, "off"}}},
        {"a gate shorter than a microsecond",
         [](CPulrec& c, ScreenState&) { c.SetParamValue(Param::aWidth, 2.9F); },
         {{ViewA, "off"}}},
        {"a gate view",
         [](CPulrec& c, ScreenState&) { c.SetGateAView(true); },
         {{ViewA, "on latched"}, {InterfaceGate, "off"}}},
        {"the spectrum",
         [](CPulrec& c, ScreenState&) { c.SetChoice(DisplayMode::Spectrum); },
         {{GainA, "hidden"}, {SpectrumAveraging, "on"}, {NextPage, "off"}, {Dgs, "off"}}},
        {"the logarithmic display",
         [](CPulrec& c, ScreenState&) {
             c.SetChoice(DisplayMode::Logarithmic);
             c.SelectPage(CPulrec::ReceiverPage);
         },
         {{Reference, "off"}, {GainA, "off"}}},
        {"recording points",
         [](CPulrec& c, ScreenState&) {
             c.ChangeParamValue(Param::DACMode, ValueOf(DacMode::Recording));
             c.SelectPage(CPulrec::DacPage);
         },
         {{Save, "off"},
          {Open, "off"},
          {Next, "off"},
          {Dgs, "off"},
          {Dbmm, "on"},
          {Curve1, "off"},
          {DacLock, "off"},
          {Averaging, "off"},
          {OffsetUp, "hidden"}}},
        {"recording dB/mm",
         [](CPulrec& c, ScreenState&) {
             c.SetChoice(DacMode::Recording);
             c.ChangeParamValue(Param::DBMM, 0.1F);
             c.SelectPage(CPulrec::DacPage);
         },
         {{Dbmm, "on latched"}, {DacLock, "off"}, {OffsetUp, "on"}, {OffsetZero, "hidden"}}},
        {"a curve, its second slider chosen",
         [](CPulrec& c, ScreenState& s) {
             c.SetChoice(DacMode::Curve);
             c.SelectPage(CPulrec::DacPage);
             s.SelectedCurve = 1;
         },
         {{Curve1, "on"}, {Curve2, "on latched"}, {Dbmm, "off"}}},
        {"API in peak hold",
         [](CPulrec& c, ScreenState& s) {
             s.ApiMode = true;
             c.SetFreezeMode(FreezeMode::PeakHold);
         },
         {{Api, "on latched"}, {Define, "on"}, {Evaluate, "off"}}},
        {"API with a factor",
         [](CPulrec& c, ScreenState& s) {
             s.ApiMode = true;
             c.SetFreezeMode(FreezeMode::PeakHold);
             c.At(Param::APIK).ForceValue(1.5F);
         },
         {{Define, "on"}, {Evaluate, "on"}}},
        {"API on a running A-scan",
         [](CPulrec&, ScreenState& s) { s.ApiMode = true; },
         {{Define, "off"}}},
        {"a template",
         [](CPulrec& c, ScreenState&) { OpenTemplateOfTwoCurves(c); },
         {{Template2, "on"},
          {Template3, "hidden"},
          {OffsetUp, "off"},
          {Api, "off"},
          {GainA, "on"}}},
        {"the DGS panel with its gain",
         [](CPulrec& c, ScreenState& s) {
             c.DgsPanelOpen = true;
             s.Dgs = DgsStage::Computed;
         },
         {{Close, "hidden"},
          {Api, "hidden"},
          {DgsBlockGain, "off"},
          {DgsModify, "on"},
          {DgsApply, "on"},
          {DgsClose, "on"}}},
        {"DGS applied",
         [](CPulrec& c, ScreenState&) { c.DgsApplied = true; },
         {{InterfaceGate, "off"}, {GainA, "off"}, {Dgs, "on"}}},
        {"a settings file",
         [](CPulrec&, ScreenState& s) { s.Source = ChannelSource::File; },
         {{Freeze, "off"},
          {Open, "off"},
          {Next, "off"},
          {Save, "on"},
          {Print, "on"},
          {ViewA, "off"},
          {InterfaceGate, "off"},
          {Averaging, "off"},
          {GainA, "on"}}},
        {"a template's file",
         [](CPulrec& c, ScreenState& s) {
             OpenTemplateOfTwoCurves(c);
             s.Source = ChannelSource::File;
             s.TemplateFile = true;
         },
         {{Save, "off"}, {GainA, "off"}, {Template1, "hidden"}}},
        {"a template's file of spectra",
         [](CPulrec& c, ScreenState& s) {
             c.SetChoice(DisplayMode::Spectrum);
             s.Source = ChannelSource::File;
             s.TemplateFile = true;
         },
         {{SpectrumMode, "off"}}},
        {"a recorded spectrum, though a template was open before the scan",
         [](CPulrec& c, ScreenState& s) {
             const QTemporaryDir folder;
             CTemplateData(c).SaveFile(folder.filePath("plate.prmt"));
             c.OpenTemplate(folder.filePath("plate.prmt"));
             c.SetTemplateMode(false);
             c.SetChoice(DisplayMode::Spectrum);
             c.Recorded = true;
             s.Source = ChannelSource::Recording;
         },
         {{SpectrumMode, "on"}}},
        {"a recording",
         [](CPulrec& c, ScreenState& s) {
             s.Source = ChannelSource::Recording;
             c.StandardLevelOn = true;
         },
         {{Next, "on"}, {StandardLevel, "off latched"}}},
    };
    AppHouse house;
    for (const auto& [situation, arrange, expected] : cases) {
        CPulrec channel;
        SetUpForPlate(channel);
        channel.SelectPage(CPulrec::BasicsPage);
        ScreenState screen{.HasData = true};
        arrange(channel, screen);
        for (const auto& [button, words] : expected)
            EXPECT_EQ(WordsFor(StateOf(button, channel, screen)), words)
                << situation << ", button " << int(button);
    }
}

TEST(Readiness, NamesEveryUnmetCondition) {
    constexpr unsigned All = 0x7FFF & ~(Needs::RFDisplay | Needs::Spectrum);
    const struct {
        unsigned Conditions;
        void (*Arrange)(CPulrec&, ScannerStatus&);
        std::vector<int> Reasons;
    } cases[] = {
        {All, [](CPulrec&, ScannerStatus&) {}, {}},
        {0x6, [](CPulrec& c, ScannerStatus&) { c.SetChoice(DisplayMode::Spectrum); }, {521, 185}},
        {0xC, [](CPulrec& c, ScannerStatus&) { c.SetChoice(DisplayMode::Logarithmic); }, {354}},
        {0x4040, [](CPulrec&, ScannerStatus&) {}, {839, 234}},
        {0x1, [](CPulrec& c, ScannerStatus&) { c.SetParamValue(Param::aSwitch, 0); }, {187}},
        {0x100, [](CPulrec& c, ScannerStatus&) { c.SetParamValue(Param::aSwitch, 0); }, {}},
        {0x100, [](CPulrec& c, ScannerStatus&) { c.SetParamValue(Param::aStart, 39); }, {187}},
        {All, [](CPulrec& c, ScannerStatus&) { c.SetParamValue(Param::aWidth, 0); }, {533}},
        {0x200, [](CPulrec& c, ScannerStatus&) { c.StandardLevelOn = true; }, {}},
        {All,
         [](CPulrec& c, ScannerStatus&) {
             c.StandardLevelOn = true;
             c.SetParamValue(Param::Angle, 45);
         },
         {186, 640, 641}},
        {All, [](CPulrec& c, ScannerStatus&) { c.SetParamValue(Param::IEActive, 1); }, {816}},
        {All, [](CPulrec& c, ScannerStatus&) { c.SetGateAView(true); }, {817}},
        {0x8000, [](CPulrec& c, ScannerStatus&) { c.SetGateAView(true); }, {}},
        {0x8000, [](CPulrec& c, ScannerStatus&) { ViewGateBehindWater(c, 2); }, {817}},
        {0x8000, [](CPulrec& c, ScannerStatus&) { ViewGateBehindWater(c, 1); }, {817}},
        {All, [](CPulrec&, ScannerStatus& s) { s = {}; }, {516, 670}},
        {All, [](CPulrec&, ScannerStatus& s) { s.MotorProgram = false; }, {696}},
    };
    AppHouse house;
    for (const auto& [conditions, arrange, expected] : cases) {
        CPulrec channel;
        SetUpForPlate(channel);
        ScannerStatus scanner{true, true, true};
        arrange(channel, scanner);
        std::vector<int> reasons;
        for (const Text reason : UnmetConditions(conditions, channel, scanner))
            reasons.push_back(int(reason));
        EXPECT_EQ(reasons, expected) << std::hex << conditions;
    }
}

TEST(DgsPanel, NamesTheBlockByTheRange) {
    AppHouse house;
    const auto words = [](float range, float correction) {
        const BlockCorrection face = BlockCorrectionOf(range, correction);
        return QStringList{face.Block, face.Index, face.Value}.join(u'|').toStdString();
    };
    EXPECT_EQ(words(199, 0.05F), "K2|K2|0 dB");
    EXPECT_EQ(words(200, 2.5F), "K1|K1(1,5)|+2.5 dB");
    EXPECT_EQ(words(299, -1), "K1|K1(1,5)|-1 dB");
    EXPECT_EQ(words(300, 3), "K1|K1|+3 dB");
}
