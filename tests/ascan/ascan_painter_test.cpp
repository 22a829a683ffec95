#include "ascan/ascan_painter.h"
#include "support/synthetic_ascan.h"

#include <QSignalSpy>
#include <QTest>

#include <gtest/gtest.h>

namespace {

/// A painter with an echo at 40 % of a range of 100 mm and gate A around it.
struct Painter {
    explicit Painter(DisplayMode display = DisplayMode::FullWave) {
        channel.SetParamValue(Param::Range, 100);
        channel.SetParamValue(Param::Gain, 40);
        channel.SetChoice(display);
        channel.SetParamValue(Param::aSwitch, 1);
        channel.SetGateA(30, 20, 50);
        ShowEchoes(channel, {{0.4, 0.8}}, 40);
        painter.AttachPulrec(&channel);
        painter.Render();
        painter.show();
    }
    QPoint At(double along, double level) {
        const QRect plot = view.ClientRect();
        return plot.topLeft() + QPoint(int(along * plot.width()), int((1 - level) * plot.height()));
    }
    void Drag(QPoint from, QPoint to) {
        QTest::mouseMove(&view, from);
        QTest::mousePress(&view, Qt::LeftButton, {}, from);
        QTest::mouseMove(&view, (from + to) / 2);
        QTest::mouseMove(&view, to);
        QTest::mouseRelease(&view, Qt::LeftButton, {}, to);
    }
    CPulrec channel;
    CAScanPainter painter;
    CCTL_AScanZ8M1& view = painter.View();
};

} // namespace

TEST(AScanPainter, HasTheFftMenuOnlyBelowASpectrum) {
    Painter p;
    CFFTMenu& menu = *p.painter.findChild<CFFTMenu*>();
    EXPECT_EQ(p.painter.size(), QSize(400, 210));
    EXPECT_FALSE(menu.isVisible());
    p.painter.SetDisplayMode(DisplayMode::Spectrum);
    EXPECT_EQ(p.painter.size(), QSize(400, 242));
    EXPECT_TRUE(menu.isVisible());

    QTest::mouseClick(menu.childAt(53, 18), Qt::LeftButton);
    menu.SetMarker(2.5F, 80, true);
    p.painter.SetDisplayMode(DisplayMode::RF);
    EXPECT_EQ(menu.Result(), CFFTMenu::Nothing);
    EXPECT_EQ(p.painter.size(), QSize(400, 210));
}

TEST(AScanPainter, PicksTheDistanceOfTwoFrequencies) {
    Painter p(DisplayMode::Spectrum);
    p.channel.SetParamValue(Param::LowFFT, 1);
    p.channel.SetParamValue(Param::HighFFT, 6);
    p.channel.UpdateFftLimits();
    p.painter.Render();
    CFFTMenu& menu = *p.painter.findChild<CFFTMenu*>();
    QTest::mouseClick(menu.childAt(89, 18), Qt::LeftButton);
    QTest::mouseMove(&p.view, p.At(0.7, 0.5));
    QTest::mouseClick(&p.view, Qt::LeftButton, {}, p.At(0.7, 0.5));
    QTest::mouseMove(&p.view, p.At(0.2, 0.5));
    QTest::mouseClick(&p.view, Qt::LeftButton, {}, p.At(0.2, 0.5));
    EXPECT_EQ(menu.Result(), CFFTMenu::Difference);
    EXPECT_NEAR(menu.Markers()[0].Frequency, 2, 0.05);
    EXPECT_NEAR(menu.Markers()[1].Frequency, 4.5, 0.05);
    // A hasty second click is part of the pick.
    QTest::mouseDClick(&p.view, Qt::LeftButton, {}, p.At(0.2, 0.5));
    EXPECT_FALSE(p.painter.IsEnlarged());
    const QImage marked = p.view.grab().toImage();
    QTest::mouseClick(menu.childAt(382, 18), Qt::LeftButton);
    EXPECT_NE(p.view.grab().toImage(), marked);

    // A click elsewhere ends a pick and does its own work, and the arrow keys are free again.
    CSmallButton other(&p.painter);
    QSignalSpy pressed(&other, &CSmallButton::Command);
    other.setGeometry(150, 205, 30, 30);
    other.show();
    QTest::mouseClick(menu.childAt(53, 18), Qt::LeftButton);
    ASSERT_TRUE(KeyTargetOf(&p.view));
    QTest::mouseClick(&other, Qt::LeftButton);
    EXPECT_EQ(menu.PickMode(), CFFTMenu::Nothing);
    EXPECT_FALSE(KeyTargetOf(&p.view));
    EXPECT_EQ(pressed.size(), 1);
}

