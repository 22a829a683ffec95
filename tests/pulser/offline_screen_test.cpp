#include "app/navigation.h"
#include "ascan/fft_menu.h"
#include "model/template_data.h"
#include "pulser/pulser_test_support.h"
#include "setup/curve_dialog.h"
#include "setup/file_type_menu.h"
#include "setup/measurement_tools.h"
#include "support/box_reader.h"
#include "support/dialog_script.h"
#include "ui/unsaved_work.h"

#include <QTemporaryDir>

using namespace Qt;

namespace {

CPulrecDlg* ShownPulserScreen() {
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* screen = qobject_cast<CPulrecDlg*>(window); screen && screen->isVisible())
            return screen;
    return nullptr;
}

} // namespace

class PulserFiles : public LivePulser {
protected:
    /// The settings of now with the back wall at 40 %; the live channel goes on at 80 %.
    QString SaveSettings(const QString& name = "PU000001.PRMS") {
        Open();
        Set(Param::Gain, 24);
        EXPECT_EQ(Channel().SaveSettingsFile(Folder.filePath(name), {}), ResultCode::Ok);
        Set(Param::Gain, 30);
        EXPECT_TRUE(InstrumentHas(Param::Gain, 30));
        return Folder.filePath(name);
    }
    /// What the instrument was told, requests for data aside.
    int CommandsReceived() {
        Set(Param::Reject, Value(Param::Reject) + 1); // arrives after all that was sent before
        EXPECT_TRUE(InstrumentHas(Param::Reject, Value(Param::Reject)));
        int count = 0;
        for (const int code : {4096, 4097, 4102, 4113, 4114, 4118, 4120, 4121, 4122, 4129, 4130})
            count += int(Instrument.Simulator.Received(code).size());
        return count;
    }
    QTemporaryDir Folder;
};
INSTANTIATE_TEST_SUITE_P(Generation, PulserFiles, testing::Values(2),
                         testing::PrintToStringParamName());

TEST_P(PulserFiles, AFileBesideTheLiveScreenShowsItsAScanAndSendsNothing) {
    const QString path = SaveSettings();
    const int before = CommandsReceived();

    const PulserOperator file{
        qobject_cast<CPulrecDlg*>(OpenScreen(Screens(), ScreenId::Channel, {.Path = path}))};
    ASSERT_TRUE(file.Screen);
    EXPECT_EQ(file.Screen->windowTitle(), "PU000001.PRMS");
    EXPECT_TRUE(file.Reads(12.0, OneSample));
    EXPECT_NEAR(file.HeightBetween(file.AScan(), 10, 14), 0.4, 0.02);
    House.preferences.GainStepIndex = 4;
    file.Keys({Key_Up, Key_F6});
    EXPECT_NEAR(file.HeightBetween(file.AScan(), 10, 14), 0.8, 0.03);
    QTest::mouseDClick(&file.AScan(), LeftButton);
    const QPointer window(file.Screen);
    DialogScript dialogs;
    dialogs.Press<CNoticeBox>(IDNO); // the gain was changed
    file.Keys({Key_Escape, Key_Escape});
    EXPECT_TRUE(WaitUntil([&] { return !window || !window->isVisible(); }));
    delete window;

    EXPECT_EQ(CommandsReceived(), before + 1);
    Order("plate 8");
    EXPECT_TRUE(Reads(8, OneSample));
}

