#include "ui/buttons.h"
#include "ui/fitting_text.h"
#include "ui/theme.h"

#include <QPainter>
#include <QSignalSpy>
#include <QTest>

#include <gtest/gtest.h>

TEST(Buttons, HeldButtonCommandsAtOnceAndThenInStep) {
    CSmallButton button(QStringLiteral("+"));
    button.SetAutoRepeat(100);
    button.show();
    QSignalSpy commands(&button, &CHoldButton::Command);
    QSignalSpy ends(&button, &CHoldButton::RepeatEnd);

    QTest::mousePress(&button, Qt::LeftButton);
    EXPECT_EQ(commands.count(), 1);
    QTest::qWait(350);
    QTest::mouseRelease(&button, Qt::LeftButton);
    EXPECT_EQ(commands.count(), 4) << "the release is no command of its own";
    EXPECT_EQ(ends.count(), 1);
    QTest::qWait(150);
    EXPECT_EQ(commands.count(), 4);
}

TEST(Buttons, DisablingEndsTheRepeat) {
    CSmallButton button;
    button.SetAutoRepeat(20);
    button.show();
    QSignalSpy ends(&button, &CHoldButton::RepeatEnd);
    int commands = 0;
    QObject::connect(&button, &CHoldButton::Command, [&] {
        if (++commands == 3)
            button.setEnabled(false); // the parameter reached its limit
    });
    QTest::mousePress(&button, Qt::LeftButton);
    QTest::qWait(150);
    EXPECT_EQ(commands, 3);
    EXPECT_EQ(ends.count(), 1);
}

TEST(Buttons, WorkWithMouseAndKeyboard) {
    QWidget window;
    CSmallButton first(QStringLiteral("1"), &window), second(QStringLiteral("2"), &window);
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    QSignalSpy commands(&second, &CHoldButton::Command);

    QTest::mouseClick(&second, Qt::LeftButton);
    EXPECT_EQ(commands.count(), 1);
    EXPECT_FALSE(second.hasFocus()) << "a touch must not take the focus from an edit";

    first.setFocus(Qt::TabFocusReason);
    QTest::keyClick(&first, Qt::Key_Tab);
    ASSERT_TRUE(second.hasFocus());
    QTest::keyClick(&second, Qt::Key_Space);
    QTest::keyClick(&second, Qt::Key_Return);
    EXPECT_EQ(commands.count(), 3);
}

TEST(Buttons, ScrollButtonGoesFromLinesToPages) {
    CScrollButton button(Qt::DownArrow);
    button.setEnabled(true);
    button.SetAutoRepeat(5);
    button.show();
    std::vector<ScrollCode> codes;
    QObject::connect(&button, &CScrollButton::Scroll,
                     [&](ScrollCode code) { codes.push_back(code); });
    QTest::mousePress(&button, Qt::LeftButton);
    EXPECT_TRUE(QTest::qWaitFor([&] { return codes.size() >= 13; }, 30000));
    QTest::mouseRelease(&button, Qt::LeftButton);
    EXPECT_EQ(codes[10], ScrollCode::LineForward);
    EXPECT_EQ(codes[11], ScrollCode::PageForward);
    codes.clear();
    QTest::mouseClick(&button, Qt::LeftButton);
    EXPECT_EQ(codes, std::vector{ScrollCode::LineForward});
}

TEST(Buttons, ButtonsThatStandTogetherShareAFontSize) {
    CSmallButton save(QStringLiteral("OK")), cancel(QStringLiteral("Einstellungen verwerfen"));
    for (CSmallButton* button : {&save, &cancel})
        button->resize(100, 30);
    const int before = save.sizeHint().height();
    CSmallButton::SetCommonFontSize({&save, &cancel}, 12);
    EXPECT_EQ(save.sizeHint().height(), cancel.sizeHint().height());
    CSmallButton::SetCommonFontSize({&save}, 12);
    EXPECT_GT(save.sizeHint().height(), cancel.sizeHint().height());
    EXPECT_GT(before, 0);
}

TEST(FittingText, IsWholeInABoxOfItsWidthAtAnySize) {
    const QFont font = UiFont(12, QFont::Bold, 2);
    for (const QString& text : {QStringLiteral("Back"), QStringLiteral("Encoder")}) {
        const QRect box(40, 10, QFontMetrics(font).horizontalAdvance(text), 20);
        const auto draw = [&](double zoom, const QRect& into) {
            QImage image(400, 100, QImage::Format_RGB32);
            image.fill(Qt::white);
            QPainter painter(&image);
            painter.scale(zoom, zoom);
            painter.setFont(font);
            DrawFittingText(painter, into, text);
            return image;
        };
        for (const double zoom : {1.0, 1.2, 1.5, 1.8, 2.0, 2.5})
            EXPECT_EQ(draw(zoom, box), draw(zoom, box.adjusted(-20, 0, 20, 0))) << zoom;
    }
}