TEST(AScanPainter, MovesGatesOfTheChannel) {
    Painter p;
    p.Drag(p.At(0.4, 0.5), p.At(0.6, 0.7));
    EXPECT_NEAR(p.channel.GetParamFloat(Param::aStart), 50, 1);
    EXPECT_NEAR(p.channel.GetParamFloat(Param::aWidth), 20, 1);
    EXPECT_NEAR(p.channel.GetParamFloat(Param::aThreshold), 70, 1);
    // The start beyond the end.
    p.Drag(p.At(0.5, 0.7), p.At(0.8, 0.7));
    EXPECT_NEAR(p.channel.GetParamFloat(Param::aStart), 70, 1);
    EXPECT_NEAR(p.channel.GetParamFloat(Param::aWidth), 10, 1);
}

TEST(AScanPainter, DoubleClickEnlargesOrExtendsTheRange) {
    Painter p;
    p.painter.AllowExtendedRange(true);
    QSignalSpy enlarged(&p.painter, &CAScanPainter::EnlargedChanged);
    QTest::mouseDClick(&p.view, Qt::LeftButton, {}, p.At(0.97, 0.3));
    EXPECT_FLOAT_EQ(p.channel.GetParamFloat(Param::Range), 110);
    QTest::mouseDClick(&p.view, Qt::LeftButton, {}, p.At(0.97, 0.3));
    EXPECT_FLOAT_EQ(p.channel.GetParamFloat(Param::Range), 100);
    EXPECT_TRUE(enlarged.isEmpty());

    QTest::mouseDClick(&p.view, Qt::LeftButton, {}, p.At(0.2, 0.3));
    ASSERT_EQ(enlarged.size(), 1);
    EXPECT_TRUE(p.view.ZoomLabel());
    p.painter.resize(800, 500);
    EXPECT_EQ(p.view.size(), QSize(800, 500));
    QTest::mouseDClick(&p.view, Qt::LeftButton, {}, p.At(0.97, 0.3));
    EXPECT_EQ(p.painter.size(), QSize(400, 210));
    EXPECT_FALSE(p.view.ZoomLabel());
}

TEST(AScanPainter, ShowsTheGatesAlsoWithoutATrace) {
    Painter p;
    p.painter.SetAScanData({}, {});
    const QImage withGate = p.view.grab().toImage();
    p.view.Drawing.Gates[AScanDrawing::GateA].Visible = false;
    p.painter.DrawOverlays();
    EXPECT_NE(p.view.grab().toImage(), withGate);
}

TEST(AScanPainter, ZoomsIntoAPartOfTheTrace) {
    Painter p;
    p.painter.SetZoom(CAScanPainter::ZoomWindow{0.3F, 0.2F});
    QSignalSpy zoomed(&p.painter, &CAScanPainter::ZoomChanged);
    QTest::mouseDClick(&p.view, Qt::LeftButton, {}, p.At(0.1, 0.3));
    ASSERT_EQ(zoomed.size(), 1);
    EXPECT_TRUE(zoomed[0][0].toBool());
    EXPECT_FALSE(p.painter.IsEnlarged());
    // The echo at 0.4 now stands in the middle: its colour reaches high up there.
    const QImage picture = p.view.grab().toImage();
    int left = -1, right = -1;
    const int row = p.At(0, 0.3).y();
    const QRgb trace = p.view.Drawing.TraceColor.rgb();
    for (int x = 30; x < picture.width() - 30; ++x) {
        if (picture.pixel(x, row) == trace) {
            left = left < 0 ? x : left;
            right = x;
        }
    }
    EXPECT_NEAR((left + right) / 2.0, picture.width() / 2.0, 5);
}
