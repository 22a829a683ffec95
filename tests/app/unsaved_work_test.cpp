#include "app/file_types.h"
#include "app/navigation.h"
#include "app/settings_menu.h"
#include "app_test_support.h"
#include "foundation/language.h"
#include "foundation/result_info.h"
#include "foundation/zip.h"
#include "setup/multi_ascan/multi_ascan_dialog.h"
#include "setup/pulser/pulrec_dlg.h"
#include "support/dialog_script.h"
#include "support/full_disk.h"
#include "support/newer_file.h"
#include "support/silent_drive.h"
#include "support/wait_until.h"
#include "ui/file_work.h"
#include "ui/num_pad.h"
#include "ui/param_control.h"
#include "ui/progress.h"
#include "ui/unattended.h"
#include "views/bscan/recorded_bscan.h"
#include "views/cscan/screen/recorded_cscan.h"
#include "views/scan/defects/detection_limit_dialog.h"
#include "views/scan/defects/line_scan_defects.h"
#include "views/strips/fft/recorded_fft.h"
#include "views/strips/screen/recorded_strips.h"

#include <QCheckBox>
#include <QDir>
#include <QMenu>
#include <QMimeData>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

namespace {

constexpr int Patience = 60'000;

/// Recorded inspections of each kind in windows of their own, with the browser behind them.
class UnsavedWork : public testing::Test {
protected:
    static void SetUpTestSuite() {
        samples = std::make_unique<QTemporaryDir>();
        ASSERT_EQ(QProcess::execute(Paths::Program() + "/pelvista-samples", {samples->path()}), 0);
    }
    static void TearDownTestSuite() { samples.reset(); }
    void TearDown() override { CloseAll(); }
    static void CloseFileWindows() {
        for (CBaseDialog* window : FileWindows())
            delete window;
    }
    static void CloseAll() {
        const QWidgetList all = QApplication::topLevelWidgets();
        for (const QPointer<QWidget>& window : QList<QPointer<QWidget>>(all.begin(), all.end()))
            if (dynamic_cast<IScreen*>(window.data())) // its camera window goes with it
                delete window;
    }

