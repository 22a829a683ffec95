// Probes ring for one cycle to three, receivers clip and hiss. Behind water, a wall is as thick as
// it is all the same: as files hold it of both generations of hardware, and live.

#include "model/channel/pulrec.h"
#include "model/echo_path.h"
#include "simulator/specimen.h"
#include "support/line_scan_desk.h"
#include "views/strips/column_gate.h"

#include <random>

namespace {

struct Probe {
    double Frequency; ///< MHz
    int Generation;
    MeasuringMode Mode;
    Habits With;
    double Range = 50; ///< mm
    float Gate = 25;   ///< thresholds, in percent of the screen
    double SurfaceGate = 20;
    double Surface = 1.5;   ///< times as high as the wall
    bool OneSided = false;  ///< the display shows one side of the zero line, and gates follow it
    bool WithTimes = false; ///< of each sample, which older hardware sends on demand
    int Hiss = 0;           ///< of what the receiver cuts off: samples differ by up to so much
};

constexpr double Wall = 12; // mm
constexpr double SteelPerMicrosecond = 5.92 / 2;

/// A tenth of a wavelength, and a sample. At 10 MHz also a tick of the clock for either echo: a
/// half wave has four.
double Right(double frequency, double range) {
    constexpr double Tick = SteelPerMicrosecond / 80;
    return 5.92 / frequency / 10 + range / 400 + (frequency < 10 ? 0 : 2 * Tick);
}

/// Older hardware begins its traces at the surface's first highest sample, newer at its flank.
CAScan Record(const Probe& probe, double water, double wall, uint64_t shot,
              const std::vector<CSpecimen::Echo>& flaws = {}) {
    std::vector<CSpecimen::Echo> echoes = {{water, probe.Surface * CSpecimen::BackWallLevel, true}};
    for (int n = 1; n <= 3; ++n)
        echoes.push_back({water + n * wall / SteelPerMicrosecond,
                          std::pow(0.6, n - 1) * CSpecimen::BackWallLevel});
    echoes.insert(echoes.end(), flaws.begin(), flaws.end());
    const Reception reception{probe.Frequency, 0.004, 1, shot};
    Habits with = probe.With;
    with.Inverted = double(shot % 2); // as steel inverts them, and as a focus may turn them back
    PulseSettings search{.Range = 400.5 / 80 * SteelPerMicrosecond, .With = with};
    const RawTraces gate = Receive(echoes, reception, search);
    const auto height = [](int32_t sample) { return std::abs(sample); };
    const auto start = probe.Generation < 2
                           ? std::ranges::max_element(gate.Maximum, {}, height)
                           : std::ranges::find_if(gate.Maximum, [&](int32_t sample) {
                                 return (probe.OneSided ? sample : height(sample)) >
                                        probe.SurfaceGate / 80 * CSpecimen::BackWallLevel;
                             });
    PulseSettings pulse{.Range = probe.Range, .With = with};
    pulse.Delay = double(start - gate.Maximum.begin()) / 80;
    RawTraces raw = Receive(echoes, reception, pulse);
    std::minstd_rand random(unsigned(shot) + 1);
    for (int32_t& sample : raw.Maximum)
        sample += int32_t(random() % unsigned(2 * probe.Hiss + 1)) - probe.Hiss;
    CAScan scan(pulse.SampleCount);
    if (probe.WithTimes)
        scan.SetData(PackSamples(raw.Maximum), PackSamples(raw.Minimum), raw.MaximumTimes,
                     raw.MinimumTimes);
    else
        scan.SetData(PackSamples(raw.Maximum), PackSamples(raw.Minimum));
    return scan;
}

struct Count {
    int Readings = 0, False = 0, TooThick = 0;

