#include "foundation/current.h"
#include "foundation/logger.h"
#include "model/channel/channel_fields.h"
#include "model/channel/pulrec.h"
#include "platform/settings_store.h"
#include "support/channel_record_bytes.h"
#include "support/recording_instrument.h"
#include "support/set_params.h"

#include <cstring>
#include <gmock/gmock.h>

using testing::ElementsAre;
using enum Param;

namespace {

/// The limits of the gate as the operator leaves them after a drag to this gate.
void SetIEGate(CPulrec& channel, float start, float end) {
    channel.At(IEStart).SetMin(0.01F);
    channel.At(IEStart).SetMax(400);
    channel.At(IEEnd).SetMin(0.01F);
    channel.At(IEEnd).SetMax(400);
    channel.SetParamValue(IEStart, start);
    channel.SetParamValue(IEEnd, end);
}

TEST(SampleCounts, FollowRangeDisplayAndInterfaceGate) {
    struct Case {
        const char* name;
        float range, ieActive, ieStart, ieEnd, display;
        int samples, shown, requested;
    };
    const Case cases[] = {
        {"display alone", 100, 0, 5, 10, 0, 4915, 400, 400},
        {"with interface part", 100, 1, 5, 10, 0, 5315, 400, 432},
        {"spectrum", 100, 0, 5, 10, 4, 4915, 4000, 4000},
        {"spectrum of a short range", 40, 0, 5, 10, 4, 1966, 1966, 1966},
        {"spectrum with interface part", 100, 1, 5, 10, 4, 5315, 400, 432},
        {"interface part too long", 10, 1, 0.01F, 400, 0, 32490, 61, 4000},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        CPulrec channel;
        Set(channel, {{USVelocity, 3255}, {Range, c.range}, {Display, c.display}});
        Set(channel, {{IEActive, c.ieActive}});
        SetIEGate(channel, c.ieStart, c.ieEnd);
        const AScanLayout expected = channel.ExpectedAScan();
        EXPECT_EQ(expected.Samples, c.samples);
        EXPECT_EQ(expected.Shown, c.shown);
        EXPECT_EQ(expected.Requested, c.requested);
    }
}

class InterfaceEcho : public testing::Test {
protected:
    InterfaceEcho() {
        Set(channel, {{USVelocity, 3000}, {Range, 30}, {DisplayDelay, 5}, {ProbeDelay, 5}});
        Set(channel, {{IEStart, 4}, {IEEnd, 8}, {IEActive, 1}, {aStart, 6}, {aSwitch, 1}});
        channel.At(DACPoints).SetMax(40);
        Set(channel, {{DACPoints, 2}});
        const float gain = channel.GetParamFloat(Gain);
        channel.Curves.DacPoints[0][0] = {.Time = 10, .SampleLevel = Level(0.8F, gain)};
        channel.Curves.DacPoints[0][1] = {.Time = 20, .SampleLevel = Level(0.4F, gain)};
        channel.UpdateGates(CPulrec::AllGates);
        channel.RebuildDacTable();
        Set(channel, {DacMode::Tcg});
        instrument.Take();
    }
    static int32_t Level(float height, float gain) {
        return int32_t(height * 255.5 * std::pow(10, 5.5 - gain / 20));
    }
    RecordingInstrument instrument;
    CPulrec channel{ChannelKind::Live};
};

TEST_F(InterfaceEcho, CarriesDisplayAndCurvesAlong) {
    channel.TrackInterfaceEcho(5); // 5 and 15 microseconds before the points
    for (const float echo : {10.0F, 12.5F, 4.5F}) {
        channel.TrackInterfaceEcho(echo);
        EXPECT_EQ(channel.GetParamFloat(DisplayDelay), echo);
        EXPECT_EQ(channel.GetParamFloat(ProbeDelay), echo);
        EXPECT_NEAR(channel.GateA().Start, 0.2, 1e-5);
        EXPECT_NEAR(channel.Curves.DacTable[0][100], 0.8, 0.001);
        EXPECT_NEAR(channel.Curves.DacTable[0][200], 0.6, 0.002);
        EXPECT_NEAR(channel.Curves.DacTable[0][299], 0.4, 0.001);
    }
}

TEST_F(InterfaceEcho, IsWhereACurveBeginsAlsoWhileTheProbeIsDryAgain) {
    const float slope = channel.GetParamFloat(DBMM);
    for (const bool attenuation : {false, true}) {
        channel.TrackInterfaceEcho(5);
        channel.TrackInterfaceEcho(10);
        channel.Curves.Anchor.MadeWithoutGate = false; // but behind the echo
        channel.ChangeParamValue(DBMM, attenuation ? 0.2F : slope);
        const auto curve = channel.Curves.DacTable[0];
        channel.ChangeParamValue(IEActive, 0);
        channel.ChangeParamValue(IEActive, 1);
        EXPECT_EQ(channel.GetParamFloat(DisplayDelay), 4) << "where the search begins";
        const auto expectCurve = [&curve](const CPulrec& of) {
            for (const size_t place : {50, 150, 250, 350})
                EXPECT_NEAR(of.Curves.DacTable[0][place], curve[place], 0.001) << place;
        };
        expectCurve(channel);
        CPulrec ofAScan; // which begins now
        ofAScan.CopyFrom(channel);
        expectCurve(ofAScan);
        FileWriter file;
        channel.WriteRecord(file, {});
        for (const ChannelKind kind : {ChannelKind::Live, ChannelKind::Offline}) {
            SCOPED_TRACE("opened");
            CPulrec opened(kind);
            opened.Recorded = kind == ChannelKind::Offline;
            FileReader record(file.Bytes());
            ASSERT_EQ(opened.ReadRecord(record, {.ApplyFreeze = false}), ResultCode::Ok);
            expectCurve(opened);
            if (!opened.Recorded) {
                opened.TrackInterfaceEcho(7);
                expectCurve(opened);
            }
        }
    }
}

TEST_F(InterfaceEcho, LeavesACurveThatWasMadeWithoutTheGateWhereItWas) {
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    const std::pair<const char*, std::function<void()>> roads[] = {
        {"at once", [] {}},
        {"after opening a file",
         [&] {
             FileWriter file;
             channel.WriteRecord(file, {});
             FileReader record(file.Bytes());
             ASSERT_EQ(channel.ReadRecord(record, {.ApplyFreeze = false}), ResultCode::Ok);
         }},
        {"at the next start",
         [&] {
             channel.SaveToRegistry();
             channel.LoadFromRegistry(channel.ContextName);
         }},
    };
    const auto expectMovedBy = [this](float time) {
        EXPECT_NEAR(channel.TimeOf(channel.Curves.DacPoints[0][0]), 10 + time, 0.02);
        EXPECT_NEAR(channel.TimeOf(channel.Curves.DacPoints[0][1]), 20 + time, 0.02);
    };
    Set(channel, {DacMode::Curve});
    channel.ChangeParamValue(IEActive, 0);
    constexpr float First = 5.5F;
    for (const auto& [name, road] : roads)
        for (const auto& [from, to] : {std::pair(First, First), {7.5F, 7.5F}, {5, 7}}) {
            SCOPED_TRACE(testing::Message() << name << ", " << from << " to " << to);
            channel.ChangeParamValue(IEActive, 1);
            for (const float surface : {from, to}) {
                channel.TrackInterfaceEcho(surface);
                expectMovedBy(surface - First);
            }
            road();
            expectMovedBy(to - First);
            channel.TrackInterfaceEcho(6);
            expectMovedBy(6 - First);
            channel.ChangeParamValue(IEActive, 0);
            expectMovedBy(0);
        }
}

TEST_F(InterfaceEcho, LeavesASlopeItsLevelThatIsStoredWhileTheProbeIsDry) {
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    channel.TrackInterfaceEcho(10);
    Set(channel, {DacMode::Curve});
    channel.ChangeParamValue(DBMM, 0.2F);
    channel.ChangeParamValue(IEActive, 0);
    channel.ChangeParamValue(IEActive, 1);
    const auto curve = channel.Curves.DacTable[0];
    channel.SaveToRegistry("Slope");
    CPulrec loaded(ChannelKind::Live);
    loaded.LoadFromRegistry("Slope");
    loaded.TrackInterfaceEcho(12);
    for (const size_t place : {50, 150, 250, 350})
        EXPECT_NEAR(loaded.Curves.DacTable[0][place], curve[place], 0.001) << place;
}

TEST_F(InterfaceEcho, IsWhereTheGainCorrectionOfTheInstrumentBegins) {
    const auto expectSent = [&](const char* when, int times) {
        SCOPED_TRACE(when);
        EXPECT_EQ(std::ranges::count(instrument.Take(), "dac table"), times);
        ASSERT_EQ(instrument.DacTable.size(), 400U);
        EXPECT_NEAR(instrument.DacTable[100], 1, 0.01);
        EXPECT_NEAR(instrument.DacTable[299], 2, 0.01);
    };
    Set(channel, {DacMode::Curve});
    channel.TrackInterfaceEcho(5);
    channel.StepParamUp(DACMode);
    expectSent("chosen", 1);
    channel.TrackInterfaceEcho(10);
    expectSent("behind more water", 0);
    channel.SendAllParams();
    constexpr size_t BeforeTable = 4 + 4 + 64 * 8 + 4;
    ASSERT_GT(instrument.FullChannel.size(), BeforeTable + 1600);
    std::memcpy(instrument.DacTable.data(), instrument.FullChannel.data() + BeforeTable, 1600);
    expectSent("with the whole channel", 0);
    channel.ChangeParamValue(Range, 60);
    EXPECT_EQ(std::ranges::count(instrument.Take(), "dac table"), 1);
    EXPECT_NEAR(instrument.DacTable[150], 2, 0.02);
}

TEST_F(InterfaceEcho, OfAFileBelongsToTheTimesOfItsCurve) {
    channel.TrackInterfaceEcho(5);
    channel.TrackInterfaceEcho(8);
    FileWriter file;
    channel.WriteRecord(file, {});

    FileReader record(file.Bytes());
    constexpr int SizeFrame = 16;
    const auto header = [](const char* name) { return ByteWriter().Header(name, 2).Bytes.size(); };
    record.Skip(SizeFrame + header("VEX7-4") + 4 + SizeFrame);
    float probeDelay = 0;
    for (int id = 0; id < 64; ++id) {
        const auto size = record.Read<int64_t>();
        const int64_t next = record.GetPosition() + 8 + size;
        if (id == 17) {
            record.Skip(8 + header("CPulrecParam") + 16);
            probeDelay = record.Read<float>();
        }
        record.Seek(next);
    }
    record.Skip(2 + 4 + 4 + 12);
    EXPECT_EQ(probeDelay, 8);
    EXPECT_EQ(record.Read<float>(), 13);
    record.Skip(22 - 4);
    EXPECT_EQ(record.Read<float>(), 23);

    // Another writer's, with its points at 10 and 20 microseconds.
    FileReader other(
        ChannelRecordBytes{.Params = {{12, 6}, {17, 6}, {35, 2}, {36, 1}, {56, 4}, {58, 1}}}
            .Written()
            .Bytes);
    ASSERT_EQ(channel.ReadRecord(other, {.ApplyFreeze = false}), ResultCode::Ok);
    const DacPoint& second = channel.Curves.DacPoints[0][1];
    EXPECT_EQ(channel.TimeOf(second), 20);
    channel.TrackInterfaceEcho(9);
    EXPECT_EQ(channel.TimeOf(second), 23);
}

/// An earlier version wrote what its curve knows of the surface in other ways.
TEST_F(InterfaceEcho, OfAFileOfAnEarlierVersionBelongsToItsCurve) {
    const struct {
        const char* Name;
        int State;
        std::vector<int> Levels;
        float Surface;                      ///< or the start of the search
        double BehindNextEcho, WithoutGate; ///< the first point, which the file has at 10
    } cases[] = {
        {"made without the gate, and moved by 3 microseconds", -1, {-1, 150}, 8, 11, 7},
        {"recorded behind an echo, and saved before the next one", -4, {0, 0}, 4, 15, 15},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Name);
        const QByteArray bytes =
            ChannelRecordBytes{
                .Params = {{12, c.Surface}, {17, c.Surface}, {35, 2}, {36, 1}, {56, 4}, {58, 1}},
                .AScanState = c.State,
                .PointLevels = c.Levels}
                .Written()
                .Bytes;
        FileReader file(bytes);
        ASSERT_EQ(channel.ReadRecord(file, {.ApplyFreeze = false}), ResultCode::Ok);
        const DacPoint& first = channel.Curves.DacPoints[0][0];
        EXPECT_NEAR(channel.TimeOf(first), 10, 0.001);
        channel.TrackInterfaceEcho(9);
        EXPECT_NEAR(channel.TimeOf(first), c.BehindNextEcho, 0.001);
        channel.ChangeParamValue(IEActive, 0);
        EXPECT_NEAR(channel.TimeOf(first), c.WithoutGate, 0.001);
    }
}

