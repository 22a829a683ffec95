// What was set stays set, whatever a view, a mode, a limit or another set-up shows meanwhile.

#include "foundation/current.h"
#include "model/channel/dgs_data.h"
#include "model/channel/pulrec.h"
#include "model/preferences.h"
#include "platform/settings_store.h"
#include "support/channel_record_bytes.h"
#include "support/recording_instrument.h"
#include "support/set_params.h"
#include "support/synthetic_ascan.h"

#include <QScopedValueRollback>
#include <QTemporaryDir>

#include <cstring>
#include <functional>
#include <gmock/gmock.h>
#include <numbers>
#include <set>

using enum Param;
using testing::ElementsAre;
using testing::FloatNear;
using testing::UnorderedElementsAre;

namespace {

/// A live channel over 40 mm of steel, 13.5 microseconds, whose settings file and store are at
/// hand.
class SetValues : public testing::Test, public MessageTarget {
protected:
    SetValues() {
        for (const auto& [param, value] : {std::pair(USVelocity, 5920.0F),
                                           {Range, 40},
                                           {ProbeDelay, 4.1F},
                                           {DisplayDelay, 1},
                                           {aSwitch, 1},
                                           {aStart, 3},
                                           {aWidth, 12}})
            channel.ChangeParamValue(param, value);
        channel.SetOwnerWindow(this);
        told.clear();
    }
    intptr_t OnMessage(const Message& message) override {
        if (message.id == MessageId::LeftByMode)
            told = *message.Data<std::vector<Param>>();
        if (message.id == MessageId::LimitedByInstrument)
            limited = *message.Data<std::vector<Param>>();
        if (message.id == MessageId::ParamValue)
            heard.insert(Param(message.code));
        return 0;
    }
    float Value(Param param) const { return channel.GetParamFloat(param); }
    /// Closes the screen and enters it again.
    void Reenter() {
        channel.SaveToRegistry("Set-up");
        CPulrec other;
        other.ChangeParamValue(Range, 7);
        other.ChangeParamValue(Reject, 50);
        other.SaveToRegistry("Other");
        channel.LoadFromRegistry("Other");
        channel.LoadFromRegistry("Set-up");
    }
    QString File() const { return m_folder.filePath("set-up.prms"); }
    void Save() { ASSERT_EQ(channel.SaveSettingsFile(File(), {}), ResultCode::Ok); }
    void Open() {
        ASSERT_EQ(channel.LoadSettingsFile(File()), ResultCode::Ok);
        channel.Unfreeze();
    }