TEST_P(PulserFiles, WhatWasMeasuredOnASpectrumIsAskedAboutBeforeItsFileCloses) {
    Open();
    Channel().SetChoice(DisplayMode::Spectrum);
    AwaitRecords();
    const QString path = Folder.filePath("spectrum.prms");
    ASSERT_EQ(Channel().SaveSettingsFile(path, {}), ResultCode::Ok);
    const auto open = [&path] {
        QWidget* window = OpenScreen(Screens(), ScreenId::Channel, {.Path = path});
        Settle();
        return PulserOperator{qobject_cast<CPulrecDlg*>(window)};
    };
    const auto measure = [](const PulserOperator& file, std::initializer_list<Qt::Key> keys) {
        constexpr QPoint SingleFrequency(53, 18);
        QTest::mouseClick(file.Control(1049).childAt(SingleFrequency), LeftButton);
        for (const Qt::Key key : keys)
            file.Keys({key});
        return file.Control<CFFTMenu>(1049).Markers()[0].Frequency;
    };
    const PulserOperator file = open();
    ASSERT_TRUE(file.Screen);
    EXPECT_FALSE(HasUnsavedWork(file.Screen));
    const float frequency = measure(file, {Key_Return});
    EXPECT_GT(frequency, 0);
    EXPECT_TRUE(HasUnsavedWork(file.Screen));
    EXPECT_EQ(measure(file, {Key_Left, Key_Escape}), frequency) << "the next one was not taken";
    DialogScript dialogs;
    dialogs.ChooseFile(path).Press<CNoticeBox>(IDYES); // in its place
    file.Keys({Key_F12});
    EXPECT_TRUE(WaitUntil([&] { return !HasUnsavedWork(file.Screen); }));
    delete file.Screen;

    const PulserOperator again = open();
    EXPECT_EQ(again.Control<CFFTMenu>(1049).Markers()[0].Frequency, frequency);
    EXPECT_FALSE(HasUnsavedWork(again.Screen));
    delete again.Screen;
}

TEST_P(PulserFiles, WhatWasMeasuredOnASpectrumStaysInTheOtherScale) {
    Open();
    Channel().SetChoice(DisplayMode::Spectrum);
    AwaitRecords();
    Channel().SetFreezeMode(FreezeMode::Frozen);
    Settle();
    const auto& menu = Control<CFFTMenu>(1049);
    constexpr QPoint Peak(17, 18), Band3dB = Peak;
    QTest::mouseClick(menu.childAt(Peak), LeftButton);
    for (const int part : {1, 9})
        QTest::mouseClick(&AScan(), LeftButton, {}, {AScan().width() * part / 10, 50});
    QTest::mouseClick(menu.childAt(Band3dB), LeftButton);
    const auto measured = menu.Markers();
    ASSERT_EQ(menu.Result(), CFFTMenu::Band);
    EXPECT_NEAR(measured[2].Frequency, 5, 0.7); // the probe's

    // The strongest frequency has 190 rows, which are 40 dB in the other scale.
    Touch(PulserButton::SpectrumMode);
    EXPECT_EQ(menu.Result(), CFFTMenu::Band);
    for (size_t i = 0; i < measured.size(); ++i) {
        EXPECT_EQ(menu.Markers()[i].Frequency, measured[i].Frequency);
        const double decibels = 20 * std::log10(measured[i].Amplitude / 190.0);
        EXPECT_NEAR(menu.Markers()[i].Amplitude, 190 + 190 * decibels / 40, 2) << i;
    }
    Touch(PulserButton::SpectrumMode);
    EXPECT_EQ(menu.Markers(), measured);
}

TEST_P(PulserFiles, OpenedSettingsReachTheInstrument) {
    DialogScript dialogs;
    dialogs.ChooseFile(SaveSettings("wall.prms")).Press<CNoticeBox>(IDNO); // no need to save these
    Set(Param::Display, float(DisplayMode::RF)); // the file's A-scan comes with its own
    ShowPage(CPulrec::DacPage);
    Keys({Key_F11});
    EXPECT_TRUE(InstrumentHas(Param::Gain, 24));
    EXPECT_EQ(Channel().Freeze, FreezeMode::Frozen);
    EXPECT_EQ(Slot(1).GetParam()->Id(), Param::Range);
    EXPECT_NEAR(HeightBetween(AScan(), 10, 14), 0.4, 0.02);
}