/// As with the probe of a diagram whose curve was kept.
TEST_F(InterfaceEcho, ACurveFromAFileStaysBehindASurfaceAtZero) {
    for (const Param param : {ProbeDelay, DisplayDelay, IEActive})
        channel.ChangeParamValue(param, 0);
    channel.Curves.Anchor = {.Surface = 0.0F, .MadeWithoutGate = false};
    FileWriter written;
    channel.WriteRecord(written, {});
    FileReader file(written.Bytes());
    ASSERT_EQ(channel.ReadRecord(file, {.ApplyFreeze = false}), ResultCode::Ok);
    const DacPoint& first = channel.Curves.DacPoints[0][0];
    const double place = channel.TimeOf(first);
    channel.ChangeParamValue(IEActive, 1);
    channel.TrackInterfaceEcho(7);
    EXPECT_NEAR(channel.TimeOf(first), place + 7, 0.001);
}

TEST_F(InterfaceEcho, OfAnEarlierVersionMovesNoCurveByBeingStored) {
    const QByteArray bytes =
        ChannelRecordBytes{.Params = {{12, 2}, {17, 2}, {35, 2}, {36, 1}}, .PointLevels = {-1, 0}}
            .Written()
            .Bytes;
    FileReader file(bytes);
    ASSERT_EQ(channel.ReadRecord(file, {.ApplyFreeze = false}), ResultCode::Ok);
    SettingsStore store{QString()};
    const Provide<SettingsStore> provide{store};
    for (int i = 0; i < 10; ++i) {
        channel.SaveToRegistry("Set-up");
        channel.LoadFromRegistry("Set-up");
    }
    EXPECT_NEAR(channel.TimeOf(channel.Curves.DacPoints[0][0]), 10, 0.001);
}

