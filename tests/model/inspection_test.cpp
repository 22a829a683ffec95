#include "model/channel/dgs_data.h"
#include "platform/settings_store.h"
#include "support/recording_instrument.h"
#include "support/synthetic_ascan.h"

#include <gtest/gtest.h>

using enum Param;

namespace {

using enum ReadoutKind;

/// Where sound comes back from a test piece, and how high it stands at 30 dB.
struct Reflector {
    double Path;
    double Height;
};

/// An operator with a probe on a test piece. Everything goes through the steps, typed values and
/// drags of a screen, and each A-scan is what the instrument would record with the settings.
class Inspection : public testing::Test {
protected:
    Inspection() {
        Type({{USVelocity, 3000}, {Range, 100}, {DisplayDelay, 0}, {ProbeDelay, 4}});
        channel.StepParamUp(MeasMode); // at the peak
    }
    void Type(std::initializer_list<std::pair<Param, float>> values) {
        for (const auto& [param, value] : values)
            channel.ChangeParamValue(param, value);
    }

    /// With what the instrument takes A-scans.
    struct Window {
        double Start, Duration; ///< microseconds
        int Samples;
    };
    Window SetWindow() const {
        const bool withInterface = channel.GetParamInt(IEActive) != 0;
        const AScanLayout layout = channel.ExpectedAScan();
        return {channel.GetParamFloat(withInterface ? IEStart : DisplayDelay),
                layout.Samples / double(SamplesPerMicrosecond), layout.Requested};
    }
    void Scan() {
        channel.OnInstrumentIEFlags(); // the answer to a change of the range
        Scan(SetWindow());
    }
    void Scan(const Window& window) {
        std::vector<SyntheticEcho> echoes;
        const auto add = [&](double time, double height) {
            const double place = (time - window.Start) / window.Duration;
            if (place >= 0 && place <= 1)
                echoes.push_back({place, height});
        };
        if (channel.GetParamInt(IEActive) != 0)
            add(surface, 0.9);
        for (const Reflector& reflector : piece)
            add(surface + channel.GetDisplayWindow().TimeOfPath(reflector.Path), reflector.Height);
        const std::vector<int16_t> trace = SyntheticTrace(window.Samples, echoes, 30);
        channel.SetCurrentAScanFromArrays(trace, trace);
    }
    void GateOver(double path) {
        const DisplayWindow window = channel.GetDisplayWindow();
        const double half = 5 / double(window.Range);
        channel.SetGateFromScreen(
            CPulrec::BitGateA, float(window.FractionAt(surface + window.TimeOfPath(path)) - half),
            float(2 * half), 5);
    }
    /// A DAC curve through the echoes of the reference piece.
    void RecordCurve(const std::vector<Reflector>& reference) {
        piece = reference;
        channel.StepParamUp(aSwitch);
        channel.StepParamDown(DACMode);
        for (const Reflector& hole : reference) {
            GateOver(hole.Path);
            Scan();
            channel.StepParamUp(DACPoints);
            for (int round = 0; round < 9 && !channel.IsGateAPeakAtTarget(); ++round) {
                Scan();
                channel.AutoGainGateA(true);
            }
            channel.AddDacPointAtPeak();
        }
        ASSERT_EQ(channel.GetParamInt(DACPoints), std::ssize(reference));
    }
    float Read(ReadoutKind readout) {
        Scan();
        return channel.FormatReadout(channel.CurrentAScan(), readout).value_or(Readout()).Value;
    }

