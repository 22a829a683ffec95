#include "ui/ctlt_base.h"

#include <QPainter>
#include <QTest>

#include <gtest/gtest.h>

namespace {
struct Control : CCtlT_Base {
    Control() {
        resize(104, 54);
        show();
        QCoreApplication::processEvents();
        Paints = 0;
    }
    int Paints = 0;
    int Data = 0, Shown = 0;
    void DrawContents(QPainter&) override {
        ++Paints;
        Shown = Data;
    }
};
} // namespace

TEST(ControlBase, RedrawPaintsBeforeItReturns) {
    Control control;
    control.Redraw();
    control.Redraw({0, 0, 5, 5});
    EXPECT_EQ(control.Paints, 2);
}

TEST(ControlBase, RedrawIsHeldToItsRateButTheLastDataIsShown) {
    Control control;
    control.MinRedrawInterval = 60;
    for (control.Data = 1; control.Data < 20; ++control.Data)
        control.Redraw();
    EXPECT_EQ(control.Paints, 1);
    EXPECT_EQ(control.Shown, 1);
    EXPECT_TRUE(QTest::qWaitFor([&] { return control.Shown == control.Data; }, 30000));
    EXPECT_EQ(control.Paints, 2);
}
