#include "devtools/samples/painted_camera.h"
#include "foundation/language.h"
#include "platform/settings_store.h"
#include "report/page_text.h"
#include "report/printer.h"
#include "report/texts.h"
#include "strips/operated_strips.h"
#include "strips/strip_test_support.h"
#include "support/box_reader.h"
#include "support/dialog_script.h"
#include "support/operated_screen.h"
#include "views/bscan/bscan_defect_list.h"
#include "views/bscan/bscan_file.h"
#include "views/bscan/recorded_bscan.h"
#include "views/scan/defects/defects_table_dialog.h"
#include "views/scan/defects/line_scan_defects.h"
#include "views/scan/search_texts.h"
#include "views/strips/output/color_legend.h"
#include "views/strips/output/strip_hand_over.h"
#include "views/strips/output/strip_report.h"
#include "views/strips/screen/recorded_strips.h"
#include "views/strips/screen/strip_edit_dialog.h"
#include "views/strips/screen/strip_picks.h"
#include "views/strips/strip_edit.h"
#include "views/strips/strip_kinds.h"
#include "views/tofd/screen/recorded_tofd.h"
#include "views/tofd/tofd_file.h"

#include <QLabel>
#include <QTemporaryDir>
#include <QThread>

#include <gmock/gmock.h>

namespace {

class StripOutput : public testing::Test {
protected:
    static std::string TextOf(const StripInspection& inspection, bool vertical = false) {
        CPrinter printer;
        WriteStripReport(inspection, {QStringLiteral("a.lmss"), vertical}, printer);
        QStringList lines;
        for (const ReportPage& page : printer.Layout())
            lines += LinesOf(page);
        return lines.join(u'\n').toStdString();
    }
    static void Choose(CDLG_MultiStripPP& screen, int command) {
        emit screen.findChild<CMyMenuBar*>()->Command(command);
    }

