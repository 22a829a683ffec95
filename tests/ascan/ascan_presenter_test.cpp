#include "ascan/ascan_colors.h"
#include "ascan/ascan_presenter.h"
#include "foundation/current.h"
#include "model/template_data.h"
#include "signal/gain_table.h"
#include "support/synthetic_ascan.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::Each;
using testing::FloatNear;

namespace {

struct Presented {
    Presented() {
        channel.SetParamValue(Param::Range, 100);
        channel.SetParamValue(Param::Gain, 40);
    }
    const ASCAN_CURVE& Curve(AScanDrawing::CurveId id) const { return drawing.Curves[id]; }
    std::vector<bool> VisibleCurves() const {
        std::vector<bool> visible;
        for (int i = AScanDrawing::DacCurve; i <= AScanDrawing::Curve3; ++i)
            visible.push_back(drawing.Curves[size_t(i)].Visible);
        return visible;
    }
    CPulrec channel;
    AScanDrawing drawing;
    CAScanPresenter presenter{drawing, &channel};
};

} // namespace

TEST(AScanPresenter, ShowsTheCurvesThatBelongToTheDacModeAndDisplay) {
    struct Case {
        DacMode Mode;
        int Points;
        DisplayMode Display;
        std::vector<bool> Visible; ///< the DAC curve, curves 1 to 3
    };
    const Case cases[] = {
        {DacMode::Off, 3, DisplayMode::FullWave, {false, false, false, false}},
        {DacMode::Curve, 1, DisplayMode::FullWave, {false, false, false, false}},
        {DacMode::Curve, 3, DisplayMode::FullWave, {true, true, true, true}},
        {DacMode::Curve, 1, DisplayMode::RF, {true, true, true, false}},
        {DacMode::Curve, 3, DisplayMode::Spectrum, {false, false, false, false}},
        {DacMode::Curve, 3, DisplayMode::Logarithmic, {true, false, false, false}},
        {DacMode::Recording, 1, DisplayMode::FullWave, {false, false, false, false}},
        {DacMode::Recording, 2, DisplayMode::FullWave, {true, true, true, true}},
        {DacMode::Tcg, 3, DisplayMode::FullWave, {false, false, false, false}},
        {DacMode::Dgs, 0, DisplayMode::FullWave, {true, true, true, true}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << "mode " << int(c.Mode) << ", points " << c.Points
                                        << ", display " << int(c.Display));
        Presented p;
        p.channel.SetChoice(c.Mode);
        p.channel.At(Param::DACPoints).SetMax(MaxDacPoints);
        p.channel.At(Param::DACPoints).ForceValue(float(c.Points));
        p.channel.SetChoice(c.Display);
        ASSERT_EQ(p.channel.GetDisplayMode(), c.Display);
        p.presenter.UpdateAll();
        EXPECT_EQ(p.VisibleCurves(), c.Visible);
    }
}

TEST(AScanPresenter, KeepsTheOffsetCurvesAtTheirDistance) {
    Presented p;
    p.channel.SetChoice(DacMode::Curve);
    p.channel.Settle();
    p.channel.Curves.DacTable[0].fill(0.8F);
    p.channel.At(Param::Curve1).ForceValue(-6);
    p.channel.At(Param::Curve2).ForceValue(0);
    p.presenter.UpdateCurves();
    EXPECT_THAT(p.Curve(AScanDrawing::Curve1).Points, Each(FloatNear(0.8F * 0.5012F, 1e-4F)));
    EXPECT_THAT(p.Curve(AScanDrawing::Curve2).Points, Each(FloatNear(0.8F, 1e-6F)));
}

TEST(AScanPresenter, DrawsTheDacCurveOnBothSidesOfTheZeroLine) {
    Presented p;
    p.channel.SetChoice(DisplayMode::RF);
    p.channel.SetChoice(DacMode::Curve);
    p.channel.Curves.DacTable[0].fill(0.8F);
    p.presenter.UpdateAll();
    for (const auto& [id, height] : {std::pair(AScanDrawing::DacCurve, 0.9F),
                                     {AScanDrawing::Curve1, 0.9F},
                                     {AScanDrawing::Curve2, 0.1F}}) {
        EXPECT_THAT(p.Curve(id).Points, Each(FloatNear(height, 1e-6F)));
        EXPECT_EQ(p.Curve(id).Color, Qt::red);
    }
}