    CBaseDialog* Open(const QString& path) {
        const FileType& type = *FindFileType(path);
        QPointer<CBaseDialog> window = OpenScreen(
            Screens(), type.Screen,
            {.Path = path, .DefectList = type.DefectList, .Kind = type.Kind, .Scan = type.Scan});
        EXPECT_TRUE(WaitUntil(
            [&] {
                return window && window->isVisible() &&
                       !window->testAttribute(Qt::WA_DontShowOnScreen) &&
                       !window->findChild<CProgressDlg*>();
            },
            Patience))
            << path.toStdString();
        return window;
    }
    /// Two B-scans, one of them changed.
    std::array<QPointer<QWidget>, 2> OpenTwo() {
        const QString path = QDir(samples->path()).entryInfoList({"*.lbsi"})[0].filePath();
        const std::array<QPointer<QWidget>, 2> windows{Open(path), Open(path)};
        Change(*windows[1]);
        return windows;
    }
    /// As a double click in the browser does.
    static void OpenFromBrowser(const QString& path) {
        QMimeData file;
        file.setUrls({QUrl::fromLocalFile(path)});
        QDragEnterEvent enter({}, Qt::CopyAction, &file, Qt::LeftButton, {});
        QApplication::sendEvent(NavigationScreen(), &enter);
        QDropEvent drop({}, Qt::CopyAction, &file, Qt::LeftButton, {});
        QApplication::sendEvent(NavigationScreen(), &drop);
        QTest::qWait(100);
    }
    /// Once it has been read.
    static QPointer<QWidget> WaitForWindowOf(const QString& path) {
        EXPECT_TRUE(WaitUntil(
            [&] {
                const QWidget* window = WindowOfFile(path);
                return window && !window->testAttribute(Qt::WA_DontShowOnScreen) &&
                       !window->findChild<CProgressDlg*>();
            },
            Patience));
        return WindowOfFile(path);
    }
    static QString CopyInto(const QTemporaryDir& folder, const QString& kind, int number = 0) {
        const QFileInfo sample =
            QDir(samples->path()).entryInfoList({QStringLiteral("*.") + kind})[number];
        const QString path = folder.filePath("copy." + kind);
        QFile::remove(path);
        EXPECT_TRUE(QFile::copy(sample.filePath(), path));
        return path;
    }
    static void Change(QWidget& window) {
        if (auto* pulser = dynamic_cast<CPulrecDlg*>(&window))
            return PressKeys(*pulser, {InstrumentKey::Up});
        if (auto* views = dynamic_cast<CDLG_MultiAscan*>(&window))
            return views->Grid().Pane(1).Channel().StepParamUp(Param::aThreshold);
        if (auto* strips = dynamic_cast<CDLG_MultiStripPP*>(&window))
            return StepThreshold(strips->Inspection()->Strips[0].Settings());
        if (auto* spectra = dynamic_cast<CDLG_FFTStripPP*>(&window))
            return StepThreshold(spectra->Inspection()->Current());
        if (auto* cscan = dynamic_cast<CDLGT_CScanPP*>(&window))
            return StepThreshold(cscan->Plan().Data()->Channel());
        StepThreshold(window.findChild<CCTLT_BaseScan*>()->Data()->BaseSettings());
    }
    static void StepThreshold(const CPulrec& settings) {
        const_cast<CPulrec&>(settings).SetParamValue(Param::aThreshold,
                                                     settings.GetParamFloat(Param::aThreshold) + 1);
    }
    /// Searches a B-scan for defects.
    static CDLG_LineScanDefects* OpenDefects(const QWidget& window) {
        DialogScript script;
        script.Press<CDLG_ThicknessLimitSetup>(IDOK);
        Trigger(window, Text::DefectsItem);
        script.End();
        CDLG_LineScanDefects* list = nullptr;
        EXPECT_TRUE(WaitUntil([&] {
            list = window.findChild<CDLG_LineScanDefects*>();
            return list && !list->IsBusy() && !DefectsOf(window).empty();
        }));
        return list;
    }
    static DefectMap& DefectsOf(const QWidget& window) {
        return dynamic_cast<const CBScanPPDlg&>(window).Scan().Data()->Defects;
    }
    /// Of the menu; false when it has no such item.
    static bool Trigger(const QWidget& window, Text item) {
        const auto actions = window.findChildren<QAction*>();
        const auto action = std::ranges::find(actions, LangText(item), &QAction::text);
        if (action != actions.end())
            (*action)->trigger();
        return action != actions.end();
    }
    /// Turns the picture, and shows it in other colours.
    static void LookOtherwise(QWidget& window) {
        for (const Text item : {Text::Flip, Text::FlipHorizontal, Text::Thermal, Text::Sharp,
                                Text::PositivePhase, Text::NegativePhase, Text::Distance})
            Trigger(window, item);
        for (auto* box : window.findChildren<QCheckBox*>())
            for (const Text option : {Text::Flip, Text::NormalizeToDac, Text::AlignMarkers})
                if (box->text() == LangText(option) && box->isEnabled())
                    box->click();
        for (auto* coloring : window.findChildren<QComboBox*>())
            if (constexpr int Other = 2; coloring->count() > 4) { // not the status of a defect
                coloring->setCurrentIndex(Other);
                emit coloring->activated(Other);
            }
        EXPECT_TRUE(WaitUntil([&] { return !window.findChild<CProgressDlg*>(); }, Patience));
    }
    /// Clicks, scrolls and zooms wherever something is shown.
    static void LookAround(QWidget& window) {
        for (QWidget* view : window.findChildren<QWidget*>()) {
            if (!view->isVisible() || view->width() < 300 || view->height() < 60)
                continue;
            for (const double part : {0.3, 0.6})
                QTest::mouseClick(view, Qt::LeftButton, {},
                                  {int(part * view->width()), view->height() / 2});
            QWheelEvent wheel(view->rect().center(), view->mapToGlobal(view->rect().center()), {},
                              {0, -240}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
            QApplication::sendEvent(view, &wheel);
        }
        if (auto* pulser = dynamic_cast<CPulrecDlg*>(&window))
            pulser->Channel().StepParamUp(Param::MeasValue);
        window.resize(window.size() + QSize(100, 60));
        window.grab();
        QApplication::processEvents();
    }

    static inline std::unique_ptr<QTemporaryDir> samples;
    AppHouse house;
    KeyRouter keys{qApp};
    CNavigation navigation;
};

TEST_F(UnsavedWork, IsWhatHasChangedAndNotWhatWasLookedAt) {
    std::map<QString, int> kinds;
    for (const QFileInfo& file : QDir(samples->path()).entryInfoList(QDir::Files)) {
        const FileType* type = FindFileType(file.filePath());
        if (!type || type->DefectList || file.fileName().contains("inches") ||
            ++kinds[file.suffix()] > 3)
            continue;
        SCOPED_TRACE(file.fileName().toStdString());
        BoxReader no; // a TOFD scan may ask for other probe settings
        no.Button = 1;
        CBaseDialog* window = Open(file.filePath());
        ASSERT_TRUE(window);
        EXPECT_FALSE(HasUnsavedWork(window)) << "just opened";
        LookAround(*window);
        EXPECT_FALSE(HasUnsavedWork(window)) << "only looked at";
        if (!dynamic_cast<CPulrecDlg*>(window) && !dynamic_cast<CDLG_MultiAscan*>(window))
            LookOtherwise(*window);
        EXPECT_FALSE(HasUnsavedWork(window)) << "looked at in another way";
        for (const char* language : {"Deutsch", "English"}) {
            ASSERT_TRUE(house.texts.SelectLanguage(language));
            ShowLanguageEverywhere();
            EXPECT_FALSE(HasUnsavedWork(window)) << language;
        }
        for (const LengthUnit unit : {LengthUnit::Inches, LengthUnit::Millimetres}) {
            ChangeUnit(unit);
            EXPECT_FALSE(HasUnsavedWork(window)) << "unit " << int(unit);
        }
        if (file.suffix() == "prmt") { // it cannot be saved here
            CloseAll();
            continue;
        }
        ASSERT_TRUE(QFile::rename(file.filePath(), file.filePath() + ".renamed"));
        EXPECT_FALSE(HasUnsavedWork(window)) << "another name";
        EXPECT_EQ(WindowOfFile(file.filePath() + ".renamed"), window);
        const QTemporaryDir folder;
        const QString elsewhere = folder.filePath("moved");
        ASSERT_TRUE(QFile::rename(file.filePath() + ".renamed", elsewhere));
        EXPECT_TRUE(HasUnsavedWork(window)) << "the last copy";
        ASSERT_TRUE(QFile::rename(elsewhere, file.filePath()));
        EXPECT_FALSE(HasUnsavedWork(window)) << "it is back";
        Change(*window);
        EXPECT_TRUE(HasUnsavedWork(window)) << "changed";
        for (const Text item : {Text::Flip, Text::FlipHorizontal})
            Trigger(*window, item); // back: a line is written from the end that is on the left
        const QString saved = folder.filePath("saved." + file.suffix());
        DialogScript script;
        script.ChooseFile(saved);
        PressKeys(*window, {InstrumentKey::F12});
        EXPECT_TRUE(WaitUntil([&] { return !HasUnsavedWork(window); }, Patience));
        EXPECT_EQ(ChecksumsOfStreams(FileSection::Open(saved)),
                  ChecksumsOfStreams(FileSection::Open(file.filePath())))
            << "by which a live screen knows its scan again";
        CloseAll();
    }
    EXPECT_GE(kinds.size(), 8u);
}

TEST_F(UnsavedWork, IsLostOnlyWhenTheOperatorSaysSo) {
    const auto [same, changed] = OpenTwo();
    same->close();
    EXPECT_TRUE(WaitUntil([&] { return !same; })) << "without a question";

    DialogScript script;
    script.Press<CNoticeBox>(IDCANCEL);
    PressKeys(*changed, {InstrumentKey::Escape});
    QTest::qWait(100);
    EXPECT_TRUE(changed && changed->isVisible());

    const QTemporaryDir folder;
    script.Press<CNoticeBox>(IDYES).Cancel(); // in the file dialog
    changed->close();
    QTest::qWait(200);
    ASSERT_TRUE(changed && HasUnsavedWork(changed));
    {
        const FullDisk full(2'000);
        script.Press<CNoticeBox>(IDYES).ChooseFile(folder.filePath("full.lbsi"));
        bool told = false;
        script.In<CNoticeBox>([&](CNoticeBox& box) {
            told = true;
            PressButton(box, 0);
        });
        changed->close();
        EXPECT_TRUE(WaitUntil([&] { return told; }, Patience));
        ASSERT_TRUE(changed && HasUnsavedWork(changed));
    }
    script.Press<CNoticeBox>(IDYES).ChooseFile(folder.filePath("changed.lbsi"));
    changed->close();
    EXPECT_TRUE(WaitUntil([&] { return !changed; }, Patience));
    CBaseDialog* saved = Open(folder.filePath("changed.lbsi"));
    EXPECT_FALSE(HasUnsavedWork(saved));
}

TEST_F(UnsavedWork, IsAskedAboutWhenTheFileThatTakesItsPlaceHasBeenRead) {
    const QTemporaryDir folder;
    const QString path = CopyInto(folder, "lbsi"), damaged = folder.filePath("damaged.lbsi");
    QFile noScan(damaged);
    ASSERT_TRUE(noScan.open(QIODevice::WriteOnly) && noScan.write("no scan") > 0);
    noScan.close();
    CBaseDialog* window = Open(path);
    Change(*window);
    const auto threshold = [window] {
        return window->findChild<CCTLT_BaseScan*>()->Data()->BaseSettings().GetParamFloat(
            Param::aThreshold);
    };
    const float changed = threshold();
    bool done = false;
    const auto answer = [&](Text text, int button, bool last = true) {
        return [&done, text, button, last](CNoticeBox& box) {
            EXPECT_EQ(box.Content().Text, LangText(text).arg("copy.lbsi"));
            done = last;
            box.Control<QAbstractButton>(button).click();
        };
    };
    const auto open = [&] {
        done = false;
        PressKeys(*window, {InstrumentKey::F11});
        EXPECT_TRUE(WaitUntil([&] { return done && !IsBusy(window); }, Patience));
    };
    {
        DialogScript script;
        script.ChooseFile(damaged).In<CNoticeBox>(answer(Text::FileNotOpened, IDOK));
        open();
    }
    EXPECT_TRUE(HasUnsavedWork(window));
    DialogScript script;
    script.ChooseFile(path)
        .In<CNoticeBox>(answer(Text::SaveChangesQuestion, IDYES, false))
        .ChooseFile(path)
        .In<CNoticeBox>(answer(Text::ReplaceFileQuestion, IDYES));
    open();
    EXPECT_TRUE(WaitUntil([&] { return !HasUnsavedWork(window); }, Patience));
    EXPECT_EQ(threshold(), changed) << "as it was saved, not as it was read before";
}

TEST_F(UnsavedWork, IsInOneWindowForEachFile) {
    const QTemporaryDir folder;
    navigation.OpenBrowser();
    for (const char* kind : {"lbsi", "prms", "lmlt"}) {
        SCOPED_TRACE(kind);
        const QString path = CopyInto(folder, kind);
        const QString link = folder.filePath(QStringLiteral("link.") + kind);
        ASSERT_TRUE(QFile::link(path, link));
        OpenFromBrowser(path);
        OpenFromBrowser(path);
        const QPointer<QWidget> window = WaitForWindowOf(path);
        ASSERT_TRUE(window);
        Change(*window);
        OpenFromBrowser(link);
        EXPECT_EQ(FileWindows().size(), 1u);
        EXPECT_TRUE(window && HasUnsavedWork(window));
        CloseFileWindows();
    }
}

TEST_F(UnsavedWork, ComesWithTheWordThatItsFileHasChanged) {
    const QTemporaryDir folder;
    navigation.OpenBrowser();
    const QString path = CopyInto(folder, "lbsi");
    OpenFromBrowser(path);
    const QPointer<QWidget> outdated = WaitForWindowOf(path);
    ASSERT_TRUE(outdated);
    QTest::qWait(20); // for another time of the file
    CopyInto(folder, "lbsi");
    EXPECT_FALSE(HasUnsavedWork(outdated)) << "the same once more";
    CopyInto(folder, "lbsi", 1);
    EXPECT_TRUE(HasUnsavedWork(outdated)) << "the last copy";
    OpenFromBrowser(path);
    ASSERT_TRUE(WaitUntil([&] { return FileWindows().size() == 2; }));
    const QPointer<QWidget> window = WaitForWindowOf(path);
    ASSERT_TRUE(window && window != outdated && !HasUnsavedWork(window));
    {
        DialogScript script;
        script.Press<CNoticeBox>(IDNO);
        outdated->close();
        EXPECT_TRUE(WaitUntil([&] { return !outdated; }));
    }
    Change(*window);
    CopyInto(folder, "lbsi");
    OpenFromBrowser(path);
    ASSERT_TRUE(window && HasUnsavedWork(window));
    const auto save = [&](Text expected) {
        DialogScript script;
        script.Press<CNoticeBox>(IDYES).ChooseFile(path).In<CNoticeBox>([&](CNoticeBox& box) {
            EXPECT_EQ(box.Content().Text, LangText(expected).arg("copy.lbsi"));
            box.Control<QAbstractButton>(IDYES).click();
        });
        bool saved = false;
        BeforeLoss(window, [&] { saved = true; });
        EXPECT_TRUE(WaitUntil([&] { return saved; }, Patience));
        EXPECT_FALSE(HasUnsavedWork(window));
    };
    save(Text::ReplaceChangedQuestion);
    Change(*window);
    save(Text::ReplaceFileQuestion);
    Change(*window);
    ASSERT_TRUE(QFile::rename(path, folder.filePath("copy (conflict).lbsi"))); // by a cloud drive
    CopyInto(folder, "lbsi");
    save(Text::ReplaceChangedQuestion);
}

TEST_F(UnsavedWork, ReplacesNoFileOfANewerProgramWithoutAWordOfWhatIsLost) {
    const QTemporaryDir folder;
    const QString path = CopyInto(folder, "lmss");
    MakeNewer(path, u"CDLG_MultiStrip");

    DialogScript script;
    AnswerBox(script, GetResultText(ResultCode::NewerVersion), IDOK);
    CBaseDialog* window = Open(path);
    script.ChooseFile(path);
    AnswerBox(script, LangText(Text::ReplacePartlyReadQuestion).arg("copy.lmss"), IDYES);
    PressKeys(*window, {InstrumentKey::F12});
}

TEST_F(UnsavedWork, IsAskedForBeforeTheProgramEnds) {
    bool ended = false;
    QObject::connect(&navigation, &CNavigation::Ended, &navigation, [&] { ended = true; });
    navigation.OpenBrowser();
    const auto windows = OpenTwo();
    Change(*windows[0]);
    const auto leave = [&] { LeaveScreen(NavigationScreen(), BrowserResult::Exit); };

    DialogScript script;
    bool cancelled = false;
    script.Press<CNoticeBox>(IDNO).In<CNoticeBox>([&](CNoticeBox& box) {
        cancelled = true;
        box.Control<QAbstractButton>(IDCANCEL).click();
    });
    leave();
    EXPECT_TRUE(WaitUntil([&] { return cancelled; }));
    QTest::qWait(100);
    EXPECT_FALSE(ended);
    EXPECT_EQ(FileWindows().size(), 2u) << "nothing is discarded before all is settled";

    // While one is asked about, another that was settled is changed again.
    std::vector<QWidget*> asked;
    const auto discard = [&](CNoticeBox& box) {
        asked.push_back(box.parentWidget());
        if (asked.size() == 2)
            dynamic_cast<CBScanPPDlg&>(*asked[0]).Scan().Data()->Cursors[0] = 3;
        box.Control<QAbstractButton>(IDNO).click();
    };
    script.In<CNoticeBox>(discard).In<CNoticeBox>(discard).In<CNoticeBox>(discard);
    leave();
    EXPECT_TRUE(WaitUntil([&] { return ended; }));
    EXPECT_EQ(asked.at(0), asked.at(2));
}

TEST_F(UnsavedWork, OfADefectListEndsTheProgramOnlyWhenItIsSettled) {
    const QTemporaryDir folder;
    bool ended = false;
    QObject::connect(&navigation, &CNavigation::Ended, &navigation, [&] { ended = true; });
    navigation.OpenBrowser();
    QWidget* window = Open(QDir(samples->path()).entryInfoList({"*.lbsi"})[0].filePath());
    CDLG_LineScanDefects* list = OpenDefects(*window);
    ASSERT_TRUE(list);
    const QString path = folder.filePath("list.lbdf");
    list->Save(path);
    ASSERT_TRUE(WaitUntil([&] { return QFile::exists(path) && !IsBusy(window); }));
    QWidget* alone = Open(path);
    EXPECT_FALSE(HasUnsavedWork(window) || HasUnsavedWork(alone));

    BoxReader stay;
    stay.Button = 2;
    for (QWidget* changed : {window, alone}) {
        DefectStatus& status = DefectsOf(*changed).begin()->second.Status;
        const DefectStatus before = std::exchange(status, DefectStatus::Reject);
        stay.Texts.clear();
        LeaveScreen(NavigationScreen(), BrowserResult::Exit);
        QTest::qWait(300);
        EXPECT_TRUE(!ended && changed->isVisible());
        EXPECT_EQ(stay.Texts, QStringList{LangText(Text::SaveDefectsQuestion)});
        status = before;
    }
    LeaveScreen(NavigationScreen(), BrowserResult::Exit);
    EXPECT_TRUE(WaitUntil([&] { return ended; }));
    EXPECT_EQ(stay.Texts.size(), 1) << "nothing to ask about";
}

TEST_F(UnsavedWork, ThatWasDiscardedIsStillThereWhenTheProgramStays) {
    const QTemporaryDir folder;
    navigation.OpenBrowser();
    const QPointer<QWidget> window = Open(CopyInto(folder, "lbsi"));
    const QPointer<QWidget> other = Open(CopyInto(folder, "prms"));
    const QPointer<CDLG_LineScanDefects> list = OpenDefects(*window);
    ASSERT_TRUE(list);
    DefectsOf(*window).begin()->second.Status = DefectStatus::Reject;
    Change(*window);
    Change(*other);
    const auto stays = [&] {
        QTest::qWait(100);
        return other && list && list->isVisible() &&
               DefectsOf(*window).begin()->second.Status == DefectStatus::Reject;
    };
    enum { Discard = 1, Cancel = 2 };
    {
        BoxReader questions;
        questions.callOnTimeout(
            [&] { questions.Button = questions.Texts.size() < 2 ? Discard : Cancel; });
        LeaveScreen(NavigationScreen(), BrowserResult::Exit);
        EXPECT_TRUE(WaitUntil([&] { return questions.Texts.size() == 3; }, Patience) && stays());
        EXPECT_THAT(questions.Texts, testing::UnorderedElementsAre(
                                         LangText(Text::SaveDefectsQuestion),
                                         LangText(Text::SaveChangesQuestion).arg("copy.lbsi"),
                                         LangText(Text::SaveChangesQuestion).arg("copy.prms")));
    }
    bool left = false;
    {
        DialogScript script;
        script.Press<CNoticeBox>(IDNO).Press<CNoticeBox>(IDYES).In<QFileDialog>([&](auto& dialog) {
            script.End();
            dialog.reject();
        });
        BeforeLoss(window, [&] { left = true; });
        EXPECT_FALSE(WaitUntil([&] { return left; }, 500));
        EXPECT_TRUE(stays());
    }
    BoxReader questions;
    questions.Button = Discard;
    BeforeLoss(window, [&] { left = true; });
    EXPECT_TRUE(WaitUntil([&] { return left; }, Patience) && !stays());
}

/// The settings of a scan are open then.
class UnsavedSettings : public UnsavedWork {
protected:
    [[nodiscard]] bool LetTheProgramEnd(const std::function<void(CPulrecDlg&)>& change) {
        bool ended = false;
        QObject::connect(&navigation, &CNavigation::Ended, &navigation, [&] { ended = true; });
        navigation.OpenBrowser();
        QWidget* window = Open(QDir(samples->path()).entryInfoList({"*.lbsi"})[0].filePath());
        auto* view = window->findChild<CCTLT_BaseScan*>();
        view->SelectColumn(50);
        Script.In<CPulrecDlg>([&](CPulrecDlg& settings) {
            change(settings);
            LeaveScreen(NavigationScreen(), BrowserResult::Exit);
        });
        emit view->SettingsPicked();
        return WaitUntil([&] { return ended; }, 5000);
    }
    DialogScript Script;
};

TEST_F(UnsavedSettings, AreNoneWhereNothingWasChangedAndTheProgramEnds) {
    EXPECT_TRUE(LetTheProgramEnd([this](CPulrecDlg&) { Script.End(); }));
}

TEST_F(UnsavedSettings, AreAppliedOrNotWhenTheProgramEnds) {
    EXPECT_TRUE(LetTheProgramEnd([this](CPulrecDlg& settings) {
        Script.In<CNoticeBox>([](CNoticeBox& box) {
            EXPECT_EQ(box.Content().Text, LangText(Text::ApplySettingsQuestion));
            EXPECT_EQ(box.Control<QAbstractButton>(IDYES).text(), LangText(Text::Yes));
            EXPECT_EQ(box.Control<QAbstractButton>(IDNO).text(), LangText(Text::No));
            box.Control<QAbstractButton>(IDNO).click();
        });
        Change(settings);
    }));
}

/// As on a busy computer.
TEST_F(UnsavedWork, IsDiscardedOnceAlsoBelowDialogsThatCloseSlowly) {
    struct : QObject {
        bool eventFilter(QObject*, QEvent* event) override {
            if (event->type() == QEvent::Hide)
                std::this_thread::sleep_for(std::chrono::milliseconds(50));
            return false;
        }
    } slow;
    bool ended = false;
    QObject::connect(&navigation, &CNavigation::Ended, &navigation, [&] { ended = true; });
    navigation.OpenBrowser();
    const QTemporaryDir folder;
    ChangeUnit(LengthUnit::Inches);
    QWidget* window = Open(CopyInto(folder, "lmss", 1));
    Change(*window);
    DialogScript script;
    script.In<CRecordedScreen>([&](CRecordedScreen& view) {
        view.installEventFilter(&slow);
        script.In<CPulrecDlg>([&](CPulrecDlg& settings) {
            settings.installEventFilter(&slow);
            script.Press<CNoticeBox>(IDNO);
            LeaveScreen(NavigationScreen(), BrowserResult::Exit);
        });
        auto* scan = view.findChild<CCTLT_BaseScan*>();
        scan->SelectColumn(50);
        emit scan->SettingsPicked();
    });
    emit window->findChild<CMyMenuBar*>()->Command(CmdStripInView);
    EXPECT_TRUE(WaitUntil([&] { return ended; }, 5000));
}

TEST_F(UnsavedWork, IsAlsoWhatIsBeingTypedWhenTheProgramEnds) {
    const QTemporaryDir folder;
    bool ended = false;
    QObject::connect(&navigation, &CNavigation::Ended, &navigation, [&] { ended = true; });
    navigation.OpenBrowser();
    QWidget* window = Open(CopyInto(folder, "prms"));
    const auto controls = window->findChildren<CParamControl*>();
    const auto control = std::ranges::find_if(
        controls, [](const QWidget* each) { return each->isVisible() && each->isEnabled(); });
    ASSERT_NE(control, controls.end());
    QTest::mouseDClick(*control, Qt::LeftButton);
    ASSERT_TRUE(WaitUntil([&] { return CDLG_NumPad::IsOpenOver(*window); }));
    QTest::keyClick(window->findChild<CDLG_NumPad*>(), Qt::Key_2);
    BoxReader questions;
    questions.Button = 1; // Discard
    LeaveScreen(NavigationScreen(), BrowserResult::Exit);
    EXPECT_TRUE(WaitUntil([&] { return ended; }, Patience));
    EXPECT_EQ(questions.Texts,
              QStringList{LangText(Text::SaveChangesQuestion).arg(QStringLiteral("copy.prms"))});
}

TEST_F(UnsavedWork, IsThatOfTheScanAlsoBehindAListOfAnother) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("list.lbdf"), saved = folder.filePath("saved.lbsi");
    const QPointer<QWidget> window = Open(CopyInto(folder, "lbsi"));
    CDLG_LineScanDefects* list = OpenDefects(*window);
    ASSERT_TRUE(list);
    list->Save(path);
    ASSERT_TRUE(WaitUntil([&] { return QFile::exists(path) && !IsBusy(window); }));
    list->close();
    ASSERT_TRUE(WaitUntil([&] { return !window->findChild<CDLG_LineScanDefects*>(); }));
    const auto threshold = [](const QWidget& screen) {
        return dynamic_cast<const CBScanPPDlg&>(screen).Scan().Data()->BaseSettings().GetParamFloat(
            Param::aThreshold);
    };
    const float before = threshold(*window);
    Change(*window);
    list = OpenDefects(*window);
    ASSERT_TRUE(list);
    list->Load(path); // with the scan as it was
    ASSERT_TRUE(WaitUntil([&] { return list->FilePath() == path && !IsBusy(window); }));
    EXPECT_EQ(threshold(*window), before);

    DialogScript script;
    script.Press<CNoticeBox>(IDYES).ChooseFile(saved);
    bool left = false;
    BeforeLoss(window, [&] { left = true; });
    EXPECT_TRUE(WaitUntil([&] { return left; }, Patience));
    EXPECT_EQ(threshold(*window), before + 1);
    EXPECT_EQ(threshold(*Open(saved)), before + 1);
}

TEST_F(UnsavedWork, IsAskedAboutAgainWhenTheNextOneTakesItsFile) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("same.lbsi");
    bool ended = false;
    QObject::connect(&navigation, &CNavigation::Ended, &navigation, [&] { ended = true; });
    navigation.OpenBrowser();
    const auto files = QDir(samples->path()).entryInfoList({"*.lbsi"});
    for (const int i : {0, 1})
        Change(*Open(files[i].filePath()));
    DialogScript script;
    script.Press<CNoticeBox>(IDYES).ChooseFile(path).Press<CNoticeBox>(IDYES).ChooseFile(path);
    script.Press<CNoticeBox>(IDYES); // replace it
    script.In<CNoticeBox>([&](CNoticeBox& box) {
        EXPECT_EQ(box.Content().Text, LangText(Text::SaveGoneFileQuestion).arg("same.lbsi"));
        EXPECT_FALSE(ended);
        box.Control<QAbstractButton>(IDNO).click();
    });
    LeaveScreen(NavigationScreen(), BrowserResult::Exit);
    EXPECT_TRUE(WaitUntil([&] { return ended; }, Patience));
}

TEST_F(UnsavedWork, OfTwoWindowsGoesIntoTwoFilesAlsoWhenTheyAreSavedAtOnce) {
    const QTemporaryDir folder;
    const QFileInfoList scans =
        QDir(samples->path()).entryInfoList({"*.ltfd"}, QDir::Files, QDir::Size);
    const QString large = folder.filePath("large.ltfd"), small = folder.filePath("small.ltfd");
    ASSERT_TRUE(QFile::copy(scans.front().filePath(), large) &&
                QFile::copy(scans.back().filePath(), small));
    const std::array<QWidget*, 2> windows = {Open(large), Open(small)};
    DialogScript script;
    for (QWidget* window : windows) {
        Change(*window);
        script.ChooseFile(); // by the name that is proposed
    }
    PressKeys(*windows[0], {InstrumentKey::F12});
    ASSERT_TRUE(WaitUntil([&] { return IsBeingSaved(folder.filePath("LTFD0001.ltfd")); }));
    PressKeys(*windows[1], {InstrumentKey::F12});
    EXPECT_TRUE(WaitUntil(
        [&] { return std::ranges::none_of(windows, HasUnsavedWork) && !IsBusy(windows[0]); },
        Patience));
    EXPECT_TRUE(QFile::exists(folder.filePath("LTFD0002.ltfd")));
}

TEST_F(UnsavedWork, IsNoneWhileItIsBeingSaved) {
    const QTemporaryDir folder;
    const QString path = CopyInto(folder, "lbsi");
    QPointer<CBaseDialog> window = OpenScreen(Screens(), FindFileType(path)->Screen,
                                              {.Path = path, .Mode = CScanResult::ToLiveScan});
    ASSERT_TRUE(WaitForWindowOf(path));
    Change(*window);
    DialogScript script;
    script.ChooseFile(folder.filePath("changed.lbsi"));
    PressKeys(*window, {InstrumentKey::F12});
    Send(house.connection.ActiveScreen(), {MessageId::InstrumentReady});
    EXPECT_TRUE(WaitUntil([&] { return !window; }, Patience)) << "back in the live screen";
    EXPECT_TRUE(QFileInfo::exists(folder.filePath("changed.lbsi")));
}

TEST_F(UnsavedWork, GetsFilesOfItsOwnWhenNobodyIsThere) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("plate.lbsi");
    QFile::copy(QDir(samples->path()).entryInfoList({"*.lbsi"})[0].filePath(), path);
    for (int i = 0; i < 2; ++i)
        Change(*Open(path));
    const QStringList files = SaveUnattended();
    CloseAll();
    ASSERT_EQ(files.size(), 2);
    EXPECT_NE(files[0], files[1]);
    for (const QString& file : files) {
        EXPECT_EQ(QFileInfo(file).path(), folder.path());
        EXPECT_TRUE(Open(file));
    }
}

