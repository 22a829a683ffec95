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
    void DrawContents(QPainter& painter) override {
        ++Paints;
        Shown = Data;
        painter.drawImage(0, 0, Pixels());
    }
    void InitPalette(std::span<QRgb> colors) override { colors[7] = Color; }
    QRgb Color = qRgb(10, 200, 30);
    using CCtlT_Base::FillByte;
    using CCtlT_Base::Pixels;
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
    EXPECT_TRUE(QTest::qWaitFor([&] { return control.Shown == control.Data; }, 1000));
    EXPECT_EQ(control.Paints, 2);
}

TEST(ControlBase, PixelsFollowSizeAndPalette) {
    Control control;
    control.FillByte = 7;
    EXPECT_EQ(control.Pixels().size(), QSize(100, 50)) << "inside a border of 2 pixels";
    EXPECT_EQ(control.DrawToBitmap().toImage().pixel(50, 25), qRgb(0, 0, 0));
    control.resize(64, 64);
    EXPECT_EQ(control.DrawToBitmap().toImage().pixel(30, 30), control.Color);
    control.Color = qRgb(1, 2, 3);
    Send(&control, {MessageId::PaletteChanged});
    EXPECT_EQ(control.DrawToBitmap().toImage().pixel(30, 30), control.Color);
}
