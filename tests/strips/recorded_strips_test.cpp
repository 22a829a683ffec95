#include "foundation/language.h"
#include "model/preferences.h"
#include "platform/settings_store.h"
#include "report/texts.h"
#include "setup/pulser/button_states.h"
#include "setup/pulser/pulrec_dlg.h"
#include "strips/operated_strips.h"
#include "strips/strip_test_support.h"
#include "support/box_reader.h"
#include "support/dialog_script.h"
#include "support/wait_until.h"
#include "tools/palette_editor.h"
#include "tools/scan_palette.h"
#include "ui/fitting_text.h"
#include "ui/notice_box.h"
#include "ui/theme.h"
#include "views/scan/defects/defects_table.h"
#include "views/scan/defects/defects_table_dialog.h"
#include "views/strips/screen/recorded_strips.h"
#include "views/strips/screen/strip_picks.h"
#include "views/strips/strip_kinds.h"
#include "views/tofd/screen/display_dialog.h"

#include <QScopedValueRollback>
#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

using OperatedStrips = OperatedStripScreen<CDLG_MultiStripPP>;

class StripScreen : public testing::Test {
protected:
    ~StripScreen() override { GetAppPreferences().StripsOrientation = 0; }
    static std::unique_ptr<StripInspection> TwoStrips(float length = 200) {
        return TestInspection({{StripType::Map, 0, {{50, 60}, {900, 920}}},
                               {StripType::Pe, 20, {{50, 60}, {120, 130}}}},
                              length);
    }

    Texts texts;
    QTemporaryDir folder;
    QString path = folder.filePath(QStringLiteral("a.lmss"));
};

} // namespace

/// The first trace has a flaw everywhere, the second nowhere.
TEST_F(StripScreen, ARecordingIsReadAsItWasRecordedWhateverIsSetToday) {
    int16_t& today = GetAppPreferences().AScanLogic;
    const QScopedValueRollback keep(today);
    today = TraceLogic::Maximum;
    const auto recorded = TestInspection({{StripType::Map}, {StripType::Pe}});
    const std::vector<int16_t> flaw = TestTrace(true), sound = TestTrace(false);
    for (Strip& strip : recorded->Strips) {
        strip.Columns = std::make_shared<StripColumns>();
        for (int i = 0; i < 200; ++i)
            strip.Columns->AppendAScan({flaw, sound});
    }
    JobContext context;
    ASSERT_EQ(SaveStripFile(path, MultiStripFormat, *recorded, context).Code, ResultCode::Ok);

    today = TraceLogic::Minimum;
    for (const int answer : {IDYES, IDNO, IDYES}) {
        DialogScript script;
        script.Press<CNoticeBox>(answer);
        OperatedStrips screen;
        ASSERT_EQ(screen.Open(path), ResultCode::Ok);
        for (const int strip : {0, 1}) {
            EXPECT_EQ(screen.At(strip).Evaluate({100, 101})[0].Echo, answer == IDYES);
            screen.Mouse(QEvent::MouseMove, strip, 100);
            EXPECT_EQ(screen.Panel(strip).Pane.Drawing.Trace[120] > 250, answer == IDYES);
        }
        EXPECT_EQ(screen.SaveQuestion(), QString());
        screen.Save(path);
    }

    for (Strip& strip : recorded->Strips) { // one trace: today's logic makes the same of it
        strip.Columns = std::make_shared<StripColumns>();
        strip.Columns->AppendAScan({flaw, flaw});
    }
    ASSERT_EQ(SaveStripFile(path, MultiStripFormat, *recorded, context).Code, ResultCode::Ok);
    const DialogScript nothingAsked;
    EXPECT_EQ(OperatedStrips().Open(path), ResultCode::Ok);
}

