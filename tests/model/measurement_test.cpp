#include "foundation/language.h"
#include "foundation/round.h"
#include "model/echo_path.h"
#include "model/missing_surface.h"
#include "support/synthetic_ascan.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using enum Param;

namespace {

constexpr int Samples = 400;
constexpr double Gain0 = 30; ///< at which the echoes have their heights

CAScan AScanWith(const std::vector<SyntheticEcho>& echoes, int samples = Samples) {
    const std::vector<int16_t> trace = SyntheticTrace(samples, echoes, Gain0);
    CAScan scan(samples);
    scan.SetData(trace, trace);
    return scan;
}

/// The range is 100 mm, 66.7 microseconds; gate A lies over the first half, gate B over the second.
class Measurement : public testing::Test {
protected:
    Measurement() {
        Set({{USVelocity, 3000}, {Range, 100}, {DisplayDelay, 0}, {ProbeDelay, 0}});
        Set({{aSwitch, 1}, {aStart, 0}, {aWidth, 50}, {aThreshold, 10}});
        Set({{bSwitch, 1}, {bStart, 50}, {bWidth, 50}, {bThreshold, 10}});
        channel.UpdateGates(CPulrec::AllGates);
    }
    void Set(std::initializer_list<std::pair<Param, float>> values) {
        for (const auto& [param, value] : values)
            channel.SetParamValue(param, value);
    }
    /// With the interface gate. It lasts 50 microseconds and so does the range: 400 samples each.
    void LookForSurface(int threshold) {
        Set({{Range, 75}, {IEActive, 1}, {IEStart, 3}, {IEEnd, 53}});
        Set({{IEThreshold, float(threshold)}});
        channel.UpdateGates(CPulrec::AllGates);
    }
    /// Gate A, as the instrument has confirmed.
    void View(bool on) {
        channel.GateView.Gate = on ? ViewedGate::A : ViewedGate::None;
        channel.GateView.InForce = on;
    }
    /// In percent.
    static float Height(const CAScan& scan, double position) {
        return scan.Display()[size_t(std::lround(position * (scan.SampleCount() - 1)))] / 5.11F;
    }
    QString Text(int readout) {
        return channel
            .FormatReadout(channel.CurrentAScan(),
                           readout < 0 ? std::nullopt : std::optional(ReadoutKind(readout)))
            .value_or(Readout())
            .Text;
    }
    CPulrec channel;
};

TEST_F(Measurement, EnvelopeOfABatchHoldsEveryEcho) {
    for (const int count : {1, 3, 8, 13}) {
        // The largest batch, which begins with silence, is shared among processors.
        std::vector<CAScan> scans(count == 13 ? 60 : 0, AScanWith({}));
        for (int i = 0; i < count; ++i)
            scans.push_back(AScanWith({{0.05 + i * 0.07, 0.3 + i * 0.04}}));
        std::vector<CAScan*> batch;
        for (CAScan& scan : scans)
            batch.push_back(&scan);
        // They were shown with another gain before.
        CAScanProcParams params;
        params.Fixed = PP_FIX_GAIN;
        params.Gain = Gain0 - 20;
        channel.ProcessAScan(scans.back(), params);

        CAScan envelope;
        params.Gain = Gain0 - 6;
        envelope.SetProcParams(params);
        channel.ProcessAScanBatch(batch, envelope);
        for (int i = 0; i < count; ++i)
            EXPECT_NEAR(Height(envelope, 0.05 + i * 0.07), (30 + i * 4) / 1.995, 0.5)
                << i << " of " << count;
        channel.ProcessAScanBatch({}, envelope);
        EXPECT_TRUE(envelope.HasSamples());
    }
}

TEST_F(Measurement, ManyAreEvaluatedLikeOne) {
    std::vector<CAScan> scans;
    for (int i = 0; i < 150; ++i)
        scans.push_back(AScanWith({{0.1 + i * 0.002, 0.5}, {0.9 - i * 0.002, 0.7}}));
    std::vector<CAScan> expected = scans;
    std::vector<CAScan*> all;
    for (CAScan& scan : scans)
        all.push_back(&scan);
    all[70] = nullptr;
    channel.EvaluateAll(all);
    for (size_t i = 0; i < scans.size(); ++i) {
        EXPECT_EQ(scans[i].Evaluated, i != 70);
        channel.EvaluateGates(scans[i]);
        channel.EvaluateGates(expected[i]);
        EXPECT_EQ(scans[i].GateA.FlankPos, expected[i].GateA.FlankPos);
        EXPECT_EQ(scans[i].GateB.PeakAmp, expected[i].GateB.PeakAmp);
        EXPECT_NEAR(scans[i].GateB.PeakAmp, 0.7, 0.01);
    }
}

TEST_F(Measurement, InterfaceEchoIsCutOffWithThePartBeforeIt) {
    LookForSurface(50);
    struct Case {
        const char* name;
        int echo, offset; ///< of the interface; of a gate view, in samples
        int start;        ///< of the main part
        int found;        ///< sample of the flank
    } const cases[] = {
        {"early", 100, 0, 98, 98},
        {"none", -1, 0, 0, 0},
        {"behind the interface part", 600, 0, 0, 0},
        {"with a gate view", 100, 50, 148, 148},
        {"where only the view looks", 390, 200, 200, 200},
        {"with a view that is almost all", -1, 380, 380, 380},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        std::vector<SyntheticEcho> echoes = {{700 / 799.0, 0.6}};
        if (c.echo >= 0)
            echoes.push_back({c.echo / 799.0, 0.9});
        CAScan scan = AScanWith(echoes, 800);
        View(c.offset > 0);
        channel.GateView.GVIEOffset = float(c.offset) * 0.125F;
        Set({{IEEnd, 53 - channel.GateView.GVIEOffset}});
        ASSERT_TRUE(channel.SplitIEAScan(scan));
        ASSERT_EQ(scan.SampleCount(), 400);
        EXPECT_FLOAT_EQ(scan.IETime, 3 + float(c.found) * 0.125F);
        EXPECT_EQ(scan.SurfaceMissing, c.echo < 0 || c.echo > 400 - c.offset);
        if (700 - c.start < 400) {
            EXPECT_NEAR(scan.Display()[size_t(700 - c.start)], 0.6 * 511, 3);
        }
        EXPECT_FALSE(channel.SplitIEAScan(scan)) << "done already";
    }
}

/// With its first half wave, upwards or downwards.
TEST_F(Measurement, InterfaceEchoIsFoundAboveTheNoiseInEachDisplay) {
    LookForSurface(20);
    using enum DisplayMode;
    for (const double first : {0.9, -0.9})
        for (const DisplayMode display : {FullWave, Negative, Positive, Spectrum, Logarithmic}) {
            SCOPED_TRACE(testing::Message() << first << ' ' << int(display));
            std::vector<SyntheticEcho> echoes = {{200 / 799.0, first}, {210 / 799.0, -first}};
            for (int noise = 10; noise < 180; noise += 10)
                echoes.push_back({noise / 799.0, 0.04});
            channel.ChangeParamValue(Display, ValueOf(display));
            channel.UpdateGates(CPulrec::AllGates);
            CAScan scan = AScanWith(echoes, 800);
            ASSERT_TRUE(channel.SplitIEAScan(scan));
            EXPECT_NEAR(scan.IETime, 3 + 198 * 0.125, 0.3);
        }
}

/// The range begins with the surface and has 400 samples, 0.167 microseconds or 0.25 mm each. The
/// channel's delays are of another time.
TEST_F(Measurement, EachAScanCountsFromItsOwnSurface) {
    constexpr double Depth = 25; // sample 100
    Set({{IEStart, 4}, {IEActive, 1}, {DisplayDelay, 9}, {ProbeDelay, 7}});
    channel.Recorded = true;
    channel.UpdateGates(CPulrec::AllGates);
    Set({{MeasMode, ValueOf(MeasuringMode::Peak)}});
    const std::vector<int16_t> trace = SyntheticTrace(Samples, {{100 / 399.0, 0.6}}, Gain0);
    struct Case {
        float Surface; ///< microseconds; 0 for none
        bool Times;
        float View; ///< microseconds from the surface to the viewed gate
    };
    for (const Case& c :
         {Case{9, true, 0}, {13.5F, true, 0}, {6, false, 0}, {0, true, 0}, {13.5F, true, 5}}) {
        SCOPED_TRACE(testing::Message() << c.Surface << ' ' << c.Times << ' ' << c.View);
        channel.ExtraTOFAccuracy = c.Times;
        View(c.View > 0);
        channel.GateView.GVIEOffset = c.View;
        std::vector<int32_t> times(Samples);
        for (int i = 0; i < Samples; ++i)
            times[size_t(i)] =
                RoundToInt((double(c.Surface) + double(c.View) + 2.5) * 80 + i * 66.667 * 80 / 400);
        CAScan scan(Samples);
        if (c.Times)
            scan.SetData(trace, trace, times, times);
        else
            scan.SetData(trace, trace);
        scan.SurfaceMissing = c.Surface == 0;
        channel.EvaluateGates(scan);
        const auto readout = channel.FormatReadout(scan, ReadoutKind::SoundPathA);
        ASSERT_TRUE(readout);
        EXPECT_NEAR(readout->Value, c.Surface == 0 ? -1 : Depth + c.View * 1.5, 0.03);
        EXPECT_NEAR(EchoPath(channel)(scan), readout->Value, 1e-4);
        EXPECT_EQ(HasFlank(scan.GateA), c.Surface != 0);
    }
}

/// 800 samples of 0.125 microseconds, 0.1875 mm. The peak of the wall comes 300 behind that of the
/// surface, which crosses its threshold 4 samples earlier.
TEST_F(Measurement, AViewedGateCountsFromThePeakOfTheSurface) {
    Set({{Range, 75}, {aStart, 40}, {aWidth, 30}, {IEStart, 3}, {IEThreshold, 10}, {IEActive, 1}});
    channel.SetChoice(MeasuringMode::Peak);
    for (const bool viewed : {false, true}) {
        SCOPED_TRACE(viewed);
        Set({{aStart, viewed ? 30.0F : 40}, {aWidth, viewed ? 75.0F : 30}});
        Set({{IEEnd, viewed ? 33.0F : 53}});
        View(viewed); // 20 microseconds behind the surface
        channel.Settle();
        channel.UpdateGates(CPulrec::AllGates);
        CAScan scan = AScanWith({{100 / 799.0, 0.9}, {400 / 799.0, 0.6}}, 800);
        ASSERT_TRUE(channel.SplitIEAScan(scan));
        channel.SetCurrentAScan(scan);
        const auto expectDepth = [&](double depth) {
            const auto readout =
                channel.FormatReadout(channel.CurrentAScan(), ReadoutKind::SoundPathA);
            ASSERT_TRUE(readout);
            EXPECT_NEAR(readout->Value, depth, 0.2);
        };
        expectDepth(300 * 0.1875);

        channel.Freeze = FreezeMode::Frozen;
        channel.ChangeParamValue(MeasMode, ValueOf(MeasuringMode::Flank));
        channel.ChangeParamValue(MeasMode, ValueOf(MeasuringMode::Peak));
        expectDepth(300 * 0.1875);
        channel.Freeze = FreezeMode::Live;

        // A file has nothing but the samples.
        CAScan stored(400);
        stored.SetData(channel.CurrentAScan().GetSamples(), channel.CurrentAScan().GetSamples2());
        channel.Recorded = true;
        channel.EvaluateGates(stored);
        EXPECT_NEAR(EchoPath(channel)(stored), 300 * 0.1875, 0.3);
        EXPECT_EQ(EchoPath(channel).KnowsSurface(stored), !viewed);
        channel.Recorded = false;
    }
}

TEST_F(Measurement, RecordedTracesWithoutASurfaceBeginWithNoise) {
    Set({{Gain, float(Gain0)}, {IEThreshold, 20}, {IEActive, 1}});
    const auto find = [&](std::initializer_list<double> heights) {
        std::vector<std::vector<int16_t>> traces;
        for (const double height : heights)
            traces.push_back(SyntheticTrace(height < 0 ? 0 : 50, {{0, height}, {0.5, 0.9}}, Gain0));
        return FindMissingSurfaces(channel, traces.size(), [&](size_t i) {
            return TraceRecord{traces[i], traces[i]};
        });
    };
    constexpr double None = -1;
    EXPECT_THAT(find({0.5, 0.02, 0.1, None, 0.21, 0.9}),
                ElementsAre(false, true, false, false, false, false));
    EXPECT_THAT(find({0.5, 0.02, 0.02, 0.9}), testing::Each(false)) << "only half begin with one";
    Set({{Range, 10}});
    std::vector<int16_t> whole = SyntheticTrace(50, {{0, 0.5}}, Gain0), crossing = whole;
    crossing.front() = 0;
    EXPECT_THAT(FindMissingSurfaces(channel, 3,
                                    [&](size_t i) {
                                        const auto& trace = i == 1 ? crossing : whole;
                                        return TraceRecord{trace, trace};
                                    }),
                testing::Each(false))
        << "begins between two half waves";
    View(true);
    EXPECT_THAT(find({0.5, 0.02, 0.9}), testing::Each(false)) << "begins in the test piece";
    View(false);
    Set({{IEActive, 0}});
    EXPECT_THAT(find({0.5, 0.02, 0.9}), testing::Each(false)) << "no water";
}

TEST_F(Measurement, InterfaceEchoIsWhereItIsWhateverRaisesTheRange) {
    LookForSurface(50);
    Set({{Gain, float(Gain0)}});
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"nothing", [] {}},
        {"gate A's gain",
         [&] {
             Set({{AGain, float(Gain0 + 12)}});
             channel.AGainOn = true;
         }},
        {"time-corrected gain",
         [&] {
             channel.AGainOn = false;
             channel.SetChoice(DacMode::Tcg);
             channel.Curves.TcgTable.fill(4);
         }},
        {"the standard level",
         [&] {
             channel.SetChoice(DacMode::Off);
             channel.StandardLevel = 2;
             channel.StandardLevelOn = true;
         }},
    };
    for (const auto& [name, raise] : cases) {
        raise();
        CAScan scan = AScanWith({{20 / 799.0, 0.3}, {100 / 799.0, 0.9}, {700 / 799.0, 0.6}}, 800);
        ASSERT_TRUE(channel.SplitIEAScan(scan));
        EXPECT_FLOAT_EQ(scan.IETime, 3 + 98 * 0.125F) << name;
    }
}