    void operator+=(const Count& more) {
        Readings += more.Readings;
        False += more.False;
        TooThick += more.TooThick;
    }
};

void SetUpFor(CPulrec& channel, const Probe& probe) {
    channel.Recorded = true;
    channel.ExtraTOFAccuracy = probe.WithTimes;
    // Behind the surface, which rings for longer at lower frequencies.
    const float start = float(std::min(3 + 4 * probe.With.Cycles / probe.Frequency, 7.5));
    for (const auto& [param, value] :
         {std::pair{Param::USVelocity, 5920.0F},
          {Param::Gain, 30},
          {Param::Range, float(probe.Range)},
          {Param::Display,
           float(ValueOf(probe.OneSided ? DisplayMode::Positive : DisplayMode::FullWave))},
          {Param::IEActive, 1},
          {Param::aSwitch, 1},
          {Param::aStart, start},
          {Param::aWidth, 20 - start},
          {Param::aThreshold, probe.Gate},
          {Param::MeasMode, float(ValueOf(probe.Mode))}})
        channel.SetParamValue(param, value);
    channel.UpdateGates(CPulrec::AllGates);
}

Count Measure(const Probe& probe, std::optional<float> gateStart = {}) {
    CPulrec channel;
    SetUpFor(channel, probe);
    if (gateStart) {
        channel.SetParamValue(Param::aStart, *gateStart);
        channel.UpdateGates(CPulrec::AllGates);
    }
    // Each probe has noise of its own.
    std::mt19937 random(unsigned(100 * probe.Range + 10 * probe.With.Cycles + probe.Frequency));
    std::uniform_real_distribution<> some(0, 0.2);
    Count count;
    // Grain moves the half waves of a computed probe's echoes.
    const double grain = probe.With.Probe > 0 ? 0.08 * 5.92 / 2 / probe.Frequency : 0;
    const double right = Right(probe.Frequency, probe.Range) + grain;
    for (int shot = 0; shot < 10; ++shot) {
        const double wall = Wall - 1 + 20 * some(random);
        CAScan scan = Record(probe, 2 + some(random), wall, random());
        channel.EvaluateGates(scan);
        const double error = EchoPath(channel)(scan) - wall;
        ++count.Readings;
        count.False += std::abs(error) > right;
        count.TooThick += error > right;
    }
    return count;
}

/// Of ten readings where an echo so many times as high as the wall's lies above it.
double Deepest(const Probe& probe, double above, double level) {
    CPulrec channel;
    SetUpFor(channel, probe);
    double deepest = 0;
    for (uint64_t shot = 0; shot < 10; ++shot) {
        const double water = 2 + double(shot) / 50;
        CAScan scan = Record(
            probe, water, Wall, shot,
            {{water + (Wall - above) / SteelPerMicrosecond, level * CSpecimen::BackWallLevel}});
        channel.EvaluateGates(scan);
        const double depth = EchoPath(channel)(scan);
        EXPECT_GT(depth, 0);
        deepest = std::max(deepest, depth);
    }
    return deepest;
}

/// However low its first half wave is, and whatever comes behind it.
TEST(OrdinaryProbes, AStripTellsHowHighTheFirstEchoIs) {
    for (const double cycles : {1.0, 2.0, 3.0})
        for (const double frequency : {2.0, 5.0, 10.0})
            for (const double noise : {0.0, 5.0}) {
                SCOPED_TRACE(testing::Message() << cycles << " cycles at " << frequency
                                                << " MHz, noise " << noise << " %");
                const Probe probe{
                    frequency, 2, MeasuringMode::Flank, {.Cycles = cycles, .Noise = noise}};
                CPulrec channel;
                SetUpFor(channel, probe);
                const ColumnGate gate(channel);
                for (uint64_t shot = 0; shot < 10; ++shot) {
                    const double water = 2 + double(shot) / 50,
                                 flaw = water + 11 / SteelPerMicrosecond;
                    const CAScan wall = Record(probe, water, 16, shot);
                    EXPECT_NEAR(gate.Measure(wall.Traces()).Height, 0.8, 0.07 + noise / 100);
                    const CAScan above =
                        Record(probe, water, 16, shot, {{flaw, 0.5 * CSpecimen::BackWallLevel}});
                    EXPECT_NEAR(gate.Measure(above.Traces()).Height, 0.4, 0.04 + noise / 100);
                }
            }
}

/// Only loud noise hides which half wave is the crest, and then a wall now and then reads too thin.
TEST(OrdinaryProbes, AWallBehindWaterIsAsThickAsItIs) {
    for (const auto& [generation, withTimes] : {std::pair{1, false}, {1, true}, {2, false}})
        for (const double clipping : {0.0, 100.0})
            for (const double noise : {0.0, 5.0, 10.0})
                for (const double ringing : {0.0, 1.0}) {
                    SCOPED_TRACE(testing::Message()
                                 << "generation " << generation << (withTimes ? " with times" : "")
                                 << ", clipped at " << clipping << " %, noise " << noise
                                 << " %, rings for " << ringing);
                    const int loud = noise > 5 ? 1 : 0;
                    Count all;
                    for (const double cycles : {1.0, 1.5, 2.0, 2.5, 3.0})
                        for (const double frequency : {2.0, 5.0, 10.0}) {
                            Count ofProbe;
                            for (const MeasuringMode mode :
                                 {MeasuringMode::Flank, MeasuringMode::Peak})
                                for (const double range : {20, 25, 30, 50, 100})
                                    ofProbe += Measure({.Frequency = frequency,
                                                        .Generation = generation,
                                                        .Mode = mode,
                                                        .With = {.Cycles = cycles,
                                                                 .Ringing = ringing,
                                                                 .Noise = noise,
                                                                 .Clipping = clipping},
                                                        .Range = range,
                                                        .WithTimes = withTimes});
                            EXPECT_LE(ofProbe.False, loud * ofProbe.Readings / 20)
                                << frequency << " MHz, " << cycles << " cycles";
                            all += ofProbe;
                        }
                    EXPECT_LE(all.False, loud * all.Readings / 150);
                    EXPECT_EQ(all.TooThick, 0);
                }
}

/// A column of a B-scan keeps the shallowest of all readings there, so that rare errors add up.
TEST(OrdinaryProbes, AWallIsAsThickByTheShallowestOfManyReadings) {
    constexpr int Walls = 30, Readings = 25;
    for (const int generation : {1, 2})
        for (const auto& [clipping, noise] : {std::pair{0.0, 5.0}, {100.0, 10.0}})
            for (const auto& [frequency, range] :
                 {std::pair{2.0, 50.0}, {5.0, 30.0}, {5.0, 50.0}, {10.0, 30.0}}) {
                SCOPED_TRACE(testing::Message()
                             << "generation " << generation << ", clipped at " << clipping << " %, "
                             << frequency << " MHz, " << range << " mm");
                const Probe probe{.Frequency = frequency,
                                  .Generation = generation,
                                  .Mode = MeasuringMode::Flank,
                                  .With = {.Cycles = 3, .Noise = noise, .Clipping = clipping},
                                  .Range = range,
                                  .SurfaceGate = 30};
                CPulrec channel;
                SetUpFor(channel, probe);
                int tooThin = 0;
                for (int i = 0; i < Walls; ++i) {
                    const double wall = Wall - 1.5 + i * 0.17;
                    double shallowest = wall;
                    for (int shot = 0; shot < Readings; ++shot) {
                        CAScan scan =
                            Record(probe, 2 + shot * 0.0008, wall, uint64_t(Readings * i + shot));
                        channel.EvaluateGates(scan);
                        shallowest = std::min<double>(shallowest, EchoPath(channel)(scan));
                    }
                    tooThin += shallowest < wall - Right(frequency, range);
                }
                EXPECT_LE(tooThin, Walls / 10);
            }
}

/// An instrument may put the highest samples into one trace, and the lowest into the other.
TEST(OrdinaryProbes, AWallIsAsThickWithASideInEitherTrace) {
    for (const int generation : {1, 2})
        for (const double frequency : {2.0, 5.0, 10.0}) {
            SCOPED_TRACE(testing::Message()
                         << "generation " << generation << ", " << frequency << " MHz");
            Count all;
            for (const double cycles : {1.0, 2.0, 3.0})
                for (const double clipping : {0.0, 100.0})
                    for (const double range : {25, 50, 100})
                        all += Measure({frequency,
                                        generation,
                                        MeasuringMode::Flank,
                                        {.Cycles = cycles, .Clipping = clipping, .Sides = 1},
                                        range});
            EXPECT_EQ(all.False, 0);
        }
}

/// No probe's echo has the hill of another's. Where noise hides which half wave is the highest, a
/// wall reads too thin by one, and hardly ever too thick.
TEST(OrdinaryProbes, AWallIsHardlyEverTooThickWhateverTheShapeOfItsEcho) {
    for (const int generation : {1, 2})
        for (const double shape : {1.0, 1.5, 3.0, 4.0})
            for (const double noise : {0.0, 5.0, 10.0}) {
                SCOPED_TRACE(testing::Message() << "generation " << generation << ", shape "
                                                << shape << ", noise " << noise << " %");
                Count all;
                for (const double cycles : {1.0, 1.5, 2.0, 2.5, 3.0})
                    for (const double clipping : {0.0, 100.0})
                        for (const double range : {25, 30, 50, 100})
                            all += Measure({5,
                                            generation,
                                            MeasuringMode::Flank,
                                            {.Cycles = cycles,
                                             .Shape = shape,
                                             .Noise = noise,
                                             .Clipping = clipping},
                                            range});
                EXPECT_LE(all.False, all.Readings / (generation < 2 ? 16 : 80));
                EXPECT_LE(all.TooThick, noise > 0 ? 1 : 0);
            }
}

/// No formula describes the echoes of these, and grain changes those from within.
TEST(OrdinaryProbes, AWallIsAsThickAsItIsWithProbesThatWereComputed) {
    for (const int generation : {1, 2})
        for (double probe = 1; probe <= 6; ++probe)
            for (const double clipping : {0.0, 100.0}) {
                SCOPED_TRACE(testing::Message() << "generation " << generation << ", probe "
                                                << probe << ", clipped at " << clipping << " %");
                Count all;
                for (const double noise : {0.0, 3.0, 5.0})
                    for (const MeasuringMode mode : {MeasuringMode::Flank, MeasuringMode::Peak})
                        for (const double range : {25, 30, 50, 100})
                            all += Measure({5,
                                            generation,
                                            mode,
                                            {.Probe = probe,
                                             .Cycles = 3, // for the gate's start
                                             .Noise = noise,
                                             .Clipping = clipping},
                                            range});
                // Its traces may begin with the later of two equal half waves, as the wall's don't.
                const bool isUnclear = generation < 2 && probe == 6;
                EXPECT_LE(all.False, all.Readings / (isUnclear ? 4 : 20));
                EXPECT_EQ(all.TooThick, 0);
            }
}

/// The surface rings nearly as high as the wall's echo, until shortly before it.
TEST(OrdinaryProbes, AWallHasItsPeakBehindTheRingingOfTheSurface) {
    constexpr double Wavelength = 5.92 / 2;
    for (const int generation : {1, 2})
        for (const auto& [number, start] : {std::pair{4.0, 7.5F}, {5.0, 9.0F}})
            for (const double behind : {1.0, 1.2, 1.4}) {
                const double wall = double(start) + behind;
                SCOPED_TRACE(testing::Message() << "generation " << generation << ", probe "
                                                << number << ", " << wall);
                const Probe probe{2, generation, MeasuringMode::Peak, {.Probe = number}, 50};
                CPulrec channel;
                SetUpFor(channel, probe);
                channel.SetParamValue(Param::aStart, start);
                channel.UpdateGates(CPulrec::AllGates);
                CAScan scan = Record(probe, 2, wall, 0);
                channel.EvaluateGates(scan);
                EXPECT_NEAR(EchoPath(channel)(scan), wall, Wavelength / 4);
            }
}

/// Nobody sees how high it is where the receiver cuts it off, and so a wall may read too thin.
TEST(OrdinaryProbes, NoWallIsTooThickBehindAHighSurfaceThatRings) {
    for (const int generation : {1, 2})
        for (const double surface : {3, 6, 10, 16})
            for (const double ringing : {0.5, 1.0, 2.0}) {
                SCOPED_TRACE(testing::Message()
                             << "generation " << generation << ", " << surface
                             << " times as high as the wall, rings for " << ringing << " us");
                Count all;
                for (const double cycles : {1, 2, 3})
                    for (const double noise : {0, 5, 10})
                        for (const double range : {25, 50})
                            all += Measure({.Frequency = 5,
                                            .Generation = generation,
                                            .Mode = MeasuringMode::Flank,
                                            .With = {.Cycles = cycles,
                                                     .Ringing = ringing,
                                                     .Noise = noise,
                                                     .Clipping = 100},
                                            .Range = range,
                                            .Surface = surface},
                                           10);
                EXPECT_EQ(all.TooThick, 0);
                // What rings on for long may hide how long the probe's own echo is.
                const bool isHidden = surface * ringing > 5;
                EXPECT_LE(all.False, isHidden ? all.Readings : all.Readings / 50);
            }
}

/// The receiver cuts the surface's echo off, which hides its crest, but not the wall's. Steel in
/// water returns eight times as much from its surface as from behind.
TEST(OrdinaryProbes, AWallIsAsThickBehindASurfaceFarTooHighForTheReceiver) {
    constexpr int Percent = int(CSpecimen::BackWallLevel / 80);
    for (const auto& [generation, withTimes, hiss] :
         {std::tuple{1, false, 0}, {1, true, 0}, {2, false, 0}, {2, false, Percent / 2}})
        for (const double surface : {2, 3, 8, 12}) {
            SCOPED_TRACE(testing::Message()
                         << "generation " << generation << (withTimes ? ", with times, " : ", ")
                         << surface << " times as high as the wall, hiss " << hiss);
            Count all;
            for (const double cycles : {1.0, 1.5, 2.0, 2.5, 3.0})
                for (const double part : {0.2, 0.3, 0.5}) // of the echo, in which it rises
                    for (const double noise : {0, 5, 10})
                        for (const auto& [frequency, range] :
                             {std::pair{5.0, 25.0}, {5.0, 50.0}, {10.0, 120.0}})
                            all += Measure({.Frequency = frequency,
                                            .Generation = generation,
                                            .Mode = MeasuringMode::Flank,
                                            .With = {.Cycles = cycles,
                                                     .Rise = part * cycles,
                                                     .Noise = noise,
                                                     .Clipping = 100},
                                            .Range = range,
                                            .Surface = surface,
                                            .WithTimes = withTimes,
                                            .Hiss = hiss});
            EXPECT_LE(all.False, all.Readings / 50);
            EXPECT_LE(all.TooThick, 1);
        }
}

/// The gate finds the very first of an echo's rise, of which a trace of newer hardware shows the
/// less, the higher the surface's gate lies.
TEST(OrdinaryProbes, AWallIsNotRaggedWhereTheGateIsJustAboveTheNoise) {
    for (const int generation : {1, 2})
        for (const double clipping : {0.0, 100.0})
            for (const double surfaceGate : {20, 40}) {
                SCOPED_TRACE(testing::Message()
                             << "generation " << generation << ", clipped at " << clipping
                             << " %, surface found at " << surfaceGate << " %");
                Count all;
                for (const double cycles : {2.0, 2.5, 3.0})
                    for (const double range : {20, 25, 30, 50, 100})
                        for (const float gate : {10, 12, 15, 20})
                            all += Measure({5,
                                            generation,
                                            MeasuringMode::Flank,
                                            {.Cycles = cycles, .Noise = 3, .Clipping = clipping},
                                            range,
                                            gate,
                                            surfaceGate});
                EXPECT_LE(all.False, 1);
                EXPECT_EQ(all.TooThick, 0);
            }
}

/// Real probes rise faster than they fall, and older hardware shows only how they fall.
TEST(OrdinaryProbes, AWallIsNeverTooThickWithAProbeThatRisesFast) {
    for (const int generation : {1, 2})
        for (const double frequency : {2.0, 5.0})
            for (const double range : {30, 50, 100}) {
                SCOPED_TRACE(testing::Message() << "generation " << generation << ", " << frequency
                                                << " MHz, " << range << " mm");
                const Count count = Measure({frequency,
                                             generation,
                                             MeasuringMode::Flank,
                                             {.Cycles = 2, .Rise = 0.6},
                                             range});
                EXPECT_EQ(count.TooThick, 0);
                EXPECT_LE(count.False, 1);
            }
}

/// Two or three wavelengths thick: the echo of the surface hardly ends before that of the wall.
TEST(OrdinaryProbes, AThinWallIsNotTooThickAtItsPeak) {
    constexpr double Wavelength = 5.92 / 5;
    for (const int generation : {1, 2})
        for (const double clipping : {0.0, 100.0})
            for (const double cycles : {2.5, 2.75, 3.0}) {
                SCOPED_TRACE(testing::Message() << "generation " << generation << ", clipped at "
                                                << clipping << " %, " << cycles << " cycles");
                const Probe probe{5,
                                  generation,
                                  MeasuringMode::Peak,
                                  {.Cycles = cycles, .Rise = 0.37 * cycles, .Clipping = clipping}};
                CPulrec channel;
                SetUpFor(channel, probe);
                channel.SetParamValue(Param::aStart,
                                      float((generation < 2 ? 2 : 2.4) * Wavelength));
                channel.UpdateGates(CPulrec::AllGates);
                int tooThick = 0;
                for (int i = 0; i < 40; ++i) {
                    const double wall = (2.4 + i * 0.04) * Wavelength;
                    CAScan scan = Record(probe, 2 + i % 7 * 0.03, wall, uint64_t(i));
                    channel.EvaluateGates(scan);
                    tooThick += EchoPath(channel)(scan) > wall + Right(5, probe.Range);
                }
                EXPECT_EQ(tooThick, 0);
            }
}

/// Its trace may begin in the very half wave that is highest, and gate A one before that.
TEST(OrdinaryProbes, AWallIsNotRaggedWhereTheSurfaceIsSeenFromOneSideOnly) {
    for (const auto& [rise, surfaceGate, gate] :
         {std::tuple{0.55, 20.0, 10.0F}, {0.65, 30.0, 15.0F}, {0.7, 40.0, 20.0F}}) {
        SCOPED_TRACE(testing::Message()
                     << "rises in " << rise << ", surface found at " << surfaceGate << " %");
        Count all;
        for (const double cycles : {2.0, 3.0})
            for (const double range : {20, 25, 30, 50, 100})
                all += Measure({5,
                                2,
                                MeasuringMode::Flank,
                                {.Cycles = cycles, .Rise = rise},
                                range,
                                gate,
                                surfaceGate,
                                true});
        EXPECT_LE(all.False, 1);
    }
}

/// Cut off, it has several half waves of the same height.
TEST(OrdinaryProbes, AWallIsAsThickWhereOneSideOfAClippedSurfaceIsSeen) {
    for (const double cycles : {2.0, 2.5, 3.0})
        for (const double range : {30, 50}) {
            const Count count = Measure({.Frequency = 2,
                                         .Generation = 2,
                                         .Mode = MeasuringMode::Flank,
                                         .With = {.Cycles = cycles, .Clipping = 100},
                                         .Range = range,
                                         .SurfaceGate = 25,
                                         .OneSided = true});
            EXPECT_EQ(count.False, 0) << cycles << " cycles, " << range << " mm";
        }
}

/// Its trace begins in the rise of the crest, and either of two samples may be the highest.
TEST(OrdinaryProbes, AWallIsAsThickWhereTheSurfacesCrestLiesBetweenTwoSamples) {
    for (const double range : {35.0, 35.5, 36.0}) {
        const Probe probe{.Frequency = 5,
                          .Generation = 2,
                          .Mode = MeasuringMode::Peak,
                          .With = {},
                          .Range = range,
                          .OneSided = true};
        CPulrec channel;
        SetUpFor(channel, probe);
        for (int i = 0; i < 40; ++i) {
            const double wall = Wall + i * 0.025;
            CAScan scan = Record(probe, 2 + i * 0.053, wall, uint64_t(i));
            channel.EvaluateGates(scan);
            EXPECT_NEAR(EchoPath(channel)(scan), wall, Right(5, range)) << range << ' ' << i;
        }
    }
}

/// Half as high or as high as the wall's, its echo falls before that rises, or overlaps with it.
TEST(OrdinaryProbes, AFlawCloseToTheBackWallIsNotTakenForIt) {
    for (const int generation : {1, 2})
        for (const double clipping : {0.0, 100.0})
            for (const auto& [frequency, cycles, level, above] : {std::tuple{5.0, 1.5, 0.5, 1.0},
                                                                  {5.0, 1.5, 1.0, 1.0},
                                                                  {10.0, 3.0, 0.5, 1.0},
                                                                  {10.0, 3.0, 1.0, 1.0},
                                                                  {5.0, 2.5, 0.6, 1.0},
                                                                  {5.0, 2.5, 1.0, 1.0},
                                                                  {5.0, 2.0, 0.6, 1.0},
                                                                  {5.0, 2.0, 0.6, 1.5},
                                                                  {5.0, 2.0, 0.25, 1.4},
                                                                  {5.0, 3.0, 0.25, 2.1},
                                                                  {2.0, 2.5, 1.5, 3.0},
                                                                  {2.0, 2.0, 0.6, 2.0}}) {
                SCOPED_TRACE(testing::Message()
                             << "generation " << generation << ", clipped at " << clipping << " %, "
                             << frequency << " MHz, " << cycles << " cycles, " << level
                             << " times as high, " << above << " mm above it");
                for (const bool oneSided : {false, true}) {
                    const Probe probe{.Frequency = frequency,
                                      .Generation = generation,
                                      .Mode = MeasuringMode::Flank,
                                      .With = {.Cycles = cycles, .Clipping = clipping},
                                      .Gate = oneSided || level < 0.5 ? 15.0F : 25.0F,
                                      .OneSided = oneSided};
                    EXPECT_LT(Deepest(probe, above, level), Wall - above / 2) << oneSided;
                }
            }
}

/// A stretch as long as the surface is cut off reaches from the flaw's echo into the wall's.
TEST(OrdinaryProbes, AFlawIsNotTooDeepBehindASurfaceFarTooHighForTheReceiver) {
    for (const int generation : {1, 2})
        for (const double surface : {3.0, 8.0, 12.0})
            for (const auto& [frequency, above] :
                 {std::pair{5.0, 1.5}, {5.0, 2.0}, {5.0, 2.6}, {4.0, 3.3}}) {
                SCOPED_TRACE(testing::Message()
                             << "generation " << generation << ", " << frequency << " MHz, "
                             << above << " mm above it, surface " << surface << " times as high");
                const Probe probe{.Frequency = frequency,
                                  .Generation = generation,
                                  .Mode = MeasuringMode::Flank,
                                  .With = {.Cycles = 3, .Clipping = 100},
                                  .Gate = 15,
                                  .Surface = surface};
                EXPECT_LT(Deepest(probe, above, 0.6), Wall - above + Right(frequency, probe.Range));
            }
}

/// Drawn by lot, since what helps one probe may cost another. So close above the wall, not every
/// flaw can be told from it. More readings than usual show smaller losses.
TEST(OrdinaryProbes, NoMoreWallsAndFlawsAreFalseThanEver) {
    struct Case {
        int Generation;
        double Flaw;  ///< so many times as high as the wall, or none
        double False; ///< of 100,000 readings, as a share
    };
    const int readings = std::max(qEnvironmentVariableIntValue("TRUTH_READINGS"), 3000);
    for (const auto& [generation, flaw, share] : {Case{1, 0, 0.0039},
                                                  {1, 0.5, 0.2776},
                                                  {1, 1, 0.1475},
                                                  {2, 0, 0.0095},
                                                  {2, 0.5, 0.2172},
                                                  {2, 1, 0.0552}}) {
        std::mt19937 random(1);
        const auto one = [&random](std::initializer_list<double> of) {
            return *(of.begin() + random() % of.size());
        };
        const auto between = [&random](double least, double most) {
            return least + (most - least) * double(random() % 1000) / 1000;
        };
        int falseOnes = 0;
        for (int i = 0; i < readings; ++i) {
            const double frequency = one({2, 4, 5, 10}), cycles = one({1, 1.5, 2, 2.5, 3});
            const Probe probe{.Frequency = frequency,
                              .Generation = generation,
                              .Mode = MeasuringMode::Flank,
                              .With = {.Cycles = cycles,
                                       .Rise = one({0, 0.2, 0.3, 0.5}) * cycles,
                                       .Ringing = one({0, 0.5, 1}),
                                       .Noise = one({0, 3, 5, 10}),
                                       .Clipping = one({0, 100})},
                              .Range = one({20, 25, 30, 50, 100}),
                              .Surface = one({1.5, 3}),
                              .Hiss = int(one({0, 30}))};
            CPulrec channel;
            SetUpFor(channel, probe);
            channel.SetParamValue(Param::aStart, 9.5F); // behind the surface of each
            channel.UpdateGates(CPulrec::AllGates);
            const double water = between(2, 2.25), wall = between(14, 18);
            const double above = between(0.5, 1.5) * 5.92 / frequency;
            std::vector<CSpecimen::Echo> flaws;
            if (flaw > 0)
                flaws.push_back({water + (wall - above) / SteelPerMicrosecond,
                                 flaw * CSpecimen::BackWallLevel});
            CAScan scan = Record(probe, water, wall, random(), flaws);
            channel.EvaluateGates(scan);
            const double error = EchoPath(channel)(scan) - wall;
            falseOnes +=
                flaw > 0 ? error > -above / 2 : std::abs(error) > Right(frequency, probe.Range);
        }
        const double scatter = std::sqrt(share * (1 - share) / readings);
        EXPECT_LE(double(falseOnes) / readings, share + 3 * scatter)
            << "generation " << generation << ", flaw " << flaw << " times as high";
    }
}

/// Its echo is three or four times as high as the noise, which lies before it in the gate.
TEST(OrdinaryProbes, AWeakFlawIsAsDeepAsItIsInNoise) {
    constexpr double Depth = 8;
    for (const int generation : {1, 2})
        for (const MeasuringMode mode : {MeasuringMode::Flank, MeasuringMode::Peak}) {
            int readings = 0, tooThin = 0;
            for (const double frequency : {5.0, 10.0})
                for (const double cycles : {1.0, 2.0, 3.0})
                    for (const double range : {25, 50}) {
                        const Probe probe{
                            frequency, generation, mode, {.Cycles = cycles, .Noise = 10}, range};
                        CPulrec channel;
                        SetUpFor(channel, probe);
                        const float start = channel.GetParamFloat(Param::aStart);
                        channel.SetParamValue(Param::aWidth, float(Depth) + 2.5F - start);
                        channel.UpdateGates(CPulrec::AllGates);
                        const double halfWave = 5.92 / 4 / frequency;
                        for (uint64_t shot = 0; shot < 40; ++shot) {
                            const double water = 2 + double(shot) / 77;
                            CAScan scan = Record(probe, water, Wall, shot,
                                                 {{water + Depth / SteelPerMicrosecond,
                                                   0.45 * CSpecimen::BackWallLevel}});
                            channel.EvaluateGates(scan);
                            ++readings;
                            tooThin += EchoPath(channel)(scan) <
                                       Depth - halfWave - Right(frequency, range);
                        }
                    }
            EXPECT_LE(tooThin, readings / 50) << generation << ' ' << int(ValueOf(mode));
        }
}

/// Its echo is too low for the gate, and lies on the foot of the wall's.
TEST(OrdinaryProbes, AWallIsNotTooThickOverAWeakFlaw) {
    for (const int generation : {1, 2})
        for (const double clipping : {0.0, 100.0})
            for (const double range : {20, 25, 30}) {
                SCOPED_TRACE(testing::Message() << "generation " << generation << ", clipped at "
                                                << clipping << " %, " << range << " mm");
                const Probe probe{5,
                                  generation,
                                  MeasuringMode::Flank,
                                  {.Cycles = 3, .Clipping = clipping},
                                  range};
                EXPECT_LT(Deepest(probe, 1.5, 0.3), Wall + Right(5, range));
            }
}

/// Each column has the wall or the flaw that lies under it, while the scan is made and in its file.
/// A real instrument has several bad habits at once.
TEST(OrdinaryProbes, ABScanBehindWaterHasAllColumnsAndFlaws) {
    constexpr int End = 70; // with the inclusion from 42 to 58 mm, 5 mm deep
    struct Case {
        double Frequency, Cycles, Noise;
        const char* Habits;
    };
    for (const int generation : {1, 2})
        for (const Case& c : {Case{5, 1, 10, "habit clipping 0"},
                              {5, 2, 5, "habit clipping 0"},
                              {5, 2, 10, "habit clipping 100"},
                              {5, 2, 10, "habit sides 1"},
                              {5, 3, 10, "habit clipping 0"},
                              {2, 1, 0, "habit clipping 100"},
                              {10, 3, 10, "habit clipping 0"},
                              {5, 2.5, 5,
                               "habit clipping 100; habit jitter 0.1; habit twice 7; "
                               "habit swapped 5; habit settings 300"}}) {
            SCOPED_TRACE(testing::Message()
                         << generation << ", " << c.Frequency << " MHz, " << c.Habits);
            BScanDesk desk({.Generation = int16_t(generation)});
            for (const QString& order :
                 QStringList{"water 10", QString("habit cycles %1").arg(c.Cycles),
                             QString("habit noise %1").arg(c.Noise)} +
                     QString(c.Habits).split("; "))
                desk.Order(order);
            CPulrec& channel = GetActivePulrec();
            const double halfPeriod = 500 / c.Frequency; // ns; from 50 on, item 2, in steps of 5
            channel.ChangeParamValue(Param::PulseWidth, float(2 + (halfPeriod - 50) / 5));
            channel.AScanLogic = TraceLogic::Maximum; // else one trace has both sides
            InstrumentLink().SendAScanLogic(channel.ChannelNumber, channel.AScanLogic);
            channel.SetIEGateTimes(8, 22);
            channel.ChangeParamValue(Param::aStart, 4);
            channel.ChangeParamValue(Param::IEActive, 1);
            desk.Open();
            desk.BeginScan();
            desk.MoveTo(End);
            desk.Press(InstrumentKey::F8);
            const double right = Right(c.Frequency, channel.GetParamFloat(Param::Range));
            const auto expectTrue = [&](const BScanData& scan) {
                const CSpecimen plate;
                // Loud noise hides which half wave is the crest.
                const double hidden = c.Noise > 5 ? 5.92 / 4 / c.Frequency : 0;
                int flawed = 0, tooThin = 0, tooDeep = 0;
                for (int i = 0; i < scan.GetAScanCount(); ++i) {
                    const double x = scan.IndexToPosition(float(i)), depth = scan.GetDepth(i);
                    if (x > End - 2)
                        continue;
                    const double flaw = plate.InclusionDepth(x).value_or(Wall);
                    const double seen =
                        std::abs(depth - flaw) < std::abs(depth - Wall) ? flaw : Wall;
                    tooThin += depth < seen - right - hidden;
                    tooDeep += depth > seen + right;
                    flawed += depth < Wall - 1;
                }
                EXPECT_GE(flawed, 22);           // of 24
                EXPECT_LE(tooThin, c.Noise + 2); // of a hundred, most at a flaw's weak edges
                EXPECT_LE(tooDeep, 2);
            };
            expectTrue(desk.Screen->Scan());
            const auto saved = desk.SaveAndRead();
            ASSERT_TRUE(saved);
            expectTrue(*saved);
        }
}

} // namespace
