#include "support/box_reader.h"
#include "ui/buttons.h"
#include "ui/message_box.h"
#include "ui/modal.h"
#include "ui/progress.h"
#include "ui/screen.h"

#include <QSignalSpy>
#include <QTest>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

constexpr ControlLayout OkWindowControls[] = {{IDOK, Make<CSmallButton>, {0, 0, 50, 20}}};

struct OkWindow : CBaseDialog {
    explicit OkWindow(QWidget* parent = nullptr)
        : CBaseDialog({.Size = {200, 100}, .Controls = OkWindowControls}, parent) {}
    void ClickOk() { QTest::mouseClick(FindControl(IDOK), Qt::LeftButton); }
};

/// Runs inside the dialog that is begun next.
void Meanwhile(std::function<void()> action) {
    QTimer::singleShot(0, qApp, std::move(action));
}

} // namespace

TEST(Modal, ADialogBeneathALaterOneTakesNoAnswerAndRaisesIt) {
    OkWindow scan, browser, motor;
    for (OkWindow* window : {&scan, &browser, &motor})
        window->show();
    OkWindow save(&scan), settings(&browser);
    Meanwhile([&] {
        Meanwhile([&] {
            save.activateWindow();
            EXPECT_TRUE(QTest::qWaitForWindowActive(&save));
            save.ClickOk();
            QTest::keyClick(&save, Qt::Key_Return);
            save.close();
            EXPECT_TRUE(save.isVisible());
            EXPECT_TRUE(QTest::qWaitForWindowActive(&settings));

            QTest::mouseClick(motor.windowHandle(), Qt::LeftButton, {}, {10, 10});
            EXPECT_FALSE(motor.isVisible()) << "a window without a dialog stays usable";
            settings.ClickOk();
        });
        EXPECT_EQ(settings.DoModal(), IDOK);
        save.ClickOk();
    });
    EXPECT_EQ(save.DoModal(), IDOK);
}

TEST(Modal, ADialogKeepsTheKeysWhenItsOwnerIsActivated) {
    OkWindow scan;
    scan.show();
    OkWindow question(&scan);
    Meanwhile([&] {
        EXPECT_TRUE(QTest::qWaitForWindowActive(&question));
        const QSignalSpy changes(qApp, &QGuiApplication::focusWindowChanged);
        scan.activateWindow();
        EXPECT_TRUE(QTest::qWaitFor([&] { return !changes.isEmpty(); }));
        EXPECT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == &question; }));
        question.ClickOk();
    });
    EXPECT_EQ(question.DoModal(), IDOK);
}

/// As when an older file is replaced: some desktops hand the focus on to another window then.
TEST(Modal, AWindowThatGoesToWorkRightAfterItsDialogsKeepsTheKeys) {
    OkWindow browser, scan;
    browser.show();
    scan.show();
    OkWindow save(&scan), question(&save);
    Meanwhile([&] {
        Meanwhile([&] { question.ClickOk(); });
        EXPECT_EQ(question.DoModal(), IDOK);
        save.ClickOk();
    });
    EXPECT_EQ(save.DoModal(), IDOK);
    CProgressDlg display(&scan, {});
    display.ShowAfter(60'000);
    browser.activateWindow();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&browser));
    EXPECT_TRUE(QTest::qWaitFor([&] { return scan.isActiveWindow(); }));
}

TEST(Modal, AWindowOutlivesItsDialogsWhichEndInOrder) {
    const std::function<void(QWidget*)> ways[] = {[](QWidget* window) { window->deleteLater(); },
                                                  [](QWidget* window) { LeaveScreen(window, 0); }};
    for (const auto& leave : ways) {
        const QPointer<OkWindow> screen = new OkWindow;
        screen->setAttribute(Qt::WA_DeleteOnClose);
        screen->show();
        OkWindow other;
        other.show();
        std::vector<std::string> ended;
        Meanwhile([&] {
            Meanwhile([&] { leave(screen); });
            EXPECT_EQ(OkWindow(&other).DoModal(), IDCANCEL);
            ended.push_back("later");
        });
        // A question that has no way out, and another one after it.
        EXPECT_EQ(ModalMessageBox(screen, "?", MessageIcon::Question, MessageButtons::YesNo), IDNO);
        ended.push_back("own");
        EXPECT_EQ(OkWindow(screen).DoModal(), IDCANCEL);
        ASSERT_TRUE(screen);
        EXPECT_THAT(ended, ElementsAre("later", "own"));
        EXPECT_TRUE(QTest::qWaitFor([&] { return !screen; }));

        const BoxReader boxes;
        EXPECT_EQ(ModalMessageBox(&other, "Dialogs run again"), IDOK);
        EXPECT_EQ(boxes.Texts.size(), 1);
    }
}

TEST(Modal, EarlierDialogsOfOtherWindowsStayWhenAWindowGoes) {
    OkWindow scan, live;
    scan.show();
    live.show();
    OkWindow save(&scan);
    Meanwhile([&] {
        Meanwhile([&] { AfterDialogs(&live, [&] { save.ClickOk(); }); });
        EXPECT_EQ(OkWindow(&live).DoModal(), IDCANCEL);
    });
    EXPECT_EQ(save.DoModal(), IDOK);
}