TEST_P(PulserFiles, SavedWhileLookingAroundTheEchoIsTheOneThatWasSeen) {
    Open();
    Channel().SetChoice(ReadoutKind::SoundPathA);
    const QString file = Folder.filePath("looked.prms");
    DialogScript dialogs;
    dialogs
        .In<CDLG_FileTypeMenu>([&](CDLG_FileTypeMenu& menu) {
            const auto hold = dialogs.Hold();
            Order("plate 8"); // he has moved the probe
            QTest::qWait(1100);
            menu.Control<QAbstractButton>(CDLG_FileTypeMenu::Params).click();
        })
        .ChooseFile(file);
    DragTrace(0.5);
    Button(PulserButton::Save).click();
    ASSERT_TRUE(WaitUntil([&] { return QFile::exists(file); }));
    CPulrec saved;
    ASSERT_EQ(saved.LoadSettingsFile(file), ResultCode::Ok);
    EXPECT_EQ(saved.GetParamFloat(Param::DisplayDelay), 0);
    saved.EvaluateGates(saved.CurrentAScan());
    EXPECT_NEAR(saved.FormatReadout(saved.CurrentAScan()).value_or(Readout()).Value, 12, OneSample);
}

TEST_P(PulserFiles, SavedWithATenthMoreInSightTheSettingsHaveTheRangeThatWasSet) {
    Open();
    Channel().ChangeParamValue(Param::Range, 40);
    Channel().SetExtendedView(true);
    const QString file = Folder.filePath("extended.prms");
    DialogScript dialogs;
    dialogs.Press<CDLG_FileTypeMenu>(CDLG_FileTypeMenu::Params).ChooseFile(file);
    Button(PulserButton::Save).click();
    ASSERT_TRUE(WaitUntil([&] { return QFile::exists(file); }));
    CPulrec saved;
    ASSERT_EQ(saved.LoadSettingsFile(file), ResultCode::Ok);
    EXPECT_EQ(saved.GetParamFloat(Param::Range), 40);
    Channel().SetExtendedView(true);
    Touch(PulserButton::Next);
    EXPECT_EQ(Value(Param::Range), 40) << "the scan begins with it";
}

