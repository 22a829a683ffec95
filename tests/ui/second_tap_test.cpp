#include "ui/buttons.h"
#include "ui/second_tap.h"

#include <QApplication>
#include <QMouseEvent>
#include <QWindow>

#include <gtest/gtest.h>

static void Tap(QWidget& window, int x, int time) {
    const QPointF place(x, 30);
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
        QMouseEvent event(type, place, window.mapToGlobal(place), Qt::LeftButton,
                          type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, {});
        event.setTimestamp(quint64(time));
        QApplication::sendEvent(window.windowHandle(), &event);
    }
}

TEST(SecondTap, DoesNotPressWhatHasComeUnderTheFinger) {
    struct Case {
        bool OtherWindow;
        int Later, Aside;
        bool Counts;
    };
    for (const Case& c : {Case{true, 150, 5, false}, Case{true, 900, 5, true},
                          Case{true, 150, 100, true}, Case{false, 150, 5, true}}) {
        const SecondTapFilter filter(qApp);
        CLargeButton first, next;
        int commands = 0;
        for (CLargeButton* button : {&first, &next}) {
            button->setGeometry(50, 50, 300, 60);
            button->show();
            QObject::connect(button, &CHoldButton::Command, [&] { ++commands; });
        }
        Tap(first, 20, 1000);
        Tap(c.OtherWindow ? next : first, 20 + c.Aside, 1000 + c.Later);
        EXPECT_EQ(commands, 1 + c.Counts) << c.OtherWindow << ' ' << c.Later << ' ' << c.Aside;
        Tap(next, 20, 5000);
        EXPECT_EQ(commands, 2 + c.Counts);
    }
}

TEST(SecondTap, DoesNotPressWhatAPanelHasUncovered) {
    const SecondTapFilter filter(qApp);
    QWidget screen;
    CSmallButton next(&screen), close(&screen);
    int commands = 0;
    next.setGeometry(0, 0, 100, 60);
    close.setGeometry(next.geometry());
    QObject::connect(&next, &CHoldButton::Command, [&] { ++commands; });
    QObject::connect(&close, &CHoldButton::Command, &close, &QWidget::hide);
    screen.show();
    Tap(screen, 20, 1000);
    Tap(screen, 20, 1150);
    EXPECT_TRUE(close.isHidden());
    EXPECT_EQ(commands, 0);
    Tap(screen, 20, 2000);
    Tap(screen, 20, 2150);
    EXPECT_EQ(commands, 2);
}
