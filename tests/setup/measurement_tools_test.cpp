#include "foundation/file_reader.h"
#include "foundation/file_writer.h"
#include "foundation/language.h"
#include "report/print_dialogs.h"
#include "setup/dialog_fixture.h"
#include "setup/measurement_tools.h"
#include "setup/pulser/parameter_pages.h"
#include "setup/two_point_calibration.h"
#include "ui/notice_box.h"

#include <QLabel>
#include <QSignalSpy>
#include <QTemporaryDir>

class Measuring : public ChannelDialogs {
protected:
    Measuring() {
        Set({{Param::aSwitch, 1},
             {Param::aStart, 10},
             {Param::aWidth, 10},
             {Param::aThreshold, 20},
             {Param::bSwitch, 1},
             {Param::bStart, 30},
             {Param::bWidth, 20},
             {Param::bThreshold, 20},
             {Param::MeasMode, 3}});
    }
    /// An A-scan arrives; the places are parts of the range, which lasts 20 µs.
    void Receive(std::initializer_list<SyntheticEcho> echoes) {
        ShowEchoes(channel, echoes, 30);
        tools.UpdateReadouts(channel);
    }
    void Run() { tools.Run(&screen, channel, &screen); }

    MeasurementTools tools;
    DialogScript script;
};

TEST_F(Measuring, TwoPointsGiveDelayAndVelocityWithinTheLimits) {
    const auto result = CalibrateOnTwoPoints(channel, {10, 4}, {20, 7});
    ASSERT_TRUE(result);
    EXPECT_FLOAT_EQ(result->ProbeDelay, 1);
    EXPECT_NEAR(result->Velocity, 6666.7, 0.05);

    const CPulrecParam& velocity = channel.At(Param::USVelocity);
    const auto accepts = [&](float v) {
        return CalibrateOnTwoPoints(channel, {v / 1000, 3}, {v / 500, 5}).has_value();
    };
    EXPECT_TRUE(accepts(velocity.Max()));
    EXPECT_FALSE(accepts(velocity.Min() * 0.99F));
    EXPECT_FALSE(CalibrateOnTwoPoints(channel, {10, 4}, {20, 4})) << "endless velocity";
    EXPECT_FALSE(CalibrateOnTwoPoints(channel, {10, 4}, {20, 9})) << "negative delay";
    const auto none = CalibrateOnTwoPoints(channel, {12, 4}, {24, 8.05F}); // it is a sample late
    ASSERT_TRUE(none);
    EXPECT_EQ(none->ProbeDelay, 0);
    EXPECT_NEAR(none->Velocity * 8.05 / 2000, 24, 0.001) << "with which the block reads true";
    channel.SetChoice(MeasuringMode::Flank); // 5920 m/s, and flanks early by a quarter of a cycle
    EXPECT_FALSE(CalibrateOnTwoPoints(channel, {12, 4.004F}, {24, 8.058F}))
        << "else 5957 m/s, and walls read too thick";
    EXPECT_FALSE(CalibrateOnTwoPoints(channel, {10, 4}, {10, 4}));
}

TEST_F(Measuring, NoiseBelowTheGateIsNoPointOfACalibration) {
    channel.SetChoice(MeasuringMode::Peak);
    script.Press<CMeasDialog>(CMeasDialog::FirstButton + 1)
        .In<CAutoCalDlg>([&](CAutoCalDlg& dialog) {
            Receive({{0.3, 0.1}});
            EXPECT_GT(channel.FormatReadout(channel.CurrentAScan(), ReadoutKind::TimeA)->Value, 0);
            ClickControl(dialog, CAutoCalDlg::Next);
            EXPECT_FALSE(dialog.FindControl(CAutoCalDlg::Back)->isEnabled());
            dialog.reject();
        });
    Run();
}