/// Through echoes of 30 % at 40 dB, all over the display.
static void TakeLevelCurve(CPulrec& channel) {
    channel.At(Param::DACPoints).SetMax(MaxDacPoints);
    channel.At(Param::DACPoints).ForceValue(2);
    for (const size_t point : {0, 1})
        channel.Curves.DacPoints[0][point] = {.Time = float(point),
                                              .SampleLevel = CGainTable::SampleLevel(0.3F, 40)};
    channel.SetChoice(DacMode::Curve);
}

TEST(AScanPresenter, DrawsTheCurveWhereItsEchoesStandWhateverGainTheirGatesHave) {
    Presented p;
    TakeLevelCurve(p.channel);
    p.channel.ChangeParamValue(Param::aSwitch, 1);
    p.channel.ChangeParamValue(Param::bSwitch, 1);
    p.channel.SetGateFromScreen(CPulrec::BitGateA, 0.15F, 0.3F, 20);
    p.channel.ChangeParamValue(Param::AGain, 46);
    p.channel.ChangeParamValue(Param::BGain, 34);
    p.channel.At(Param::Curve1).ForceValue(-6);

    for (const DisplayMode display : {DisplayMode::FullWave, DisplayMode::RF})
        for (const float startOfB : {0.35F, 0.65F}) { // over a part of gate A, and behind it
            SCOPED_TRACE(testing::Message() << int(display) << ' ' << startOfB);
            p.channel.SetChoice(display);
            p.presenter.UpdateAll();
            p.channel.SetGateFromScreen(CPulrec::BitGateB, startOfB, 0.2F, 20);
            p.presenter.UpdateGates(); // as after a gate was dragged
            const bool rf = display == DisplayMode::RF;
            const double height = rf ? -0.3 : 0.3; // upwards in both
            ShowEchoes(p.channel,
                       {{0.1, height}, {0.2, height}, {0.4, height}, {0.5, height}, {0.7, height}},
                       40);
            CAScan scan = p.channel.CurrentAScan();
            ASSERT_TRUE(p.presenter.ShowAScan(scan));
            for (const double place : {0.1, 0.2, 0.4, 0.5, 0.7}) {
                const auto sample = size_t(std::lround(place * 399));
                const float ordinate = p.drawing.Trace[sample];
                const float echo = rf ? 0.5F + (ordinate - 512) / 512 : ordinate / 511;
                const auto expectAt = [&](AScanDrawing::CurveId curve, float level) {
                    EXPECT_NEAR(p.Curve(curve).Points[sample], level, 0.01)
                        << curve << ' ' << place;
                };
                expectAt(AScanDrawing::DacCurve, echo);
                expectAt(AScanDrawing::Curve1, rf ? echo : echo * 0.501F); // 6 dB below it
                expectAt(AScanDrawing::Curve2, rf ? 1 - echo : echo);
            }
        }
}

TEST(AScanPresenter, DrawsTheCurveWithTheGainThatTheStandardLevelGivesTheTrace) {
    Presented p;
    p.channel.At(Param::DACPoints).SetMax(MaxDacPoints);
    p.channel.At(Param::DACPoints).ForceValue(2);
    for (const size_t point : {0, 1})
        p.channel.Curves.DacPoints[0][point] = {.Time = float(point),
                                                .SampleLevel = CGainTable::SampleLevel(0.3F, 40)};
    p.channel.SetChoice(DacMode::Curve);
    p.channel.ChangeParamValue(Param::aSwitch, 1);
    p.channel.SetGateFromScreen(CPulrec::BitGateA, 0.15F, 0.3F, 10);
    p.channel.RebuildDacTable();
    p.channel.Recorded = true;
    p.channel.StandardLevel = 0.8F;
    p.channel.EnableStandardLevel(true);
    for (const double height : {0.3, 0.15, 0.6}) {
        ShowEchoes(p.channel, {{0.2, height}, {0.7, 0.3}}, 40);
        CAScan scan = p.channel.CurrentAScan();
        ASSERT_TRUE(p.presenter.ShowAScan(scan));
        EXPECT_NEAR(p.drawing.Trace[80] / 511, 0.8, 0.05);
        // The other echo lies on the curve.
        EXPECT_NEAR(p.Curve(AScanDrawing::DacCurve).Points[279], p.drawing.Trace[279] / 511, 0.02);
    }
    CPulrec next; // as a preview shows one file after the other
    next.CopyFrom(p.channel);
    next.RebuildDacTable();
    p.presenter.SetChannel(&next);
    p.presenter.UpdateAll();
    EXPECT_NEAR(p.Curve(AScanDrawing::DacCurve).Points[279], 0.3, 0.02);
}

