#include "link/active_screen.h"
#include "link/silence_watch.h"
#include "model/channel/channel_list.h"
#include "platform/settings_store.h"
#include "signal/airborne.h"
#include "signal/sample_decoding.h"
#include "support/connected_instrument.h"

// What every live screen relies on when it is tested against the simulated instrument.

namespace {

class Simulator : public testing::Test, protected MessageTarget {
protected:
    Simulator() { m_channels.Allocate(1, ChannelKind::Live); }

    intptr_t OnMessage(const Message& message) override {
        if (message.id == MessageId::AScanData && m_wanted)
            m_seen |= m_wanted(**message.Data<const CLinkDataRecord*>());
        return 0;
    }
    bool Delivers(std::function<bool(const CLinkDataRecord&)> wanted) {
        m_wanted = std::move(wanted);
        m_seen = false;
        const bool seen = WaitUntil([&] { return m_seen; });
        m_wanted = nullptr;
        return seen;
    }
    void SendChannel(int number) { m_channels.GetChannelSettings(number)->SendAllParams(); }

    SettingsStore m_settings;
    Provide<SettingsStore> m_provideSettings{m_settings};
    ChannelsSettingsManager m_channels;
    Provide<ChannelsSettingsManager> m_provideChannels{m_channels};
    std::function<bool(const CLinkDataRecord&)> m_wanted;
    bool m_seen = false;
};

TEST_F(Simulator, EveryHardwareTypeGivesTheSameEchoes) {
    for (const int16_t type : {7, 8}) {
        ConnectedInstrument instrument({.HardwareType = type});
        const ActiveScreenScope active(this, {1});
        InstrumentLink().SendParamValue(1, ChannelSetup::DisplayDelay,
                                        3); // behind the pulse itself
        InstrumentLink().SendParamValue(1, ChannelSetup::Range, 5);
        EXPECT_TRUE(Delivers([](const CLinkDataRecord& record) {
            double highest = 0;
            for (const auto sample : record.channels[0].scans[0]->GetSamples())
                highest = std::max(
                    highest,
                    std::abs(double(DecodeSample(sample, CurrentInstrument().SampleScale()))));
            return std::abs(highest / CSpecimen::BackWallLevel - 1) < 0.04;
        })) << type;
    }
}

TEST_F(Simulator, TimeStampsFollowThePulseRate) {
    ConnectedInstrument instrument;
    const ActiveScreenScope active(this, {1});
    m_channels.GetChannelSettings(1)->ChangeParamValue(Param::PRF, 2000);
    EXPECT_TRUE(Delivers([](const CLinkDataRecord& record) {
        const auto uneven = [](int64_t a, int64_t b) { return std::abs(b - a - 500) > 1; };
        return record.timeStamps.size() > 5 &&
               std::ranges::adjacent_find(record.timeStamps, uneven) == record.timeStamps.end();
    }));
}

TEST_F(Simulator, TimeStampsNeverRunBackwards) {
    ConnectedInstrument instrument;
    const ActiveScreenScope active(this, {1});
    m_channels.GetChannelSettings(1)->ChangeParamValue(Param::PRF, 2000);
    int64_t last = 0;
    const auto ascending = [&](const CLinkDataRecord& record) {
        for (const int64_t stamp : record.timeStamps)
            EXPECT_GT(stamp, std::exchange(last, stamp));
        return !record.timeStamps.empty();
    };
    ASSERT_TRUE(Delivers(ascending));
    instrument.Simulator.Order("silence on");
    QThread::msleep(200); // hundreds are due
    InstrumentLink().SendDataRate(25, false);
    instrument.Simulator.Order("silence off");
    InstrumentLink().SendDataRate(25, false);
    EXPECT_TRUE(Delivers(ascending));
    EXPECT_TRUE(Delivers(ascending));
}

/// What was sent in a silence may have been lost, but not while this computer was busy.
TEST_F(Simulator, OnlyASilentInstrumentIsToldAllAgain) {
    ConnectedInstrument instrument;
    const ActiveScreenScope active(this, {1});
    SendChannel(1);
    const auto any = [](const CLinkDataRecord&) { return true; };
    ASSERT_TRUE(Delivers(any));
    const auto told = [&] { return instrument.Simulator.Received(4122).size(); };
    for (const bool silent : {false, true}) {
        const auto before = told();
        instrument.Simulator.Order(silent ? "silence on" : "silence off");
        InstrumentLink().SendDataRate(25, false);
        QThread::msleep(1500); // its records may come slowly on a busy machine
        instrument.Simulator.Order("silence off");
        for (int record = 0; record < 5; ++record)
            ASSERT_TRUE(Delivers(any));
        EXPECT_EQ(WaitUntil([&] { return told() > before; }, silent ? 30'000 : 300), silent);
    }
}

TEST_F(Simulator, ABusyProgramHearsNoSilence) {
    ConnectedInstrument instrument;
    const ActiveScreenScope active(this, {1});
    const auto any = [](const CLinkDataRecord&) { return true; };
    ASSERT_TRUE(Delivers(any));
    SilenceWatch watch;
    watch.Restart();
    QThread::msleep(3200);
    ASSERT_TRUE(Delivers(any));
    EXPECT_FALSE(watch.IsSilent());
    instrument.Simulator.Order("silence on");
    EXPECT_TRUE(WaitUntil([&] { return watch.IsSilent(); }));
}

/// In percent of the screen at 30 dB.
double Highest(const CLinkDataRecord& record, size_t from = 0) {
    double highest = 0;
    for (const auto sample : record.channels[0].scans[0]->GetSamples().subspan(from))
        highest = std::max(highest, std::abs(double(DecodeSample(sample, SampleScale))));
    return highest / CSpecimen::BackWallLevel * 80;
}

TEST_F(Simulator, HasTheHabitsOfRealInstruments) {
    ConnectedInstrument instrument;
    const ActiveScreenScope active(this, {1});
    m_channels.GetChannelSettings(1)->ChangeParamValue(Param::PRF, 2000);
    using Record = const CLinkDataRecord&;
    const auto steps = [](Record record, auto is) {
        return std::ranges::adjacent_find(record.timeStamps, is) != record.timeStamps.end();
    };
    const std::pair<const char*, std::function<bool(Record)>> habits[] = {
        {"habit clipping 30", [](Record record) { return std::abs(Highest(record) - 30) < 0.2; }},
        {"habit noise 20", [](Record record) { return Highest(record, 300) > 12; }},
        {"habit zeroline 25", [](Record record) { return Highest(record, 300) > 24; }},
        {"habit twice 3", [&](Record record) { return steps(record, std::equal_to()); }},
        {"habit swapped 3", [&](Record record) { return steps(record, std::greater()); }},
        {"habit parts 1", [](Record record) { return record.flags == 1; }},
    };
    for (const auto& [order, shows] : habits) {
        EXPECT_TRUE(Delivers([&](Record record) { return !shows(record); })) << order;
        EXPECT_EQ(instrument.Simulator.Order(order), "ok\n");
        EXPECT_TRUE(Delivers(shows)) << order;
        instrument.Simulator.Order("perfect");
    }
}

TEST_F(Simulator, TheSettingThatWasSentLastHolds) {
    ConnectedInstrument instrument;
    const ActiveScreenScope active(this, {1});
    const auto samplesFor = [&](float range, const char* habit, int milliseconds) {
        instrument.Simulator.Order(habit);
        InstrumentLink().SendParamValue(1, ChannelSetup::Range, range);
        WaitUntil([] { return false; }, milliseconds);
        size_t samples = 0;
        EXPECT_TRUE(Delivers([&](const CLinkDataRecord& record) {
            samples = record.channels[0].scans.back()->GetSamples().size();
            return true;
        }));
        return samples;
    };
    samplesFor(4, "habit settings 400", 100);
    const size_t soon = samplesFor(8, "perfect", 700);
    EXPECT_EQ(soon, samplesFor(8, "perfect", 50));
}

TEST_F(Simulator, ANetworkThatStandsStillLosesNothing) {
    ConnectedInstrument instrument;
    const ActiveScreenScope active(this, {1});
    // So slow that it keeps them all for a second, however busy the machine is.
    InstrumentLink().SendParamValue(1, ChannelSetup::PRF, 200);
    ASSERT_TRUE(Delivers([](const CLinkDataRecord&) { return true; }));
    instrument.Simulator.Order("still 300");
    std::vector<int64_t> stamps;
    EXPECT_TRUE(Delivers([&](const CLinkDataRecord& record) {
        stamps.insert(stamps.end(), record.timeStamps.begin(), record.timeStamps.end());
        return stamps.back() - stamps.front() > 500'000;
    }));
    const auto isGap = [](int64_t a, int64_t b) { return b <= a || b - a > 100'000; };
    EXPECT_EQ(std::ranges::adjacent_find(stamps, isGap), stamps.end());
}

TEST_F(Simulator, EncodersAreSelectedZeroedAndRecalibrated) {
    ConnectedInstrument instrument({.Generation = 1});
    const ActiveScreenScope active(this, {1});
    CInstrumentLink& link = InstrumentLink();
    instrument.Simulator.Order("probe 10 100");
    link.SendEncoderMode(1);
    link.SendEncoderCommand(MakeEncoderSelectAxesPayload(0b1011, {"Default", "Wheel", "Wheel"}));
    link.SendEncoderAxisMask(0b1011);
    link.SendEncoderCalibration("Wheel", 0.2f);
    const auto shows = [&](float along, float across) {
        return Delivers([=](const CLinkDataRecord& record) {
            return record.encoderInputMask == 0b1011 &&
                   record.encoderSamples[0].positions[0] == along &&
                   record.encoderSamples[0].positions[1] == across;
        });
    };
    ASSERT_TRUE(shows(0, 0));
    instrument.Simulator.Order("probe 30 105");
    EXPECT_TRUE(shows(20, 20));
}

TEST_F(Simulator, MayBeStrictAboutItsEncoders) {
    ConnectedInstrument instrument({.Generation = 1});
    const ActiveScreenScope active(this, {1});
    CInstrumentLink& link = InstrumentLink();
    const auto rolledTo = [&](double millimetres) {
        EXPECT_TRUE(instrument.IsHeardOut());
        instrument.Simulator.Order("roll 30");
        return Delivers([=](const CLinkDataRecord& record) {
            return std::abs(record.ticks[0] * 0.05 - millimetres) < 0.01;
        });
    };
    instrument.Simulator.Order("habit chosen 1");
    instrument.Simulator.Order("habit anew 1");
    EXPECT_TRUE(rolledTo(30));
    link.SendEncoderSelect("Wheel");
    EXPECT_TRUE(rolledTo(0));
    link.SendEncoderAxisMask(1);
    EXPECT_TRUE(rolledTo(30));
    for (const double millimetres : {30, 60, 90}) { // the same rate changes nothing
        link.SendDataRate(500, false);
        EXPECT_TRUE(rolledTo(millimetres)) << millimetres;
    }
}

TEST_F(Simulator, EachProbeSeesThePlateAtItsOffset) {
    for (const int16_t generation : {1, 2}) {
        ConnectedInstrument instrument({.Generation = generation, .ChannelCount = 2});
        const ActiveScreenScope active(this, {1, 2});
        instrument.Simulator.Order("probe -10");
        instrument.Simulator.Order("offset 2 20");
        SendChannel(1);
        SendChannel(2);
        const auto hasEchoes = [](const auto& channel) { // behind the pulse itself
            return std::ranges::any_of(channel.scans[0]->GetSamples().subspan(20),
                                       [](int16_t sample) {
                                           return std::abs(DecodeSample(sample, SampleScale)) >
                                                  CSpecimen::BackWallLevel / 2;
                                       });
        };
        EXPECT_TRUE(Delivers([&](const CLinkDataRecord& record) {
            return !record.channels[0].scans.empty() && !record.channels[1].scans.empty() &&
                   !hasEchoes(record.channels[0]) && hasEchoes(record.channels[1]);
        })) << generation;
    }
}

TEST_F(Simulator, TheWaterStaysUnderTheProbeWhenTheSpecimenIsChanged) {
    ConnectedInstrument instrument;
    const ActiveScreenScope active(this, {1});
    SendChannel(1);
    instrument.Simulator.Order("water 10");
    for (const char* order : {"specimen patch", "specimen pipe", "specimen auto", "long on"}) {
        instrument.Simulator.Order(order);
        instrument.Simulator.Order("probe 40 20");
        EXPECT_TRUE(Delivers([](const CLinkDataRecord& record) {
            const auto samples = record.channels[0].scans[0]->GetSamples();
            const double duration = CPulrec().GetDisplayWindow().Duration();
            const auto surface = size_t(13.5 / duration * double(samples.size()));
            return std::ranges::any_of(samples.subspan(surface - 3, 7), [](int16_t sample) {
                return std::abs(DecodeSample(sample, SampleScale)) > CSpecimen::BackWallLevel;
            });
        })) << order;
    }
}

TEST_F(Simulator, ARasterOnThePipeIsFoundCellByCell) {
    ConnectedInstrument instrument;
    const ActiveScreenScope active(this, {1});
    instrument.Simulator.Order("specimen pipe 200");
    instrument.Simulator.Order("hurry on");
    InstrumentLink().SendTrackingMode(2);
    ASSERT_TRUE(Delivers([](const CLinkDataRecord& record) { return record.airborneStatus == 1; }));
    instrument.Simulator.Order("raster 4 30 40 12 4");
    std::set<std::pair<long, long>> middles;
    EXPECT_TRUE(Delivers([&](const CLinkDataRecord& record) {
        const CPositionCalc air{.USVelocity = 0.0343};
        const ProbePlace at = ArcPosition(air.Distance(record.travelTimes[1]),
                                          air.Distance(record.travelTimes[0]), 100, 200);
        if (at.Y > 20)
            middles.insert({std::lround(at.X), std::lround(at.Y)});
        return middles.size() == 30;
    }));
    EXPECT_EQ(*middles.begin(), std::pair(6L, 32L));
    EXPECT_EQ(*middles.rbegin(), std::pair(42L, 40L));

    for (const auto& [loss, status, code] :
         {std::tuple("code", 1, -1), std::tuple("none", 0, 0), std::tuple("off", 0, -1)}) {
        instrument.Simulator.Order(QString("airborne ") + loss);
        EXPECT_TRUE(Delivers([status = status, code = code](const CLinkDataRecord& record) {
            return record.airborneStatus == status && record.airborneCode == code;
        })) << loss;
    }
}

TEST_F(Simulator, TheProbeTurnsBackInsideOneRecord) {
    ConnectedInstrument instrument;
    const ActiveScreenScope active(this, {1});
    EncoderList().Add("Wheel", 0.1F);
    EncoderList().AssignToAxis("Wheel", 1);
    instrument.Simulator.Order("record 1 4 2");
    EXPECT_TRUE(Delivers([](const CLinkDataRecord& record) {
        return record.ticks == std::vector{20, 80, 40};
    }));
}

TEST_F(Simulator, ChannelsThatFireInTurnShareThePulseRate) {
    ConnectedInstrument instrument({.ChannelCount = 2});
    const ActiveScreenScope active(this, {1, 2});
    InstrumentLink().Send(Command::FiringMode, int32_t(0));
    SendChannel(1);
    SendChannel(2);
    const double period = 1e6 / m_channels.GetChannelSettings(1)->GetParamFloat(Param::PRF);
    EXPECT_TRUE(Delivers([&](const CLinkDataRecord& record) {
        return record.timeStamps.size() > 1 &&
               std::abs(double(record.timeStamps[1] - record.timeStamps[0]) - 2 * period) < 2;
    }));
}

TEST_F(Simulator, ChannelsKeepTheirOwnState) {
    ConnectedInstrument instrument({.ChannelCount = 2});
    SendChannel(1);
    SendChannel(2);
    InstrumentLink().SendIEGate(123);
    InstrumentLink().SendPRFLock(2, true);
    SendChannel(1);
    ASSERT_TRUE(WaitUntil([&] { return instrument.Simulator.Received(4122).size() == 3; }));
    EXPECT_EQ(instrument.Simulator.Channel(1).GateSamples, -1);
    EXPECT_EQ(instrument.Simulator.Channel(2).GateSamples, 123);
    EXPECT_TRUE(instrument.Simulator.Channel(2).PRFLocked);
    instrument.Simulator.Order("unlock");
    EXPECT_FALSE(instrument.Simulator.Channel(2).PRFLocked);

    const ActiveScreenScope both(this, {1, 2}); // which is told all anew after a silence
    EXPECT_TRUE(
        Delivers([](const CLinkDataRecord& record) { return !record.channels[1].scans.empty(); }));
    InstrumentLink().SendCalibrationKind(CalibrationKind::End);
    const ActiveScreenScope alone(this, {2});
    SendChannel(2);
    EXPECT_TRUE(
        Delivers([](const CLinkDataRecord& record) { return !record.channels[1].scans.empty(); }));
}

} // namespace