TEST_F(Measurement, StripShowsWhatTheAScanShows) {
    channel.AGainOn = channel.BGainOn = true;
    Set({{Gain, 30}, {AGain, 24}, {BGain, 36}, {bStart, 30}, {bWidth, 50}});
    channel.Settle();
    channel.UpdateGates(CPulrec::AllGates);
    CAScan scan = AScanWith({{0.1, 0.4}, {0.4, 0.4}, {0.7, 0.4}, {0.9, 0.4}});
    for (const bool processed : {false, true}) {
        if (processed)
            channel.ProcessAScan(scan);
        std::vector<int> heights;
        for (const double position : {0.1, 0.4, 0.7, 0.9}) {
            const int index = int(std::lround(position * (Samples - 1)));
            heights.push_back(RoundToInt(channel.ScaleStripSample(&scan, index) / 5.11));
            if (processed) {
                EXPECT_EQ(heights.back(), RoundToInt(Height(scan, position)));
            }
        }
        EXPECT_THAT(heights, ElementsAre(20, 20, 80, 40)) << "gate A's gain counts in both gates";
    }
    EXPECT_EQ(channel.ScaleStripSample(&scan, Samples), -1);
    EXPECT_EQ(channel.ScaleStripSample(nullptr, 0), -1);
}

TEST_F(Measurement, StandardLevelBringsEveryEchoToOneHeight) {
    ShowEchoes(channel, {{0.2, 0.6}}, Gain0);
    channel.CaptureStandardLevel();
    EXPECT_NEAR(channel.StandardLevel, 0.6, 0.01);
    channel.Recorded = true;
    channel.EnableStandardLevel(true);
    for (const double height : {0.15, 0.6, 1.2}) {
        CAScan scan = AScanWith({{0.2, height}});
        channel.EvaluateGates(scan);
        EXPECT_NEAR(scan.GateA.PeakAmp, 0.6, 0.05) << height;
        CAScanProcParams asItIs;
        asItIs.Fixed = PP_NO_STANDARD_LEVEL;
        scan.SetProcParams(asItIs);
        channel.EvaluateGates(scan);
        EXPECT_NEAR(scan.GateA.PeakAmp, height, 0.02);
    }
    // A lifted probe leaves noise, from which no echo may come.
    for (const double noise : {0.0, 0.03, 0.09}) {
        CAScan lifted = AScanWith({{0.2, noise}});
        channel.EvaluateGates(lifted);
        EXPECT_EQ(lifted.GetProcParams().Gain, Gain0);
        EXPECT_LT(lifted.GateA.FlankPos, 0);
    }
}

