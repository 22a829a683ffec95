#include "defects_test_support.h"
#include "foundation/language.h"
#include "foundation/result_info.h"
#include "platform/settings_store.h"
#include "report/page_text.h"
#include "report/printer.h"
#include "report/texts.h"
#include "support/box_reader.h"
#include "support/byte_writer.h"
#include "support/dialog_script.h"
#include "support/newer_file.h"
#include "support/wait_until.h"
#include "tools/color_palette.h"
#include "ui/unattended.h"
#include "views/bscan/bscan_defect_list.h"
#include "views/bscan/bscan_report.h"
#include "views/bscan/recorded_bscan.h"
#include "views/scan/defects/defect_edit.h"
#include "views/scan/defects/defect_report.h"
#include "views/scan/defects/defects_table.h"
#include "views/scan/defects/detection_limit_dialog.h"
#include "views/scan/defects/line_scan_defects.h"
#include "views/scan/segment_colors_dialog.h"

#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

namespace {

/// A B-scan screen, and the dialog of the defects over it.
class DefectsScreen : public testing::Test {
protected:
    using Dialog = CDLG_LineScanDefects;
    struct Host : CBScanPPDlg {
        using CBScanPPDlg::FindDefects;
    };

    ResultCode Open(const QString& path) {
        std::optional<ResultCode> opened;
        screen = std::make_unique<Host>();
        view = screen->findChild<CBScanCtrl*>();
        screen->SetUp({.Path = path, .DefectList = path.endsWith("lbdf")});
        screen->OpenFile([&](ResultCode result) { opened = result; });
        screen->show();
        EXPECT_TRUE(QTest::qWaitFor([&] { return opened.has_value(); }, 20000));
        return opened.value_or(ResultCode::Cancelled);
    }
    void OpenSample(size_t number = 0) {
        const QString path = folder.filePath("sample.lbsi");
        JobContext context;
        PrepareSave(*RecordedSample(number), path)(context);
        Open(path);
    }
    void Search() {
        screen->FindDefects(11);
        WaitForDefects();
    }
    /// With the highest limit up to this one.
    void SearchAgain(float limit, int button = IDOK, std::optional<int> replace = {}) {
        DialogScript script;
        script.In<CDLG_ThicknessLimitSetup>([=, this](CDLG_ThicknessLimitSetup& dialog) {
            const auto press = [&](InstrumentKey key) {
                dialog.OnMessage({MessageId::InstrumentKey, int(key)});
            };
            proposed = dialog.Value();
            for (float before = 0; std::exchange(before, dialog.Value()) != dialog.Value();)
                press(InstrumentKey::Right);
            while (dialog.Value() > limit)
                press(InstrumentKey::Left);
            dialog.Control<QAbstractButton>(button).click();
        });
        if (replace)
            script.Press<CNoticeBox>(*replace);
        Press(Dialog::AutoDetectButton);
    }
    void WaitForDefects() {
        ASSERT_TRUE(QTest::qWaitFor([&] { return Shown() && !Rows().isEmpty(); }, 20000));
    }
    void WaitForWork() {
        ASSERT_TRUE(QTest::qWaitFor([&] { return !Shown()->IsBusy(); }, 20000));
    }
    Dialog* Shown() const {
        for (Dialog* dialog : screen->findChildren<Dialog*>())
            if (dialog->isVisible())
                return dialog;
        return nullptr;
    }
    CCTL_DefectsTable& Table() const { return Shown()->Control<CCTL_DefectsTable>(Dialog::Table); }
    CCTL_DefectEdit& Panel() const { return Shown()->Control<CCTL_DefectEdit>(Dialog::EditPanel); }
    QStringList Rows() const { return RowsOf(*Table().model()); }
    void Press(int button) { Shown()->Control<QAbstractButton>(button).click(); }
    void Keys(std::initializer_list<InstrumentKey> keys) {
        for (const InstrumentKey key : keys)
            Send(KeyTargetOf(screen.get()), {MessageId::InstrumentKey, int(key)});
        QApplication::processEvents();
    }
    void Rate(DefectStatus status) {
        auto* box = Panel().findChild<QComboBox*>();
        box->setCurrentIndex(int(status));
        emit box->activated(int(status));
    }
    void ClickScan(float position) {
        const int x = view->Geometry().XOf(view->Data()->PositionToIndex(position) + 0.5);
        QTest::mouseClick(view, Qt::LeftButton, {}, {x, 100});
        QApplication::processEvents();
    }
    /// In picture, table and panel.
    std::array<int32_t, 3> Selected() const {
        return {view->Data()->SelectedDefect, Table().SelectedDefect(), Panel().CurrentDefect()};
    }

