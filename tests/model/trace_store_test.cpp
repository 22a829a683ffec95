#include "foundation/file_writer.h"
#include "foundation/parallel.h"
#include "model/ascan_evaluator.h"
#include "model/trace_store.h"
#include "support/set_params.h"
#include "support/synthetic_ascan.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

TEST(TraceStore, RecordsStayWhereTheyAreWhileManyThreadsAddMore) {
    constexpr size_t Count = 30'000; // several blocks
    const auto trace = [](size_t number) { return std::vector<int16_t>(400, int16_t(number)); };
    TraceStore store({.SampleCount = 400}, 1);
    ASSERT_TRUE(store.Set(0, {trace(0), trace(1)}));
    const TraceRecord first = store[0];
    store.Grow(Count);
    ParallelFor(Count / 2, [&](size_t i) { store.Set(2 * i, {trace(2 * i), trace(2 * i + 1)}); });

    EXPECT_EQ(store[0].First.data(), first.First.data());
    for (size_t i = 0; i < Count; i += 2) {
        ASSERT_TRUE(std::ranges::equal(store[i].First, trace(i))) << i;
        ASSERT_TRUE(std::ranges::equal(store[i].Second, trace(i + 1))) << i;
        ASSERT_FALSE(store[i + 1].HasSamples()) << i;
    }
}

