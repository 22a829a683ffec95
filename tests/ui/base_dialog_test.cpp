#include "ui/base_dialog.h"
#include "ui/buttons.h"
#include "ui/dialog_frame.h"
#include "ui/fitting_text.h"
#include "ui/screen.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QLabel>
#include <QScreen>
#include <QTest>
#include <QTimer>
#include <QWindow>

#include <gtest/gtest.h>

namespace {

constexpr ControlLayout Controls[] = {
    {.Id = 7, .Factory = Make<QLabel>, .Place = {10, 8, 40, 16}},
    {.Id = IDOK, .Factory = Make<CSmallButton>, .Place = {10, 40, 40, 16}},
    {.Id = IDCANCEL, .Factory = Make<CSmallButton>, .Place = {60, 40, 40, 16}},
};

struct Dialog : CDialogNC {
    explicit Dialog(QWidget* parent = nullptr)
        : CDialogNC({.Size = {200, 80}, .Controls = Controls}, parent) {}
    QStringList Calls;
    bool EndAtOnce = false;
    void OnInitDialog() override {
        Calls << QStringLiteral("init");
        TakeKeys();
        if (EndAtOnce)
            EndDialog(77);
    }
    void OnSize(const QSize& size) override {
        Calls << QStringLiteral("size %1x%2").arg(size.width()).arg(size.height());
    }
    void OnKey(InstrumentKey key) override {
        if (key == InstrumentKey::Escape)
            OnCommand(IDCANCEL);
    }
};

} // namespace

TEST(BaseDialog, MakesItsControlsFromTheLayout) {
    Dialog dialog;
    EXPECT_EQ(dialog.Control<QLabel>(7).geometry(), QRect(15, 13, 60, 26));
    EXPECT_EQ(dialog.FindControl(8), nullptr);
    EXPECT_EQ(dialog.ClientRect().size(), QSize(300, 130));
}

TEST(BaseDialog, InitialisesOnceBeforeItIsShown) {
    Dialog dialog;
    dialog.ResizeClient({320, 100});
    dialog.show();
    dialog.hide();
    dialog.show();
    EXPECT_EQ(dialog.Calls, QStringList({QStringLiteral("init"), QStringLiteral("size 320x100")}));
    dialog.ResizeClient({330, 100});
    EXPECT_EQ(dialog.Calls.back(), QStringLiteral("size 330x100"));
}

TEST(BaseDialog, GrowsWithTheWindowThatItBelongsTo) {
    QWidget owner;
    owner.setGeometry(-400, -350, 1600, 1500); // its middle is on the desktop
    ZoomControls(owner, QSize(800, 600));      // twice as wide, and more than twice as high
    Dialog dialog(&owner);
    auto& label = dialog.Control<QLabel>(7);
    label.setFont(UiFont(9)); // 12 pixels
    dialog.SetResizable(false);
    dialog.CentreWindow();
    const QPoint middle = dialog.geometry().center();
    dialog.show();

    EXPECT_EQ(dialog.Client()->size(), QSize(600, 260));
    EXPECT_LE((dialog.geometry().center() - middle).manhattanLength(), 2);
    EXPECT_EQ(dialog.ClientRect().size(), QSize(300, 130)) << "as in the design";
    EXPECT_EQ(dialog.Calls.back(), QStringLiteral("size 300x130"));
    EXPECT_EQ(label.geometry(), QRect(30, 26, 120, 52));
    EXPECT_EQ(label.font().pixelSize(), 24);
    dialog.PlaceControl(7, {0, 0, 100, 20});
    EXPECT_EQ(label.geometry(), QRect(0, 0, 200, 40));
    dialog.SetResizable(true);
    dialog.ResizeClient({200, 100});
    EXPECT_EQ(dialog.Client()->size(), QSize(400, 200));
}