TEST_F(StripScreen, CursorsAndMeasurementsKeepTheirPlacesHoweverTheStripsLie) {
    for (const auto& [vertical, flipped] : {std::pair{0, false}, {0, true}, {1, false}}) {
        GetAppPreferences().StripsOrientation = vertical;
        OperatedStrips screen(TwoStrips());
        if (flipped)
            screen.Options().Flip.click();
        EXPECT_EQ(screen.Options().Flip.isEnabled(), !vertical);
        screen.Mouse(QEvent::MouseMove, 1, 55);
        EXPECT_EQ(screen.Panel(1).ShownColumn(), 35);
        EXPECT_EQ(screen.Panel(0).ShownColumn(), -1);

        screen.Panel(0).CursorButton.click();
        screen.Click(0, 55);
        screen.Options().Align.click();
        screen.Panel(0).MeasureButton.click();
        screen.Drag(0, 100, 40);
        screen.resize(1200, 900);
        screen.Mouse(QEvent::MouseMove, 1, 150);
        EXPECT_EQ(screen.Panel(0).ShownColumn(), 55);
        EXPECT_EQ(screen.Panel(1).ShownColumn(), 35);
        EXPECT_EQ(screen.Readout(1), "100.0mm-40.0mm Δ=60.0mm");

        EXPECT_EQ(screen.Readout(0), screen.Readout(1));
        screen.Panel(1).MeasureButton.click();
        EXPECT_EQ(screen.Readout(0), "N/A N/A");
        screen.Panel(1).MeasureButton.click();
        screen.Click(0, 10, Qt::RightButton);
        EXPECT_FALSE(screen.Chart().Pick() || screen.Panel(1).MeasureButton.IsPressed());
        EXPECT_EQ(screen.At(1).Cursor, 55);
    }
}

TEST_F(StripScreen, AlignedMarkersLeaveEachStripWhatWasMeasuredOnIt) {
    OperatedStrips screen(TwoStrips());
    screen.Panel(1).MeasureButton.click();
    screen.Drag(1, 31, 39);
    screen.Options().Align.click();
    EXPECT_FALSE(screen.At(0).Measurement);
    screen.Panel(0).MeasureButton.click();
    screen.Drag(0, 100, 140);
    EXPECT_EQ(screen.At(0).Measurement, (StripMeasurement{100, 140}));
    EXPECT_EQ(screen.At(1).Measurement, (StripMeasurement{31, 39}));
    screen.Panel(0).MeasureButton.click();
    EXPECT_FALSE(screen.At(0).Measurement);
    EXPECT_EQ(screen.Readout(1), "31.0mm-39.0mm Δ=8.0mm");
    screen.ApplyStripEdit({.StripIndex = 1, .Changed = StripEditRecord::Level});
    EXPECT_FALSE(screen.At(0).Measurement);
    screen.Panel(0).MeasureButton.click();
    screen.Drag(0, 100, 140);
    screen.Panel(1).MeasureButton.click();
    screen.ApplyStripEdit({.StripIndex = 0, .Changed = StripEditRecord::Level});
    EXPECT_FALSE(screen.At(1).Measurement);
}

TEST_F(StripScreen, AligningShowsTheFirstStripsMeasurementWhereThereIsNone) {
    OperatedStrips screen(TwoStrips());
    screen.Panel(0).MeasureButton.click();
    screen.Drag(0, 31, 39);
    EXPECT_FALSE(screen.At(1).Measurement);
    screen.Options().Align.click();
    EXPECT_EQ(screen.Readout(1), "31.0mm-39.0mm Δ=8.0mm");
    EXPECT_TRUE(screen.Panel(1).MeasureButton.IsPressed());
}

TEST_F(StripScreen, TheButtonThatBeganAPickSwitchesItOffAgain) {
    OperatedStrips screen(TwoStrips());
    for (const auto button : {&StripPanel::CursorButton, &StripPanel::MeasureButton})
        for (const bool on : {true, false}) {
            QTest::mouseClick(&(screen.Panel(1).*button), Qt::LeftButton);
            EXPECT_EQ(screen.Chart().Pick() != nullptr, on);
            EXPECT_EQ((screen.Panel(1).*button).IsPressed(), on);
        }
}

TEST_F(StripScreen, TheEditorOfEightChannelsCoversNothingAndLeavesTheStripsTheirRoom) {
    for (const int vertical : {0, 1}) {
        GetAppPreferences().StripsOrientation = vertical;
        OperatedStrips two(TwoStrips()), eight(TestInspection(std::vector<TestChannel>(8)));
        const CCTL_DefectEdit& editor = eight.Editor();
        EXPECT_EQ(eight.Chart().geometry(), two.Chart().geometry());
        EXPECT_FALSE(editor.geometry().intersects(eight.Options().geometry()));
        EXPECT_TRUE(editor.parentWidget()->rect().contains(editor.geometry()));
        for (const QCheckBox* box : editor.findChildren<QCheckBox*>())
            EXPECT_TRUE(editor.rect().contains(box->geometry()));
    }
}