TEST(AScanPresenter, TheLogarithmicDisplayHasEchoesOnTheCurveWhateverGainTheyHadBefore) {
    Presented p;
    TakeLevelCurve(p.channel);
    p.channel.ChangeParamValue(Param::aSwitch, 1);
    p.channel.SetGateFromScreen(CPulrec::BitGateA, 0.15F, 0.3F, 10);
    p.channel.ChangeParamValue(Param::AGain, 46);
    p.channel.Recorded = true;
    p.channel.StandardLevel = 0.8F;
    p.channel.EnableStandardLevel(true);
    const auto show = [&] {
        ShowEchoes(p.channel, {{0.2, 0.3}, {0.7, 0.3}}, 40);
        CAScan scan = p.channel.CurrentAScan();
        return p.presenter.ShowAScan(scan);
    };
    ASSERT_TRUE(show());
    p.channel.ChangeParamValue(Param::Display, ValueOf(DisplayMode::Logarithmic));
    p.presenter.UpdateAll();
    ASSERT_TRUE(show());
    for (const size_t sample : {80, 279}) // 1 dB is a 200th of the height
        EXPECT_NEAR(p.Curve(AScanDrawing::DacCurve).Points[sample], p.drawing.Trace[sample] / 511,
                    0.01);
}

TEST(AScanPresenter, MarksTheEchoThatIsRead) {
    constexpr double Low = 0.2, High = 0.7;
    const std::tuple<MeasuringMode, ReadoutKind, double> cases[] = {
        {MeasuringMode::Flank, ReadoutKind::SoundPathA, Low},
        {MeasuringMode::Flank, ReadoutKind::HeightA, High},
        {MeasuringMode::Peak, ReadoutKind::SoundPathA, High},
        {MeasuringMode::FlankFirstPeak, ReadoutKind::SoundPathA, Low},
        {MeasuringMode::FlankFirstPeak, ReadoutKind::HeightA, Low},
        {MeasuringMode::FirstPeak, ReadoutKind::Off, Low},
        {MeasuringMode::FirstPeak, ReadoutKind::SoundPathA, Low},
    };
    for (const auto& [mode, readout, place] : cases) {
        SCOPED_TRACE(testing::Message() << int(mode) << ' ' << int(readout));
        Presented p;
        p.channel.SetParamValue(Param::aSwitch, 1);
        p.channel.SetGateA(0, 100, 20);
        p.channel.SetChoice(mode);
        p.channel.At(Param::MeasValue).ForceValue(float(int(readout)));
        p.presenter.PeakMarks = true;
        ShowEchoes(p.channel, {{Low, 0.4}, {High, 0.8}}, 40);
        CAScan scan = p.channel.CurrentAScan();
        p.presenter.ShowAScan(scan);
        const ASCAN_MARKER& mark = p.drawing.Peaks[0];
        ASSERT_TRUE(mark.Visible);
        EXPECT_NEAR(mark.X, place, 0.005);
        EXPECT_NEAR(mark.Y, place == Low ? 0.6 : 0.2, 0.01);
    }
}

TEST(AScanPresenter, LeavesTheGateInTheOperatorsHandAlone) {
    Presented p;
    p.channel.SetParamValue(Param::aSwitch, 1);
    p.channel.SetGateA(20, 10, 40);
    p.drawing.HeldGate = AScanDrawing::GateA;
    p.presenter.UpdateGates();
    EXPECT_EQ(p.drawing.Gates[AScanDrawing::GateA].Width, 0);
    p.drawing.HeldGate = -1;
    p.presenter.UpdateGates();
    EXPECT_NEAR(p.drawing.Gates[AScanDrawing::GateA].Width, 0.1, 1e-6);
}