TEST_F(Measuring, CalibrationTakesOneEchoAfterTheOtherAndGivesTheGainControlBack) {
    CBaseDialog pulser({.Size = {800, 600}});
    ScreenState state;
    ParameterPages pages(pulser, channel, state);
    channel.SelectPage(CPulrec::MeasurePage);
    auto& gain = pulser.Control<CParamControl>(1016);
    script.Press<CMeasDialog>(CMeasDialog::FirstButton + 1)
        .In<CAutoCalDlg>([&](CAutoCalDlg& dialog) {
            ClickControl(dialog, CAutoCalDlg::Next);
            EXPECT_FALSE(dialog.FindControl(CAutoCalDlg::Back)->isEnabled()) << "no echo yet";
            const QSignalSpy shownBehind(&gain, &CParamControl::ValueChanged);
            channel.ChangeParamValue(Param::Gain, 30);
            EXPECT_FALSE(shownBehind.isEmpty());
            channel.ChangeParamValue(Param::MTDSA, 12);
            Receive({{0.3, 0.8}});
            ClickControl(dialog, CAutoCalDlg::Next);
            // The probe goes to the thicker step; what gate A sees there counts no more.
            channel.ChangeParamValue(Param::MTDSB, 12);
            Receive({{0.38, 0.8}, {0.7, 0.8}});
            ClickControl(dialog, CAutoCalDlg::Next);
            EXPECT_FALSE(dialog.FindControl(CAutoCalDlg::Calculate)->isEnabled()) << "no distance";
            channel.ChangeParamValue(Param::MTDSB, 36);
            PressKeys(screen, {InstrumentKey::Enter});
            Receive({});
            ClickControl(dialog, CAutoCalDlg::Calculate);
        })
        .In<CAutoCalDlg2>([&](CAutoCalDlg2&) {
            EXPECT_EQ(Value(Param::USVelocity), 5000);
            PressKeys(screen, {InstrumentKey::Escape}); // by accident
        })
        .In<CNoticeBox>([](CNoticeBox& box) {
            EXPECT_EQ(box.Content().Text, LangText(Text::ApplySettingsQuestion));
            box.reject();
        })
        .In<CAutoCalDlg2>([&](CAutoCalDlg2& dialog) {
            EXPECT_EQ(Value(Param::USVelocity), 5000);
            ClickControl(dialog, CAutoCalDlg2::Apply);
        });
    Run();
    EXPECT_NEAR(Value(Param::USVelocity), 6000, 40); // 24 mm in 8 µs, to one sample
    EXPECT_NEAR(Value(Param::ProbeDelay), 2, 0.06);
    EXPECT_EQ(channel.At(Param::Gain).NotifyWindow(), &gain);
}

TEST_F(Measuring, NoEchoOfBeforeASilenceIsAPointOfACalibration) {
    script.Press<CMeasDialog>(CMeasDialog::FirstButton + 1)
        .In<CAutoCalDlg>([&](CAutoCalDlg& dialog) {
            const auto isTaken = [&] {
                ClickControl(dialog, CAutoCalDlg::Next);
                return dialog.FindControl(CAutoCalDlg::Back)->isEnabled();
            };
            Receive({{0.3, 0.8}});
            instrument.Connected = false;
            EXPECT_FALSE(isTaken());
            instrument.Connected = true;
            EXPECT_TRUE(isTaken());
            dialog.reject();
        });
    Run();
}

/// Where two half waves are nearly as high, noise decides now and then which one is the peak.
TEST_F(Measuring, NoSingleReadingDecidesACalibration) {
    const auto receive = [&](SyntheticEcho echo, float wrong) {
        QElapsedTimer clock;
        do { // what counts is the last half second
            clock.start();
            for (int i = 0; i < 4; ++i)
                Receive({echo});
            Receive({{wrong, echo.Height}});
        } while (clock.elapsed() > 400);
    };
    script.Press<CMeasDialog>(CMeasDialog::FirstButton + 1)
        .In<CAutoCalDlg>([&](CAutoCalDlg& dialog) {
            channel.ChangeParamValue(Param::MTDSA, 12);
            receive({0.3, 0.8}, 0.32);
            ClickControl(dialog, CAutoCalDlg::Next);
            channel.ChangeParamValue(Param::MTDSB, 36);
            receive({0.7, 0.8}, 0.68);
            ClickControl(dialog, CAutoCalDlg::Next);
            ClickControl(dialog, CAutoCalDlg::Calculate);
        })
        .Press<CAutoCalDlg2>(CAutoCalDlg2::Apply);
    Run();
    EXPECT_NEAR(Value(Param::USVelocity), 6000, 40);
    EXPECT_NEAR(Value(Param::ProbeDelay), 2, 0.06);
}