TEST_F(Measurement, StandardLevelLeavesTheEchoThatLiesInTheGainOfGateB) {
    Set({{Gain, float(Gain0)}, {bStart, 30.1F}, {BGain, float(Gain0) + 12}}); // 4 times as high
    channel.BGainOn = true;
    channel.StandardLevel = 0.5F;
    channel.StandardLevelOn = true;
    for (const bool recorded : {false, true}) {
        channel.Recorded = recorded;
        channel.Settle();
        for (const auto& [sample, height, shown] :
             {std::tuple(80, 0.8, 0.5), {115, 0.3, 0.5}, {120, 0.2, 0.8}, {170, 0.2, 0.8}}) {
            SCOPED_TRACE(testing::Message() << recorded << " at " << sample);
            CAScan scan = AScanWith({{sample / 399.0, height}});
            channel.EvaluateGates(scan);
            EXPECT_NEAR(scan.GateA.PeakAmp, shown, 0.05);
            EXPECT_EQ(scan.GetProcParams().Gain == Gain0, shown != 0.5);
        }
    }
}

TEST_F(Measurement, SpectrumIsThereInALongRange) {
    channel.ChangeParamValue(Range, 50);
    channel.ChangeParamValue(HighFFT, 16);
    channel.ChangeParamValue(LowFFT, 12);
    ASSERT_EQ(channel.GetParamFloat(LowFFT), 12);
    channel.ChangeParamValue(Range, 400); // the instrument halves its rate
    ShowEchoes(channel, {{0.2, 0.6}}, Gain0);
    channel.RecomputeSpectrum();
    const auto band = channel.GetFFTBandIndices();
    ASSERT_TRUE(band);
    EXPECT_GT(band->Last - band->First, 1000);
    const float before = channel.GetParamFloat(HighFFT);
    channel.StepParamDown(HighFFT);
    EXPECT_LT(channel.GetParamFloat(HighFFT), before);
}