TEST_F(StripScreen, BothEndsOfAMeasurementCanBeReadBehindTenMetres) {
    OperatedStrips screen(TestInspection({{StripType::Map}, {StripType::Pe}}, 12000, 10));
    screen.At(0).Measurement = {10100, 11900};
    screen.Markers().Refresh();
    const StripPanel& panel = screen.Panel(0);
    const QString caption = panel.PositionCaption();
    const QFontMetrics smallest(FittingFont(UiPixelFont(12, QFont::Normal), {caption}, 1));
    EXPECT_LT(smallest.horizontalAdvance(caption),
              panel.width() - panel.MeasureButton.geometry().right());
}

TEST_F(StripScreen, ThreeHundredMillimetresAreInSightAsAWhole) {
    OperatedStrips screen(TestInspection({{StripType::Map}, {StripType::Pe}}, 300, 0.5F));
    screen.resize(800, 600);
    EXPECT_EQ(screen.Chart().Geometry().MaxScroll(), 0);
}

TEST_F(StripScreen, APickEndsWhereTheRecordingEnds) {
    auto stopped = TwoStrips();
    stopped->ScanLength.SetValue(400);
    OperatedStrips screen(std::move(stopped));
    screen.Choose(CmdAddDefect);
    screen.Drag(0, 180, 350);
    EXPECT_THAT(DefectTexts(screen.Inspection()->Defects), ElementsAre("1: 180-200 in 1"));
}

TEST_F(StripScreen, AClickSelectsOnlyTheInnermostMark) {
    OperatedStrips screen(TwoStrips());
    screen.Choose(CmdAutoDetect);
    Strip& strip = screen.At(1);
    const int32_t around = strip.AddSegment(50, 70, AtGain(strip, TestGain));
    const int32_t inside = strip.AddSegment(124, 127, AtGain(strip, TestGain));
    const auto selectedAt = [&](float position) {
        screen.Click(1, position);
        return StripMark{screen.Inspection()->SelectedDefect, strip.SelectedSegment};
    };
    EXPECT_EQ(selectedAt(55), (StripMark{1, -1}));
    EXPECT_EQ(selectedAt(125), (StripMark{1, inside}));
    EXPECT_EQ(selectedAt(65), (StripMark{1, around}));
    strip.ShowSegments = false;
    EXPECT_EQ(selectedAt(125), (StripMark{2, around}));
}

TEST_F(StripScreen, AShortClickTakesOnlyTheStart) {
    OperatedStrips screen(TwoStrips());
    screen.Panel(0).MeasureButton.click();
    QElapsedTimer time;
    time.start();
    screen.Click(0, 30);
    if (time.elapsed() > LongestStripClick - 10)
        GTEST_SKIP() << "the machine is too busy for a short click";
    screen.Mouse(QEvent::MouseMove, 0, 45);
    EXPECT_EQ(screen.Readout(0), "30.0mm-45.0mm Δ=15.0mm");
    QThread::msleep(LongestStripClick + 10);
    screen.Click(0, 70);
    EXPECT_EQ(screen.At(0).Measurement, (StripMeasurement{30, 70}));
}

TEST_F(StripScreen, AScrolledPictureIsTheOneThatIsDrawnAnew) {
    for (const auto& [vertical, flipped] : {std::pair{0, false}, {0, true}, {1, false}}) {
        GetAppPreferences().StripsOrientation = vertical;
        auto inspection = TwoStrips(1000);
        inspection->Flip = flipped;
        OperatedStrips screen(std::move(inspection));
        for (const int pixel : {0, 55, 125, 30, 5000}) {
            screen.Chart().ScrollStripsTo(pixel);
            CCTL_AScanStrip& strip = screen.Chart().StripAt(1);
            ASSERT_EQ(strip.Picture(), DrawStripColumns(screen.At(1), {}, strip.Geometry(),
                                                        strip.GetStripThickness()));
        }
        EXPECT_EQ(screen.Chart().Geometry().VisibleSlots().End, 1020);
    }
}

