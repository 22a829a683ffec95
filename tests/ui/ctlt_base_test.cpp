#include "ui/ctlt_base.h"

#include <QPainter>
#include <QTest>

#include <gtest/gtest.h>

namespace {
struct Control : CCtlT_Base {
    Control() : CCtlT_Base(nullptr, QStringLiteral("Sample")) {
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
    using CCtlT_Base::BackgroundColor;
    using CCtlT_Base::Canvas;
    using CCtlT_Base::CreateCanvas;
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

TEST(ControlBase, CanvasIsAtLeastAsLargeAsTheContents) {
    Control control;
    EXPECT_FALSE(control.CreateCanvas(500, 49));
    EXPECT_FALSE(control.CreateCanvas(100'000, 100'000));
    ASSERT_TRUE(control.CreateCanvas(500, 50));
    control.Canvas().fill(9);
    ASSERT_TRUE(control.CreateCanvas(500, 50));
    EXPECT_EQ(control.Canvas().pixelIndex(499, 49), 9);
    EXPECT_FALSE(control.CreateCanvas(10, 10));
    EXPECT_EQ(control.Canvas().width(), 500);
}

TEST(ControlBase, KeepsItsSettingsInAFile) {
    Control control;
    control.BackgroundColor = QColor(1, 2, 3);
    control.RedrawRate = 25;
    control.MinRedrawInterval = 40;
    FileWriter file;
    ASSERT_EQ(control.StoreToFile(file), ArchiveResult::Ok);
    const char16_t* names[] = {u"CCtlT_Base", u"Sample"};
    QByteArray expected;
    const auto text = [&](const char16_t* name) {
        const QString string = QString::fromUtf16(name);
        expected += QByteArray("\xFF\xFE\xFF") + char(string.size());
        expected.append(reinterpret_cast<const char*>(string.utf16()), string.size() * 2);
    };
    const auto number = [&](int32_t value) {
        expected.append(reinterpret_cast<const char*>(&value), 4);
    };
    text(names[0]);
    for (const int32_t value : {1, 0x030201, 25, 40, 1, 1, 1})
        number(value);
    text(names[1]);
    EXPECT_EQ(file.Bytes().toHex(' '), expected.toHex(' '));

    Control loaded;
    FileReader reader(file.Bytes());
    EXPECT_EQ(loaded.LoadFromFile(reader), ArchiveResult::Ok);
    EXPECT_EQ(loaded.MinRedrawInterval, 40);
    EXPECT_EQ(loaded.BackgroundColor, QColor(1, 2, 3));
}