TEST_F(Measurement, SpectrumBandComesBackWithTheRange) {
    channel.ChangeParamValue(Range, 50);
    channel.ChangeParamValue(HighFFT, 16);
    channel.ChangeParamValue(LowFFT, 12);
    channel.ChangeParamValue(Range, 400);
    EXPECT_EQ(channel.GetParamFloat(LowFFT), 0);
    EXPECT_EQ(channel.GetParamFloat(HighFFT), 10);
    channel.ChangeParamValue(Range, 50);
    EXPECT_EQ(channel.GetParamFloat(LowFFT), 12);
    EXPECT_EQ(channel.GetParamFloat(HighFFT), 16);

    channel.ChangeParamValue(Range, 400);
    channel.ChangeParamValue(LowFFT, 3);
    channel.ChangeParamValue(Range, 50);
    EXPECT_EQ(channel.GetParamFloat(LowFFT), 3) << "chosen meanwhile";
}

TEST_F(Measurement, AutomaticGainGoesByTheEcho) {
    ShowEchoes(channel, {{0.2, 0.425}}, Gain0);
    channel.AutoGainGateA(true);
    EXPECT_EQ(channel.GetParamFloat(AGain), 36);
    EXPECT_TRUE(channel.IsGateAPeakAtTarget());
    ShowEchoes(channel, {}, Gain0); // the probe lost contact
    channel.AutoGainGateA(true);
    EXPECT_EQ(channel.GetParamFloat(AGain), 36);
    for (int round = 3; round <= 9; ++round)
        channel.AutoGainGateA(true);
    EXPECT_TRUE(channel.HasGateGain(CPulrec::BitGateA));
    channel.AutoGainGateA(true);
    EXPECT_FALSE(channel.HasGateGain(CPulrec::BitGateA)) << "gives up";
    EXPECT_EQ(channel.GetParamFloat(AGain), 30);
}