/// Of 800 x 600, as most screens are designed, on the 800 x 800 of Qt's offscreen display.
TEST(BaseDialog, NoWindowIsLargerThanItsDisplay) {
    const QSize display = qApp->primaryScreen()->availableSize();
    struct Screen : Dialog {
        using CBaseDialog::Growth;
        Screen(Growth growth, const QSize& design) {
            SetGrowth(growth);
            SetSizeLimits(design);
            resize(design);
        }
    };
    const QSize design = display * 1.25;
    Screen screen(Screen::Growth::WithWindow, design);
    screen.show();
    screen.resize(display);
    EXPECT_EQ(screen.size(), display);
    EXPECT_NEAR(screen.ClientRect().height(), design.height() - 31, 2) << "all in it has shrunk";

    Dialog dialog;
    dialog.ResizeClient(design - QSize(12, 31));
    dialog.SetResizable(false);
    dialog.show();
    EXPECT_EQ(dialog.size(), dialog.size().boundedTo(display));
    EXPECT_EQ(dialog.ClientRect().size(), design - QSize(12, 31));
    EXPECT_LT(dialog.Client()->width(), design.width() - 12);
}

TEST(BaseDialog, ItsFrameGrowsWithIt) {
    QWidget owner;
    owner.resize(1600, 1200);
    ZoomControls(owner, QSize(800, 600));
    Dialog dialog(&owner);
    dialog.show();
    EXPECT_EQ(dialog.Client()->geometry().topLeft(), QPoint(12, 50));
    EXPECT_EQ(dialog.Client()->size(), QSize(600, 260));
}

TEST(BaseDialog, ATaskBarReadsTheNameOfItsFileFirst) {
    struct Screen : Dialog, IScreen {
        Screen() { ChooseNextFile("/scans/wall 3.lbsi"); }
    } screen;
    screen.setWindowTitle("/scans/wall 3.lbsi");
    screen.show();
    EXPECT_EQ(screen.windowHandle()->title(), "wall 3.lbsi — /scans/");
    for (const auto& [title, told] :
         {std::pair{"/scans/wall 3.lbsi - Channel: 1/2", "wall 3.lbsi - Channel: 1/2 — /scans/"},
          {"XY C-ScanPP wall 3.lbsi", "wall 3.lbsi — XY C-ScanPP"},
          {"B-Scan", "B-Scan"}}) {
        screen.setWindowTitle(title);
        EXPECT_EQ(screen.windowHandle()->title(), told);
        EXPECT_EQ(screen.windowTitle(), title);
    }
}

TEST(BaseDialog, StandsInTheMiddleOfItsOwnerAndOnTheDesktop) {
    const QRect desktop = qApp->primaryScreen()->availableVirtualGeometry();
    QWidget owner;
    owner.resize(500, 400);
    const QRect places[] = {{desktop.topLeft() + QPoint(50, 50), owner.size()},
                            {desktop.bottomRight() - QPoint(60, 60), owner.size()}};
    for (const QRect& place : places) {
        owner.setGeometry(place);
        CDialogNC dialog({.Size = {100, 40}}, &owner);
        dialog.show();
        QRect middle({}, dialog.size());
        middle.moveCenter(place.center());
        EXPECT_EQ(dialog.geometry() == middle, desktop.contains(middle));
        EXPECT_EQ(dialog.geometry(), dialog.geometry() & desktop);
    }
}

TEST(BaseDialog, RunsModallyAndGivesTheKeysBack) {
    KeyRouter router(qApp);
    QWidget window;
    window.show();
    struct : MessageTarget {
        intptr_t OnMessage(const Message&) override { return 0; }
    } screen;
    KeyTargetScope keys(&window, &screen);

    const std::pair<std::function<void(Dialog&)>, int> endings[] = {
        {[](Dialog& d) { QTest::mouseClick(d.FindControl(IDOK), Qt::LeftButton); }, IDOK},
        {[](Dialog& d) { QTest::mouseClick(d.FindControl(IDCANCEL), Qt::LeftButton); }, IDCANCEL},
        {[](Dialog& d) { QTest::keyClick(&d, Qt::Key_Escape); }, IDCANCEL},
        {[](Dialog& d) { d.close(); }, IDCANCEL},
        {[](Dialog& d) { d.EndDialog(42); }, 42},
    };
    for (const auto& [end, result] : endings) {
        Dialog dialog(&window);
        QTimer::singleShot(0, &dialog, [&, &end = end] {
            EXPECT_EQ(KeyTargetOf(&window), TargetRef(&dialog));
            EXPECT_EQ(dialog.windowModality(), Qt::WindowModal);
            end(dialog);
        });
        EXPECT_EQ(dialog.DoModal(), result);
        EXPECT_EQ(KeyTargetOf(&window), TargetRef(&screen));
    }
    Dialog dialog(&window);
    dialog.EndAtOnce = true;
    EXPECT_EQ(dialog.DoModal(), 77) << "a dialog may end before it was shown";
}

