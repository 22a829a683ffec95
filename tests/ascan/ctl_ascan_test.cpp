#include "ascan/ascan_colors.h"
#include "ascan/ctl_ascan_z8m1.h"
#include "foundation/current.h"
#include "model/preferences.h"
#include "platform/settings_store.h"
#include "support/synthetic_ascan.h"

#include <QDialog>
#include <QSignalSpy>
#include <QTest>

#include <gtest/gtest.h>

namespace {

/// An A-scan of 50 mm with gate A from 12.5 to 20 mm and an echo in it.
struct View {
    explicit View(DisplayMode display = DisplayMode::FullWave) {
        channel.SetParamValue(Param::Range, 50);
        channel.SetParamValue(Param::ProbeDelay, 0);
        channel.SetParamValue(Param::DisplayDelay, 0);
        channel.SetParamValue(Param::Gain, 40);
        channel.SetChoice(display);
        channel.SetParamValue(Param::aSwitch, 1);
        channel.SetGateA(12.5F, 7.5F, 30);
        // In RF the samples of a pulse point down.
        ShowEchoes(channel, {{0.3, display == DisplayMode::RF ? -0.6 : 0.6}}, 40);
        view.resize(502, 423); // a plot of 500 x 400
        view.Presenter.PeakMarks = true;
        view.AttachPulrec(&channel);
        view.RefreshFromPulrec();
        view.show();
    }
    QImage Plot() { return view.grab(view.ClientRect()).toImage(); }
    QPoint At(double along, double level) const {
        const QRect plot = view.ClientRect();
        return plot.topLeft() + QPoint(int(along * plot.width()), int((1 - level) * plot.height()));
    }
    void Drag(QPoint from, QPoint to) {
        QTest::mouseMove(&view, from);
        QTest::mousePress(&view, Qt::LeftButton, {}, from);
        QTest::mouseMove(&view, to);
        QTest::mouseRelease(&view, Qt::LeftButton, {}, to);
    }
    CPulrec channel;
    CCTL_AScanZ8M1 view;
};

/// Where the picture has exactly this colour.
QRect PlaceOf(const QImage& picture, const QColor& color) {
    QRegion found;
    QRect place;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            if (picture.pixelColor(x, y) == color)
                place |= QRect(x, y, 1, 1);
    return place;
}

} // namespace

TEST(AScanView, DrawsAGateWhereTheChannelHasIt) {
    View v;
    ASSERT_EQ(v.view.ClientSize(), QSize(500, 400));
    v.channel.SetParamValue(Param::aWidth, 10);
    v.channel.UpdateGates(CPulrec::AllGates);
    v.view.UpdateGates();
    const QImage plot = v.Plot();
    const QColor color = AScanColor(0, AScanGate);
    // 30 % of 400 rows from the bottom; 12.5 and 22.5 of 50 mm on 500 columns.
    EXPECT_EQ(plot.pixelColor(125, 280), color);
    EXPECT_EQ(plot.pixelColor(225, 280), color);
    const QRect gate = PlaceOf(plot, color);
    EXPECT_EQ(gate.center().y(), 280);
    EXPECT_EQ(gate.center().x(), 175);
}

TEST(AScanView, PutsThePeakMarkOnThePeak) {
    for (const DisplayMode display : {DisplayMode::FullWave, DisplayMode::RF}) {
        View v(display);
        const QImage plot = v.Plot();
        const QPoint mark = PlaceOf(plot, Qt::red).center();
        v.view.Presenter.PeakMarks = false;
        v.view.RefreshFromPulrec();
        // The highest point of the trace alone.
        const QRect trace = PlaceOf(v.Plot(), AScanColor(0, AScanTrace));
        EXPECT_NEAR(mark.y(), trace.top(), 1) << "display " << int(display);
        EXPECT_NEAR(mark.x(), 0.3 * 500, 2);
        EXPECT_NEAR(mark.y(), display == DisplayMode::RF ? 200 - 0.6 * 200 : 400 - 0.6 * 400, 3);
    }
}

TEST(AScanView, MarksPeaksNoLargerOnALargeScreen) {
    View v;
    v.view.resize(1920, 1080);
    const int width = PlaceOf(v.Plot(), Qt::red).width();
    EXPECT_GT(width, 10);
    EXPECT_LE(width, 20);
}

TEST(AScanView, DraggedGatesMoveInTheChannel) {
    struct Case {
        const char* What;
        double From; ///< along the display
        double Start, Width, Threshold;
    };
    const Case cases[] = {
        {"body", 0.32, 17.5, 7.5, 50},
        {"start", 0.25, 17.5, 2.5, 30},
        {"end", 0.40, 12.5, 12.5, 30},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.What);
        View v;
        v.Drag(v.At(c.From, 0.3), v.At(c.From + 0.1, 0.5));
        EXPECT_NEAR(v.channel.GetParamFloat(Param::aStart), c.Start, 0.11);
        EXPECT_NEAR(v.channel.GetParamFloat(Param::aWidth), c.Width, 0.11);
        EXPECT_EQ(v.channel.GetParamFloat(Param::aThreshold), c.Threshold);
    }
}

