#include "devtools/careless/work_watch.h"
#include "support/dialog_script.h"
#include "support/wait_until.h"
#include "ui/file_dialog.h"
#include "ui/message_box.h"
#include "ui/notice_box.h"
#include "ui/progress.h"
#include "ui/unattended.h"
#include "ui/unsaved_work.h"

#include <QSemaphore>
#include <QTemporaryDir>

namespace {

template <class Base>
struct Holder : Base, IUnsavedWork {
    using Base::Base;
    QString SaveQuestion() const override { return Question; }
    void SaveWork(std::function<void()>) override {}
    QString Question;
};

/// A large one finds no room on any disk.
template <class Base>
struct Scan : Holder<Base> {
    Scan(QWidget* parent, const QString& folder, bool isLarge)
        : Holder<Base>(parent), Folder(folder), IsLarge(isLarge) {
        this->Question = QStringLiteral("Save?");
    }
    void SaveWork(std::function<void()>) override {
        const QString path = *ShowSaveFileDialog(
            this, {.Folder = Folder, .Kinds = {{"Scans", "scan"}}, .Prefix = "S"});
        if (IsLarge)
            TellFailure(this, "Not saved", path, "No room");
        else
            EXPECT_TRUE(QFile(path).open(QIODevice::WriteOnly));
    }
    QString Folder;
    bool IsLarge;
};

} // namespace

TEST(UnsavedWork, OfAWindowIsNotTakenForLostBecauseThatOfAnotherIs) {
    const QTemporaryDir folder;
    Scan<QWidget> window(nullptr, folder.path(), false);
    const Scan<QDialog> dialog(&window, folder.path(), true); // is saved first
    const QStringList files = SaveUnattended();
    ASSERT_EQ(files.size(), 2);
    EXPECT_FALSE(QFile::exists(files[0]));
    EXPECT_EQ(QFileInfo(files[1]).path(), folder.path());
}

/// The display may have gone: who paints then, on Wayland, ends the process.
TEST(UnsavedWork, IsSavedWithoutPainting) {
    struct Window : Holder<QWidget> {
        void SaveWork(std::function<void()>) override {
            IsSaved = true;
            repaint();
        }
        void paintEvent(QPaintEvent*) override { (IsSaved ? PaintsAfter : PaintsBefore) = true; }
        bool IsSaved = false, PaintsBefore = false, PaintsAfter = false;
    } window;
    window.Question = "Save?";
    window.show();
    ASSERT_TRUE(WaitUntil([&] { return window.PaintsBefore; }));
    SaveUnattended();
    EXPECT_TRUE(window.IsSaved);
    EXPECT_FALSE(window.PaintsAfter);
}

/// The system gives a program little time to end.
TEST(UnsavedWork, IsSavedBesideASaveToASlowDrive) {
    struct List : Holder<QDialog> {
        using Holder::Holder;
        void SaveWork(std::function<void()>) override {
            Work.Start(
                this, {}, [](JobContext&) {}, [this](std::future<void>&) { Question.clear(); });
        }
        void done(int result) override {
            Work.Abandon();
            QDialog::done(result);
        }
        ProgressJob Work;
    };
    QWidget window;
    List list(&window);
    list.Question = QStringLiteral("Save?");
    QSemaphore others;
    bool waitedForNobody = false;
    list.Work.Start(
        &list, {.File = "slow"}, [&](JobContext&) { waitedForNobody = others.tryAcquire(1, 5000); },
        [](std::future<void>&) {});
    SaveUnattended();
    EXPECT_FALSE(HasUnsavedWork(&list));
    others.release();
    list.Work.Abandon();
    EXPECT_TRUE(waitedForNobody);
}

TEST(UnsavedWork, IsAskedAboutAlsoBelowADialogThatHoldsNone) {
    Holder<QWidget> window;
    window.Question = QStringLiteral("Save?");
    window.show();
    Holder<QDialog> idle(&window);
    idle.setModal(true);
    idle.show();
    DialogScript script;
    script.Press<CNoticeBox>(IDNO);
    bool closed = false;
    BeforeLoss(&window, [&] { closed = true; });
    EXPECT_TRUE(WaitUntil([&] { return closed; }, 5000));
    EXPECT_FALSE(idle.isVisible());
}

/// Else the careless operator fails without a fault.
TEST(UnsavedWork, IsWatchedAlsoBelowADialogThatHoldsNone) {
    for (const bool asks : {true, false}) {
        const QPointer window = new Holder<QWidget>;
        window->Question = QStringLiteral("Save?");
        window->show();
        WorkWatch watch;
        EXPECT_EQ(watch.FindLoss(), QString());
        auto* idle = new Holder<QDialog>(window);
        idle->setModal(true);
        idle->show();
        DialogScript script;
        if (asks) {
            script.In<CNoticeBox>([&](CNoticeBox& box) {
                watch.SeeQuestions();
                box.Control<QAbstractButton>(IDNO).click();
            });
            BeforeLoss(window, [&] { delete window; });
            EXPECT_TRUE(WaitUntil([&] { return !window; }, 5000));
        } else {
            delete window;
        }
        EXPECT_EQ(watch.FindLoss().isEmpty(), asks);
    }
}