    SettingsStore store{QString()};
    Provide<SettingsStore> provide{store};
    RecordingInstrument instrument;
    CPulrec channel{ChannelKind::Live};
    std::vector<Param> told, limited;
    std::set<Param> heard;

private:
    QTemporaryDir m_folder;
};

TEST_F(SetValues, AThresholdOfALowerHalfWaveComesBackWithRF) {
    const auto show = [&](DisplayMode display) {
        channel.ChangeParamValue(Display, ValueOf(display));
    };
    const auto values = [&] {
        return std::array{Value(aThreshold), Value(bThreshold), Value(IEThreshold)};
    };
    show(DisplayMode::RF);
    channel.ChangeParamValue(aThreshold, -30);
    channel.ChangeParamValue(bThreshold, 25);
    channel.ChangeParamValue(IEThreshold, -40);
    show(DisplayMode::FullWave);
    EXPECT_THAT(values(), ElementsAre(30, 25, 40));
    EXPECT_EQ(channel.GateA().Threshold, 30);
    EXPECT_EQ(channel.IEGate().Threshold, 40);
    Reenter();
    EXPECT_THAT(values(), ElementsAre(30, 25, 40));
    EXPECT_EQ(channel.IEGate().Threshold, 40);
    show(DisplayMode::RF);
    EXPECT_THAT(values(), ElementsAre(-30, 25, -40));
    EXPECT_EQ(channel.GateA().Threshold, -30);

    show(DisplayMode::FullWave);
    channel.ChangeParamValue(aThreshold, 50);
    channel.SetGateFromScreen(CPulrec::BitGateIE, 0.1F, 0.5F, 60);
    Reenter();
    EXPECT_THAT(values(), ElementsAre(50, 25, 60));
    show(DisplayMode::RF);
    EXPECT_THAT(values(), ElementsAre(-50, 25, -60)) << "moved, in the same half wave";

    show(DisplayMode::FullWave);
    Save();
    show(DisplayMode::RF);
    for (const Param threshold : {aThreshold, bThreshold, IEThreshold}) // another set-up
        channel.ChangeParamValue(threshold, 70);
    Open();
    EXPECT_THAT(values(), ElementsAre(50, 25, 60));
    Reenter();
    show(DisplayMode::RF);
    EXPECT_THAT(values(), ElementsAre(-50, 25, -60)) << "from a file";
}

/// 200 mm of steel are sampled for 10 MHz only.
TEST_F(SetValues, ABandThatALongRangeLacksComesBackWithAShortOneAlsoFromAFile) {
    const auto band = [&] { return std::array{Value(LowFFT), Value(HighFFT)}; };
    channel.ChangeParamValue(HighFFT, 16);
    channel.ChangeParamValue(LowFFT, 12);
    channel.ChangeParamValue(Range, 200);
    EXPECT_THAT(band(), ElementsAre(0, 10));
    Save();
    CPulrec recording;
    recording.Recorded = true;
    ASSERT_EQ(recording.LoadSettingsFile(File()), ResultCode::Ok);
    EXPECT_EQ(recording.GetParamFloat(LowFFT), 0) << "its spectrum is of that band";
    EXPECT_EQ(recording.GetParamFloat(HighFFT), 10);
    channel.ChangeParamValue(LowFFT, 3);
    channel.ChangeParamValue(HighFFT, 5);
    Open();
    EXPECT_THAT(band(), ElementsAre(0, 10));
    channel.ChangeParamValue(Range, 40);
    EXPECT_THAT(band(), ElementsAre(12, 16));
}

/// 5 MHz in so many samples of what the channel shows.
void ShowTone(CPulrec& channel, int samples) {
    const double periods = 5 * channel.GetDisplayWindow().Duration();
    std::vector<int16_t> trace(static_cast<size_t>(samples));
    for (int i = 0; i < samples; ++i)
        trace[size_t(i)] = PackSample(5000 * std::sin(2 * std::numbers::pi * periods * i / samples),
                                      CurrentInstrument().SampleScale());
    channel.SetCurrentAScanFromArrays(trace, trace);
}

void ExpectTone(CPulrec& channel, const char* when) {
    channel.RecomputeSpectrum();
    EXPECT_NEAR(channel.FindPeakBetween(0.5F, 20, channel.Spectrum.FFT).Frequency, 5, 0.1) << when;
}

/// 25 mm of steel are 675 samples. Behind the interface gate TOFD and FDB have them all, other
/// kinds of scans 400 of them.
TEST_F(SetValues, TheSpectrumOfAFileHasTrueFrequenciesInAnyKindOfScan) {
    const auto enter = [](CPulrec& entered, bool all) {
        entered.SetParamValue(TofdMode, all);
        entered.ChangeParamValue(Range, 25);
        entered.SetChoice(DisplayMode::Spectrum);
        entered.ChangeParamValue(IEActive, 1);
        entered.OnInstrumentIEFlags();
        ShowTone(entered, all ? 675 : 400);
        ExpectTone(entered, "live");
    };
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    struct Case {
        bool SavedWithAll, OpenedWithAll, HasGate;
    };
    for (const Case& c : {Case{true, false, true}, Case{false, true, true}, Case{true, true, true},
                          Case{false, false, false}}) {
        SCOPED_TRACE(testing::Message()
                     << c.SavedWithAll << ' ' << c.OpenedWithAll << ' ' << c.HasGate);
        CPulrec maker(ChannelKind::Live);
        maker.ChangeParamValue(USVelocity, 5920);
        enter(maker, c.SavedWithAll);
        ASSERT_EQ(maker.SaveSettingsFile(File(), {}), ResultCode::Ok);

        enter(channel, c.OpenedWithAll);
        info.IEAvailable = c.HasGate;
        ASSERT_EQ(channel.LoadSettingsFile(File()), ResultCode::Ok);
        ExpectTone(channel, "frozen");
        channel.OnInstrumentIEFlags();
        Reenter();
        ExpectTone(channel, "entered again");
        EXPECT_EQ(Value(HighFFT), maker.GetParamFloat(HighFFT));

        channel.Unfreeze();
        ShowTone(channel, c.OpenedWithAll || !c.HasGate ? 675 : 400);
        ExpectTone(channel, "live again");
        info.IEAvailable = true;
    }
}

/// Behind the gate 400 samples make a spectrum. Without it they are those of an A-scan, in which
/// its frequencies are lost.
TEST_F(SetValues, AFrozenAScanHasNoSpectrumBecauseOneWasShownBehindTheGate) {
    channel.SetChoice(DisplayMode::Spectrum);
    channel.ChangeParamValue(IEActive, 1);
    ShowTone(channel, 400);
    channel.SetChoice(DisplayMode::FullWave);
    EXPECT_TRUE(channel.IsSpectrumAvailable());
    channel.ChangeParamValue(IEActive, 0);
    ShowTone(channel, 400);
    channel.SetFreezeMode(FreezeMode::Frozen);
    EXPECT_FALSE(channel.IsSpectrumAvailable());
}

/// 285 mm of steel are sampled for 10 MHz, 20 mm in a gate for 20. Far behind the surface the
/// instrument has not even 400 samples left for them.
TEST_F(SetValues, TheSpectrumOfAGateViewHasTrueFrequenciesWhenItsScreenIsEnteredAgain) {
    channel.SetChoice(DisplayMode::Spectrum);
    for (const auto& [start, samples, gate] : {std::tuple(30.0F, 540, 0), {260.0F, 279, 1}}) {
        channel.ChangeParamValue(IEActive, float(gate));
        channel.ChangeParamValue(Range, 285);
        channel.ChangeParamValue(aStart, start);
        channel.ChangeParamValue(aWidth, 20);
        channel.SetGateAView(true);
        channel.OnInstrumentIEFlags();
        ShowTone(channel, samples);
        ExpectTone(channel, "viewed");
        Reenter();
        channel.OnInstrumentIEFlags();
        ShowTone(channel, samples);
        ExpectTone(channel, "entered again");
        channel.SetGateAView(false);
    }
}

TEST_F(SetValues, AFrozenAScanWithoutASurfaceGetsNoDepthByEnteringAgain) {
    channel.ChangeParamValue(IEActive, 1);
    const std::vector<int16_t> trace = SyntheticTrace(400, {{0.3, 0.8}}, double(Value(Gain)));
    for (const bool missing : {false, true}) {
        CAScan scan(400);
        scan.SetData(trace, trace);
        scan.SurfaceMissing = missing;
        channel.SetFreezeMode(FreezeMode::Live);
        channel.SetCurrentAScan(scan);
        channel.SetFreezeMode(FreezeMode::Frozen);
        Reenter();
        channel.EvaluateGates(channel.CurrentAScan());
        const auto depth = channel.FormatReadout(channel.CurrentAScan(), ReadoutKind::SoundPathA);
        ASSERT_TRUE(depth);
        EXPECT_EQ(depth->Value < 0, missing) << depth->Text.toStdString();
    }
}

TEST_F(SetValues, NoViewOrShorterDisplayCutsTheInterfaceGate) {
    channel.SetIEGateTimes(5, 17);
    const auto expectGate = [&](const char* when) {
        SCOPED_TRACE(when);
        EXPECT_FLOAT_EQ(Value(IEStart), 5);
        EXPECT_FLOAT_EQ(Value(IEEnd), 17);
    };
    channel.ChangeParamValue(Range, 10); // 3.4 microseconds
    expectGate("off, over a short display");
    Reenter();
    expectGate("off, entered again");
    Save();
    Open();
    expectGate("off, from a file");
    channel.ChangeParamValue(IEStart, 6);
    channel.ChangeParamValue(IEStart, 5);
    expectGate("typed");

    channel.ChangeParamValue(Range, 40);
    channel.ChangeParamValue(IEActive, 1);
    channel.TrackInterfaceEcho(13.5F);
    for (const char* when : {"viewed", "entered again"}) {
        channel.SetGateAView(true);
        channel.OnInstrumentIEFlags();
        channel.TrackInterfaceEcho(13.5F + 1);
        Reenter();
        expectGate(when);
        EXPECT_FLOAT_EQ(Value(Range), 12);
        channel.SetGateAView(false);
        expectGate(when);
        EXPECT_FLOAT_EQ(Value(Range), 40);
        EXPECT_FLOAT_EQ(Value(aStart), 3);
    }

    channel.TrackInterfaceEcho(10);
    channel.ChangeParamValue(Range, 20); // 6.8 microseconds: now it is cut
    for (int look = 0; look < 2; ++look) {
        EXPECT_FLOAT_EQ(Value(IEStart), 5) << "with less water the surface comes earlier";
        channel.SetGateAView(true);
        channel.SetGateAView(false);
        Reenter();
    }
    channel.ChangeParamValue(Range, 40);
    channel.TrackInterfaceEcho(13.5F);
    channel.ChangeParamValue(Range, 20); // the search goes on as far as the echo
    EXPECT_LE(Value(IEEnd) - Value(IEStart), 6.8F);
    EXPECT_GT(13.5F, Value(IEStart));
    EXPECT_LT(13.5F, Value(IEEnd));
    Reenter();
    EXPECT_GT(13.5F, Value(IEStart)) << "else no echo would be seen any more";
    EXPECT_LT(13.5F, Value(IEEnd));
    channel.ChangeParamValue(Range, 40);
    expectGate("a longer display again");
    EXPECT_GE(channel.At(IEEnd).Max(), 18);
    channel.ChangeParamValue(Range, 20);
    const float end = Value(IEEnd);
    channel.ChangeParamValue(IEStart, end - 2);
    channel.ChangeParamValue(Range, 40);
    EXPECT_FLOAT_EQ(Value(IEStart), end - 2);
    EXPECT_FLOAT_EQ(Value(IEEnd), end) << "moved meanwhile, it is another gate";
}

/// Other programs' files don't tell what a display covers.
TEST_F(SetValues, ThatAFileDoesNotHoldAreNotThoseOfAnotherSetUp) {
    const float logarithmic = ValueOf(DisplayMode::Logarithmic), rf = ValueOf(DisplayMode::RF);
    struct Case {
        const char* Name;
        Param Mode;
        float On;
        bool OfOtherProgram;
        std::vector<Param> Told;
    };
    for (const Case& c :
         {Case{"interface gate", IEActive, 1, false, {ProbeDelay, DisplayDelay}},
          Case{"logarithmic", Display, logarithmic, false, {}},
          Case{"logarithmic of another", Display, logarithmic, true, {aSwitch, bSwitch}},
          Case{"RF", Display, rf, false, {}}, Case{"RF of another", Display, rf, true, {Reject}}}) {
        SCOPED_TRACE(c.Name);
        const std::map<Param, float> set = {{aStart, 3},        {aWidth, 12}, {aThreshold, 33},
                                            {ProbeDelay, 4.1F}, {Reject, 20}, {DisplayDelay, 1},
                                            {aSwitch, 1},       {bSwitch, 1}};
        for (const auto& [param, value] : set)
            channel.ChangeParamValue(param, value);
        channel.ChangeParamValue(c.Mode, c.On);
        channel.TrackInterfaceEcho(9);
        Save();
        if (c.OfOtherProgram) {
            std::map<int, float> values{{int(Range), 40}};
            for (const auto& [param, value] : set)
                values[int(param)] = std::ranges::count(c.Told, param) ? 0 : value;
            values[int(c.Mode)] = c.On;
            QFile file(File());
            ASSERT_TRUE(file.open(QIODevice::WriteOnly));
            file.write(ChannelRecordBytes{.Params = values}.Written().Bytes);
        }
        channel.ChangeParamValue(c.Mode, 0);
        EXPECT_THAT(told, ElementsAre()) << "all was known";
        for (const auto& [param, value] : set)
            EXPECT_EQ(Value(param), value) << int(param);

        for (const auto& [param, value] : {std::pair(aStart, 10.0F),
                                           {aThreshold, 60},
                                           {ProbeDelay, 0},
                                           {DisplayDelay, 0},
                                           {bSwitch, 0},
                                           {Reject, 50}})
            channel.ChangeParamValue(param, value); // another set-up
        channel.ChangeParamValue(c.Mode, c.On);
        channel.ChangeParamValue(c.Mode, 0);
        Open();
        Reenter();
        Save(); // before the mode has ended
        Open();
        if (c.Mode == IEActive) { // the panel has the gate off, and brings it back
            channel.EnterDgsMode();
            channel.CloseDgsPanel();
        }
        channel.TrackInterfaceEcho(8); // there is less water than when it was saved
        EXPECT_THAT(told, ElementsAre());
        for (int step = 0; step < 2; ++step) // without a spectrum RF comes first
            channel.ChangeParamValue(c.Mode, 0);
        EXPECT_EQ(told, c.Told);
        for (const auto& [param, value] : set) {
            const bool isLost = std::ranges::count(c.Told, param);
            EXPECT_EQ(Value(param), !isLost ? value : c.Mode == IEActive ? 8 : 0) << int(param);
        }
        told.clear();
    }
}

TEST_F(SetValues, AGateViewComesBackFromAFileThatWasSavedInTheLogarithmicDisplay) {
    channel.ChangeParamValue(bSwitch, 1);
    channel.ChangeParamValue(bStart, 20);
    channel.ChangeParamValue(bWidth, 8);
    channel.SetGateBView(true);
    channel.ChangeParamValue(Display, ValueOf(DisplayMode::Logarithmic));
    EXPECT_EQ(Value(Range), 40);
    Save();
    channel.ChangeParamValue(Display, ValueOf(DisplayMode::FullWave));
    channel.SetGateBView(false);
    channel.ChangeParamValue(Range, 70);
    Open();
    EXPECT_EQ(Value(Range), 40);
    channel.ChangeParamValue(Display, ValueOf(DisplayMode::FullWave));
    EXPECT_TRUE(channel.GateView.ShowsB());
    EXPECT_EQ(Value(Range), 8);
    channel.SetGateBView(false);
    EXPECT_EQ(Value(Range), 40);

    CPulrec recording; // its A-scan is of the whole range
    recording.Recorded = true;
    ASSERT_EQ(recording.LoadSettingsFile(File()), ResultCode::Ok);
    recording.ChangeParamValue(Display, ValueOf(DisplayMode::FullWave));
    EXPECT_EQ(recording.GetParamFloat(Range), 40);
    EXPECT_TRUE(recording.GateB().On);
}

TEST_F(SetValues, ASetUpThatWasNeverUsedHasNoDelayOfAFileBehindTheInterfaceGate) {
    channel.ChangeParamValue(IEActive, 1);
    channel.TrackInterfaceEcho(9);
    Save();
    Open();
    channel.TrackInterfaceEcho(9);
    channel.CurrentAScan().Surface = SurfaceEcho{.Peak = 0.14F};
    channel.LoadFromRegistry("Never used");
    EXPECT_EQ(Value(ProbeDelay), 0);
    EXPECT_THAT(told, ElementsAre());
}

TEST_F(SetValues, TheDelayOfADiagramsProbeStaysWhenTheInterfaceGateOfAFileEnds) {
    channel.ChangeParamValue(IEActive, 1);
    channel.TrackInterfaceEcho(9);
    Save();
    Open();
    channel.EnterDgsMode();
    channel.DgsData().SelectProbe(0);
    channel.DgsData().SelectDiameter(5);
    channel.RecomputeDgsCurves();
    ASSERT_TRUE(channel.SetGainFromDgs(false));
    channel.DgsApplied = true;
    channel.CloseDgsPanel();
    const float delay = Value(ProbeDelay);
    channel.LeaveDgsMode(); // the curve stays, as an ordinary one
    channel.TrackInterfaceEcho(8);
    EXPECT_EQ(Value(ProbeDelay), 8);
    channel.ChangeParamValue(IEActive, 0);
    EXPECT_EQ(Value(ProbeDelay), delay);
}

TEST_F(SetValues, TheDelaysComeBackWhenTheInterfaceGateEndsAfterADiagramsCurveWasKept) {
    channel.ChangeParamValue(IEActive, 1);
    channel.TrackInterfaceEcho(9);
    channel.EnterDgsMode();
    channel.DgsData().SelectProbe(0);
    channel.DgsData().SelectDiameter(5);
    channel.RecomputeDgsCurves();
    ASSERT_TRUE(channel.SetGainFromDgs(false));
    channel.DgsApplied = true;
    channel.CloseDgsPanel();
    ASSERT_NE(Value(ProbeDelay), 4.1F);
    channel.LeaveDgsMode();
    channel.TrackInterfaceEcho(8);
    EXPECT_EQ(Value(ProbeDelay), 8);
    channel.ChangeParamValue(IEActive, 0);
    EXPECT_EQ(Value(ProbeDelay), 4.1F);
    EXPECT_EQ(Value(DisplayDelay), 1);
}

TEST_F(SetValues, OfAFileAreReplacedByTheNextOneWithoutANotice) {
    const QString next = File() + ".prms";
    ASSERT_EQ(channel.SaveSettingsFile(next, {}), ResultCode::Ok);
    channel.ChangeParamValue(Display, ValueOf(DisplayMode::RF));
    Save();
    Open();
    ASSERT_EQ(channel.LoadSettingsFile(next), ResultCode::Ok);
    EXPECT_THAT(told, ElementsAre());
}

/// The notice would show the values of the next one.
TEST_F(SetValues, ThatAFrozenGateViewHasKeptAreReplacedWithoutANotice) {
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    channel.SaveToRegistry("Other");
    channel.ChangeParamValue(IEActive, 1);
    channel.TrackInterfaceEcho(9);
    Save();
    const std::function<void()> ways[] = {
        [&] { ASSERT_EQ(channel.LoadSettingsFile(File()), ResultCode::Ok); },
        [&] { channel.LoadFromRegistry("Other"); }};
    for (const auto& replace : ways) {
        SCOPED_TRACE(&replace - ways);
        info.IEAvailable = true;
        Open();
        channel.TrackInterfaceEcho(9);
        channel.SetGateAView(true);
        channel.SetFreezeMode(FreezeMode::Frozen);
        info.IEAvailable = false;
        channel.OnIEGateCapability();
        told.clear();
        limited.clear();
        replace();
        EXPECT_THAT(told, ElementsAre());
        EXPECT_THAT(limited, ElementsAre());
    }
}

/// Ten millimetres must not be drawn over forty.
TEST_F(SetValues, AFrozenAScanGoesWithTheGateViewThatItWasTakenIn) {
    const std::pair<Param, float> ways[] = {
        {aSwitch, 0}, {Display, ValueOf(DisplayMode::Logarithmic)}, {IEActive, 1}, {Range, 50}};
    for (const auto& [param, value] : ways) {
        SCOPED_TRACE(int(param));
        channel.ChangeParamValue(aSwitch, 1);
        channel.SetGateAView(true);
        channel.OnInstrumentIEFlags();
        channel.SetFreezeMode(FreezeMode::Frozen);
        const float before = Value(param);
        channel.ChangeParamValue(param, value);
        EXPECT_FALSE(channel.GateView.ShowsGate());
        EXPECT_EQ(channel.Freeze, FreezeMode::Live);
        channel.ChangeParamValue(param, before);
    }
    channel.SetFreezeMode(FreezeMode::Frozen);
    channel.ChangeParamValue(IEActive, 1);
    EXPECT_EQ(channel.Freeze, FreezeMode::Live) << "it would begin somewhere else";
}

TEST_F(SetValues, AFrozenAScanReadsAsItDidWhereTheInterfaceGateRests) {
    const auto read = [&] {
        return channel.FormatReadout(channel.CurrentAScan(), ReadoutKind::SoundPathA)
            .value_or(Readout())
            .Value;
    };
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    channel.ChangeParamValue(IEActive, 1);
    info.IEAvailable = false;
    channel.OnIEGateCapability();
    ShowEchoes(channel, {{0.02, 0.9}, {0.5, 0.8}}, double(Value(Gain)));
    const float live = read();
    EXPECT_GT(live, 5);
    channel.SetFreezeMode(FreezeMode::Frozen);
    EXPECT_EQ(read(), live);
    Save();
    ASSERT_EQ(channel.LoadSettingsFile(File()), ResultCode::Ok);
    channel.EvaluateGates(channel.CurrentAScan());
    EXPECT_EQ(read(), live);
}

/// TOFD and FDB show four times the points, on which an echo is as many times wider.
TEST_F(SetValues, TheFactorOfSizesDoesNotGoIntoAScanWithOtherPoints) {
    channel.At(APIK).ForceValue(3.9F);
    Save();
    for (const bool tofd : {true, false}) {
        channel.SetParamValue(TofdMode, tofd);
        Open();
        EXPECT_EQ(channel.HasSizeFactor(), !tofd);
    }
}

/// Where there was a wall, nothing may lie under the probe now.
TEST_F(SetValues, PeakHoldBeginsWithoutTheEchoesOfAFile) {
    const auto heightOfWall = [&] {
        return channel.FormatReadout(channel.CurrentAScan(), ReadoutKind::HeightA)
            .value_or(Readout())
            .Value;
    };
    ShowEchoes(channel, {{0.3, 0.8}}, double(Value(Gain)));
    EXPECT_GT(heightOfWall(), 50);
    Save();
    Open();
    EXPECT_TRUE(channel.CurrentAScan().HasSamples()) << "in sight until a new one comes";
    ASSERT_EQ(channel.LoadSettingsFile(File()), ResultCode::Ok);
    channel.SetFreezeMode(FreezeMode::PeakHold);
    ShowEchoes(channel, {}, double(Value(Gain)));
    EXPECT_LT(heightOfWall(), 1);
}

TEST_F(SetValues, AThresholdAlongTheCurveBelongsToItsSetUp) {
    channel.Curves.DacThreshold = -6;
    Reenter();
    EXPECT_EQ(channel.Curves.DacThreshold, -6);
    channel.LoadFromRegistry("Other");
    EXPECT_EQ(channel.Curves.DacThreshold, -1);

    // There may be no curve any more.
    channel.ChangeParamValue(aSwitch, 1);
    channel.ChangeParamValue(aThreshold, 50);
    const std::vector<int16_t> trace = SyntheticTrace(400, {{0.5, 0.3}}, double(Value(Gain)));
    channel.ChangeParamValue(aStart, 0);
    channel.ChangeParamValue(aWidth, 100);
    for (const float threshold : {-1, -6}) {
        channel.Curves.DacThreshold = threshold;
        channel.SetCurrentAScanFromArrays(trace, trace);
        EXPECT_LT(channel.CurrentAScan().GateA.FlankPos, 0) << threshold;
    }
}

TEST_F(SetValues, AReadoutWaitsForItsGateAlsoAfterEnteringAgain) {
    channel.ChangeParamValue(MeasValue, ValueOf(ReadoutKind::SoundPathA));
    channel.ChangeParamValue(aSwitch, 0);
    Reenter();
    EXPECT_EQ(Value(MeasValue), 0);
    channel.ChangeParamValue(aSwitch, 1);
    EXPECT_EQ(Value(MeasValue), ValueOf(ReadoutKind::SoundPathA));
}

TEST_F(SetValues, AReadoutIsOffWhereItsGateIsWhateverHasSwitchedThatOff) {
    channel.ChangeParamValue(MeasValue, ValueOf(ReadoutKind::LevelA));
    const auto readout = [&] { return channel.GetReadoutKind(); };
    channel.ChangeParamValue(Display, ValueOf(DisplayMode::Logarithmic));
    channel.StepParamUp(MeasValue); // there is nothing to choose
    EXPECT_EQ(readout(), ReadoutKind::Off);
    channel.ChangeParamValue(Display, ValueOf(DisplayMode::FullWave));
    EXPECT_EQ(readout(), ReadoutKind::LevelA);
    channel.EnterDgsMode();
    EXPECT_EQ(readout(), ReadoutKind::Off);
    channel.CloseDgsPanel();
    EXPECT_EQ(readout(), ReadoutKind::LevelA);

    channel.StepParamDown(DACMode);
    ASSERT_EQ(channel.GetDacMode(), DacMode::Recording);
    channel.ChangeParamValue(Display, ValueOf(DisplayMode::Logarithmic));
    EXPECT_EQ(readout(), ReadoutKind::Off);
    channel.ChangeParamValue(Display, ValueOf(DisplayMode::FullWave));
    EXPECT_EQ(readout(), ReadoutKind::HeightA) << "points are recorded again";
    channel.ChangeParamValue(DBMM, 0.1F);
    EXPECT_EQ(readout(), ReadoutKind::LevelA) << "from the material, not from echoes";
}

TEST_F(SetValues, AGateKeepsItsOwnGain) {
    channel.ChangeParamValue(Gain, 24);
    channel.ChangeParamValue(AGain, 36);
    const auto expectGain = [&](const char* when) {
        SCOPED_TRACE(when);
        EXPECT_EQ(Value(AGain), 36);
        EXPECT_TRUE(channel.GetGainZoneA().On);
        EXPECT_EQ(instrument.GainZoneA.at(0), std::byte(1));
    };
    channel.ChangeParamValue(aSwitch, 0);
    Reenter();
    channel.ChangeParamValue(aSwitch, 1);
    expectGain("its gate was off");
    channel.StepParamDown(DACMode);
    EXPECT_FALSE(channel.GetGainZoneA().On) << "points are recorded at one gain";
    channel.StepParamDown(DACMode);
    expectGain("a curve was to be recorded");
}

/// The operator makes the diagram's curve an ordinary one, also after he left the screen in
/// between or opened the file of such a set-up.
TEST_F(SetValues, GatesAreAsBeforeWhenTheirCurveIsNoDiagramsAnyMore) {
    const std::function<void()> ways[] = {[] {},
                                          [&] {
                                              channel.SaveToRegistry();
                                              channel.LoadFromRegistry(channel.ContextName);
                                          },
                                          [&] {
                                              Save();
                                              channel.LoadFromRegistry("Other");
                                              Open();
                                          }};
    for (const auto& way : ways) {
        SCOPED_TRACE(&way - ways);
        channel.LoadFromRegistry(QString("New kind of scan %1").arg(&way - ways));
        for (const auto& [param, value] :
             {std::pair(aSwitch, 1), {bSwitch, 1}, {Gain, 24}, {AGain, 36}})
            channel.ChangeParamValue(param, float(value));
        channel.EnterDgsMode();
        channel.DgsData().SelectProbe(0);
        channel.RecomputeDgsCurves();
        ASSERT_TRUE(channel.SetGainFromDgs(false));
        channel.DgsApplied = true;
        channel.CloseDgsPanel();
        channel.ChangeParamValue(aSwitch, 1);
        way();
        EXPECT_FALSE(channel.GetGainZoneA().On) << "echoes are rated at one gain";
        EXPECT_EQ(Value(bSwitch), 0);
        channel.LeaveDgsMode();
        EXPECT_EQ(Value(aSwitch), 1);
        EXPECT_EQ(Value(bSwitch), 1);
        EXPECT_EQ(Value(AGain), 36);
        EXPECT_TRUE(channel.GetGainZoneA().On);
        EXPECT_EQ(instrument.GainZoneA.at(0), std::byte(1));
        EXPECT_THAT(std::exchange(told, {}),
                    ElementsAre(Gain, Range, DisplayDelay, USVelocity, bSwitch, AGain))
            << "the probe's, and the gate is less sensitive";
        EXPECT_FALSE(channel.HasGateGain(CPulrec::BitGateB));
    }
}

TEST_F(SetValues, TheWallOfAFlatPieceComesBackAfterATubeAlsoFromAFile) {
    channel.ChangeParamValue(Angle, 60);
    for (const auto& [hasWall, thickness] : {std::pair(true, 60.0F), {false, 10.0F}}) {
        channel.SetUseThickness(hasWall);
        channel.At(Thickness).ForceValue(thickness);
        channel.SetUseDiameter(true);
        channel.ChangeParamValue(Diameter, 100);
        Save();
        channel.SetUseThickness(!hasWall);
        channel.ChangeParamValue(Thickness, 5);
        ASSERT_EQ(channel.LoadSettingsFile(File()), ResultCode::Ok);
        EXPECT_EQ(Value(UseThickness), 1) << "a tube has a wall";
        channel.SetUseDiameter(false);
        EXPECT_EQ(Value(UseThickness), float(hasWall));
        EXPECT_EQ(Value(Thickness), thickness);
    }
}

TEST_F(SetValues, ComeBackWhenALimitIsOver) {
    channel.ChangeParamValue(PulseWidth, 150);
    channel.ChangeParamValue(PulseShape, 1);
    struct Case {
        Param Limited;
        float Value;
        Param By;
        float There, Back;
    };
    for (const Case& c :
         {Case{Thickness, 50, Diameter, 60, 600}, Case{Range, 10000, USVelocity, 1000, 5920}}) {
        SCOPED_TRACE(int(c.Limited));
        channel.SetUseDiameter(c.Limited == Thickness);
        channel.ChangeParamValue(c.By, c.Back);
        channel.ChangeParamValue(c.Limited, c.Value);
        channel.ChangeParamValue(c.By, c.There);
        EXPECT_LT(Value(c.Limited), c.Value);
        channel.ChangeParamValue(c.By, c.Back);
        EXPECT_EQ(Value(c.Limited), c.Value);
    }
}

TEST_F(SetValues, OfOtherHardwareComeBackWithIt) {
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    for (const auto& [type, pulse, cut] : {std::tuple(9, "3100 ", 8.0F), {8, "995 ", 15.0F}}) {
        info.HardwareType = type;
        CPulrec other{ChannelKind::Live};
        other.ChangeParamValue(Filter, 1);
        other.ChangeParamValue(LowCut, type == 9 ? 0.25F : 1);
        other.ChangeParamValue(HighCut, cut);
        other.ChangeParamValue(PulseWidth, 150);
        other.ChangeParamValue(PulseShape, 1);
        other.ChangeParamValue(PulseWidth, 612);
        other.SaveToRegistry(QString("Type%1").arg(type));
        EXPECT_TRUE(other.LimitedByInstrument().empty());
        EXPECT_EQ(other.At(PulseWidth).GetValueText(), QLatin1String(pulse));
    }
    for (const int type : {8, 9, 8, 9}) { // with what the visit before has stored
        info.HardwareType = type;
        CPulrec other{ChannelKind::Live};
        const bool isType9 = type == 9;
        other.LoadFromRegistry("Type9");
        EXPECT_EQ(other.At(PulseWidth).GetValueText(), isType9 ? "3100 " : "995 ");
        EXPECT_EQ(other.At(LowCut).FormatValue(), "0.25");
        EXPECT_THAT(other.LimitedByInstrument(),
                    isType9 ? std::vector<Param>() : std::vector{PulseWidth});
        other.SaveToRegistry("Type9");
        other.LoadFromRegistry("Type8");
        EXPECT_FLOAT_EQ(other.GetParamFloat(HighCut), isType9 ? 10 : 15);
        EXPECT_THAT(other.LimitedByInstrument(),
                    isType9 ? std::vector{HighCut} : std::vector<Param>());
        other.SaveToRegistry("Type8");
    }
}

TEST_F(SetValues, APulseOfAShapeThatThisInstrumentLacksIsTold) {
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    for (const int type : {10, 9, 10}) {
        info.HardwareType = type;
        CPulrec other{ChannelKind::Live};
        other.LoadFromRegistry("Type10");
        if (other.At(PulseShape).OwnValue() == 0) {
            other.ChangeParamValue(PulseWidth, 50);
            other.ChangeParamValue(PulseShape, 2);
        }
        EXPECT_EQ(other.GetParamInt(PulseShape), type == 10 ? 2 : 1);
        EXPECT_THAT(other.LimitedByInstrument(),
                    type == 10 ? std::vector<Param>() : std::vector{PulseShape});
        other.SaveToRegistry("Type10");
    }
}

TEST_F(SetValues, ALowCutOfZeroOutlastsAnInstrumentThatHasNone) {
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    info.HardwareType = 9;
    CPulrec other{ChannelKind::Live};
    other.ChangeParamValue(Filter, 1);
    other.ChangeParamValue(LowCut, 0);
    ASSERT_EQ(other.SaveSettingsFile(File(), {}), ResultCode::Ok);
    for (const int type : {8, 9}) {
        info.HardwareType = type;
        ASSERT_EQ(other.LoadSettingsFile(File()), ResultCode::Ok);
        EXPECT_EQ(other.GetParamFloat(LowCut), 0) << type;
        ASSERT_EQ(other.SaveSettingsFile(File(), {}), ResultCode::Ok);
    }
}

TEST_F(SetValues, TheStandardLevelOfALiveChannelIsThePreferenceAlsoFromAFile) {
    int16_t& percent = GetAppPreferences().PeakCorrectionPercent;
    const QScopedValueRollback before(percent, int16_t(50));
    channel.EnableStandardLevel(true);
    Save();
    percent = 70;
    Open();
    EXPECT_FLOAT_EQ(channel.StandardLevel, 0.7F);
    CPulrec recorded;
    recorded.Recorded = true;
    ASSERT_EQ(recorded.LoadSettingsFile(File()), ResultCode::Ok);
    EXPECT_FLOAT_EQ(recorded.StandardLevel, 0.5F);
}

/// Samples of this type count for less.
TEST_F(SetValues, TheEchoOfAFileHasItsHeightWhateverInstrumentIsConnected) {
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    const std::vector<int16_t> trace(400, int16_t(5 << 10 | 600));
    const auto height = [](const CPulrec& shown) { return shown.CurrentAScan().GateA.PeakAmp; };
    for (const auto& [own, other] : {std::pair(7, 8), {8, 7}}) {
        SCOPED_TRACE(own);
        info.HardwareType = own;
        channel.Unfreeze();
        channel.ChangeParamValue(Gain, 10);
        channel.SetCurrentAScanFromArrays(trace, trace);
        const float recorded = height(channel);
        ASSERT_GT(recorded, 0.05F);
        Save();
        info.HardwareType = other;
        for (int visit = 0; visit < 2; ++visit) {
            CPulrec file;
            file.Recorded = visit == 0;
            for (CPulrec* reader : {&channel, &file}) {
                ASSERT_EQ(reader->LoadSettingsFile(File()), ResultCode::Ok);
                reader->SetCurrentAScan(*std::make_unique<CAScan>(reader->CurrentAScan()));
                EXPECT_FLOAT_EQ(height(*reader), recorded);
            }
            Save(); // from the other instrument
        }
        channel.Unfreeze();
        channel.SetCurrentAScanFromArrays(trace, trace);
        EXPECT_GT(std::abs(height(channel) / recorded - 1), 0.1F) << "now it is this one's";
    }
}

TEST_F(SetValues, AFrozenAScanIsFormedAsItWasSeenWhateverIsPreferredLater) {
    // An echo at 3/10 of the display in the first trace, at 6/10 in the second.
    const auto trace = [&](double place) {
        return SyntheticTrace(400, {{place, 0.8}}, double(Value(Gain)));
    };
    const auto place = [&] { return channel.CurrentAScan().GateA.PeakPos; };
    channel.ChangeParamValue(aStart, 1);
    channel.ChangeParamValue(aWidth, 30);
    channel.AScanLogic = TraceLogic::Maximum;
    channel.SetCurrentAScanFromArrays(trace(0.3), trace(0.6));
    channel.SetFreezeMode(FreezeMode::Frozen);
    for (int visit = 0; visit < 2; ++visit) {
        Reenter();
        EXPECT_NEAR(place(), 0.3, 0.01);
        channel.AScanLogic = TraceLogic::Minimum;
        channel.StepParamUp(MeasValue);
        EXPECT_NEAR(place(), 0.3, 0.01);
    }
    Save();
    CPulrec file;
    file.Recorded = true;
    ASSERT_EQ(file.LoadSettingsFile(File()), ResultCode::Ok);
    EXPECT_EQ(file.AScanLogic, TraceLogic::Maximum);
    channel.LeaveFreeze();
    channel.SetCurrentAScanFromArrays(trace(0.3), trace(0.6));
    EXPECT_NEAR(place(), 0.6, 0.01) << "a new one goes by today's";
}

TEST_F(SetValues, AFileThatWasSavedWithoutAnAScanHasNone) {
    ASSERT_GT(channel.ShownSamples(), 0);
    Save();
    ShowEchoes(channel, {{0.4, 0.8}}, double(Value(Gain)));
    ASSERT_EQ(channel.LoadSettingsFile(File()), ResultCode::Ok);
    EXPECT_FALSE(channel.CurrentAScan().HasSamples()) << "neither silence nor the one of before";
}

TEST_F(SetValues, TheStandardLevelRestsWhileItsGateHasAGainOfItsOwn) {
    channel.ChangeParamValue(bSwitch, 1);
    channel.ChangeParamValue(bStart, 10); // gate A lies from 3 to 15 mm
    channel.EnableStandardLevel(true);
    channel.ChangeParamValue(BGain, 36);
    EXPECT_TRUE(channel.HasStandardLevel());
    channel.ChangeParamValue(AGain, 36);
    EXPECT_FALSE(channel.HasStandardLevel());
    channel.SetAGainFromGain();
    EXPECT_TRUE(channel.HasStandardLevel());
}

TEST_F(SetValues, WhatIsSetInTheDgsPanelStaysThereWhenItIsClosedUnused) {
    for (const bool again : {false, true}) {
        channel.EnterDgsMode();
        if (!again) {
            channel.DgsData().SelectProbe(3);
            channel.DgsData().SelectDiameter(4);
            channel.RecomputeDgsCurves();
            channel.ChangeParamValue(TransLoss, 3);
            channel.ChangeParamValue(MatAtten, 12);
        }
        EXPECT_EQ(channel.DgsData().ProbeIndex(), 3);
        EXPECT_EQ(channel.DgsData().DiameterIndex(), 4);
        EXPECT_EQ(Value(TransLoss), 3);
        EXPECT_EQ(Value(MatAtten), 12);
        channel.CloseDgsPanel();
        EXPECT_EQ(Value(Range), 40);
    }
}

TEST_F(SetValues, TheInterfaceGateRestsOnAnInstrumentThatHasNone) {
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    channel.ChangeParamValue(IEActive, 1);
    channel.TrackInterfaceEcho(9);
    const std::function<void()> ways[] = {[&] { channel.OnIEGateCapability(); },
                                          [&] { Reenter(); }};
    for (const auto& way : ways) {
        SCOPED_TRACE(&way - ways);
        info.IEAvailable = false;
        way();
        EXPECT_FALSE(channel.FollowsInterfaceEcho());
        EXPECT_EQ(Value(ProbeDelay), 4.1F);
        EXPECT_THAT(channel.LimitedByInstrument(), ElementsAre(IEActive)) << "so it is told";
        Reenter();
        info.IEAvailable = true;
        way();
        EXPECT_TRUE(channel.FollowsInterfaceEcho());
        EXPECT_TRUE(channel.LimitedByInstrument().empty());
        channel.TrackInterfaceEcho(9);
        EXPECT_EQ(Value(ProbeDelay), 9);
    }
    channel.ChangeParamValue(IEActive, 0);
    Reenter();
    EXPECT_FALSE(channel.FollowsInterfaceEcho());
}

TEST_F(SetValues, AnInterfaceGateThatWaitsInAFileIsOnWithTheFirstNewAScan) {
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    channel.ChangeParamValue(IEActive, 1);
    info.IEAvailable = false;
    channel.OnIEGateCapability();
    channel.SetCurrentAScanFromArrays(std::vector<int16_t>(400, 9), std::vector<int16_t>(400, 9));
    Save();
    channel.LoadFromRegistry("Other");
    info.IEAvailable = true;

    CPulrec scan; // whose settings these are
    scan.Recorded = true;
    ASSERT_EQ(scan.LoadSettingsFile(File()), ResultCode::Ok);
    scan.LeaveFreeze();
    EXPECT_FALSE(scan.FollowsInterfaceEcho());

    ASSERT_EQ(channel.LoadSettingsFile(File()), ResultCode::Ok);
    for (const bool again : {false, true}) {
        SCOPED_TRACE(again);
        if (again)
            Reenter();
        channel.OnIEGateCapability();
        EXPECT_EQ(channel.Freeze, FreezeMode::Frozen);
        EXPECT_FALSE(channel.FollowsInterfaceEcho()) << "this A-scan was made without it";
        EXPECT_EQ(Value(ProbeDelay), 4.1F);
        EXPECT_TRUE(channel.LimitedByInstrument().empty());
    }
    channel.Unfreeze();
    EXPECT_TRUE(channel.FollowsInterfaceEcho());
    channel.TrackInterfaceEcho(9);
    EXPECT_EQ(Value(ProbeDelay), 9);
    channel.ChangeParamValue(IEActive, 0);
    EXPECT_EQ(Value(ProbeDelay), 4.1F);
}

TEST_F(SetValues, AFrozenAScanStaysWhenTheInstrumentLosesItsInterfaceGate) {
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    channel.ChangeParamValue(IEActive, 1);
    channel.TrackInterfaceEcho(9);
    channel.SetGateAView(true);
    channel.SetFreezeMode(FreezeMode::Frozen);
    info.IEAvailable = false;
    channel.OnIEGateCapability();
    EXPECT_EQ(channel.Freeze, FreezeMode::Frozen);
    EXPECT_EQ(Value(ProbeDelay), 9) << "it counts from its surface";
    EXPECT_EQ(Value(Range), 12);
    channel.Unfreeze();
    EXPECT_FALSE(channel.FollowsInterfaceEcho());
    EXPECT_EQ(Value(ProbeDelay), 4.1F);
    EXPECT_EQ(Value(Range), 40);
    EXPECT_THAT(channel.LimitedByInstrument(), ElementsAre(IEActive)) << "so it is told";
}

TEST_F(SetValues, AGateStaysWhereItWasSetThoughItsInterfaceGateComesBackInItsView) {
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    channel.ChangeParamValue(IEActive, 1);
    const std::function<void()> ways[] = {[&] { channel.OnIEGateCapability(); }, [] {}};
    for (const auto& way : ways) {
        info.IEAvailable = false;
        channel.OnIEGateCapability();
        channel.SetGateAView(true);
        info.IEAvailable = true;
        way();
        Reenter();
        EXPECT_EQ(Value(aStart), 3) << &way - ways;
    }
}

TEST_F(SetValues, AnInstrumentWithoutInterfaceGateTellsTheDelaysThatAFileLeaves) {
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    channel.ChangeParamValue(IEActive, 1);
    channel.TrackInterfaceEcho(9);
    Save();
    for (const bool connectedFirst : {false, true}) {
        SCOPED_TRACE(connectedFirst);
        info.IEAvailable = !connectedFirst;
        told.clear();
        Open();
        info.IEAvailable = false;
        channel.OnIEGateCapability();
        EXPECT_EQ(Value(ProbeDelay), 9);
        EXPECT_THAT(told, ElementsAre(IEActive, ProbeDelay, DisplayDelay));
    }
}

TEST_F(SetValues, AFileSaysWithWhatPulseItsAScanWasMadeAlsoOnOtherHardware) {
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    info.HardwareType = 9;
    CPulrec maker;
    for (const auto& [param, value] :
         {std::pair(PulseWidth, 150.0F), {PulseShape, 1}, {PulseWidth, 992}})
        maker.ChangeParamValue(param, value);
    ASSERT_EQ(maker.SaveSettingsFile(File(), {}), ResultCode::Ok);
    info.HardwareType = 8;
    const auto sentPulse = [this](CPulrec& sender) {
        sender.SendAllParams();
        float pulse = 0; // behind two numbers, each parameter's index and value
        std::memcpy(&pulse, instrument.FullChannel.data() + 8 + 8 * int(PulseWidth) + 4, 4);
        return pulse;
    };
    CPulrec other{ChannelKind::Live};
    for (int visit = 0; visit < 2; ++visit) { // the second file was saved on this hardware
        ASSERT_EQ(other.LoadSettingsFile(File()), ResultCode::Ok);
        EXPECT_EQ(other.At(PulseWidth).GetValueText(), "5000 ");
        EXPECT_EQ(sentPulse(other), 191) << "it can't do more";
        other.SaveToRegistry("Of the file");
        other.LoadFromRegistry("Other");
        other.LoadFromRegistry("Of the file");
        EXPECT_EQ(other.At(PulseWidth).GetValueText(), "5000 ") << "entered again";
        ASSERT_EQ(other.SaveSettingsFile(File(), {}), ResultCode::Ok);
    }
    other.Unfreeze();
    EXPECT_EQ(other.At(PulseWidth).GetValueText(), "995 ") << "for the A-scans to come";

    info.HardwareType = 9;
    CPulrec able{ChannelKind::Live};
    ASSERT_EQ(able.LoadSettingsFile(File()), ResultCode::Ok);
    EXPECT_EQ(sentPulse(able), 992);
}

TEST_F(SetValues, ThePulseShapeOfAFileComesBackOnTheInstrumentThatHasIt) {
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    info.HardwareType = 10; // two bipolar ones
    CPulrec maker;
    maker.ChangeParamValue(PulseWidth, 50);
    maker.ChangeParamValue(PulseShape, 2);
    ASSERT_EQ(maker.SaveSettingsFile(File(), {}), ResultCode::Ok);
    for (const auto& [type, shape] : {std::pair(9, 1.0F), {10, 2.0F}}) {
        info.HardwareType = type;
        CPulrec other{ChannelKind::Live};
        if (type == 9)
            ASSERT_EQ(other.LoadSettingsFile(File()), ResultCode::Ok);
        else
            other.LoadFromRegistry("Set-up");
        EXPECT_EQ(other.GetParamFloat(PulseShape), shape);
        other.SaveToRegistry("Set-up");
        ASSERT_EQ(other.SaveSettingsFile(File(), {}), ResultCode::Ok);
        ASSERT_EQ(other.LoadSettingsFile(File()), ResultCode::Ok);
        EXPECT_EQ(other.At(PulseShape).OwnValue(), 2) << "from a file of this instrument, too";
    }
}

TEST_F(SetValues, TheCutsOfTheFilterStayApart) {
    channel.ChangeParamValue(Filter, 1);
    channel.ChangeParamValue(HighCut, 15);
    for (int visit = 0; visit < 2; ++visit) {
        EXPECT_FLOAT_EQ(Value(LowCut), 14.9F);
        EXPECT_FLOAT_EQ(Value(HighCut), 15);
        Reenter();
    }
}

TEST_F(SetValues, AReadoutComesBackWithItsGate) {
    channel.SetChoice(ReadoutKind::DepthA);
    channel.ChangeParamValue(aSwitch, 0);
    EXPECT_EQ(channel.GetReadoutKind(), ReadoutKind::Off);
    Reenter();
    Save();
    Open();
    channel.ChangeParamValue(aSwitch, 1);
    EXPECT_EQ(channel.GetReadoutKind(), ReadoutKind::DepthA);
    channel.ChangeParamValue(bSwitch, 1);
    channel.ChangeParamValue(aSwitch, 0);
    channel.StepParamUp(MeasValue);
    channel.ChangeParamValue(aSwitch, 1);
    EXPECT_EQ(channel.GetReadoutKind(), ReadoutKind::TimeB) << "chosen meanwhile";
}

TEST_F(SetValues, AReadoutAgainstTheCurveComesBackWithIt) {
    const auto rate = [&](DacMode mode) {
        channel.ChangeParamValue(DACMode, ValueOf(mode));
        return channel.GetReadoutKind();
    };
    channel.At(DACPoints).SetMax(2);
    channel.At(DACPoints).ForceValue(2);
    for (const int point : {0, 1})
        channel.Curves.DacPoints[0][size_t(point)] = {
            .Time = float(4 + 4 * point), .Gain = 30, .SampleLevel = 1'000'000 - 400'000 * point};
    rate(DacMode::Curve);
    channel.SetChoice(ReadoutKind::CurveLevelA);
    EXPECT_EQ(rate(DacMode::Tcg), ReadoutKind::Off);
    Reenter();
    EXPECT_EQ(rate(DacMode::Curve), ReadoutKind::CurveLevelA);
}

/// The surface came after 9.3 microseconds, and 33 mm of steel are 11.15.
TEST_F(SetValues, AGateViewBehindWaterIsOpenedWhereItWasSaved) {
    channel.ChangeParamValue(Range, 50);
    channel.ChangeParamValue(IEEnd, 20);
    channel.ChangeParamValue(IEStart, 8);
    channel.ChangeParamValue(IEActive, 1);
    channel.TrackInterfaceEcho(9.3F);
    channel.ChangeParamValue(aStart, 33);
    channel.ChangeParamValue(aWidth, 6);
    channel.SetGateAView(true);
    channel.GateView.InForce = true; // as the instrument confirms
    channel.TrackInterfaceEcho(9.3F + 11.149F);
    const auto delays = [&] {
        return ElementsAre(FloatNear(9.3F, 0.01F), FloatNear(20.45F, 0.01F));
    };
    const auto values = [&] { return std::array{Value(ProbeDelay), Value(DisplayDelay)}; };
    EXPECT_THAT(values(), delays());
    Save();
    ASSERT_EQ(channel.LoadSettingsFile(File()), ResultCode::Ok);
    EXPECT_THAT(values(), delays());
    Reenter();
    EXPECT_THAT(values(), delays());
    CPulrec recording;
    recording.Recorded = true;
    ASSERT_EQ(recording.LoadSettingsFile(File()), ResultCode::Ok);
    for (const CPulrec* opened : {&channel, &recording})
        EXPECT_EQ(opened->GetParamFloat(aStart), 33);
}

/// The A-scan holds the 8 mm behind a depth of 8 mm, and the back wall's echo stands in its middle.
TEST_F(SetValues, AWallIsAsThickWhateverBecomesOfTheGateInWhoseViewItWasRecorded) {
    const auto depth = [](CPulrec& opened) {
        opened.EvaluateGates(opened.CurrentAScan());
        return opened.FormatReadout(opened.CurrentAScan(), ReadoutKind::SoundPathA)->Value;
    };
    for (const bool behindWater : {false, true})
        for (const auto& [changed, value] :
             {std::pair(aStart, 10), {aWidth, 5}, {Display, ValueOf(DisplayMode::Logarithmic)}}) {
            SCOPED_TRACE(testing::Message() << channel.At(changed).Key().toStdString()
                                            << (behindWater ? " behind water" : ""));
            channel.LoadFromRegistry("Never used");
            for (const auto& [param, set] : {std::pair(USVelocity, 5920),
                                             {Range, 40},
                                             {aSwitch, 1},
                                             {aStart, 8},
                                             {aWidth, 8},
                                             {MeasMode, 1},
                                             {IEEnd, 20},
                                             {IEStart, 8},
                                             {IEActive, behindWater}})
                channel.ChangeParamValue(param, float(set));
            channel.TrackInterfaceEcho(9.3F);
            channel.SetGateAView(true);
            channel.OnInstrumentIEFlags(); // it confirms the view
            channel.TrackInterfaceEcho(9.3F + 2.703F);
            ShowEchoes(channel, {{0.5, 0.6}}, 30);
            channel.SetFreezeMode(FreezeMode::Frozen);
            Save();

            CPulrec recording;
            recording.Recorded = true;
            ASSERT_EQ(recording.LoadSettingsFile(File()), ResultCode::Ok);
            recording.ChangeParamValue(changed, float(value));
            const float start = recording.GetParamFloat(aStart);
            ASSERT_EQ(recording.SaveSettingsFile(File(), {}), ResultCode::Ok);
            CPulrec again;
            again.Recorded = true;
            for (CPulrec* opened : {&again, &channel})
                ASSERT_EQ(opened->LoadSettingsFile(File()), ResultCode::Ok);
            EXPECT_EQ(again.GetParamFloat(aStart), start);
            for (CPulrec* opened : {&recording, &again, &channel}) {
                while (opened->GetDisplayMode() != DisplayMode::FullWave)
                    opened->StepParamUp(Display);
                EXPECT_NEAR(depth(*opened), 12, 0.1);
            }
        }
}

/// The search lasts no longer than 20 mm of steel, 6.8 microseconds.
TEST_F(SetValues, ARecordingTellsTheInterfaceGateWithWhichItWasMade) {
    channel.SetIEGateTimes(5, 17);
    channel.ChangeParamValue(IEActive, 1);
    channel.ChangeParamValue(Range, 20);
    const float end = Value(IEEnd);
    EXPECT_LT(end, 12);
    Save();
    CPulrec recording;
    recording.Recorded = true;
    ASSERT_EQ(recording.LoadSettingsFile(File()), ResultCode::Ok);
    EXPECT_EQ(recording.GetParamFloat(IEEnd), end);
    Open();
    channel.ChangeParamValue(Range, 40);
    EXPECT_EQ(Value(IEEnd), 17) << "and what was set comes back";
}

/// The first echo lies 4 microseconds behind the surface, also where the gate begins in the
/// surface's echo and so finds it at its own start.
TEST_F(SetValues, ACurveOfAFileKeepsItsDistanceBehindTheSurface) {
    for (const float surface : {9.0F, 8.0F}) {
        SCOPED_TRACE(surface);
        channel.ChangeParamValue(IEEnd, 20);
        channel.ChangeParamValue(IEStart, 8);
        channel.ChangeParamValue(IEActive, 1);
        channel.TrackInterfaceEcho(surface);
        channel.At(DACPoints).SetMax(2);
        channel.At(DACPoints).ForceValue(2);
        std::vector<DacPoint> points(2);
        for (const int point : {0, 1})
            points[size_t(point)] = {.Time = surface + float(4 + 4 * point),
                                     .Gain = 30,
                                     .SampleLevel = 1'000'000 - 400'000 * point};
        channel.TakeStoredPoints(points);
        channel.ChangeParamValue(DACMode, ValueOf(DacMode::Curve));
        Save();
        channel.TrackInterfaceEcho(13.5F);
        Open();
        channel.TrackInterfaceEcho(13.5F);
        EXPECT_NEAR(channel.TimeOf(channel.Curves.DacPoints[0][0]), 17.5, 0.01);
    }
}

TEST_F(SetValues, GateAComesBackWhenTheApiToolHasMeasuredInIt) {
    channel.ChangeParamValue(Display, ValueOf(DisplayMode::RF));
    channel.ChangeParamValue(aThreshold, -30);
    channel.ChangeParamValue(Display, ValueOf(DisplayMode::FullWave));
    const std::vector<int16_t> trace = SyntheticTrace(400, {{0.5, 0.8}}, double(Value(Gain)));
    const std::function<void()> ways[] = {[&] { channel.Unfreeze(); }, [&] { Reenter(); },
                                          [&] {
                                              Save();
                                              Open();
                                          }};
    for (const auto& way : ways) {
        SCOPED_TRACE(&way - ways);
        channel.SetFreezeMode(FreezeMode::PeakHold);
        channel.SetCurrentAScanFromArrays(trace, trace);
        ASSERT_TRUE(channel.DefineFromHalfAmplitudeWidth());
        EXPECT_LT(Value(aWidth), 2);
        EXPECT_NEAR(channel.GateA().Threshold, 40, 1);
        channel.SetGateFromScreen(CPulrec::BitGateA, 0.45F, -1, 30); // he drags it
        const float start = Value(aStart);
        channel.StepParamUp(aStart); // and steps it
        EXPECT_FLOAT_EQ(Value(aStart), start + 2);
        EXPECT_LT(Value(aWidth), 2);
        way();
        channel.LeaveFreeze();
        EXPECT_THAT((std::array{Value(aStart), Value(aWidth), Value(aThreshold)}),
                    ElementsAre(3, 12, 30));
        EXPECT_EQ(channel.GateA().Threshold, 30);
        EXPECT_EQ(channel.At(aThreshold).OwnValue(), -30);
    }
}

TEST_F(SetValues, CurvesBesideADacOutlastEveryModeThatHidesThem) {
    channel.At(DACPoints).SetMax(2);
    channel.At(DACPoints).ForceValue(2);
    std::vector<DacPoint> points{{.Time = 5, .Gain = 30, .SampleLevel = 900'000},
                                 {.Time = 9, .Gain = 30, .SampleLevel = 500'000}};
    channel.TakeStoredPoints(points);
    const auto stepTo = [this](Param param, auto item) {
        for (int step = 0; step < 8 && Value(param) != ValueOf(item); ++step)
            channel.StepParamUp(param);
    };
    stepTo(DACMode, DacMode::Curve);
    channel.SetDacCurveOffset(0, 3);
    channel.SetDacCurveOffset(1, -6);
    const std::function<void()> hide[] = {
        [&] { stepTo(Display, DisplayMode::RF); },
        [&] { stepTo(DACMode, DacMode::Off); },
        [&] { stepTo(DACMode, DacMode::Tcg); },
        [&] {
            channel.EnterDgsMode();
            channel.CloseDgsPanel();
        },
        [&] { Reenter(); },
        [&] {
            Save();
            Open();
        },
    };
    for (const auto& first : hide)
        for (const auto& second : hide) {
            first();
            second();
            stepTo(Display, DisplayMode::FullWave);
            stepTo(DACMode, DacMode::Curve);
            EXPECT_EQ(std::pair(Value(Curve1), Value(Curve2)), std::pair(3.0F, -6.0F))
                << &first - hide << " and " << &second - hide;
        }
}

TEST_F(SetValues, AGateViewComesBackThoughTheSetUpWasLeftInTheLogarithmicDisplay) {
    channel.SetGateAView(true);
    channel.ChangeParamValue(Display, ValueOf(DisplayMode::Logarithmic));
    Reenter();
    EXPECT_EQ(Value(Range), 40);
    channel.ChangeParamValue(Display, ValueOf(DisplayMode::FullWave));
    EXPECT_TRUE(channel.GateView.ShowsA());
    EXPECT_EQ(Value(Range), 12);
    channel.SetGateAView(false);
    EXPECT_EQ(Value(Range), 40);
}

TEST_F(SetValues, AreThoseThatWereChosenWhilePointsAreRecorded) {
    const auto set = [&] { return std::pair(channel.GetMeasMode(), channel.GetReadoutKind()); };
    const auto choose = [&](MeasuringMode mode, ReadoutKind readout) {
        channel.ChangeParamValue(MeasMode, ValueOf(mode));
        channel.ChangeParamValue(MeasValue, ValueOf(readout));
    };
    choose(MeasuringMode::FirstPeak, ReadoutKind::DepthA);
    for (const bool chooses : {false, true}) {
        channel.StepParamUp(DACMode);
        ASSERT_EQ(channel.GetDacMode(), DacMode::Recording);
        EXPECT_EQ(set(), std::pair(MeasuringMode::Peak, ReadoutKind::HeightA));
        if (chooses)
            choose(MeasuringMode::Flank, ReadoutKind::TimeA);
        channel.StepParamUp(DACMode);
        EXPECT_EQ(set(), chooses ? std::pair(MeasuringMode::Flank, ReadoutKind::TimeA)
                                 : std::pair(MeasuringMode::FirstPeak, ReadoutKind::DepthA));
    }
    channel.StepParamUp(DACMode);
    EXPECT_EQ(set(), std::pair(MeasuringMode::Peak, ReadoutKind::HeightA)) << "for the next curve";
}

TEST_F(SetValues, TheScreenHearsWhatStandsInTheirPlace) {
    channel.ChangeParamValue(MeasValue, ValueOf(ReadoutKind::SoundPathA));
    channel.ChangeParamValue(AGain, 42);
    const std::pair<std::function<void()>, std::vector<Param>> changes[] = {
        {[&] { channel.ChangeParamValue(aSwitch, 0); }, {MeasValue}},
        {[&] { channel.ChangeParamValue(aSwitch, 1); }, {MeasValue}},
        {[&] { channel.StepParamUp(DACMode); }, {MeasValue, MeasMode, AGain}}, // to record points
        {[&] { channel.StepParamUp(DACMode); }, {MeasValue, MeasMode, AGain}},
    };
    for (const auto& [change, params] : changes) {
        heard.clear();
        change();
        for (const Param param : params)
            EXPECT_TRUE(heard.contains(param)) << int(param) << " by " << &change - &changes->first;
    }
}

TEST_F(SetValues, TheExtendedViewIsNoRange) {
    for (int visit = 0; visit < 3; ++visit) {
        channel.SetExtendedView(true);
        EXPECT_FLOAT_EQ(Value(Range), 44);
        Reenter();
        EXPECT_FLOAT_EQ(Value(Range), 40);
    }
}

/// He drags the trace, or looks at a tenth more, and does something else before that is over.
TEST_F(SetValues, NothingThatWasOnlyLookedAtTakesTheirPlace) {
    const auto type = [this](Param param, float value) {
        return [=, this] { channel.ChangeParamValue(param, value); };
    };
    const auto setTo = [](CPulrec& c, Param param, float value) {
        return [&c, param, value] { c.SetParamValue(param, value); };
    };
    const auto view = [this](bool on) { return [this, on] { channel.SetGateAView(on); }; };
    const auto probeOfDiagram = [this] {
        channel.EnterDgsMode();
        channel.DgsData().SelectProbe(0);
        channel.RecomputeDgsCurves();
    };
    const auto open = [this] {
        Open();
        channel.SendAllParams(); // as who opens a file does
    };
    using Steps = std::vector<std::function<void()>>;
    struct Case {
        const char* Name;
        Steps Meanwhile, Afterwards;
        float Delay = 1, Range = 40;
    };
    const Case cases[] = {
        {"nothing", {}, {}},
        {"gain", {type(Gain, 36)}, {}},
        {"delay", {type(DisplayDelay, 3)}, {}, 3},
        {"delay by a button", {[this] { channel.StepParamUp(DisplayDelay); }}, {}, 1.1F},
        {"delay by the program", {setTo(channel, DisplayDelay, 3)}, {}, 3},
        {"range", {type(Range, 60)}, {}, 1, 60},
        {"range by the program", {setTo(channel, Range, 60)}, {}, 1, 60},
        {"velocity", {type(USVelocity, 3240), type(USVelocity, 5920)}, {}},
        {"gate view", {view(true)}, {view(false)}},
        {"gate view, over at once", {view(true), view(false)}, {}},
        {"gate view and range", {view(true), type(Range, 60)}, {}, 1, 60},
        {"interface gate", {type(IEActive, 1)}, {type(IEActive, 0)}},
        {"interface gate and its view",
         {type(IEActive, 1), view(true)},
         {view(false), type(IEActive, 0)}},
        {"diagram", {probeOfDiagram}, {[this] { channel.CloseDgsPanel(); }}},
        {"diagram, closed at once", {probeOfDiagram, [this] { channel.CloseDgsPanel(); }}, {}},
        {"left and entered", {[this] { Reenter(); }}, {}},
        {"restart", {[this] { channel.SaveToRegistry("Set-up"); }}, {[this] {
             channel.LoadFromRegistry("Set-up");
         }}},
        {"file", {[this] { Save(); }}, {type(DisplayDelay, 5), type(Range, 9), open}},
        {"file, opened at once", {[this] { Save(); }, open}, {}},
        {"copy",
         {[this] {
             CPulrec copy;
             copy.CopyFrom(channel);
             EXPECT_FLOAT_EQ(copy.At(DisplayDelay).OwnValue(), 1);
             EXPECT_FLOAT_EQ(copy.At(Range).OwnValue(), 40);
             channel.CopyFrom(copy);
             channel.SendAllParams();
         }},
         {}},
    };
    for (const bool drags : {true, false})
        for (const Case& c : cases) {
            SCOPED_TRACE(std::string(drags ? "dragged: " : "extended: ") + c.Name);
            channel.ChangeParamValue(DisplayDelay, 1);
            channel.ChangeParamValue(Range, 40);
            if (drags) {
                channel.DragDisplayDelay(7.75F);
                ASSERT_FLOAT_EQ(Value(DisplayDelay), 7.75F);
            } else {
                channel.SetExtendedView(true);
                ASSERT_FLOAT_EQ(Value(Range), 44);
            }
            for (const auto& step : c.Meanwhile)
                step();
            channel.RestoreDisplayDelay();
            channel.SetExtendedView(false);
            for (const auto& step : c.Afterwards)
                step();
            EXPECT_FLOAT_EQ(Value(DisplayDelay), c.Delay);
            EXPECT_FLOAT_EQ(Value(Range), c.Range);
            EXPECT_EQ(instrument.Values.at(int(DisplayDelay)), Value(DisplayDelay));
            EXPECT_EQ(instrument.Values.at(int(Range)), Value(Range));
        }
}

TEST_F(SetValues, AnEchoThatWasFrozenInTheExtendedViewKeepsItsDepth) {
    for (const auto& [param, value] :
         {std::pair(ProbeDelay, 0.0F), {DisplayDelay, 0}, {MeasMode, ValueOf(MeasuringMode::Peak)}})
        channel.ChangeParamValue(param, value);
    const auto expectEcho = [&](const char* when) {
        channel.EvaluateGates(channel.CurrentAScan());
        const auto depth = channel.FormatReadout(channel.CurrentAScan(), ReadoutKind::SoundPathA);
        EXPECT_NEAR(depth.value_or(Readout()).Value, 11, 0.15) << when;
    };
    channel.SetExtendedView(true); // 44 mm
    const std::vector<int16_t> trace = SyntheticTrace(400, {{0.25, 0.8}}, double(Value(Gain)));
    CAScan scan(400);
    scan.SetData(trace, trace);
    channel.SetCurrentAScan(scan);
    channel.SetFreezeMode(FreezeMode::Frozen);
    expectEcho("frozen");
    Save();
    Reenter();
    EXPECT_FLOAT_EQ(Value(Range), 40);
    expectEcho("left and entered");
    ASSERT_EQ(channel.LoadSettingsFile(File()), ResultCode::Ok);
    EXPECT_FLOAT_EQ(Value(Range), 40);
    expectEcho("opened");
}

TEST_F(SetValues, AGateMovesOverAnEchoThatWasFrozenInTheExtendedView) {
    channel.SetExtendedView(true);
    channel.SetFreezeMode(FreezeMode::Frozen);
    channel.ChangeParamValue(aStart, 5);
    EXPECT_EQ(channel.Freeze, FreezeMode::Frozen);
    EXPECT_FLOAT_EQ(Value(Range), 44) << "what is frozen stays as it was seen";
    channel.LeaveFreeze();
    channel.ChangeParamValue(aStart, 3);
    EXPECT_FLOAT_EQ(Value(Range), 40);
}

TEST_F(SetValues, TheStandardLevelRestsWithoutItsGateAndWhilePointsAreRecorded) {
    channel.EnableStandardLevel(true);
    channel.ChangeParamValue(aSwitch, 0);
    EXPECT_FALSE(channel.HasStandardLevel());
    Reenter();
    Save();
    Open();
    channel.ChangeParamValue(aSwitch, 1);
    EXPECT_TRUE(channel.HasStandardLevel());
    channel.StepParamDown(DACMode);
    EXPECT_FALSE(channel.HasStandardLevel());
    channel.StepParamDown(DACMode);
    EXPECT_TRUE(channel.HasStandardLevel());
    channel.SetChoice(DisplayMode::FullWave);
    for (const DisplayMode display : {DisplayMode::Logarithmic, DisplayMode::FullWave}) {
        channel.ChangeParamValue(Display, ValueOf(display));
        EXPECT_EQ(channel.HasStandardLevel(), display == DisplayMode::FullWave);
        Reenter();
    }
    for (const auto& [param, value] : {std::pair(bSwitch, 1), {bStart, 20}, {bWidth, 10}})
        channel.ChangeParamValue(param, float(value));
    channel.SetGateBView(true);
    EXPECT_FALSE(channel.HasStandardLevel()) << "gate A is out of sight";
    channel.ChangeParamValue(Range, 50);
    EXPECT_TRUE(channel.HasStandardLevel());
    channel.ChangeParamValue(DisplayDelay, 15);
    EXPECT_FALSE(channel.HasStandardLevel()) << "the display begins behind gate A";
    channel.SetGateAView(true);
    EXPECT_TRUE(channel.HasStandardLevel()) << "gate A fills the display";
    channel.SetGateAView(false);
    channel.ChangeParamValue(DisplayDelay, 0);
    EXPECT_TRUE(channel.HasStandardLevel());
    channel.ChangeParamValue(aSwitch, 0);
    channel.EnableStandardLevel(false);
    channel.ChangeParamValue(aSwitch, 1);
    EXPECT_FALSE(channel.HasStandardLevel()) << "switched off meanwhile";
    Save();
    channel.EnableStandardLevel(true);
    channel.ChangeParamValue(aSwitch, 0);
    Open();
    EXPECT_FALSE(channel.HasStandardLevel()) << "the file has none";
}

TEST_F(SetValues, TheDelaysOfAnEarlierVersionComeBackWhenItsInterfaceGateEnds) {
    channel.SetIEGateTimes(8, 16);
    channel.ChangeParamValue(IEActive, 1);
    channel.TrackInterfaceEcho(13.5F);
    channel.SaveToRegistry("Set-up");
    // It stored the echo's, and the others as texts.
    CRegistry key("KAVORN\\PELVISTA\\Set-up\\CH0");
    key.DeleteValue("InterfaceEcho");
    key.WriteFloat("ProbeDelay", 13.5F);
    key.WriteFloat("DisplayDelay", 13.5F);
    CRegistry texts("KAVORN\\PELVISTA\\Set-up");
    texts.WriteString("LastProbeDelay", "4.1 µs");
    texts.WriteString("LastDisplayDelay", "1 µs");
    CPulrec next{ChannelKind::Live};
    next.LoadFromRegistry("Set-up");
    EXPECT_EQ(next.GetParamFloat(ProbeDelay), 13.5F);
    next.ChangeParamValue(IEActive, 0);
    EXPECT_EQ(next.GetParamFloat(ProbeDelay), 4.1F);
    EXPECT_EQ(next.GetParamFloat(DisplayDelay), 1);
}

TEST_F(SetValues, TheGatesOfAnEarlierVersionComeBackWhenItsLogarithmicDisplayEnds) {
    channel.ChangeParamValue(Display, ValueOf(DisplayMode::Logarithmic));
    channel.SaveToRegistry("Set-up");
    // It stored both gates as off, and what was set beside the channels.
    CRegistry key("KAVORN\\PELVISTA\\Set-up\\CH0");
    key.DeleteValue("InterfaceEcho");
    key.WriteFloat("aSwitch", 0);
    CRegistry("KAVORN\\PELVISTA\\Set-up").WriteFloat("aSwitch", 1);
    CPulrec next{ChannelKind::Live};
    next.LoadFromRegistry("Set-up");
    EXPECT_EQ(next.GetParamFloat(aSwitch), 0);
    next.ChangeParamValue(Display, ValueOf(DisplayMode::FullWave));
    EXPECT_EQ(next.GetParamFloat(aSwitch), 1);
    EXPECT_EQ(next.GetParamFloat(bSwitch), 0);
}

TEST_F(SetValues, StandardLevelAndPulseRateLockOutlastARestart) {
    channel.EnableStandardLevel(true);
    channel.SetPRFEnabled(false);
    channel.SaveToRegistry("Set-up");
    CPulrec next{ChannelKind::Live};
    next.LoadFromRegistry("Set-up");
    EXPECT_TRUE(next.HasStandardLevel());
    EXPECT_FALSE(next.PrfEnabled);
    EXPECT_FALSE(next.At(PRF).IsEnabled());
    next.LoadFromRegistry("Never used");
    EXPECT_FALSE(next.StandardLevelOn);
    EXPECT_TRUE(next.PrfEnabled && next.At(PRF).IsEnabled());
}

} // namespace
