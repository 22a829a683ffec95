// One flaw behind water, seen by probes of different frequencies over short and long ranges, as
// files hold it of both generations of hardware. Its depth is right to a sample.

#include "foundation/round.h"
#include "model/ascan_evaluator.h"
#include "model/channel/pulrec.h"
#include "model/echo_path.h"
#include "model/trace_store.h"
#include "simulator/specimen.h"

#include <random>

namespace {

struct Look {
    double Range, Frequency; ///< mm, MHz
    int Generation;
    MeasuringMode Mode;
    DisplayMode Display = DisplayMode::FullWave;
    bool WithTimes = false; ///< of each sample, which older hardware sends on demand
};

void SetUpFor(CPulrec& channel, const Look& look, double gateStart) {
    // A search gain for thin walls: the first side waves reach the threshold, too.
    const float threshold = look.Range <= 50 && look.Frequency < 10 ? 5 : 15;
    channel.Recorded = true;
    channel.ExtraTOFAccuracy = look.WithTimes;
    for (const auto& [param, value] : {std::pair{Param::USVelocity, 5920.0F},
                                       {Param::Gain, 30},
                                       {Param::Range, float(look.Range)},
                                       {Param::IEActive, 1},
                                       {Param::aSwitch, 1},
                                       {Param::aStart, float(gateStart)},
                                       {Param::aWidth, float(look.Range - gateStart)},
                                       {Param::aThreshold, threshold},
                                       {Param::Display, float(ValueOf(look.Display))},
                                       {Param::MeasMode, float(ValueOf(look.Mode))}})
        channel.SetParamValue(param, value);
    channel.UpdateGates(CPulrec::AllGates);
}

/// It begins with the surface: older hardware at its crest, newer at the first sample over 20 %.
CAScan Record(const Look& look, const PulseSettings& settings,
              const std::vector<CSpecimen::Echo>& echoes, uint64_t shot) {
    PulseSettings pulse = settings;
    if (look.Generation < 2) {
        pulse.Delay = echoes.front().Time;
    } else { // the gate comes in front, as long as half the range
        pulse.Range *= 1.5;
        pulse.SampleCount += pulse.SampleCount / 2;
    }
    const RawTraces raw = Receive(echoes, {look.Frequency, 0.004, 1, shot}, pulse);
    const auto start = std::ranges::find_if(raw.Maximum, [&](int32_t sample) {
        return look.Generation < 2 || std::abs(sample) > 0.25 * CSpecimen::BackWallLevel;
    });
    const auto cut = [&](const std::vector<int32_t>& samples) {
        std::vector<int16_t> packed = PackSamples(samples);
        packed.erase(packed.begin(), packed.begin() + (start - raw.Maximum.begin()));
        packed.resize(size_t(settings.SampleCount));
        return packed;
    };
    CAScan scan(settings.SampleCount);
    const std::vector<int16_t> strongest = cut(raw.Maximum), weakest = cut(raw.Minimum);
    if (look.WithTimes)
        scan.SetData(strongest, weakest, raw.MaximumTimes, raw.MinimumTimes);
    else
        scan.SetData(strongest, weakest);
    return scan;
}

/// Of a hundred flaws that reflect a quarter of the sound and more.
void ExpectTrueDepths(const Look& look) {
    PulseSettings settings{.Range = look.Range};
    settings.SampleCount = PointCount(settings);
    const double sample = look.Range / settings.SampleCount;
    const double tick = 5.92 / 2 / 80; // of the clock that tells the times
    // At 10 MHz a half wave lasts four ticks: which one is the highest is not always seen.
    const double halfWave = look.Frequency < 10 ? 0 : 5.92 / 4 / look.Frequency;
    const double right =
        look.WithTimes ? std::min(1.5 * tick, sample) : std::max(sample, halfWave + sample / 2);
    const double ring = // of the surface, in millimetres of steel
        std::max(2.5 / look.Frequency * 5.92 / 2, 3 * sample);
    CPulrec channel;
    SetUpFor(channel, look, ring);

    std::mt19937 random(1);
    const auto between = [&](double least, double most) {
        return std::uniform_real_distribution(least, most)(random);
    };
    int aside = 0;
    for (uint64_t shot = 0; shot < 100; ++shot) {
        const double depth = between(2 * ring, look.Range - ring);
        const double surface = 0.7 + between(0, 0.1) * settings.Duration();
        const double strength = between(0.25, 1);
        CAScan scan = Record(look, settings,
                             {{surface, 1.5 * CSpecimen::BackWallLevel},
                              {surface + depth * 2 / 5.92, strength * CSpecimen::BackWallLevel}},
                             shot);
        channel.EvaluateGates(scan);
        // What is high enough may lie on the other side of the zero line.
        const bool mayBeHidden = look.Display != DisplayMode::FullWave;
        if (!mayBeHidden || HasFlank(scan.GateA)) {
            const double error = std::abs(EchoPath(channel)(scan) - depth);
            EXPECT_LT(error, right + 5.92 / look.Frequency) << int(look.Display);
            aside += error > right;
        }
    }
    EXPECT_LE(aside, 2) << int(look.Display); // where half waves and samples beat
}

TEST(AnyRange, AFlawBehindWaterLiesWhereItIs) {
    using enum MeasuringMode;
    using enum DisplayMode;
    for (const double range : {14, 20, 25, 37, 50, 75, 100, 200, 500})
        for (const double frequency : {2.25, 5.0, 10.0})
            for (const int generation : {1, 2})
                for (const MeasuringMode mode : {Flank, MeasuringMode::Peak, FirstPeak}) {
                    SCOPED_TRACE(testing::Message() << range << " mm, " << frequency << " MHz, "
                                                    << generation << ", " << int(mode));
                    for (const DisplayMode display : {FullWave, Negative, Positive, RF})
                        ExpectTrueDepths({range, frequency, generation, mode, display});
                    if (generation < 2)
                        ExpectTrueDepths({range, frequency, generation, mode, FullWave, true});
                }
}

/// Its echo runs into the one of the wall, which is three times as high.
TEST(AnyRange, AWeakFlawCloseToTheBackWallIsNotTakenForIt) {
    constexpr double Wall = 12;
    for (const auto& [frequency, gap] : {std::pair{2.25, 1.6}, {5.0, 1.0}, {5.0, 1.4}})
        for (const double range : {25, 50, 100})
            for (const int generation : {1, 2}) {
                SCOPED_TRACE(testing::Message() << range << " mm, " << frequency << " MHz, "
                                                << generation << ", " << gap);
                const Look look{range, frequency, generation, MeasuringMode::Flank};
                CPulrec channel;
                SetUpFor(channel, look, 5);
                for (const double strength : {0.2, 0.3})
                    for (uint64_t shot = 0; shot < 20; ++shot) {
                        const double surface = 1.5 + double(shot) / 99;
                        CAScan scan =
                            Record(look, {.Range = range},
                                   {{surface, 1.5 * CSpecimen::BackWallLevel},
                                    {surface + (Wall - gap) * 2 / 5.92,
                                     strength * CSpecimen::BackWallLevel},
                                    {surface + Wall * 2 / 5.92, 0.8 * CSpecimen::BackWallLevel}},
                                   shot);
                        channel.EvaluateGates(scan);
                        EXPECT_LT(EchoPath(channel)(scan), Wall - gap / 4) << strength;
                    }
            }
}

/// Over long ranges few samples lie between the two.
TEST(AnyRange, AFlawAsHighAsTheBackWallIsNotTakenForIt) {
    constexpr double Wall = 12, Gap = 1.5;
    for (const double range : {50, 100, 200})
        for (const int generation : {1, 2})
            for (const MeasuringMode mode : {MeasuringMode::Peak, MeasuringMode::FirstPeak}) {
                SCOPED_TRACE(testing::Message()
                             << range << " mm, " << generation << ", " << int(mode));
                CPulrec channel;
                SetUpFor(channel, {range, 5, generation, mode}, 5);
                for (uint64_t shot = 0; shot < 20; ++shot) {
                    const double surface = 1.5 + double(shot) / 99;
                    const auto echo = [&](double depth, double strength) {
                        return CSpecimen::Echo{surface + depth * 2 / 5.92,
                                               strength * CSpecimen::BackWallLevel};
                    };
                    CAScan scan =
                        Record({range, 5, generation, mode}, {.Range = range},
                               {echo(0, 1.5), echo(Wall - Gap, 1.2), echo(Wall, 1)}, shot);
                    channel.EvaluateGates(scan);
                    EXPECT_LT(EchoPath(channel)(scan), Wall - Gap / 2);
                }
            }
}

CSpecimen::Echo EchoAt(double depth, double level) {
    return {1.5 + depth * 2 / 5.92, level * CSpecimen::BackWallLevel};
}

/// The strongest samples come from another pulse than the surface, and so do their times.
TEST(AnyRange, PeakHoldBehindChangingWaterKeepsTheDepth) {
    for (const MeasuringMode mode : {MeasuringMode::Flank, MeasuringMode::Peak}) {
        const Look look{50, 5, 1, mode, DisplayMode::FullWave, true};
        CPulrec channel;
        SetUpFor(channel, look, 2);
        const auto record = [&](double surface, double surfaceLevel, double flawLevel) {
            CAScan scan = Record(look, {.Range = look.Range},
                                 {{surface, surfaceLevel * CSpecimen::BackWallLevel},
                                  {surface + 12 * 2 / 5.92, flawLevel * CSpecimen::BackWallLevel}},
                                 1);
            channel.EvaluateGates(scan);
            return scan;
        };
        CAScan held = record(13.5, 1.5, 0.3);
        ASSERT_TRUE(held.MergePeak(record(12.2, 1.2, 0.8)));
        channel.EvaluateGates(held);
        EXPECT_NEAR(EchoPath(channel)(held), 12, 50.0 / 400);
    }
}

/// One place of a scan gets pulses beside a flaw and on it.
TEST(AnyRange, PeakHoldAtTheRimOfAFlawKeepsItsDepthInEveryDisplay) {
    using enum DisplayMode;
    for (const DisplayMode display : {FullWave, Negative, Positive})
        for (const int generation : {1, 2}) {
            SCOPED_TRACE(testing::Message() << int(display) << ", " << generation);
            const Look look{50, 5, generation, MeasuringMode::Flank, display};
            CPulrec channel;
            SetUpFor(channel, look, 3);
            PulseSettings pulse{.Range = look.Range};
            pulse.With.Cycles = 2;
            TraceStore place({.SampleCount = pulse.SampleCount}, 1);
            for (const double flaw : {0.0, 0.4})
                ASSERT_TRUE(CAScanEvaluator(channel).MergePeak(
                    place, 0,
                    Record(look, pulse, {EchoAt(0, 1.5), EchoAt(5, flaw), EchoAt(12, 0.2)}, 1)
                        .Traces()));
            CAScan held(pulse.SampleCount);
            held.SetData(place[0].First, place[0].Second);
            channel.EvaluateGates(held);
            EXPECT_NEAR(EchoPath(channel)(held), 5, 50.0 / 400);
        }
}

/// Where a flaw slopes, one pulse has a half wave upwards where the next one has it downwards.
TEST(AnyRange, PeakHoldKeepsTheHeightThatADisplayOfOneSideShows) {
    std::mt19937_64 random(1);
    const auto upTo = [&](double most) { return most * double(random() % 1000) / 1000; };
    for (const DisplayMode display : {DisplayMode::Negative, DisplayMode::Positive}) {
        const Look look{50, 5, 2, MeasuringMode::Peak, display};
        CPulrec channel;
        SetUpFor(channel, look, 3);
        const CAScanEvaluator evaluator(channel);
        PulseSettings pulse{.Range = look.Range};
        pulse.With.Noise = 5;
        for (uint64_t number = 0; number < 200; ++number) {
            TraceStore place({.SampleCount = pulse.SampleCount}, 1);
            float highest = 0;
            for (uint64_t shot = 0; shot < 4; ++shot) {
                const CAScan next =
                    Record(look, pulse, {EchoAt(0, 1.5), EchoAt(5 + upTo(0.9), 0.3 + upTo(0.2))},
                           4 * number + shot);
                highest = std::max(highest, evaluator.Evaluate(next.Traces())->GateA.PeakAmp);
                evaluator.MergePeak(place, 0, next.Traces());
            }
            ASSERT_NEAR(evaluator.Evaluate(place[0])->GateA.PeakAmp, highest, 0.01) << number;
        }
    }
}

} // namespace