/// The probe goes from one step to the other, and the water path doesn't stay the same.
TEST_F(Measuring, BehindTheInterfaceGateACalibrationCountsFromEachSurface) {
    channel.StepParamUp(Param::IEActive);
    const auto receive = [&](float surface, std::initializer_list<SyntheticEcho> echoes) {
        channel.TrackInterfaceEcho(surface);
        ASSERT_EQ(Value(Param::ProbeDelay), surface);
        Receive(echoes);
    };
    script.Press<CMeasDialog>(CMeasDialog::FirstButton + 1)
        .In<CAutoCalDlg>([&](CAutoCalDlg& dialog) {
            channel.ChangeParamValue(Param::MTDSA, 18);
            receive(9, {{0, 0.9}, {0.3, 0.8}});
            ClickControl(dialog, CAutoCalDlg::Next);
            channel.ChangeParamValue(Param::MTDSB, 42);
            receive(8.5F, {{0, 0.9}, {0.7, 0.8}});
            ClickControl(dialog, CAutoCalDlg::Next);
            ClickControl(dialog, CAutoCalDlg::Calculate);
        })
        .Press<CAutoCalDlg2>(CAutoCalDlg2::Apply);
    Run();
    EXPECT_NEAR(Value(Param::USVelocity), 6000, 40); // 24 mm in 8 µs, to one sample
}

TEST_F(Measuring, TheResultShowsNoDelayThatApplyWillNotTake) {
    channel.StepParamUp(Param::IEActive);
    const float delay = Value(Param::ProbeDelay);
    CAutoCalDlg2 dialog(&screen, channel, {.Velocity = 5920, .ProbeDelay = 3});
    EXPECT_EQ(dialog.Control<QLabel>(CAutoCalDlg2::ProbeDelay).text(), LangText(Text::NoReading));
    ClickControl(dialog, CAutoCalDlg2::Apply);
    EXPECT_EQ(Value(Param::USVelocity), 5920);
    EXPECT_EQ(Value(Param::ProbeDelay), delay);
}

TEST_F(Measuring, AnImpossibleResultIsToldAndTheStepsBeginAgain) {
    Receive({{0.22, 0.8}, {0.95, 0.8}});
    script.Press<CMeasDialog>(CMeasDialog::FirstButton + 1)
        .In<CAutoCalDlg>([&](CAutoCalDlg&) {
            PressKeys(screen, {InstrumentKey::Enter, InstrumentKey::Enter, InstrumentKey::Enter});
        })
        .In<CNoticeBox>([](CNoticeBox& box) {
            EXPECT_EQ(box.Content().Text, LangText(Text::CalibrationWithoutResult));
            box.reject();
        })
        .In<CAutoCalDlg>([&](CAutoCalDlg& dialog) {
            EXPECT_TRUE(channel.At(Param::MTDSA).IsEnabled());
            EXPECT_FALSE(dialog.FindControl(CAutoCalDlg::Calculate)->isEnabled());
            dialog.reject();
        });
    Run();
    EXPECT_EQ(Value(Param::USVelocity), 5000);
}

