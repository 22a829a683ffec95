#include "signal/gain_table.h"
#include "signal/sample_decoding.h"
#include "support/packed_samples.h"

#include <array>
#include <cmath>
#include <gtest/gtest.h>
#include <numeric>
#include <random>

namespace {

constexpr double SampleScale = 3.1622773203367953;
/// The decoded sample that stands at full screen height at 0 dB.
const double FullHeightAt0dB = 255.5 * std::pow(10.0, 5.5);

// --- Decoding

TEST(SampleDecoding, EveryWordFollowsTheFormat) {
    constexpr double steps[] = {1, 6, 36, 216, 1296, 10368, 82944, 746496};
    std::vector<int16_t> words(65536);
    std::iota(words.begin(), words.end(), int16_t(INT16_MIN));
    for (const double scale : {SampleScale, 2.708559046587216}) {
        std::vector<int32_t> trace(words.size());
        DecodeSamples(words, trace, scale);
        for (size_t i = 0; i < words.size(); ++i) {
            const int word = words[i], code = (word >> 10) & 7, mantissa = word & 1023;
            double value = word < 0 ? (1024 - mantissa) * steps[7 - code] * scale
                                    : -mantissa * steps[code] * scale;
            value = std::trunc(std::clamp(value, -2147483648.0, 2147483647.0));
            int32_t alone = 0; // whole traces and single samples are decoded in different ways
            DecodeSamples({&words[i], 1}, {&alone, 1}, scale);
            ASSERT_EQ(alone, value) << word;
            ASSERT_EQ(trace[i], value) << word;
        }
    }
}

TEST(SampleDecoding, LogicChoosesOrCombinesTheTraces) {
    struct {
        double first, second;
        int logic;
        int32_t expected;
    } const cases[] = {{500, -200, 0, -200}, {500, -200, 1, 500},  {500, -200, 3, 500},
                       {500, -201, 2, 149},  {-500, 201, 2, -149}, {2e9, 2e9, 2, 2000000000}};
    for (const auto& [first, second, logic, expected] : cases) {
        const int16_t a = PackSample(first, SampleScale), b = PackSample(second, SampleScale);
        const int32_t exact =
            logic == 2
                ? int32_t((int64_t(DecodeSample(a, SampleScale)) + DecodeSample(b, SampleScale)) /
                          2)
                : DecodeSample(logic == 0 ? b : a, SampleScale);
        EXPECT_EQ(DecodeAScanSample(a, b, logic, SampleScale), exact);
        EXPECT_NEAR(exact, expected, std::abs(expected) * 0.02);
    }
    const std::array<int16_t, 1> word{100};
    std::array<int32_t, 1> untouched{42};
    DecodeAScanTrace(word, word, untouched, 4, SampleScale);
    EXPECT_EQ(untouched[0], 42);
}

// --- Scaling, against the definition written down sample by sample

class PlainScaling {
public:
    PlainScaling(const CAScanProcParams& settings, int count)
        : m_settings(settings), m_count(count) {}

    float Ordinate(int32_t decoded, int i) const {
        const float value = m_settings.TcgOn ? decoded * TcgFactor(i) : decoded;
        const float ordinate = 1023 - (value / Divisor(i) + 511);
        return Shown(ordinate);
    }
    int64_t WholeOrdinate(int32_t decoded, int i) const {
        const float value = m_settings.TcgOn ? std::round(decoded * TcgFactor(i)) : decoded;
        return Shown(int64_t(512) - int(value / Divisor(i)));
    }

private:
    template <class T>
    T Shown(T y) const {
        const int reject = int(std::lround(m_settings.Reject * 5.12));
        if (m_settings.DisplayMode >= DisplayMode::RF)
            return y;
        const T above = y < 512 ? 0 : 2 * y - 1024;
        const T below = y < 512 ? 2 * (512 - y) : 0;
        const T shown = m_settings.DisplayMode == DisplayMode::FullWave   ? above + below
                        : m_settings.DisplayMode == DisplayMode::Negative ? above
                                                                          : below;
        return shown < reject ? 0 : shown;
    }
    float TcgFactor(int i) const {
        return m_settings.TcgTable[m_count <= 400 ? std::lround(i * (400.0 / m_count))
                                                  : std::max((i * 2 + 1) * 400 / (m_count * 2), 0)];
    }
    float Divisor(int i) const {
        for (const CGainZone& zone : {m_settings.ZoneA, m_settings.ZoneB}) {
            const long first = std::lround(zone.Start * float(m_count - 1));
            const long last = std::lround(zone.End * float(m_count - 1));
            if (zone.On && last > 0 && i >= first && i <= last)
                return Factor(zone.Gain);
        }
        return Factor(m_settings.Gain);
    }
    static float Factor(float gain) { return float(std::pow(10.0, 5.5 - double(gain / 20))); }

