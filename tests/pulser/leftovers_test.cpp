// What one way of setting a channel up must not leave behind for the next, and what must stay.

#include "pulser/pulser_test_support.h"
#include "setup/channel_files.h"

#include <QTemporaryDir>

#include <functional>

using namespace Qt;

class PulserLeftovers : public LivePulser {
protected:
    /// On the first two back walls.
    void AddDacPoints() {
        Set(Param::aWidth, 6);
        for (const float path : {12.0F, 24.0F}) {
            Set(Param::aStart, path - 3);
            Channel().AddDacPointAtPeak();
        }
        Settle();
        ASSERT_EQ(Value(Param::DACPoints), 2);
    }
    void MakeRaisedSlope() {
        Touch(PulserButton::Dbmm);
        Set(Param::DBMM, 0.1F);
        Keys({Key_Return});
        for (int step = 0; step < 20; ++step)
            Touch(PulserButton::OffsetUp);
    }
    void StartDac() {
        ShowPage(CPulrec::DacPage);
        Channel().StepParamUp(Param::DACMode);
    }
    void EndDacAs(DacMode mode) {
        for (int step = 0; step < 2 && Channel().GetDacMode() != mode; ++step)
            Channel().StepParamDown(Param::DACMode);
        ASSERT_EQ(Channel().GetDacMode(), mode);
    }
    float CurveAt(size_t point) const {
        return AScan().Drawing.Curves[AScanDrawing::DacCurve].Points[point];
    }
};
INSTANTIATE_TEST_SUITE_P(Generation, PulserLeftovers, testing::Values(2),
                         testing::PrintToStringParamName());

TEST_P(PulserLeftovers, DgsOwesNothingToAnEarlierCurveWhichComesBackAfterIt) {
    const std::pair<const char*, std::function<void()>> earlier[] = {
        {"none", [] {}},
        {"TCG", [&] { StartDac(), AddDacPoints(), EndDacAs(DacMode::Tcg); }},
        {"locked DAC",
         [&] {
             StartDac(), AddDacPoints();
             Touch(PulserButton::DacLock);
             Set(Param::Gain, 36);
             EndDacAs(DacMode::Curve);
         }},
        {"dB/mm", [&] { StartDac(), MakeRaisedSlope(), EndDacAs(DacMode::Curve); }},
    };
    std::vector<float> echoes, curves;
    for (const auto& [name, setUp] : earlier) {
        SCOPED_TRACE(name);
        LoadScanTypeSettings(name);
        SetUpForPlate(GetActivePulrec());
        Open();
        setUp();
        Set(Param::Gain, 24);
        Channel().SetAGainFromGain();
        Channel().SetBGainFromGain();
        const auto params = Channel().ExportParamArray();
        const float curve = Channel().Curves.DacTable[0][100];

        Touch(PulserButton::Dgs);
        AwaitRecords();
        echoes.push_back(HeightBetween(AScan(), 20, 40));
        EXPECT_NEAR(echoes.back(), echoes.front(), 0.03);
        Touch(PulserButton::DgsBackWallGain);
        Touch(PulserButton::DgsApply);
        Touch(PulserButton::DgsClose);
        Keys({Key_Up, Key_Down});
        curves.push_back(CurveAt(100));
        EXPECT_FLOAT_EQ(curves.back(), curves.front());

        Touch(PulserButton::Dgs);
        Touch(PulserButton::DgsModify);
        const BoxReader boxes;
        Touch(PulserButton::DgsClose);
        EXPECT_THAT(Channel().ExportParamArray(), testing::ElementsAreArray(params));
        if (Channel().GetDacMode() != DacMode::Off) {
            EXPECT_NEAR(Channel().Curves.DacTable[0][100], curve, 0.002);
        }
        Close();
    }
}

TEST_P(PulserLeftovers, ALookAtTheAppliedDgsPanelMovesNeitherCurveNorRange) {
    Open();
    for (const PulserButton button : {PulserButton::Dgs, PulserButton::DgsBackWallGain,
                                      PulserButton::DgsApply, PulserButton::DgsClose})
        Touch(button);
    Set(Param::Gain, Value(Param::Gain) - 12); // an echo on the curve stays on it
    Set(Param::Range, 50);
    const float curve = CurveAt(100);
    Touch(PulserButton::Dgs);
    Touch(PulserButton::DgsClose);
    EXPECT_EQ(Value(Param::Range), 50);
    EXPECT_NEAR(CurveAt(100) / curve, 1, 0.01);
}