/// It told the surface beside the points only. The gate was off when they were stored.
TEST_F(InterfaceEcho, OfASetUpOfAnEarlierVersionKeepsItsCurve) {
    SettingsStore store{QString()};
    const Provide<SettingsStore> provide{store};
    channel.TrackInterfaceEcho(5);
    Set(channel, {DacMode::Curve});
    channel.ChangeParamValue(IEActive, 0);
    channel.SaveToRegistry("Set-up");
    CRegistry key = ChannelKey("Set-up");
    const std::array points{DacPoint{.Time = 10, .SampleLevel = 1000},
                            DacPoint{.Time = 20, .SampleLevel = 500}};
    key.WriteBinary("DACCurvePoints", PackDacPoints(points));
    key.WriteFloat("DACInterfaceEcho", 5);
    channel.LoadFromRegistry("Set-up");
    const DacPoint& first = channel.Curves.DacPoints[0][0];
    for (const auto& [gate, place] : {std::pair(0, 10), {1, 12}, {0, 12}}) {
        channel.ChangeParamValue(IEActive, float(gate));
        channel.TrackInterfaceEcho(7);
        EXPECT_NEAR(channel.TimeOf(first), place, 0.001) << gate;
    }
}

/// As when the probe goes to and fro over a slope all day.
TEST_F(InterfaceEcho, CarriesNoCurveAwayHoweverOftenItMoves) {
    channel.Curves.Anchor = {.Surface = 5.0F, .MadeWithoutGate = false};
    DacPoint& point = channel.Curves.DacPoints[0][1];
    point.Time = 36;
    for (int i = 0; i < 30000; ++i)
        channel.TrackInterfaceEcho(4.5F + float(i % 100) * 0.0437F);
    channel.TrackInterfaceEcho(5);
    EXPECT_NEAR(channel.TimeOf(point), 36, 0.001);
}

