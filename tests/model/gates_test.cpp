#include "model/channel/pulrec.h"
#include "support/channel_record_bytes.h"
#include "support/recording_instrument.h"
#include "support/set_params.h"

#include <cstring>
#include <gmock/gmock.h>

using testing::ElementsAre;
using enum Param;

namespace {

/// Sets values in order, whether the operator might or not.
TEST(Gates, LieWhereTheirParametersSay) {
    struct Case {
        const char* name;
        std::vector<Setting> settings;
        bool viewed;
        float start, width;
    };
    const Case cases[] = {
        {"a quarter down the display", {}, false, 0.25F, 0.1F},
        // 4 microseconds are 6 mm at 3000 m/s.
        {"the probe's delay comes on top", {{ProbeDelay, 4}}, false, 0.31F, 0.1F},
        {"the display starts later", {{DisplayDelay, 4}}, false, 0.19F, 0.1F},
        {"behind water it counts from each surface",
         {{ProbeDelay, 4}, {IEActive, 1}},
         false,
         0.25F,
         0.1F},
        {"no view without the interface echo", {{ProbeDelay, 4}}, true, 0.31F, 0.1F},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        CPulrec channel;
        Set(channel, {{USVelocity, 3000}, {Range, 100}, {DisplayDelay, 0}, {ProbeDelay, 0}});
        Set(channel, {{aStart, 25}, {aWidth, 10}, {bStart, 25}, {bWidth, 10}});
        Set(channel, c.settings);
        if (c.viewed)
            channel.GateView = {.Gate = ViewedGate::A, .InForce = true};
        channel.UpdateGates(CPulrec::AllGates);
        for (const GateRecord& gate : {channel.GateA(), channel.GateB()}) {
            EXPECT_NEAR(gate.Start, c.start, 1e-5);
            EXPECT_NEAR(gate.Width, c.width, 1e-5);
        }
    }
}

TEST(Gates, FollowTheDrag) {
    struct Case {
        const char* name;
        float start, width;
        float expectedStart, expectedWidth;
    };
    const Case cases[] = {
        {"on the finest step", 0.50012F, 0.2F, 44, 20},
        {"not before the surface", 0.02F, 0.2F, 0, 20},
        {"only the start moves", 0.5F, -0.1F, 44, 40},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        CPulrec channel;
        Set(channel, {{USVelocity, 3000}, {Range, 100}, {DisplayDelay, 0}, {ProbeDelay, 4}});
        Set(channel, {{aWidth, 40}});
        channel.SetGateFromScreen(CPulrec::BitGateA, c.start, c.width, 33);
        EXPECT_FLOAT_EQ(channel.GetParamFloat(aStart), c.expectedStart);
        EXPECT_FLOAT_EQ(channel.GetParamFloat(aWidth), c.expectedWidth);
        EXPECT_EQ(channel.GateA().Threshold, 33);
    }
}

TEST(Gates, TellTheInstrumentBothGainZones) {
    RecordingInstrument instrument;
    CPulrec channel(ChannelKind::Live);
    Set(channel, {{USVelocity, 3000}, {Range, 100}, {DisplayDelay, 0}, {ProbeDelay, 0}});
    channel.AGainOn = true;
    Set(channel, {{aStart, 25}, {aWidth, 10}, {aSwitch, 1}, {AGain, 42}});
    instrument.Take();
    channel.UpdateGates(CPulrec::BitGateA);
    EXPECT_THAT(instrument.Take(), ElementsAre("zone B", "zone A"));

    ASSERT_EQ(instrument.GainZoneA.size(), 13U);
    float values[3];
    std::memcpy(values, instrument.GainZoneA.data() + 1, sizeof(values));
    EXPECT_EQ(instrument.GainZoneA[0], std::byte(1));
    EXPECT_THAT(values, ElementsAre(0.25F, 0.1F, 42.0F));

    for (const DisplayMode display : {DisplayMode::Spectrum, DisplayMode::Logarithmic}) {
        Set(channel, {display});
        EXPECT_EQ(channel.PackGainZoneA()[0], std::byte(0));
        EXPECT_FALSE(channel.GetGainZoneA().On);
    }
}

TEST(Gates, SilentChannelsSendNothing) {
    RecordingInstrument instrument;
    CPulrec offline;
    CPulrec recorded(ChannelKind::Live), unplugged(ChannelKind::Live);
    recorded.Recorded = true;
    instrument.Take();
    for (CPulrec* channel : {&offline, &recorded, &unplugged}) {
        instrument.Connected = channel != &unplugged;
        channel->UpdateGates(CPulrec::AllGates);
        channel->SetGateAView(true);
        channel->SetGateAView(false);
        channel->SendTcgTable();
    }
    EXPECT_THAT(instrument.Take(), ElementsAre());
}

TEST(Gates, ComeBackWithTheRangeWhileTheStandardLevelIsOn) {
    CPulrec channel;
    Set(channel, {{USVelocity, 3000}, {Range, 100}, {DisplayDelay, 0}, {ProbeDelay, 0}});
    Set(channel, {{aSwitch, 1}, {aStart, 10}, {aWidth, 20}});
    channel.UpdateGates(CPulrec::AllGates);
    channel.EnableStandardLevel(true);
    for (const auto& [param, value, before] :
         {std::tuple(Range, 10.0F, 100.0F), {Range, 25.0F, 100.0F}, {DisplayDelay, 20.0F, 0.0F}}) {
        channel.ChangeParamValue(param, value);
        channel.ChangeParamValue(param, before);
        EXPECT_EQ(channel.GetParamFloat(aStart), 10);
        EXPECT_EQ(channel.GetParamFloat(aWidth), 20);
        EXPECT_TRUE(channel.HasStandardLevel());
    }
    channel.ChangeParamValue(aStart, 500);
    EXPECT_EQ(channel.GetParamFloat(aStart), 80) << "its echo has to stay in sight";
}

class GateViews : public testing::Test {
protected:
    GateViews() {
        Set(channel, {{USVelocity, 3000}, {Range, 100}, {DisplayDelay, 2}, {ProbeDelay, 0}});
        Set(channel, {{aSwitch, 1}, {aStart, 23}, {aWidth, 10}});
        Set(channel, {{bSwitch, 1}, {bStart, 53}, {bWidth, 20}});
        channel.UpdateGates(CPulrec::AllGates);
    }
    void ExpectDisplay(float delay, float range) {
        EXPECT_NEAR(channel.GetParamFloat(DisplayDelay), delay, 1e-4);
        EXPECT_NEAR(channel.GetParamFloat(Range), range, 1e-4);
    }
    CPulrec channel;
};

TEST_F(GateViews, ShowOneGateAndGiveTheDisplayBack) {
    channel.SetGateAView(true);
    ExpectDisplay(23 / 1.5F, 10);
    EXPECT_NEAR(channel.GateA().Start, 0, 1e-5);
    EXPECT_NEAR(channel.GateA().Width, 1, 1e-5);
    EXPECT_FALSE(channel.At(aStart).IsEnabled());

    channel.SetGateAView(true);
    channel.SetGateBView(true);
    ExpectDisplay(53 / 1.5F, 20);
    EXPECT_TRUE(channel.At(aStart).IsEnabled());

    channel.SetGateBView(false);
    EXPECT_EQ(channel.GetParamFloat(DisplayDelay), 2);
    EXPECT_EQ(channel.GetParamFloat(Range), 100);
    EXPECT_TRUE(channel.At(bWidth).IsEnabled());
}

TEST_F(GateViews, LeavingWithoutEnteringChangesNothing) {
    channel.SetGateAView(false);
    channel.SetGateBView(false);
    ExpectDisplay(2, 100);
}

TEST_F(GateViews, EndWithAnotherChoiceOfWhatIsShown) {
    for (const Param param : {Range, USVelocity, DisplayDelay, ProbeDelay})
        for (const bool typed : {false, true}) {
            SCOPED_TRACE(testing::Message() << int(param) << (typed ? " typed" : " by the arrows"));
            channel.SetGateBView(true);
            if (typed)
                channel.ChangeParamValue(param, channel.GetParamFloat(param) + 1);
            else
                channel.StepParamUp(param);
            const bool isTrimmed = param == ProbeDelay && !typed; // by the echo in the gate
            EXPECT_EQ(channel.GateView.ShowsGate(), isTrimmed);
        }
}

TEST_F(GateViews, EndWithAFileThatKnowsNone) {
    channel.SetGateBView(true);
    channel.OnInstrumentIEFlags();
    const QByteArray bytes = ChannelRecordBytes{.LastGroups = 4}.Written().Bytes;
    FileReader record(bytes);
    ASSERT_EQ(channel.ReadRecord(record, {}), ResultCode::Ok);
    EXPECT_FALSE(channel.GateView.ShowsGate());
}

/// Else their short range would come back as the ordinary one.
TEST_F(GateViews, AreKeptAsViewsThoughNobodyConfirmedThem) {
    SettingsStore store(QString{});
    const Provide<SettingsStore> provide(store);
    for (const bool followsEcho : {false, true}) {
        SCOPED_TRACE(followsEcho);
        Set(channel, {{IEActive, float(followsEcho)}});
        channel.SetGateAView(true);
        channel.SaveToRegistry("View");
        FileWriter file;
        channel.WriteRecord(file, {});
        channel.SetGateAView(false);

        CPulrec stored, read;
        stored.LoadFromRegistry("View");
        FileReader record(file.Bytes());
        ASSERT_EQ(read.ReadRecord(record, {}), ResultCode::Ok);
        for (CPulrec* other : {&stored, &read}) {
            EXPECT_FLOAT_EQ(other->GetParamFloat(Range), 10);
            other->SetGateAView(false);
            EXPECT_EQ(other->GetParamFloat(Range), 100);
            EXPECT_EQ(other->GetParamFloat(DisplayDelay), followsEcho ? 5 : 2) << "IEStart";
            EXPECT_EQ(other->GetParamFloat(aStart), 23);
        }
    }
}

TEST_F(GateViews, TellTheInstrumentHowFarBehindTheEchoTheGateLies) {
    RecordingInstrument instrument;
    channel.Live = true;
    channel.SetIEGateTimes(1, 3);
    Set(channel, {{IEActive, 1}});
    channel.SetGateAView(true);
    // The gate starts 23 mm or 15.333 microseconds below the surface.
    EXPECT_NEAR(channel.GateView.GVIEOffset, 15.333, 0.001);
    EXPECT_THAT(instrument.Take(), testing::Contains("ie 1387"));

    EXPECT_FALSE(channel.InGateView());
    channel.OnInstrumentIEFlags();
    EXPECT_TRUE(channel.InGateView());

    channel.SetGateAView(false);
    EXPECT_THAT(instrument.Take(), testing::Contains("ie -1"));
    EXPECT_EQ(channel.GetParamFloat(aStart), 23);
    ExpectDisplay(1, 100); // from where the search begins
}

/// The gate lies 23 mm or 15.333 microseconds below the surface, which was last seen at 8.
TEST_F(GateViews, BeginWhereTheGateDoesThoughNoEchoOfTheSurfaceComes) {
    InstrumentInfo info;
    info.IEAvailable = true;
    const Provide<InstrumentInfo> provide(info);
    channel.ChangeParamValue(IEEnd, 12);
    channel.ChangeParamValue(IEActive, 1);
    channel.TrackInterfaceEcho(8);
    channel.SetGateAView(true);
    channel.OnInstrumentIEFlags();
    ExpectDisplay(8 + 23 / 1.5F, 10);
    channel.SetGateAView(false);
    ExpectDisplay(8, 100);
}

TEST(DisplayDrag, MovesTheDelayUnlessTheEchoIsTracked) {
    CPulrec channel;
    Set(channel, {{DisplayDelay, 10}});
    channel.DragDisplayDelay(13);
    EXPECT_FLOAT_EQ(channel.GetParamFloat(DisplayDelay), 13);
    channel.DragDisplayDelay(-1000);
    EXPECT_FLOAT_EQ(channel.GetParamFloat(DisplayDelay), -2.5F);
    channel.RestoreDisplayDelay();
    EXPECT_FLOAT_EQ(channel.GetParamFloat(DisplayDelay), 10);
    Set(channel, {{IEActive, 1}});
    channel.DragDisplayDelay(13);
    EXPECT_FLOAT_EQ(channel.GetParamFloat(DisplayDelay), 5) << "where the search begins";
}

TEST(DisplayDrag, EndsBeforeAnythingElseIsChanged) {
    CPulrec channel;
    Set(channel, {{USVelocity, 3000}, {Range, 100}, {aSwitch, 1}, {aStart, 15}, {aWidth, 30}});
    channel.ChangeParamValue(DisplayDelay, 2);
    channel.DragDisplayDelay(8);
    EXPECT_FLOAT_EQ(channel.GetParamFloat(DisplayDelay), 8);
    channel.ChangeParamValue(DisplayDelay, 3);
    channel.RestoreDisplayDelay(); // a second after the button was let go
    EXPECT_FLOAT_EQ(channel.GetParamFloat(DisplayDelay), 3) << "typed meanwhile";

    channel.DragDisplayDelay(9);
    channel.SetGateAView(true);
    channel.RestoreDisplayDelay();
    EXPECT_FLOAT_EQ(channel.GetParamFloat(DisplayDelay), 10) << "where the gate begins";
    channel.SetGateAView(false);
    EXPECT_FLOAT_EQ(channel.GetParamFloat(DisplayDelay), 3);
}

} // namespace