TEST(TraceStore, ReplacesOnlyByWhatFits) {
    const std::vector<int16_t> two{1, 2}, other{3, 4}, three{5, 6, 7};
    const std::vector<int32_t> times{8, 9};
    TraceStore store({.SampleCount = 2, .Times = true}, 2'000'000'000); // as a file may claim
    ASSERT_TRUE(store.Set(5, {two, two, times, times}));
    EXPECT_FALSE(store.Set(5, {three, three}));
    EXPECT_FALSE(store.Set(store.Count(), {two, two}));
    EXPECT_FALSE(store[store.Count()].HasSamples());
    EXPECT_THAT(store[5].SecondTimes, ElementsAre(8, 9));

    ASSERT_TRUE(store.Set(5, {two, other}));
    EXPECT_THAT(store[5].Second, ElementsAre(3, 4));
    EXPECT_FALSE(store[5].HasTimes());
    ASSERT_TRUE(store.Set(5, {}));
    EXPECT_FALSE(store[5].HasSamples());
    EXPECT_THAT(store.Writable(5).Second, ElementsAre(0, 0));
}

TEST(TraceStore, ReadsAndWritesRecordsAsFilesHaveThem) {
    const QByteArray bytes = QByteArray::fromHex("0100 0200 03000000 04000000"
                                                 "0500 0600 00000000 00000000"
                                                 "0700 0800");
    TraceStore store({.SampleCount = 1, .Times = true}, 3);
    FileReader reader(bytes);
    store.Read(0, reader);
    store.Read(1, reader);
    EXPECT_THROW(store.Read(2, reader), FormatSizeManagerException);
    EXPECT_THAT(store[0].Second, ElementsAre(2));
    EXPECT_THAT(store[0].FirstTimes, ElementsAre(3));
    EXPECT_FALSE(store[1].HasTimes());

    FileWriter writer;
    for (size_t i = 0; i < 3; ++i)
        store.Write(i, writer);
    EXPECT_EQ(writer.Bytes(), bytes.first(24) + QByteArray(12, 0));
}

TEST(TraceStore, ARecordsNumberFromADamagedFileIsRefused) {
    TraceStore store({.SampleCount = 1}, 3);
    for (const size_t number : {size_t(3), size_t(1) << 30}) { // in the last block, and behind it
        FileReader reader(QByteArray(4, 1));
        EXPECT_THROW(store.Read(number, reader), FormatSizeManagerException) << number;
    }
}

/// Gate A lies over all of a range of 100 mm.
class StoredEchoes : public testing::Test {
protected:
    StoredEchoes() {
        using enum Param;
        Set(m_channel,
            {{Gain, 30}, {Range, 100}, {aSwitch, 1}, {aStart, 0}, {aWidth, 100}, {aThreshold, 10}});
        m_channel.UpdateGates(CPulrec::AllGates);
    }
    static CAScan Pulse(const std::vector<SyntheticEcho>& echoes) {
        const std::vector<int16_t> trace = SyntheticTrace(400, echoes, 30);
        CAScan scan(400);
        scan.SetData(trace, trace);
        return scan;
    }
    CPulrec m_channel;
};

TEST_F(StoredEchoes, AreFoundAsInAScansOfTheirOwn) {
    constexpr size_t Count = 1500;
    const auto place = [](size_t i) { return 0.1 + 0.8 * double(i) / Count; };
    TraceStore store({.SampleCount = 400}, Count);
    for (size_t i = 0; i < Count; ++i)
        if (i % 7)
            store.Set(i, Pulse({{place(i), 0.6}}).Traces());

    const CAScanEvaluator evaluator(m_channel);
    std::vector<CAScan> found(Count);
    evaluator.EvaluateAll(store, [&](size_t i, const CAScan& scan) { found[i] = scan; });
    for (size_t i = 0; i < Count; ++i) {
        ASSERT_EQ(found[i].Evaluated, i % 7 != 0) << i;
        if (!found[i].Evaluated)
            continue;
        ASSERT_NEAR(found[i].GateA.PeakPos, place(i), 0.004) << i;
        ASSERT_NEAR(found[i].GateA.PeakAmp, 0.6, 0.01) << i;
        CAScan own = Pulse({{place(i), 0.6}});
        evaluator.Evaluate(own);
        ASSERT_TRUE(std::ranges::equal(found[i].Display(), own.Display())) << i;
    }
    CAScanProcParams softer;
    softer.Fixed = PP_FIX_GAIN;
    softer.Gain = 24;
    EXPECT_NEAR(evaluator.Evaluate(store[1], softer)->GateA.PeakAmp, 0.3, 0.01);
}

TEST_F(StoredEchoes, MergeToTheStrongerOnesOnBothSidesOfTheZeroLine) {
    Set(m_channel, {{Param::Display, 3}});
    const CAScanEvaluator evaluator(m_channel);
    TraceStore store({.SampleCount = 400}, 1);
    EXPECT_TRUE(evaluator.MergePeak(store, 0, Pulse({{0.2, 0.8}, {0.5, 0.3}}).Traces()));
    EXPECT_TRUE(evaluator.MergePeak(store, 0, Pulse({{0.2, 0.4}, {0.5, -0.7}}).Traces()));
    const std::vector<int16_t> shorter(399, 1000);
    EXPECT_FALSE(evaluator.MergePeak(store, 0, {shorter, shorter}));

    const std::vector<int16_t> strongest = SyntheticTrace(400, {{0.2, 0.8}, {0.5, -0.7}}, 30);
    EXPECT_THAT(store[0].First, ElementsAreArray(strongest));
    EXPECT_THAT(store[0].Second, ElementsAreArray(strongest));
}

TEST_F(StoredEchoes, MergeToTheOrdinatesOfTheMergedRecord) {
    m_channel.StandardLevel = 0.5F;
    for (const bool standardLevel : {false, true}) {
        m_channel.StandardLevelOn = standardLevel;
        const CAScanEvaluator evaluator(m_channel);
        TraceStore store({.SampleCount = 400}, 1);
        for (const CAScan& pulse : {Pulse({{0.2, 0.8}}), Pulse({{0.5, 0.2}})}) {
            const CAScan merged = *evaluator.MergePeak(store, 0, pulse.Traces());
            EXPECT_TRUE(
                std::ranges::equal(merged.Display(), evaluator.Evaluate(store[0])->Display()))
                << standardLevel;
        }
    }
}

} // namespace
