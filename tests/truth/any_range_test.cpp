// One flaw behind water, seen by probes of different frequencies over short and long ranges, as
// files hold it of both generations of hardware. Its depth is right to a sample.

#include "foundation/round.h"
#include "model/channel/pulrec.h"
#include "model/echo_path.h"
#include "simulator/specimen.h"

#include <random>

namespace {

struct Look {
    double Range, Frequency; ///< mm, MHz
    int Generation;
    MeasuringMode Mode;
};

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
    scan.SetData(cut(raw.Maximum), cut(raw.Minimum));
    return scan;
}

/// Of a hundred flaws that reflect a quarter of the sound and more.
void ExpectTrueDepths(const Look& look) {
    PulseSettings settings{.Range = look.Range};
    settings.SampleCount = PointCount(settings);
    const double sample = look.Range / settings.SampleCount;
    const double ring = // of the surface, in millimetres of steel
        std::max(2.5 / look.Frequency * 5.92 / 2, 3 * sample);
    CPulrec channel;
    channel.Recorded = true;
    for (const auto& [param, value] : {std::pair{Param::USVelocity, 5920.0F},
                                       {Param::Gain, 30},
                                       {Param::Range, float(look.Range)},
                                       {Param::IEActive, 1},
                                       {Param::aSwitch, 1},
                                       {Param::aStart, float(ring)},
                                       {Param::aWidth, float(look.Range - ring)},
                                       {Param::aThreshold, 15},
                                       {Param::MeasMode, float(ValueOf(look.Mode))}})
        channel.SetParamValue(param, value);
    channel.UpdateGates(CPulrec::AllGates);

    std::mt19937 random(1);
    const auto between = [&](double least, double most) {
        return std::uniform_real_distribution(least, most)(random);
    };
    for (uint64_t shot = 0; shot < 100; ++shot) {
        const double depth = between(2 * ring, look.Range - ring);
        const double surface = 0.7 + between(0, 0.1) * settings.Duration();
        const double strength = between(0.25, 1);
        CAScan scan = Record(look, settings,
                             {{surface, 1.5 * CSpecimen::BackWallLevel},
                              {surface + depth * 2 / 5.92, strength * CSpecimen::BackWallLevel}},
                             shot);
        channel.EvaluateGates(scan);
        EXPECT_NEAR(EchoPath(channel)(scan), depth, sample);
    }
}

TEST(AnyRange, AFlawBehindWaterLiesWhereItIs) {
    for (const double range : {14, 20, 25, 37, 50, 75, 100, 200, 500})
        for (const double frequency : {2.25, 5.0, 10.0})
            for (const int generation : {1, 2})
                for (const MeasuringMode mode : {MeasuringMode::Flank, MeasuringMode::Peak}) {
                    SCOPED_TRACE(testing::Message() << range << " mm, " << frequency << " MHz, "
                                                    << generation << ", " << int(mode));
                    ExpectTrueDepths({range, frequency, generation, mode});
                }
}

} // namespace
