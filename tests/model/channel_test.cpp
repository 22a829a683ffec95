#include "foundation/language.h"
#include "model/channel/pulrec.h"
#include "model/preferences.h"
#include "support/recording_instrument.h"
#include "support/set_params.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;
using enum Param;

namespace {

using Values = std::vector<Setting>;

class Messages : public MessageTarget {
public:
    intptr_t OnMessage(const Message& message) override {
        received.emplace_back(message.id, message.code);
        return 0;
    }
    std::vector<std::pair<MessageId, int>> received;
};

/// Shows what it was told to show, and nothing else.
class PageReader : public IPageView {
public:
    explicit PageReader(CPulrec& channel) : m_channel(channel) { channel.PageView = this; }
    void ShowSlots(int first, int end) override {
        for (int slot = first; slot < end; ++slot)
            Shown[size_t(slot)] = m_channel.PageParam(m_channel.CurrentPage(), slot);
    }
    std::array<Param, CPulrec::PageSlots> Shown{};

private:
    CPulrec& m_channel;
};

TEST(Channel, OnlyALiveOneTalksToTheInstrument) {
    RecordingInstrument instrument;
    CPulrec offline;
    EXPECT_THAT(instrument.Take(), IsEmpty());

    CPulrec live(ChannelKind::Live);
    const auto defaults = instrument.Take();
    EXPECT_EQ(defaults[0], "0=0");
    EXPECT_THAT(defaults, Contains("4=30"));
    EXPECT_THAT(defaults, Not(Contains(StartsWith("17=")))) << "ProbeDelay stays here";
    live.SendAllParams();
    EXPECT_THAT(instrument.Take(), ElementsAre("channel 2160"));

    // A scratch copy, for a reader or an evaluation.
    Set(live, {{Gain, 50}});
    instrument.Take();
    offline.CopyFrom(live);
    Set(offline, {{Gain, 60}});
    offline.SetFreezeMode(FreezeMode::Frozen);
    offline.SendAllParams();
    EXPECT_THAT(instrument.Take(), IsEmpty());
    EXPECT_EQ(live.GetParamFloat(Gain), 50);

    // Recorded data shown in a live channel.
    offline.Recorded = true;
    live.CopyFrom(offline);
    instrument.Take();
    Set(live, {{Gain, 40}});
    EXPECT_THAT(instrument.Take(), ElementsAre("4=40"));
    live.Recorded = true;
    Set(live, {{Gain, 45}});
    EXPECT_THAT(instrument.Take(), IsEmpty());
    live.Recorded = false;
    instrument.Connected = false;
    Set(live, {{Gain, 45}});
    EXPECT_THAT(instrument.Take(), IsEmpty());
}

TEST(Channel, CopiesStandAlone) {
    CPulrec source, copy;
    const std::vector<int16_t> trace(400, 9);
    source.SetCurrentAScanFromArrays(trace, trace);
    source.At(Range).SetStepIndex(5);
    source.At(IEStart).SetMax(7);
    source.At(Curve1).SetValue(3);
    source.At(Curve1).Cover(0);
    copy.CopyFrom(source);
    source.CurrentAScan().Reset();
    EXPECT_EQ(copy.CurrentAScan().GetSamples().size(), 400);
    EXPECT_EQ(copy.At(Range).StepIndex(), 5);
    EXPECT_EQ(copy.At(IEStart).Max(), 7);
    EXPECT_EQ(copy.At(Curve1).GetValue(), 0);
    EXPECT_EQ(copy.At(Curve1).OwnValue(), 3);
}

TEST(Channel, FollowsTheUnitAndTheInstrument) {
    CAppPreferences& preferences = GetAppPreferences();
    preferences.MeasUnit = LengthUnit::Inches;
    CPulrec channel;
    preferences.MeasUnit = LengthUnit::Millimetres;
    EXPECT_EQ(channel.At(Range).FormatValue(), QStringLiteral("3.937"));
    Set(channel, {{Range, 12.345F}});
    EXPECT_EQ(channel.At(Range).FormatValue(), QStringLiteral("12.345"));

    InstrumentInfo info;
    info.HardwareType = 9;
    const Provide<InstrumentInfo> provide(info);
    channel.DefineParams();
    EXPECT_EQ(channel.GetParamFloat(Range), 100);
    EXPECT_EQ(channel.At(PulseWidth).Items().size(), 1992);
    EXPECT_EQ(channel.At(PulseWidth).Items()[2].trimmed(), QStringLiteral("50"));
    EXPECT_EQ(channel.At(LowCut).Max(), 9.99F);
    info.HardwareType = 10;
    channel.DefineParam(PulseShape);
    EXPECT_EQ(channel.At(PulseShape).Items().size(), 3);
}

TEST(Channel, InAnotherUnitStartsLiveWithTheWholeSpectrum) {
    RecordingInstrument instrument;
    CPulrec channel(ChannelKind::Live);
    const float wholeSpectrum = channel.GetParamFloat(HighFFT);
    channel.ChangeParamValue(IEActive, 1);
    channel.SetFreezeMode(FreezeMode::Frozen);
    instrument.Take();
    GetAppPreferences().MeasUnit = LengthUnit::Inches;
    channel.ApplyAppSettings();
    GetAppPreferences().MeasUnit = LengthUnit::Millimetres;
    EXPECT_EQ(channel.Freeze, FreezeMode::Live);
    EXPECT_THAT(instrument.Take(), Contains("100=0"));
    EXPECT_EQ(channel.GetParamFloat(HighFFT), wholeSpectrum);
}

TEST(Channel, ReadsAndWritesParametersByNumber) {
    CPulrec channel;
    EXPECT_EQ(channel.GetParamInt(Param(64)), -1);
    EXPECT_EQ(channel.GetParamFloat(None), -1);
    channel.Freeze = FreezeMode::PeakHold;
    EXPECT_EQ(channel.GetParamInt(FreezeState), 2);
    Set(channel, {{DisplayDelay, -2.5F}, {Thickness, 33}, {Param(64), 1}});
    EXPECT_EQ(channel.GetParamInt(DisplayDelay), -3);
    EXPECT_EQ(channel.GetParamInt(Thickness), 33);
    EXPECT_FALSE(channel.At(Thickness).IsEnabled()) << "set, and still not for the operator";
    channel.ApplyParamChanges();
    channel.MarkParamChanged(Tuning);
    channel.MarkParamChanged(APIK);
    EXPECT_FALSE(channel.IsAnyParamChanged({Tuning, Gain}));
    EXPECT_TRUE(channel.IsAnyParamChanged({Tuning, APIK}));
}

TEST(Pages, TellWhichParametersStandOnThem) {
    CPulrec channel;
    const PageReader page(channel);
    const auto shown = [&] { return page.Shown; };
    channel.SelectPage(6);
    EXPECT_THAT(shown(), ElementsAre(Gain, DACMode, aStart, DACPoints, None));
    channel.SelectPage(5);
    EXPECT_THAT(shown(), ElementsAre(Gain, Range, AlarmSwitchA, AlarmLogicA, SetupGate));
    channel.StepParamUp(SetupGate);
    EXPECT_THAT(shown(), ElementsAre(Gain, Range, AlarmSwitchB, AlarmLogicB, SetupGate));
    channel.ResetToDefaults(); // gate A again
    EXPECT_THAT(shown(), ElementsAre(Gain, Range, AlarmSwitchA, AlarmLogicA, SetupGate));

    Set(channel, {DisplayMode::Spectrum});
    channel.SelectPage(3);
    EXPECT_EQ(channel.CurrentPage(), 5) << "the spectrum has a page of its own";
    channel.SelectPage(8);
    EXPECT_EQ(channel.CurrentPage(), 8);
    Set(channel, {DisplayMode::FullWave});
    channel.SelectPage(10);
    EXPECT_EQ(channel.CurrentPage(), -1);
    EXPECT_THAT(shown(), testing::Each(None));
}

TEST(Steps, SkipDisplaysThatCannotBeShown) {
    struct Case {
        int from;
        bool up, spectrum, log;
        int to;
    };
    const Case cases[] = {
        {0, false, true, true, 5},  {0, false, true, false, 4}, {0, false, false, false, 3},
        {2, true, false, false, 3}, {3, true, true, true, 4},   {3, true, false, true, 5},
        {3, true, false, false, 0}, {4, true, true, true, 5},   {4, true, true, false, 0},
        {5, true, true, true, 0},   {5, false, true, true, 4},  {5, false, false, true, 3},
    };
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    for (const Case& c : cases) {
        CPulrec channel;
        Set(channel, {{Range, 50}, {Display, float(c.from)}});
        channel.UpdateFftLimits();
        channel.SpectrumAllowed = c.spectrum;
        channel.LogDisplayAllowed = c.log;
        if (c.up)
            channel.StepParamUp(Display);
        else
            channel.StepParamDown(Display);
        EXPECT_EQ(channel.GetDisplayMode(), DisplayMode(c.to))
            << "from " << c.from << (c.up ? " up" : " down");
    }
}

TEST(Steps, SkipReadoutsWithoutAnythingToShow) {
    struct Case {
        bool a, b;
        int dacMode, from;
        bool up;
        int to;
    };
    const Case cases[] = {
        {true, false, 0, 0, true, 1},   {false, true, 0, 0, true, 7},
        {false, false, 0, 0, true, 0},  {true, true, 0, 6, true, 7},
        {true, false, 0, 6, true, 0},   {true, false, 1, 6, true, 18},
        {true, true, 0, 12, true, 13},  {false, true, 1, 12, true, 19},
        {true, true, 0, 17, true, 0},   {true, true, 1, 17, true, 18},
        {true, false, 1, 18, true, 0},  {true, true, 0, 0, false, 17},
        {false, true, 0, 0, false, 12}, {true, false, 1, 0, false, 18},
        {false, true, 0, 7, false, 0},  {true, true, 1, 18, false, 17},
        {true, false, 1, 18, false, 6},
    };
    for (const Case& c : cases) {
        CPulrec channel;
        Set(channel, {{aSwitch, float(c.a)}, {bSwitch, float(c.b)}, {DACMode, float(c.dacMode)}});
        channel.At(MeasValue).Enable(true);
        channel.At(MeasValue).SetValue(float(c.from));
        if (c.up)
            channel.StepParamUp(MeasValue);
        else
            channel.StepParamDown(MeasValue);
        EXPECT_EQ(channel.GetParamInt(MeasValue), c.to)
            << "from " << c.from << (c.up ? " up" : " down") << " gates " << c.a << c.b;
    }
}

TEST(Freeze, GoesRoundAndTellsEverybody) {
    struct Case {
        float display, ieActive;
        std::vector<FreezeMode> states;
    };
    using enum FreezeMode;
    const Case cases[] = {{1, 0, {Frozen, PeakHold, Live, Frozen}},
                          {1, 1, {Frozen, Live, Frozen, Live}},
                          {3, 0, {Frozen, Live, Frozen, Live}}};
    for (const Case& c : cases) {
        CPulrec channel;
        Set(channel, {{Display, c.display}, {IEActive, c.ieActive}});
        for (const FreezeMode expected : c.states) {
            channel.SetFreezeMode(channel.NextFreeze());
            EXPECT_EQ(channel.Freeze, expected);
        }
    }
    RecordingInstrument instrument;
    CPulrec channel(ChannelKind::Live);
    Messages owner;
    channel.SetOwnerWindow(&owner);
    owner.received.clear();
    instrument.Take();
    channel.SetFreezeMode(FreezeMode::PeakHold);
    EXPECT_THAT(owner.received, Contains(std::pair(MessageId::ParamValue, 100)));
    EXPECT_THAT(instrument.Take(), Contains("100=2"));
    channel.StepParamUp(Gain);
    EXPECT_EQ(channel.Freeze, FreezeMode::Live) << "peaks of another gain are no peaks";
    EXPECT_THAT(instrument.Take(), Contains("100=0"));

    channel.SetFreezeMode(FreezeMode::Frozen);
    channel.InWideWindow = true;
    channel.StepParamUp(PRF);
    EXPECT_EQ(channel.Freeze, FreezeMode::Frozen);
    channel.StepParamUp(FiringLevel);
    EXPECT_EQ(channel.Freeze, FreezeMode::Live);
    channel.SetFreezeMode(FreezeMode(7));
    EXPECT_EQ(channel.Freeze, FreezeMode::Live);
}

TEST(SideEffects, KeepParametersInAgreement) {
    struct Case {
        const char* name;
        Values before;
        Param param;
        bool up;
        Values after;
    };
    const Case cases[] = {
        {"a pulse shape has no shortest pulse",
         {{PulseShape, 1}, {PulseWidth, 2}},
         PulseWidth,
         false,
         {{PulseWidth, 0}}},
        {"a threshold in RF is not near zero",
         {DisplayMode::RF, {aThreshold, 0}},
         aThreshold,
         false,
         {{aThreshold, -5}}},
        {"gate A's readout goes with the gate",
         {{aSwitch, 1}, {MeasValue, 14}},
         aSwitch,
         false,
         {{MeasValue, 0}}},
        {"gate B's readout stays without gate A",
         {{aSwitch, 1}, {bSwitch, 1}, {MeasValue, 8}},
         aSwitch,
         false,
         {{MeasValue, 8}}},
        {"the curve's offsets, up",
         {DacMode::Curve, {DacCurve, 3}},
         DacCurve,
         true,
         {{DacCurve, 4}, {Curve1, 3}, {Curve2, -3}}},
        {"the curve's offsets, down",
         {DacMode::Curve, {DacCurve, 5}},
         DacCurve,
         false,
         {{DacCurve, 4}, {Curve1, 3}, {Curve2, -3}}},
        {"there is no slope to switch off",
         {DacMode::Curve, {DACPoints, 3}},
         DBMM,
         false,
         {{DACPoints, 3}}},
        {"DGS gain", {{DGSGain, 40}}, DGSGain, true, {{DGSGain, 41}, {Gain, 41}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        CPulrec channel;
        for (const Param param : {DacCurve, MeasValue, aSwitch})
            channel.At(param).Enable(true);
        Set(channel, c.before);
        channel.At(c.param).SetStepIndex(c.param == DGSGain ? 1 : 0);
        if (c.up)
            channel.StepParamUp(c.param);
        else
            channel.StepParamDown(c.param);
        for (const auto& [param, value] : c.after)
            EXPECT_EQ(channel.GetParamFloat(param), value) << "parameter " << int(param);
    }
}

TEST(SideEffects, LimitWhatDependsOnTheParameter) {
    CPulrec channel;
    channel.ChangeParamValue(USVelocity, 8000);
    EXPECT_FLOAT_EQ(channel.At(Range).Min(), 1);
    EXPECT_FLOAT_EQ(channel.At(Range).Max(), 20000);
    channel.ChangeParamValue(Filter, 1);
    channel.ChangeParamValue(HighCut, 5);
    EXPECT_FLOAT_EQ(channel.At(LowCut).Max(), 4.9F);
    EXPECT_FLOAT_EQ(channel.GetParamFloat(LowCut), 4.9F);
    channel.ChangeParamValue(HighFFT, 8);
    EXPECT_FLOAT_EQ(channel.At(LowFFT).Max(), 7.97F);
    channel.ChangeParamValue(LowFFT, 2);
    EXPECT_FLOAT_EQ(channel.At(HighFFT).Min(), 2.03F);
    channel.ChangeParamValue(Gain, std::numeric_limits<float>::quiet_NaN());
    EXPECT_EQ(channel.GetParamFloat(Gain), 30);
}

TEST(SideEffects, OfTheDisplayComeUndoneWhicheverWayItIsLeft) {
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    for (const bool up : {true, false}) {
        CPulrec channel;
        Set(channel, {{Reject, 12}, {aSwitch, 1}, {aThreshold, 33}, {bSwitch, 1}, DacMode::Curve});
        Set(channel, {{Curve1, 3}, {Curve2, -3}});
        channel.UpdateGates(CPulrec::AllGates);
        const auto step = [&] {
            up ? channel.StepParamUp(Display) : channel.StepParamDown(Display);
        };
        const auto expectAsBefore = [&](const char* where) {
            SCOPED_TRACE(where);
            EXPECT_EQ(channel.GetParamFloat(Reject), 12);
            EXPECT_EQ(channel.GetParamFloat(aThreshold), 33);
            EXPECT_TRUE(channel.GateA().On && channel.GateB().On);
            EXPECT_EQ(channel.GetParamFloat(Curve1), 3);
            EXPECT_EQ(channel.GetParamFloat(Curve2), -3);
            EXPECT_TRUE(channel.At(Reject).IsEnabled());
        };
        for (int steps = 0; steps < 5; ++steps) { // there is no spectrum with a DAC curve
            step();
            const DisplayMode display = channel.GetDisplayMode();
            if (display == DisplayMode::RF) {
                EXPECT_EQ(channel.GetParamFloat(Reject), 0);
                EXPECT_EQ(channel.GetParamFloat(Curve1), 0);
                EXPECT_EQ(channel.At(aThreshold).Min(), -95);
                Set(channel, {{aThreshold, -33}});
            } else if (display == DisplayMode::Logarithmic) {
                EXPECT_FALSE(channel.GateA().On || channel.GateB().On);
                EXPECT_FALSE(channel.At(Reject).IsEnabled());
            } else {
                expectAsBefore(up ? "up" : "down");
            }
        }
        EXPECT_EQ(channel.GetDisplayMode(), DisplayMode::FullWave) << "once around";
    }
}

TEST(SideEffects, OfOneRecordingStayOutOfTheOthers) {
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    CPulrec first, second;
    first.Recorded = second.Recorded = true;
    Set(first, {{aSwitch, 1}, {aStart, 11}});
    Set(second, {{aSwitch, 1}, {aStart, 22}});
    for (CPulrec* recording : {&first, &second}) {
        recording->StepParamDown(Display);
        ASSERT_EQ(recording->GetDisplayMode(), DisplayMode::Logarithmic);
    }
    first.StepParamUp(Display);
    EXPECT_TRUE(first.GateA().On);
    EXPECT_EQ(first.GetParamFloat(aStart), 11);
    EXPECT_FALSE(CRegistry(QStringLiteral("KAVORN\\PELVISTA\\VEX7-4")).Exists());
}

TEST(SideEffects, TellTheScreenThatASizeFactorNoLongerHolds) {
    RecordingInstrument instrument;
    CPulrec channel(ChannelKind::Live);
    Messages owner;
    channel.SetOwnerWindow(&owner);
    channel.SetParamValue(APIK, 6);
    owner.received.clear();
    channel.StepParamUp(Damping);
    EXPECT_EQ(channel.GetParamFloat(APIK), 0);
    EXPECT_THAT(owner.received, Contains(std::pair(MessageId::ParamValue, int(APIK))));
}

TEST(SideEffects, SendWhatTheInstrumentNeedsBesides) {
    RecordingInstrument instrument;
    CPulrec channel(ChannelKind::Live);
    Messages owner;
    channel.SetOwnerWindow(&owner);
    owner.received.clear();
    instrument.Take();
    channel.StepParamUp(Range);
    EXPECT_EQ(owner.received.front().first, MessageId::RangeReapplied);
    EXPECT_THAT(owner.received, Contains(std::pair(MessageId::ParamValue, int(Range))));
    EXPECT_THAT(instrument.Log.front(), "11=101");
    EXPECT_THAT(instrument.Take(), Contains("tof 0"));

    channel.StepParamUp(Filter);
    EXPECT_THAT(instrument.Take(), ElementsAre("6=1", "8=19.9", "7=20"));
    channel.ChangeParamValue(HighCut, 5);
    EXPECT_THAT(instrument.Take(), ElementsAre("7=5", "8=4.9")) << "which lies below it";
    channel.SetPRFEnabled(false);
    EXPECT_THAT(instrument.Take(), ElementsAre("prf lock"));
    EXPECT_FALSE(channel.At(PRF).IsEnabled());
    channel.Recorded = true;
    channel.StepParamUp(Range);
    channel.SetPRFEnabled(true);
    channel.SetInstrumentFlag4118(true);
    EXPECT_THAT(instrument.Take(), IsEmpty());
}

TEST(SideEffects, OfTheCurveLockThePulser) {
    CPulrec channel;
    const auto locked = [&](DacMode mode, float points) {
        Set(channel, {mode, {DACPoints, points}});
        channel.Settle();
        return !channel.At(Damping).IsEnabled();
    };
    EXPECT_FALSE(locked(DacMode::Recording, 1));
    EXPECT_TRUE(locked(DacMode::Recording, 2));
    EXPECT_TRUE(locked(DacMode::Curve, 0));
    EXPECT_FALSE(locked(DacMode::Tcg, 5));
    EXPECT_EQ(channel.At(PulseWidth).Max(), 112) << "without a pulse shape";
}

TEST(Reset, BringsBackTheDefaults) {
    CPulrec channel;
    Set(channel, {{Gain, 50}, DisplayMode::RF, {aSwitch, 1}, {HighFFT, 3}, DacMode::Dgs});
    channel.AGainOn = true;
    channel.Freeze = FreezeMode::Frozen;
    channel.ResetToDefaults();
    EXPECT_EQ(channel.GetParamFloat(Gain), 30);
    EXPECT_EQ(channel.GetDisplayMode(), DisplayMode::FullWave);
    EXPECT_EQ(channel.At(aThreshold).Min(), 5);
    EXPECT_TRUE(channel.At(DACMode).IsEnabled());
    EXPECT_FALSE(channel.At(MeasValue).IsEnabled());
    for (const Param param : {PulseShape, Thickness, LowCut, HighCut})
        EXPECT_FALSE(channel.At(param).IsEnabled()) << int(param);
    EXPECT_EQ(channel.Freeze, FreezeMode::Live);
    EXPECT_FALSE(channel.AGainOn);
}

TEST(Reset, ExportsTheSetupForComparison) {
    CPulrec channel;
    channel.MetricUnit = LengthUnit::Inches;
    channel.Freeze = FreezeMode::Frozen;
    Set(channel, {{FiringLevel, 7}, {AlarmSwitchA, 1}, {LowFFT, 2}});
    for (const auto& [choice, recoded] :
         {std::pair(1, 1), {2, 9}, {3, 2}, {4, 10}, {5, 3}, {15, 8}}) {
        Set(channel, {DacMode::Curve, {DacCurve, float(choice)}});
        const auto values = channel.ExportParamArray();
        EXPECT_EQ(values[42], recoded);
        EXPECT_EQ(values[45], choice);
    }
    const auto values = channel.ExportParamArray();
    EXPECT_EQ(values[0], 30);
    EXPECT_EQ(values[1], 25.4F);
    EXPECT_EQ(values[35], 71);
    EXPECT_EQ(values[46], 1);
    EXPECT_EQ(values[62], 2);
    for (const size_t unused : {18, 21, 22, 30, 32, 34, 47, 48, 49})
        EXPECT_EQ(values[unused], 999.999F);
}

} // namespace

TEST(Channel, SwitchesItsGatesOffWithAReset) {
    CPulrec channel;
    channel.StepParamUp(aSwitch);
    channel.StepParamUp(bSwitch);
    channel.SetGateBView(true);
    channel.OnInstrumentIEFlags();
    channel.ResetToDefaults();
    EXPECT_FALSE(channel.GateA().On);
    EXPECT_FALSE(channel.GateB().On);
    EXPECT_FALSE(channel.InGateView());
}

TEST(Channel, SpeaksTheLanguageThatIsChosenNow) {
    CLDBReader texts;
    ASSERT_TRUE(texts.Load(BINARY_DIR "/bin/Pelvista.klg"));
    const Provide<CLDBReader> provide(texts);
    CPulrec channel;
    channel.SetParamValue(PulseWidth, 2);
    EXPECT_EQ(channel.At(MeasMode).GetValueText(), "Flank");
    ASSERT_TRUE(texts.SelectLanguage(texts.GetLanguageName(1)));
    EXPECT_EQ(channel.At(MeasMode).GetValueText(), "Flanke");
    EXPECT_EQ(channel.At(PulseWidth).GetValueText(), "50 ns");
}

TEST(Steps, OfTheSurfaceSwitchesGoRound) {
    for (const Param param : {UseThickness, UseDiameter}) {
        CPulrec channel;
        channel.StepParamDown(param);
        EXPECT_EQ(channel.GetParamInt(param), 1);
        channel.StepParamUp(param);
        EXPECT_EQ(channel.GetParamInt(param), 0);
    }
}

TEST(Steps, OfANumberThatIsNoParameterDoNothing) {
    CPulrec channel;
    channel.TemplateMode = true; // any change would end it
    for (const Param param : {None, Param(ParamCount), FreezeState}) {
        channel.StepParamUp(param);
        channel.StepParamDown(param);
        channel.ChangeParamValue(param, 1);
    }
    EXPECT_TRUE(channel.TemplateMode);
}