TEST_P(PulserLeftovers, ADacPassesThroughItsEchoesAfterASlopeWasTakenBack) {
    Open();
    StartDac();
    MakeRaisedSlope();
    Touch(PulserButton::Dbmm);
    Set(Param::DBMM, 0);
    Touch(Measure()); // closes the popup without its OK
    AddDacPoints();
    EXPECT_NEAR(CurveAt(96), HeightBetween(AScan(), 11, 13), 0.02);
}

TEST_P(PulserLeftovers, ADacPassesThroughItsEchoesWhateverCurveAnotherKindOfScanHas) {
    LoadScanTypeSettings("WithoutCurve");
    GetActivePulrec().SaveToRegistry();
    LoadScanTypeSettings({});
    Open();
    StartDac();
    MakeRaisedSlope();
    EndDacAs(DacMode::Curve);
    Close();
    for (const char* kind : {"WithoutCurve", "NeverSetUp"}) {
        LoadScanTypeSettings({});
        LoadScanTypeSettings(kind);
        SetUpForPlate(GetActivePulrec());
        Open();
        StartDac();
        AddDacPoints();
        EXPECT_NEAR(CurveAt(96), HeightBetween(AScan(), 11, 13), 0.02) << kind;
        Close();
    }
}

TEST_P(PulserLeftovers, ARecordedDacComesBackWhenASlopeIsSwitchedOff) {
    Open();
    StartDac();
    AddDacPoints();
    const float curve = CurveAt(96);
    Touch(PulserButton::Dbmm);
    Channel().StepParamUp(Param::DBMM);
    ASSERT_EQ(Value(Param::DACPoints), 40);
    Touch(*Screen->findChild<CParamPopup*>()->FindControl(CParamPopup::OffButton));
    EXPECT_EQ(Value(Param::DACPoints), 2);
    EXPECT_NEAR(CurveAt(96), curve, 0.001);
}

TEST_P(PulserLeftovers, TheInstrumentKnowsWhetherALoadedSetUpHasAGateView) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("whole.prms"), curves = folder.filePath("whole.prmt");
    Order("water 5");
    Open();
    Set(Param::IEActive, 1);
    ASSERT_TRUE(Reads(12, 0.5));
    ASSERT_EQ(CTemplateData(Channel()).SaveFile(curves), ResultCode::Ok);
    Channel().SaveToRegistry("Whole\\VEX7-4");
    ASSERT_EQ(Channel().SaveSettingsFile(file, {}), ResultCode::Ok);
    Touch(PulserButton::ViewA);
    AwaitRecords();

    for (const char* kind : {"Whole", ""}) { // the A-scans of another length would all be dropped
        Close();
        LoadScanTypeSettings(kind);
        Open();
        EXPECT_TRUE(Reads(12, 0.5)) << kind;
    }
    ASSERT_TRUE(OpenChannelFile(Screen, Channel(), file));
    Channel().Unfreeze();
    Order("plate 8");
    EXPECT_TRUE(Reads(8, 0.5));

    Touch(PulserButton::ViewA);
    AwaitRecords();
    ASSERT_EQ(Channel().OpenTemplate(curves), ResultCode::Ok);
    Order("plate 10");
    EXPECT_TRUE(Reads(10, 0.5));
}

TEST_P(PulserLeftovers, EachKindOfScanFindsItsOwnSetUpAgain) {
    Open();
    Set(Param::Gain, 33);
    Close();
    LoadScanTypeSettings("BScan");
    SetUpForPlate(GetActivePulrec());
    Open();
    Touch(PulserButton::ViewA);
    AwaitRecords();
    Close();

    ChannelList()->DeactivateAll(); // as after a start, and in the main menu
    LoadScanTypeSettings({});
    Open();
    EXPECT_EQ(Value(Param::Gain), 33);
    EXPECT_FALSE(Button(PulserButton::ViewA).IsPressed());
    Close();

    LoadScanTypeSettings("BScan");
    Open();
    Touch(PulserButton::ViewA);
    EXPECT_EQ(Value(Param::Range), 50);
}