TEST_F(StripScreen, ADragAtTheEndOfTheViewScrolls) {
    OperatedStrips screen(TwoStrips(1000));
    screen.Panel(1).MeasureButton.click();
    screen.Mouse(QEvent::MouseButtonPress, 1, 100);
    screen.Mouse(QEvent::MouseMove, 1, float(screen.Chart().Geometry().ViewLength - 1));
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return screen.Readout(1) == "100.0mm-1019.0mm Δ=919.0mm"; }, 30000));
}

TEST_F(StripScreen, DefectsAreFoundAddedEditedAndGoneTo) {
    OperatedStrips screen(TwoStrips(1000));
    DefectMap& defects = screen.Inspection()->Defects;
    screen.Choose(CmdAutoDetect);
    screen.Click(1, 200);
    screen.Choose(CmdAddDefect);
    screen.Drag(1, 310, 300);
    EXPECT_THAT(DefectTexts(defects), ElementsAre("1: 50-60 in 3", "2: 120-130 in 2",
                                                  "3: 900-920 in 1", "4: 300-311 in 2"));
    ASSERT_TRUE(screen.Editor().isVisible());

    PressKeys(screen, {InstrumentKey::Left});
    screen.Editor().AcceptChanges();
    PressKeys(screen, {InstrumentKey::Left});
    screen.Click(0, 125); // this strip doesn't have the one there
    EXPECT_EQ(screen.Editor().CurrentDefect(), 4);
    screen.Click(1, 125); // what was entered stays
    EXPECT_EQ(defects[4].Start, 280);
    screen.Editor().DeleteDefect();
    EXPECT_FALSE(defects.contains(2) || screen.Editor().isVisible());

    screen.Choose(CmdShowDefects);
    DialogScript script;
    script.In<CDLG_DefectsTable>([](CDLG_DefectsTable& table) {
        table.findChild<CCTL_DefectsTable*>()->SelectDefect(3);
        table.done(CDLG_DefectsTable::GoTo);
    });
    screen.Choose(CmdDefectsTable);
    EXPECT_EQ(screen.Editor().CurrentDefect(), 3);
    EXPECT_TRUE(screen.Inspection()->ShowDefects);
    EXPECT_GT(screen.Chart().Geometry().VisibleSlots().End, 920);

    script.End();
    BoxReader question;
    question.Button = 2;
    screen.Choose(CmdClearDefects); // one was made by hand
    EXPECT_TRUE(WaitUntil([&] { return question.Texts.size() == 1; }));
    const auto listed = DefectTexts(defects);
    question.Button = 1;
    screen.Choose(CmdAutoDetect);
    EXPECT_EQ(DefectTexts(defects), listed);
    question.Button = 0;
    screen.Choose(CmdAutoDetect);
    EXPECT_THAT(DefectTexts(defects),
                ElementsAre("1: 50-60 in 3", "2: 120-130 in 2", "3: 900-920 in 1"));
    screen.Choose(CmdAutoDetect); // replaces only what it finds again
    EXPECT_THAT(
        question.Texts.mid(1),
        testing::AllOf(testing::SizeIs(2), testing::Each(LangText(Text::ReplaceDefectsQuestion))));
}

