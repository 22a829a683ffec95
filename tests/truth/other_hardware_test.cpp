// A frozen A-scan belongs to the hardware that took it: its echo has the same place and height
// whatever instrument is connected later, or none.

#include "pulser/pulser_test_support.h"
#include "setup/channel_files.h"

#include <QTemporaryDir>

namespace {

struct Hardware {
    int16_t Generation = 2, Type = 8;
    bool HasInterfaceGate = true;
};
constexpr Hardware Older{1}, Newer{2}, OfOtherType{2, 7}, WithoutGate{2, 8, false};

/// The pulser/receiver screen, behind 10 mm of water over 12 mm of steel.
class AmongInstruments : public testing::TestWithParam<std::tuple<int, bool>>,
                         public PulserOperator {
protected:
    /// Another instrument, and what the screen held at the one before.
    void EnterWith(const Hardware& hardware) {
        Leave();
        m_instrument.reset();
        m_instrument.emplace(CSimulatedInstrument::Options{.Generation = hardware.Generation,
                                                           .HardwareType = hardware.Type});
        for (const char* order : {"hurry on", "water 10", "probe 20"})
            m_instrument->Simulator.Order(order);
        CurrentInstrument().IEAvailable = hardware.HasInterfaceGate;
        House.channels.Allocate(FewestChannelEntries, ChannelKind::Live);
        LoadScanTypeSettings({});
        m_screen = std::make_unique<CPulrecDlg>();
        Screen = m_screen.get();
        Screen->SetUp({});
        Screen->show();
        Settle();
    }
    void Leave() {
        if (!m_screen)
            return;
        Touch(PulserButton::Close);
        m_screen.reset();
    }
    float InterfaceGateOfInstrument() {
        return m_instrument->Simulator.Channel().Params[size_t(Param::IEActive)];
    }
    void FreezeTheWall(bool viewed) {
        SetUpForPlate(Channel());
        for (const Param delay : {Param::ProbeDelay, Param::DisplayDelay}) // for contact
            Set(delay, delay == Param::ProbeDelay ? 4.1F : 1);
        Channel().SetIEGateTimes(8.8F, 17);
        Set(Param::IEActive, 1);
        Channel().SetGateAView(viewed);
        ASSERT_TRUE(WaitUntil([&] { return Channel().InGateView() == viewed; }));
        ASSERT_TRUE(Reads(12, OneSample));
        QTest::qWait(200);
        Channel().SetFreezeMode(FreezeMode::Frozen);
        FrozenHeight = Height(Channel());
        EXPECT_GT(FrozenHeight, 50);
    }
    static float Height(const CPulrec& channel) {
        return channel.FormatReadout(channel.CurrentAScan(), ReadoutKind::HeightA)
            .value_or(Readout())
            .Value;
    }
    void ExpectTheWall(const char* where) {
        SCOPED_TRACE(where);
        EXPECT_EQ(Channel().Freeze, FreezeMode::Frozen);
        for (const MeasuringMode mode :
             {MeasuringMode::Flank, MeasuringMode::FirstPeak, MeasuringMode::Peak}) {
            Set(Param::MeasMode, ValueOf(mode));
            EXPECT_TRUE(Reads(12, OneSample)) << int(mode);
        }
        EXPECT_NEAR(Height(Channel()), FrozenHeight, 0.5);
    }

    static constexpr double OneSample = 50.0 / 400 + 0.05; ///< mm, and the readout's rounding
    AppHouse House;
    KeyRouter Router{qApp};
    float FrozenHeight = 0; ///< percent

private:
    std::optional<ConnectedInstrument> m_instrument;
    std::unique_ptr<CPulrecDlg> m_screen;
};
INSTANTIATE_TEST_SUITE_P(, AmongInstruments,
                         testing::Combine(testing::Values(1, 2), testing::Bool()),
                         [](const auto& tested) {
                             return "taken_by_generation" +
                                    std::to_string(std::get<0>(tested.param)) +
                                    (std::get<1>(tested.param) ? "_in_a_gate_view" : "");
                         });

TEST_P(AmongInstruments, AFrozenAScanReadsWhatItRead) {
    const auto [generation, viewed] = GetParam();
    const QTemporaryDir folder;
    const QString file = folder.filePath("wall.prms");
    EnterWith(generation == 1 ? Older : Newer);
    FreezeTheWall(viewed);
    ExpectTheWall("where it was taken");
    ASSERT_EQ(Channel().SaveSettingsFile(file, {}), ResultCode::Ok);

    const std::pair<const char*, Hardware> others[] = {{"older", Older},
                                                       {"newer", Newer},
                                                       {"of another type", OfOtherType},
                                                       {"without interface gate", WithoutGate},
                                                       {"newer again", Newer}};
    for (const auto& [name, hardware] : others) {
        SCOPED_TRACE(name);
        EnterWith(hardware);
        ExpectTheWall("entered again");
        QTest::qWait(50);
        EXPECT_TRUE(
            WaitUntil([&] { return InterfaceGateOfInstrument() == hardware.HasInterfaceGate; }));
    }
    for (const auto& [name, hardware] : others) {
        SCOPED_TRACE(name);
        EnterWith(hardware);
        ASSERT_TRUE(OpenChannelFile(Screen, Channel(), file));
        ExpectTheWall("from the file");
        Channel().Unfreeze();
        if (hardware.HasInterfaceGate) {
            EXPECT_EQ(Channel().InGateView(), viewed);
            QTest::qWait(200);
            EXPECT_TRUE(Reads(12, OneSample)) << "live";
        } else {
            EXPECT_FALSE(Channel().FollowsInterfaceEcho());
            EXPECT_FALSE(Channel().InGateView());
            QTest::qWait(200);
            EXPECT_TRUE(Reads(12, OneSample)) << "with the delays of the file";
        }
    }
    Leave();
    CPulrec offline;
    offline.Recorded = true;
    ASSERT_EQ(LoadChannelFile(offline, file), ResultCode::Ok);
    const auto read = offline.FormatReadout(offline.CurrentAScan(), ReadoutKind::SoundPathA);
    EXPECT_NEAR(read.value_or(Readout()).Value, 12, OneSample) << "without an instrument";
    EXPECT_NEAR(Height(offline), FrozenHeight, 0.5);
}

} // namespace