TEST_F(Measurement, HalfWidthOfTheEnvelopeSizesAReflector) {
    Set({{APIDR, 5}});
    ShowEchoes(channel, {{0.2, 0.8}}, Gain0);
    EXPECT_FALSE(channel.DefineFromHalfAmplitudeWidth()) << "live";
    EXPECT_EQ(channel.EvaluateHalfAmplitudeWidth(), -1);
    channel.SetFreezeMode(FreezeMode::PeakHold);
    ShowEchoes(channel, {{0.2, 0.8}}, Gain0);
    ASSERT_TRUE(channel.DefineFromHalfAmplitudeWidth());
    // The echo falls by a fifth with each sample, so that it is 5 samples wide at half its height.
    EXPECT_NEAR(channel.GetParamFloat(aWidth), 5 * 100 / 399.0, 0.05);
    EXPECT_NEAR(channel.GateA().Threshold, 40, 1);
    EXPECT_NEAR(channel.EvaluateHalfAmplitudeWidth(), 5, 0.3);

    channel.SetExtendedView(true); // a tenth more
    EXPECT_FALSE(channel.HasSizeFactor());
    channel.SetExtendedView(false);
    EXPECT_TRUE(channel.HasSizeFactor());
    channel.At(TofdMode).Cover(1); // four times the points
    channel.UpdateGates(CPulrec::AllGates);
    EXPECT_FALSE(channel.HasSizeFactor());
    channel.At(TofdMode).Uncover();
    EXPECT_TRUE(channel.HasSizeFactor());

    // At another range the same echo covers other points of the display, and another pulse or
    // filter makes it as wide as itself.
    for (const auto& [param, value] :
         {std::pair(Range, 50), {PulseWidth, 40}, {PulseShape, 1}, {Filter, 1}, {HighCut, 5}}) {
        SCOPED_TRACE(int(param));
        channel.ChangeParamValue(param, float(value));
        channel.SetGateA(2, 30, 40);
        channel.SetFreezeMode(FreezeMode::PeakHold);
        ShowEchoes(channel, {{0.2, 0.8}}, Gain0);
        EXPECT_EQ(channel.EvaluateHalfAmplitudeWidth(), -1);
        ASSERT_TRUE(channel.DefineFromHalfAmplitudeWidth());
        EXPECT_NEAR(channel.EvaluateHalfAmplitudeWidth(), 5, 0.3);
    }
}