TEST_F(StripScreen, AChangeThatWasTakenBackIsNotAskedFor) {
    SettingsStore store(QString{});
    const Provide<SettingsStore> provide(store);
    JobContext context;
    SaveStripFile(path, MultiStripFormat.AsRecorded(), *TwoStrips(), context);
    OperatedStrips screen;
    ASSERT_EQ(screen.Open(path), ResultCode::Ok);
    const auto addSegment = [&] {
        DialogScript script;
        script.In<CPulrecDlg>([](CPulrecDlg& settings) {
            settings.Channel().SetParamValue(Param::Gain, TestGain - 6);
            settings.Control<QAbstractButton>(int(PulserButton::Next)).click();
        });
        screen.ChooseFor(0, StripEditRecord::AddSegment);
        screen.Drag(0, 40, 70);
        screen.Click(0, 55);
    };
    DefectMap& defects = screen.Inspection()->Defects;
    const auto rate = [&] {
        screen.Choose(CmdAutoDetect);
        EXPECT_FALSE(HasUnsavedWork(&screen)) << "the same is found again";
        defects.at(1).Status = DefectStatus::Reject;
    };
    const auto unrate = [&] {
        defects.at(1).Status = DefectStatus::Note;
        EXPECT_FALSE(HasUnsavedWork(&screen));
        screen.Choose(CmdClearDefects);
    };
    const struct {
        const char* What;
        std::function<void()> Change, Back;
    } steps[] = {
        {"a defect",
         [&] {
             screen.Choose(CmdAddDefect);
             screen.Drag(0, 20, 30);
         },
         [&] {
             DialogScript script;
             script.Press<CNoticeBox>(IDYES);
             screen.Editor().DeleteDefect();
         }},
        {"a rating", rate, unrate},
        {"a measurement",
         [&] {
             screen.Panel(0).MeasureButton.click();
             screen.Drag(0, 100, 40);
         },
         [&] {
             const BoxReader yes;
             screen.Panel(0).MeasureButton.click();
         }},
        {"the settings, only looked at",
         [&] {
             rate();
             DialogScript script;
             script.Press<CPulrecDlg>(int(PulserButton::Next));
             screen.ChooseFor(0, StripEditRecord::EditSettings);
             screen.Click(0, 55);
         },
         unrate},
        {"the settings",
         [&] {
             DialogScript script;
             script.In<CPulrecDlg>([](CPulrecDlg& settings) {
                 settings.Channel().SetParamValue(Param::Gain, TestGain - 6);
                 settings.Control<QAbstractButton>(int(PulserButton::Next)).click();
             });
             screen.ChooseFor(0, StripEditRecord::EditSettings);
             screen.Click(0, 55);
         },
         [&] {
             for (const int answer : {IDNO, IDYES}) {
                 EXPECT_TRUE(HasUnsavedWork(&screen));
                 DialogScript script;
                 script.Press<CNoticeBox>(answer);
                 screen.ApplyStripEdit({.Changed = StripEditRecord::Restore});
             }
             const DialogScript nothingAsked; // it is as it was recorded
             screen.ApplyStripEdit({.Changed = StripEditRecord::Restore});
         }},
        {"a segment", addSegment,
         [&] {
             screen.Click(0, 55);
             const BoxReader yes;
             screen.ChooseFor(0, StripEditRecord::DeleteSegment);
         }},
    };
    for (const auto& step : steps) {
        step.Change();
        EXPECT_TRUE(HasUnsavedWork(&screen)) << step.What;
        step.Back();
        EXPECT_FALSE(HasUnsavedWork(&screen)) << step.What;
    }
}

TEST_F(StripScreen, DefectsAreAskedAboutOnlyWhereNoFileHasThem) {
    const auto inspection = TwoStrips();
    AddDefect(inspection->Defects, {.Start = 10, .End = 20, .ChannelMask = 1});
    JobContext context;
    SaveStripFile(path, MultiStripFormat, *inspection, context);
    OperatedStrips screen;
    ASSERT_EQ(screen.Open(path), ResultCode::Ok);
    const auto clear = [&](int defects, std::optional<int> answer) {
        DialogScript script;
        bool asked = !answer;
        if (answer)
            script.In<CNoticeBox>([&](CNoticeBox& box) {
                asked = true;
                box.Control<QAbstractButton>(*answer).click();
            });
        screen.Choose(CmdClearDefects);
        EXPECT_TRUE(WaitUntil([&] { return asked && !QApplication::activeModalWidget(); }));
        QCoreApplication::processEvents();
        EXPECT_EQ(screen.Inspection()->Defects.size(), size_t(defects));
    };
    screen.Panel(0).MeasureButton.click();
    screen.Drag(0, 100, 140);
    clear(0, {});
    EXPECT_TRUE(screen.At(0).Measurement);

    screen.Choose(CmdAddDefect);
    screen.Drag(0, 30, 40);
    clear(1, IDCANCEL);
    screen.Save(path);
    clear(0, {});
}