    Texts texts;
    SettingsStore settings;
    Provide<SettingsStore> provided{settings};
    QTemporaryDir folder;
    QString list = folder.filePath("list.lbdf");
    std::unique_ptr<Host> screen;
    CBScanCtrl* view = nullptr;
    float proposed = 0; ///< by the last search
};

TEST_F(DefectsScreen, AnotherSelectionKeepsWhatWasEnteredAndCancelTakesItBack) {
    using enum InstrumentKey;
    OpenSample();
    Search();
    const QStringList found = Rows();
    ASSERT_EQ(found.size(), 4);
    const float start = view->Data()->Defects[2].Start;
    ClickScan(95);
    EXPECT_THAT(Selected(), testing::Each(2));
    Keys({Left});
    Rate(DefectStatus::Reject);
    Table().selectRow(3);
    QApplication::processEvents();
    EXPECT_THAT(Selected(), testing::Each(4));
    EXPECT_LT(view->Data()->Defects[2].Start, start);
    EXPECT_TRUE(Rows()[1].endsWith("Reject"));

    // A status from the table's menu is no part of the edit.
    Table().SetStatus(4, DefectStatus::Reject);
    Keys({Left});
    Panel().RevertChanges();
    EXPECT_THAT(Selected(), testing::Each(-1));
    EXPECT_EQ(Rows().last(), QString(found.last()).replace("Note", "Reject"));

    ClickScan(95);
    Keys({Left, Left, Left});
    EXPECT_LT(view->Data()->Defects[2].Depth, 5.1) << "now over the first inclusion";
    Table().selectRow(0);
    QApplication::processEvents();
    EXPECT_THAT(Selected(), testing::Each(1)) << "both are one";
    EXPECT_EQ(Rows().size(), 3);
    EXPECT_TRUE(Rows()[0].endsWith("Reject"));
}

TEST_F(DefectsScreen, AListOfANewerProgramIsNotReplacedWithoutAWordOfWhatIsLost) {
    OpenSample();
    Search();
    Shown()->Save(list);
    WaitForWork();
    MakeNewer(list, u"CBScanCtrl");

    DialogScript script;
    AnswerBox(script, GetResultText(ResultCode::NewerVersion), IDOK);
    ASSERT_EQ(Open(list), ResultCode::Ok);
    WaitForDefects();
    for (const Text question : {Text::ReplacePartlyReadQuestion, Text::ReplaceFileQuestion}) {
        script.ChooseFile(list);
        AnswerBox(script, LangText(question).arg("list.lbdf"), IDYES);
        Press(Dialog::SaveButton);
        WaitForWork();
    }
}

TEST_F(DefectsScreen, DefectsThatOverlapBecomeOne) {
    using enum InstrumentKey;
    OpenSample();
    Search();
    const DefectMap found = view->Data()->Defects;
    ClickScan(95);
    Keys({Left, Left, Left, Left});
    Panel().AcceptChanges();
    EXPECT_THAT(Selected(), testing::Each(1));
    EXPECT_EQ(Rows().size(), 3);
    EXPECT_EQ(view->Data()->Defects[1].End, found.at(2).End);

    Press(Dialog::AddManualButton);
    ClickScan(250);
    const auto& ascan = Shown()->Control<CCTL_AScanZ8M1>(Dialog::AScanView);
    EXPECT_TRUE(ascan.isVisible() && ascan.AScan.HasSamples());
    ClickScan(290);
    EXPECT_TRUE(Panel().isVisible() && !ascan.isVisible());
    EXPECT_EQ(Rows().size(), 3);
    EXPECT_NEAR(view->Data()->Defects[4].End, 290, 0.5);
}

TEST_F(DefectsScreen, AWrongEndTakesNoRatingWithoutAQuestion) {
    OpenSample();
    Search();
    const QStringList found = Rows();
    DefectMap& defects = view->Data()->Defects;
    Table().SetStatus(3, DefectStatus::Reject);
    BoxReader question;
    const auto mistype = [&] {
        ClickScan(95);
        Panel().findChildren<CParamControl*>()[1]->ChangeValue(270);
        Table().selectRow(0);
        QApplication::processEvents();
    };
    question.Button = 1; // No
    mistype();
    EXPECT_THAT(Selected(), testing::Each(2)) << "to be corrected";
    Panel().RevertChanges();
    EXPECT_EQ(Rows()[1], found[1]);
    EXPECT_EQ(Rows().size(), 4);

    Table().SetStatus(2, DefectStatus::Reject);
    Press(Dialog::AddManualButton);
    ClickScan(80);
    ClickScan(95);
    EXPECT_EQ(Rows().size(), 5);
    EXPECT_EQ(question.Texts.size(), 2);
    ClickScan(95);
    Rate(DefectStatus::Ignore);
    Panel().AcceptChanges();
    EXPECT_EQ(question.Texts.size(), 2) << "a rating joins nothing";
    EXPECT_EQ(defects.size(), 5u);
    question.Button = 0;
    mistype();
    EXPECT_THAT(Selected(), testing::Each(1));
    EXPECT_EQ(Rows().size(), 2);
}

TEST_F(DefectsScreen, ASearchReplacesWhatWasMadeByHandOnlyWhenTheOperatorAgrees) {
    OpenSample();
    Search();
    const QStringList found = Rows();
    Table().SetStatus(1, DefectStatus::Reject);
    Press(Dialog::AddManualButton);
    ClickScan(250);
    ClickScan(290);
    ClickScan(180);
    Panel().DeleteDefect();
    const QStringList byHand = Rows(), foundWith = view->Data()->LastSearch.SettingsTexts();
    ASSERT_EQ(byHand.size(), 3);
    SearchAgain(11, IDCANCEL);
    EXPECT_EQ(Rows(), byHand);
    SearchAgain(3, IDOK, IDCANCEL);
    EXPECT_EQ(Rows(), byHand);
    EXPECT_EQ(view->Data()->DefectLimit, 11);
    EXPECT_EQ(view->Data()->LastSearch.SettingsTexts(), foundWith);

    BoxReader question;
    question.Button = 2; // Cancel
    Press(Dialog::DeleteAllButton);
    EXPECT_TRUE(WaitUntil([&] { return !question.Texts.isEmpty() && !OpenBox(); }));
    EXPECT_EQ(Rows(), byHand);
    question.stop();

    SearchAgain(11, IDOK, IDOK);
    EXPECT_EQ(Rows().size(), 4);
    EXPECT_EQ(Rows().first(), found.first()) << "a note again";
    SearchAgain(3); // nothing to ask
    EXPECT_EQ(Rows().size(), 0) << "no wall is that thin";
    SearchAgain(11);
    EXPECT_LE(proposed, 3) << "the limit that was chosen last";
    EXPECT_EQ(Rows().size(), 4);
    Press(Dialog::DeleteAllButton);
    EXPECT_EQ(Rows().size(), 0);
}

/// Those that a strip has handed over with its scan.
TEST_F(DefectsScreen, DefectsThatTheScanBringsAlongAreReplacedOnlyWhenTheOperatorAgrees) {
    OpenSample();
    AddDefect(view->Data()->Defects, {.Start = 20, .End = 30, .Status = DefectStatus::Reject});
    BoxReader question;
    question.Button = 1; // Cancel
    screen->FindDefects(11);
    EXPECT_TRUE(WaitUntil([&] { return !question.Texts.isEmpty() && !OpenBox(); }));
    EXPECT_EQ(Rows().size(), 1);
    EXPECT_EQ(view->Data()->DefectLimit, std::nullopt);
    EXPECT_TRUE(view->Data()->LastSearch.SettingsTexts().empty());
    Press(Dialog::CloseButton);
    EXPECT_TRUE(WaitUntil([&] { return !Shown(); })) << "nothing was changed";
}

TEST_F(DefectsScreen, AListIsLostOnlyWhenTheOperatorSaysSo) {
    OpenSample();
    Search();
    const auto close = [&] {
        Press(Dialog::CloseButton);
        return WaitUntil([&] { return !Shown(); }, 200);
    };
    EXPECT_TRUE(close()) << "what the search has found, it finds again";

    Search();
    Table().SetStatus(1, DefectStatus::Reject);
    BoxReader question;
    question.Button = 2; // Cancel
    EXPECT_FALSE(close());
    EXPECT_EQ(question.Texts, QStringList{LangText(Text::SaveDefectsQuestion)});
    question.Button = 1;
    EXPECT_TRUE(close());
}

TEST_F(DefectsScreen, OneThatWasRatedIsDeletedOnlyAfterAQuestion) {
    OpenSample();
    Search();
    const auto count = Rows().size();
    ClickScan(50);
    Panel().DeleteDefect();
    EXPECT_EQ(Rows().size(), count - 1) << "a search finds it again";
    SearchAgain(11, IDOK, IDOK);
    Table().SetStatus(1, DefectStatus::Reject);
    ClickScan(50);
    for (const auto& [answer, left] : {std::pair(IDNO, count), {IDYES, count - 1}}) {
        DialogScript script;
        script.Press<CNoticeBox>(answer);
        Panel().DeleteDefect();
        EXPECT_EQ(Rows().size(), left);
    }
}

TEST_F(DefectsScreen, AListIsAskedForWhenItsScreenGoes) {
    OpenSample();
    Search();
    Table().SetStatus(1, DefectStatus::Reject);
    bool goes = false;
    const auto leave = [&] {
        BeforeLoss(screen.get(), [&] { goes = true; });
        return WaitUntil([&] { return goes; }, 200);
    };
    BoxReader question;
    question.Button = 2; // Cancel
    EXPECT_FALSE(leave());
    EXPECT_TRUE(Shown());
    question.Button = 1;
    EXPECT_TRUE(leave());
    EXPECT_FALSE(Shown());
    EXPECT_EQ(question.Texts, QStringList(2, LangText(Text::SaveDefectsQuestion)));
}

TEST_F(DefectsScreen, AListIsOpenedWithoutANewSearch) {
    OpenSample();
    Search();
    Table().SetStatus(3, DefectStatus::Reject);
    ClickScan(50);
    Panel().DeleteDefect();
    const QStringList saved = Rows();
    Shown()->Save(list);
    WaitForWork();

    ASSERT_EQ(Open(list), ResultCode::Ok); // also ends a screen under its dialog
    WaitForDefects();
    QApplication::processEvents();
    EXPECT_EQ(Rows(), saved);
    SearchAgain(11, IDOK, IDOK);
    EXPECT_EQ(Rows().size(), 4);
    Press(Dialog::CloseButton);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !screen->isVisible(); }));

    ASSERT_EQ(Open(list), ResultCode::Ok);
    WaitForDefects();
    BoxReader question;
    question.Button = 1;
    view->Data()->ClearDefects();
    Press(Dialog::CloseButton);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !screen->isVisible(); }));
    EXPECT_EQ(question.Texts, QStringList{LangText(Text::SaveDefectsQuestion)});

    QFile::resize(list, 100);
    EXPECT_EQ(Open(list), ResultCode::Damaged);
}