TEST_F(Measurement, ReadoutsHaveTheirTexts) {
    Set({{ProbeDelay, 2}, {DisplayDelay, 10}, {USVelocity, 5920}, {Range, 50}, {MeasMode, 1}});
    Set({{aStart, 24}, {aWidth, 30}, {bStart, 60}, {bWidth, 13}, {aThreshold, 30}});
    channel.UpdateGates(CPulrec::AllGates);
    ShowEchoes(channel, {{0.5, 0.6}, {0.9, 0.3}}, Gain0);
    const QString us = LangText(Text::Microsecond), dB = LangText(Text::Decibel),
                  mm = LangText(Text::Millimetre), none = LangText(Text::NoReading);
    const std::pair<int, QString> cases[] = {
        {0, {}},       {1, "16.47 " + us}, {2, "48.7 " + mm},  {5, "6.0 " + dB},  {6, "60.0%"},
        {12, "30.0%"}, {13, "6.73 " + us}, {14, "19.9 " + mm}, {17, "-6.0 " + dB}};
    for (const auto& [readout, text] : cases)
        EXPECT_EQ(Text(readout), text) << readout;
    EXPECT_FALSE(channel.FormatReadout(channel.CurrentAScan(), ReadoutKind::Aws))
        << "only when selected";
    EXPECT_FALSE(channel.FormatReadout(AScanWith({}), ReadoutKind::HeightA)) << "not evaluated";

    // No echo: no level, but a height.
    ShowEchoes(channel, {}, Gain0);
    EXPECT_EQ(Text(5), none);
    EXPECT_EQ(Text(17), none);
    EXPECT_EQ(Text(6), "0.0%");
    ShowEchoes(channel, {{0.5, 0.6}}, Gain0);
    EXPECT_EQ(channel.ReadoutTexts()[0], "6.0 " + dB);
    Set({{aStart, 500}, {bStart, 500}});
    channel.UpdateGates(CPulrec::AllGates);
    ShowEchoes(channel, {{0.5, 0.6}}, Gain0);
    EXPECT_EQ(channel.ReadoutTexts()[0], none) << "the gates lie outside the display";
}

