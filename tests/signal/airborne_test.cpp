#include "signal/airborne.h"

#include <cmath>
#include <gtest/gtest.h>

TEST(Airborne, TwoDistancesGiveAPlace) {
    const ProbePlace flat = FlatPosition(60, 80, 100);
    EXPECT_DOUBLE_EQ(flat.X, 36);
    EXPECT_DOUBLE_EQ(flat.Y, 48);
    EXPECT_EQ(FlatPosition(10, 200, 100).Y, 0); // no triangle

    EXPECT_NEAR(ScanLengthOnShell(100, 200), 54.19, 0.01);
    EXPECT_NEAR(ArcPosition(0, 100, 100, 200).X, 0, 1e-9);
    EXPECT_EQ(ArcPosition(0, 100, 100, 200).Y, -1);
    const ProbePlace middle = ArcPosition(130, 130, 100, 200);
    EXPECT_NEAR(middle.X, 54.19 / 2, 0.01);
    EXPECT_NEAR(middle.Y, 120, 1e-9);
    EXPECT_NEAR(SpanOfBase(480, 140), 116, 0.1);
}

TEST(Airborne, AngleOfTwoSources) {
    const CPositionCalc calc{.USVelocity = 0.001, .MicRad = 0};
    const auto angle = [&](ProbePlace first, ProbePlace second, bool behind) {
        const auto time = [](double x, double y) { return int32_t(std::hypot(x, y) * 1000); };
        return calc.ComputeProbeAngle({time(100 - first.X, first.Y), time(first.X, first.Y),
                                       time(100 - second.X, second.Y), time(second.X, second.Y)},
                                      100, behind);
    };
    EXPECT_NEAR(*angle({50, 100}, {30, 120}, false), 45, 0.05);
    EXPECT_NEAR(*angle({50, 120}, {30, 100}, true), -45, 0.05);
    EXPECT_EQ(angle({50, 120}, {30, 100}, false), 90); // turned round
    EXPECT_EQ(angle({50, 100}, {30, 120}, true), -90);
    EXPECT_EQ(angle({50, 100}, {50, 100}, false), std::nullopt);
}

TEST(Airborne, CalibrationTakesOnlyVelocitiesOfAir) {
    const CPositionCalc calc{.USVelocity = 0.0343};
    const CPositionCalc found = calc.Calibrated(60, 62, 124).value();
    EXPECT_NEAR(found.MetresPerSecond(), 331.9, 0.05);
    EXPECT_NEAR(found.ZeroOffset(), 8.13, 0.01);
    for (const double second : {62, 72, 2, 200})
        EXPECT_FALSE(calc.Calibrated(60, 62, second)) << second;
}