    Texts texts;
    SettingsStore settings;
    Provide<SettingsStore> provideSettings{settings};
};

TEST_F(StripOutput, TheReportTellsWhatIsShown) {
    using testing::HasSubstr, testing::Not;
    const auto scan =
        TestInspection({{StripType::Tofd}, {StripType::Pe}, {StripType::Map, 0, {{50, 60}}}}, 2500);
    scan->InspectionDate = QStringLiteral("3-Mar-2011 09:15");
    const std::string plain = TextOf(*scan);
    for (const char* absent : {"Original Pulrec", "Defects", "Segment", "X1 ="})
        EXPECT_THAT(plain, Not(HasSubstr(absent)));

    scan->Strips[1].Hidden = true;
    Strip& map = scan->Strips[2];
    map.Settings().SetParamValue(Param::Gain, 46);
    map.Measurement = {130, 100.5F};
    map.AddSegment(20, 40, AtGain(map, 50));
    AddDefect(scan->Defects,
              {.Start = 50, .End = 60, .Status = DefectStatus::Reject, .ChannelMask = 5});
    const std::string text = TextOf(*scan);
    for (const char* present :
         {"Date: 3-Mar-2011 09:15", "Number of strips: 3", "Scan Length: 2500.0mm", "Strip 1 Setup",
          "Strip Type: TOFD", "Strip 3 Setup", "Original Pulrec:", "4 Of 4", "X1 = 130.0mm",
          "ΔX = 29.5mm", "StartX = 50.0mm", "Status = Reject", "Affected Strips = [1, 3]",
          "Start: 20.00 mm"})
        EXPECT_THAT(text, HasSubstr(present));
    EXPECT_THAT(text, Not(HasSubstr("Strip 2 Setup")));
    EXPECT_THAT(TextOf(*scan, true), HasSubstr("1 Of 3 2 Of 3 3 Of 3"));
}

TEST_F(StripOutput, TheReportNamesOtherSettingsThatItsDefectsWereFoundWith) {
    using testing::HasSubstr, testing::Not;
    const auto scan = TestInspection({{StripType::Map, 0, {{50, 60}}}});
    scan->AutoDetectDefects();
    EXPECT_THAT(TextOf(*scan), Not(HasSubstr("Channel 1: Display")));
    SetStripSettings(scan->Strips[0], *AtGain(scan->Strips[0], TestGain - 20));
    EXPECT_THAT(TextOf(*scan), HasSubstr("Channel 1: Display = "));
}

TEST_F(StripOutput, DefectsFromAFileSayThatNobodyKnowsHowTheyWereFound) {
    const QString note = QStringLiteral("Settings of the search: not known");
    const auto tells = [&](StripInspection& scan) {
        CDLG_DefectsTable table(scan.Defects, false, nullptr, scan.LastSearch);
        table.show();
        const auto* label = table.findChild<QLabel*>();
        return std::tuple(label->isVisible() && label->text() == note,
                          TableHeading(scan.LastSearch, {}).contains(note),
                          TextOf(scan).find(note.toStdString()) != std::string::npos);
    };
    const auto scan = TestInspection({{StripType::Map, 0, {{50, 60}}}});
    scan->AutoDetectDefects();
    EXPECT_EQ(tells(*scan), std::tuple(false, false, false));
    QTemporaryDir folder;
    JobContext job;
    const QString path = folder.filePath("a.lmss");
    ASSERT_EQ(SaveStripFile(path, MultiStripFormat, *scan, job).Code, ResultCode::Ok);
    const StripsOpened opened = OpenStripFile(path, MultiStripFormat, job);
    EXPECT_EQ(tells(*opened.Data), std::tuple(true, true, true));
    opened.Data->AutoDetectDefects();
    EXPECT_EQ(tells(*opened.Data), std::tuple(false, false, false));
}

TEST_F(StripOutput, TheReportTellsWhatMovedTheScanOnAndWhereEachProbeStood) {
    using testing::HasSubstr, testing::Not;
    const auto scan = TestInspection({{StripType::Map}, {StripType::Pe, 20}});
    scan->ScanTime.SetValue(40);
    scan->TimeOut.SetValue(5);
    const std::string byTime = TextOf(*scan);
    for (const char* present : {"Scan Time: 40 s", "Start Delay: 5 s", "Offset: 20.0 mm"})
        EXPECT_THAT(byTime, HasSubstr(present));
    scan->TimeBased = false;
    scan->EncoderName = QStringLiteral("Wheel 2");
    const std::string byEncoder = TextOf(*scan);
    EXPECT_THAT(byEncoder, HasSubstr("Encoder: Wheel 2"));
    EXPECT_THAT(byEncoder, Not(HasSubstr("Scan Time")));
}

TEST_F(StripOutput, AStripHasOneNumberInTheWholeReport) {
    const auto scan = TestInspection({{StripType::Map}});
    Strip& strip = scan->Strips[0];
    strip.Entry().Channel = 2; // the other one was not used
    strip.AddSegment(20, 40, AtGain(strip, 50));
    const std::string text = TextOf(*scan);
    EXPECT_THAT(text, testing::HasSubstr("Strip 2 Setup"));
    EXPECT_THAT(text, testing::HasSubstr("Strip 2\n"));
    EXPECT_THAT(text, testing::Not(testing::HasSubstr("Strip 1")));
}

TEST_F(StripOutput, TheLegendIsOnThePageOfItsStrip) {
    for (const StripType type : {StripType::Tofd, StripType::Map}) {
        const auto scan = TestInspection({{type}}, 300);
        CPrinter printer;
        WriteStripReport(*scan, {}, printer);
        std::vector<size_t> pictures;
        for (const ReportPage& page : printer.Layout())
            if (!page.Pictures.empty())
                pictures.push_back(page.Pictures.size());
        EXPECT_THAT(pictures, testing::ElementsAre(2));
    }
}

TEST_F(StripOutput, NoPageHasOnlyTheRestOfTheOptions) {
    const auto scan = TestInspection({{StripType::Map}}, 280);
    CPrinter printer;
    WriteStripReport(*scan, {.Path = {}, .Vertical = true}, printer);
    const QString last = LinesOf(printer.Layout().back()).join(u'\n');
    EXPECT_TRUE(last.contains("Multi-Strip Data") && last.contains("Normalize"))
        << qPrintable(last);
}

TEST_F(StripOutput, TheLegendNamesTheLevelsOfItsColors) {
    const auto scan = TestInspection({{StripType::Map}, {StripType::Pe}, {StripType::Tofd}}, 50);
    const ColorScale map = ColorScaleOf(scan->Strips[0], scan->Coloring).value();
    EXPECT_EQ(map.Levels.front(), 42);
    EXPECT_NEAR(map.Levels[5], 36, 0.05);
    EXPECT_NEAR(map.Levels.back(), 0, 0.001);
    EXPECT_FALSE(ColorScaleOf(scan->Strips[1], scan->Coloring));
    const ColorScale tofd = ColorScaleOf(scan->Strips[2], scan->Coloring).value();
    EXPECT_EQ(std::pair(tofd.Levels.front(), tofd.Levels.back()), std::pair(50.0, -50.0));
}

TEST_F(StripOutput, ALongPictureHasEveryColumnAtItsPlace) {
    const auto scan = TestInspection({{StripType::Map, 0, {{17'500, 17'510}}}}, 100, 0.5F);
    Strip& strip = scan->Strips[0];
    const std::vector<int16_t> sound = TestTrace(false), flaw = TestTrace(true);
    constexpr int FlawColumn = 33'500, Thickness = 10;
    strip.Columns->Grow(FlawColumn + 100);
    for (int column = 0; column < FlawColumn; ++column)
        strip.Columns->PutAScan({sound, sound}, column);
    strip.Columns->PutAScan({flaw, flaw}, FlawColumn);
    for (const auto& [vertical, flipped] : {std::pair(false, true), std::pair(true, false)}) {
        StripGeometry geometry = scan->Geometry(600);
        geometry.Vertical = vertical;
        geometry.Flipped = flipped;
        const QImage image =
            RenderStripRange(*scan, {0}, {geometry, Thickness}, 10, geometry.Extent);
        const int ruler = StripRuler::ThicknessFor(vertical), length = geometry.Extent - 10;
        ASSERT_EQ(image.size(), geometry.Piece(0, length).ViewSize(ruler + Thickness));
        const StripGeometry around = geometry.Piece(FlawColumn - 5, FlawColumn + 5);
        const int along = flipped ? geometry.Extent - FlawColumn - 5 : FlawColumn - 5 - 10;
        EXPECT_EQ(image.copy({vertical ? QPoint(ruler, along) : QPoint(along, ruler),
                              around.ViewSize(Thickness)}),
                  DrawStripColumns(strip, scan->Coloring, around, Thickness));
    }
}

TEST_F(StripOutput, APickedRangeIsExportedAndAFailureIsTold) {
    using enum InstrumentKey;
    CDLG_MultiStripPP screen;
    screen.SetInspection(TestInspection({{StripType::Map}, {StripType::Pe}}, 2000));
    screen.show();
    const QTemporaryDir folder;
    const auto exportTo = [&] {
        Choose(screen, CmdExportImage);
        PressKeys(screen, {Enter, Right, Right, Right, Right});
        QThread::msleep(LongestStripClick + 10); // a quicker second click leaves the drag running
        PressKeys(screen, {Enter});
    };
    DialogScript script;
    script.ChooseFile(folder.filePath(QStringLiteral("a.bmp")));
    exportTo();
    const QImage image(folder.filePath(QStringLiteral("a.bmp")));
    EXPECT_NEAR(image.width(), 4, 1);
    EXPECT_EQ(image.height(), StripRuler::ThicknessFor(false) +
                                  2 * screen.Chart().StripAt(0).GetStripThickness() + 1);

    QString told;
    script.ChooseFile(QStringLiteral("/proc/a.bmp")).In<CNoticeBox>([&](CNoticeBox& box) {
        told = box.Content().Text;
        box.reject();
    });
    exportTo();
    EXPECT_EQ(told, LangText(Text::ExportFailed));
}

TEST_F(StripOutput, EachKindOfStripOpensInItsView) {
    CDLG_MultiStripPP screen;
    auto scan =
        TestInspection({{StripType::Map}, {StripType::Pe, 0, {{50, 60}}}, {StripType::Tofd}});
    scan->Strips[2].Entry().TofdBase = 40;
    screen.SetInspection(std::move(scan));
    screen.show();
    DialogScript script;
    Choose(screen, CmdStripInView); // a map has no view
    script.In<CBScanPPDlg>([](CBScanPPDlg& view) {
        const BScanData& data = *view.Scan().Data();
        EXPECT_NEAR(data.GetDepth(data.PositionToColumn(55)), 30, 1);
        EXPECT_TRUE(view.windowTitle().endsWith(QStringLiteral(" - Channel: 2")));
        view.Scan().Data()->Cursors[0] = 55; // which changes nothing in the strips' file
        view.reject();
    });
    script.In<CNoticeBox>([](CNoticeBox& box) {
        EXPECT_EQ(box.Content().Text, LangText(Text::SaveNewFileQuestion));
        box.Control<QAbstractButton>(IDNO).click();
    });
    Choose(screen, CmdStripInView + 1);
    script.In<CTOFDPPDlg>([](CTOFDPPDlg& view) { view.reject(); });
    Choose(screen, CmdStripInView + 2);
    EXPECT_TRUE(screen.isVisible());
}

TEST_F(StripOutput, AStripBehindTheOthersKeepsItsPlaceInTheFileOfAnotherView) {
    const auto strips = TestInspection(
        {{StripType::Pe, -20, {{50, 60}}}, {StripType::Tofd, -20}, {StripType::Map}});
    strips->InspectionDate = QStringLiteral("3-Mar-2011 09:15");
    const QTemporaryDir folder;
    const QString name = QStringLiteral(
        " - Channel: %1 - positions count from -20.0 mm of the strip - 3-Mar-2011 09:15");
    JobContext job;
    const auto bscan = BScanData::FromScanInput(PrepareViewParams(*strips, strips->Strips[0], {}));
    ASSERT_TRUE(bscan);
    const QString wall = folder.filePath("wall.lbsi"), weld = folder.filePath("weld.ltfd");
    EXPECT_EQ(PrepareSave(*bscan, wall)(job).Code, ResultCode::Ok);
    Operated<CBScanPPDlg> screen;
    ASSERT_EQ(screen.Open(wall), ResultCode::Ok);
    EXPECT_EQ(screen.windowTitle(), wall + name.arg(1));
    EXPECT_TRUE(screen.Scan().Data()->ExportText("wall.csv").contains(name.arg(1).mid(3)));

    const QString list = folder.filePath("list.lbdf");
    EXPECT_EQ(SaveDefectList(list, BScanDefectListKind(), *bscan, job).Code, ResultCode::Ok);
    Operated<CBScanPPDlg> defects;
    defects.SetUp({.Path = list, .DefectList = true});
    defects.OpenFile([](ResultCode) {});
    defects.Wait();
    const auto* listed = defects.findChild<CDLG_LineScanDefects*>();
    ASSERT_TRUE(listed);
    EXPECT_EQ(listed->windowTitle(), "list.lbdf" + name.arg(1));

    const auto tofd = TofdData::FromScanInput(PrepareViewParams(*strips, strips->Strips[1], {}));
    ASSERT_TRUE(tofd);
    EXPECT_EQ(PrepareSave(*tofd, weld)(job).Code, ResultCode::Ok);
    const TofdOpened reopened = OpenTofd(weld, job);
    ASSERT_TRUE(reopened.Data);
    EXPECT_EQ(reopened.Data->ScanName, name.arg(2).mid(3));
}

/// The first probe has fallen silent; the second one is 20 mm ahead.
TEST_F(StripOutput, EveryViewOfAStripHasTheCameraPictureOfItsAScans) {
    constexpr float Ahead = 20, Place = 70;
    const auto scan =
        TestInspection({{StripType::Map}, {StripType::Pe, Ahead}, {StripType::Tofd, Ahead}}, 100);
    scan->Strips[0].Columns = std::make_shared<StripColumns>();
    scan->Strips[2].Entry().TofdBase = 40;
    scan->Pictures = PaintedRecording(100, 100);
    const QTemporaryDir folder;
    JobContext job;
    const QString path = folder.filePath("a.lmss");
    ASSERT_EQ(SaveStripFile(path, MultiStripFormat, *scan, job).Code, ResultCode::Ok);

    const auto expectItsPicture = [](auto& screen) {
        EXPECT_NEAR(PositionInPicture(screen.Camera().GetFrameBitmaps().at(0)), Place - Ahead, 1);
    };
    OperatedStripScreen<CDLG_MultiStripPP> strips;
    ASSERT_EQ(strips.Open(path), ResultCode::Ok);
    strips.Choose(CmdCamera);
    for (const auto& [strip, place] : {std::pair(2, 90.0F), {1, Place}}) {
        strips.Panel(strip).CursorButton.click();
        strips.Click(strip, place);
    }
    expectItsPicture(strips);

    const auto expectInView = [&]<class View>(int strip, const QString& saved, View&& view) {
        SCOPED_TRACE(strip);
        const auto input = PrepareViewParams(*strips.Inspection(), strips.At(strip), path);
        ASSERT_TRUE(view.OpenFromInput(input));
        for (const bool reopened : {false, true}) {
            if (reopened) {
                view.Save(saved);
                ASSERT_EQ(view.Open(saved), ResultCode::Ok);
            }
            if (!view.Camera().IsOn())
                view.Choose(CmdCamera);
            auto& shown = *view.template findChild<CCTLT_BaseScan*>();
            shown.SelectColumn(shown.Data()->PositionToIndex(Place));
            expectItsPicture(view);
        }
    };
    expectInView(1, folder.filePath("wall.lbsi"), Operated<CBScanPPDlg>());
    expectInView(2, folder.filePath("weld.ltfd"), Operated<CTOFDPPDlg>());
}

TEST_F(StripOutput, TheDialogOfAStripOffersWhatCanBeDoneWithIt) {
    using enum CDLG_StripEdit::ControlIds;
    using testing::UnorderedElementsAre;
    CDLG_MultiStripPP screen;
    screen.SetInspection(TestInspection({{StripType::Map}, {StripType::Tofd}}));
    screen.show();
    const std::vector<Strip>& strips = screen.Inspection()->Strips;
    const auto disabled = [](const CDLG_StripEdit& dialog) {
        std::vector<int> ids;
        for (const QAbstractButton* button : dialog.Client()->findChildren<QAbstractButton*>())
            if (!button->isEnabled())
                ids.push_back(ControlId(button));
        return ids;
    };
    DialogScript script;
    script.In<CDLG_StripEdit>([&](CDLG_StripEdit& dialog) {
        const auto click = [&](int id) { dialog.Control<QAbstractButton>(id).click(); };
        EXPECT_EQ(dialog.windowTitle(), QStringLiteral("Channel 1 Edit"));
        EXPECT_THAT(disabled(dialog), UnorderedElementsAre(TofdChoice));
        click(PeChoice);
        EXPECT_EQ(strips[0].Type(), StripType::Pe);
        click(LevelBox);
        EXPECT_TRUE(strips[0].Settings().StandardLevelOn);
        EXPECT_THAT(disabled(dialog),
                    UnorderedElementsAre(TofdChoice, SegmentChangeButton, SegmentDeleteButton,
                                         SegmentInstrumentButton, ShowSegmentsBox));
        {
            const auto hold = script.Hold();
            const BoxReader yes;
            click(RestoreButton);
        }
        EXPECT_FALSE(dialog.Control<QAbstractButton>(LevelBox).isChecked());
        click(ShowSegmentsBox);
        EXPECT_THAT(disabled(dialog),
                    UnorderedElementsAre(TofdChoice, SegmentDeleteButton, SegmentInstrumentButton));
        click(HiddenBox);
        EXPECT_TRUE(strips[0].Hidden);
        EXPECT_EQ(disabled(dialog).size(), 11u) << "all but Hidden and Close";
        click(IDOK);
    });
    Choose(screen, CmdStripSettings);
    script.In<CDLG_StripEdit>([&](CDLG_StripEdit& dialog) {
        EXPECT_THAT(disabled(dialog), UnorderedElementsAre(HiddenBox));
        dialog.Control<QAbstractButton>(ChangeButton).click();
    });
    Choose(screen, CmdStripSettings + 1);
    EXPECT_TRUE(screen.Chart().Pick());
}

} // namespace