    SettingsStore store{QString()};
    Provide<SettingsStore> provide{store};
    RecordingInstrument instrument;
    CPulrec channel{ChannelKind::Live};
    std::vector<Reflector> piece;
    double surface = 4; ///< microseconds until the sound enters the test piece
};

TEST_F(Inspection, GateTellsWhereTheEchoIs) {
    piece = {{30, 0.8}, {60, 0.5}};
    Type({{Angle, 60}});
    channel.StepParamUp(aSwitch);
    GateOver(30);
    EXPECT_NEAR(Read(TimeA), 20, 0.1);
    EXPECT_NEAR(Read(SoundPathA), 30, 0.15);
    EXPECT_NEAR(Read(DepthA), 15, 0.1);
    EXPECT_NEAR(Read(SurfaceDistanceA), 25.98, 0.15);
    EXPECT_NEAR(Read(HeightA), 80, 1);
    EXPECT_NEAR(Read(LevelA), 20 * std::log10(80.0 / 5), 0.1);
    Type({{Gain, 24}});
    EXPECT_NEAR(Read(HeightA), 40, 1);

    channel.SetGateAView(true);
    EXPECT_NEAR(Read(SoundPathA), 30, 0.05) << "seen closer";
    for (const char* when : {"seen closer", "before the instrument took the view over"}) {
        channel.StepParamUp(aSwitch);
        EXPECT_EQ(channel.GetParamFloat(Range), 100) << when;
        channel.StepParamUp(aSwitch);
        channel.SetGateAView(true);
    }
    channel.SetGateAView(false);
    EXPECT_NEAR(Read(SoundPathA), 30, 0.15);
}

TEST_F(Inspection, AtThePeakAWeakEchoHasItsPlaceAndSilenceHasNone) {
    channel.StepParamUp(aSwitch);
    channel.StepParamUp(bSwitch);
    Type({{aStart, 25}, {aWidth, 10}, {bStart, 25}, {bWidth, 10}});
    for (const auto& [display, threshold] :
         {std::pair(DisplayMode::FullWave, 40), {DisplayMode::RF, -40}}) { // the echo goes down
        Type({{Display, ValueOf(display)}, {aThreshold, threshold}, {bThreshold, threshold}});
        for (const ReadoutKind path : {SoundPathA, SoundPathB}) {
            SCOPED_TRACE(testing::Message() << threshold << " " << int(path));
            piece = {{30, 0.29}};
            EXPECT_NEAR(Read(path), 30, 0.15);
            channel.SetChoice(MeasuringMode::Flank);
            EXPECT_EQ(Read(path), -1);
            channel.SetChoice(MeasuringMode::Peak);
            piece.clear();
            EXPECT_EQ(Read(path), -1);
        }
    }
}

TEST_F(Inspection, RecordedCurveRatesEchoes) {
    RecordCurve({{20, 0.9}, {50, 0.4}, {80, 0.15}});
    Type({{DACPoints, 3}});
    channel.StepParamDown(DACMode);
    channel.StepParamDown(DACMode);
    ASSERT_EQ(channel.GetDacMode(), DacMode::Curve);

    piece = {{50, 0.2}, {80, 0.15}};
    const auto expectRatings = [&](const char* when) {
        SCOPED_TRACE(when);
        GateOver(50);
        EXPECT_NEAR(Read(CurveLevelA), -6, 0.2);
        GateOver(80);
        EXPECT_NEAR(Read(CurveLevelA), 0, 0.2);
    };
    expectRatings("as recorded");
    Type({{Gain, 36}});
    expectRatings("with more gain");
    Type({{Range, 60}, {DisplayDelay, 20}});
    expectRatings("in another part of the display");

    // Typed back to one point: the others are gone, and so is the curve.
    channel.StepParamUp(DACMode);
    channel.StepParamUp(DACMode);
    Type({{DACPoints, 1}});
    EXPECT_EQ(channel.GetParamInt(DACPoints), 1);
    EXPECT_EQ(channel.Curves.DacPoints[0][1].SampleLevel, 0);
    EXPECT_EQ(channel.GetParamInt(DacCurve), 0);
}

TEST_F(Inspection, DgsCurveRatesEchoes) {
    channel.StepParamUp(aSwitch);
    Type({{AGain, 50}}); // for gate A alone
    ASSERT_TRUE(channel.AGainOn);

    channel.EnterDgsMode();
    channel.DgsData().SelectProbe(0);
    channel.DgsData().SelectDiameter(5);
    channel.RecomputeDgsCurves();
    ASSERT_TRUE(channel.SetGainFromDgs(false));
    channel.DgsApplied = true;
    channel.CloseDgsPanel();
    ASSERT_EQ(channel.GetDacMode(), DacMode::Dgs);
    for (int step = 0; step < 2; ++step) {
        channel.StepParamUp(IEActive);
        EXPECT_FALSE(channel.At(ProbeDelay).IsEnabled()) << "it is the probe's";
    }

    const DacPoint& onCurve =
        channel.Curves.DacPoints[0][size_t(channel.DgsData().PointCount() / 2)];
    surface = channel.GetParamFloat(ProbeDelay);
    const double path = channel.GetDisplayWindow().PathOfTime(double(onCurve.Time) - surface);
    const double heightAt30 =
        double(onCurve.Amplitude) * std::pow(10, (30 - double(channel.GetParamFloat(Gain))) / 20);
    piece = {{path, heightAt30 / 2}};
    channel.StepParamUp(aSwitch);
    GateOver(path);
    EXPECT_NEAR(Read(CurveLevelA), -6, 0.2);
    Type({{Gain, channel.GetParamFloat(Gain) + 3}});
    EXPECT_NEAR(Read(CurveLevelA), -6, 0.2);
    Type({{Range, channel.GetParamFloat(Range) / 2}});
    GateOver(path);

    // The panel shows the probe's range again. The gate stays over its echo.
    channel.EnterDgsMode();
    EXPECT_NEAR(Read(SoundPathA), path, 1);
    channel.BeginDgsModify();
    channel.CloseDgsPanel();
    EXPECT_EQ(channel.GetDacMode(), DacMode::Off);
    EXPECT_EQ(channel.GetParamFloat(Range), 100);
    EXPECT_TRUE(channel.AGainOn);
}

/// The diagram alone says how high the hole's echo stands at each distance, 80 % at the most.
TEST_F(Inspection, DgsCurveIsTheDiagramsWhateverTheInterfaceGateDid) {
    constexpr int Probe = 0, Hole = 5;
    const auto expectDiagram = [&](const char* when) {
        SCOPED_TRACE(when);
        const DgsTable& table = *channel.DgsData().Table();
        const DgsProbe& probe = table.Probes[Probe];
        const auto& gains = table.ReflectorGains[Hole];
        const float nearField = probe.Frequency * 1000 * probe.CrystalDiameter *
                                probe.CrystalDiameter / 4 / probe.SoundVelocity;
        const float delayLine = probe.DelayPath * probe.DelayVelocity / probe.SoundVelocity;
        const float least = std::ranges::min(gains);
        int compared = 0;
        for (size_t i = 0; i < gains.size(); ++i) {
            const float path = nearField * table.DistanceRatios[i] - delayLine;
            if (path < 0 || path > probe.Range)
                continue;
            const auto point = size_t(std::lround(path / probe.Range * 399));
            EXPECT_NEAR(channel.Curves.DacTable[0][point],
                        0.8 * std::pow(10, (least - gains[i]) / 20), 0.02)
                << path << " mm";
            ++compared;
        }
        EXPECT_GT(compared, 5);
    };
    const auto chooseHole = [&] {
        channel.EnterDgsMode();
        channel.SetParamValue(MatAtten, 0);
        channel.DgsData().SelectProbe(Probe);
        channel.DgsData().SelectDiameter(Hole);
        channel.RecomputeDgsCurves();
    };
    channel.SetIEGateTimes(5, 30);
    surface = 10 * 2 / 1.48;
    for (const bool followed : {false, true}) {
        SCOPED_TRACE(followed ? "gate on" : "gate off");
        if (followed) {
            channel.StepParamUp(IEActive);
            Scan();
        }
        const float range = channel.GetParamFloat(Range);
        chooseHole();
        expectDiagram("chosen");
        channel.DgsApplied = true;
        channel.CloseDgsPanel();
        Scan();
        expectDiagram("in force");

        channel.EnterDgsMode();
        channel.BeginDgsModify();
        channel.CloseDgsPanel();
        EXPECT_EQ(channel.GetParamInt(IEActive), followed);
        EXPECT_EQ(channel.GetParamFloat(Range), range);
    }
    surface += 3;
    Scan();
    EXPECT_NEAR(channel.GetParamFloat(ProbeDelay), surface, 0.7);
    EXPECT_EQ(channel.GetParamFloat(DisplayDelay), channel.GetParamFloat(ProbeDelay));

    // As an ordinary curve it follows the interface echo.
    chooseHole();
    channel.DgsApplied = true;
    channel.CloseDgsPanel();
    channel.LeaveDgsMode();
    EXPECT_EQ(channel.GetDacMode(), DacMode::Curve);
    EXPECT_EQ(channel.GetParamInt(IEActive), 1);
    surface -= 4;
    Scan();
    expectDiagram("as an ordinary curve");
}

TEST_F(Inspection, CancellingDgsDoesNotUndoWhatAPulserAlarmDid) {
    for (const bool alarm : {true, false}) {
        Type({{PRF, 2000}});
        channel.EnterDgsMode();
        if (alarm)
            channel.ResetPulseSettings();
        channel.CloseDgsPanel();
        EXPECT_EQ(channel.GetParamFloat(PRF), alarm ? 200 : 2000);
    }
}

TEST_F(Inspection, InterfaceEchoCarriesTheGateAlong) {
    piece = {{30, 0.8}};
    channel.StepParamUp(aSwitch);
    GateOver(30);
    channel.SetIEGateTimes(2, 20);
    channel.StepParamUp(IEActive);
    // The water path changes, the reflector stays where it is in the piece.
    for (const double waterPath : {5.0, 12.5, 17.0}) {
        surface = waterPath;
        Scan();
        EXPECT_NEAR(channel.GetParamFloat(DisplayDelay), waterPath, 0.7);
        EXPECT_NEAR(Read(SoundPathA), 30, 1);
        EXPECT_NEAR(Read(HeightA), 80, 1);
    }
    channel.StepParamUp(IEActive);
    EXPECT_EQ(channel.GetParamFloat(DisplayDelay), 0);
    EXPECT_EQ(channel.GetParamFloat(ProbeDelay), 4);
    surface = 4;
    EXPECT_NEAR(Read(SoundPathA), 30, 0.15);
}

TEST_F(Inspection, InterfaceGateComesBackWithTheRange) {
    piece = {{12, 0.8}, {24, 0.5}, {36, 0.3}}; // of which the first may not pass for the surface
    channel.SetIEGateTimes(5, 30);
    channel.StepParamUp(IEActive);
    const auto expectFollows = [&](double waterPath) {
        surface = waterPath;
        Scan();
        EXPECT_NEAR(channel.GetParamFloat(ProbeDelay), waterPath, 0.7);
    };
    expectFollows(13.5);
    Type({{Range, 10}}); // shorter than the gate
    expectFollows(12);
    expectFollows(15);
    Type({{Range, 100}});
    expectFollows(7);
    EXPECT_FLOAT_EQ(channel.GetParamFloat(IEStart), 5);
    EXPECT_FLOAT_EQ(channel.GetParamFloat(IEEnd), 30);

    Type({{Range, 10}});
    const float last = channel.GetParamFloat(IEEnd);
    channel.StepParamDown(IEEnd);
    Type({{Range, 100}});
    EXPECT_LT(channel.GetParamFloat(IEEnd), last) << "what the operator has chosen since stays";
}

/// Newer instruments don't tell when they heard the surface, only where in the gate, which may be
/// the one from some A-scans ago.
TEST_F(Inspection, AnInterfaceGateThatIsCutStaysAtTheSurfaceHoweverLateTheInstrumentObeys) {
    piece = {{12, 0.8}, {24, 0.5}};
    for (const size_t late : {0, 1, 3, 10})
        for (const float step : {0.0F, -0.5F, 0.5F})
            for (const double water : {12.3, 14.7}) {
                SCOPED_TRACE(testing::Message()
                             << late << " late, range " << step << ", " << water);
                Type({{IEActive, 0}, {Range, 100}});
                channel.SetIEGateTimes(1, 30);
                Type({{IEActive, 1}});
                surface = 13.5;
                Scan();
                Type({{Range, 12}}); // 8 microseconds
                Scan();
                surface = water;
                Scan();
                std::vector<Window> obeyed(late + 1, SetWindow());
                for (int i = 0; i < 12; ++i) {
                    Type({{Range, 12 + float(i) * step}});
                    channel.OnInstrumentIEFlags();
                    obeyed.push_back(SetWindow());
                    Scan(obeyed[obeyed.size() - 1 - late]);
                    EXPECT_NEAR(channel.GetParamFloat(ProbeDelay), surface, 0.2);
                    EXPECT_LT(channel.GetParamFloat(IEStart), surface - 1);
                    EXPECT_GT(channel.GetParamFloat(IEEnd), surface + 1);
                }
            }
}

/// The curve falls by its dB for each millimetre that the sound goes there and back from depth 0,
/// which is the surface, or where the probe's delay says. Nothing else moves it.
TEST_F(Inspection, WaterAttenuatesNothingOfACurveInDecibelsPerMillimetre) {
    constexpr double Slope = 0.05;
    const auto putWater = [&](double millimetres) {
        surface = millimetres * 2 / 1.48; // microseconds
        Scan();
        Scan(); // in the display that followed
    };
    struct Case {
        const char* Name;
        float Delay;    ///< of the probe, without the gate
        bool GateFirst; ///< on already when the curve is made
    };
    for (const Case& c :
         {Case{"from the pulse on", 0, false}, Case{"from the surface on", 10 * 2 / 1.48F, false},
          Case{"from the interface echo on", 0, true}}) {
        SCOPED_TRACE(c.Name);
        channel.CopyFrom(CPulrec(ChannelKind::Live));
        Type({{USVelocity, 3000}, {Range, 100}, {DisplayDelay, 0}, {ProbeDelay, c.Delay}});
        channel.StepParamUp(MeasMode);
        channel.SetIEGateTimes(5, 30);
        piece = {{15, 0.5}, {40, 0.3}};
        double delay = double(c.Delay);
        const auto expectLevels = [&](const char* when) {
            const double water = // as if it were steel
                channel.FollowsInterfaceEcho() ? 0 : (surface - delay) * 3 / 2;
            for (const Reflector& hole : piece) {
                GateOver(hole.Path);
                EXPECT_NEAR(Read(CurveLevelA),
                            20 * std::log10(hole.Height) + Slope * 2 * (hole.Path + water), 0.15)
                    << when << ", " << hole.Path << " mm";
            }
        };
        putWater(8);
        if (c.GateFirst)
            channel.StepParamUp(IEActive);
        putWater(10);
        channel.StepParamUp(aSwitch);
        channel.StepParamDown(DACMode);
        Type({{DBMM, float(Slope)}});
        channel.StepParamDown(DACMode);
        channel.StepParamDown(DACMode);
        ASSERT_EQ(channel.GetDacMode(), DacMode::Curve);
        expectLevels("as it was made");
        if (!c.GateFirst) {
            const float offset = channel.Curves.DacOffset;
            channel.StepParamUp(IEActive);
            putWater(10);
            expectLevels("gate on");
            channel.StepParamUp(IEActive);
            EXPECT_NEAR(channel.Curves.DacOffset, offset, 0.01);
            channel.StepParamUp(IEActive);
            putWater(10);
        }
        putWater(12);
        expectLevels("more water");
        channel.StepParamUp(IEActive);
        expectLevels("gate off");
        putWater(8);
        channel.StepParamUp(IEActive);
        putWater(8);
        expectLevels("less water before the gate was on again");

        const std::vector<Reflector> holes = std::exchange(piece, {});
        putWater(0); // no interface echo
        piece = holes;
        putWater(9);
        expectLevels("after a while without an echo");

        channel.SaveToRegistry("Immersion");
        putWater(12);
        channel.LoadFromRegistry("Immersion");
        putWater(12);
        expectLevels("stored");
        FileWriter file;
        channel.WriteRecord(file, {});
        putWater(8);
        FileReader record(file.Bytes());
        ASSERT_EQ(channel.ReadRecord(record, {.ApplyFreeze = false}), ResultCode::Ok);
        putWater(8);
        expectLevels("from a file");
        channel.StepParamUp(IEActive);
        delay = 8 * 2 / 1.48; // the latest echo's; the file has none but that of its own water
        expectLevels("from a file, gate off");
    }
}

/// Immersion testing: whatever the water path, the echoes of the reference piece lie on its curve.
TEST_F(Inspection, CurveStaysOnItsReflectorsBehindAnyWaterPath) {
    const std::vector<Reflector> reference = {{15, 0.9}, {40, 0.4}, {65, 0.15}};
    const auto putWater = [&](double millimetres) {
        surface = millimetres * 2 / 1.48; // microseconds
        Scan();
        Scan(); // in the display that followed
    };
    const auto expectOnCurve = [&](const char* when) {
        SCOPED_TRACE(when);
        for (const Reflector& hole : reference) {
            GateOver(hole.Path);
            EXPECT_NEAR(Read(CurveLevelA), 0, 0.2) << hole.Path;
        }
    };
    const auto expectAtAnyWater = [&](const char* when) {
        for (const double millimetres : {8, 12, 10}) {
            putWater(millimetres);
            expectOnCurve(when);
        }
    };
    for (const bool gateFirst : {true, false}) {
        SCOPED_TRACE(gateFirst ? "recorded with the interface gate" : "recorded without it");
        CPulrec fresh(ChannelKind::Live);
        channel.CopyFrom(fresh);
        Type({{USVelocity, 3000}, {Range, 100}, {DisplayDelay, 0}, {ProbeDelay, 0}});
        channel.StepParamUp(MeasMode);
        channel.SetIEGateTimes(5, 30);
        surface = 10 * 2 / 1.48;
        if (gateFirst)
            channel.StepParamUp(IEActive);
        putWater(10);
        RecordCurve(reference);
        channel.StepParamDown(DACMode);
        channel.StepParamDown(DACMode);
        ASSERT_EQ(channel.GetDacMode(), DacMode::Curve);
        expectOnCurve("as recorded");
        if (!gateFirst) {
            channel.StepParamUp(IEActive);
            putWater(10);
            expectOnCurve("with the gate on");
        }
        expectAtAnyWater("recorded");

        channel.StepParamUp(IEActive);
        expectOnCurve("without the gate");
        putWater(8);
        channel.StepParamUp(IEActive);
        putWater(8);
        expectOnCurve("water changed without the gate");

        channel.SaveToRegistry("Immersion");
        channel.LoadFromRegistry("Immersion");
        expectAtAnyWater("stored");
        putWater(12);
        FileWriter file;
        channel.WriteRecord(file, {});
        putWater(8);
        FileReader record(file.Bytes());
        ASSERT_EQ(channel.ReadRecord(record, {.ApplyFreeze = false}), ResultCode::Ok);
        expectAtAnyWater("from a file");

        // Levelled, they all stand as high as the first.
        channel.StepParamUp(DACMode);
        ASSERT_EQ(channel.GetDacMode(), DacMode::Tcg);
        for (const double millimetres : {8, 12}) {
            putWater(millimetres);
            for (const Reflector& hole : reference) {
                GateOver(hole.Path);
                EXPECT_NEAR(Read(HeightA), 90, 2) << hole.Path;
            }
        }
    }
}

} // namespace