TEST_F(StripScreen, SegmentsNestThreeDeepAndStayInsideEachOther) {
    OperatedStrips screen(TwoStrips());
    Strip& strip = screen.At(1);
    const auto add = [&](float from, float to, float gain) {
        DialogScript script;
        script.In<CPulrecDlg>([=](CPulrecDlg& settings) {
            settings.Channel().SetParamValue(Param::Gain, gain);
            settings.Control<QAbstractButton>(int(PulserButton::Next)).click();
        });
        screen.ChooseFor(1, StripEditRecord::AddSegment);
        screen.Drag(1, from, to);
        screen.Click(1, from);
    };
    add(100, 219, 20);
    add(150, 30, 21);
    add(120, 125, TestGain);
    EXPECT_EQ(strip.GetSampleSettings(199).GetParamFloat(Param::Gain), 20);
    EXPECT_EQ(strip.GetSampleSettings(80).GetParamFloat(Param::Gain), 21);
    EXPECT_EQ(&strip.GetSampleSettings(79), &strip.Settings());
    EXPECT_THAT(DefectTexts(screen.Inspection()->DetectDefects()),
                ElementsAre("1: 50-60 in 3", "2: 120-125 in 2"));
    {
        BoxReader boxes;
        screen.ChooseFor(1, StripEditRecord::AddSegment);
        screen.Mouse(QEvent::MouseButtonPress, 1, 122);
        EXPECT_THAT(boxes.Texts, ElementsAre(LangText(Text::SegmentNestedTooDeep)));
        screen.Chart().CancelPick();
    }

    screen.Panel(1).CursorButton.click(); // its A-scan has the settings that are deleted
    screen.Click(1, 122);
    screen.Click(1, 140);
    const int before = strip.Segments.GetCount();
    for (const int answer : {IDNO, IDYES}) {
        EXPECT_EQ(strip.Segments.GetCount(), before);
        DialogScript script;
        script.Press<CNoticeBox>(answer);
        screen.ChooseFor(1, StripEditRecord::DeleteSegment);
    }
    EXPECT_EQ(strip.Segments.GetCount(), 2);
    EXPECT_EQ(screen.Panel(1).Pane.Channel()->GetParamFloat(Param::Gain), 20);
}

TEST_F(StripScreen, TheStandardLevelIsTheEchoThatWasSeenAndLeavesTheGainAlone) {
    const BoxReader boxes;
    OperatedStrips screen(TwoStrips());
    const auto edit = [&](float gain) {
        DialogScript script;
        script.In<CPulrecDlg>([=](CPulrecDlg& settings) {
            settings.Channel().ChangeParamValue(Param::Gain, gain);
            settings.Control<QAbstractButton>(int(PulserButton::Next)).click();
        });
        screen.ChooseFor(0, StripEditRecord::EditSettings);
        screen.Click(0, 55);
    };
    const CPulrec& settings = screen.At(0).Settings();
    edit(TestGain - 3);
    EXPECT_EQ(settings.GetParamFloat(Param::Gain), TestGain - 3);
    EXPECT_NEAR(settings.StandardLevel, 0.42, 0.02);
    screen.ApplyStripEdit({.StandardLevel = true, .Changed = StripEditRecord::Level});
    edit(TestGain);
    for (const Param gain : {Param::Gain, Param::AGain, Param::BGain})
        EXPECT_EQ(settings.GetParamFloat(gain), TestGain - 3);
    EXPECT_NEAR(screen.At(0).Evaluate({55, 56})[0].Height, 0.6, 0.03);
    EXPECT_TRUE(boxes.Texts.isEmpty());
    edit(TestGain - 25);
    EXPECT_NEAR(screen.At(0).Evaluate({55, 56})[0].Height, 0.6, 0.03)
        << "what stays below the gate is no echo";
    EXPECT_TRUE(QTest::qWaitFor([&] { return !boxes.Texts.isEmpty(); }));
    EXPECT_THAT(boxes.Texts, ElementsAre(LangText(Text::GainNeedsEcho)));
}

