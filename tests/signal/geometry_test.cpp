#include "signal/geometry.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

constexpr auto Plate = TestPiece::Form::Plate;
constexpr auto Tube = TestPiece::Form::Tube;

TEST(BeamGeometry, FollowsTheBeamThroughPlatesAndTubes) {
    struct Case {
        TestPiece piece;
        double soundPath, depth, distance;
    };
    const TestPiece solid{.Angle = 60};
    const TestPiece straight{.Shape = Tube, .Angle = 0, .Thickness = 10, .Diameter = 100};
    const TestPiece plate{.Shape = Plate, .Angle = 45, .Thickness = 10};
    const TestPiece bar{.Shape = Tube, .Angle = 45, .Thickness = 40, .Diameter = 100};
    const TestPiece tube{.Shape = Tube, .Angle = 45, .Thickness = 10, .Diameter = 100};
    const TestPiece steep{.Shape = Tube, .Angle = 20, .Thickness = 68, .Diameter = 188};
    const double chord = 100 * std::sqrt(0.5);
    const Case cases[] = {
        {solid, 40, 20, 34.641},
        {straight, 7, 7, 0},
        {plate, 5, 3.536, 3.536},
        {plate, 20, 5.858, 14.142}, // on the way up
        {plate, 30, 1.213, 21.213}, // down again
        {bar, chord / 2, 14.645, 39.27},
        {bar, chord * 0.9999, 0.005, 78.53},
        {bar, chord * 3.5, 14.645, 274.89},
        {bar, chord * 4.5, 14.645, 39.27},  // once around
        {tube, 16.649, 10, 14.936},         // at the inner wall
        {tube, 16.649 * 1.5, 5.495, 23.24}, // on its way back
        {tube, 16.649 * 1.9999, 0, 29.87},
        // A leg that turns by more than 90 degrees at the centre.
        {steep, 122, 47.43, 190.8},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << c.piece.Angle << " degrees, wall " << c.piece.Thickness
                                        << ", path " << c.soundPath);
        const CurvatureState leg = ComputeLeg(c.piece);
        EXPECT_NEAR(BeamDepth(c.piece, leg, float(c.soundPath)), c.depth, 0.06);
        EXPECT_NEAR(BeamSurfaceDistance(c.piece, leg, float(c.soundPath)), c.distance, 0.06);
    }
}

TEST(BeamGeometry, DepthStaysFiniteWithoutAnythingToMeasure) {
    for (const TestPiece::Form shape : {TestPiece::Form::Solid, Plate, Tube}) {
        for (const float angle : {0.0F, 45.0F}) {
            const TestPiece piece{.Shape = shape, .Angle = angle};
            const CurvatureState leg = ComputeLeg(piece);
            EXPECT_TRUE(std::isfinite(BeamDepth(piece, leg, 10)));
            EXPECT_TRUE(std::isfinite(BeamSurfaceDistance(piece, leg, 10)));
        }
    }
}

TEST(AScanLayout, CountsSamplesAndPoints) {
    struct Case {
        const char* name;
        float range;
        int interfaceSamples;
        int samples, shown, requested;
        bool shortened;
    };
    const Case cases[] = {
        {"usual", 100, 400, 5315, 400, 432, false},
        {"short search", 100, 4, 4919, 400, 401, false},
        {"search far longer than the display", 10, 31999, 32490, 61, 4000, true},
        {"nothing to see", 0, 400, 400, 0, 0, false},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const DisplayWindow window{.Range = c.range, .Velocity = 3255};
        const AScanLayout layout = LayOutAScan(window.SampleCount(), c.interfaceSamples, 400);
        EXPECT_EQ(layout.Samples, c.samples);
        EXPECT_EQ(layout.Shown, c.shown);
        EXPECT_EQ(layout.Requested, c.requested);
        EXPECT_EQ(layout.Shortened, c.shortened);
    }
}

TEST(AScanLayout, InterfacePartIsNoLongerThanTheDisplay) {
    const DisplayWindow window{.Range = 100, .Velocity = 3255};
    const float duration = float(window.Duration());
    EXPECT_TRUE(InterfacePartFits(duration, window.SampleCount(), 400));
    EXPECT_FALSE(InterfacePartFits(duration * 1.01F, window.SampleCount(), 400));
    EXPECT_FALSE(InterfacePartFits(1, 0, 400));
}

} // namespace