TEST_F(Measuring, ToolsAreOfferedWhereTheChannelIsSetUpForThem) {
    const struct {
        CMeasDialog::Tool Tool;
        Param Changed;
        float Value;
        bool Offered;
    } cases[] = {
        {CMeasDialog::CurvedSurface, Param::Angle, 0, false},
        {CMeasDialog::CurvedSurface, Param::Angle, 45, true},
        {CMeasDialog::TwoPointCalibration, Param::bWidth, 20.0005F, true},
        {CMeasDialog::TwoPointCalibration, Param::bWidth, 20.002F, false},
        {CMeasDialog::TwoPointCalibration, Param::bStart, 19, false},
        {CMeasDialog::TwoPointCalibration, Param::aSwitch, 0, false},
        {CMeasDialog::SecondVelocity, Param::MeasValue, 13, false},
        {CMeasDialog::SecondVelocity, Param::MeasValue, 14, true},
    };
    for (const auto& [tool, param, value, offered] : cases) {
        const float before = Value(param);
        Set({{param, value}});
        CMeasDialog menu(&screen, channel);
        menu.Create();
        PressKeys(screen, {InstrumentKey(tool), InstrumentKey::Enter, InstrumentKey::Escape});
        EXPECT_EQ(menu.result(), offered ? tool : CMeasDialog::NoTool) << int(param) << value;
        Set({{param, before}});
    }
}

TEST_F(Measuring, ARecordingIsNotOfferedACalibrationThatItCannotTake) {
    ASSERT_TRUE(CMeasDialog::CanUse(CMeasDialog::TwoPointCalibration, channel));
    FileWriter saved;
    channel.WriteRecord(saved, {});
    FileReader file(saved.Bytes());
    CPulrec recording;
    recording.Recorded = true;
    ASSERT_EQ(recording.ReadRecord(file, {}), ResultCode::Ok);
    EXPECT_FALSE(CMeasDialog::CanUse(CMeasDialog::TwoPointCalibration, recording));
}

TEST_F(Measuring, TheDistanceBetweenTheGatesIsShownAtTheSecondVelocity) {
    Set({{Param::MeasValue, 14}, {Param::SecondUS, 2500}});
    Receive({{0.3, 0.8}, {0.7, 0.8}});
    script.Press<CMeasDialog>(CMeasDialog::FirstButton + 2).In<CDeltaSDlg>([&](CDeltaSDlg& dialog) {
        const QLabel& result = dialog.Control<QLabel>(CDeltaSDlg::Result);
        EXPECT_EQ(result.text(), "10.0 mm");
        channel.ChangeParamValue(Param::SecondUS, 1250);
        EXPECT_EQ(result.text(), "5.0 mm") << "also without a new A-scan";
        Receive({{0.3, 0.8}});
        EXPECT_EQ(result.text(), LangText(Text::NoReading));
        ClickControl(dialog, CDeltaSDlg::Close);
    });
    Run();
}

TEST_F(Measuring, TheSecondVelocityAndItsDistanceArePrinted) {
    Set({{Param::MeasValue, 14}, {Param::SecondUS, 1250}});
    Receive({{0.3, 0.8}, {0.7, 0.8}});
    tools.ReportPictures = [this] { return ChannelReportParts{.AScan = screen.grab().toImage()}; };
    const QTemporaryDir folder;
    QFile report(folder.filePath("cladding.doc"));
    script.Press<CMeasDialog>(CMeasDialog::FirstButton + 2).Press<CDeltaSDlg>(CDeltaSDlg::Print);
    script.In<CDLG_PrintTypeSel>([this](CDLG_PrintTypeSel& output) {
        Receive({{0.3, 0.8}, {0.9, 0.8}});      // the probe has moved on
        PressKeys(output, {InstrumentKey::F2}); // Word
    });
    script.ChooseFile(report.fileName()).Cancel().Press<CDeltaSDlg>(CDeltaSDlg::Close);
    Run();
    ASSERT_TRUE(report.open(QIODevice::ReadOnly));
    const QByteArray text = report.readAll();
    for (const char* words : {"= 1250 m/s", "= 5.0 mm", "Velocity=5000 m/s"})
        EXPECT_TRUE(text.contains(words)) << words;
}