TEST_F(StripScreen, ASavedFileShowsTheSameAndADamagedOneChangesNothing) {
    JobContext context;
    SaveStripFile(path, MultiStripFormat.AsRecorded(), *TwoStrips(1000), context);
    OperatedStrips first, second;
    ASSERT_EQ(first.Open(path), ResultCode::Ok);
    first.ApplyStripEdit({.Type = StripType::Tofd, .Changed = StripEditRecord::TypeChange});
    first.Options().Flip.click();
    first.Chart().ScrollStripsTo(40);
    first.Choose(CmdAutoDetect);
    first.Click(1, 300);
    first.Panel(1).CursorButton.click();
    first.Click(1, 125);
    first.Panel(0).MeasureButton.click();
    first.Drag(0, 77, 333);
    first.Save(path);

    ASSERT_EQ(second.Open(path), ResultCode::Ok);
    const QImage picture = first.Chart().grab().toImage();
    EXPECT_EQ(second.Chart().grab().toImage(), picture);

    QFile::resize(path, 10000); // in the settings
    EXPECT_EQ(second.Open(path), ResultCode::Damaged);
    EXPECT_EQ(second.Chart().grab().toImage(), picture);
    const QString other = folder.filePath(QStringLiteral("sound.ltfd"));
    QFile::copy(path, other);
    EXPECT_EQ(second.Open(other), ResultCode::NotSupported) << "nobody shall think it is damaged";
}

TEST_F(StripScreen, HiddenStripsGiveTheirRoomToTheOthers) {
    OperatedStrips screen(TestInspection({{}, {StripType::Pe}, {StripType::Tofd}}));
    const auto seen = [&] {
        std::string text;
        for (int i = 0; i < 3; ++i)
            text += screen.Chart().StripAt(i).isVisible() ? char('0' + i) : '-';
        return text;
    };
    const auto hide = [&](int strip) {
        screen.ApplyStripEdit(
            {.Hidden = true, .StripIndex = strip, .Changed = StripEditRecord::Visibility});
    };
    EXPECT_EQ(seen(), "01-");
    screen.Chart().ScrollToStrip(2);
    EXPECT_EQ(seen(), "-12");
    screen.Options().Align.click();
    hide(1);
    EXPECT_EQ(seen(), "0-2");
    hide(0);
    EXPECT_EQ(seen(), "--2");
    EXPECT_FALSE(screen.Options().Align.isChecked() || screen.Options().Align.isEnabled());
    EXPECT_EQ(screen.Options().Title.text(), LangText(Text::TofdColoring));
    screen.ApplyStripEdit({.StripIndex = 0, .Changed = StripEditRecord::Visibility});
    EXPECT_TRUE(screen.Options().Align.isChecked()) << "the choice waits for a second strip";
}

TEST_F(StripScreen, WhatIsDeletedWhileAStripIsHiddenDoesNotComeBackWithIt) {
    OperatedStrips screen(TwoStrips());
    screen.Options().Align.click();
    screen.Panel(0).CursorButton.click();
    screen.Click(0, 55);
    screen.Panel(0).MeasureButton.click();
    screen.Drag(0, 40, 100);
    const auto hide = [&](bool hidden) {
        screen.ApplyStripEdit(
            {.Hidden = hidden, .StripIndex = 1, .Changed = StripEditRecord::Visibility});
    };
    hide(true);
    screen.Panel(0).MeasureButton.click();
    screen.Panel(0).CursorButton.click();
    screen.Click(0, 10, Qt::RightButton);
    hide(false);
    EXPECT_FALSE(screen.At(1).Cursor || screen.At(1).Measurement);
}

TEST_F(StripScreen, NormalisingIsOfferedForCurveAndDgsWhereAStripHasACurve) {
    using enum DacMode;
    for (const auto& [active, other, offered] : {std::tuple{Curve, Off, true},
                                                 {Dgs, Curve, true},
                                                 {Dgs, Off, false},
                                                 {Off, Curve, false}}) {
        auto inspection = TestInspection({{}, {}});
        for (size_t i = 0; const DacMode mode : {active, other}) {
            CPulrecParam& param = inspection->Strips[i++].Settings().At(Param::DACMode);
            param.SetMax(ValueOf(Dgs));
            param.SetValue(ValueOf(mode));
        }
        EXPECT_EQ(OperatedStrips(std::move(inspection)).Options().Normalize.isEnabled(), offered);
    }
}

