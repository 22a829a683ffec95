#include "app/file_types.h"
#include "app/navigation.h"
#include "app_test_support.h"
#include "foundation/language.h"
#include "support/dialog_script.h"
#include "support/full_disk.h"
#include "support/wait_until.h"
#include "ui/progress.h"
#include "ui/unattended.h"
#include "ui/unsaved_work.h"

#include <QCheckBox>
#include <QDir>
#include <QMenu>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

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
    static void CloseAll() {
        const QWidgetList all = QApplication::topLevelWidgets();
        for (const QPointer<QWidget>& window : QList<QPointer<QWidget>>(all.begin(), all.end()))
            if (dynamic_cast<IScreen*>(window.data())) // its camera window goes with it
                delete window;
    }

    CBaseDialog* Open(const QString& path) {
        const FileType& type = *FindFileType(path);
        QPointer<CBaseDialog> window = OpenScreen(
            Screens(), type.Screen, {.Path = path, .Kind = type.Kind, .Scan = type.Scan});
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
    /// Two B-scans, one of them flipped.
    std::array<QPointer<QWidget>, 2> OpenTwo() {
        const QString path = QDir(samples->path()).entryInfoList({"*.lbsi"})[0].filePath();
        const std::array<QPointer<QWidget>, 2> windows{Open(path), Open(path)};
        Flip(*windows[1]);
        return windows;
    }
    static void Flip(QWidget& window) {
        for (auto* box : window.findChildren<QCheckBox*>())
            if (box->text() == LangText(Text::Flip) && box->isEnabled())
                return box->click();
        for (QAction* action : window.findChildren<QAction*>())
            if (action->text() == LangText(Text::FlipHorizontal) ||
                action->text() == LangText(Text::Flip))
                return action->trigger();
        FAIL() << "no way to flip " << window.metaObject()->className();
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
        if (!dynamic_cast<IUnsavedWork*>(window)) { // a set-up
            CloseAll();
            continue;
        }
        EXPECT_FALSE(HasUnsavedWork(window)) << "just opened";
        LookAround(*window);
        EXPECT_FALSE(HasUnsavedWork(window)) << "only looked at";
        Flip(*window);
        EXPECT_TRUE(HasUnsavedWork(window)) << "flipped";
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
    script.Press<CNoticeBox>(IDYES).ChooseFile(folder.filePath("flipped.lbsi"));
    changed->close();
    EXPECT_TRUE(WaitUntil([&] { return !changed; }, Patience));
    CBaseDialog* saved = Open(folder.filePath("flipped.lbsi"));
    EXPECT_FALSE(HasUnsavedWork(saved));
}

TEST_F(UnsavedWork, IsAskedForBeforeTheProgramEnds) {
    bool ended = false;
    QObject::connect(&navigation, &CNavigation::Ended, &navigation, [&] { ended = true; });
    navigation.OpenBrowser();
    const auto windows = OpenTwo();
    Flip(*windows[0]);
    const auto leave = [&] { LeaveScreen(NavigationScreen(), BrowserResult::Exit); };

    DialogScript script;
    script.Press<CNoticeBox>(IDNO).Press<CNoticeBox>(IDCANCEL);
    leave();
    QTest::qWait(300);
    EXPECT_FALSE(ended);
    EXPECT_EQ(FileWindows().size(), 2u) << "nothing is discarded before all is settled";

    script.Press<CNoticeBox>(IDNO).Press<CNoticeBox>(IDNO);
    leave();
    EXPECT_TRUE(WaitUntil([&] { return ended; }));
}

TEST_F(UnsavedWork, GetsFilesOfItsOwnWhenNobodyIsThere) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("plate.lbsi");
    QFile::copy(QDir(samples->path()).entryInfoList({"*.lbsi"})[0].filePath(), path);
    for (int i = 0; i < 2; ++i)
        Flip(*Open(path));
    const QStringList files = SaveUnattended();
    CloseAll();
    ASSERT_EQ(files.size(), 2);
    EXPECT_NE(files[0], files[1]);
    for (const QString& file : files) {
        EXPECT_EQ(QFileInfo(file).path(), folder.path());
        EXPECT_TRUE(Open(file));
    }
}

} // namespace