TEST_P(PulserFiles, SettingsThatNoFileHasAreAskedAboutBeforeOthersTakeTheirPlace) {
    const QString file = SaveSettings("wall.prms"), templated = Folder.filePath("wall.prmt");
    Open();
    const auto recordCurve = [this] {
        Channel().At(Param::DACPoints).SetMax(2);
        Channel().At(Param::DACPoints).ForceValue(2);
        for (const int point : {0, 1})
            Channel().Curves.DacPoints[0][size_t(point)] = {.Time = float(4 + 4 * point),
                                                            .Gain = 30,
                                                            .SampleLevel =
                                                                1'000'000 - 400'000 * point};
        Channel().SetChoice(DacMode::Curve);
    };
    const auto calibrate = [this] { Channel().ChangeParamValue(Param::USVelocity, 3240); };
    DialogScript dialogs;
    const auto opens = [&](const QString& path, std::optional<int> answer) {
        bool asked = false;
        dialogs.ChooseFile(path);
        if (answer)
            dialogs.In<CNoticeBox>([&](CNoticeBox& box) {
                EXPECT_EQ(box.Content().Text, LangText(Text::SaveSettingsQuestion));
                asked = true;
                box.Control<QAbstractButton>(*answer).click();
            });
        Keys({Key_F11});
        PulserOperator::Settle();
        EXPECT_EQ(asked, answer.has_value());
    };
    opens(file, {}); // nothing was set so far
    CTemplateData stored(Channel());
    stored.AddEntry(Channel().CurrentAScan(), 6);
    ASSERT_EQ(stored.SaveFile(templated), ResultCode::Ok);
    const float velocity = Value(Param::USVelocity);
    for (const QString& path : {file, templated}) {
        recordCurve();
        opens(path, IDCANCEL);
        EXPECT_EQ(Value(Param::DACPoints), 2);
        opens(path, IDNO);
        EXPECT_EQ(Value(Param::DACPoints), 0);
        calibrate();
        Close(); // it is still his work when he comes back
        Open();
        opens(path, IDCANCEL);
        EXPECT_EQ(Value(Param::USVelocity), 3240);
        opens(path, IDNO);
        EXPECT_EQ(Value(Param::USVelocity), velocity);
        opens(path, {});
    }
}

TEST_P(PulserFiles, AFileThatWasSavedInDgsModeHasTheCurveOfBeforeIt) {
    Open();
    Channel().At(Param::DACPoints).SetMax(2);
    Channel().At(Param::DACPoints).ForceValue(2);
    for (const int point : {0, 1})
        Channel().Curves.DacPoints[0][size_t(point)] = {
            .Time = float(4 + 4 * point), .Gain = 30, .SampleLevel = 1'000'000 - 400'000 * point};
    Channel().SetChoice(DacMode::Curve);
    ASSERT_TRUE(HasSettingsInNoFile(Channel()));
    for (const PulserButton button : {PulserButton::Dgs, PulserButton::DgsBackWallGain,
                                      PulserButton::DgsApply, PulserButton::DgsClose})
        Touch(button);
    const QString file = Folder.filePath("dgs.prms");
    DialogScript dialogs;
    dialogs.Press<CDLG_FileTypeMenu>(CDLG_FileTypeMenu::Params).ChooseFile(file);
    Button(PulserButton::Save).click();
    ASSERT_TRUE(WaitUntil([&] { return QFile::exists(file); }));
    Touch(PulserButton::Dgs);
    Touch(PulserButton::DgsModify);
    dialogs.Press<CNoticeBox>(IDYES);
    Touch(PulserButton::DgsClose);
    EXPECT_EQ(Value(Param::DACPoints), 2);
    EXPECT_FALSE(HasSettingsInNoFile(Channel()));
}

TEST_P(PulserFiles, ATemplatesCurveMovesUntilTheSetUpChanges) {
    Open();
    CTemplateData stored(Channel());
    stored.AddEntry(Channel().CurrentAScan(), 6);
    ASSERT_EQ(stored.SaveFile(Folder.filePath("wall.prmt")), ResultCode::Ok);
    DialogScript dialogs;
    dialogs.ChooseFile(Folder.filePath("wall.prmt"));
    Touch(PulserButton::Open);

    const ASCAN_CURVE& curve = AScan().Drawing.Curves[AScanDrawing::Template1];
    ASSERT_TRUE(curve.Visible);
    const float height = curve.Points[200];
    Touch(PulserButton::Template1);
    Touch(PulserButton::OffsetUp);
    EXPECT_NEAR(curve.Points[200], height + 0.01, 1e-4);
    Touch(PulserButton::OffsetZero);
    EXPECT_EQ(curve.Points[200], height);
    Keys({Key_Up});
    EXPECT_FALSE(curve.Visible);
    EXPECT_FALSE(Button(PulserButton::Template1).isVisible());
}

TEST_P(PulserFiles, F9ShowsAFileAndTheLiveScreenComesBackAlsoAfterAFailure) {
    const QString good = SaveSettings("good.prms"), bad = Folder.filePath("bad.prms");
    QFile damaged(bad);
    ASSERT_TRUE(damaged.open(QFile::WriteOnly));
    damaged.write("no settings");
    damaged.close();
    Close();

    CNavigation navigation(Screens());
    const Provide<INavigator> provided(navigation);
    OpenScreen(Screens(), ScreenId::Channel, {.Code = ScreenCode::Channel});
    const auto shows = [&](ScreenCode code) {
        return WaitUntil(
            [&] { return (Screen = ShownPulserScreen()) && Screen->Setup().Code == code; });
    };
    ASSERT_TRUE(shows(ScreenCode::Channel));
    DialogScript dialogs;
    dialogs.ChooseFile(good);
    QTest::keyClick(Screen, Key_F9);
    ASSERT_TRUE(shows(ScreenCode::ChannelFile));
    EXPECT_EQ(Value(Param::Gain), 24);
    QTest::keyClick(Screen, Key_Escape);
    ASSERT_TRUE(shows(ScreenCode::Channel));
    EXPECT_EQ(Value(Param::Gain), 30);

    QString told;
    dialogs.ChooseFile(bad).In<CNoticeBox>([&](CNoticeBox& box) {
        told = box.Content().Path;
        PressButton(box, 0);
    });
    QTest::keyClick(Screen, Key_F9);
    ASSERT_TRUE(WaitUntil([&] { return told == bad; }));
    ASSERT_TRUE(shows(ScreenCode::Channel));
    Keys({Key_Up});
    EXPECT_TRUE(InstrumentHas(Param::Gain, 30.5));
}

TEST_P(PulserFiles, ARecordingChangesOnlyWithApply) {
    CPulrec record;
    record.Recorded = true;
    ASSERT_EQ(record.LoadSettingsFile(SaveSettings("record.prms")), ResultCode::Ok);
    for (const auto& [button, result, gain] :
         {std::tuple{PulserButton::Close, IDCANCEL, 24.0F}, {PulserButton::Next, IDOK, 24.5F}}) {
        CPulrecDlg screen;
        screen.SetUp({.Mask = 0x1D});
        screen.SetPostProcessingRecord(record);
        QTimer::singleShot(0, [&screen, button = button] {
            const PulserOperator recording{&screen};
            recording.Keys({Key_Up});
            recording.Touch(button);
        });
        EXPECT_EQ(screen.DoModal(), result);
        EXPECT_EQ(record.GetParamFloat(Param::Gain), gain);
    }
    EXPECT_EQ(Value(Param::Gain), 30);
}

/// Who hits Esc by accident loses nothing.
TEST_P(PulserFiles, EscAsksBeforeTheChangesOfARecordingAreLost) {
    CPulrec record;
    record.Recorded = true;
    ASSERT_EQ(record.LoadSettingsFile(SaveSettings("record.prms")), ResultCode::Ok);
    const struct {
        bool Change;
        std::vector<int> Answers;
        int Result;
        float Gain;
    } cases[] = {{false, {}, IDCANCEL, 24},
                 {true, {IDCANCEL, IDNO}, IDCANCEL, 24},
                 {true, {IDCANCEL, IDYES}, IDOK, 24.5F}};
    for (const auto& tried : cases) {
        CPulrecDlg screen;
        screen.SetUp({.Mask = 0x1D});
        screen.SetPostProcessingRecord(record);
        DialogScript script;
        script.In<CPulrecDlg>([&](CPulrecDlg&) {
            const PulserOperator recording{&screen};
            if (tried.Change)
                recording.Keys({Key_Up});
            recording.Keys({Key_Escape});
        });
        for (const int answer : tried.Answers) {
            script.Press<CNoticeBox>(answer);
            if (answer == IDCANCEL)
                script.In<CPulrecDlg>([](CPulrecDlg& shown) {
                    shown.close();
                    PulserOperator::Settle(); // until it asks
                });
        }
        EXPECT_EQ(screen.DoModal(), tried.Result);
        EXPECT_EQ(record.GetParamFloat(Param::Gain), tried.Gain);
    }
}

/// Sound of 60 degrees has gone 12 mm: 6 mm deep, or 1 mm back up from the far side of a 5 mm wall.
TEST_P(PulserFiles, ARecordingLearnsItsWallAfterwards) {
    Open();
    for (const auto& [param, value] : {std::pair{Param::Angle, 60.0F}, {Param::Thickness, 5}})
        Channel().SetParamValue(param, value);
    Channel().SetChoice(ReadoutKind::DepthA);
    CPulrec record;
    record.Recorded = true;
    ASSERT_EQ(record.LoadSettingsFile(SaveSettings("record.prms")), ResultCode::Ok);
    CPulrecDlg screen;
    screen.SetUp({.Mask = 0x1D});
    screen.SetPostProcessingRecord(record);
    screen.show();
    const PulserOperator recording{&screen};
    EXPECT_TRUE(recording.Reads(6, OneSample));
    recording.ShowPage(CPulrec::MeasurePage);
    const auto choose = [&](int wall) {
        DialogScript dialogs;
        dialogs.Press<CMeasDialog>(CMeasDialog::FirstButton).In<CCurveDlg>([&](CCurveDlg& dialog) {
            dialog.Control<QAbstractButton>(wall).click();
            dialog.Control<QAbstractButton>(CCurveDlg::Apply).click();
        });
        recording.Touch(PulserButton::MeasurementTools);
    };
    choose(CCurveDlg::Walled);
    EXPECT_TRUE(recording.Reads(4, OneSample));
    choose(CCurveDlg::Endless);
    EXPECT_TRUE(recording.Reads(6, OneSample));
}