TEST_F(StripScreen, TheColoursAreThoseOfTheActiveStripsKind) {
    SettingsStore store(QString{});
    const Provide<SettingsStore> provide(store);
    OperatedStrips screen(TestInspection({{StripType::Map}, {StripType::Tofd}}));
    QComboBox& combo = screen.Options().Coloring;
    const auto backWall = [&](int strip) {
        const QImage& picture = screen.Chart().StripAt(strip).Picture();
        return QColor(picture.pixel(10, picture.height() * 8 / 10));
    };
    for (int palette = 0; palette < combo.count() - 1; ++palette) {
        emit combo.activated(palette);
        EXPECT_EQ(combo.currentIndex(), palette);
        const QImage& picture = screen.Chart().StripAt(0).Picture();
        EXPECT_TRUE(ScanColorTable(palette, {}).contains(picture.pixel(10, picture.height() / 2)));
    }
    emit combo.activated(PaletteLinearGrey);
    EXPECT_EQ(backWall(0).saturation(), 0);

    screen.Click(1, 10);
    emit combo.activated(1);
    EXPECT_EQ(backWall(1), QColor(255, 3, 0)); // it lies below the zero line
    DialogScript script;
    script.Press<CTFDDisplay>(CTFDDisplay::Negative).Press<CTFDDisplay>(IDOK);
    emit combo.activated(2);
    EXPECT_EQ(backWall(1), QColor(255, 252, 0));
    EXPECT_EQ(combo.currentIndex(), 1);
    EXPECT_EQ(backWall(0).saturation(), 0);
}

TEST_F(StripScreen, ThePaletteEditorTellsWhatEchoesHaveAColour) {
    SettingsStore store(QString{});
    const Provide<SettingsStore> provide(store);
    const std::vector<int16_t> everywhere = SyntheticTrace(1, {{0, 0.7}}, TestGain);
    OperatedStrips screen(
        TestInspection({{.Trace = std::vector<int16_t>(400, everywhere.front())}}));
    PaletteBar::Content told;
    DialogScript script;
    script.In<CDLG_CustomColor>([&told](CDLG_CustomColor& editor) {
        for (int percent = 1; percent < 50; ++percent)
            editor.Control<QAbstractButton>(CDLG_CustomColor::RaiseLower).click();
        told = editor.Control<PaletteBar>(CDLG_CustomColor::Preview).Shown();
        editor.Control<QAbstractButton>(IDOK).click();
    });
    emit screen.Options().Coloring.activated(screen.Options().Coloring.count() - 1);
    const QImage& picture = screen.Chart().StripAt(0).Picture();
    const auto level = told.Table.indexOf(picture.pixel(10, picture.height() / 2));
    EXPECT_NEAR(DecibelsOnScale(told.Colors, told.Mode, double(level) / StripWeakest), 36.9, 0.1);
}

TEST_F(StripScreen, ATofdStripKeepsItsPhaseAndContrastWhateverIsDoneToIt) {
    SettingsStore store(QString{});
    const Provide<SettingsStore> provide(store);
    OperatedStrips screen(TestInspection({{StripType::Tofd}, {StripType::Tofd}, {StripType::Map}}));
    screen.Click(0, 10);
    emit screen.Options().Coloring.activated(1); // thermal
    DialogScript script;
    script.Press<CTFDDisplay>(CTFDDisplay::Negative)
        .Press<CTFDDisplay>(CTFDDisplay::Soft)
        .Press<CTFDDisplay>(IDOK);
    emit screen.Options().Coloring.activated(2);
    const TofdStripLook chosen = screen.At(1).Tofd;
    ASSERT_TRUE(chosen.Inverted && chosen.Thermal && chosen.DisplayChoice == TofdStripLook::Soft);
    const StripEditRecord edits[] = {
        {.StandardLevel = true, .StripIndex = 0, .Changed = StripEditRecord::Level},
        {.StripIndex = 0, .Changed = StripEditRecord::Restore},
        {.Type = StripType::Tofd, .StripIndex = 2, .Changed = StripEditRecord::TypeChange}};
    script.Press<CNoticeBox>(IDYES); // the level goes
    for (const StripEditRecord& edit : edits) {
        screen.ApplyStripEdit(edit);
        EXPECT_EQ(screen.At(edit.StripIndex).Tofd, chosen) << edit.Changed;
    }
}
