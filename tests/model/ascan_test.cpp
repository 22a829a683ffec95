#include "foundation/logger.h"
#include "model/ascan_pool.h"

#include <gmock/gmock.h>
#include <thread>

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

CAScan MakeAScan(std::vector<int16_t> first, std::vector<int16_t> second,
                 std::vector<int32_t> times = {}) {
    CAScan scan(int(first.size()));
    scan.SetData(first, second, times, times);
    return scan;
}

void Process(CAScan& scan, std::vector<float> ordinates,
             DisplayMode displayMode = DisplayMode::FullWave) {
    std::ranges::copy(ordinates, scan.WritableDisplay().begin());
    CAScanProcParams params;
    params.DisplayMode = displayMode;
    scan.SetProcessed(params);
}

TEST(AScan, HoldsTracesAndTimes) {
    CAScan scan = MakeAScan({1, 2, 3}, {4, 5, 6}, {7, 8, 9});
    EXPECT_THAT(scan.GetSamples(), ElementsAre(1, 2, 3));
    EXPECT_THAT(scan.GetSamples2(), ElementsAre(4, 5, 6));
    EXPECT_THAT(scan.GetExtra2(), ElementsAre(7, 8, 9));

    const int16_t next[] = {10, 11, 12};
    scan.SetData(next, next);
    EXPECT_THAT(scan.GetSamples(), ElementsAre(10, 11, 12));
    EXPECT_FALSE(scan.HasExtra());

    scan.SetData(scan.GetSamples2(), scan.GetSamples()); // its own
    scan.SetData(std::span(next, 2), next);              // too short
    EXPECT_THAT(scan.GetSamples(), ElementsAre(10, 11, 12));

    scan.Reset();
    EXPECT_EQ(scan.SampleCount(), 3);
    EXPECT_FALSE(scan.HasSamples());
    EXPECT_TRUE(scan.GetSamples().empty());
}

TEST(AScan, CopiesStandAlone) {
    CAScan source = MakeAScan({1, 2}, {3, 4}, {5, 6});
    Process(source, {0.5F, 1});
    source.GateA.PeakPos = 0.25F;
    CAScan copy = MakeAScan({0, 0, 0}, {0, 0, 0});
    copy = source;
    source.Resize(1);
    EXPECT_THAT(copy.GetSamples2(), ElementsAre(3, 4));
    EXPECT_THAT(copy.GetExtra(), ElementsAre(5, 6));
    EXPECT_THAT(copy.Display(), ElementsAre(0.5F, 1));
    EXPECT_TRUE(copy.Processed);
    EXPECT_EQ(copy.GateA.PeakPos, 0.25F);
}

TEST(AScan, KeepsWhatItWasProcessedWith) {
    CAScanProcParams params;
    params.Fixed = PP_FIX_GAIN | PP_NO_STANDARD_LEVEL;
    params.Reject = 99;
    params.DisplayMode = DisplayMode::Logarithmic;
    params.Gain = -29.5F;
    params.TcgOn = true;
    params.ZoneA = {true, 0.1F, 0.2F, -95, 40};
    params.ZoneB = {false, 0.3F, 0.4F, 95, 50};
    params.Logic = 2;
    CAScan scan(4);
    scan.SetProcessed(params);
    const CAScanProcParams kept = scan.GetProcParams();
    EXPECT_EQ(kept.Fixed, params.Fixed);
    EXPECT_EQ(kept.Reject, 99);
    EXPECT_EQ(kept.DisplayMode, DisplayMode::Logarithmic);
    EXPECT_EQ(kept.Gain, -29.5F);
    EXPECT_TRUE(kept.TcgOn);
    EXPECT_EQ(kept.Logic, 2);
    EXPECT_TRUE(kept.ZoneA.On);
    EXPECT_EQ(kept.ZoneA.Threshold, -95);
    EXPECT_EQ(kept.ZoneA.Gain, 40);
    EXPECT_EQ(kept.ZoneB.End, 0.4F);
    EXPECT_EQ(kept.ZoneB.Threshold, 95);
}

