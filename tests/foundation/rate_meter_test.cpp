#include "foundation/rate_meter.h"

#include <QThread>

#include <gtest/gtest.h>

TEST(RateMeter, TellsTheRateWhenAWindowHasPassed) {
    CRateMeter meter(40);
    for (int i = 0; i < 9; ++i)
        ASSERT_FALSE(meter.Tick());
    QThread::msleep(50);
    ASSERT_TRUE(meter.Tick());
    EXPECT_GT(meter.ElapsedMs, 40);
    EXPECT_FLOAT_EQ(meter.Rate, 10 / (float(meter.ElapsedMs) / 1000));
    EXPECT_FALSE(meter.Tick()); // the first of the next window
    QThread::msleep(50);
    ASSERT_TRUE(meter.Tick());
    EXPECT_FLOAT_EQ(meter.Rate, 2 / (float(meter.ElapsedMs) / 1000));
}