/// The instrument begins its A-scans with the gate before it confirms the view, and with the echo
/// again after the view has ended here.
TEST_F(InterfaceEcho, StaysTheSurfaceInAGateViewAndAfterIt) {
    constexpr float Echo = 5, Gate = 9; // 6 mm behind it
    const auto expectSurface = [&](float shownFrom) {
        EXPECT_NEAR(channel.GetParamFloat(DisplayDelay), shownFrom, 1e-4);
        EXPECT_NEAR(channel.GetParamFloat(ProbeDelay), Echo, 1e-4);
        EXPECT_NEAR(channel.GateA().Start, shownFrom == Gate ? 0 : 0.2, 1e-5);
    };
    channel.SetGateAView(true);
    channel.TrackInterfaceEcho(Gate);
    channel.OnInstrumentIEFlags();
    channel.TrackInterfaceEcho(Gate);
    expectSurface(Gate);
    channel.SetGateAView(false);
    channel.TrackInterfaceEcho(Gate);
    channel.TrackInterfaceEcho(Echo);
    expectSurface(Echo);
}

TEST_F(InterfaceEcho, GivesTheGateBackWhenItOrTheGatesAreSwitchedOffInAGateView) {
    SettingsStore store(QString{});
    const Provide<SettingsStore> provide(store);
    for (const auto& [param, value] :
         {std::pair(Display, ValueOf(DisplayMode::Logarithmic)), {IEActive, 0}}) {
        SCOPED_TRACE(int(param));
        channel.SetGateAView(true);
        channel.OnInstrumentIEFlags();
        channel.TrackInterfaceEcho(9);
        channel.ChangeParamValue(param, value);
        EXPECT_FALSE(channel.GateView.ShowsGate());
        channel.ChangeParamValue(Display, ValueOf(DisplayMode::FullWave));
        EXPECT_EQ(channel.GateView.ShowsA(), param == Display) << "without gates it only rests";
        channel.SetGateAView(false);
        EXPECT_EQ(channel.GetParamFloat(aStart), 6);
        EXPECT_EQ(channel.GetParamFloat(Range), 30);
    }
}