TEST(AScanView, ADragThatIsBrokenOffChangesNothing) {
    View v;
    QSignalSpy moved(&v.view, &CCTL_AScan::GateMoved);
    QSignalSpy clicked(&v.view, &CCTL_AScan::RightClicked);
    const QPoint from = v.At(0.32, 0.3), to = v.At(0.6, 0.8);
    QTest::mouseMove(&v.view, from);
    QTest::mousePress(&v.view, Qt::LeftButton, {}, from);
    QTest::mouseMove(&v.view, to);
    EXPECT_NE(v.view.Drawing.Gates[0].Level, 0.3F);
    QTest::mousePress(&v.view, Qt::RightButton, {}, to);
    QTest::mouseRelease(&v.view, Qt::RightButton, {}, to);
    QTest::mouseRelease(&v.view, Qt::LeftButton, {}, to);
    EXPECT_FLOAT_EQ(v.view.Drawing.Gates[0].Level, 0.3F);
    EXPECT_EQ(moved.count(), 0);
    EXPECT_EQ(clicked.count(), 0);
}

TEST(AScanView, KeepsTheGateInTheHandWhileItsSizeChanges) {
    View v;
    const QPoint from = v.At(0.25, 0.3); // the start of the gate
    QTest::mouseMove(&v.view, from);
    QTest::mousePress(&v.view, Qt::LeftButton, {}, from);
    v.view.resize(1002, 823);
    const QPoint to = v.At(0.3, 0.3);
    QTest::mouseMove(&v.view, to);
    QTest::mouseRelease(&v.view, Qt::LeftButton, {}, to);
    EXPECT_NEAR(v.channel.GetParamFloat(Param::aStart), 15, 0.11);
    EXPECT_NEAR(v.channel.GetParamFloat(Param::aWidth), 5, 0.11);
}

TEST(AScanView, GatesThatAreNotShownStayWhereTheyAre) {
    View v;
    v.view.ClearTrace();
    v.Drag(v.At(0.32, 0.3), v.At(0.6, 0.8));
    EXPECT_EQ(v.channel.GetParamFloat(Param::aStart), 12.5F);
}

TEST(AScanView, LooksAroundAndComesBack) {
    View v;
    v.view.DelayDrag = true;
    v.channel.At(Param::DisplayDelay).SetValue(10);
    v.Drag(v.At(0.8, 0.8), v.At(0.6, 0.8));
    EXPECT_NEAR(v.channel.GetParamFloat(Param::DisplayDelay),
                10 + 0.2 * v.channel.GetDisplayWindow().Duration(), 0.1);
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return v.channel.GetParamFloat(Param::DisplayDelay) == 10; }, 3000));

    // What is set meanwhile is what it comes back to.
    v.Drag(v.At(0.8, 0.8), v.At(0.6, 0.8));
    v.channel.ChangeParamValue(Param::DisplayDelay, 20);
    v.Drag(v.At(0.8, 0.8), v.At(0.6, 0.8));
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return v.channel.GetParamFloat(Param::DisplayDelay) == 20; }, 3000));
    v.channel.ChangeParamValue(Param::DisplayDelay, 10);

    // Also when the view goes away meanwhile.
    v.Drag(v.At(0.8, 0.8), v.At(0.6, 0.8));
    EXPECT_NE(v.channel.GetParamFloat(Param::DisplayDelay), 10);
    v.view.hide();
    EXPECT_EQ(v.channel.GetParamFloat(Param::DisplayDelay), 10);
}

/// Which gets the release of the button.
TEST(AScanView, ADialogTakesTraceAndGateFromTheHand) {
    for (const double level : {0.3, 0.8}) { // on the gate, and beside it
        View v;
        v.view.DelayDrag = true;
        const QPoint from = v.At(0.32, level);
        QTest::mouseMove(&v.view, from);
        QTest::mousePress(&v.view, Qt::LeftButton, {}, from);
        QTest::mouseMove(&v.view, v.At(0.2, level));
        QDialog dialog(&v.view);
        dialog.setWindowModality(Qt::WindowModal);
        dialog.show();
        QTest::mouseRelease(&dialog, Qt::LeftButton);
        dialog.close();
        QTest::mouseMove(&v.view, v.At(0.1, level));
        EXPECT_EQ(v.channel.GetParamFloat(Param::DisplayDelay), 0) << level;
        EXPECT_FLOAT_EQ(v.view.Drawing.Gates[0].Start, 0.25F) << level;
    }
}

/// As the accessibility guidelines reckon it: 3 is the least for a line that means something.
static double ContrastOf(const QColor& a, const QColor& b) {
    const auto brightness = [](const QColor& color) {
        const auto part = [](double v) {
            return v <= 0.03928 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4);
        };
        return 0.2126 * part(color.redF()) + 0.7152 * part(color.greenF()) +
               0.0722 * part(color.blueF()) + 0.05;
    };
    const double one = brightness(a), other = brightness(b);
    return std::max(one, other) / std::min(one, other);
}

