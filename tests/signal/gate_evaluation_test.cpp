#include "signal/gate_evaluation.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <random>
#include <vector>

namespace {

/// The search as it is defined, one sample after the other.
CAScanGateResult PlainSearch(const std::vector<float>& s, const GateSettings& gate) {
    CAScanGateResult result;
    const int count = int(s.size());
    const float intervals = float(count - 1);
    const long from = std::lround(intervals * gate.Start);
    const long to = std::lround((gate.Start + gate.Width) * intervals);
    result.Active = gate.On && from < count && to > 0;
    if (!result.Active)
        return result;
    const int first = int(std::max(from, 0L)), last = int(std::min(to, count - 1L));
    const long level =
        std::lround(gate.Bipolar ? gate.Threshold * 2.56 + 511 : gate.Threshold * 5.11);
    const int sign = gate.Bipolar && level < 511 ? -1 : 1;
    const auto threshold = [&](int i) {
        return float(gate.Curve.empty() ? sign * level
                                        : gate.Curve[std::min(size_t(i), gate.Curve.size() - 1)]);
    };
    const float zero = gate.Bipolar ? 511 : 0, full = gate.Bipolar ? 256 : 511;

    float highest = sign * s[size_t(first)], firstPeakValue = 0;
    int peak = first, flank = highest >= threshold(first) ? first : -1, firstPeak = -1;
    for (int i = first + 1; i <= last; ++i) {
        const float value = sign * s[size_t(i)];
        if (flank < 0 && value >= threshold(i))
            flank = i;
        if (flank >= 0 && firstPeak < 0 && value < highest) {
            firstPeak = i - 1;
            firstPeakValue = sign * highest;
        }
        if (value > highest) {
            highest = value;
            peak = i;
        }
    }
    result.PeakPos = peak / intervals;
    result.PeakAmp = (sign * highest - (gate.Bipolar ? gate.PeakZero : 0)) / full;
    if (firstPeak >= 0) {
        result.FirstPeakPos = firstPeak / intervals;
        result.FirstPeakAmp = (firstPeakValue - zero) / full;
    }
    if (flank > first && gate.Curve.empty()) {
        const float before = s[size_t(flank) - 1], at = s[size_t(flank)];
        result.FlankPos = (float(flank - 1) + (float(level) - before) / (at - before)) / intervals;
        result.FlankAmp = (float(level) - zero) / full;
    } else if (flank >= 0) {
        result.FlankPos = flank / intervals;
        result.FlankAmp = (s[size_t(flank)] - zero) / full;
    }
    return result;
}

void ExpectSame(const CAScanGateResult& a, const CAScanGateResult& b) {
    EXPECT_EQ(a.Active, b.Active);
    for (const auto member :
         {&CAScanGateResult::FlankPos, &CAScanGateResult::FlankAmp, &CAScanGateResult::FirstPeakPos,
          &CAScanGateResult::FirstPeakAmp, &CAScanGateResult::PeakPos, &CAScanGateResult::PeakAmp})
        EXPECT_EQ(a.*member, b.*member);
}

TEST(GateEvaluation, FindsWhatASampleBySampleSearchFinds) {
    std::mt19937 random(3);
    const auto fraction = [&] { return float(random() % 1000) / 1000; };
    std::vector<int32_t> curve(300);
    for (int round = 0; round < 20000 && !testing::Test::HasFailure(); ++round) {
        std::vector<float> samples(size_t(random() % 5 == 0 ? 2 + random() % 40 : 400));
        // Coarse steps make plateaus and equal maxima; rare peaks make long searches.
        const unsigned coarse = 1 + random() % 200, rare = 1 + random() % 300;
        for (float& sample : samples)
            sample = float(random() % (random() % rare ? 100 : 1024) / coarse * coarse);
        GateSettings gate;
        gate.On = random() % 50;
        gate.Start = fraction() * 1.2F - 0.1F;
        gate.Width = fraction() * fraction();
        gate.Bipolar = random() % 2;
        gate.Threshold = int(random() % 100) - (gate.Bipolar ? 50 : 0);
        gate.PeakZero = random() % 2 ? 511 : 512;
        if (random() % 4 == 0) {
            for (size_t i = 0; i < curve.size(); ++i)
                curve[i] = int32_t(500 - i) * (gate.Threshold < 0 ? -1 : 1);
            gate.Curve = curve;
        }
        SCOPED_TRACE(round);
        ExpectSame(EvaluateGate(samples, gate), PlainSearch(samples, gate));
    }
}

TEST(GateEvaluation, InterpolatesTheFlankBetweenTwoSamples) {
    const std::vector<float> samples{100, 300, 500, 400, 0};
    GateSettings gate;
    gate.On = true;
    gate.Width = 1;
    gate.Threshold = 50;
    const CAScanGateResult result = EvaluateGate(samples, gate);
    EXPECT_FLOAT_EQ(result.FlankPos, 0.78F / 4);
    EXPECT_FLOAT_EQ(result.FlankAmp, 256.0F / 511);
    EXPECT_FLOAT_EQ(result.FirstPeakPos, 0.5F);
    EXPECT_FLOAT_EQ(result.PeakAmp, 500.0F / 511);
    gate.Start = 0.25F; // begins above the threshold
    EXPECT_FLOAT_EQ(EvaluateGate(samples, gate).FlankPos, 0.25F);
    EXPECT_FLOAT_EQ(EvaluateGate(samples, gate).FlankAmp, 300.0F / 511);
}

TEST(GateEvaluation, IsInvalidWhereThereIsNothingToMeasure) {
    GateSettings gate;
    gate.On = true;
    gate.Width = 0.5F;
    EXPECT_FALSE(EvaluateGate({}, gate).Active);
    const std::vector<float> one{500};
    EXPECT_FALSE(EvaluateGate(one, gate).Active);
    EXPECT_EQ(EvaluateGate(one, gate).PeakPos, -1);
    gate.Start = 1.5F;
    EXPECT_FALSE(EvaluateGate(std::vector<float>(400, 500.0F), gate).Active);
}

TEST(GateEvaluation, TakesThePreciseTimesOfItsSamples) {
    const std::vector<float> samples{0, 0, 400, 500, 100};
    const std::vector<int32_t> first{0, 0, 1000, 2000, 0}, second{0, 0, 1400, 2400, 0};
    GateSettings gate;
    gate.On = true;
    gate.Width = 1;
    gate.Threshold = 50;
    struct {
        int logic;
        float flank, peak;
    } const cases[] = {{0, 13, 25.5F}, {1, 8, 20.5F}, {2, 10.5F, 23}, {3, 8, 20.5F}, {4, -1, -1}};
    for (const auto& [logic, flank, peak] : cases) {
        const auto result = EvaluateGate(samples, gate, {first, second, logic, 2});
        EXPECT_FLOAT_EQ(result.FlankTime, flank) << logic;
        EXPECT_FLOAT_EQ(result.FirstPeakTime, peak) << logic;
        EXPECT_FLOAT_EQ(result.PeakTime, peak) << logic;
    }
}

} // namespace