TEST_F(InterfaceEcho, StartsWithTheSearchWhenNoneIsFound) {
    channel.TrackInterfaceEcho(0);
    EXPECT_EQ(channel.GetParamFloat(DisplayDelay), 4);
}

TEST_F(InterfaceEcho, IsIgnoredWhenTheDisplayStandsStill) {
    channel.TrackInterfaceEcho(5);
    instrument.Take();
    InstrumentInfo withoutGate;
    withoutGate.IEAvailable = false;
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"hardly moved", [&] { channel.TrackInterfaceEcho(5.00005F); }},
        {"frozen",
         [&] {
             channel.Freeze = FreezeMode::Frozen;
             channel.TrackInterfaceEcho(10);
             channel.Freeze = FreezeMode::Live;
         }},
        {"DGS",
         [&] {
             channel.DgsApplied = true;
             channel.TrackInterfaceEcho(10);
             channel.DgsApplied = false;
         }},
        {"the instrument has no such gate",
         [&] {
             Provide<InstrumentInfo> provide(withoutGate);
             channel.TrackInterfaceEcho(10);
         }},
        {"switched off",
         [&] {
             Set(channel, {{IEActive, 0}});
             instrument.Take();
             channel.TrackInterfaceEcho(10);
         }},
    };
    for (const auto& [name, act] : cases) {
        SCOPED_TRACE(name);
        act();
        EXPECT_EQ(channel.GetParamFloat(DisplayDelay), 5);
        EXPECT_THAT(instrument.Take(), ElementsAre());
    }
}