TEST(AScanColors, StandOutFromTheBackground) {
    EXPECT_NEAR(ContrastOf(Qt::black, Qt::white), 21, 0.01);
    for (int scheme = 0; scheme < AScanSchemeCount; ++scheme)
        for (int line = 0; line < AScanSegment; ++line) {
            const double contrast =
                ContrastOf(AScanColor(scheme, line), AScanColor(scheme, AScanBackground));
            const bool isOnlyThere = line == AScanBackground || line == AScanGrid;
            EXPECT_TRUE(contrast >= 3 || isOnlyThere) << "colour " << line << " of " << scheme;
        }
}

TEST(AScanView, FollowsTheColourSchemeUnlessItHasItsOwn) {
    SettingsStore settings;
    const Provide<SettingsStore> provideSettings(settings);
    CAppPreferences preferences;
    const Provide<CAppPreferences> provide(preferences);
    View v, paper;
    paper.view.Presenter.FixedScheme = AScanPrintScheme;
    paper.view.UpdateAll();
    for (int scheme = 0; scheme < AScanSchemeCount; ++scheme) {
        preferences.AScanColor = scheme;
        BroadcastColorScheme();
        EXPECT_EQ(v.Plot().pixelColor(3, 3), AScanColor(scheme, AScanBackground));
        EXPECT_EQ(paper.Plot().pixelColor(3, 3), QColor(Qt::white));
    }
}

TEST(AScanView, DrawsAnyNumberOfSamples) {
    View v;
    for (const size_t samples : {1u, 2u, 400u, 499u, 500u, 501u, 4000u}) {
        v.view.SetTrace(std::vector<float>(samples, 255.75F));
        const QRect trace = PlaceOf(v.Plot(), AScanColor(0, AScanTrace));
        EXPECT_EQ(trace, QRect(0, 200, 500, 1)) << samples << " samples";
    }
    v.view.SetTrace({INFINITY, -INFINITY, NAN, 1e30F});
    v.Plot();
}

TEST(AScanView, MarksAPeakOfTheSpectrumWithItsBand) {
    View v(DisplayMode::Spectrum);
    CFFTMenu menu;
    menu.show();
    v.view.AttachFftMenu(&menu);
    const float low = v.channel.GetParamFloat(Param::LowFFT);
    const float high = v.channel.GetParamFloat(Param::HighFFT);

    QTest::mouseClick(menu.childAt(18, 18), Qt::LeftButton);
    ASSERT_EQ(menu.PickMode(), CFFTMenu::Peak);
    QTest::mouseClick(&v.view, Qt::LeftButton, {}, v.At(0, 0.5));
    QTest::mouseClick(&v.view, Qt::LeftButton, {}, v.At(0.999, 0.5));
    ASSERT_EQ(menu.Result(), CFFTMenu::Peak);
    const CFFTMenu::Marker peak = menu.PeakMarker();
    EXPECT_EQ(peak.Amplitude, std::ranges::max(v.view.Drawing.Trace));
    EXPECT_GE(peak.Frequency, low);
    EXPECT_LE(peak.Frequency, high);

    QTest::mouseClick(menu.childAt(53, 18), Qt::LeftButton); // -20 dB
    for (const CFFTMenu::Marker& edge : {menu.Markers()[0], menu.Markers()[1]}) {
        if (edge.IsSet()) {
            EXPECT_LE(edge.Amplitude, peak.Amplitude / 10.0 + 1);
        }
    }

    menu.OnClearMarkers();
    QTest::mouseClick(menu.childAt(53, 18), Qt::LeftButton);
    ASSERT_EQ(menu.PickMode(), CFFTMenu::Single);
    QTest::mouseClick(&v.view, Qt::RightButton, {}, v.At(0.5, 0.5));
    EXPECT_EQ(menu.PickMode(), CFFTMenu::Nothing);
    EXPECT_EQ(menu.Result(), CFFTMenu::Nothing);

    // There has to be something to mark.
    v.view.ClearTrace();
    QTest::mouseClick(menu.childAt(53, 18), Qt::LeftButton);
    QTest::mouseClick(&v.view, Qt::LeftButton, {}, v.At(0.5, 0.5));
    EXPECT_EQ(menu.PickMode(), CFFTMenu::Single);
}

TEST(AScanView, HasTheScaleThatItsHeightAllows) {
    struct Case {
        int Height, Scale;
    };
    CCTL_AScan view;
    for (const auto& [height, scale] : {Case{180, 0}, {190, 10}, {400, 20}, {700, 30}}) {
        view.resize(300, height);
        EXPECT_EQ(view.ClientSize().height(), height - 2 - scale) << height;
    }
    view.SetPlotHeight(600);
    EXPECT_EQ(view.ClientSize().height(), 600);
}