/// As when the program ends with a file dialog over the list, whose own words go with it.
TEST_F(DefectsScreen, AListThatWasJustClosedBearsAChangeOfLanguage) {
    OpenSample();
    Search();
    Shown()->Save(list);
    WaitForWork();
    ASSERT_EQ(Open(list), ResultCode::Ok);
    WaitForDefects();
    Dialog* const closed = Shown();
    Press(Dialog::CloseButton);
    ASSERT_FALSE(closed->isVisible());
    QEvent change(QEvent::LanguageChange);
    QApplication::sendEvent(closed, &change);
}

TEST_F(DefectsScreen, TheScreenGetsItsViewBackAsItWas) {
    const auto inches = RecordedSample(2);
    inches->AutoDetectDefects(0.43F);
    JobContext context;
    SaveDefectList(list, BScanDefectListKind(), *inches, context);

    OpenSample(3);
    BScanData* const own = view->Data();
    own->PendingSegment = {.Start = 1800, .End = 2000, .Settings = {}};
    view->ApplyScanSettings();
    screen->activateWindow(); // a progress display may have been over it, if it took long to open
    ASSERT_TRUE(QTest::qWaitForWindowActive(screen.get()));
    view->BeginAScanRecovery();
    view->SelectColumn(1300);
    view->clearFocus(); // the A-scan stays, but the hint goes
    view->ScrollTo(1000);
    const CCTL_AScanZ8M1* ascan = view->AScanView();
    const QImage before = screen->Client()->grab().toImage();

    Search();
    const QStringList found = Rows();
    ClickScan(1900); // where the segment is, unseen now
    const BoxReader told;
    Shown()->Load(folder.filePath("sample.lbsi"));
    WaitForWork();
    Shown()->Save(folder.filePath("no/such.lbdf"));
    WaitForWork();
    EXPECT_EQ(told.Texts.size(), 2);
    EXPECT_EQ(Rows(), found);

    for (int i = 0; i < 2; ++i) {
        const auto unit = UnitOf(SampleInspections()[2]);
        Shown()->Load(list);
        WaitForWork();
    }
    EXPECT_EQ(Rows().filter(" in ").size(), 4);
    Press(Dialog::LabelsBox);
    Press(Dialog::AddManualButton);
    Shown()->close();

    EXPECT_EQ(view->Data(), own);
    EXPECT_TRUE(own->Defects.empty());
    EXPECT_EQ(view->AScanView(), ascan);
    EXPECT_EQ(KeyTargetOf(screen.get()).Get(), screen.get());
    EXPECT_EQ(screen->Client()->grab().toImage(), before);
}

