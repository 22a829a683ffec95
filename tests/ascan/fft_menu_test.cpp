#include "ascan/fft_menu.h"
#include "model/channel/pulrec.h"

#include <QSignalSpy>
#include <QTest>

#include <gtest/gtest.h>

namespace {

using Marker = CFFTMenu::Marker;
constexpr QPoint Peak(17, 18), Single(53, 18), Difference(89, 18), Clear(382, 18);
constexpr QPoint Band3dB = Peak, Back = Difference;

/// Presses the button that the operator sees at this place.
void Press(CFFTMenu& menu, QPoint place) {
    QWidget* const button = menu.childAt(place);
    ASSERT_TRUE(button);
    QTest::mouseClick(button, Qt::LeftButton);
}

} // namespace

TEST(FftMenu, MeasuresADifferenceInEitherDirection) {
    CFFTMenu menu;
    menu.show();
    QSignalSpy commands(&menu, &CFFTMenu::Command);
    Press(menu, Difference);
    ASSERT_EQ(commands.size(), 1);
    EXPECT_EQ(commands[0][0].toInt(), CFFTMenu::PickDifference);
    EXPECT_FALSE(menu.isEnabled());

    menu.SetMarker(6, 100, false);
    menu.SetMarker(2.5F, 80, true);
    EXPECT_TRUE(menu.isEnabled());
    EXPECT_EQ(menu.Result(), CFFTMenu::Difference);
    EXPECT_EQ(menu.Markers()[0], (Marker{2.5F, 80}));
    EXPECT_EQ(menu.Markers()[1], (Marker{6, 100}));

    Press(menu, Clear);
    EXPECT_EQ(menu.Result(), CFFTMenu::Nothing);
    EXPECT_EQ(menu.Markers()[0], Marker());
    EXPECT_EQ(commands.back()[0].toInt(), CFFTMenu::Cleared);
}

TEST(FftMenu, OffersBandEdgesForAPeak) {
    CFFTMenu menu;
    menu.show();
    QSignalSpy commands(&menu, &CFFTMenu::Command);
    Press(menu, Peak);
    menu.SetMarker(2, 30, false);
    menu.SetMarker(4, 150, true);
    EXPECT_EQ(menu.Result(), CFFTMenu::Peak);
    EXPECT_EQ(menu.PeakMarker(), (Marker{4, 150}));

    struct Case {
        Marker Lower, Upper;
        CFFTMenu::Measure Result;
        Marker First, Second;
    };
    const Marker none, low{3, 100}, high{5, 101};
    for (const Case& c :
         {Case{low, high, CFFTMenu::Band, low, high}, Case{none, high, CFFTMenu::Band, high, none},
          Case{none, none, CFFTMenu::Peak, none, none}}) {
        Press(menu, Band3dB);
        EXPECT_EQ(commands.back()[0].toInt(), CFFTMenu::FindBand3dB);
        menu.SetMarker(c.Lower.Frequency, c.Lower.Amplitude, false);
        menu.SetMarker(c.Upper.Frequency, c.Upper.Amplitude, true);
        EXPECT_EQ(menu.Result(), c.Result);
        EXPECT_EQ(menu.Markers()[0], c.First);
        EXPECT_EQ(menu.Markers()[1], c.Second);
    }

    Press(menu, Back);
    Press(menu, Peak);
    EXPECT_EQ(commands.back()[0].toInt(), CFFTMenu::PickPeak);
    menu.SetMarker(2, 30, false);
    menu.SetMarker(-1, -1, true); // there was no peak
    EXPECT_EQ(menu.Result(), CFFTMenu::Nothing);
    EXPECT_TRUE(menu.isEnabled());
}

TEST(FftMenu, AMeasurementStaysUntilTheNextOneIsTaken) {
    CFFTMenu menu;
    menu.show();
    Press(menu, Peak);
    menu.SetMarker(2, 30, false);
    menu.SetMarker(4, 150, true);
    Press(menu, Band3dB);
    menu.SetMarker(3, 100, false);
    menu.SetMarker(5, 101, true);
    const auto markers = menu.Markers();
    CPulrec channel;
    for (const bool clicked : {false, true}) {
        Press(menu, Back);
        Press(menu, Difference);
        if (clicked)
            menu.SetMarker(6, 100, false);
        menu.SaveMarkers(channel); // a file that is written meanwhile has the former one
        EXPECT_EQ(channel.FftMarkers[2].Frequency, 4);
        menu.CancelPick();
        EXPECT_EQ(menu.Result(), CFFTMenu::Band);
        EXPECT_EQ(menu.Markers(), markers);
    }
    Press(menu, Back);
    Press(menu, Single);
    menu.SetMarker(6, 100, true);
    menu.OnClearMarkers();
    Press(menu, Difference);
    menu.CancelPick();
    EXPECT_EQ(menu.Result(), CFFTMenu::Nothing) << "it was cleared";
}

TEST(FftMenu, KeepsEachKindOfResultInTheChannel) {
    const Marker none, first{2.5F, 80}, second{6, 100}, peak{4, 150};
    const struct {
        QPoint Button;
        std::vector<Marker> Answers;
        std::array<Marker, 3> Markers;
        bool WithBand = false;
    } cases[] = {
        {Single, {first}, {first, none, none}},
        {Difference, {first, second}, {first, second, none}},
        {Peak, {first, peak}, {none, none, peak}},
        {Peak, {first, peak}, {first, second, peak}, true},
    };
    CPulrec channel;
    channel.SetParamValue(Param::LowFFT, 0.5F);
    channel.SetParamValue(Param::HighFFT, 10);
    const auto answer = [](CFFTMenu& menu, const std::vector<Marker>& markers) {
        for (const Marker& marker : markers)
            menu.SetMarker(marker.Frequency, marker.Amplitude, &marker == &markers.back());
    };
    for (const auto& c : cases) {
        CFFTMenu menu;
        menu.show();
        Press(menu, c.Button);
        answer(menu, c.Answers);
        if (c.WithBand) {
            Press(menu, Band3dB);
            answer(menu, {first, second});
        }
        menu.SaveMarkers(channel);
        EXPECT_EQ(channel.FftMeasure(), menu.Result());

        CFFTMenu loaded;
        loaded.LoadMarkers(channel);
        EXPECT_EQ(loaded.Result(), menu.Result());
        EXPECT_EQ(loaded.Markers(), c.Markers);
    }
    EXPECT_EQ(channel.FftMarkers[0].Row, 199 - 80);
    EXPECT_EQ(channel.FftMarkers[0].Column, 84); // 2 of 9.5 MHz on 400 columns

    CFFTMenu().SaveMarkers(channel);
    EXPECT_EQ(channel.FftMarkers[0].Frequency, -1);
    EXPECT_EQ(channel.FftMeasure(), -1);
}
