#include "signal/half_width.h"
#include "signal/spectrum.h"

#include <cmath>
#include <complex>
#include <gtest/gtest.h>
#include <numbers>
#include <thread>

namespace {

constexpr double SamplingRate = 80; // MHz

std::vector<int32_t> Tone(double megahertz, int count) {
    std::vector<int32_t> samples;
    for (int i = 0; i < count; ++i)
        samples.push_back(int32_t(
            std::lround(1e6 * std::sin(2 * std::numbers::pi * megahertz * i / SamplingRate))));
    return samples;
}

TEST(Spectrum, LengthFollowsTheBand) {
    EXPECT_EQ(SpectrumLength(0, 10), 4096);
    EXPECT_EQ(SpectrumLength(2, 3), 8192);
    EXPECT_EQ(SpectrumLength(5, 5.1F), 32768);
    EXPECT_EQ(SpectrumLength(5, 5), 32768);
}

TEST(Spectrum, MagnitudesAreThoseOfTheFourierSum) {
    const auto samples = Tone(3.1, 300);
    const auto magnitudes = ComputeMagnitudes(samples, 1024);
    ASSERT_EQ(magnitudes.size(), 1025U);
    for (const int k : {0, 1, 100, 158, 159, 700, 1023}) {
        std::complex<double> sum;
        for (size_t j = 0; j < samples.size(); ++j)
            sum +=
                double(samples[j]) * std::polar(1.0, 2 * std::numbers::pi * double(j) * k / 4096);
        const double expected = k == 0 ? std::max(sum.real(), 0.0) : std::abs(sum);
        EXPECT_NEAR(magnitudes[size_t(k)], expected, 50) << k; // of 1.5e8
    }
}

TEST(Spectrum, AToneStandsAtItsFrequency) {
    for (const bool logarithmic : {false, true}) {
        SpectrumScale scale{.Low = 1, .High = 9, .Height = 190, .Logarithmic = logarithmic};
        const auto curve = ScaleSpectrum(ComputeMagnitudes(Tone(5, 400), 4096), scale);
        ASSERT_EQ(curve.size(), 4096U);
        const SpectrumPeak peak = FindSpectrumPeak(curve, 8, 2, 20);
        EXPECT_NEAR(peak.Frequency, 5, 0.02);
        EXPECT_NEAR(peak.Amplitude, 190, 1); // cut to a whole number: on ARM 189.99 gives 189
        EXPECT_EQ(*std::ranges::min_element(curve), 0);
        // Half the magnitude is half the height, or 6 of 40 dB below the top.
        const double rest = std::sin(0.6034 * std::numbers::pi) / (0.6034 * std::numbers::pi);
        const auto beside = size_t(std::lround((5 + 0.6034 * SamplingRate / 400) / 20 * 4096));
        EXPECT_NEAR(curve[beside],
                    logarithmic ? 190 + 190 * 20 * std::log10(rest) / 40 : 190 * rest, 10);
        EXPECT_EQ(FindSpectrumPeak(curve, 0.2F, 0.21F, 20).Amplitude, -1);
        EXPECT_EQ(FindSpectrumPeak(curve, -1, 5, 20).Frequency, -1);
    }
}

TEST(Spectrum, IsFlatWithoutContrast) {
    const SpectrumScale scale{.Low = 1, .High = 9, .Height = 190, .Logarithmic = true};
    for (const float level : {0.0F, 0.5F, 700.0F}) {
        const auto curve = ScaleSpectrum(std::vector<float>(1025, level), scale);
        EXPECT_EQ(curve, std::vector<int16_t>(1024)) << level;
    }
    EXPECT_TRUE(ScaleSpectrum({}, scale).empty());
}

TEST(Spectrum, ThreadsDoNotDisturbOneAnother) {
    const auto expected = ComputeMagnitudes(Tone(5, 400), 1024);
    std::vector<std::jthread> threads;
    std::vector<int> wrong(8);
    for (size_t t = 0; t < wrong.size(); ++t)
        threads.emplace_back([&, t] {
            for (int i = 0; i < 50; ++i)
                wrong[t] += ComputeMagnitudes(Tone(5, 400), 1024) != expected;
        });
    threads.clear();
    EXPECT_EQ(wrong, std::vector<int>(8));
}

TEST(Spectrum, BandHasItsPlaces) {
    const auto band = FindSpectrumBand(0, 10, 20, 4096);
    ASSERT_TRUE(band);
    EXPECT_EQ(band->First, 0);
    EXPECT_EQ(band->Last, 2048);
    EXPECT_FALSE(FindSpectrumBand(5, 5, 20, 4096));
    EXPECT_FALSE(FindSpectrumBand(5, 21, 20, 4096));
}

TEST(HalfWidth, LiesBetweenTheFlanks) {
    // A triangle whose top is sample 50; it falls by 10 with each sample.
    const auto triangle = [](float top) {
        std::vector<float> samples;
        for (int i = 0; i < 101; ++i)
            samples.push_back(std::max(top - 10 * std::abs(float(i) - 50), 0.0F));
        return samples;
    };
    const auto width = FindHalfWidth(triangle(400), 10, 90);
    ASSERT_TRUE(width);
    EXPECT_NEAR(width->Start, 0.3, 1e-5);
    EXPECT_NEAR(width->Width, 0.4, 1e-5);
    EXPECT_EQ(width->Peak, 400);
    EXPECT_FALSE(FindHalfWidth(triangle(350), 10, 90)) << "lower than 70 %";
    EXPECT_FALSE(FindHalfWidth(triangle(470), 10, 90)) << "higher than 90 %";
    EXPECT_FALSE(FindHalfWidth(triangle(400), 101, 120)) << "behind the trace";
    EXPECT_FALSE(FindHalfWidth(std::vector<float>(100, 400.0F), 10, 90)) << "no flank";
}

} // namespace