TEST_F(DefectsScreen, AListOfANewerProgramIsShownWithANotice) {
    OpenSample();
    Search();
    Shown()->Save(list);
    WaitForWork();
    Press(Dialog::DeleteAllButton);
    QFile file(list);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    const QByteArray header = ByteWriter().Text("CBScanCtrl").Bytes;
    file.seek(file.readAll().indexOf(header) + header.size());
    file.write(ByteWriter().Put(int16_t(12)).Bytes);
    file.close();

    BoxReader told;
    told.Button = 1; // discards the empty list
    Shown()->Load(list);
    EXPECT_TRUE(QTest::qWaitFor([&] { return told.Texts.size() == 2; }, 20000));
    EXPECT_EQ(told.Texts.last(), GetResultText(ResultCode::NewerVersion));
    EXPECT_EQ(Rows().size(), 4);
}

TEST_F(DefectsScreen, SavedSegmentColoursAreSeenAtOnce) {
    const QScopedValueRollback second(GetAppPreferences().ScanSettingsColorIndex2);
    OpenSample();
    QApplication::processEvents();
    struct PaintCounter : QObject {
        bool eventFilter(QObject*, QEvent* event) override {
            Count += event->type() == QEvent::Paint;
            return false;
        }
        int Count = 0;
    } painted;
    view->installEventFilter(&painted);
    const QColor firstLevel = SegmentColor(1), secondLevel = SegmentColor(2);
    for (const int button : {IDCANCEL, IDOK}) {
        CDLG_SegmentColorsManager dialog;
        dialog.findChild<QComboBox*>()->setCurrentIndex(1);
        emit dialog.findChild<CCTL_ColorPalette*>()->Picked(4);
        dialog.Control<QAbstractButton>(button).click();
        EXPECT_EQ(SegmentColor(1), firstLevel);
        EXPECT_EQ(SegmentColor(2), button == IDOK ? QColor(0, 255, 0) : secondLevel);
    }
    EXPECT_TRUE(QTest::qWaitFor([&] { return painted.Count > 0; }));
}