TEST(AScanPresenter, FormsTheTraceWithItsOwnGainAndDisplay) {
    Presented p;
    ShowEchoes(p.channel, {{0.5, -0.4}}, 40); // upwards in RF
    CAScan scan = p.channel.CurrentAScan();
    CAScanProcParams& overrides = p.presenter.Overrides;
    overrides.Fixed = PP_FIX_GAIN | PP_FIX_DISPLAY;
    overrides.DisplayMode = DisplayMode::RF;
    overrides.Gain = 46;
    p.presenter.UpdateAll();
    ASSERT_TRUE(p.presenter.ShowAScan(scan));
    EXPECT_EQ(p.drawing.DisplayMode, DisplayMode::RF);
    EXPECT_EQ(p.drawing.GainText, "46.0 dB");
    EXPECT_NEAR(std::ranges::max(p.drawing.Trace), 512 + 256 * 0.8, 2);
}

TEST(AScanPresenter, DrawsNothingForASpectrumWithoutABand) {
    Presented p;
    p.channel.SetChoice(DisplayMode::Spectrum);
    ShowEchoes(p.channel, {{0.5, 0.4}}, 40);
    CAScan scan = p.channel.CurrentAScan();
    p.presenter.UpdateAll();
    ASSERT_TRUE(p.presenter.ShowAScan(scan));
    EXPECT_FALSE(p.drawing.Trace.empty());

    p.channel.At(Param::LowFFT).SetMax(20);
    p.channel.At(Param::LowFFT).ForceValue(p.channel.GetParamFloat(Param::HighFFT));
    p.presenter.ShowAScan(scan);
    EXPECT_TRUE(p.drawing.Trace.empty());
}

/// The operator compares them, whichever frequencies he looks at.
TEST(AScanPresenter, TheSpectrumOfATemplateLiesOnThatOfTheSameEchoes) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("plate.prmt");
    Presented p;
    p.channel.ChangeParamValue(Param::Display, ValueOf(DisplayMode::Spectrum));
    ShowEchoes(p.channel, {{0.4, 0.5}, {0.6, 0.3}}, 40);
    CTemplateData made(p.channel);
    made.AddEntry(p.channel.CurrentAScan(), 6);
    ASSERT_EQ(made.SaveFile(path), ResultCode::Ok);
    ASSERT_EQ(p.channel.OpenTemplate(path), ResultCode::Ok);
    for (const auto& [low, high] : {std::pair(0.0F, 10.0F), {3.0F, 4.0F}, {0.0F, 2.0F}}) {
        SCOPED_TRACE(testing::Message() << low << " to " << high << " MHz");
        p.channel.ChangeParamValue(Param::LowFFT, 0);
        p.channel.ChangeParamValue(Param::HighFFT, high);
        p.channel.ChangeParamValue(Param::LowFFT, low);
        ShowEchoes(p.channel, {{0.4, 0.5}, {0.6, 0.3}}, 40);
        p.presenter.UpdateAll();
        CAScan scan = p.channel.CurrentAScan();
        ASSERT_TRUE(p.presenter.ShowAScan(scan));
        const std::vector<float>& trace = p.drawing.Trace;
        ASSERT_GT(std::ranges::max(trace), 100);
        std::vector<float> points = p.Curve(AScanDrawing::Template1).Points;
        for (float& point : points)
            point *= 199;
        EXPECT_THAT(points, testing::Pointwise(FloatNear(0.5F), trace));
    }
}

/// Samples of type 7 count for less.
TEST(AScanPresenter, ATemplatesEchoesAreAsHighAsOnTheHardwareThatTheyComeFrom) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("plate.prmt"), settings = folder.filePath("plate.prms");
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    for (const auto& [own, other] : {std::pair(8, 7), {7, 8}}) {
        SCOPED_TRACE(own);
        info.HardwareType = own;
        Presented maker;
        ShowEchoes(maker.channel, {{0.4, 0.5}}, 40);
        CTemplateData made(maker.channel);
        made.AddEntry(maker.channel.CurrentAScan(), 6);
        ASSERT_EQ(made.SaveFile(path), ResultCode::Ok);

        const auto expectHeight = [&](const std::function<ResultCode(CPulrec&)>& open) {
            for (const int type : {own, other}) {
                info.HardwareType = type;
                Presented p;
                ASSERT_EQ(open(p.channel), ResultCode::Ok);
                p.presenter.UpdateTemplates();
                const std::vector<float>& points = p.Curve(AScanDrawing::Template1).Points;
                ASSERT_FALSE(points.empty());
                EXPECT_NEAR(std::ranges::max(points), 0.5, 0.005) << type;
                ASSERT_EQ(p.channel.SaveSettingsFile(settings, {}), ResultCode::Ok);
            }
        };
        expectHeight([&](CPulrec& channel) { return channel.OpenTemplate(path); });
        expectHeight([&](CPulrec& channel) { return channel.LoadSettingsFile(settings); });
    }
}