    const CAScanProcParams& m_settings;
    int m_count;
};

TEST(GainTable, ScalesAsDefinedInEveryMode) {
    std::mt19937 random(4);
    std::array<float, 400> tcg;
    for (size_t i = 0; i < tcg.size(); ++i)
        tcg[i] = 1 + float(i) * 0.013F;
    const CGainZone none, middle{true, 0.3F, 0.6F, 0, 24}, point{true, 0.5F, 0.5F, 0, 50},
        empty{true, -0.5F, 0, 0, 90}, beyond{true, 0.7F, 1.4F, 0, 12.5F},
        behind{true, 1.01F, 2, 0, 90};
    const std::pair<CGainZone, CGainZone> zones[] = {{none, none},     {middle, none},
                                                     {point, middle},  {empty, beyond},
                                                     {beyond, middle}, {behind, point}};
    for (int mode = 0; mode <= 4; ++mode) {
        for (const auto& [zoneA, zoneB] : zones) {
            for (const int count : {1, 13, 400, 800, 1600}) {
                CAScanProcParams settings;
                settings.DisplayMode = DisplayMode(mode);
                settings.Gain = float(random() % 200) / 2;
                settings.Reject = int(random() % 30);
                settings.ZoneA = zoneA;
                settings.ZoneB = zoneB;
                settings.TcgTable = tcg.data();
                settings.TcgOn = random() % 2;
                std::vector<int32_t> decoded(size_t(count), 0), whole(size_t(count), 0);
                std::vector<float> ordinates(size_t(count), 0.0F);
                for (int32_t& value : decoded)
                    value = int32_t(std::pow(10, 10.0 * random() / random.max()) / 5) *
                            (random() % 2 ? 1 : -1);
                decoded.front() = INT32_MIN;
                GainTable().ScaleAScanF(decoded, ordinates, settings);
                GainTable().ScaleAScan(decoded, whole, settings);
                const PlainScaling plain(settings, count);
                for (int i = 0; i < count; ++i) {
                    const auto at = size_t(i);
                    const std::string place = "mode " + std::to_string(mode) + ", sample " +
                                              std::to_string(i) + " of " + std::to_string(count);
                    ASSERT_EQ(ordinates[at], plain.Ordinate(decoded[at], i)) << place;
                    if (std::abs(ordinates[at]) < 1e7F) {
                        ASSERT_EQ(whole[at], plain.WholeOrdinate(decoded[at], i)) << place;
                    }
                    if (!settings.TcgOn) {
                        ASSERT_EQ(GainTable().ScaleSample(decoded[at], i, count, settings),
                                  ordinates[at]);
                    }
                    ASSERT_NEAR(GainTable().ScaleSampleTCG(decoded[at], i, count, settings),
                                ordinates[at], 1e-3 + std::abs(ordinates[at]) * 1e-5);
                }
            }
        }
    }
}

TEST(GainTable, FullHeightIs511) {
    CAScanProcParams settings;
    settings.Reject = 100;
    const auto full = int32_t(FullHeightAt0dB);
    EXPECT_NEAR(GainTable().ScaleSample(full, 0, 400, settings), 0, 0) << "511 is below 512";
    settings.Reject = 0;
    EXPECT_NEAR(GainTable().ScaleSample(full, 0, 400, settings), 511, 0.001);
    settings.Gain = -6;
    EXPECT_NEAR(GainTable().ScaleSample(full, 0, 400, settings), 256.1, 0.1);
    EXPECT_NEAR(CGainTable::SampleLevel(1, 0), full, 10);
    EXPECT_NEAR(CGainTable::SampleLevel(-0.5, 20), full / 20.0, 1);
}

TEST(GainTable, LookupTakesTheNearestHalfDecibel) {
    struct {
        float gain;
        double exponent;
    } const cases[] = {{0, 5.5},     {-30, 7},       {110, 0},
                       {0.24F, 5.5}, {0.25F, 5.475}, {110.3F, -0.015}};
    for (const auto& [gain, exponent] : cases)
        EXPECT_NEAR(GainTable().Lookup(gain) / std::pow(10, exponent), 1, 1e-6) << gain;
}

TEST(GainTable, ClampKeepsDrawingOnScreen) {
    CAScanProcParams settings;
    settings.DisplayMode = DisplayMode::RF;
    settings.Gain = 110;
    const std::array<int32_t, 3> decoded{INT32_MAX, INT32_MIN, 100};
    std::array<int32_t, 3> ordinates{};
    GainTable().ScaleAScan(decoded, ordinates, settings, true);
    EXPECT_EQ(ordinates, (std::array<int32_t, 3>{0, 1024, 412}));
}

TEST(GainTable, GainForLevel) {
    struct {
        float amplitude, level;
        bool downwards;
        float change;
    } const cases[] = {{0.54F, 0.5F, false, 0},      {0.56F, 0.5F, false, -1},
                       {0.25F, 0.5F, false, 6},      {-0.54F, 0.5F, true, 0},
                       {-0.54F, 0.5F, false, -0.5F}, {0, 0.5F, false, 0},
                       {0.5F, 0, false, 0}};
    for (const auto& [amplitude, level, downwards, change] : cases)
        EXPECT_EQ(CGainTable::GainForLevel(30, amplitude, level, downwards), 30 + change)
            << amplitude;
}

TEST(LogScale, FollowsTheDecade) {
    std::array<float, 400> tcg;
    tcg.fill(2);
    CAScanProcParams settings;
    settings.TcgTable = tcg.data();
    for (const bool withTcg : {false, true}) {
        settings.TcgOn = withTcg;
        std::array<int32_t, 3> values{0, -2550, 255000000};
        std::array<float, 3> ordinates{};
        ApplyLogScaleF(values, ordinates, settings);
        ApplyLogScale(values, settings);
        for (size_t i = 0; i < 3; ++i) {
            const double value = std::array{0.0, 2550.0, 255000000.0}[i] * (withTcg ? 2 : 1);
            EXPECT_NEAR(ordinates[i], 20 * std::log10(value * 100 / 255 + 1), 1e-4);
            EXPECT_EQ(values[i], int(ordinates[i]));
        }
    }
}

} // namespace