TEST_F(DefectsScreen, TheReportHasTheRowsOfTheTable) {
    OpenSample();
    Search();
    const auto report = [&](const DefectColumns& columns) {
        CPrinter printer;
        WriteDefectReport(*view, "plate 4", BScanReportParts(*view), columns, printer);
        const std::vector<ReportPage> pages = printer.Layout();
        EXPECT_EQ(pages.size(), 2U);
        EXPECT_EQ(pages.back().Pictures.size(), 1U);
        for (const PageText& text : pages.back().Texts)
            EXPECT_THAT(text.Baseline.x(), testing::AllOf(testing::Ge(0), testing::Lt(170)));
        return LinesOf(pages.back());
    };
    const QStringList lines = report(Table().Columns());
    EXPECT_EQ(lines.front(), "Pelvista - Defect Report");
    EXPECT_TRUE(lines.contains("Thickness Limit: 11.0 mm"));
    EXPECT_EQ(lines.last(5), QStringList("ID Start End Min. Thickness Status") + Rows());
    EXPECT_TRUE(report(ColumnsOf(DefectTableKind::EchoOverDac, false)).last().endsWith("Note"));
}

TEST_F(DefectsScreen, TheReportTellsOfASegmentWhoseLowerGainHidesADefect) {
    OpenSample();
    LineScanData& scan = *view->Data();
    scan.PendingSegment = {.Start = 70, .End = 140, .Settings = {}};
    scan.CreatePendingSegmentSettings().SetParamValue(Param::Gain, 24);
    view->ApplyScanSettings();
    Search();
    ASSERT_EQ(Rows().size(), 3);

    CPrinter printer;
    WriteDefectReport(*view, "plate 4", BScanReportParts(*view), Table().Columns(), printer);
    const std::vector<ReportPage> pages = printer.Layout();
    EXPECT_TRUE(LinesOf(pages.front()).join(u' ').contains("Gain=30 dB"));
    EXPECT_TRUE(LinesOf(pages.back()).join(u' ').contains("Gain=24 dB"));
}

TEST_F(DefectsScreen, AListIsNotSavedInPlaceOfTheScanBehindItWhenNobodyIsThere) {
    OpenSample();
    Search();
    Shown()->Save(list);
    WaitForWork();
    const QString scan = folder.filePath("sample.lbsi");
    for (int again = 0; again < 4; ++again) { // the desktop's windows have no order
        QWidget strips;
        ASSERT_EQ(Open(scan), ResultCode::Ok);
        screen->setParent(&strips, screen->windowFlags());
        screen->show();
        view->Data()->Cursors[BScanData::LengthFirst] = 3;
        Search();
        Shown()->Load(list);
        WaitForWork();
        ASSERT_EQ(view->Data()->Cursors[BScanData::LengthFirst], -1);
        const QStringList files = SaveUnattended();
        ASSERT_EQ(files.size(), 1);
        ASSERT_EQ(Open(files[0]), ResultCode::Ok);
        EXPECT_EQ(view->Data()->Cursors[BScanData::LengthFirst], 3);
    }

    ASSERT_EQ(Open(list), ResultCode::Ok);
    WaitForDefects();
    EXPECT_EQ(SaveUnattended(), QStringList());
}

} // namespace