TEST(AScanPresenter, ATemplatesEchoIsAsHighAsItWasWithAndWithoutTheStandardLevel) {
    for (const auto& [fixed, height] :
         {std::pair(0U, 0.3), {unsigned(PP_NO_STANDARD_LEVEL), 0.6}}) {
        Presented p;
        ShowEchoes(p.channel, {{0.4, 0.6}}, 40);
        for (const auto& [param, value] :
             {std::pair(Param::aSwitch, 1.0F), {Param::aStart, 5.0F}, {Param::aWidth, 80.0F}})
            p.channel.ChangeParamValue(param, value);
        p.channel.StandardLevelOn = true;
        p.channel.StandardLevel = 0.3F;
        p.channel.TemplateData = std::make_unique<CTemplateData>(p.channel);
        p.channel.TemplateData->AddEntry(p.channel.CurrentAScan(), 6);
        p.presenter.Overrides.Fixed = fixed;
        p.presenter.UpdateTemplates();
        EXPECT_NEAR(std::ranges::max(p.Curve(AScanDrawing::Template1).Points), height, 0.01);
        CAScan shown(p.channel.CurrentAScan());
        shown.Invalidate();
        p.presenter.ShowAScan(shown);
        EXPECT_NEAR(std::ranges::max(p.drawing.Trace) / 511.5, height, 0.01);
    }
}

TEST(AScanPresenter, ATemplatesEchoKeepsItsPlaceWhereverTheOperatorLooks) {
    for (const DisplayMode display : {DisplayMode::FullWave, DisplayMode::RF}) {
        SCOPED_TRACE(int(display));
        Presented p;
        p.channel.SetChoice(display);
        p.channel.SetParamValue(Param::DisplayDelay, 5);
        ShowEchoes(p.channel, {{0.4, 0.5}}, 40);
        p.channel.TemplateData = std::make_unique<CTemplateData>(p.channel);
        p.channel.TemplateData->AddEntry(p.channel.CurrentAScan(), 6);
        const double time = p.channel.GetDisplayWindow().TimeAt(0.4);
        const auto expectEcho = [&] {
            p.presenter.UpdateTemplates();
            const std::vector<float>& points = p.Curve(AScanDrawing::Template1).Points;
            const double zero = display == DisplayMode::RF ? 0.5 : 0;
            const auto crest = std::ranges::max_element(
                points, {}, [&](float point) { return std::abs(point - zero); });
            EXPECT_NEAR(std::abs(*crest - zero), display == DisplayMode::RF ? 0.25 : 0.5, 0.005);
            EXPECT_NEAR(double(crest - points.begin()) / 399,
                        p.channel.GetDisplayWindow().FractionAt(time), 0.003);
            EXPECT_NEAR(points.back(), zero, 0.001);
        };
        expectEcho();
        p.channel.SetExtendedView(true);
        expectEcho();
        p.channel.SetExtendedView(false);
        for (const float delay : {2.0F, 11.3F}) {
            p.channel.At(Param::DisplayDelay).Peek(delay);
            expectEcho();
        }
    }
}

TEST(AScanPresenter, GivesTheRangeBackAfterTheExtendedView) {
    const float longest = CPulrec().At(Param::Range).Max();
    for (const float range : {100.0F, 33.3F, longest}) {
        Presented p;
        p.channel.SetParamValue(Param::Range, range);
        p.presenter.SetExtendedView(true);
        p.presenter.SetExtendedView(true);
        EXPECT_NEAR(p.channel.GetParamFloat(Param::Range), std::min(range * 1.1F, longest), 0.01);
        EXPECT_TRUE(p.drawing.Extended);
        p.presenter.SetExtendedView(false);
        EXPECT_FLOAT_EQ(p.channel.GetParamFloat(Param::Range), range);
    }
}

TEST(AScanPresenter, HasNoExtendedViewWhereTheRangeIsLocked) {
    Presented p;
    p.channel.At(Param::Range).Enable(false);
    p.presenter.SetExtendedView(true);
    EXPECT_FALSE(p.drawing.Extended);
}