TEST(AScan, PeakHoldKeepsTheStrongerSample) {
    struct Case {
        DisplayMode displayMode;
        std::vector<float> held, next;
        std::vector<int16_t> expected;
    };
    const Case cases[] = {
        {DisplayMode::FullWave, {100, 100, 100}, {99, 100, 101}, {1, 1, 2}},
        // In RF the distance from the zero line at 512 counts.
        {DisplayMode::RF, {500, 524, 600}, {530, 500, 520}, {2, 1, 1}},
    };
    for (const Case& c : cases) {
        CAScan held = MakeAScan({1, 1, 1}, {1, 1, 1}, {1, 1, 1});
        CAScan next = MakeAScan({2, 2, 2}, {2, 2, 2}, {2, 2, 2});
        Process(held, c.held, c.displayMode);
        Process(next, c.next, c.displayMode);
        EXPECT_TRUE(held.MergePeak(next));
        EXPECT_THAT(held.GetSamples(), testing::ElementsAreArray(c.expected));
        EXPECT_THAT(held.GetSamples2(), testing::ElementsAreArray(c.expected));
        EXPECT_THAT(held.GetExtra(), testing::ElementsAreArray(c.expected));
        EXPECT_FALSE(held.Processed);
        EXPECT_FALSE(held.MergePeak(next)) << "not processed since";
    }
    CAScan held = MakeAScan({1}, {1}), other = MakeAScan({2}, {2});
    Process(held, {1}, DisplayMode::FullWave);
    Process(other, {2}, DisplayMode::Negative);
    EXPECT_FALSE(held.MergePeak(other)) << "processed for another display";
    EXPECT_TRUE(held.Processed);
}

struct LogLines : LogHandler {
    explicit LogLines(std::vector<QString>& to) : lines(to) {}
    void Write(const QString& line) override { lines.push_back(line); }
    std::vector<QString>& lines;
};

TEST(AScanPool, HandsOutEmptyRecordsAndRefusesStrangers) {
    static std::vector<QString> lines; // the logger keeps its handlers
    Logger().AddHandler(std::make_unique<LogLines>(lines));
    ObjectPool pool;
    CAScan* scan = pool.TakeObject();
    *scan = MakeAScan({1}, {2});
    scan->GateA.Active = true;
    pool.ReturnObject(scan);
    EXPECT_TRUE(lines.empty());

    pool.ReturnObject(scan);
    ASSERT_EQ(lines.size(), 1);
    EXPECT_THAT(lines[0].toStdString(), HasSubstr("already returned"));

    CAScan own = MakeAScan({3}, {4});
    pool.ReturnObject(&own);
    ASSERT_EQ(lines.size(), 2);
    EXPECT_THAT(lines[1].toStdString(), HasSubstr("not allocated by it"));
    EXPECT_TRUE(own.HasSamples());

    std::vector<ObjectPool::Handle> all;
    for (int i = 0; i < 1000; ++i)
        all.push_back(pool.Take());
    for (const auto& taken : all) {
        EXPECT_EQ(taken->SampleCount(), 0);
        EXPECT_FALSE(taken->GateA.Active);
    }
    all.clear();
    EXPECT_EQ(lines.size(), 2);

    pool.TakeObject();
    pool.ReportAndClear();
    ASSERT_EQ(lines.size(), 3);
    EXPECT_THAT(lines[2].toStdString(), HasSubstr("Not all objects"));
}

TEST(AScanPool, GivesEachThreadItsOwn) {
    ObjectPool pool;
    std::vector<std::jthread> threads;
    std::atomic<int> mixedUp = 0;
    for (int16_t t = 1; t <= 4; ++t) {
        threads.emplace_back([&, t] {
            for (int round = 0; round < 2000; ++round) {
                std::vector<ObjectPool::Handle> held;
                for (int i = 0; i < 5; ++i) {
                    held.push_back(pool.Take());
                    *held.back() = MakeAScan({t, t}, {t, t});
                }
                for (const auto& scan : held)
                    mixedUp += scan->GetSamples2()[1] != t;
            }
        });
    }
    threads.clear();
    EXPECT_EQ(mixedUp, 0);
}

} // namespace
