#include "foundation/text.h"
#include "ui/base_dialog.h"
#include "ui/buttons.h"
#include "ui/menu_bar.h"

#include <QLineEdit>
#include <QMenuBar>
#include <QTest>

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <xcb/xproto.h>

using testing::ElementsAre;

namespace {

struct Listener : MessageTarget {
    std::vector<std::pair<MessageId, int>> Heard;
    std::vector<int> Keys() const {
        std::vector<int> keys;
        for (const auto& [id, code] : Heard)
            if (id == MessageId::InstrumentKey)
                keys.push_back(code);
        return keys;
    }
    intptr_t OnMessage(const Message& message) override {
        Heard.emplace_back(message.id, message.code);
        return 0;
    }
};

/// Sees which keys reach the focused control.
struct Focused : QWidget {
    using QWidget::QWidget;
    QList<int> Pressed;
    void keyPressEvent(QKeyEvent* event) override { Pressed << event->key(); }
};

class KeyTarget : public testing::Test {
protected:
    KeyTarget() : router(qApp) {
        control.setFocusPolicy(Qt::StrongFocus);
        window.show();
        control.setFocus();
        QCoreApplication::processEvents(); // a change of the active program forgets held keys
    }
    KeyRouter router;
    QWidget window;
    Focused control{&window};
    Listener screen;
};

constexpr auto KeyMessage = MessageId::InstrumentKey;

/// Without Qt's mark of a repeat, and without its time, as while a screen reader listens.
void Stroke(KeyRouter& router, QWidget& focused, QEvent::Type type, Qt::Key key, uint32_t time) {
    xcb_key_press_event_t native{};
    native.response_type = type == QEvent::KeyPress ? XCB_KEY_PRESS : XCB_KEY_RELEASE;
    native.detail = uint8_t(key);
    native.time = time;
    router.nativeEventFilter("xcb_generic_event_t", &native, nullptr);
    QKeyEvent event(type, key, {}, native.detail, 0, native.state);
    QApplication::sendEvent(&focused, &event);
}

} // namespace

TEST_F(KeyTarget, KeysBecomeInstrumentKeysWhenReleased) {
    KeyTargetScope keys(&window, &screen);
    const std::pair<Qt::Key, int> table[] = {
        {Qt::Key_F1, 1},      {Qt::Key_F12, 12},    {Qt::Key_Left, 13},
        {Qt::Key_Up, 14},     {Qt::Key_Right, 15},  {Qt::Key_Down, 16},
        {Qt::Key_Escape, 17}, {Qt::Key_Return, 18}, {Qt::Key_Enter, 18}};
    for (const auto& [key, code] : table) {
        screen.Heard.clear();
        QTest::keyPress(&control, key);
        EXPECT_TRUE(screen.Heard.empty());
        QTest::keyRelease(&control, key);
        EXPECT_THAT(screen.Keys(), ElementsAre(code));
    }
    // Letters, function keys, left and right are for the control as well.
    QTest::keyClick(&control, Qt::Key_A);
    EXPECT_EQ(control.Pressed,
              QList<int>({Qt::Key_F1, Qt::Key_F12, Qt::Key_Left, Qt::Key_Right, Qt::Key_A}));
}

TEST_F(KeyTarget, OptionsDecideAboutArrowsAndControls) {
    KeyTargetScope keys(&window, &screen,
                        {.ArrowsOnPress = true,
                         .ArrowReleases = true,
                         .ArrowCapture = true,
                         .EscEnterCapture = false});
    QTest::keyPress(&control, Qt::Key_Left);
    QCoreApplication::processEvents();
    EXPECT_THAT(screen.Keys(), ElementsAre(13));
    QTest::keyRelease(&control, Qt::Key_Left);
    EXPECT_THAT(screen.Keys(), ElementsAre(13));
    EXPECT_EQ(screen.Heard.back(), std::pair(MessageId::ArrowReleased, 13));
    QTest::keyClick(&control, Qt::Key_Escape);
    EXPECT_EQ(control.Pressed, QList<int>{Qt::Key_Escape});
}

TEST_F(KeyTarget, HeldF10GivesOtherKeysAnotherMeaning) {
    KeyTargetScope keys(&window, &screen);
    QTest::keyPress(&control, Qt::Key_F10);
    QTest::keyClick(&control, Qt::Key_F5);
    QTest::keyClick(&control, Qt::Key_Left);
    QTest::keyRelease(&control, Qt::Key_F10);
    EXPECT_EQ(screen.Heard, (decltype(screen.Heard){{MessageId::F10Key, 5}}));
    QTest::keyClick(&control, Qt::Key_F10);
    EXPECT_THAT(screen.Keys(), ElementsAre(10));
}