TEST_F(InterfaceEcho, SearchLastsNoLongerThanTheDisplay) {
    channel.SetIEGateTimes(6, 16);
    EXPECT_FLOAT_EQ(channel.GetParamFloat(IEStart), 6);
    EXPECT_FLOAT_EQ(channel.GetParamFloat(IEEnd), 16);
    channel.SetIEGateTimes(6, 27); // the display lasts 20 microseconds
    EXPECT_FLOAT_EQ(channel.GetParamFloat(IEEnd), 16);

    channel.SetGateFromScreen(CPulrec::BitGateIE, 0.1F, 1.4F, 25);
    EXPECT_FLOAT_EQ(channel.GetParamFloat(IEStart), 8) << "the display begins with the search";
    EXPECT_FLOAT_EQ(channel.GetParamFloat(IEEnd), 28);
    EXPECT_EQ(channel.IEGate().Threshold, 25);

    Set(channel, {{Range, 15}});
    EXPECT_TRUE(channel.IEGateFits());
    EXPECT_FLOAT_EQ(channel.GetParamFloat(IEStart), 8);
    EXPECT_FLOAT_EQ(channel.GetParamFloat(IEEnd), 18);
}

TEST(InterfaceGate, MayBeTypedAsLongAsANewRangeAllows) {
    CPulrec channel; // 6.76 microseconds for 20 mm of steel
    for (const auto& [param, value] : {std::pair{USVelocity, 5920}, {Range, 20}, {Range, 40}})
        channel.ChangeParamValue(param, float(value));
    channel.ChangeParamValue(IEActive, 1);
    EXPECT_NEAR(channel.At(IEEnd).Max(), 5 + 13.51, 0.01);
    channel.ChangeParamValue(IEActive, 0);
    channel.ChangeParamValue(Range, 10);
    EXPECT_EQ(channel.GetParamFloat(IEStart), 5);
    EXPECT_EQ(channel.GetParamFloat(IEEnd), 10) << "a gate that is off hinders nobody";
}

TEST_F(InterfaceEcho, SearchFollowsItsStepsAndTheRange) {
    channel.ChangeParamValue(IEEnd, 30);
    EXPECT_EQ(channel.GetParamFloat(IEEnd), 24) << "as long as the display";
    channel.ChangeParamValue(IEEnd, 20);
    EXPECT_EQ(channel.GetParamFloat(IEEnd), 20);

    channel.ChangeParamValue(Range, 3);
    EXPECT_FLOAT_EQ(channel.GetParamFloat(IEStart), 5);
    EXPECT_FLOAT_EQ(channel.GetParamFloat(IEEnd), 7);
    EXPECT_FLOAT_EQ(channel.GateA().Start, 2) << "the gate lies in the new range";

    channel.ChangeParamValue(aStart, 1.5F); // a microsecond below the surface
    channel.ChangeParamValue(aWidth, 3);
    channel.GateView = {.Gate = ViewedGate::A, .InForce = true};
    channel.TrackInterfaceEcho(6);
    instrument.Take();
    channel.StepParamDown(IEEnd); // by 0.1
    EXPECT_THAT(instrument.Take(), ElementsAre("57=6.9", "58=1", "ie 232", "11=3"));
}

TEST_F(InterfaceEcho, DelaysAndGatesComeBack) {
    Set(channel, {{IEActive, 0}});
    channel.Settle();
    Set(channel, {{DisplayDelay, 12.25F}, {ProbeDelay, 3.5F}, {aStart, 11}, {bSwitch, 1}});
    Set(channel, {{Reject, 15}});
    channel.StepParamUp(IEActive);
    channel.TrackInterfaceEcho(7);
    channel.StepParamDown(Display); // logarithmic
    EXPECT_EQ(channel.GetParamFloat(ProbeDelay), 7);
    EXPECT_EQ(channel.GetParamInt(bSwitch), 0);
    channel.StepParamUp(IEActive);
    while (channel.GetDisplayMode() != DisplayMode::Positive) // by way of RF
        channel.StepParamDown(Display);
    EXPECT_EQ(channel.GetParamFloat(DisplayDelay), 12.25F);
    EXPECT_EQ(channel.GetParamFloat(ProbeDelay), 3.5F);
    EXPECT_EQ(channel.GetParamFloat(aStart), 11);
    EXPECT_EQ(channel.GetParamInt(bSwitch), 1);
    EXPECT_EQ(channel.GetParamInt(Reject), 15);
}

} // namespace
