#include "model/scan_memory.h"

#include <gtest/gtest.h>

TEST(ScanMemory, AScanThatHasUsedItUpOpensAgainWhenOtherProgramsHaveTakenALittle) {
    constexpr double Machine = 1000;
    ScanMemory::Need full{.Cells = 1e6, .Slices = 100};
    {
        ScanMemory recording;
        for (ScanMemory::Need more = full; recording.Reserve(more, Machine - full.Megabytes());
             more.RecordBytes += 1e6)
            full = more;
    }
    EXPECT_TRUE(ScanMemory().Reserve(full, 0.95 * Machine));
    // One that is still to be recorded needs room for that.
    EXPECT_FALSE(ScanMemory().Reserve({.Cells = 5e6, .Slices = 100}, Machine));
}