TEST_F(KeyTarget, F10IsNotHeldBeyondTheDialogThatSwallowsItsRelease) {
    KeyTargetScope keys(&window, &screen);
    window.show();
    QTest::keyPress(&control, Qt::Key_F10);
    QWidget dialog(&window, Qt::Dialog);
    dialog.setWindowModality(Qt::WindowModal);
    dialog.show();
    dialog.hide();
    QTest::keyClick(&control, Qt::Key_F5);
    EXPECT_THAT(screen.Keys(), ElementsAre(5));
}

TEST_F(KeyTarget, BorrowedKeysGoBackInAnyOrder) {
    Listener popup, keypad;
    KeyTargetScope keys(&window, &screen);
    auto first = std::make_unique<KeyTargetScope>(&window, &popup);
    auto second = std::make_unique<KeyTargetScope>(&window, &keypad);
    QTest::keyClick(&control, Qt::Key_F1);
    first.reset();
    QTest::keyClick(&control, Qt::Key_F2);
    second.reset();
    QTest::keyClick(&control, Qt::Key_F3);
    EXPECT_THAT(keypad.Keys(), ElementsAre(1, 2));
    EXPECT_THAT(popup.Keys(), ElementsAre());
    EXPECT_THAT(screen.Keys(), ElementsAre(3));
}

TEST_F(KeyTarget, AnotherWindowHasItsOwnTarget) {
    QWidget other;
    other.show();
    Listener otherScreen;
    KeyTargetScope keys(&window, &screen), otherKeys(&other, &otherScreen);
    QTest::keyClick(&control, Qt::Key_F1);
    QTest::keyClick(&other, Qt::Key_F2);
    EXPECT_THAT(screen.Keys(), ElementsAre(1));
    EXPECT_THAT(otherScreen.Keys(), ElementsAre(2));
}

TEST_F(KeyTarget, ReleaseOfAKeyThatClosedABoxReachesNobody) {
    KeyTargetScope keys(&window, &screen);
    {
        QDialog box(&window);
        box.setModal(true);
        box.show();
        QTest::keyPress(&box, Qt::Key_Return); // untouched: the box did not take the keys
    }
    QTest::keyRelease(&control, Qt::Key_Return);
    EXPECT_TRUE(screen.Heard.empty());

    // The same for a popup that took the keys and closed while one was down.
    Listener popup;
    {
        KeyTargetScope borrowed(&window, &popup);
        QTest::keyPress(&control, Qt::Key_Escape);
    }
    KeyTargetScope next(&window, &popup);
    QTest::keyRelease(&control, Qt::Key_Escape);
    EXPECT_TRUE(popup.Heard.empty());
}

TEST_F(KeyTarget, ModalDialogThatDidNotTakeTheKeysWorksAsUsual) {
    KeyTargetScope keys(&window, &screen, {.ArrowCapture = true});
    QDialog dialog(&window);
    QLineEdit edit(QStringLiteral("12"), &dialog);
    dialog.setModal(true);
    dialog.show();
    QTest::keyClick(&edit, Qt::Key_Left);
    QTest::keyClick(&edit, Qt::Key_X);
    EXPECT_EQ(edit.text(), QStringLiteral("1x2"));
    QTest::keyClick(&edit, Qt::Key_Escape);
    EXPECT_FALSE(dialog.isVisible());
    EXPECT_TRUE(screen.Heard.empty());
}

TEST_F(KeyTarget, AMenuBarIsUsedWithItsKeys) {
    struct : QMenuBar {
        QList<int> Pressed;
        void keyPressEvent(QKeyEvent* event) override { Pressed << event->key(); }
    } bar;
    bar.setParent(&window);
    bar.show();
    KeyTargetScope keys(&window, &screen, {.ArrowCapture = true});
    const QList<int> all = {Qt::Key_Down, Qt::Key_Return, Qt::Key_Escape};
    for (const int key : all)
        QTest::keyClick(&bar, Qt::Key(key));
    EXPECT_EQ(bar.Pressed, all);
    EXPECT_TRUE(screen.Heard.empty());
}

TEST_F(KeyTarget, HeldKeyRepeats) {
    KeyTargetScope keys(&window, &screen);
    QKeyEvent press(QEvent::KeyPress, Qt::Key_Up, Qt::NoModifier);
    QKeyEvent again(QEvent::KeyPress, Qt::Key_Up, Qt::NoModifier, {}, true);
    QKeyEvent release(QEvent::KeyRelease, Qt::Key_Up, Qt::NoModifier);
    for (QKeyEvent* event : {&press, &again, &release})
        QCoreApplication::sendEvent(&control, event);
    EXPECT_THAT(screen.Heard,
                ElementsAre(std::pair(MessageId::KeyRepeat, 14), std::pair(KeyMessage, 14)));
}