TEST(BaseDialog, KeepsItsLimits) {
    Dialog dialog;
    dialog.SetSizeLimits({500, 100}, {400, 300});
    dialog.show();
    dialog.MoveWindow({10, 10, 600, 50});
    EXPECT_EQ(dialog.size(), QSize(400, 100)) << "the largest wins over the smallest";

    dialog.SetResizable(false);
    dialog.MoveWindow({50, 50, 400, 200});
    EXPECT_EQ(dialog.geometry(), QRect(10, 10, 400, 100));
}

TEST(BaseDialog, DraggedEdgeStopsAtTheLimitAndTheOtherStays) {
    Dialog dialog;
    dialog.SetSizeLimits({300, 100});
    dialog.MoveWindow({200, 100, 350, 200});
    dialog.show();
    QWidget* frame = dialog.findChild<DialogFrame*>();
    const auto drag = [&](QPoint from, QPoint by) {
        QTest::mousePress(frame, Qt::LeftButton, {}, from);
        QTest::mouseMove(frame, from + by);
        QTest::mouseRelease(frame, Qt::LeftButton, {}, from + by);
    };
    drag({2, 100}, {100, 0}); // the left edge, far to the right
    EXPECT_EQ(dialog.geometry(), QRect(250, 100, 300, 200));
    drag({100, 15}, {-30, 20}); // the caption
    EXPECT_EQ(dialog.pos(), QPoint(220, 120));
    drag({100, 15}, {2, 1}); // a click of an unsteady hand
    EXPECT_EQ(dialog.pos(), QPoint(220, 120));
}

TEST(BaseDialog, ChildWindowIsAPartOfItsParent) {
    struct Panel : CBaseDialog {
        explicit Panel(QWidget* parent)
            : CBaseDialog({.Size = {40, 40}, .Frame = DialogLayout::ChildWindow}, parent) {}
    };
    Dialog dialog;
    Panel panel(dialog.Client());
    panel.move(20, 30);
    Panel unplaced(dialog.Client());
    dialog.show();
    EXPECT_FALSE(panel.isWindow());
    EXPECT_EQ(panel.pos(), QPoint(20, 30));
    EXPECT_EQ(unplaced.pos(), QPoint(0, 0));
    EXPECT_TRUE(panel.isVisible());

    QTest::keyClick(&panel, Qt::Key_Escape);
    EXPECT_FALSE(dialog.isVisible()) << "Esc closes the dialog, not the panel alone";
    dialog.show();
    EXPECT_TRUE(panel.isVisible());
}

TEST(Caption, ALongPathKeepsTheNameOfItsFile) {
    const QFontMetrics metrics{QFont()};
    const QString name = "Tank 12 - shell plate 4, line 1.lbsi";
    const QString path = "/media" + QStringLiteral("/folder").repeated(30) + u'/' + name;
    for (const int room : {1, 100, 400}) {
        const int width = metrics.horizontalAdvance(name) + room;
        const QString shown = FittingPath(metrics, path, width);
        EXPECT_TRUE(shown.endsWith(name)) << shown.toStdString();
        EXPECT_EQ(shown.startsWith("/me"), room > 1);
        EXPECT_LE(metrics.horizontalAdvance(shown), width + 1);
    }
}
