#include "foundation/current.h"
#include "model/channel/pulrec.h"
#include "model/echo_curve.h"
#include "platform/settings_store.h"
#include "support/curve_cases.h"
#include "support/recording_instrument.h"
#include "support/set_params.h"
#include "support/synthetic_ascan.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

using enum Param;

namespace {

/// What the owner of a channel is asked for.
class DacOwner : public MessageTarget {
public:
    std::vector<int> Requests;
    intptr_t OnMessage(const Message& message) override {
        if (message.id == MessageId::DacRequest)
            Requests.push_back(message.code);
        return 0;
    }
};

/// A channel that shows 66.7 microseconds, 100 mm, from 0 on, with gate A over a quarter of it.
class Dac : public testing::Test {
protected:
    Dac() {
        Set(channel, {{USVelocity, 3000}, {Range, 100}, {DisplayDelay, 0}, {ProbeDelay, 0}});
        Set(channel, {{aSwitch, 1}, {aStart, 10}, {aWidth, 25}, {aThreshold, 5}});
        channel.UpdateGates(CPulrec::AllGates);
        channel.SetOwnerWindow(&owner);
    }
    float HeightAt(double position) {
        const CAScan& scan = channel.CurrentAScan();
        const size_t index = size_t(std::lround(position * (scan.SampleCount() - 1)));
        return scan.Display()[index] / 511;
    }
    /// As the operator does it: gate A over the echo, a step up, the question answered.
    void RecordPoint(double position, std::initializer_list<SyntheticEcho> echoes) {
        channel.SetGateFromScreen(CPulrec::BitGateA, float(position) - 0.05F, 0.1F, 5);
        ShowEchoes(channel, echoes, 30);
        channel.StepParamUp(DACPoints);
        for (int round = 0; round < 9 && !channel.IsGateAPeakAtTarget(); ++round) {
            ShowEchoes(channel, echoes, 30);
            channel.AutoGainGateA(true);
        }
        EXPECT_TRUE(channel.IsGateAPeakAtTarget());
        channel.AddDacPointAtPeak();
    }
    /// Points at 20, 50 and 80 % of the display, on echoes of 90, 40 and 15 % at 30 dB.
    void RecordCurve() {
        channel.StepParamDown(DACMode);
        for (const SyntheticEcho& echo : CurveEchoes)
            RecordPoint(echo.Position, CurveEchoes);
        ASSERT_EQ(channel.GetParamInt(DACPoints), 3);
    }
    void EndRecording() {
        while (channel.GetDacMode() != DacMode::Curve)
            channel.StepParamDown(DACMode);
    }
    static constexpr std::initializer_list<SyntheticEcho> CurveEchoes = {
        {0.2, 0.9}, {0.5, 0.4}, {0.8, 0.15}};
    DacOwner owner;
    CPulrec channel;
};

/// In dB over the DAC curve, or between the gates.
float Level(CPulrec& channel, ReadoutKind kind) {
    return channel.FormatReadout(channel.CurrentAScan(), kind).value_or(Readout()).Value;
}

TEST_F(Dac, AnEchoOnTheCurveIsThereWhateverGainItsGateHas) {
    RecordCurve();
    EndRecording();
    channel.StepParamUp(bSwitch);
    const auto place = [this](int gate, float position) {
        channel.SetGateFromScreen(gate, position - 0.05F, 0.1F, 5);
    };
    place(CPulrec::BitGateA, 0.2F);
    place(CPulrec::BitGateB, 0.5F);
    for (const auto& [gainA, gainB] : {std::pair(30.0F, 30.0F), {36.0F, 30.0F}, {22.0F, 42.0F}}) {
        SCOPED_TRACE(gainA);
        channel.ChangeParamValue(AGain, gainA);
        channel.ChangeParamValue(BGain, gainB);
        place(CPulrec::BitGateB, 0.5F);
        ShowEchoes(channel, CurveEchoes, 30);
        EXPECT_NEAR(Level(channel, ReadoutKind::CurveLevelA), 0, 0.2);
        EXPECT_NEAR(Level(channel, ReadoutKind::CurveLevelB), 0, 0.2);
        EXPECT_NEAR(Level(channel, ReadoutKind::LevelBetween), 20 * std::log10(0.4 / 0.9), 0.2);

        place(CPulrec::BitGateB, 0.2F); // one echo has only one gain
        ShowEchoes(channel, CurveEchoes, 30);
        EXPECT_NEAR(Level(channel, ReadoutKind::CurveLevelB), 0, 0.2);
        EXPECT_NEAR(Level(channel, ReadoutKind::LevelBetween), 0, 0.01);

        // So is what a search for defects takes for one.
        for (const float threshold : {-0.5F, 0.5F}) {
            channel.Curves.DacThreshold = threshold;
            ShowEchoes(channel, CurveEchoes, 30);
            EXPECT_EQ(channel.CurrentAScan().GateA.FlankPos >= 0, threshold < 0);
        }
        channel.Curves.DacThreshold = -1;
    }
}

TEST_F(Dac, AnEchoOnTheCurveStaysThereWhenTheStandardLevelLiftsIt) {
    RecordCurve();
    EndRecording();
    channel.Recorded = true;
    channel.SetGateFromScreen(CPulrec::BitGateA, 0.45F, 0.1F, 5);
    channel.StandardLevel = 0.8F;
    channel.EnableStandardLevel(true);
    for (const float threshold : {-1.0F, -0.5F, 0.5F}) { // the first one is none
        channel.Curves.DacThreshold = threshold;
        ShowEchoes(channel, CurveEchoes, 30);
        const CAScan& scan = channel.CurrentAScan();
        EXPECT_NEAR(HeightAt(0.5), 0.8, 0.05);
        EXPECT_NEAR(EchoCurve(channel).Heights(400, EchoCurve(channel).LiftOf(scan))[200],
                    HeightAt(0.5), 0.02);
        EXPECT_EQ(scan.GateA.FlankPos >= 0, threshold < 0) << threshold;
        if (threshold < 0) {
            EXPECT_NEAR(Level(channel, ReadoutKind::CurveLevelA), 0, 0.2);
        }
    }
}

TEST(OverCurve, AnEchoIsRatedAlikeWhateverGainsShowIt) {
    for (const CurveCase& c : CurveCase::All()) {
        SCOPED_TRACE(testing::PrintToString(c));
        CPulrec rated;
        RatedChannel::SetUp(rated, c);
        const std::vector<int16_t> trace = RatedChannel::Trace(c);
        const auto expectRated = [&] {
            rated.SetCurrentAScanFromArrays(trace, trace);
            const double a = RatedEchoes[0].AboveCurve, b = RatedEchoes[2].AboveCurve;
            EXPECT_NEAR(Level(rated, ReadoutKind::CurveLevelA), a, 0.2);
            EXPECT_NEAR(Level(rated, ReadoutKind::CurveLevelB), b, 0.2);
            if (c.Curve != CurveCase::Tcg) { // where the instrument has brought both to one level
                const double curve = RatedChannel::CurveAt(c, RatedEchoes[2].Path) /
                                     RatedChannel::CurveAt(c, RatedEchoes[0].Path);
                EXPECT_NEAR(Level(rated, ReadoutKind::LevelBetween), b - a + 20 * std::log10(curve),
                            0.2);
            }
        };
        expectRated();
        // So does what a search for defects takes for an echo.
        for (const float beside : {-0.7F, 0.7F}) {
            rated.Curves.DacThreshold = float(RatedEchoes[0].AboveCurve) + beside;
            rated.SetCurrentAScanFromArrays(trace, trace);
            EXPECT_EQ(HasFlank(rated.CurrentAScan().GateA), beside < 0);
        }
        rated.Curves.DacThreshold = -1;
        rated.ChangeParamValue(Param::Gain, RatedChannel::Gain + 3.5F);
        SCOPED_TRACE("3.5 dB more");
        expectRated();
    }
}

TEST_F(Dac, EchoesOnTheCurveAreAllAsHighWhenTheGainIsCorrected) {
    RecordCurve();
    EndRecording();
    channel.ApplyDacMode();
    const std::vector<float> curve = EchoCurve(channel).Heights(400);
    EXPECT_GT(curve.front(), 1.5F * curve.back());
    channel.SetChoice(DacMode::Tcg);
    for (const float height : EchoCurve(channel).Heights(400))
        EXPECT_NEAR(height, curve.front(), 0.001);
}

TEST_F(Dac, ALockedCurveReadsTheSameAfterOpening) {
    RecordCurve();
    channel.Curves.DACLock = true;
    channel.Curves.DACLockOriginalGain = 30;
    channel.ChangeParamValue(Gain, 36);
    EndRecording();
    channel.ChangeParamValue(Gain, 30);
    channel.SetGateFromScreen(CPulrec::BitGateA, 0.45F, 0.1F, 5);
    const QTemporaryDir folder;
    const QString file = folder.filePath("locked.prms");
    ASSERT_EQ(channel.SaveSettingsFile(file, {}), ResultCode::Ok);
    for (const bool scan : {false, true}) { // which begins with the same record
        CPulrec opened;
        opened.Recorded = scan;
        ASSERT_EQ(opened.LoadSettingsFile(file), ResultCode::Ok);
        for (CPulrec* shown : {&channel, &opened}) {
            ShowEchoes(*shown, CurveEchoes, 30);
            EXPECT_NEAR(Level(*shown, ReadoutKind::CurveLevelA), 6, 0.2);
        }
    }
}

TEST_F(Dac, ALockedCurveIsBackWithItsGainWhateverModeIsPassed) {
    RecordCurve();
    channel.Curves.DACLock = true;
    channel.Curves.DACLockOriginalGain = 30;
    channel.ChangeParamValue(Gain, 36);
    const auto locked = channel.Curves.DacTable[0];
    EndRecording();
    channel.ChangeParamValue(Gain, 42);
    channel.ChangeParamValue(DACMode, ValueOf(DacMode::Recording));
    EXPECT_EQ(channel.GetParamFloat(Gain), 36);
    EXPECT_EQ(channel.Curves.DacTable[0], locked);
    channel.ChangeParamValue(DBMM, 0.1F);
    channel.ClearDbmm();
    EXPECT_EQ(channel.GetParamFloat(Gain), 36);
    EXPECT_EQ(channel.Curves.DacTable[0], locked);
    EXPECT_EQ(channel.Curves.DACLockOriginalGain, 30) << "which is back when he unlocks it";
}

TEST_F(Dac, ALockEndsWithTheCurveAndTheNextPointCanBeRecorded) {
    RecordCurve();
    channel.Curves.DACLock = true;
    channel.Curves.DACLockOriginalGain = 30;
    for (const int left : {2, 1}) {
        channel.StepParamDown(DACPoints);
        ASSERT_EQ(channel.GetParamInt(DACPoints), left);
        EXPECT_EQ(channel.Curves.DACLock, left == 2);
    }
    ShowEchoes(channel, CurveEchoes, 30);
    EXPECT_TRUE(channel.At(DACPoints).CanIncrease());
}

TEST_F(Dac, ACurveThatIsShownCannotBeChosenAway) {
    RecordCurve();
    EndRecording();
    channel.ChangeParamValue(DacCurve, 4);
    channel.ChangeParamValue(DacCurve, 0);
    EXPECT_EQ(channel.GetParamInt(DacCurve), 1);
    EXPECT_FALSE(channel.At(DacCurve).CanDecrease());
    channel.SetChoice(DacMode::Off);
    channel.Settle();
    EXPECT_EQ(channel.GetParamInt(DacCurve), 0);
}

TEST_F(Dac, AFrozenEchoCanBeAPointAsSoonAsTheCurveIsUnlocked) {
    RecordCurve();
    channel.Curves.DACLock = true;
    channel.Curves.DACLockOriginalGain = 30;
    ShowEchoes(channel, {{0.9, 0.5}}, 30);
    channel.SetFreezeMode(FreezeMode::Frozen);
    channel.SetGateFromScreen(CPulrec::BitGateA, 0.85F, 0.1F, 20);
    EXPECT_FALSE(channel.At(DACPoints).CanIncrease());
    channel.Curves.DACLock = false;
    channel.ChangeParamValue(Gain, 30);
    EXPECT_TRUE(channel.At(DACPoints).CanIncrease());
}

TEST_F(Dac, ALockOutlastsALookAtDecibelsPerLength) {
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    const QTemporaryDir folder;
    const QString file = folder.filePath("locked.prms");
    RecordCurve();
    channel.Curves.DACLock = true;
    channel.Curves.DACLockOriginalGain = 30;
    const auto onEchoes = channel.Curves.DacTable[0];
    channel.ChangeParamValue(Gain, 24);
    const auto locked = channel.Curves.DacTable[0];
    for (const bool leaves : {false, true}) {
        channel.StepParamUp(DBMM);
        ASSERT_EQ(channel.SaveSettingsFile(file, {}), ResultCode::Ok);
        if (leaves) {
            channel.SaveToRegistry();
            channel.LoadFromRegistry(channel.ContextName);
        }
        channel.ChangeParamValue(Gain, 36);
        channel.ClearDbmm();
        channel.ChangeParamValue(Gain, 24);
        EXPECT_EQ(channel.Curves.DacTable[0], locked) << leaves;
        channel.ChangeParamValue(Gain, 30);
        EXPECT_EQ(channel.Curves.DacTable[0], onEchoes) << leaves;
        channel.ChangeParamValue(Gain, 24);
    }
    ASSERT_EQ(channel.LoadSettingsFile(file), ResultCode::Ok);
    channel.ClearDbmm();
    EXPECT_NEAR(channel.Curves.DacTable[0][200] / locked[200], 1, 0.01) << "from a file";
}

TEST_F(Dac, WhatWasDrawnBesideACurveThatIsOffOutlastsALookAtTheDgsPanel) {
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    RecordCurve();
    EndRecording();
    channel.SetDacCurveOffset(0, 6);
    const auto goTo = [this](DacMode mode) {
        while (channel.GetDacMode() != mode)
            channel.StepParamUp(DACMode);
    };
    goTo(DacMode::Off);
    channel.EnterDgsMode();
    channel.CloseDgsPanel();
    EXPECT_EQ(channel.GetParamInt(Curve1), 0) << "with its curve";
    goTo(DacMode::Curve);
    EXPECT_EQ(channel.GetParamInt(Curve1), 6);
}

TEST_F(Dac, ACurveInDecibelsPerLengthFollowsTheGainInEveryMode) {
    channel.StepParamDown(DACMode);
    channel.ChangeParamValue(DBMM, 0.1F);
    channel.StepDacOffsetUp();
    const float before = channel.Curves.DacTable[0][100];
    const auto expectRaisedBy = [&](float db) {
        EXPECT_NEAR(20 * std::log10(channel.Curves.DacTable[0][100] / before), db, 0.01);
    };
    channel.StepParamUp(Gain);
    channel.ChangeParamValue(Gain, 36);
    expectRaisedBy(6);
    EndRecording();
    expectRaisedBy(6);
    channel.ChangeParamValue(Gain, 27);
    expectRaisedBy(-3);
    channel.ChangeParamValue(ProbeDelay, 10); // 15 mm less of the material: 3 dB
    expectRaisedBy(0);
    channel.ChangeParamValue(ProbeDelay, 0);
    channel.ChangeParamValue(Gain, 30);
    expectRaisedBy(0);
}

TEST_F(Dac, ARecordedCurveComesBackAfterOneInDecibelsPerLength) {
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    RecordCurve();
    channel.Curves.DacOffset = 1;
    channel.RebuildDacTable();
    const auto recorded = channel.Curves.DacTable[0];
    const QTemporaryDir folder;
    const QString file = folder.filePath("slope.prms");
    const std::pair<const char*, std::function<void()>> roads[] = {
        {"at once", [] {}},
        {"after opening a file",
         [&] {
             ASSERT_EQ(channel.SaveSettingsFile(file, {}), ResultCode::Ok);
             channel.ClearDbmm();
             channel.StepParamDown(DACPoints);
             ASSERT_EQ(channel.LoadSettingsFile(file), ResultCode::Ok);
         }},
        {"at the next start",
         [&] {
             channel.SaveToRegistry();
             channel.LoadFromRegistry(channel.ContextName);
         }},
    };
    for (const auto& [name, road] : roads)
        for (const bool off : {false, true}) {
            SCOPED_TRACE(name);
            channel.StepParamUp(DBMM);
            ASSERT_EQ(channel.GetParamInt(DACPoints), 40);
            ASSERT_NE(channel.Curves.DacTable[0], recorded);
            road();
            ASSERT_EQ(channel.GetParamInt(DACPoints), 40);
            off ? channel.ClearDbmm() : channel.StepParamDown(DBMM);
            EXPECT_EQ(channel.GetParamFloat(DBMM), 0);
            EXPECT_EQ(channel.GetParamInt(DACPoints), 3);
            EXPECT_EQ(channel.Curves.DacTable[0], recorded);
        }
}

TEST_F(Dac, ThreeRecordedEchoesStandLevelWithTimeCorrectedGain) {
    const std::initializer_list<SyntheticEcho> echoes = {{0.2, 0.9}, {0.5, 0.4}, {0.8, 0.15}};
    channel.StepParamDown(DACMode);
    ASSERT_EQ(channel.GetDacMode(), DacMode::Recording);
    for (const SyntheticEcho& echo : echoes)
        RecordPoint(echo.Position, echoes);
    ASSERT_EQ(channel.GetParamInt(DACPoints), 3);
    EXPECT_FALSE(channel.At(Damping).IsEnabled()) << "the curve holds for this pulse only";
    EXPECT_THAT(owner.Requests, testing::ElementsAre(2, 2, 2));
    for (const SyntheticEcho& echo : echoes) {
        const size_t index = size_t(std::lround(echo.Position * 399));
        EXPECT_NEAR(channel.Curves.DacTable[0][index], echo.Height, 0.01);
        EXPECT_NEAR(HeightAt(echo.Position), echo.Height, 0.01);
    }

    channel.StepParamDown(DACMode);
    ASSERT_EQ(channel.GetDacMode(), DacMode::Tcg);
    for (const SyntheticEcho& echo : echoes)
        EXPECT_NEAR(HeightAt(echo.Position), 0.9, 0.02);

    // A higher gain raises echoes and curve alike, and they stay level.
    channel.ChangeParamValue(Gain, 27);
    for (const SyntheticEcho& echo : echoes)
        EXPECT_NEAR(HeightAt(echo.Position), 0.9 * std::pow(10, -3 / 20.0), 0.02);
}

TEST_F(Dac, TimeCorrectedGainWithoutACurveLeavesTheEchoes) {
    const std::initializer_list<SyntheticEcho> echoes = {{0.2, 0.9}};
    Set(channel, {DacMode::Tcg});
    ShowEchoes(channel, echoes, 30);
    EXPECT_NEAR(HeightAt(0.2), 0.9, 0.01);
    channel.RebuildDacTable();
    ShowEchoes(channel, echoes, 30);
    EXPECT_NEAR(HeightAt(0.2), 0.9, 0.01);
}

TEST_F(Dac, RecordingLeavesGainAndReadoutAsTheyWere) {
    channel.ChangeParamValue(AGain, 46);
    Set(channel, {{Gain, 40}, {MeasMode, 0}, {MeasValue, 2}, DacMode::Recording});
    channel.ApplyDacMode();
    EXPECT_TRUE(channel.CanRecordDacPoint());
    EXPECT_EQ(channel.GetParamFloat(AGain), 40);
    EXPECT_EQ(channel.GetParamInt(MeasValue), 6);
    channel.ApplyDacMode(); // must not take the changed values for the operator's
    Set(channel, {DacMode::Off});
    channel.ApplyDacMode();
    EXPECT_FALSE(channel.CanRecordDacPoint());
    EXPECT_EQ(channel.GetParamFloat(AGain), 46);
    EXPECT_EQ(channel.GetParamInt(MeasMode), 0);
    EXPECT_EQ(channel.GetParamInt(MeasValue), 2);
}

TEST_F(Dac, PointsNeedAnEchoBehindTheLastOne) {
    Set(channel, {DacMode::Recording, {aStart, 0}, {aWidth, 100}});
    channel.UpdateGates(CPulrec::AllGates);
    channel.At(DACPoints).SetMax(40);
    struct Case {
        const char* name;
        float points, lastTime;
        double echoHeight;
        bool possible;
    };
    const Case cases[] = {
        {"the first", 0, 0, 0.8, true},      {"far enough", 1, 30, 0.8, true},
        {"too close", 1, 33.2F, 0.8, false}, {"before the last", 1, 40, 0.8, false},
        {"no echo", 1, 30, 0, false},        {"no room", 40, 0, 0.8, false},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Set(channel, {{DACPoints, c.points}});
        channel.Curves.DacPoints[0][0].Time = c.lastTime;
        ShowEchoes(channel, {{0.5, c.echoHeight}}, 30);
        EXPECT_EQ(channel.CanAddDacPoint(), c.possible);
        if (!c.possible) {
            channel.AddDacPointAtPeak();
            EXPECT_EQ(channel.GetParamFloat(DACPoints), c.points);
        }
    }
}

TEST_F(Dac, MaterialAttenuationMakesTheCurve) {
    Set(channel, {DacMode::Recording, {DBMM, 0.1F}});
    channel.At(DACPoints).SetMax(40);
    Set(channel, {{DACPoints, 40}});
    channel.RebuildDacTable();
    // 0.1 dB per mm, there and back.
    EXPECT_NEAR(channel.Curves.DacTable[0][0], 1, 0.001);
    EXPECT_NEAR(channel.Curves.DacTable[0][399], 0.1, 0.001);

    struct Step {
        float before;
        bool up;
        float after;
    };
    for (const Step& step :
         {Step{0, true, 0.2F}, {0.5F, false, 0.3F}, {0, false, -0.2F}, {-1, true, -0.8F}}) {
        channel.Curves.DacOffset = step.before;
        step.up ? channel.StepDacOffsetUp() : channel.StepDacOffsetDown();
        EXPECT_FLOAT_EQ(channel.Curves.DacOffset, step.after);
    }

    channel.ClearDbmm();
    EXPECT_EQ(channel.GetParamFloat(DBMM), 0);
    EXPECT_EQ(channel.Curves.DacOffset, 0);
}

TEST_F(Dac, MaterialAttenuationNeedsNoEcho) {
    channel.StepParamDown(DACMode);
    channel.ChangeParamValue(aSwitch, 0);
    ShowEchoes(channel, {}, 30);
    channel.ChangeParamValue(DBMM, 0.1F);
    EXPECT_NEAR(channel.Curves.DacTable[0][399], 0.1, 0.001);
}

TEST_F(Dac, ASteepCurveInDecibelsPerLengthFallsEvenly) {
    channel.StepParamDown(DACMode);
    channel.ChangeParamValue(DBMM, 1); // on 100 mm
    const auto& curve = channel.Curves.DacTable[0];
    for (size_t k = 0; k < curve.size(); ++k)
        EXPECT_NEAR(20 * std::log10(curve[k]), -200.0 * double(k) / 399, 0.01) << k;
}

TEST_F(Dac, TimeCorrectedGainGivesBackWhatTheMaterialTakesWhereverTheDisplayBegins) {
    channel.StepParamDown(DACMode);
    channel.ChangeParamValue(DBMM, 0.1F);
    channel.StepDacOffsetUp(); // moves the curve, but no echo
    channel.SetChoice(DacMode::Tcg);
    channel.ChangeParamValue(ProbeDelay, 10);
    for (const int start : {4, 10, 30}) {
        channel.ChangeParamValue(DisplayDelay, float(start));
        for (const size_t k : {size_t(0), size_t(150), size_t(399)}) {
            const double depth = 1.5 * (start - 10) + 100 * double(k) / 399;
            EXPECT_NEAR(20 * std::log10(channel.Curves.TcgTable[k]), std::max(0.2 * depth, 0.0),
                        0.01)
                << start;
        }
    }
}

TEST_F(Dac, AttenuationWithoutAnEchoKeepsAFiniteOffset) {
    Set(channel, {DacMode::Curve, {DBMM, 0.1F}});
    channel.At(DACPoints).SetMax(40);
    Set(channel, {{DACPoints, 40}});
    channel.RebuildDacTable();
    EXPECT_TRUE(std::isfinite(channel.Curves.DacOffset));
}

TEST_F(Dac, OfARecordingIsShownOrLevelsTheEchoes) {
    Set(channel, {DacMode::Curve, {Curve1, 6}});
    channel.Recorded = true;
    channel.AllowDacTcgSwitch();
    for (const DacMode mode : {DacMode::Tcg, DacMode::Curve, DacMode::Tcg, DacMode::Curve}) {
        channel.StepParamUp(DACMode);
        EXPECT_EQ(channel.GetDacMode(), mode);
        EXPECT_FALSE(channel.At(PRF).IsEnabled()) << "as it was recorded";
    }
    EXPECT_EQ(channel.GetParamInt(Curve1), 6);
}

TEST_F(Dac, OffsetsOfTheCurveRestWhileThereIsNone) {
    Set(channel, {DacMode::Curve});
    channel.SetDacCurveOffset(0, 3);
    channel.SetDacCurveOffset(2, -6);
    channel.SetDacCurveOffset(1, 31);
    channel.ChangeParamValue(Display, ValueOf(DisplayMode::RF));
    EXPECT_EQ(channel.GetParamInt(Curve1), 0);
    channel.ChangeParamValue(Display, ValueOf(DisplayMode::FullWave));
    EXPECT_EQ(channel.GetParamInt(Curve1), 3);
    channel.ChangeParamValue(DACMode, ValueOf(DacMode::Tcg));
    EXPECT_EQ(channel.GetParamInt(Curve1), 0);
    channel.ChangeParamValue(DACMode, ValueOf(DacMode::Curve));
    EXPECT_EQ(channel.GetParamInt(Curve1), 3);
    EXPECT_EQ(channel.GetParamInt(Curve2), 0);
    EXPECT_EQ(channel.GetParamInt(Curve3), -6);
}

} // namespace

