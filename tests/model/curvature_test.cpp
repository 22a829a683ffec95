#include "model/channel/pulrec.h"

#include <gtest/gtest.h>

using enum Param;

namespace {

TEST(Curvature, SwitchesDecideWhichDimensionsCount) {
    CPulrec channel;
    channel.SetParamValue(Angle, 45);
    channel.SetUseThickness(true);
    channel.SetParamValue(Thickness, 300);
    channel.SetUseThickness(true);
    EXPECT_NEAR(channel.GetDepth(float(300 * std::sqrt(2)) + 10), 300 - 7.071, 0.01);
    EXPECT_FALSE(channel.At(Diameter).IsEnabled());

    channel.SetParamValue(Diameter, 400);
    channel.SetUseDiameter(true);
    EXPECT_EQ(channel.GetParamFloat(Thickness), 200);
    EXPECT_TRUE(channel.At(Diameter).IsEnabled());
    EXPECT_NEAR(channel.GetSurfaceDistance(channel.Curvature.LegLength / 2), 157.08, 0.05);

    channel.SetUseDiameter(false);
    EXPECT_EQ(channel.At(Thickness).Max(), 500);
    EXPECT_EQ(channel.GetParamFloat(Thickness), 300) << "as it was set";
    EXPECT_TRUE(channel.At(Thickness).IsEnabled());

    channel.SetUseDiameter(true);
    channel.SetUseThickness(false);
    for (const Param param : {UseThickness, UseDiameter})
        EXPECT_EQ(channel.GetParamInt(param), 0);
    for (const Param param : {Thickness, Diameter})
        EXPECT_FALSE(channel.At(param).IsEnabled());
    EXPECT_NEAR(channel.GetDepth(10), 7.071, 0.001);
}

/// A beam of 45° in a wall of 9.5 mm: after one leg and 2 mm more it is as deep as that leaves.
TEST(Curvature, AWallIsKnownToATenthOfAMillimetre) {
    CPulrec channel;
    channel.SetParamValue(Angle, 45);
    channel.SetUseThickness(true);
    CPulrecParam& wall = channel.At(Thickness);
    EXPECT_EQ(wall.TypedDecimals(), 1);
    channel.ChangeParamValue(Thickness, wall.RoundTyped(9.5f));
    EXPECT_NEAR(channel.GetDepth(float((9.5 + 2) * std::sqrt(2))), 7.5, 0.001);
    EXPECT_EQ(wall.FormatValue(), QStringLiteral("9.5"));
    channel.SetUseDiameter(true);
    EXPECT_EQ(channel.At(Diameter).RoundTyped(114.3f), 114.3f);
}

} // namespace