TEST_F(KeyTarget, AHeldKeyEndsOnlyTheWindowInWhichItWentDown) {
    struct Closable : CBaseDialog {
        explicit Closable(bool takesKeys) : CBaseDialog({.Size = {100, 50}}) {
            AddControl(new CSmallButton, IDOK);
            if (takesKeys)
                TakeKeys();
            show();
        }
    };
    for (const Qt::Key key : {Qt::Key_Escape, Qt::Key_Return}) {
        for (const bool takesKeys : {false, true}) {
            Closable box(false), behind(takesKeys);
            QTest::keyPress(&box, key);
            EXPECT_FALSE(box.isVisible());
            for (const bool press : {false, true, false, true})
                QTest::simulateEvent(&behind, press, key, {}, {}, true);
            QTest::keyRelease(&behind, key);
            EXPECT_TRUE(behind.isVisible()) << key << ' ' << takesKeys;
            QTest::keyClick(&behind, key);
            EXPECT_FALSE(behind.isVisible());
        }
    }
}

TEST_F(KeyTarget, AMenuThatIsLeftWithEscGivesTheKeysBack) {
    const KeyTargetScope keys(&window, &screen);
    CMyMenuBar bar(&window);
    bar.SetMenu({{Text::NoText, 1, {{Text::NoText, 2}}}});
    bar.SetItemText(1, "File");
    bar.setGeometry(0, 0, 100, 30);
    bar.show();
    for (const bool hadFocus : {true, false}) {
        if (!hadFocus)
            control.clearFocus();
        screen.Heard.clear();
        QTest::mouseClick(&bar, Qt::LeftButton, {}, bar.actionGeometry(bar.actions()[0]).center());
        ASSERT_TRUE(QApplication::activePopupWidget());
        QTest::keyClick(window.windowHandle(), Qt::Key_Escape);
        QTest::keyClick(window.windowHandle(), Qt::Key_F12);
        QTest::keyClick(window.windowHandle(), Qt::Key_Escape);
        EXPECT_THAT(screen.Keys(), ElementsAre(12, 17));
        EXPECT_FALSE(bar.activeAction());
        EXPECT_EQ(window.focusWidget() == &control, hadFocus);
    }
}

TEST_F(KeyTarget, AHeldFunctionKeyCountsOnce) {
    KeyTargetScope keys(&window, &screen);
    uint32_t now = 0;
    const auto stroke = [&](Qt::Key key, QEvent::Type type) {
        Stroke(router, control, type, key, now);
    };
    const auto hold = [&](Qt::Key key) {
        now += 100;
        stroke(key, QEvent::KeyPress);
        for (int repeat = 0; repeat < 3; ++repeat) {
            now += 40;
            stroke(key, QEvent::KeyRelease);
            stroke(key, QEvent::KeyPress);
        }
    };
    const auto heard = [&](MessageId id, InstrumentKey key) {
        return std::ranges::count(screen.Heard, std::pair(id, int(key)));
    };
    for (const int times : {1, 2}) {
        hold(Qt::Key_F8);
        stroke(Qt::Key_F8, QEvent::KeyRelease);
        EXPECT_EQ(heard(KeyMessage, InstrumentKey::F8), times);
    }

    hold(Qt::Key_F10);
    hold(Qt::Key_F1);
    stroke(Qt::Key_F1, QEvent::KeyRelease);
    stroke(Qt::Key_F10, QEvent::KeyRelease);
    EXPECT_EQ(heard(MessageId::F10Key, InstrumentKey::F1), 1);
    EXPECT_EQ(heard(KeyMessage, InstrumentKey::F1), 0);
}

TEST_F(KeyTarget, RepeatsThatQtDoesNotMarkAreKnownByTheirTime) {
    CBaseDialog box({.Size = {100, 50}}), behind({.Size = {100, 50}});
    box.show();
    behind.show();
    const auto escape = [&](QWidget& focused, QEvent::Type type, uint32_t time) {
        Stroke(router, focused, type, Qt::Key_Escape, time);
    };
    escape(box, QEvent::KeyPress, 1000);
    for (const quint64 time : {1500u, 1540u}) {
        escape(behind, QEvent::KeyRelease, time);
        escape(behind, QEvent::KeyPress, time);
    }
    escape(behind, QEvent::KeyRelease, 1550);
    EXPECT_TRUE(behind.isVisible());
    escape(behind, QEvent::KeyPress, 1620);
    EXPECT_FALSE(behind.isVisible());
}