TEST_F(Measurement, IndicationIsRatedByItsEcho) {
    channel.At(MeasValue).Enable(true);
    channel.At(MeasValue).SetValue(20);
    struct Case {
        float measMode;
        double position, height;
        QString text;
    } const cases[] = {{0, 0.2, 0.63, "0.0 "},  {0, 0.2, 0.315, "6.0 "},
                       {1, 0.2, 1.26, "-6.0 "}, {0, 0.4, 0.315, "4.9 "},
                       {0, 0.2, 2.2, "> 200%"}, {2, 0.2, 0.315, "6.0 "},
                       {3, 0.2, 2.2, "> 200%"}, {0, 0.2, 0, LangText(Text::NoReading)}};
    for (const auto& [measMode, position, height, text] : cases) {
        Set({{MeasMode, measMode}});
        ShowEchoes(channel, {{position, height}}, Gain0);
        EXPECT_EQ(Text(-1), text) << height << " at " << position;
    }
}

TEST_F(Measurement, AlarmsFollowTheirLogic) {
    for (const bool withoutEcho : {false, true}) {
        for (const bool echo : {false, true}) {
            Set({{AlarmSwitchA, 1}, {AlarmLogicA, float(withoutEcho)}, {AlarmSwitchB, 0}});
            ShowEchoes(channel, {{0.2, echo ? 0.5 : 0.05}, {0.8, 0.5}}, Gain0);
            EXPECT_EQ(channel.IsGateAlarmActive(0), echo != withoutEcho);
            EXPECT_FALSE(channel.IsGateAlarmActive(1));
        }
    }
}

} // namespace