TEST_F(Dac, TheCurveFollowsTheDisplayIntoRFAndBack) {
    const std::initializer_list<SyntheticEcho> echoes = {{0.2, 0.9}, {0.5, 0.4}};
    channel.StepParamDown(DACMode);
    for (const SyntheticEcho& echo : echoes)
        RecordPoint(echo.Position, echoes);
    channel.Curves.DacOffset = 1.5F; // raises a curve in RF twice as far
    channel.SetChoice(DisplayMode::Positive);
    channel.RebuildDacTable();
    const float rectified = channel.Curves.DacTable[0][399];

    channel.StepParamUp(Display);
    const float rf = channel.Curves.DacTable[0][399];
    EXPECT_GT(std::abs(rf - rectified), 0.01);
    channel.RebuildDacTable();
    EXPECT_EQ(channel.Curves.DacTable[0][399], rf);
    channel.StepParamDown(Display);
    EXPECT_EQ(channel.Curves.DacTable[0][399], rectified);
}

TEST(DacRecording, TellsTheInstrumentThatTheGatesLoseTheirGains) {
    RecordingInstrument instrument;
    CPulrec channel(ChannelKind::Live);
    Set(channel, {{aSwitch, 1}, {bSwitch, 1}});
    channel.ChangeParamValue(AGain, 50);
    channel.ChangeParamValue(BGain, 60);
    ASSERT_EQ(instrument.GainZoneA.at(0), std::byte(1));
    ASSERT_EQ(instrument.GainZoneB.at(0), std::byte(1));
    channel.StepParamDown(DACMode);
    EXPECT_EQ(instrument.GainZoneA.at(0), std::byte(0));
    EXPECT_EQ(instrument.GainZoneB.at(0), std::byte(0));
    channel.ChangeParamValue(DBMM, 0.2F); // makes a curve without echoes
    EXPECT_EQ(instrument.GainZoneA.at(0), std::byte(1));
    EXPECT_EQ(instrument.GainZoneB.at(0), std::byte(1));
    channel.ClearDbmm();
    EXPECT_EQ(instrument.GainZoneA.at(0), std::byte(0));
    EXPECT_EQ(instrument.GainZoneB.at(0), std::byte(0));
}

TEST_F(Dac, TheExtendedViewEndsWithMostChanges) {
    const std::pair<Param, bool> cases[] = {{Gain, true},         {AGain, true},   {BGain, true},
                                            {DisplayDelay, true}, {Reject, false}, {aStart, false}};
    for (const auto& [param, stays] : cases) {
        SCOPED_TRACE(int(param));
        channel.SetExtendedView(true);
        owner.Requests.clear();
        channel.StepParamUp(param);
        EXPECT_EQ(channel.IsExtendedView(), stays);
        EXPECT_FLOAT_EQ(channel.GetParamFloat(Range), stays ? 110 : 100);
        EXPECT_EQ(owner.Requests, stays ? std::vector<int>() : std::vector{1});
    }
    channel.SetExtendedView(true);
    channel.ChangeParamValue(Range, 50);
    EXPECT_FALSE(channel.IsExtendedView());
    EXPECT_EQ(channel.GetParamFloat(Range), 50);
}