/// All computers of a house may be switched off at one time.
TEST_F(UnsavedWork, IsNotTakenForTheFileThatAColleagueSavesUnderTheSameName) {
    const QTemporaryDir folder;
    Change(*Open(CopyInto(folder, "lbsi")));
    const auto isWriting = [&] { // into a file that has no name yet
        const QDir open("/proc/self/fd");
        return std::ranges::any_of(open.entryList(QDir::Files | QDir::System), [&](const auto& fd) {
            const QString file = QFile::symLinkTarget(open.filePath(fd));
            return file.startsWith(folder.path()) && !file.contains("copy");
        });
    };
    std::atomic<bool> over = false;
    std::jthread colleague([&] {
        while (!isWriting() && !over)
            std::this_thread::yield();
        EXPECT_FALSE(over);
        EXPECT_TRUE(QFile(folder.filePath("BS000001.lbsi")).open(QIODevice::WriteOnly));
    });
    const QStringList files = SaveUnattended();
    over = true;
    colleague.join();
    ASSERT_EQ(files.size(), 1);
    EXPECT_GT(QFileInfo(files[0]).size(), 0) << files[0].toStdString();
    EXPECT_TRUE(QFile::remove(files[0]));
}

TEST_F(UnsavedWork, HoldsUpNobodyWhenItsShareFallsSilent) {
    const QTemporaryDir share, folder;
    Change(*Open(CopyInto(share, "lbsi")));
    const QString path = CopyInto(folder, "ltfd");
    const QWidget* other = Open(path);
    const SilentDrive silent(share.path());
    if (!silent.IsMounted)
        GTEST_SKIP() << "This system lets us mount nothing";
    QElapsedTimer time;
    time.start();
    EXPECT_EQ(WindowOfFile(path), other);
    EXPECT_LT(time.elapsed(), 5000);
    const QStringList files = SaveUnattended();
    EXPECT_LT(time.elapsed(), 10'000);
    ASSERT_EQ(files.size(), 1);
    EXPECT_EQ(QFileInfo(files[0]).path(), Paths::ResultsRoot());
    EXPECT_TRUE(QFile::remove(files[0]));
}

TEST_F(UnsavedWork, FindsARefugeWhenItsFolderFails) {
    QTemporaryDir folder;
    Change(*Open(CopyInto(folder, "lbsi")));
    folder.remove();
    const QString results = Paths::ResultsRoot(), aside = results + ".aside";
    ASSERT_TRUE(QDir().rename(results, aside) && QFile(results).open(QIODevice::WriteOnly));
    const QStringList files = SaveUnattended();
    EXPECT_TRUE(QFile::remove(results) && QDir().rename(aside, results));
    ASSERT_EQ(files.size(), 1);
    EXPECT_EQ(QFileInfo(files[0]).path(), "/var/tmp");
    EXPECT_TRUE(QFile::remove(files[0]));
}

} // namespace
